import { Quaternion, Vector3 } from ".";
import {
  type Copyable,
  InterpolationUtilsNumber,
  InterpolationUtilsQuaternion,
  InterpolationUtilsVector3,
  type ObjectCurves,
  type Segment,
} from "./interpolationUtils";

/** How a value changes between two keyframes. JSON stores the names, binary animations the codes. */
export const InterpolationType = {
  CONSTANT: "CONSTANT",
  LINEAR: "LINEAR",
  /** A smooth curve through tangents that are kept in value per unit of time, whatever the segment's length. */
  HERMITE_NORMALIZED: "HERMITE_NORMALIZED",
  EASE_IN_CUBIC: "EASE_IN_CUBIC",
  EASE_OUT_CUBIC: "EASE_OUT_CUBIC",
  EASE_IN_OUT_CUBIC: "EASE_IN_OUT_CUBIC",
} as const;
export type InterpolationType = (typeof InterpolationType)[keyof typeof InterpolationType];

/** The codes are the 1-based indices of this array. */
const TYPES_BY_CODE: readonly InterpolationType[] = Object.values(InterpolationType);

export function interpolationTypeToNumber(type: InterpolationType): number {
  const index = TYPES_BY_CODE.indexOf(type);
  if (index < 0) throw new Error("unknown interpolation type");
  return index + 1;
}

export function interpolationTypeFromNumber(code: number): InterpolationType {
  const type = TYPES_BY_CODE[code - 1];
  if (type === undefined) throw new Error("unknown interpolation type");
  return type;
}

export interface InterpolationRequest<T> {
  interpolationType: InterpolationType;
  /** The segment's length; tangents are in value per unit of it. */
  deltaTime: number;
  /** The fraction between the earlier and the later value; extrapolates beyond 0 and 1. */
  time: number;
  prevPoint: T;
  prevTangent?: T | null;
  nextPoint: T;
  nextTangent?: T | null;
}

/** The operations that blend by the fraction alone. */
const BLENDS = {
  LINEAR: "linear",
  EASE_IN_CUBIC: "easeInCubic",
  EASE_OUT_CUBIC: "easeOutCubic",
  EASE_IN_OUT_CUBIC: "easeInOutCubic",
} as const;

export function getInterpolationOfNumber(request: InterpolationRequest<number>): number {
  const { interpolationType, deltaTime, time, prevPoint, prevTangent, nextPoint, nextTangent } = request;
  const curves = InterpolationUtilsNumber;
  switch (interpolationType) {
    case InterpolationType.CONSTANT:
      return curves.constant(prevPoint);
    case InterpolationType.HERMITE_NORMALIZED:
      return curves.hermite(deltaTime, time, prevPoint, prevTangent, nextPoint, nextTangent);
    default:
      // Returns no value for an interpolation type that this engine doesn't support.
      return curves[BLENDS[interpolationType]]?.(time, prevPoint, nextPoint);
  }
}

function interpolateInto<T extends Copyable<T>>(
  target: T,
  curves: ObjectCurves<T>,
  request: InterpolationRequest<T>,
): T {
  const { interpolationType, deltaTime, time, prevPoint, prevTangent, nextPoint, nextTangent } = request;
  switch (interpolationType) {
    case InterpolationType.CONSTANT:
      return curves.constant(target, prevPoint);
    case InterpolationType.HERMITE_NORMALIZED:
      return curves.hermite(target, deltaTime, time, prevPoint, prevTangent, nextPoint, nextTangent);
    default:
      return curves[BLENDS[interpolationType]]?.(target, time, prevPoint, nextPoint);
  }
}

export function getInterpolationOfVec3(request: InterpolationRequest<Vector3>): Vector3 {
  return interpolateInto(new Vector3(), InterpolationUtilsVector3, request);
}

export function getInterpolationOfQuaternion(request: InterpolationRequest<Quaternion>): Quaternion {
  return interpolateInto(new Quaternion(), InterpolationUtilsQuaternion, request);
}

/** A number, or a new vector or quaternion; values of other kinds can't be blended and stay as they are. */
export function getInterpolatedValue<T>(request: InterpolationRequest<T>): T;
export function getInterpolatedValue(request: InterpolationRequest<unknown>): unknown {
  const { prevPoint } = request;
  if (typeof prevPoint === "number") return getInterpolationOfNumber(request as InterpolationRequest<number>);
  if (prevPoint instanceof Vector3) return getInterpolationOfVec3(request as InterpolationRequest<Vector3>);
  if (prevPoint instanceof Quaternion)
    return getInterpolationOfQuaternion(request as InterpolationRequest<Quaternion>);
  return prevPoint;
}

/** What a keyframe inserted into a segment holds. */
export interface InterpolatedKeyframe<T> {
  /** The value. */
  p: T;
  /** The tangent, for smooth curves. */
  t?: T;
  /** The kind that the new keyframe takes. */
  i: InterpolationType;
}

export function getInterpolatedKeyframeValues<T>(
  interpolationType: InterpolationType,
  deltaTime: number,
  time: number,
  prevPoint: T,
  prevTangent: T | null | undefined,
  nextPoint: T,
  nextTangent: T | null | undefined,
): InterpolatedKeyframe<T>;
export function getInterpolatedKeyframeValues(
  interpolationType: InterpolationType,
  ...segment: Segment<unknown>
): InterpolatedKeyframe<unknown> {
  const [deltaTime, time, prevPoint, prevTangent, nextPoint, nextTangent] = segment;
  const isQuaternion = prevPoint instanceof Quaternion;
  const isInterpolable = typeof prevPoint === "number" || prevPoint instanceof Vector3 || isQuaternion;
  if (!isInterpolable || !(interpolationType in InterpolationType))
    return { p: prevPoint, i: interpolationType };

  if (interpolationType === InterpolationType.HERMITE_NORMALIZED) {
    const { value, tangent } = hermiteWithTangent(segment);
    return { p: value, t: tangent, i: interpolationType };
  }
  const request = { interpolationType, deltaTime, time, prevPoint, prevTangent, nextPoint, nextTangent };
  const holds = interpolationType === InterpolationType.CONSTANT && !isQuaternion;
  return { p: getInterpolatedValue(request), i: holds ? interpolationType : InterpolationType.LINEAR };
}

function hermiteWithTangent(segment: Segment<unknown>): { value: unknown; tangent: unknown } {
  const prevPoint = segment[2];
  if (prevPoint instanceof Vector3)
    return InterpolationUtilsVector3.hermiteWithTangent(new Vector3(), ...(segment as Segment<Vector3>));
  if (prevPoint instanceof Quaternion)
    return InterpolationUtilsQuaternion.hermiteWithTangent(
      new Quaternion(),
      ...(segment as Segment<Quaternion>),
    );
  return InterpolationUtilsNumber.hermiteWithTangent(...(segment as Segment<number>));
}
