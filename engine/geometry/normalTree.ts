import type { Vector3, Vector3Like } from "../core/math";

/** Vertices with more polygons than this are smoothed with a tree; below, comparing each normal is faster. */
export const MAX_COMPARED_NORMALS = 500;

const NORMALS_PER_LEAF = 8;

/** Smallest x, y and z, largest x, y and z, and the weighted sum of the normals below a node. */
const NODE_SIZE = 9;

/** Steps per axis in which normals are sorted. */
const SORT_BITS = 8;
const SORT_STEPS = 2 ** SORT_BITS;

/** Sums of the unit normals near a direction, found without visiting each of them. */
export class NormalTree {
  /** x, y, z and weight of each normal, sorted so that similar ones are adjacent. */
  private readonly normals: Float64Array;
  private readonly leafCount: number;
  /** Node 1 is the root, and node i has the children 2i and 2i + 1. The leaves come last. */
  private readonly nodes: Float64Array;

  /** Takes x, y, z and weight of one normal after the other. */
  constructor(normals: Float64Array) {
    this.normals = sortNormals(normals);
    this.leafCount = 2 ** Math.ceil(Math.log2(Math.max(normals.length / 4 / NORMALS_PER_LEAF, 1)));
    this.nodes = new Float64Array(2 * this.leafCount * NODE_SIZE);
    for (let node = 2 * this.leafCount - 1; node > 0; node--) this.measure(node);
  }

  /** Adds the weighted normals whose dot product with a direction is above a limit. */
  addNear({ x, y, z }: Vector3Like, minDot: number, sum: Vector3): void {
    this.addBelow(1, x, y, z, minDot, sum);
  }

  private addBelow(node: number, x: number, y: number, z: number, minDot: number, sum: Vector3): void {
    const { nodes, normals } = this;
    const i = node * NODE_SIZE;
    const [low, high] = [i, i + 3];
    const nearest =
      x * nodes[x > 0 ? high : low] +
      y * nodes[(y > 0 ? high : low) + 1] +
      z * nodes[(z > 0 ? high : low) + 2];
    if (!(nearest > minDot)) return;
    const farthest =
      x * nodes[x > 0 ? low : high] +
      y * nodes[(y > 0 ? low : high) + 1] +
      z * nodes[(z > 0 ? low : high) + 2];
    if (farthest > minDot) {
      sum.x += nodes[i + 6];
      sum.y += nodes[i + 7];
      sum.z += nodes[i + 8];
    } else if (node < this.leafCount) {
      this.addBelow(2 * node, x, y, z, minDot, sum);
      this.addBelow(2 * node + 1, x, y, z, minDot, sum);
    } else {
      for (let k = this.getStart(node), end = this.getStart(node + 1); k < end; k += 4) {
        if (!(x * normals[k] + y * normals[k + 1] + z * normals[k + 2] > minDot)) continue;
        sum.x += normals[k] * normals[k + 3];
        sum.y += normals[k + 1] * normals[k + 3];
        sum.z += normals[k + 2] * normals[k + 3];
      }
    }
  }

  /** Where the normals of a leaf begin. */
  private getStart(leaf: number): number {
    return 4 * Math.floor(((leaf - this.leafCount) * this.normals.length) / 4 / this.leafCount);
  }

  private measure(node: number): void {
    const { nodes, normals } = this;
    const i = node * NODE_SIZE;
    for (let axis = i; axis < i + 3; axis++) {
      nodes[axis] = Number.POSITIVE_INFINITY;
      nodes[axis + 3] = Number.NEGATIVE_INFINITY;
    }
    if (node < this.leafCount) {
      for (const child of [2 * node * NODE_SIZE, (2 * node + 1) * NODE_SIZE]) {
        for (let axis = 0; axis < 3; axis++) {
          nodes[i + axis] = Math.min(nodes[i + axis], nodes[child + axis]);
          nodes[i + axis + 3] = Math.max(nodes[i + axis + 3], nodes[child + axis + 3]);
          nodes[i + axis + 6] += nodes[child + axis + 6];
        }
      }
      return;
    }
    for (let k = this.getStart(node), end = this.getStart(node + 1); k < end; k += 4) {
      for (let axis = 0; axis < 3; axis++) {
        const value = normals[k + axis];
        nodes[i + axis] = Math.min(nodes[i + axis], value);
        nodes[i + axis + 3] = Math.max(nodes[i + axis + 3], value);
        nodes[i + axis + 6] += value * normals[k + 3];
      }
    }
  }
}

/** Sorts normals along a space-filling curve, so that similar ones end up adjacent. */
function sortNormals(normals: Float64Array): Float64Array {
  const count = normals.length / 4;
  const keys = new Float64Array(count);
  for (let k = 0; k < count; k++) {
    const [x, y, z] = [0, 1, 2].map((axis) => ((normals[4 * k + axis] + 1) / 2) * (SORT_STEPS - 1));
    let key = 0;
    for (let bit = SORT_BITS - 1; bit >= 0; bit--) {
      key = 8 * key + 4 * ((x >> bit) & 1) + 2 * ((y >> bit) & 1) + ((z >> bit) & 1);
    }
    keys[k] = key * 2 ** 29 + k; // exact, with 24 bits for the position on the curve
  }
  keys.sort();
  const sorted = new Float64Array(normals.length);
  keys.forEach((key, place) => {
    const k = 4 * (key % 2 ** 29);
    sorted.set(normals.subarray(k, k + 4), 4 * place);
  });
  return sorted;
}
