import type { Plugin } from "../scene/plugin/plugin";
import type { FileStatisticsTracker } from "./data/fileStatisticsTracker";
import type { NodeRecord } from "./nodeRecord";
import type { LibraryObjectNode } from "./records/libraryObjectNode";

export interface SerializedObject<Node extends NodeRecord> {
  readonly node: Node;
  /** The bytes behind the entries of the node's list, in its order. Bytes that haven't changed may be missing. */
  readonly binaryDependencies: readonly (Promise<Blob | null> | null)[];
}

/** Writes and reads the nodes of one kind of 3D object. It keeps no state: one serves every load and save. */
export abstract class LibraryObjectSerializer<Kind extends Plugin = Plugin> {
  abstract serialize(tracker: FileStatisticsTracker, object: Kind): SerializedObject<LibraryObjectNode>;
  /** Fills an object out of its node. */
  abstract deserialize(serializedObject: LibraryObjectNode, object: Kind): void;
  /** Without settings, the object has new ones. Without an instance id it gets one, unless that is null. */
  abstract makeInstance(id: string, settings?: Kind["settings"] | null, instanceId?: string | null): Kind;

  /** The settings for a new object. Objects that name the same settings id are made with the same settings. */
  makeSettingsInstance(_id?: string): Kind["settings"] | null {
    return null;
  }
}
