import { Box2, type Path, Vector2 } from "../../core/math";
import { linesIntersect } from "../../geometry/tools/predicates";

/** Points nearer than this are one. On an outline smaller than 1, it is a share of its size. */
const POINT_TOLERANCE = 1e-3;

/** A closed outline with its points at the default sampling. */
export interface Loop {
  readonly path: Path;
  readonly points: readonly Vector2[];
  readonly box: Box2;
}

/** Samples a path as a closed outline: no point is repeated, not even the first. A damaged path has none. */
export function sampleOutline(path: Path, divisions?: number): Vector2[] {
  const samples = path.getPoints(divisions);
  if (!samples.every((point) => point && Number.isFinite(point.x + point.y))) return [];
  const points: Vector2[] = [];
  const isSame = createPointTest(samples);
  for (const point of samples)
    if (points.length === 0 || !isSame(point, points[points.length - 1])) points.push(point);
  if (points.length > 1 && isSame(points[0], points[points.length - 1])) points.pop();
  return points;
}

/** Returns a function that tells whether two points of an outline are one. */
export function createPointTest(outline: readonly Vector2[]): (a: Vector2, b: Vector2) => boolean {
  const { x: width, y: height } = new Box2().setFromPoints([...outline]).getSize(new Vector2());
  const tolerance = POINT_TOLERANCE * Math.min(1, Math.max(width, height));
  return (a, b) => a.manhattanDistanceTo(b) <= tolerance;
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
