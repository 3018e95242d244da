import type { Vector2Like } from "../../core/math";
import { getTurn } from "./predicates";

/**
 * The corners of the convex hull, counter-clockwise from the leftmost and lowest one. Points on its sides are left
 * out. Sorts the given array.
 */
export function convexHull<T extends Vector2Like>(points: T[]): T[] {
  points.sort((a, b) => a.x - b.x || a.y - b.y);
  return [...getChain(points), ...getChain(points.toReversed())];
}

/** Half of the hull, without the last point, where the other half begins. */
function getChain<T extends Vector2Like>(points: readonly T[]): T[] {
  const chain: T[] = [];
  for (const point of points) {
    while (chain.length >= 2 && getTurn(point, chain[chain.length - 2], chain[chain.length - 1]) <= 0) {
      chain.pop();
    }
    chain.push(point);
  }
  return chain.slice(0, -1);
}
