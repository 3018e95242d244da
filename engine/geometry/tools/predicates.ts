import type { Vector2Like } from "../../core/math";

// Loops are arrays of points, the last of which joins the first.

/** Positive when the path from a through b to the point turns left, 0 when it is straight. */
export function getTurn(a: Vector2Like, b: Vector2Like, point: Vector2Like): number {
  return (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
}

/** Whether two segments cross; touching and overlapping ones don't. */
export function linesIntersect(a1: Vector2Like, a2: Vector2Like, b1: Vector2Like, b2: Vector2Like): boolean {
  return getTurn(a1, a2, b1) * getTurn(a1, a2, b2) < 0 && getTurn(b1, b2, a1) * getTurn(b1, b2, a2) < 0;
}

export function isPointLoopSelfIntersecting(loop: readonly Vector2Like[]): boolean {
  const count = loop.length;
  for (let i = 0; i < count; i++) {
    for (let j = i + 2; j < count; j++) {
      if (linesIntersect(loop[i], loop[i + 1], loop[j], loop[(j + 1) % count])) return true;
    }
  }
  return false;
}

/** Whether the edges of two loops cross. */
export function pathsIntersect(a: readonly Vector2Like[], b: readonly Vector2Like[]): boolean {
  return a.some((start, i) => {
    const end = a[(i + 1) % a.length];
    return b.some((otherStart, j) => linesIntersect(start, end, otherStart, b[(j + 1) % b.length]));
  });
}

/** Whether a point lies in a loop: an odd number of edges is to its left. */
export function isPointInPolygon({ x, y }: Vector2Like, polygon: readonly Vector2Like[]): boolean {
  let isInside = false;
  let start = polygon[polygon.length - 1];
  for (const end of polygon) {
    if (start.y >= y !== end.y >= y) {
      const crossingX = start.x + (end.x - start.x) * ((y - start.y) / (end.y - start.y));
      if (crossingX <= x) isInside = !isInside;
    }
    start = end;
  }
  return isInside;
}

/** Those of the points that lie in the polygon. */
export function getVerticesInPolygon<T extends Vector2Like>(
  points: readonly T[],
  polygon: readonly Vector2Like[],
): T[] {
  return points.filter((point) => isPointInPolygon(point, polygon));
}

/** How far two convex loops are apart, seen along their edges; negative when they overlap. */
export function getSeparatingDistance(a: readonly Vector2Like[], b: readonly Vector2Like[]): number {
  let distance = -Number.MAX_VALUE;
  for (const loop of [a, b]) {
    let start = loop[loop.length - 1];
    for (const end of loop) {
      const [dx, dy] = [end.x - start.x, end.y - start.y];
      const length = Math.sqrt(dx * dx + dy * dy);
      const [x, y] = [dy / length, -dx / length];
      const gap = Math.max(
        -getReach(b, -x, -y) - getReach(a, x, y), // b lies ahead of a
        -getReach(a, -x, -y) - getReach(b, x, y),
      );
      distance = Math.max(distance, gap);
      start = end;
    }
  }
  return distance;
}

/** The extent of the points along a direction. */
function getReach(points: readonly Vector2Like[], x: number, y: number): number {
  let reach = Number.NEGATIVE_INFINITY;
  for (const point of points) reach = Math.max(reach, point.x * x + point.y * y);
  return reach;
}
