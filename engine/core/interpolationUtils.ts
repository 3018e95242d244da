import { EasingUtils } from "./easing";
import { Quaternion, Vector3 } from "./math";

/** A slope in value per unit of time; a missing one counts as 0. */
type Tangent<T> = T | null | undefined;

/** What follows the target in the parameters of a curve between objects. */
export type Segment<T> = [
  deltaTime: number,
  t: number,
  prev: T,
  prevTangent: Tangent<T>,
  next: T,
  nextTangent: Tangent<T>,
];

/** Makes a blend for each easing curve. */
function easeAll<Blend>(
  make: (curve: (t: number) => number) => Blend,
): Record<keyof typeof EasingUtils, Blend> {
  const blends = Object.entries(EasingUtils).map(([name, curve]) => [name, make(curve)]);
  return Object.fromEntries(blends);
}

function linear(t: number, prev: number, next: number): number {
  return (1 - t) * prev + t * next;
}

function hermite(
  deltaTime: number,
  t: number,
  prev: number,
  prevTangent: Tangent<number>,
  next: number,
  nextTangent: Tangent<number>,
): number {
  const t2 = t * t;
  const t3 = t2 * t;
  return (
    (2 * t3 - 3 * t2 + 1) * prev +
    (t3 - 2 * t2 + t) * deltaTime * (prevTangent || 0) +
    (3 * t2 - 2 * t3) * next +
    (t3 - t2) * deltaTime * (nextTangent || 0)
  );
}

/** The slope of `hermite`, per unit of time. */
function hermiteSlope(
  deltaTime: number,
  t: number,
  prev: number,
  prevTangent: Tangent<number>,
  next: number,
  nextTangent: Tangent<number>,
): number {
  const t2 = t * t;
  return (
    ((6 * t2 - 6 * t) * (prev - next)) / deltaTime +
    (3 * t2 - 4 * t + 1) * (prevTangent || 0) +
    (3 * t2 - 2 * t) * (nextTangent || 0)
  );
}

/** The curves between two numbers, `t` being the fraction of the way. */
export const InterpolationUtilsNumber = {
  constant: (prev: number): number => prev,
  hermite,
  hermiteWithTangent: (...segment: Segment<number>) => ({
    value: hermite(...segment),
    tangent: hermiteSlope(...segment),
  }),
  linear,
  ...easeAll((curve) => (t: number, prev: number, next: number) => linear(curve(t), prev, next)),
};

/** Applies a curve of numbers to each component. */
const vectorCurve =
  (curve: typeof hermite) =>
  (target: Vector3, ...[deltaTime, t, prev, prevTangent, next, nextTangent]: Segment<Vector3>): Vector3 =>
    target.set(
      curve(deltaTime, t, prev.x, prevTangent?.x, next.x, nextTangent?.x),
      curve(deltaTime, t, prev.y, prevTangent?.y, next.y, nextTangent?.y),
      curve(deltaTime, t, prev.z, prevTangent?.z, next.z, nextTangent?.z),
    );
const vectorHermite = vectorCurve(hermite);
const vectorSlope = vectorCurve(hermiteSlope);

function vectorLinear(target: Vector3, t: number, prev: Vector3, next: Vector3): Vector3 {
  return target.set(linear(t, prev.x, next.x), linear(t, prev.y, next.y), linear(t, prev.z, next.z));
}

/** The curves between two vectors; each writes into the target and answers it. */
export const InterpolationUtilsVector3 = {
  constant: (target: Vector3, prev: Vector3): Vector3 => target.copy(prev),
  hermite: vectorHermite,
  hermiteWithTangent: (target: Vector3, ...segment: Segment<Vector3>) => ({
    value: vectorHermite(target, ...segment),
    tangent: vectorSlope(new Vector3(), ...segment),
  }),
  linear: vectorLinear,
  ...easeAll(
    (curve) => (target: Vector3, t: number, prev: Vector3, next: Vector3) =>
      vectorLinear(target, curve(t), prev, next),
  ),
};

/** As `vectorCurve`. Signs are not aligned: one rotation stored with two signs blends through others. */
const quaternionCurve =
  (curve: typeof hermite) =>
  (
    target: Quaternion,
    ...[deltaTime, t, prev, prevTangent, next, nextTangent]: Segment<Quaternion>
  ): Quaternion =>
    target.set(
      curve(deltaTime, t, prev.x, prevTangent?.x, next.x, nextTangent?.x),
      curve(deltaTime, t, prev.y, prevTangent?.y, next.y, nextTangent?.y),
      curve(deltaTime, t, prev.z, prevTangent?.z, next.z, nextTangent?.z),
      curve(deltaTime, t, prev.w, prevTangent?.w, next.w, nextTangent?.w),
    );
const quaternionPosition = quaternionCurve(hermite);
const quaternionSlope = quaternionCurve(hermiteSlope);

function quaternionHermite(target: Quaternion, ...segment: Segment<Quaternion>): Quaternion {
  return quaternionPosition(target, ...segment).normalize();
}

function quaternionLinear(target: Quaternion, t: number, prev: Quaternion, next: Quaternion): Quaternion {
  return target.slerpQuaternions(prev, next, t);
}

/** The curves between two rotations. Their tangents hold a slope for each component and are no rotations. */
export const InterpolationUtilsQuaternion = {
  constant: (target: Quaternion, prev: Quaternion): Quaternion => target.copy(prev),
  hermite: quaternionHermite,
  hermiteWithTangent: (target: Quaternion, ...segment: Segment<Quaternion>) => ({
    value: quaternionHermite(target, ...segment),
    tangent: quaternionSlope(new Quaternion(), ...segment),
  }),
  linear: quaternionLinear,
  ...easeAll(
    (curve) => (target: Quaternion, t: number, prev: Quaternion, next: Quaternion) =>
      quaternionLinear(target, curve(t), prev, next),
  ),
};
