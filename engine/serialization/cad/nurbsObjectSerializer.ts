/*
 * Saves CAD objects as their shape data with meshing settings, materials and the last mesh, and
 * restores them from nodes of version 2 and later. The order of binaries ties both directions
 * together: the shape has place 0 and the mesh follows it. Loading first finds out whether the
 * loader has cut the shape away, since that moves the mesh down by one. It then reads the mesh,
 * and tells the object through `setFile` whether one was found. The hash, UV mapping and materials
 * come last.
 */
import { sha1 } from "@noble/hashes/legacy.js";
import { uint8ArrayToHexString } from "../../core/files/hash";
import { getOrAdd } from "../../core/values/getOrAdd";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { NurbsObject } from "../../objects/cad/nurbsObject";
import { MESHING_KEYS, NurbsObjectSettings } from "../../objects/cad/nurbsObjectSettings";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { toRawBytes } from "../data/storedBinary";
import type { PrimitiveRecord } from "../geometry/primitiveRecord";
import type { Binaries, Dependencies } from "../nodeRecord";
import { plain, readFields } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import {
  applyMaterialList,
  deserializeMaterialList,
  type MaterialListRecord,
  serializeMaterialList,
} from "../records/materialListRecord";
import { serializeMeshCommon } from "../records/meshCommonRecord";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { deserializeMatrix4, serializeMatrix4 } from "../records/valueEncodings";
import { LibraryObjectSerializer, type PendingBinary, type SerializedObject } from "../serializer";

// A node's binaries are the shape data and then the last mesh, so that it opens without meshing.

interface NurbsRecord extends MaterialListRecord {
  /** 2 when it is missing. Nothing is read of older nodes. */
  readonly version?: number;
  /**
   * Stored values are not relied on as they stand; they are read key by key through
   * `MESHING_FIELDS`.
   */
  readonly settings?: unknown;
  /** From version 4. */
  readonly fileHash?: string;
  readonly uncompressedFileSize?: number;
  /** From version 3. */
  readonly subshapes?: number;
  readonly additionalMatrix?: readonly number[];
}

/** The loader cuts missing binaries out of a node's list, and notes where they were. */
type HealedNode = LibraryObjectNode & {
  /**
   * The place in the list before the cut, so 0 means that the shape data is gone.
   */
  readonly _healedMissingBinaries?: readonly { previousIndex: number }[];
};

const MESHING_FIELDS = MESHING_KEYS.map((key) => plain(key));

/** The shapes of an assembly share their bytes; with one blob, a save hashes and stores them once. */
const shapeBlobs = new WeakMap<ArrayBuffer, Blob>();

/**
 * The blob is kept per buffer, and the weak map lets it go together with the buffer.
 */
function getShapeBlob(data: Uint8Array<ArrayBuffer>): Blob {
  // A view of part of a buffer gets its own blob. Cached under the buffer, it could be handed out
  // for another view with different bytes.
  if (data.length !== data.buffer.byteLength) return new Blob([data]);
  return getOrAdd(shapeBlobs, data.buffer, () => new Blob([data]));
}

export class NurbsObjectSerializer extends LibraryObjectSerializer<NurbsObject> {
  serialize(
    tracker: FileStatisticsTracker,
    object: NurbsObject,
    serializeBinaryData = true,
    helper = new DataSerializerHelper(),
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(object, nodeDependencies);
    const { data, uncompressedSize, subshapes } = object.getFileContent();
    const [fileHash, geometry] = [object.getFileHash(), object.getGeometryForSerializer()];
    node.settings = {
      version: 4,
      meshCommon: serializeMeshCommon(object),
      settingsId: object.settings.id,
      settings: object.settings.getValues(),
      fileHash,
      uncompressedFileSize: uncompressedSize,
      subshapes,
      additionalMatrix: serializeMatrix4(object.additionalMatrix),
      ...serializeMaterialList(
        object.getActiveMaterial(false),
        object.getMaterialList(),
        node.nodeDependencies,
      ),
    };

    const binaryDependencies: PendingBinary[] = [];
    // Empty data counts as no shape, just like null.
    const shape = data?.length ? getShapeBlob(data) : null;
    if (!shape)
      console.warn("No file content data to add to binary dependencies for nurbs object", object.getName());
    // Binaries go by their place, so the first is taken also when there are no bytes for it.
    if (shape || fileHash || geometry) {
      // An object without a hash falls back on a name made from its database id, so the place is
      // still named.
      node.binaryDependencies.push(fileHash || `${object.databaseId}_shape`);
      // When there are no bytes, null is pushed, which keeps the mesh at place 1.
      binaryDependencies.push(shape && Promise.resolve(shape));
    }
    if (geometry) {
      const request = {
        tracker,
        geometry,
        parentObject: node,
        parentObjectName: object.getName(),
        serializeBinaryData,
      };
      const { primitive, geometryBinData } = helper.serializeGeometry(request);
      node.primitives = [primitive];
      // Comes after the shape's entry, which the condition above has made sure of whenever there
      // is a geometry.
      binaryDependencies.push(geometryBinData && Promise.resolve(geometryBinData));
    }
    return { node, binaryDependencies };
  }

  deserialize(
    node: HealedNode,
    object: NurbsObject,
    binaries: Binaries = [],
    nodeDependencies: Dependencies = [],
    helper = new DataDeserializerHelper(),
  ): void {
    const record = (node.settings ?? {}) as NurbsRecord;
    const version = record.version ?? 2;
    // Returns before anything is set, so the object stays as it was made.
    if (version < 2) return;
    deserializeLibraryObject(object, node);
    if (record.additionalMatrix) deserializeMatrix4(object.additionalMatrix, record.additionalMatrix);
    // Reading starts from fresh settings, not from those the object has at the time.
    object.setSettings(readFields(MESHING_FIELDS, record.settings, new NurbsObjectSettings()));

    // With the shape at 0 and the mesh at 1, cutting the shape leaves the mesh at 0. From here on,
    // `binaries[0]` must not be taken for the shape when this is true.
    const isShapeLost =
      node._healedMissingBinaries?.some(({ previousIndex }) => previousIndex === 0) ?? false;
    const geometry = this.deserializeMesh(node, binaries, isShapeLost, helper);
    if (geometry) object.setGeometryFromSerializer(geometry);
    const shape = !isShapeLost && binaries[0] ? toRawBytes(binaries[0]) : null;
    // The mesh is read before this because the last argument says that none was found. A version 2
    // node gets -1 for `subshapes` even if it has a value, and so does a later one that lacks it.
    object.setFile(
      shape,
      record.uncompressedFileSize ?? 0,
      (version >= 3 ? record.subshapes : null) ?? -1,
      !geometry,
    );
    // From version 4 the stored hash is used, even when the shape is lost. Older nodes get the
    // SHA-1 of their shape bytes, and without a shape their hash is not set.
    if (version >= 4) object.setBinaryHash(0, String(record.fileHash ?? ""));
    else if (shape) object.setBinaryHash(0, uint8ArrayToHexString(sha1(shape)));

    deserializeUVMapping(object, node);
    applyMaterialList(object, deserializeMaterialList(record, nodeDependencies));
  }

  /**
   * Gives null when the node has no mesh, or when the mesh cannot be read but the shape is there
   * to make it from. Otherwise a failure throws.
   */
  private deserializeMesh(
    node: HealedNode,
    binaries: Binaries,
    isShapeLost: boolean,
    helper: DataDeserializerHelper,
  ): QeltBufferGeometry | null {
    const primitive = node.primitives?.[0] as PrimitiveRecord | undefined;
    const firstIndex = isShapeLost ? 0 : 1;
    // An intact node with just its shape has one binary, and 1 <= 1 ends here. If the shape was
    // cut, one remaining binary is enough, since 1 > 0.
    if (!primitive || node.binaryDependencies.length <= firstIndex) return null;
    let index = primitive.geometry.binNodeDependencyIdx ?? -1;
    // Nodes that were saved right after an import point at the shape data.
    if (index <= 0) {
      // The mesh can be found by its place just when nothing else is in the list: two binaries
      // with the shape, giving index 1, or one without it, giving index 0.
      if (binaries.length !== firstIndex + 1)
        throw new Error("unexpected binaries when deserializing nurbs object");
      index = firstIndex;
    }
    // Works on copies, so the corrected index does not change the node that was passed in.
    const primitives = [{ ...primitive, geometry: { ...primitive.geometry, binNodeDependencyIdx: index } }];
    const { geometry } = helper.deserializeGeometry({ ...node, primitives }, binaries, this);
    if (geometry instanceof QeltBufferGeometry) return geometry;
    if (!geometry && !isShapeLost && binaries[0]) return null; // it can be made again
    // Reached by geometry of another class, and also by no geometry at all when the shape is lost
    // too, as nothing is left to build the object from.
    throw new Error("Unexpected structured geometry in NURBS object deserializer");
  }

  /**
   * Null settings become undefined, because a default parameter takes effect for undefined but not
   * for null.
   */
  makeInstance(id: string, settings?: NurbsObjectSettings | null, instanceId?: string | null): NurbsObject {
    return new NurbsObject(id, settings ?? undefined, instanceId);
  }

  override makeSettingsInstance(id?: string): NurbsObjectSettings {
    return new NurbsObjectSettings(id);
  }
}
