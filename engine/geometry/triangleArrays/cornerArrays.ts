import { mapValues } from "../../core/values/mapValues";
import type { MorphTarget, QeltBufferGeometry } from "./bufferGeometry";

/** A typed array with a fixed number of values for every triangle corner. */
export type CornerArray = Float32Array | Uint16Array | Uint32Array;

/** Fills `target` so that its element k is the element `elements[k]` of `source`. */
export function gatherElements<A extends CornerArray | Float64Array>(
  source: ArrayLike<number>,
  elements: ArrayLike<number>,
  width: number,
  target: A,
): A {
  if (source instanceof Float32Array && target instanceof Float32Array) {
    gatherFloats(source, elements, width, target);
    return target;
  }
  for (let k = 0, to = 0; k < elements.length; k++) {
    for (let from = elements[k] * width, end = from + width; from < end; from++) target[to++] = source[from];
  }
  return target;
}

/**
 * Loops of their own for nearly all that is gathered: one that sees several types of arrays takes five times as long, and
 * one that counts the numbers of each vector half as long again.
 */
function gatherFloats(
  source: Float32Array,
  elements: ArrayLike<number>,
  width: number,
  target: Float32Array,
): void {
  let to = 0;
  if (width === 3) {
    for (let k = 0; k < elements.length; k++) {
      const from = 3 * elements[k];
      target[to++] = source[from];
      target[to++] = source[from + 1];
      target[to++] = source[from + 2];
    }
    return;
  }
  for (let k = 0; k < elements.length; k++) {
    for (let from = elements[k] * width, end = from + width; from < end; from++) target[to++] = source[from];
  }
}

/**
 * Sets each per-corner array of `target` to `map` of that of `source`, which also gets its values per corner.
 * Both may be the same geometry.
 */
export function mapCornerArrays(
  source: QeltBufferGeometry,
  target: QeltBufferGeometry,
  map: <A extends CornerArray>(array: A, width: number) => A,
): void {
  target.vertices = map(source.vertices, 3);
  target.normals = source.normals && map(source.normals, 3);
  target.uvs = mapValues(source.uvs, (uvs) => map(uvs, 2));
  target.tangents = source.tangents && map(source.tangents, 4);
  target.joints = source.joints && map(source.joints, 4);
  target.jointWeights = source.jointWeights && map(source.jointWeights, 4);
  target.morphTargets = source.morphTargets.map((morphTarget) => mapMorphTarget(morphTarget, map));
  target.vertexIndices = source.vertexIndices && map(source.vertexIndices, 1);
  target.uvIndices = mapValues(source.uvIndices, (indices) => map(indices, 1));
}

export function mapMorphTarget(
  morphTarget: MorphTarget,
  map: (array: Float32Array, width: number) => Float32Array,
): MorphTarget {
  return {
    name: morphTarget.name,
    positions: map(morphTarget.positions, 3),
    normals: morphTarget.normals && map(morphTarget.normals, 3),
    tangents: morphTarget.tangents && map(morphTarget.tangents, 4),
  };
}

/** Replaces all content of a geometry by an independent copy of another's. */
export function copyContent(geometry: QeltBufferGeometry, other: QeltBufferGeometry): void {
  mapCornerArrays(other, geometry, <A extends CornerArray>(array: A) => array.slice() as A);
  geometry.normals ??= new Float32Array();
  if (!other.hasVertexIndices()) geometry.vertexIndices = null;
  geometry.morphWeights = [...other.morphWeights];
  geometry.triangulations = other.triangulations?.map((group) => [...group]) ?? null;
  geometry.markTransformed();
}

export function clearContent(geometry: QeltBufferGeometry): void {
  geometry.vertices = new Float32Array();
  geometry.normals = new Float32Array();
  geometry.uvs = new Map();
  geometry.tangents = new Float32Array();
  geometry.joints = new Uint16Array();
  geometry.jointWeights = new Float32Array();
  geometry.morphTargets = [];
  geometry.morphWeights = [];
  geometry.triangulations = null;
  geometry.vertexIndices = null;
  geometry.uvIndices = new Map();
  geometry.markTransformed();
}
