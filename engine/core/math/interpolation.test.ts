/*
 * Checks how values between two keyframes are blended, what a keyframe inserted into a segment
 * holds, and which slopes automatic tangents get. Local helpers fix the segment's length at 2 and
 * give both ends the same tangent, so the cases differ in kind, time and values alone. Numbers set
 * the expected results, which components of vectors and quaternions must then match.
 */
import { describe, expect, it } from "vitest";
import { Quaternion, Vector3 } from ".";
import {
  calculateAutoEaseTangentsNumber,
  calculateAutoEaseTangentsQuaternion,
  calculateAutoEaseTangentsVector3,
} from "./autoEase";
import { EasingUtils } from "./easing";
import {
  getInterpolatedKeyframeValues,
  getInterpolatedValue,
  InterpolationType,
  interpolationTypeFromNumber,
  interpolationTypeToNumber,
} from "./interpolation";

/**
 * The order of declaration counts: the codes 1 to 6 are matched to the kinds by position.
 */
const KINDS = Object.values(InterpolationType);
const { CONSTANT, LINEAR, HERMITE_NORMALIZED, EASE_IN_CUBIC, EASE_OUT_CUBIC, EASE_IN_OUT_CUBIC } =
  InterpolationType;

it("stores kinds as codes", () => {
  expect(KINDS.map(interpolationTypeToNumber)).toEqual([1, 2, 3, 4, 5, 6]);
  expect([1, 2, 3, 4, 5, 6].map(interpolationTypeFromNumber)).toEqual(KINDS);
  for (const code of [0, 7])
    expect(() => interpolationTypeFromNumber(code)).toThrow("unknown interpolation type");
});

describe("between two values", () => {
  // A tangent left out reaches the curve as undefined and counts as a slope of 0.
  const value = <T>(
    interpolationType: InterpolationType,
    time: number,
    prevPoint: T,
    nextPoint: T,
    tangent?: T,
  ) =>
    getInterpolatedValue({
      interpolationType,
      deltaTime: 2,
      time,
      prevPoint,
      nextPoint,
      prevTangent: tangent,
      nextTangent: tangent,
    });

  // The last time, 1.5, extrapolates. The smooth curve then falls back to 0, as 3 * 2.25 - 2 *
  // 3.375 = 0, while ease-out gives 1 + 0.5 ** 3 = 1.125 of the way.
  it.each([
    [CONSTANT, [0, 0, 0, 0, 0]],
    [LINEAR, [0, 2.5, 5, 10, 15]],
    [HERMITE_NORMALIZED, [0, 1.5625, 5, 10, 0]],
    [EASE_IN_CUBIC, [0, 0.15625, 1.25, 10, 33.75]],
    [EASE_OUT_CUBIC, [0, 5.78125, 8.75, 10, 11.25]],
    [EASE_IN_OUT_CUBIC, [0, 0.625, 5, 10, 15]],
  ])("follows the curve %s", (kind, expected) => {
    const times = [0, 0.25, 0.5, 1, 1.5];
    expect(times.map((time) => value(kind, time, 0, 10))).toEqual(expected);
    const vectors = times.map((time) => value(kind, time, new Vector3(0, 1, 0), new Vector3(10, 1, -10)));
    expect(vectors.map(({ x }) => x)).toEqual(expected);
    // y has equal ends and z runs opposite to x, so mixed-up components would show.
    for (const vector of vectors) expect([vector.y, vector.z]).toEqual([1, expect.closeTo(-vector.x, 12)]);
  });

  it("turns by the shorter arc, into a new object", () => {
    const [from, to] = [0, 2].map((angle) => new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), angle));
    // The negated quaternion is the same rotation as `to`, but a blend that ignored the sign would
    // take the long way round. A quarter of 2 radians leaves 0.5.
    const far = new Quaternion(-to.x, -to.y, -to.z, -to.w);
    expect(value(LINEAR, 0.25, from, far).angleTo(from)).toBeCloseTo(0.5);
    expect(value(EASE_IN_CUBIC, 0.5, from, to).angleTo(from)).toBeCloseTo(0.25);
    // Blending component by component shortens a quaternion, so the result has to be normalized.
    expect(value(HERMITE_NORMALIZED, 0.3, from, to).length()).toBeCloseTo(1);
    const held = value(CONSTANT, 1, from, to);
    expect([held.equals(from), held === from]).toEqual([true, false]);
  });

  it("passes on what can't be blended", () => {
    expect(value(LINEAR, 0.5, "a", "b")).toBe("a");
    expect(value("UNKNOWN" as InterpolationType, 0.5, 0, 1)).toBeUndefined();
    // NaN is falsy, so as a tangent it counts as 0 and does not spread into the result.
    expect(value(HERMITE_NORMALIZED, 0.5, 0, 10, Number.NaN)).toBe(5);
  });
});

describe("a keyframe inserted into a segment", () => {
  const insert = <T>(kind: InterpolationType, time: number, prev: T, next: T, tangent?: T) =>
    getInterpolatedKeyframeValues(kind, 2, time, prev, tangent, next, tangent);

  it("takes value, tangent and kind from the curve", () => {
    // At the middle the two tangent terms cancel in the value. The slope is 15 / 2 from the
    // points, less 0.25 for each tangent: 7.
    expect(insert(HERMITE_NORMALIZED, 0.5, 0, 10, 1)).toEqual({ p: 5, t: 7, i: HERMITE_NORMALIZED });
    expect(insert(HERMITE_NORMALIZED, 0.25, 0, 10, 1)).toEqual({ p: 1.75, t: 5.5, i: HERMITE_NORMALIZED });
    const vector = insert(
      HERMITE_NORMALIZED,
      0.5,
      new Vector3(),
      new Vector3(10, 0, 0),
      new Vector3(1, 0, 0),
    );
    expect([vector.p.x, vector.t?.x]).toEqual([5, 7]);
    // Part of an easing curve is not that easing curve again, so the new keyframe becomes linear.
    expect(insert(EASE_OUT_CUBIC, 0.5, 0, 10)).toEqual({ p: 8.75, i: LINEAR });
    expect(insert(CONSTANT, 0.5, 0, 10)).toEqual({ p: 0, i: CONSTANT });
    expect(insert(CONSTANT, 0.5, new Quaternion(), new Quaternion()).i).toBe(LINEAR);
    expect(insert(CONSTANT, 0.5, "a", "b")).toEqual({ p: "a", i: CONSTANT });
  });
});

it.each([
  [[0, 1, 2], 1],
  [[0, 2, 1], 0.16227766],
  [[0, 2, -1], 0],
  [[1, 2, 0.5], 0],
  [[0, 2, 2], 0],
  [[0, -2, -1], -0.16227766],
] as const)("eases through the values %o with the slope %d", ([a, b, c], slope) => {
  const times = [0, 1, 2] as const;
  expect(calculateAutoEaseTangentsNumber(times, [a, b, c])).toBeCloseTo(slope, 8);
  // With all three times equal there is no duration to divide by, and the slope must still be a
  // finite 0.
  expect(calculateAutoEaseTangentsNumber([1, 1, 1], [a, b, c])).toBe(0);
  const vectors = [a, b, c].map((y) => new Vector3(0, y, 0)) as [Vector3, Vector3, Vector3];
  expect(calculateAutoEaseTangentsVector3(times, vectors).y).toBeCloseTo(slope, 8);
  // These are not unit rotations: w alone carries the values, which shows that the slope is taken
  // for each component.
  const quaternions = [a, b, c].map((w) => new Quaternion(0, 0, 0, w)) as [
    Quaternion,
    Quaternion,
    Quaternion,
  ];
  expect(calculateAutoEaseTangentsQuaternion(times, quaternions).w).toBeCloseTo(slope, 8);
});

it.each(Object.entries(EasingUtils))("has the curve %s from 0 to 1", (_name, curve) => {
  expect(curve(0)).toBeCloseTo(0, 12);
  expect(curve(1)).toBeCloseTo(1, 12);
});
