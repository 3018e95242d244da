import type { Vector2Like } from "../../core/math";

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
    while (chain.length >= 2 && getTurn(chain[chain.length - 2], chain[chain.length - 1], point) <= 0) {
      chain.pop();
    }
    chain.push(point);
  }
  return chain.slice(0, -1);
}

/** Positive when the path from a through b to the point turns left. */
function getTurn(a: Vector2Like, b: Vector2Like, point: Vector2Like): number {
  return (a.x - point.x) * (b.y - point.y) - (a.y - point.y) * (b.x - point.x);
}
