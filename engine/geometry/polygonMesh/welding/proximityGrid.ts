import type { Vector3Like } from "../../../core/math";

const NONE = -1;

const MIN_CELL_SIZE = 1e-6;

/** Damaged positions can lie so far out that cells there have no neighbours; they are hashed onto the others. */
const LAST_CELL = 2 ** 48;
const LARGE_PRIME = 4294967291;

/** A hash grid of movable points, identified by index, for fast proximity queries. */
export class ProximityGrid {
  private readonly cellSize: number;
  /** The first point of every bucket of cells and, for every point, the next one in its bucket. */
  private readonly first: Int32Array;
  private readonly next: Int32Array;

  /** `positions` holds x, y and z of each point; "near" means within `reach`. */
  constructor(
    private readonly positions: Float64Array,
    private readonly reach: number,
  ) {
    this.cellSize = Math.max(2 * reach, MIN_CELL_SIZE);
    const count = positions.length / 3;
    this.first = new Int32Array(2 ** Math.ceil(Math.log2(count + 1))).fill(NONE);
    this.next = new Int32Array(count);
    for (let point = 0; point < count; point++) this.file(point);
  }

  move(point: number, { x, y, z }: Vector3Like): void {
    const { positions, first, next } = this;
    const bucket = this.getBucketOf(point);
    positions[3 * point] = x;
    positions[3 * point + 1] = y;
    positions[3 * point + 2] = z;
    if (this.getBucketOf(point) === bucket) return;
    if (first[bucket] === point) {
      first[bucket] = next[point];
    } else {
      let before = first[bucket];
      while (next[before] !== point) before = next[before];
      next[before] = next[point];
    }
    this.file(point);
  }

  /** Removes a point from all later queries. */
  remove(point: number): void {
    this.positions.fill(Number.NaN, 3 * point, 3 * point + 3);
  }

  isNear(point: number, place: Vector3Like, reach = this.reach): boolean {
    const x = this.positions[3 * point] - place.x;
    const y = this.positions[3 * point + 1] - place.y;
    const z = this.positions[3 * point + 2] - place.z;
    return x * x + y * y + z * z <= reach * reach;
  }

  /** Whether a point other than the given one is near a position. */
  hasNear(place: Vector3Like, except: number): boolean {
    return this.someAround(place, this.reach, (point) => point !== except && this.isNear(point, place));
  }

  /** The points within a distance, by ascending number. */
  getNear(place: Vector3Like, distance: number): number[] {
    const near = new Set<number>(); // cells can share a bucket
    this.someAround(place, distance, (point) => {
      if (this.isNear(point, place, distance)) near.add(point);
      return false;
    });
    return [...near].sort((a, b) => a - b);
  }

  /** Tests points in the cells around a position until one passes. */
  private someAround(place: Vector3Like, reach: number, test: (point: number) => boolean): boolean {
    const [endX, endY, endZ] = [place.x + reach, place.y + reach, place.z + reach].map(this.getCell, this);
    for (let i = this.getCell(place.x - reach); i <= endX; i++) {
      for (let j = this.getCell(place.y - reach); j <= endY; j++) {
        for (let k = this.getCell(place.z - reach); k <= endZ; k++) {
          let point = this.first[this.getBucket(i, j, k)];
          for (; point !== NONE; point = this.next[point]) if (test(point)) return true;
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

  private getCell(coordinate: number): number {
    const cell = Math.floor(coordinate / this.cellSize);
    return Math.abs(cell) < LAST_CELL ? cell : cell % LARGE_PRIME;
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
