/*
 * Checks the conversion for both extents: half of 90 degrees has the tangent 1, which the aspect
 * ratios double or halve.
 */
import { expect, it } from "vitest";
import { CameraFOVStick, convertFovToAspect } from "./fieldOfView";

it.each([
  [90, 2, 1, CameraFOVStick.STICK_TO_WIDTH, 126.8699],
  [90, 2, 1, CameraFOVStick.STICK_TO_HEIGHT, 53.1301],
  [35, 1.6, 1.6, CameraFOVStick.STICK_TO_WIDTH, 35],
])("converts a field of view of %d degrees from aspect %d to %d", (fov, a, b, stick, expected) => {
  expect(convertFovToAspect(fov, a, b, stick)).toBeCloseTo(expected, 4);
});
