/*
 * Loads a retired mesh kind into a BufferObject, in one direction only. Reading fills in the
 * common node data and the mesh record first, then the geometry with its UV mapping, and last the
 * material. Because the result is an ordinary BufferObject, the next save stores it under that
 * kind, so the writing method here does nothing but throw.
 */
import { SerializationError } from "../../core/files/serializationError";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import type { Binaries, Dependencies } from "../nodeRecord";
import { deserializeLibraryObject, type LibraryObjectNode } from "../records/libraryObjectNode";
import { deserializeMeshCommon, type MeshCommonRecord } from "../records/meshCommonRecord";
import { deserializeUVMapping } from "../records/uvMappingRecords";
import { LibraryObjectSerializer } from "../serializer";

/** Reads the retired kind of editable meshes into buffer objects with polygon meshes. */
export class LineObjectSerializer extends LibraryObjectSerializer<BufferObject> {
  serialize(): never {
    throw new SerializationError("LineObject doesn't exist anymore");
  }

  deserialize(
    node: LibraryObjectNode,
    object: BufferObject,
    binaries?: Binaries,
    nodeDependencies?: Dependencies,
    helper = new DataDeserializerHelper(),
  ): void {
    deserializeLibraryObject(object, node);
    deserializeMeshCommon(
      object,
      (node.settings as { meshCommon?: MeshCommonRecord } | undefined)?.meshCommon,
    );
    const { g, m } = helper.deserializeGeometryAndMaterial(node, binaries, nodeDependencies, this, true);
    // UV mapping is read only together with a geometry. When none could be loaded, the object
    // keeps the geometry it was made with, and a stored material is still applied below.
    if (g) {
      object.setGeometry(g);
      deserializeUVMapping(object, node);
    }
    if (m) object.setActiveMaterial(null, m);
  }

  makeInstance(id: string, _settings?: null, instanceId?: string | null): BufferObject {
    return new BufferObject(null, id, instanceId);
  }
}
