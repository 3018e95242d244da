/*
 * Checks the letterbox arithmetic and the viewport's conversions with numbers that can be worked
 * out by hand. Odd canvas sizes and fractional scales make the rounding visible.
 */
import { afterEach, expect, it, vi } from "vitest";
import { Vector3 } from "../core/math";
import { Camera } from "../scene/cameras/camera";
import { CameraType } from "../scene/cameras/cameraSettings";
import { getLetterbox } from "./letterbox";
import { Viewport } from "./viewport";

afterEach(() => vi.unstubAllGlobals());

it.each([
  [1920, 1080, { top: 218.75, left: 0, width: 1000, height: 562.5 }],
  [1000, 2000, { top: 0, left: 250, width: 500, height: 1000 }],
  [7, 7, { top: 0, left: 0, width: 1000, height: 1000 }],
])("fits an image of %i x %i into a square", (width, height, letterbox) => {
  // 1920 x 1080 shrinks to 1000 x 562.5, which leaves (1000 - 562.5) / 2 = 218.75 above.
  expect(getLetterbox(width, height, 1000, 1000)).toEqual(letterbox);
});

it("converts between pixels, fractions and the page", () => {
  vi.stubGlobal("devicePixelRatio", 2);
  const viewport = Object.assign(new Viewport({ x: 1001, y: 601 }, new Camera()), {
    resolutionScaling: 0.75,
  });
  // Rounds down: 1001 x 0.75 = 750.75 gives 750.
  expect(viewport.getInternalResolution().toArray()).toEqual([750, 450]);
  expect(viewport.getNormalizedCoordinates(1001, 0, true).toArray()).toEqual([1, 1]);
  expect(viewport.getCanvasCSSCoordinatesFromViewportCoordinates({ x: 11, y: 0 }).toArray()).toEqual([
    5, 300,
  ]);
  expect(viewport.getCanvasCSSCoordinatesFromWorldPosition(new Vector3(0, 0, -100)).toArray()).toEqual([
    250, 150,
  ]);
});

it("measures a pixel in the world, within the camera's letterbox", () => {
  const camera = new Camera();
  camera.setPerspectiveFOV(90);
  camera.setAspect(1);
  const viewport = new Viewport({ x: 500, y: 800 }, camera);
  // The letterbox of aspect 1 is 500 high, so 2 x tan(45°) / 500 x 250 = 1.
  expect(viewport.getScreenScaleCoefficient(new Vector3(0, 0, -250))).toBeCloseTo(1);
  camera.setCameraType(CameraType.ORTHOGRAPHIC);
  camera.setOrthographicSize(50);
  // Without perspective the distance drops out: 100 / 500 = 0.2.
  expect(viewport.getScreenScaleCoefficient(new Vector3(0, 0, -999))).toBeCloseTo(0.2);
});
