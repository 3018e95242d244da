import type { Vector3Like } from "../core/math";

const NONE = -1;

/** Cells per axis at most, which keeps their numbers exact however short the reach is. */
const MAX_CELLS = 2 ** 20;

/** Moving points, known by their numbers, and a quick answer to whether any of them is near a place. */
export class ProximityGrid {
  private readonly origin: number;
  private readonly cellSize: number;
  /** The first point of every bucket of cells and, for every point, the next one in its bucket. */
  private readonly first: Int32Array;
  private readonly next: Int32Array;

  /** The positions are x, y and z of one point after the other; near is what lies within the reach. */
  constructor(
    private readonly positions: Float64Array,
    private readonly reach: number,
  ) {
    const min = positions.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY);
    const max = positions.reduce((a, b) => Math.max(a, b), Number.NEGATIVE_INFINITY);
    this.origin = min;
    this.cellSize = Math.max(2 * reach, (max - min) / MAX_CELLS) || 1;
    const count = positions.length / 3;
    this.first = new Int32Array(2 ** Math.ceil(Math.log2(count + 1))).fill(NONE);
    this.next = new Int32Array(count);
    for (let point = 0; point < count; point++) this.file(point);
  }

  move(point: number, { x, y, z }: Vector3Like): void {
    this.remove(point);
    this.positions[3 * point] = x;
    this.positions[3 * point + 1] = y;
    this.positions[3 * point + 2] = z;
    this.file(point);
  }

  /** Takes a point out; it is near nothing any more. */
  remove(point: number): void {
    const { first, next } = this;
    const bucket = this.getBucketOf(point);
    if (first[bucket] === point) {
      first[bucket] = next[point];
    } else {
      let before = first[bucket];
      while (next[before] !== point) before = next[before];
      next[before] = next[point];
    }
    this.positions.fill(Number.NaN, 3 * point, 3 * point + 3);
  }

  isNear(point: number, place: Vector3Like): boolean {
    const x = this.positions[3 * point] - place.x;
    const y = this.positions[3 * point + 1] - place.y;
    const z = this.positions[3 * point + 2] - place.z;
    return x * x + y * y + z * z <= this.reach * this.reach;
  }

  /** Whether a point other than the given one is near a place. */
  hasNear(place: Vector3Like, except: number): boolean {
    const { reach } = this;
    const [endX, endY, endZ] = [place.x + reach, place.y + reach, place.z + reach].map(this.getCell, this);
    for (let i = this.getCell(place.x - reach); i <= endX; i++) {
      for (let j = this.getCell(place.y - reach); j <= endY; j++) {
        for (let k = this.getCell(place.z - reach); k <= endZ; k++) {
          let point = this.first[this.getBucket(i, j, k)];
          for (; point !== NONE; point = this.next[point]) {
            if (point !== except && this.isNear(point, place)) return true;
          }
        }
      }
    }
    return false;
  }

  private file(point: number): void {
    const bucket = this.getBucketOf(point);
    this.next[point] = this.first[bucket];
    this.first[bucket] = point;
  }

  /** Places outside the grid count to the cells around it. */
  private getCell(coordinate: number): number {
    const cell = Math.floor((coordinate - this.origin) / this.cellSize);
    return Math.min(Math.max(cell, -1), MAX_CELLS + 1);
  }

  private getBucketOf(point: number): number {
    const { positions } = this;
    return this.getBucket(
      this.getCell(positions[3 * point]),
      this.getCell(positions[3 * point + 1]),
      this.getCell(positions[3 * point + 2]),
    );
  }

  private getBucket(i: number, j: number, k: number): number {
    const hash = Math.imul(i, 73856093) ^ Math.imul(j, 19349663) ^ Math.imul(k, 83492791);
    return hash & (this.first.length - 1);
  }
}
