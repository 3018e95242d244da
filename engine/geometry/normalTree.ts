import type { Vector3, Vector3Like } from "../core/math";

/** Vertices with more polygons than this are smoothed with a tree; below, comparing each normal is faster. */
export const MAX_COMPARED_NORMALS = 500;

const NORMALS_PER_LEAF = 8;

/** The radius of a group that counts as a whole, as a share of the radius in which normals are looked for. */
const SMALL_GROUP = 0.05;

/** Smallest x, y and z, largest x, y and z, and the weighted sum of the normals below a node. */
const NODE_SIZE = 9;

/** Sums of the unit normals near a direction, found without visiting each of them. */
export class NormalTree {
  private readonly leafCount: number;
  /** Node 1 is the root, and node i has the children 2i and 2i + 1. The leaves come last. */
  private readonly nodes: Float64Array;

  /** Takes x, y, z and weight of one normal after the other, and sorts them so that similar ones are adjacent. */
  constructor(private readonly normals: Float64Array) {
    this.leafCount = 2 ** Math.ceil(Math.log2(Math.max(normals.length / 4 / NORMALS_PER_LEAF, 1)));
    this.nodes = new Float64Array(2 * this.leafCount * NODE_SIZE);
    this.build(1, 0, normals.length / 4);
  }

  /**
   * Adds the weighted normals whose dot product with a direction is above a limit. Where there are very many, groups that
   * are small against the angle count as a whole, so that the time doesn't depend on their number.
   */
  addNear({ x, y, z }: Vector3Like, minDot: number, sum: Vector3): void {
    this.addBelow(1, 0, this.normals.length / 4, x, y, z, minDot, sum);
  }

  /** Judges by distances, which tell even normals apart that differ by fractions of a degree. */
  private addBelow(
    node: number,
    start: number,
    end: number,
    x: number,
    y: number,
    z: number,
    minDot: number,
    sum: Vector3,
  ): void {
    const { nodes, normals } = this;
    const i = node * NODE_SIZE;
    const squaredLimit = 2 - 2 * minDot;
    const dx = Math.abs(x - (nodes[i] + nodes[i + 3]) / 2);
    const dy = Math.abs(y - (nodes[i + 1] + nodes[i + 4]) / 2);
    const dz = Math.abs(z - (nodes[i + 2] + nodes[i + 5]) / 2);
    const hx = (nodes[i + 3] - nodes[i]) / 2;
    const hy = (nodes[i + 4] - nodes[i + 1]) / 2;
    const hz = (nodes[i + 5] - nodes[i + 2]) / 2;
    const nearest = Math.max(dx - hx, 0) ** 2 + Math.max(dy - hy, 0) ** 2 + Math.max(dz - hz, 0) ** 2;
    if (!(nearest < squaredLimit)) return;
    const isSmall = hx * hx + hy * hy + hz * hz < SMALL_GROUP ** 2 * squaredLimit;
    const farthest = isSmall ? dx * dx + dy * dy + dz * dz : (dx + hx) ** 2 + (dy + hy) ** 2 + (dz + hz) ** 2;
    if (farthest < squaredLimit) {
      sum.x += nodes[i + 6];
      sum.y += nodes[i + 7];
      sum.z += nodes[i + 8];
    } else if (isSmall) return;
    else if (node < this.leafCount) {
      const middle = (start + end) >> 1;
      this.addBelow(2 * node, start, middle, x, y, z, minDot, sum);
      this.addBelow(2 * node + 1, middle, end, x, y, z, minDot, sum);
    } else {
      for (let k = 4 * start; k < 4 * end; k += 4) {
        if (!(x * normals[k] + y * normals[k + 1] + z * normals[k + 2] > minDot)) continue;
        sum.x += normals[k] * normals[k + 3];
        sum.y += normals[k + 1] * normals[k + 3];
        sum.z += normals[k + 2] * normals[k + 3];
      }
    }
  }

  private build(node: number, start: number, end: number): void {
    const { nodes, normals } = this;
    const i = node * NODE_SIZE;
    nodes.fill(Number.POSITIVE_INFINITY, i, i + 3);
    nodes.fill(Number.NEGATIVE_INFINITY, i + 3, i + 6);
    for (let k = 4 * start; k < 4 * end; k += 4) {
      for (let axis = 0; axis < 3; axis++) {
        const value = normals[k + axis];
        if (value < nodes[i + axis]) nodes[i + axis] = value;
        if (value > nodes[i + axis + 3]) nodes[i + axis + 3] = value;
        nodes[i + axis + 6] += value * normals[k + 3];
      }
    }
    if (node >= this.leafCount) return;
    const sizes = [0, 1, 2].map((axis) => nodes[i + axis + 3] - nodes[i + axis]);
    const middle = (start + end) >> 1;
    partition(normals, start, middle, end, sizes.indexOf(Math.max(...sizes)));
    this.build(2 * node, start, middle);
    this.build(2 * node + 1, middle, end);
  }
}

/**
 * Moves the smallest values of an axis before a place, and the others behind it, by quickselect. All positions count
 * normals.
 */
function partition(normals: Float64Array, start: number, place: number, end: number, axis: number): void {
  for (let low = start, high = end - 1; low < high; ) {
    const pivot = normals[4 * ((low + high) >> 1) + axis];
    let i = low;
    let j = high;
    while (i <= j) {
      while (normals[4 * i + axis] < pivot) i++;
      while (normals[4 * j + axis] > pivot) j--;
      if (i > j) break;
      for (let k = 0; k < 4; k++) {
        const value = normals[4 * i + k];
        normals[4 * i + k] = normals[4 * j + k];
        normals[4 * j + k] = value;
      }
      i++;
      j--;
    }
    if (place <= j) high = j;
    else if (place >= i) low = i;
    else return;
  }
}
