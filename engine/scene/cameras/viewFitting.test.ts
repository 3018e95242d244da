/*
 * Fits a shown camera to canvases of several shapes, with a fitting that remembers how the camera
 * was framed.
 */
import { beforeEach, expect, it } from "vitest";
import { Camera } from "./camera";
import { ViewFitting } from "./viewFitting";

let framed: Camera;

beforeEach(() => {
  framed = new Camera();
});

it.each<[string, object, [aspect: number, fov: number][]]>([
  [
    "the framed width, and gives back what it took",
    {},
    [
      [1, 53.54],
      [1.6, 35],
      [0.5625, 83.77],
      [2, 35],
    ],
  ],
  ["no width when that isn't wanted", { fitOriginal: false }, [[1, 35]]],
  [
    "the width of the custom frame",
    { enabled: true, customWidth: 2 },
    [
      [1, 64.47],
      [3, 35],
    ],
  ],
  ["the framed width when the custom frame has no height", { enabled: true, customHeight: 0 }, [[1, 53.54]]],
])("keeps %s", (_, settings, steps) => {
  Object.assign(framed.settingsAspectRatio, settings);
  const fitting = new ViewFitting(framed);
  const shown = framed.clone();
  // The steps share one camera, so 1.6 after 1 has to bring back 35 degrees. On the square canvas
  // half the angle has the tangent of 17.5 degrees times 1.6, which gives 53.54.
  for (const [aspect, fov] of steps) {
    fitting.fit(shown, aspect);
    expect(shown.settingsPerspective.fov).toBeCloseTo(fov, 2);
    expect(shown.settingsAspectRatio.cameraAspect).toBe(aspect);
  }
});

it("leaves the field of view alone where nothing had to be fitted", () => {
  const fitting = new ViewFitting(framed);
  // The fitting remembers 35, but a wide canvas doesn't restore it unless the view was widened
  // before. Invalid ratios return early, so 2 stays.
  framed.setPerspectiveFOV(60);
  for (const aspect of [2, Number.NaN, 0, Number.POSITIVE_INFINITY]) fitting.fit(framed, aspect);
  expect(framed.settingsPerspective.fov).toBe(60);
  expect(framed.settingsAspectRatio.cameraAspect).toBe(2);
});
