// Parameters come from files and formulas, so the builders take any number and make the nearest shape that they can.

/** A shape with more triangles is built with fewer segments. */
export const MAX_TRIANGLES = 2 ** 21;
const MAX_SIZE = 1e12;

/** What every builder takes. */
export interface ShapeOptions {
  /** Whether the shape gets the first UV set. */
  readonly createUVs?: boolean;
}

export interface RoundedShapeOptions extends ShapeOptions {
  /** The radius of the edges. They are sharp unless both it and the segments are above 0. */
  readonly roundness?: number;
  readonly roundnessSegments?: number;
}

/** Returns a length: finite and not negative. */
export function toSize(value: number): number {
  return Math.min(Math.abs(value), MAX_SIZE) || 0;
}

/** Returns a whole number of segments, or the fallback in place of less than one. */
export function toCount(value: number | undefined, fallback = 1): number {
  return value !== undefined && value >= 1 ? Math.min(Math.floor(value), MAX_TRIANGLES) : fallback;
}

/** As `toCount`, for the segments around an axis. */
export function toRadialCount(value: number): number {
  return toCount(value, 3);
}

/** Returns the radius and the segments of a shape's edges: both 0 when they are sharp. */
export function getRoundness({
  roundness = 0,
  roundnessSegments,
}: RoundedShapeOptions): [radius: number, segments: number] {
  const segments = toCount(roundnessSegments, 0);
  return roundness > 0 && segments > 0 ? [toSize(roundness), segments] : [0, 0];
}

/** Halves the largest segment count until the shape has no more than `MAX_TRIANGLES`. */
export function limitSegments<Counts extends number[]>(
  counts: [...Counts],
  countTriangles: (...counts: Counts) => number,
): Counts {
  while (countTriangles(...counts) > MAX_TRIANGLES) {
    const largest = counts.indexOf(Math.max(...counts));
    counts[largest] = Math.ceil(counts[largest] / 2);
  }
  return counts;
}

/** A share of a whole that may be empty. */
export function ratio(part: number, whole: number): number {
  return whole === 0 ? 0 : part / whole;
}
