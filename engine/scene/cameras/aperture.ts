import { Vector2, type Vector2Like } from "../../core/math";
import { getHalton } from "../../core/math/halton";
import { isPointInPolygon } from "../../geometry/tools/predicates";

const HEART = 14;
/** The outline of the heart, with x to the right and y up. */
export const H_VERTS: readonly Vector2[] = [
  [0.0066, -0.9533],
  [-0.4256, -0.3647],
  [-0.8279, 0.0749],
  [-0.9844, 0.4028],
  [-0.895, 0.7604],
  [-0.6342, 0.9541],
  [-0.366, 0.9392],
  [-0.1573, 0.7977],
  [-0.0009, 0.4922],
  [0.1407, 0.7977],
  [0.3791, 0.9616],
  [0.6399, 0.9541],
  [0.9007, 0.7828],
  [0.9975, 0.4251],
  [0.8113, 0.0898],
  [0.4089, -0.3647],
].map(([x, y]) => new Vector2(x, y));

/**
 * Whether a point lies in an aperture, which fits into the unit circle. Codes below 3 are the disc and 14 is the heart;
 * any other is the number of corners of a regular polygon, the first one on the positive x axis.
 */
export function isSampleInShape(sample: Vector2Like, shape: number): boolean {
  const { x, y } = sample;
  if (shape < 3) return x * x + y * y <= 1;
  if (shape === HEART) return isPointInPolygon(sample, H_VERTS);
  const edgeDistance = Math.cos(Math.PI / shape);
  for (let edge = 0; edge < shape; edge++) {
    const angle = ((2 * edge + 1) * Math.PI) / shape;
    if (x * Math.cos(angle) + y * Math.sin(angle) > edgeDistance) return false;
  }
  return true;
}

/** The first point of the sequence in the aperture, from the index on, and the index to continue from. */
export function findSample(shape: number, index: number): { sample: Vector2; nextIndex: number } {
  const sample = new Vector2();
  do {
    sample.set(getHalton(index, 2) * 2 - 1, getHalton(index, 3) * 2 - 1);
    index++;
  } while (!isSampleInShape(sample, shape));
  return { sample, nextIndex: index };
}
