/*
 * Stores a splat object as a common library node plus at most one binary, which holds the splats
 * themselves. The node lists the binary's name exactly when there is splat data, so names and
 * binaries stay paired by position. On reading, that name becomes the object's binary hash, and
 * the next save uses it again.
 */
import { GaussianSplatObject, GaussianSplatObjectSettings } from "../../objects/splats/gaussianSplatObject";
import type { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { toRawBytes } from "../data/storedBinary";
import type { Binaries } from "../nodeRecord";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";
import { packSplatBinary, unpackSplatBinary } from "./splatBinary";

export class GaussianSplatObjectSerializer extends LibraryObjectSerializer<GaussianSplatObject> {
  serialize(
    _tracker: FileStatisticsTracker,
    object: GaussianSplatObject,
    _serializeBinaryData?: boolean,
    _helper?: DataSerializerHelper,
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(object, nodeDependencies);
    const splats = object.getSplatData();
    // Never read: the binary has both counts.
    node.settings = { version: 1, numSplats: splats?.numSplats ?? 0, shBands: splats?.shBands ?? 0 };
    if (!splats) return { node, binaryDependencies: [] };
    // An object without a hash gets a name derived from its `databaseId`, for example "abc_splat"
    // for "abc".
    node.binaryDependencies.push(object.getBinaryHash() || `${object.databaseId}_splat`);
    return { node, binaryDependencies: [Promise.resolve(new Blob([packSplatBinary(splats)]))] };
  }

  /**
   * A missing binary isn't an error: the object keeps its current splat data, but the listed name
   * is still taken as its hash.
   */
  deserialize(node: LibraryObjectNode, object: GaussianSplatObject, [binary]: Binaries = []): void {
    deserializeLibraryObject(object, node);
    if (binary) object.setSplatData(unpackSplatBinary(toRawBytes(binary)));
    if (node.binaryDependencies.length > 0) object.setBinaryHash(node.binaryDependencies[0]);
  }

  /**
   * The settings passed in are ignored.
   */
  makeInstance(id: string, _settings?: unknown, instanceId?: string | null): GaussianSplatObject {
    return new GaussianSplatObject(undefined, id, undefined, instanceId);
  }

  override makeSettingsInstance(): GaussianSplatObjectSettings {
    return new GaussianSplatObjectSettings();
  }
}
