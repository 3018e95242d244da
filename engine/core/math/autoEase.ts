import { Quaternion, Vector3 } from ".";

/** Of the earlier key, the key itself and the later key. */
type Triple<T> = readonly [T, T, T];

/** Values closer than this count as level. */
const LEVEL = 0.00001;

/**
 * The tangent of a smooth curve at a key: the slope halfway between the directions to its
 * neighbours. It is level where the curve is, and where the later key passes the earlier one's value after a turn.
 */
export function calculateAutoEaseTangentsNumber(
  [t0, t1, t2]: Triple<number>,
  [y0, y1, y2]: Triple<number>,
): number {
  const turns = (y0 < y1 && y2 < y0) || (y0 > y1 && y2 > y0);
  if (turns || Math.abs(y0 - y1) < LEVEL || Math.abs(y1 - y2) < LEVEL) return 0;
  const before = Math.hypot(t1 - t0, y1 - y0);
  const after = Math.hypot(t2 - t1, y2 - y1);
  const time = (t1 - t0) / before + (t2 - t1) / after;
  return time === 0 ? 0 : ((y1 - y0) / before + (y2 - y1) / after) / time;
}

export function calculateAutoEaseTangentsVector3(times: Triple<number>, [a, b, c]: Triple<Vector3>): Vector3 {
  const slope = (key: "x" | "y" | "z") => calculateAutoEaseTangentsNumber(times, [a[key], b[key], c[key]]);
  return new Vector3(slope("x"), slope("y"), slope("z"));
}

/** The result holds four slopes; it is not a rotation. */
export function calculateAutoEaseTangentsQuaternion(
  times: Triple<number>,
  [a, b, c]: Triple<Quaternion>,
): Quaternion {
  const slope = (key: "x" | "y" | "z" | "w") =>
    calculateAutoEaseTangentsNumber(times, [a[key], b[key], c[key]]);
  return new Quaternion(slope("x"), slope("y"), slope("z"), slope("w"));
}
