import type { ErrorReportCategory, ErrorReportType } from "../core/enums";
import type { Plugin } from "../scene/plugin/plugin";
import type { UserInterface } from "../ui/model/userInterface";
import type { DataDeserializerHelper } from "./data/dataDeserializerHelper";
import type { DataSerializerHelper } from "./data/dataSerializerHelper";
import type { FileStatisticsTracker } from "./data/fileStatisticsTracker";
import type { Binaries, Dependencies, NodeRecord } from "./nodeRecord";
import type { LibraryObjectNode } from "./records/libraryObjectNode";
import type { UserInterfaceNode } from "./ui/userInterfaceNode";

/** The bytes of one binary. They may be missing when the save didn't ask for them. */
export type PendingBinary = Promise<Blob | null> | null;

export interface SerializedObject<Node = NodeRecord> {
  readonly node: Node;
  /** The bytes behind the entries of the node's list, in its order. */
  readonly binaryDependencies: readonly PendingBinary[];
}

/** Reports a problem to developers. */
export type ThrowSentryError = (
  type: ErrorReportType,
  message: string,
  data?: Record<string, unknown>,
  category?: ErrorReportCategory,
) => void;

/** Shows a warning to the user. The text may hold "<br />" and names from the file: never insert it as markup. */
export type WarningNotification = (notice: { title: string; text: string }) => void;

export interface ReportHooks {
  throwSentryError?: ThrowSentryError;
  warningNotification?: WarningNotification;
}

/** A stored node and what it refers to: the input of the serializers that the loader picks by category. */
export interface NodeSource<Node> {
  readonly id: string;
  readonly node: Node;
  readonly binaryDependencies?: Binaries;
  readonly nodeDependencies?: Dependencies;
  readonly dataDeserializerHelper?: DataDeserializerHelper;
  /** Null leaves the object without one. */
  readonly instanceId?: string | null;
}

/** Writes and reads the nodes of one kind of the registry. One instance serves all loads and saves of a scene. */
export abstract class Serializer<
  Kind extends Plugin | UserInterface = Plugin | UserInterface,
  Node extends NodeRecord = LibraryObjectNode | UserInterfaceNode,
> implements ReportHooks
{
  // Set for the scene that the serializer serves.
  throwSentryError?: ThrowSentryError;
  warningNotification?: WarningNotification;

  /** A save of only some of the children passes their ids as `nodeDependencies`. */
  abstract serialize(
    tracker: FileStatisticsTracker,
    object: Kind,
    serializeBinaryData?: boolean,
    dataSerializerHelper?: DataSerializerHelper,
    nodeDependencies?: readonly string[],
  ): SerializedObject<Node>;

  /** Fills an object from its node. The loader attaches the children afterwards. */
  abstract deserialize(
    serializedObject: Node,
    object: Kind,
    binaryDependencies?: Binaries,
    nodeDependencies?: Dependencies,
    dataDeserializerHelper?: DataDeserializerHelper,
  ): void;

  /** Without settings, the object has new ones. Without an instance id it gets one, unless that is null. */
  abstract makeInstance(id: string, settings?: Kind["settings"] | null, instanceId?: string | null): Kind;

  /** The second pass, once every node exists. */
  loadReferences(
    _serializedObject: Node,
    _object: Kind,
    _referenceDependencies: Dependencies,
    _dataDeserializerHelper?: DataDeserializerHelper,
  ): void {}

  /** The settings for a new object. Objects that name the same settings id are made with the same settings. */
  makeSettingsInstance(_id?: string): Kind["settings"] | null {
    return null;
  }
}

export abstract class LibraryObjectSerializer<Kind extends Plugin = Plugin> extends Serializer<
  Kind,
  LibraryObjectNode
> {}

export abstract class UserInterfaceSerializer<Kind extends UserInterface = UserInterface> extends Serializer<
  Kind,
  UserInterfaceNode
> {}
