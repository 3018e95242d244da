/*
 * Turns mesh data stored once per vertex into arrays with one entry per triangle corner. Both
 * functions settle which source vertex each corner uses, then copy the vectors through a local
 * `expand`. The sharing of vertices, which the copying would lose, lives on as corner ids. Morph
 * targets for indexed buffers have to be on the geometry beforehand, and a second call would
 * expand them again.
 */
import type { BufferGeometry } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { QeltBufferGeometry } from "./bufferGeometry";
import { gatherElements, mapMorphTarget } from "./cornerArrays";
import { createValidArrayOfIndices } from "./cornerIndices";

type Values = ArrayLike<number>;

export type IndexedUvs = ReadonlyMap<UV_TYPE, Values | null | undefined>;

/** Arrays with one entry per input vertex, and the input vertex of every corner. */
export interface IndexedBuffers {
  readonly vertices: Values;
  readonly indices: Values;
  readonly normals?: Values | null;
  readonly uvsMap: IndexedUvs;
  readonly tangents?: Values | null;
  readonly joints?: Values | null;
  readonly jointWeights?: Values | null;
}

/** Morph targets that the geometry already has hold one entry per input vertex too and are expanded alike. */
export function setFromIndexedBuffers(geometry: QeltBufferGeometry, buffers: IndexedBuffers): void {
  const { indices } = buffers;
  // An empty source stays empty; gathering from it would read undefined and fill the result with
  // NaN.
  const expand = (source: Values, width: number) =>
    source.length === 0
      ? new Float32Array()
      : gatherElements(source, indices, width, new Float32Array(indices.length * width));
  const vertexIds = createValidArrayOfIndices(indices);

  geometry.vertices = expand(buffers.vertices, 3);
  geometry.normals = buffers.normals ? expand(buffers.normals, 3) : null;
  geometry.tangents = buffers.tangents ? expand(buffers.tangents, 4) : null;
  // Joint numbers are integers and so bypass `expand`, which yields floats. An empty list becomes
  // null here.
  geometry.joints = buffers.joints?.length
    ? gatherElements(buffers.joints, indices, 4, new Uint16Array(indices.length * 4))
    : null;
  geometry.jointWeights = buffers.jointWeights ? expand(buffers.jointWeights, 4) : null;
  geometry.vertexIndices = vertexIds;
  geometry.uvs = new Map();
  geometry.uvIndices = new Map();
  for (const [type, uvs] of buffers.uvsMap) {
    if (!uvs) continue;
    geometry.uvs.set(type, expand(uvs, 2));
    // A copy for each UV set, so that changing the ids of one leaves the others and the vertex ids
    // alone.
    geometry.uvIndices.set(type, vertexIds.slice());
  }
  geometry.morphTargets = geometry.morphTargets.map((target) => mapMorphTarget(target, expand));
  geometry.markTransformed();
}

export function createFromAttributeGeometry(
  geometry: QeltBufferGeometry,
  { index, attributes, groups }: BufferGeometry,
  groupIndex: number,
): void {
  // Without such a group the whole mesh is taken.
  const { start, count } = groups[groupIndex] ?? { start: 0, count: (index ?? attributes.position).count };
  const sourceVertices = Uint32Array.from({ length: count }, (_, corner) =>
    index ? index.getX(start + corner) : start + corner,
  );
  // With width 3, number 7 of the result is component 1 of corner 2.
  const expand = (attribute: BufferGeometry["attributes"][string], width: number) =>
    Float32Array.from({ length: count * width }, (_, i) =>
      attribute.getComponent(sourceVertices[Math.floor(i / width)], i % width),
    );

  geometry.clear();
  // These keep the source's numbering, so the ids of a single group can have gaps.
  if (index) geometry.vertexIndices = sourceVertices;
  geometry.vertices = expand(attributes.position, 3);
  if (attributes.normal) geometry.normals = expand(attributes.normal, 3);
  else geometry.computeNormals();
  if (attributes.uv) {
    geometry.uvs.set(UV_TYPE.TEXCOORD0, expand(attributes.uv, 2));
    if (index) geometry.uvIndices.set(UV_TYPE.TEXCOORD0, sourceVertices.slice());
  } else {
    geometry.computeDefaultUvs(UV_TYPE.TEXCOORD0);
  }
}
