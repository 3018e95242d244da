/*
 * Writes the vertex data of a mesh and returns the part of a glTF primitive that depends on
 * geometry alone. The data is brought to a single index and its normals and weights are
 * normalized, then it takes one of two ways: plain accessors with optional morph targets, or one
 * Draco file with accessors that only describe it. Results are kept by geometry id, so later
 * meshes with the same geometry reuse the accessors of the first.
 */
import { Vector3 } from "../../core/math";
import { getOrAdd } from "../../core/values/getOrAdd";
import { BufferTarget } from "../../formats/gltf/constants";
import type { GltfAttributes, GltfPrimitive } from "../../formats/gltf/gltfJson";
import { reduceArrayUsingIndices } from "../../geometry/triangleArrays/bufferPolygons";
import type { ExportMesh } from "../../scene/plugin/exportObjectData";
import {
  type ExportGeometryData,
  getSingleIndexedGeometryData,
  normalizeWeights,
} from "../model/geometryData";
import type { DracoEncoder } from "./dracoEncoder";
import type { GltfBuffer } from "./gltfBuffer";

export type GltfGeometryAccessors = Omit<GltfPrimitive, "material" | "mode">;

/** In the order of their blocks. */
const ATTRIBUTES = [
  ["POSITION", "vertexData", "VEC3"],
  ["NORMAL", "normalData", "VEC3"],
  ["TEXCOORD_0", "uvData", "VEC2"],
  ["JOINTS_0", "jointData", "VEC4"],
  ["WEIGHTS_0", "jointWeightData", "VEC4"],
  ["TEXCOORD_1", "uv2Data", "VEC2"],
] as const;

const target = BufferTarget.ARRAY_BUFFER;

/** Writes each geometry once, however many meshes show it. */
export class GltfGeometryWriter {
  private readonly accessors = new Map<string, GltfGeometryAccessors>();

  constructor(
    private readonly buffer: GltfBuffer,
    private readonly encoder: DracoEncoder | null,
  ) {}

  getAccessors(mesh: ExportMesh): GltfGeometryAccessors {
    // The id stands for the content: a geometry that is changed under the same id would still get
    // its old accessors. The baking functions therefore work on copies, which have new ids.
    const id = mesh.geometry.getDatabaseId();
    return getOrAdd(this.accessors, id, () => this.write(mesh));
  }

  private write(mesh: ExportMesh): GltfGeometryAccessors {
    const { geometry } = mesh;
    // Compression reorders the vertices, which skins and morph targets wouldn't follow.
    const encoder = geometry.hasJointData() || geometry.hasMorphTargets() ? null : this.encoder;
    // The encoder takes faces as indices, so they are forced for it. Otherwise `faceData` may be
    // empty, and the primitive is then written without indices.
    const data = getSingleIndexedGeometryData(mesh, { uvVFlip: true, forceIndices: encoder !== null });
    normalizeNormals(data.normalData);
    normalizeWeights(data);
    const hasSkin = data.jointData.length > 0 && data.jointWeightData.length > 0;
    // The two VEC4 attributes are joints and weights. glTF needs them together, so they are
    // written both or not at all.
    const present = ATTRIBUTES.filter(([, name, type]) =>
      type === "VEC4" ? hasSkin : data[name].length > 0,
    );
    if (encoder) return this.writeCompressed(data, present, encoder);

    const { buffer } = this;
    const isIndexed = data.faceData.length > 0;
    const indices = isIndexed
      ? buffer.addAccessor(data.faceData, "SCALAR", { target: BufferTarget.ELEMENT_ARRAY_BUFFER })
      : undefined;
    // Bounds are given for positions because glTF requires them there.
    const attributes: GltfAttributes = {};
    for (const [attribute, name, type] of present)
      attributes[attribute] = buffer.addAccessor(data[name], type, {
        target,
        hasBounds: attribute === "POSITION",
      });

    const addOffsets = (values: Float32Array, hasBounds: boolean) => {
      // Targets must have as many vertices as the base attributes, so offsets are reduced with the
      // same indices.
      const perVertex = isIndexed ? reduceArrayUsingIndices(data.faceData, values, 3)[0] : values;
      return buffer.addAccessor(perVertex, "VEC3", { target, hasBounds });
    };
    // Normal offsets are added to base normals, so they are dropped when there are none.
    const targets = geometry.morphTargets.map(({ positions, normals }) => ({
      POSITION: addOffsets(positions, true),
      NORMAL: normals?.length && data.normalData.length > 0 ? addOffsets(normals, false) : undefined,
    }));
    return { attributes, indices, targets: targets.length > 0 ? targets : undefined };
  }

  private writeCompressed(
    data: ExportGeometryData,
    present: readonly (typeof ATTRIBUTES)[number][],
    encoder: DracoEncoder,
  ): GltfGeometryAccessors {
    const { buffer } = this;
    const values = new Map(present.map(([attribute, name]) => [attribute, data[name] as Float32Array]));
    const { bytes, ids, pointCount, faceCount } = encoder.encode(data.faceData, values);
    // Without a buffer view, the accessor only describes what the decoder will deliver. The counts
    // come from the encoder, whose points may differ in number from the input; 12 faces give 36
    // indices.
    const indices = buffer.declareAccessor(data.faceData, "SCALAR", false, { count: 3 * faceCount });
    const attributes: GltfAttributes = {};
    for (const [attribute, name, type] of present)
      attributes[attribute] = buffer.declareAccessor(data[name], type, attribute === "POSITION", {
        count: pointCount,
      });
    const bufferView = buffer.addFile(new Blob([bytes]));
    return {
      attributes,
      indices,
      extensions: { KHR_draco_mesh_compression: { bufferView, attributes: ids } },
    };
  }
}

/**
 * Scratch vector, overwritten at each step of the loop below.
 */
const normal = new Vector3();

/** glTF insists on unit normals, also for triangles without area. */
function normalizeNormals(normals: Float32Array): void {
  for (let i = 0; i < normals.length; i += 3) {
    const square = normal.fromArray(normals, i).lengthSq();
    // Normals that are close enough to unit length keep their exact numbers. (0, 0, 2) has the
    // square 4 and becomes (0, 0, 1); a zero vector, which can't be normalized, becomes (0, 0, 1)
    // as well, and so does one with NaN, as no comparison with it holds.
    if (Math.abs(square - 1) < 1e-4) continue;
    (square > 0 ? normal.normalize() : normal.set(0, 0, 1)).toArray(normals, i);
  }
}
