/*
 * Checks cameras blended between two others: their values along a curve, their kind, and what
 * comes back when a view is broken. Both ends are made anew before each test; the first keeps its
 * defaults, and the second looks the same way from x = 100 at a target 300 away.
 */
import { beforeEach, expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { matricesEqual } from "../../core/math/mathHelpers";
import { Camera } from "./camera";
import { CameraType } from "./cameraSettings";

const { PERSPECTIVE, ORTHOGRAPHIC } = CameraType;

let from: Camera;
let to: Camera;

beforeEach(() => {
  from = new Camera();
  to = new Camera();
  to.setView(new Vector3(100, 0, 0), new Vector3(100, 0, -300), new Vector3(0, 1, 0));
  to.setClipPlanes(10, 1000);
  to.setPerspectiveFOV(55);
});

// The percentage is the share of the way covered at that time. On the Hermite curve 0.3 gives 3 *
// 0.09 - 2 * 0.027 = 0.216, and CONSTANT keeps the first value even at time 1.
it.each([
  ["LINEAR", 0.5, 50],
  ["HERMITE_NORMALIZED", 0.5, 50],
  ["HERMITE_NORMALIZED", 0.3, 21.6],
  ["CONSTANT", 1, 0],
] as const)("moves the view on a curve: %s at %d", (interpolationType, time, percentage) => {
  const mixed = from.getMixedCamera(to, time, interpolationType);
  const share = percentage / 100;
  expect(mixed.getPosition().x).toBeCloseTo(percentage);
  expect(mixed.getTargetDistance()).toBeCloseTo(100 + 200 * share);
  expect(mixed.getCommonSettings().clipNear).toBeCloseTo(1 + 9 * share);
  expect(mixed.getCommonSettings().clipFar).toBeCloseTo(20000 - 19000 * share);
  expect(mixed.getPerspectiveSettings().fov).toBeCloseTo(35 + 20 * share);
  expect([mixed.parent, mixed.mixedProjectionMatrix]).toEqual([null, null]);
});

it.each([
  [PERSPECTIVE, PERSPECTIVE, [PERSPECTIVE, PERSPECTIVE, PERSPECTIVE]],
  [PERSPECTIVE, ORTHOGRAPHIC, [PERSPECTIVE, PERSPECTIVE, ORTHOGRAPHIC]],
  [ORTHOGRAPHIC, PERSPECTIVE, [ORTHOGRAPHIC, PERSPECTIVE, PERSPECTIVE]],
  [ORTHOGRAPHIC, ORTHOGRAPHIC, [ORTHOGRAPHIC, ORTHOGRAPHIC, ORTHOGRAPHIC]],
])("changes the kind on the way from %i to %i", (fromType, toType, expected) => {
  from.setCameraType(fromType);
  to.setCameraType(toType);
  const mix = (time: number) => from.getMixedCamera(to, time, "LINEAR");
  expect([0.2, 0.5, 0.8].map((time) => mix(time).getCameraType())).toEqual(expected);
  for (const [time, end] of [
    [0, from],
    [1, to],
  ] as const) {
    // A pair of one kind has no mixed matrix, so the check yields null instead of a boolean.
    const matrix = mix(time).mixedProjectionMatrix;
    expect(matrix && matricesEqual(matrix, end.getProjectionMatrix())).toBe(
      fromType === toType ? null : true,
    );
  }
});

it("returns the other camera itself when a view is broken", () => {
  from.setTargetDistance(Number.NaN);
  expect(from.getMixedCamera(to, 0.5, "LINEAR")).toBe(to);
  // The result is the camera passed in, even when that is the broken one.
  expect(to.getMixedCamera(from, 0.5, "LINEAR")).toBe(from);
});
