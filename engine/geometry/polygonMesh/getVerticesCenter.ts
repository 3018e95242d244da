/*
 * Sums positions in one pass and divides by their count; no positions throw, as 0 / 0 would give
 * NaN.
 */
import { Vector3, type Vector3Like } from "../../core/math";

/** The mean of some positions. */
export function getVerticesCenter(vertices: Iterable<Vector3Like>): Vector3 {
  const center = new Vector3();
  let count = 0;
  for (const vertex of vertices) {
    center.add(vertex);
    count++;
  }
  if (count === 0) throw new Error("no vertices provided");
  return center.divideScalar(count);
}
