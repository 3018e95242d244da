import type { Vector2Like } from "../../core/math";

/** On which side of the line through a and b a point lies: positive for left, 0 on the line. */
function getSide(a: Vector2Like, b: Vector2Like, point: Vector2Like): number {
  return (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
}

/** Whether two segments cross; touching and overlapping ones don't. */
export function linesIntersect(a1: Vector2Like, a2: Vector2Like, b1: Vector2Like, b2: Vector2Like): boolean {
  return getSide(a1, a2, b1) * getSide(a1, a2, b2) < 0 && getSide(b1, b2, a1) * getSide(b1, b2, a2) < 0;
}
