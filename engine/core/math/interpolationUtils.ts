import { Quaternion, Vector3 } from ".";
import { EasingUtils } from "./easing";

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
type NumberCurve = (...segment: Segment<number>) => number;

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

const hermite: NumberCurve = (deltaTime, t, prev, prevTangent, next, nextTangent) => {
  const t2 = t * t;
  const t3 = t2 * t;
  return (
    (2 * t3 - 3 * t2 + 1) * prev +
    (t3 - 2 * t2 + t) * deltaTime * (prevTangent || 0) +
    (3 * t2 - 2 * t3) * next +
    (t3 - t2) * deltaTime * (nextTangent || 0)
  );
};

/** The slope of `hermite`, per unit of time. */
const hermiteSlope: NumberCurve = (deltaTime, t, prev, prevTangent, next, nextTangent) => {
  const t2 = t * t;
  return (
    ((6 * t2 - 6 * t) * (prev - next)) / deltaTime +
    (3 * t2 - 4 * t + 1) * (prevTangent || 0) +
    (3 * t2 - 2 * t) * (nextTangent || 0)
  );
};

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

export interface Copyable<T> {
  copy(other: T): T;
}

/** The curves between two objects; each writes into the target and returns it. */
function objectCurves<T extends Copyable<T>>(
  create: () => T,
  hermiteOf: (target: T, ...segment: Segment<T>) => T,
  slopeOf: (target: T, ...segment: Segment<T>) => T,
  linearOf: (target: T, t: number, prev: T, next: T) => T,
) {
  return {
    constant: (target: T, prev: T): T => target.copy(prev),
    hermite: hermiteOf,
    hermiteWithTangent: (target: T, ...segment: Segment<T>) => ({
      value: hermiteOf(target, ...segment),
      tangent: slopeOf(create(), ...segment),
    }),
    linear: linearOf,
    ...easeAll((curve) => (target: T, t: number, prev: T, next: T) => linearOf(target, curve(t), prev, next)),
  };
}
export type ObjectCurves<T extends Copyable<T>> = ReturnType<typeof objectCurves<T>>;

/** Applies a curve of numbers to each component. */
const vectorCurve =
  (curve: NumberCurve) =>
  (target: Vector3, ...[deltaTime, t, prev, prevTangent, next, nextTangent]: Segment<Vector3>): Vector3 =>
    target.set(
      curve(deltaTime, t, prev.x, prevTangent?.x, next.x, nextTangent?.x),
      curve(deltaTime, t, prev.y, prevTangent?.y, next.y, nextTangent?.y),
      curve(deltaTime, t, prev.z, prevTangent?.z, next.z, nextTangent?.z),
    );

export const InterpolationUtilsVector3: ObjectCurves<Vector3> = objectCurves(
  () => new Vector3(),
  vectorCurve(hermite),
  vectorCurve(hermiteSlope),
  (target, t, prev, next) =>
    target.set(linear(t, prev.x, next.x), linear(t, prev.y, next.y), linear(t, prev.z, next.z)),
);

/** As `vectorCurve`. Signs are not aligned: one rotation stored with two signs blends through others. */
const quaternionCurve =
  (curve: NumberCurve) =>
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
const quaternionHermite = quaternionCurve(hermite);

/** The tangents of rotations hold a slope for each component; they are not rotations. */
export const InterpolationUtilsQuaternion: ObjectCurves<Quaternion> = objectCurves(
  () => new Quaternion(),
  (target, ...segment) => quaternionHermite(target, ...segment).normalize(),
  quaternionCurve(hermiteSlope),
  (target, t, prev, next) => target.slerpQuaternions(prev, next, t),
);
