/*
 * Checks that each limit stops a roundness at what the shape's smallest measure allows, with
 * expected values worked out by hand.
 */
import { expect, it } from "vitest";
import {
  clampBoxRoundness,
  clampCylinderRoundness,
  clampPlaneRoundness,
  clampTubeRoundness,
  getConeRoundnessLimits,
} from "./roundnessLimits";

// The second number of the limiting pair matters in each row: the scaled plane has sides of 50 and
// 10, so half of 10 is left, and both tubes have a wall of 25, whichever radius comes first.
it.each([
  ["a flat box", clampBoxRoundness(10, 100, 100, 8), 4],
  ["a plane", clampPlaneRoundness(30, 100, 50), 25],
  ["a scaled plane", clampPlaneRoundness(10, 100, 100, 0.5, 0.1), 5],
  ["a low cylinder", clampCylinderRoundness(30, 50, 50, 40), 20],
  ["a pointed cylinder", clampCylinderRoundness(30, 5, 50, 100), 5],
  ["a tube", clampTubeRoundness(30, 25, 50, 100), 12.5],
  ["a tube from inside out", clampTubeRoundness(30, 50, 25, 100), 12.5],
  ["a large box", clampBoxRoundness(10, 100, 100, 100), 10],
])("limits the roundness of %s", (_name, roundness, expected) => {
  expect(roundness).toBe(expected);
});

it("limits the roundness of a cone to the circle that rounds its whole base", () => {
  const { angle, halfAngle, roundnessMax, roundnessClamped } = getConeRoundnessLimits(4, 50, 100);
  expect([angle, halfAngle].map((value) => value.toFixed(7))).toEqual(["1.1071487", "0.5535744"]);
  // The tangent of half the angle is (√5 - 1) / 2 when the height is twice the radius, which gives
  // about 30.9 here.
  expect(roundnessMax).toBeCloseTo(25 * (Math.sqrt(5) - 1), 9);
  expect(roundnessClamped).toBe(4);
  expect(getConeRoundnessLimits(400, 50, 100).roundnessClamped).toBe(roundnessMax);
});
