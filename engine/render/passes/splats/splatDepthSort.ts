import type { Vector3Like } from "../../../core/math";

// Runs in the sort worker, which has to stay small: nothing but types is imported here.

const CHUNK_SIZE = 256;
const BIN_COUNT = 32;
const MIN_RANGE = 1e-6;

export function getBucketCount(splatCount: number): number {
  return 2 ** Math.min(Math.max(Math.round(Math.log2(splatCount / 4)), 10), 20) + 1;
}

/**
 * Orders splats along an axis with a counting sort. The range of depths is cut into bins, and the bins that many splats
 * lie in get more of the buckets.
 */
export class SplatDepthSort {
  private centers: Float32Array = new Float32Array(0);
  /** A bounding sphere for each run of splats, from which the density is estimated: x, y, z and radius. */
  private chunks = new Float32Array(0);
  private readonly min = new Float64Array(3);
  private readonly max = new Float64Array(3);
  private keys = new Uint32Array(0);
  private buckets = new Uint32Array(0);
  private readonly binChunks = new Uint32Array(BIN_COUNT);
  private readonly binStarts = new Uint32Array(BIN_COUNT);
  private readonly binSizes = new Uint32Array(BIN_COUNT);

  get splatCount(): number {
    return this.keys.length;
  }

  /** Keeps the array, and sets what isn't finite in it to 0. */
  setCenters(centers: Float32Array): void {
    const count = Math.floor(centers.length / 3);
    this.centers = centers;
    if (count !== this.keys.length) {
      this.keys = new Uint32Array(count);
      this.buckets = new Uint32Array(getBucketCount(count));
      this.chunks = new Float32Array(4 * Math.ceil(count / CHUNK_SIZE));
    }
    this.min.fill(Infinity);
    this.max.fill(-Infinity);
    for (let chunk = 0; 4 * chunk < this.chunks.length; chunk++) this.measureChunk(chunk);
  }

  /** Writes the splats' indices by rising depth along the direction. Of two equally deep, the later comes first. */
  sort(direction: Vector3Like, order: Uint32Array): void {
    const { keys, buckets } = this;
    buckets.fill(0);
    this.countKeys(direction);
    for (let i = 1; i < buckets.length; i++) buckets[i] += buckets[i - 1];
    for (let i = 0; i < keys.length; i++) order[--buckets[keys[i]]] = i;
  }

  private measureChunk(chunk: number): void {
    const { centers, chunks } = this;
    const end = 3 * Math.min((chunk + 1) * CHUNK_SIZE, this.splatCount);
    let diagonalSquared = 0;
    for (let axis = 0; axis < 3; axis++) {
      let min = Infinity;
      let max = -Infinity;
      for (let i = 3 * chunk * CHUNK_SIZE + axis; i < end; i += 3) {
        if (!Number.isFinite(centers[i])) centers[i] = 0;
        if (centers[i] < min) min = centers[i];
        if (centers[i] > max) max = centers[i];
      }
      chunks[4 * chunk + axis] = (min + max) / 2;
      diagonalSquared += (max - min) ** 2;
      this.min[axis] = Math.min(this.min[axis], min);
      this.max[axis] = Math.max(this.max[axis], max);
    }
    chunks[4 * chunk + 3] = Math.sqrt(diagonalSquared) / 2;
  }

  private countKeys({ x, y, z }: Vector3Like): void {
    const { centers, keys, buckets, binStarts, binSizes, min, max } = this;
    const smallest = x * (x > 0 ? min : max)[0] + y * (y > 0 ? min : max)[1] + z * (z > 0 ? min : max)[2];
    const largest = x * (x > 0 ? max : min)[0] + y * (y > 0 ? max : min)[1] + z * (z > 0 ? max : min)[2];
    if (!(largest - smallest >= MIN_RANGE)) {
      keys.fill(0);
      buckets[0] = keys.length;
      return;
    }
    const binsPerUnit = BIN_COUNT / (largest - smallest);
    this.shareBuckets({ x, y, z }, smallest, binsPerUnit);
    const lastKey = buckets.length - 1;
    for (let i = 0, at = 0; i < keys.length; i++, at += 3) {
      const place = (x * centers[at] + y * centers[at + 1] + z * centers[at + 2] - smallest) * binsPerUnit;
      const bin = Math.min(place | 0, BIN_COUNT - 1);
      const key = Math.min((binStarts[bin] + binSizes[bin] * (place - bin)) | 0, lastKey);
      keys[i] = key;
      buckets[key]++;
    }
  }

  /** Gives each bin buckets in proportion to the chunks that reach into it. */
  private shareBuckets({ x, y, z }: Vector3Like, smallest: number, binsPerUnit: number): void {
    const { chunks, binChunks, binStarts, binSizes } = this;
    binChunks.fill(0);
    let total = 0;
    for (let at = 0; at < chunks.length; at += 4) {
      const depth = x * chunks[at] + y * chunks[at + 1] + z * chunks[at + 2] - smallest;
      const radius = chunks[at + 3];
      const end = Math.min(Math.ceil((depth + radius) * binsPerUnit), BIN_COUNT);
      for (let bin = Math.max(Math.floor((depth - radius) * binsPerUnit), 0); bin < end; bin++) {
        binChunks[bin]++;
        total++;
      }
    }
    for (let bin = 0, start = 0; bin < BIN_COUNT; start += binSizes[bin++]) {
      binStarts[bin] = start;
      binSizes[bin] = total === 0 ? 0 : (binChunks[bin] / total) * this.buckets.length;
    }
  }
}
