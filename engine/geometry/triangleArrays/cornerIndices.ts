import { getColorFromIndex } from "../../core/math/pickingColor";
import type { QeltBufferGeometry } from "./bufferGeometry";

const MINUS_ZERO = -0x80000000; // the bits of -0, read as a 32-bit integer

/**
 * Gives every distinct position an id, counted from 0 in order of appearance. Where a triangle has one position
 * twice, the second corner gets an id of its own, so that no triangle uses a vertex twice.
 */
export function createVertexIndices(geometry: QeltBufferGeometry): void {
  if (geometry.hasVertexIndices()) return;
  const { vertices } = geometry;
  const bits = new Int32Array(vertices.buffer, vertices.byteOffset, vertices.length);
  const cornerCount = geometry.getVerticesLength();
  const ids = new Uint32Array(cornerCount);
  let idCount = 0;

  // The first corner at each position, in one chain per bucket. Meshes have about six corners per position.
  const mask = 2 ** Math.ceil(Math.log2(Math.max(cornerCount / 4, 1))) - 1;
  const heads = new Int32Array(mask + 1).fill(-1);
  const next = new Int32Array(cornerCount);

  for (let corner = 0; corner < cornerCount; corner++) {
    const i = 3 * corner;
    const bucket = hashPosition(bits[i], bits[i + 1], bits[i + 2]) & mask;
    let first = heads[bucket];
    while (first >= 0 && !isSamePosition(vertices, i, 3 * first)) first = next[first];
    if (first >= 0 && !isUsedInTriangle(ids, ids[first], corner)) {
      ids[corner] = ids[first];
      continue;
    }
    ids[corner] = idCount++;
    // A damaged position equals none, not even itself; chained, such corners would all be searched each time.
    if (first < 0 && isSamePosition(vertices, i, i)) {
      next[corner] = heads[bucket];
      heads[bucket] = corner;
    }
  }
  geometry.vertexIndices = ids;
}

/** Mixes the bits of three floats; +0 and -0 are one number. */
function hashPosition(x: number, y: number, z: number): number {
  let hash =
    Math.imul(x === MINUS_ZERO ? 0 : x, 0x9e3779b1) ^
    Math.imul(y === MINUS_ZERO ? 0 : y, 0x85ebca77) ^
    Math.imul(z === MINUS_ZERO ? 0 : z, 0xc2b2ae3d);
  hash = Math.imul(hash ^ (hash >>> 15), 0x2c1b3c6d);
  return hash ^ (hash >>> 13);
}

function isSamePosition(vertices: Float32Array, i: number, j: number): boolean {
  return (
    vertices[i] === vertices[j] && vertices[i + 1] === vertices[j + 1] && vertices[i + 2] === vertices[j + 2]
  );
}

/** Whether an earlier corner of the corner's triangle has the id. */
function isUsedInTriangle(ids: Uint32Array, id: number, corner: number): boolean {
  const place = corner % 3;
  return (place > 0 && ids[corner - 1] === id) || (place > 1 && ids[corner - 2] === id);
}

/** Ids for use as table positions: `count` is above every id and not much larger than the number of ids. */
export interface DenseIndices {
  readonly indices: ArrayLike<number>;
  readonly count: number;
}

/** The indices themselves or, when they have wide gaps, others in the same order. */
export function toDenseIndices(indices: ArrayLike<number>): DenseIndices {
  let max = -1;
  for (let i = 0; i < indices.length; i++) if (indices[i] > max) max = indices[i];
  if (max < 4 * indices.length) return { indices, count: max + 1 };
  const ranks = new Map<number, number>();
  for (const index of Uint32Array.from(indices).sort()) if (!ranks.has(index)) ranks.set(index, ranks.size);
  return { indices: Uint32Array.from(indices, (index) => ranks.get(index) as number), count: ranks.size };
}

/** Renumbers indices without gaps, in order of first appearance: [5, 3, 5, 9] becomes [0, 1, 0, 2]. */
export function createValidArrayOfIndices(indices: ArrayLike<number>): Uint32Array {
  const dense = toDenseIndices(indices);
  const numbers = new Int32Array(dense.count).fill(-1);
  const result = new Uint32Array(indices.length);
  let count = 0;
  for (let i = 0; i < result.length; i++) {
    const index = dense.indices[i];
    if (numbers[index] < 0) numbers[index] = count++;
    result[i] = numbers[index];
  }
  return result;
}

/** Lists of positions per index: those of index i are `items[offsets[i]]` up to `items[offsets[i + 1]]`. */
export interface IndexGroups {
  readonly offsets: Uint32Array;
  readonly items: Uint32Array;
}

/** Lists, for every index, the positions at which it occurs, in ascending order. */
export function groupByIndex({ indices, count }: DenseIndices): IndexGroups {
  const offsets = new Uint32Array(count + 1);
  for (let i = 0; i < indices.length; i++) offsets[indices[i] + 1]++;
  for (let index = 0; index < count; index++) offsets[index + 1] += offsets[index];
  const next = offsets.slice();
  const items = new Uint32Array(indices.length);
  for (let i = 0; i < items.length; i++) items[next[indices[i]]++] = i;
  return { offsets, items };
}

export function createSelectIndices(vertexArrayLength: number): Float32Array {
  const colors = new Float32Array(vertexArrayLength);
  for (let i = 0; i < vertexArrayLength; i += 9) {
    const color = getColorFromIndex(i / 9);
    for (let corner = i; corner < i + 9; corner += 3) color.toArray(colors, corner);
  }
  return colors;
}

/** The corner after the given one in its triangle. Edges are identified by the corner that they start at. */
export function getNextCorner(corner: number): number {
  return corner % 3 === 2 ? corner - 2 : corner + 1;
}
