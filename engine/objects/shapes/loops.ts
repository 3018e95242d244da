import { Box2, type Path, type Vector2 } from "../../core/math";
import { linesIntersect } from "../../geometry/tools/predicates";

/** Points nearer than this are one. */
const POINT_TOLERANCE = 1e-3;

/** A closed outline with its points at the default sampling. */
export interface Loop {
  readonly path: Path;
  readonly points: readonly Vector2[];
  readonly box: Box2;
}

/** Samples a path as a closed outline: no point is repeated, not even the first. A damaged path has none. */
export function sampleOutline(path: Path, divisions?: number): Vector2[] {
  const points: Vector2[] = [];
  for (const point of path.getPoints(divisions)) {
    if (!point || !Number.isFinite(point.x + point.y)) return [];
    if (points.length === 0 || !isSamePoint(point, points[points.length - 1])) points.push(point);
  }
  if (points.length > 1 && isSamePoint(points[0], points[points.length - 1])) points.pop();
  return points;
}

export function isSamePoint(a: Vector2, b: Vector2): boolean {
  return a.manhattanDistanceTo(b) < POINT_TOLERANCE;
}

/** Paths that can't enclose anything are left out. */
export function createLoops(paths: readonly Path[]): Loop[] {
  return paths.flatMap((path) => {
    const points = sampleOutline(path);
    return points.length < 3 ? [] : { path, points, box: new Box2().setFromPoints(points) };
  });
}

/** Whether any of the loops crosses itself or another. Sweeps along x, so that only neighbouring sides are compared. */
export function haveCrossings(loops: readonly Loop[]): boolean {
  const sides: { left: Vector2; right: Vector2 }[] = [];
  for (const { points } of loops) {
    let a = points[points.length - 1];
    for (const b of points) {
      sides.push(a.x < b.x ? { left: a, right: b } : { left: b, right: a });
      a = b;
    }
  }
  sides.sort((a, b) => a.left.x - b.left.x);
  for (let i = 0; i < sides.length; i++) {
    const { left, right } = sides[i];
    for (let j = i + 1; j < sides.length && sides[j].left.x < right.x; j++) {
      if (linesIntersect(left, right, sides[j].left, sides[j].right)) return true;
    }
  }
  return false;
}
