import { Vector2, Vector3 } from "../../../core/math";
import { toCount } from "../../../geometry/builders/shapeParameters";
import { getPointToTriangleDistance } from "../../../geometry/tools/triangles";
import type { SquarePlaneSettings } from "../squarePlaneSettings";

/** Where a decal's plane lies, in the space of the target's surface. */
export interface DecalFrame {
  /** The middle of the rectangle. */
  readonly origin: Vector3;
  /** Half the width, in the direction in which u grows. */
  readonly left: Vector3;
  /** Half the depth, in the direction in which v grows. */
  readonly up: Vector3;
  /** How far the decal floats above the surface. */
  readonly offset: number;
}

const corners = [new Vector3(), new Vector3(), new Vector3()] as const;

/** Returns the corners of a triangle in vectors that the next call overwrites. */
export function readTriangle(vertices: Float32Array, triangle: number) {
  for (let i = 0; i < 3; i++) corners[i].fromArray(vertices, 9 * triangle + 3 * i);
  return corners;
}

/** Returns the first of the triangles that are nearest to a point; -1 when there is none. */
export function findNearestTriangle(vertices: Float32Array, point: Vector3): number {
  /** The distance from the point to a triangle's extent along one axis. */
  const getGap = (i: number, coordinate: number) =>
    Math.max(
      Math.min(vertices[i], vertices[i + 3], vertices[i + 6]) - coordinate,
      coordinate - Math.max(vertices[i], vertices[i + 3], vertices[i + 6]),
    );
  // No triangle is nearer than the nearest one's box, nor farther than any corner: most need no exact test.
  let boundSquared = Number.POSITIVE_INFINITY;
  for (let i = 0; i < vertices.length; i += 9) {
    const squared =
      (vertices[i] - point.x) ** 2 + (vertices[i + 1] - point.y) ** 2 + (vertices[i + 2] - point.z) ** 2;
    if (squared < boundSquared) boundSquared = squared;
  }
  const bound = Math.sqrt(boundSquared) * (1 + 1e-9);

  let nearest = -1;
  let nearestDistance = Number.POSITIVE_INFINITY;
  for (let i = 0; i < vertices.length; i += 9) {
    if (getGap(i, point.x) > bound || getGap(i + 1, point.y) > bound || getGap(i + 2, point.z) > bound)
      continue;
    const [a, b, c] = readTriangle(vertices, i / 9);
    const distance = getPointToTriangleDistance(point, corners);
    if (distance < nearestDistance && b.sub(a).cross(c.sub(a)).lengthSq() > 0) {
      nearestDistance = distance;
      nearest = i / 9;
    }
  }
  return nearest;
}

/** More than can be seen, and few enough to clip every triangle with. */
const MAX_ROUNDNESS_SEGMENTS = 256;
/** A side between corners this round is a single point. */
const FULL_ROUNDNESS = 0.499999;

/** Returns the plane's outline in the unit square, counter-clockwise. It is rounded even while the plane itself isn't. */
export function calculateEdgePoints(settings: SquarePlaneSettings): Vector2[] {
  const [rw, rd] = [settings.width, settings.depth].map(
    (size) => Math.min(Math.abs(settings.roundnessRadius / size), 0.5) || 0,
  );
  const step =
    Math.PI / 2 / (2 * Math.min(toCount(settings.roundnessRadiusSegments, 0), MAX_ROUNDNESS_SEGMENTS));
  const getArc = (x: number, y: number, from: number, to: number) => {
    const points: Vector2[] = [];
    for (let angle = from + step; angle < to; angle += step) {
      points.push(new Vector2(x + rw * Math.cos(angle), y + rd * Math.sin(angle)));
    }
    return points;
  };
  const [xs, ys] = [rw, rd].map((radius) => (radius >= FULL_ROUNDNESS ? [0.5] : [radius, 1 - radius]));
  return [
    ...getArc(rw, rd, Math.PI, (3 * Math.PI) / 2),
    ...xs.map((x) => new Vector2(x, 0)),
    ...getArc(1 - rw, rd, (3 * Math.PI) / 2, 2 * Math.PI),
    ...ys.map((y) => new Vector2(1, y)),
    ...getArc(1 - rw, 1 - rd, 0, Math.PI / 2),
    ...xs.toReversed().map((x) => new Vector2(x, 1)),
    ...getArc(rw, 1 - rd, Math.PI / 2, Math.PI),
    ...ys.toReversed().map((y) => new Vector2(0, y)),
  ];
}
