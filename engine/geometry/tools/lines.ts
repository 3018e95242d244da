import { Vector3, type Vector3Like } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";

const along = new Vector3();
const across = new Vector3();
const offset = new Vector3();

/** Where the line of a ray meets a plane, also behind the start; not finite when they are parallel. */
export function getRayPlaneIntersection(
  start: Vector3Like,
  direction: Vector3,
  planePoint: Vector3Like,
  planeNormal: Vector3Like,
): Vector3 {
  const distance = offset.subVectors(planePoint, start).dot(planeNormal);
  return new Vector3().copy(start).addScaledVector(direction, distance / direction.dot(planeNormal));
}

/** Where line A is nearest to line B: 0 at the start of A, 1 at its end, and NaN when they are parallel. */
export function getLineClosestPointParameter(
  startA: Vector3Like,
  endA: Vector3Like,
  pointB: Vector3Like,
  directionB: Vector3Like,
): number {
  along.subVectors(endA, startA);
  across.crossVectors(directionB, along);
  // The normal of the plane that holds B and the shortest segment between the lines.
  const normal = across.crossVectors(directionB, across).normalize();
  return normal.dot(offset.subVectors(startA, pointB)) / -along.dot(normal);
}

/** The points of two lines that are nearest to each other, each moved into its segment unless they are unclamped. */
export function getLineToLineClosestPoints(
  startA: Vector3,
  endA: Vector3,
  startB: Vector3,
  endB: Vector3,
  isUnclamped = false,
): [onA: Vector3, onB: Vector3] {
  const getPoint = (start: Vector3, end: Vector3, otherStart: Vector3, otherEnd: Vector3) => {
    const otherDirection = new Vector3().subVectors(otherEnd, otherStart).normalize();
    const parameter = getLineClosestPointParameter(start, end, otherStart, otherDirection);
    return new Vector3().lerpVectors(start, end, isUnclamped ? parameter : clamp01(parameter));
  };
  return [getPoint(startA, endA, startB, endB), getPoint(startB, endB, startA, endA)];
}
