/** A per-corner array, and the number of its values for each corner. */
export type WeldedAttribute = readonly [values: Float32Array, width: number];

export interface Weld {
  /** The vertex of each corner, numbered by first appearance. */
  readonly indices: Uint32Array;
  /** For each vertex, its last corner. */
  readonly corners: Uint32Array;
}

const MAGNITUDE_BITS = 0x7fffffff;
const INFINITY_BITS = 0x7f800000;

/** Joins the corners whose attributes are exactly equal. 0 equals -0, and NaN equals NaN. */
export function weldCorners(attributes: readonly WeldedAttribute[], cornerCount: number): Weld {
  const hashes = new Int32Array(cornerCount);
  for (const [values, width] of attributes) addToHashes(hashes, values, width);

  // Open addressing; a slot holds a vertex plus 1.
  const table = new Uint32Array(2 ** Math.ceil(Math.log2(2 * cornerCount + 1)));
  const mask = table.length - 1;
  const indices = new Uint32Array(cornerCount);
  const corners = new Uint32Array(cornerCount);
  let count = 0;
  for (let corner = 0; corner < cornerCount; corner++) {
    let slot = hashes[corner] & mask;
    for (; table[slot] !== 0; slot = (slot + 1) & mask) {
      const other = corners[table[slot] - 1];
      if (hashes[other] === hashes[corner] && areEqual(attributes, corner, other)) break;
    }
    if (table[slot] === 0) table[slot] = ++count;
    indices[corner] = table[slot] - 1;
    corners[indices[corner]] = corner;
  }
  return { indices, corners: corners.subarray(0, count) };
}

function addToHashes(hashes: Int32Array, values: Float32Array, width: number): void {
  const bits = new Int32Array(values.buffer, values.byteOffset, values.length);
  for (let corner = 0, i = 0; corner < hashes.length; corner++) {
    let hash = hashes[corner];
    for (const end = i + width; i < end; i++) {
      const magnitude = bits[i] & MAGNITUDE_BITS;
      hash = Math.imul(hash ^ (magnitude === 0 || magnitude > INFINITY_BITS ? 1 : bits[i]), 0x9e3779b1);
      hash ^= hash >>> 15;
    }
    hashes[corner] = hash;
  }
}

function areEqual(attributes: readonly WeldedAttribute[], a: number, b: number): boolean {
  for (let n = 0; n < attributes.length; n++) {
    const values = attributes[n][0];
    const width = attributes[n][1];
    for (let k = 0; k < width; k++) {
      const first = values[a * width + k];
      const second = values[b * width + k];
      if (first !== second && !Object.is(first, second)) return false;
    }
  }
  return true;
}
