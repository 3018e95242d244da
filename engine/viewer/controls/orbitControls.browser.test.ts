/*
 * Drives `OrbitControls` through its mouse handlers and checks the camera that comes out. Input
 * only leaves motion pending, so a test calls `run` or `update` before it looks at the result.
 * Time has two sources: motion gets its milliseconds as an argument of `update`, while delays
 * after a gesture use fake timers that the tests advance by hand. Each test gets new controls and
 * settings, and those that start with `lookThrough` measure angles from that camera's view.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Vector3 } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import { PreviewControlsSettings } from "../../core/settings/previewControlsSettings";
import { box } from "../../render/testing/testModels";
import { Camera } from "../../scene/cameras/camera";
import { CameraType } from "../../scene/cameras/cameraSettings";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { Selection } from "../../scene/selection/selection";
import { OrbitControls, PreviewConstraintsFromCameraBehavior } from "./orbitControls";

const { COPY_FROM_CAMERA } = PreviewConstraintsFromCameraBehavior;
type Triple = readonly [number, number, number];

let container: HTMLElement;
let settings: PreviewControlsSettings;
let controls: OrbitControls;

beforeEach(() => {
  container = document.body.appendChild(document.createElement("div"));
  // At 100 pixels square and in the page's corner, client coordinates are canvas coordinates, and
  // a pixel is a hundredth of the width.
  container.innerHTML = `<canvas style="position: fixed; left: 0; top: 0; width: 100px; height: 100px"></canvas>`;
  settings = new PreviewControlsSettings();
  controls = new OrbitControls(container, settings);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
});
afterEach(() => {
  controls.dispose();
  // `dispose` must clear the timers still waiting. They are fake ones, so they are counted before
  // the real ones return.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
  container.remove();
});

function cameraAt(position: Triple, up: Triple = [0, 0, 1]): Camera {
  const camera = new Camera();
  camera.setView(new Vector3(...position), new Vector3(), new Vector3(...up));
  camera.setAspect(1);
  return camera;
}

/**
 * `edit` runs before the controls read the camera, so the projection, limits and turntable set
 * there take effect.
 */
function lookThrough(edit: (camera: Camera) => void = () => {}, distance = 500): Camera {
  const camera = cameraAt([0, -distance, 0]);
  edit(camera);
  controls.setViewFromCamera(camera, COPY_FROM_CAMERA, { tilting: true });
  controls.setAspect(1);
  return camera;
}

function run(seconds: number, stepMs = 20): void {
  for (let time = 0; time < seconds * 1000; time += stepMs) controls.update(stepMs);
}

/**
 * In these tests button 0 orbits and button 2 pans. Ten pixels across are 0.1 canvas widths, which
 * turn the view by 50.4 degrees in the end.
 */
function drag(dx: number, dy: number, button = 0): void {
  controls.onMouseDown({ clientX: 50, clientY: 50, button, preventDefault() {} });
  controls.onMouseMove({ clientX: 50, clientY: 50 });
  controls.onMouseMove({ clientX: 50 + dx, clientY: 50 + dy });
  controls.onMouseUp();
}

const wheel = (deltaY: number, clientX = 50) => controls.onMouseWheel({ deltaY, clientX, clientY: 50 });
const view = () => controls.getCamera().getTargetViewData();
/**
 * Counts from the limits' anchor, not from a world axis. Clockwise, seen from above, is positive.
 */
const azimuth = () => toDeg(controls.orbit.cumulativeViewCoords.azimuthalAngle);
/**
 * The tolerance is half a unit of the last digit: 0.05 by default, 0.5 with `digits` 0.
 */
const near = (values: Iterable<number>, digits = 1) =>
  [...values].map((value) => expect.closeTo(value, digits));

it("takes over a far view as it is, unless the camera has dolly limits", () => {
  lookThrough(() => {}, 50_000);
  expect(view().distance).toBeCloseTo(50_000);
  expect(controls.getCamera().settingsCommon.clipFar).toBeGreaterThan(100_000);
  // With limits enabled, the distance is clamped to the general maximum, 10,000 here.
  lookThrough((camera) => Object.assign(camera.settingsPreviewControls, { enabled: true }), 50_000);
  expect(view().distance).toBeCloseTo(10_000);
});

it("starts above and beside the origin", () => {
  const { clipNear, clipFar } = controls.getCamera().settingsCommon;
  expect([...view().position, clipNear, clipFar]).toEqual(near([-260.76, -569.76, 342.31, 12.139, 47096.71]));
});

// Vertical views take their heading from the up vector, upside-down ones have a polar angle beyond
// the pole, and the last one needs a roll as well.
it.each<[string, Triple, Triple]>([
  ["an ordinary one", [100, -200, 50], [0, 0, 1]],
  ["straight down", [0, 0, 300], [0, 1, 0]],
  ["straight up", [0, 0, -300], [1, 0, 0]],
  ["upside down", [100, -200, 50], [0, 0, -1]],
  ["upside down and level", [0, -200, 0], [0, 0, -1]],
  ["rolled", [100, -200, 50], [1, 1, 1]],
])("takes over a view that is %s, and pans along its screen axes", (_, position, up) => {
  const camera = cameraAt(position, up);
  const expected = camera.getTargetViewData();
  controls.setViewFromCamera(camera, COPY_FROM_CAMERA, { tilting: true });
  expect([...view().position, ...view().upVector]).toEqual(
    near([...expected.position, ...expected.upVector], 3),
  );
  drag(10, 20, 2);
  run(2);
  // The scene follows the pointer, so the target goes the other way: a tenth of the distance to
  // the left and a fifth up.
  const shift = expected.rightVector.multiplyScalar(-0.1).addScaledVector(expected.upVector, 0.2);
  expect([...view().target]).toEqual(near(shift.multiplyScalar(expected.distance)));
});

it("damps alike at any frame rate, and comes to rest", () => {
  const after100ms = [100, 20, 5].map((stepMs) => {
    lookThrough();
    controls.clearUserGesture();
    drag(10, 0);
    run(0.1, stepMs);
    return azimuth();
  });
  // The share still pending after t seconds is 2000 ** (-2 * t). Such shares multiply, so one step
  // of 100 ms leaves the same 22% as twenty of 5 ms, and about 39.4 of the 50.4 degrees are done.
  expect(after100ms).toEqual(near(Array(3).fill(50.4 * (1 - 2000 ** -0.2)), 6));
  expect(controls.update(16)).toBe(true);
  run(1);
  // Exponential damping never reaches zero by itself. Rest comes from `Orbit` dropping a remainder
  // below its epsilon.
  expect(controls.update(16)).toBe(false);
});

it.each([CameraType.PERSPECTIVE, CameraType.ORTHOGRAPHIC])(
  "keeps the point under the pointer, projection %i",
  (type) => {
    lookThrough((camera) => camera.setCameraType(type));
    // Half the field of view is 17.5 degrees, so at a distance of 500 this x, about 126, is 0.8 of
    // the way from the centre to the edge. That is where pixel 90 of 100 lies.
    const point = new Vector3(0.8 * 500 * Math.tan((17.5 * Math.PI) / 180), 0, 0);
    for (let i = 0; i < 5; i++) {
      wheel(-1, 90);
      run(0.04);
    }
    run(2);
    expect(point.project(controls.getCamera().getThreeCamera()).x).toBeCloseTo(0.8, 3);
  },
);

it("never zooms through the orbit point", () => {
  lookThrough();
  // All 60 steps come before the first update, so they pile up in the pending dolly, which must
  // stop short of the orbit point.
  for (let i = 0; i < 60; i++) wheel(-1);
  for (let i = 0; i < 50; i++) {
    controls.update(50);
    expect(view().position.y).toBeLessThanOrEqual(-0.999);
  }
});

it("stays within the camera's limits, which count from its view", () => {
  const camera = lookThrough(({ settingsPreviewControls: limits }) => {
    limits.enabled = limits.panLimits.enabled = true;
    Object.assign(limits.dollyLimits, { inLimit: 0.5, outLimit: 0 });
    Object.assign(limits.orbitLimits, { leftLimit: 45, rightLimit: 20, upLimit: 10, downLimit: 0 });
  }, 101);
  // An `outLimit` of 0 makes the starting distance the farthest one, so nothing is left to move.
  expect(wheel(1)).toBe(false);
  for (let i = 0; i < 30; i++) wheel(-1, 90);
  drag(40, 40);
  drag(40, 40, 2);
  run(2);
  // The nearest distance is 101 - 0.5 * (101 - 1) = 51. The target stays at the origin although
  // the wheel was used off centre, because locked panning also stops the shift towards the
  // pointer.
  expect([azimuth(), view().distance, toDeg(Math.asin(view().directionVector.z)), ...view().target]).toEqual(
    near([45, 51, 10, 0, 0, 0], 0),
  );

  camera.setView(view().position, new Vector3(), new Vector3(0, 0, 1));
  // With the anchor kept, the rotation starts at 45. The drag asks for 453.6 degrees the other way
  // and gets 65, which ends at the right limit of -20.
  controls.setViewFromCamera(camera, COPY_FROM_CAMERA, { keepLimitAnchor: true });
  drag(-90, 0);
  run(2);
  expect(azimuth()).toBeCloseTo(-20, 0);
});

describe("the turntable", () => {
  it("turns counter-clockwise, stops for a gesture and resumes after its delay", () => {
    lookThrough((camera) =>
      Object.assign(camera.settingsPreviewTurntable, { enabled: true, resumeDelaySeconds: 2 }),
    );
    run(6.02);
    expect([azimuth(), view().position.x]).toEqual(near([-90, 500], 0));
    wheel(1);
    // The turntable resumes 2250 ms after the gesture, a quarter of a second more than the delay
    // that was set.
    vi.advanceTimersByTime(2249);
    expect(controls.isTurntableActive()).toBe(false);
    vi.advanceTimersByTime(1);
    expect(controls.isTurntableActive()).toBe(true);
    wheel(1); // leaves a timer for `dispose`
  });

  it.each([0, 0.1, 1])("sweeps between the limits with an easing of %d", (easingPercentage) => {
    lookThrough(({ settingsPreviewControls: limits, settingsPreviewTurntable: turntable }) => {
      limits.enabled = true;
      Object.assign(limits.orbitLimits, { leftLimit: 45, rightLimit: 45 });
      Object.assign(turntable, { enabled: true, durationSeconds: 4, easingPercentage });
    });
    const angles = Array.from({ length: 700 }, () => controls.update(20) && azimuth()) as number[];
    expect([Math.min(...angles), Math.max(...angles)]).toEqual(near([-45, 45], 4));
    // Compares neighbouring frames, so a jump where the sweep turns round would show.
    expect(Math.max(...angles.slice(1).map((angle, i) => Math.abs(angle - angles[i])))).toBeLessThan(1);
  });
});

it("follows the hovering mouse, except for a while after a gesture", () => {
  settings.enabled = true;
  settings.mouseFollow.enabled = true;
  lookThrough();
  const hover = () => {
    for (const clientX of [50, 60]) controls.onMouseMove({ clientX, clientY: 50 });
    run(2);
    return Math.round(azimuth());
  };
  // Ten pixels of hovering turn the view by about 12.6 degrees, and the turns add up to 13, 25 and
  // 38 when rounded. The second reading stays at 13 since even a drag that goes nowhere is a
  // gesture.
  expect(hover()).toBe(13);
  drag(0, 0);
  expect(hover()).toBe(13);
  vi.advanceTimersByTime(10_000);
  expect(hover()).toBe(25);

  controls.onMouseWheel({ clientX: 50, clientY: 50, deltaY: 1 });
  vi.advanceTimersByTime(10_000);
  expect(hover()).toBe(38);
});

it("flies to a camera below a parent, without a jump when it is redirected, and back to it after an orbit", () => {
  lookThrough();
  const parent = new EmptyObject();
  parent.setPosition(new Vector3(0, 0, 100));
  const side = cameraAt([300, 0, 0]);
  side.setParent(parent);
  controls.setAttachedCamera(cameraAt([-300, 0, 0]), 2);
  run(1);
  const midway = view().position;
  // Half of the two seconds has passed, so this is the mean of (0, -500, 0) and (-300, 0, 0).
  expect([...midway]).toEqual(near([-150, -250, 0]));
  controls.setAttachedCamera(side);
  expect([...view().position]).toEqual(near(midway));
  // The second round starts from an orbited view, and so shows the way back to the same camera.
  // Its height of 100 comes from the parent.
  for (let round = 0; round < 2; round++) {
    run(1.1);
    expect([...view().position]).toEqual(near([300, 0, 100]));
    drag(20, 0);
    run(2);
    controls.setAttachedCamera(side);
  }
  // A third flight has just begun. Stopping it puts the view at its end, without an update.
  controls.stopCameraAnimation();
  expect([...view().position]).toEqual(near([300, 0, 100]));
});

// The small box is seen whole from about 0.23 units, nearer than the usual least distance of 1, so
// that minimum has to shrink with the model.
it.each([0.1, 1e6])("lets the user close to a model of %d units, and keeps drawing all of it", (size) => {
  lookThrough();
  const selection = new Selection();
  selection.addObject(new BufferObject(box(size)));
  controls.fitToSelected(selection, { fitDistance: true, preventAnimation: true });
  const { position } = view();
  for (let i = 0; i < 40; i++) wheel(-1);
  run(2);
  expect(view().position.length() / position.length()).toBeLessThan(0.3);
  expect(controls.getCamera().settingsCommon.clipFar).toBeGreaterThan(2 * size);
});

it("fits a selection, and shows the origin for an empty one", () => {
  lookThrough();
  const cube = new BufferObject(box(100));
  cube.setPosition(new Vector3(1000, 0, 0));
  const selection = new Selection();
  selection.addObject(cube);
  // Leaves a dolly pending, which the fit must end, or the distance would drift during `run`.
  wheel(-1);
  controls.fitToSelected(selection, { fitDistance: true, preventAnimation: true });
  run(1);
  // The distance counts from the cube's centre: 50 to its front face, then what 57.5 needs at half
  // the field of view, about 232 in all. Half the side is 50, so 57.5 leaves a margin of 15%.
  expect([view().target.x, view().distance]).toEqual(
    near([1000, 50 + 57.5 / Math.tan((17.5 * Math.PI) / 180)]),
  );
  controls.fitToSelected(new Selection());
  // 714 is also the distance at which new controls start.
  expect([...view().target, view().distance]).toEqual(near([0, 0, 0, 714]));
});
