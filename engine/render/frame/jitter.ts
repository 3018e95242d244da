import type { Matrix4, Vector2 } from "../../core/math";
import { isOrthographic } from "../gl/uniformHelpers";

/** Where in the pixel each accumulated still frame samples, in pixels, from the centre outwards. */
export const JITTER_OFFSETS: readonly (readonly [x: number, y: number])[] = [
  [0.0760064, 0.00627154],
  [-0.144459, 0.0390484],
  [0.168966, 0.196432],
  [-0.0798212, -0.251854],
  [-0.265893, -0.136952],
  [0.305506, 0.00733972],
  [0.161946, -0.27694],
  [-0.184957, 0.268303],
  [0.343226, -0.204794],
  [-0.417997, 0.109882],
  [-0.0356609, 0.447081],
  [0.471465, 0.152882],
  [0.0698721, -0.498047],
  [-0.480987, -0.174856],
  [0.259545, 0.478149],
  [-0.343959, -0.453032],
  [0.454924, 0.38873],
  [-0.495422, -0.368709],
  [0.443327, -0.473296],
  [-0.452177, 0.466674],
];

/** Shifts a projection by the offset of a still frame. An off-centre projection stays where it is off centre. */
export function applyJitter(projection: Matrix4, index: number, resolution: Vector2): void {
  const [x, y] = JITTER_OFFSETS[index % JITTER_OFFSETS.length];
  const column = isOrthographic(projection) ? 12 : 8;
  projection.elements[column] += (2 * x) / resolution.x;
  projection.elements[column + 1] += (2 * y) / resolution.y;
}
