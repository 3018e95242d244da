import { Vector3, type Vector3Like } from "../../core/math";

export type TriangleCorners = readonly [Vector3Like, Vector3Like, Vector3Like];

/** The least sine of the angle between a ray and a triangle that it hits. A triangle without area is never hit. */
const MIN_SINE = 1e-12;
/** Hits count up to this far outside a triangle, as a share of its size. */
const EDGE_TOLERANCE = 1e-4;
const MIN_RAY_PARAMETER = 1e-6;

/** How far from a box a triangle still touches it. Below a size of 1, this is a share of the box's. */
const BOX_TOLERANCE = 1e-4;
const BOX_AXES = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)] as const;

// Scratch vectors: these functions run for every triangle of a mesh.
const toSecond = new Vector3();
const toThird = new Vector3();
const offset = new Vector3();
const cross = new Vector3();
const halfBox = new Vector3();
const boxCorners = [new Vector3(), new Vector3(), new Vector3()] as const;
const boxEdges = [new Vector3(), new Vector3(), new Vector3()] as const;

/** Where a ray hits a triangle, from either side, in lengths of the ray's direction; null when it doesn't. */
export function getRayTriangleIntersection(
  start: Vector3Like,
  direction: Vector3Like,
  [first, second, third]: TriangleCorners,
  minParameter: number,
  maxParameter: number,
): number | null {
  toSecond.subVectors(second, first);
  toThird.subVectors(third, first);
  cross.crossVectors(direction, toThird);
  const determinant = toSecond.dot(cross);
  offset.subVectors(start, first);
  const u = offset.dot(cross) / determinant;
  if (u < -EDGE_TOLERANCE || u > 1 + EDGE_TOLERANCE) return null;
  cross.crossVectors(offset, toSecond);
  const v = cross.dot(direction) / determinant;
  if (v < -EDGE_TOLERANCE || u + v > 1 + EDGE_TOLERANCE) return null;

  const parameter = toThird.dot(cross) / determinant;
  const isHit = parameter > MIN_RAY_PARAMETER && parameter >= minParameter && parameter <= maxParameter;
  return isHit && !isParallel(determinant, direction) ? parameter : null;
}

/** The determinant shrinks with the triangle and with the length of the direction. */
function isParallel(determinant: number, { x, y, z }: Vector3Like): boolean {
  const size = (x * x + y * y + z * z) * toSecond.lengthSq() * toThird.lengthSq();
  return determinant ** 2 < MIN_SINE ** 2 * size;
}

/**
 * The distance from a point to the nearest point of a triangle; NaN when corners coincide. After Eberly: the
 * nearest point is first + s * (second - first) + t * (third - first), and the signs of s and t on the triangle's
 * plane show whether it is inside, on which side or at which corner.
 */
export function getPointToTriangleDistance(
  point: Vector3Like,
  [first, second, third]: TriangleCorners,
): number {
  toSecond.subVectors(second, first);
  toThird.subVectors(third, first);
  offset.subVectors(first, point);
  const a = toSecond.dot(toSecond);
  const b = toSecond.dot(toThird);
  const c = toThird.dot(toThird);
  const d = toSecond.dot(offset);
  const e = toThird.dot(offset);
  const determinant = a * c - b * b;
  const oppositeSquared = a - 2 * b + c;
  let s = b * e - c * d;
  let t = b * d - a * e;

  if (s + t <= determinant) {
    if (s < 0 && (t >= 0 || d >= 0)) {
      s = 0;
      t = getShare(-e, c);
    } else if (t < 0) {
      s = getShare(-d, a);
      t = 0;
    } else {
      s /= determinant;
      t /= determinant;
    }
  } else if (s < 0 && c + e <= b + d) {
    s = 0;
    t = getShare(-e, c);
  } else if (s >= 0 && t < 0) {
    const isBesideCorner = a + d <= b + e;
    t = isBesideCorner ? 0 : getShare(a + d - b - e, oppositeSquared);
    s = isBesideCorner ? getShare(-d, a) : 1 - t;
  } else {
    s = getShare(c + e - b - d, oppositeSquared);
    t = 1 - s;
  }
  return offset.addScaledVector(toSecond, s).addScaledVector(toThird, t).length();
}

/** The ratio of a part to the whole, clamped to 0..1. */
function getShare(part: number, whole: number): number {
  if (part <= 0) return 0;
  return part >= whole ? 1 : part / whole;
}

/** Whether a triangle and an upright box overlap or touch. A triangle without area never does. */
export function getTriangleBoundingBoxIntersection(
  triangle: TriangleCorners,
  boxCenter: Vector3Like,
  boxHalfSize: Vector3Like,
  triangleNormal?: Vector3Like | null,
): boolean {
  halfBox.copy(boxHalfSize);
  halfBox.addScalar(BOX_TOLERANCE * Math.min(1, Math.max(halfBox.x, halfBox.y, halfBox.z)));
  for (let i = 0; i < 3; i++) boxCorners[i].subVectors(triangle[i], boxCenter);
  if (BOX_AXES.some(isBoxApartAlong)) return false;

  for (let i = 0; i < 3; i++) boxEdges[i].subVectors(boxCorners[(i + 1) % 3], boxCorners[i]);
  if (triangleNormal) cross.copy(triangleNormal);
  else cross.crossVectors(boxEdges[0], toThird.subVectors(boxCorners[2], boxCorners[0]));
  const planeDistance = cross.dot(boxCorners[0]);
  const reach = getBoxReach(cross);
  if (Math.sign(reach - planeDistance) === Math.sign(-reach - planeDistance)) return false;

  return !BOX_AXES.some((axis) => boxEdges.some((edge) => isBoxApartAlong(cross.crossVectors(axis, edge))));
}

function isBoxApartAlong(axis: Vector3): boolean {
  const [first, second, third] = boxCorners;
  const [a, b, c] = [first.dot(axis), second.dot(axis), third.dot(axis)];
  const reach = getBoxReach(axis);
  return Math.min(a, b, c) > reach || Math.max(a, b, c) < -reach;
}

/** The half extent of the box along a direction. */
function getBoxReach({ x, y, z }: Vector3): number {
  return halfBox.x * Math.abs(x) + halfBox.y * Math.abs(y) + halfBox.z * Math.abs(z);
}

/** The weights of a triangle's corners at a point or, off the triangle's plane, below it. */
export function getBarycentricCoordinates(
  point: Vector3Like,
  a: Vector3Like,
  b: Vector3Like,
  c: Vector3Like,
): Vector3 {
  toSecond.subVectors(b, a);
  toThird.subVectors(c, a);
  offset.subVectors(point, a);
  const bb = toSecond.dot(toSecond);
  const bc = toSecond.dot(toThird);
  const cc = toThird.dot(toThird);
  const pb = offset.dot(toSecond);
  const pc = offset.dot(toThird);
  const determinant = bb * cc - bc * bc;
  const weightB = (cc * pb - bc * pc) / determinant;
  const weightC = (bb * pc - bc * pb) / determinant;
  return new Vector3(1 - weightB - weightC, weightB, weightC);
}
