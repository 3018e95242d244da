/*
 * Saves and loads objects that carry their own geometry, along with their materials, skin joints
 * and morph weights. Writing starts with the common node, because the joints and the geometry
 * helper are then handed that node or its lists. Reading takes two passes: `deserialize` restores
 * the object itself, and `loadReferences` connects the joints later, when the nodes they point at
 * exist.
 */
import { BufferObject } from "../../scene/meshes/bufferObject";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { Binaries, Dependencies } from "../nodeRecord";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { applyMaterialList } from "../records/materialListRecord";
import { type MeshCommonRecord, serializeMeshCommon } from "../records/meshCommonRecord";
import { loadReferencesJoints, type SkinJointRecord, serializeJoints } from "../records/skinJointRecords";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";

interface BufferObjectRecord {
  readonly meshCommon?: MeshCommonRecord;
  readonly skinJoints?: readonly SkinJointRecord[];
  readonly morphWeights?: readonly number[];
}

/**
 * A node without settings reads as an empty record, so callers need to check only the single keys.
 */
const getRecord = (node: LibraryObjectNode) => (node.settings ?? {}) as BufferObjectRecord;

export class BufferObjectSerializer extends LibraryObjectSerializer<BufferObject> {
  serialize(
    tracker: FileStatisticsTracker,
    object: BufferObject,
    serializeBinaryData = true,
    helper = new DataSerializerHelper(),
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(object, nodeDependencies);
    // The joints get the node's own `referenceDependencies` list, the one that `loadReferences`
    // later receives as resolved objects.
    const skinJoints = serializeJoints(object, node.referenceDependencies);
    const { primitive, geometryBinData } = helper.serializeGeometryAndMaterial(
      {
        tracker,
        geometry: object.getGeometry(),
        parentObject: node,
        parentObjectName: object.getName(),
        serializeBinaryData,
      },
      object.getActiveMaterial(false),
      object.getMaterialList(),
    );
    node.primitives = [primitive];
    node.settings = {
      meshCommon: serializeMeshCommon(object),
      skinJoints,
      morphWeights: [...object.morphWeights],
    };
    // Without geometry bytes, the list still has one entry, a falsy one, rather than being empty.
    return { node, binaryDependencies: [geometryBinData && Promise.resolve(geometryBinData)] };
  }

  deserialize(
    node: LibraryObjectNode,
    object: BufferObject,
    binaries?: Binaries,
    nodeDependencies?: Dependencies,
    helper = new DataDeserializerHelper(),
  ): void {
    const { meshCommon, morphWeights } = getRecord(node);
    deserializeLibraryObject(object, node);
    // The value only: the geometry brings its normals along.
    if (typeof meshCommon?.smoothThreshold === "number")
      object.setSmoothThreshold(meshCommon.smoothThreshold, true);
    // Copied so that the object and the node don't share an array. An empty list also replaces the
    // weights; a missing one leaves them.
    if (morphWeights) object.morphWeights = [...morphWeights];

    const { g, ...materials } = helper.deserializeGeometryAndMaterial(node, binaries, nodeDependencies, this);
    // Without geometry, the object keeps what it has and its UV mapping isn't read, but the
    // materials below are still applied.
    if (g) {
      object.setGeometry(g);
      deserializeUVMapping(object, node);
    }
    applyMaterialList(object, materials);
  }

  override loadReferences(node: LibraryObjectNode, object: BufferObject, references: Dependencies): void {
    loadReferencesJoints(object, getRecord(node).skinJoints, references);
  }

  makeInstance(id: string, _settings?: null, instanceId?: string | null): BufferObject {
    return new BufferObject(null, id, instanceId);
  }
}
