/*
 * Exercises `EditorControls`, and `Orbit` on its own, by comparing camera positions, targets and
 * view names with values worked out by hand. Many of the tests start with `lookFrom`, which sets a
 * view towards the origin from 500 units away, then move in fractions of the canvas and read the
 * result through `viewOf`. `finish` ends a running blend, since until then `getCamera` returns a
 * mixture.
 */
import { describe, expect, test } from "vitest";
import { Euler, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { Camera } from "../../scene/cameras/camera";
import { getCameraDirection } from "../../scene/cameras/cameraProjection";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { Selection } from "../../scene/selection/selection";
import { EditorControls } from "./editorControls";
import { Orbit } from "./orbit";
import { SnappedAxis, ViewType } from "./snappedViews";

const UP = new Vector3(0, 0, 1);

function finish(controls: EditorControls): void {
  // 5000 ms is longer than any blend the controls start by default, so one step ends it. The
  // update follows because the end of a blend can release `ignoreSnap`, which changes what snaps.
  controls.cameraAnimator.step(5000);
  controls.update();
}

function createCamera(position: Vector3, up = UP): Camera {
  const camera = new Camera();
  camera.setView(position, new Vector3(), up);
  return camera;
}

function lookFrom(x: number, y: number, z: number): EditorControls {
  const controls = new EditorControls();
  // Only the direction of the arguments counts, as the length is set to 500.
  controls.setViewFromCamera(createCamera(new Vector3(x, y, z).setLength(500)));
  finish(controls);
  return controls;
}

const viewOf = (controls: EditorControls) => controls.getCamera().getTargetViewData();
const expectNear = (a: Vector3, b: Vector3) => expect(a.distanceTo(b)).toBeLessThan(1e-3);

test("a view is written to a camera wherever that stands", () => {
  const [group, camera, orbit] = [new EmptyObject(), createCamera(new Vector3(0, -400, 100)), new Orbit()];
  // Scale and offset make the parent's coordinates differ from the world's, so the view survives
  // only if writing it converts between them.
  group.setScale(new Vector3(2, 2, 2));
  group.setPosition(new Vector3(0, 50, 0));
  group.setChild(camera);
  const { position, target } = camera.getTargetViewData();
  orbit.readView(camera.getTargetViewData(), false);
  orbit.writeView(camera);
  expectNear(camera.getTargetViewData().position, position);
  expectNear(camera.getTargetViewData().target, target);
});

test("the view of a small model can be entered unless dolly limits bound it", () => {
  const view = createCamera(new Vector3(0, -5, 0)).getTargetViewData();
  const getNearest = (isBounded: boolean) => {
    const orbit = new Orbit();
    orbit.readView(view, false, isBounded);
    orbit.dolly(-1, null);
    orbit.advance(1, 1);
    return orbit.distance;
  };
  // Starting at 5, the bounded orbit stops at 1, which is `MIN_CAMERA_DISTANCE`, and the other at
  // 0.05.
  expect([true, false].map(getNearest)).toEqual([1, expect.closeTo(0.05)]);
});

describe("snapped views", () => {
  // Both the tilt and the turn have to be within the tolerance, which is 6 degrees when magnetic
  // and 0.001 otherwise. That is why a turn of 8 stays free although its tilt of 5 would pass.
  test.each([
    [5, 4, true, "Top"],
    [7, 4, true, "Perspective"],
    [5, 8, true, "Perspective"],
    [1, 0, false, "Perspective"],
  ])("%i degrees off the top, turned by %i, magnetic %s: %s", (tilt, turn, isMagnetic, name) => {
    const controls = new EditorControls();
    controls.setMagneticView(isMagnetic);
    // A polar angle of -90 degrees looks straight down, so 5 degrees off the top is -85.
    controls.view.setCurrentView(toRad(90 + turn), toRad(tilt - 90));
    controls.update();
    finish(controls);
    expect(controls.getViewType()).toBe(name);
    // The snapped camera drops the turn of 4 degrees: its up vector is exactly the Y axis.
    if (name === "Top") expectNear(viewOf(controls).upVector, new Vector3(0, 1, 0));
  });

  test("cycling passes all six and returns to the free view", () => {
    const controls = lookFrom(1, -3, 1);
    const start = viewOf(controls).position;
    // The first step goes to the nearest view, which is the front for (1, -3, 1), and the seventh
    // arrives there again and so returns to the free view.
    const names = Array.from({ length: 7 }, () => {
      controls.cycleSnappedViews(1);
      finish(controls);
      return controls.getViewType();
    });
    expect(names).toEqual(["Front", "Right", "Back", "Left", "Top", "Bottom", "Perspective"]);
    expectNear(viewOf(controls).position, start);
    controls.setView(ViewType.FRONT);
    controls.cycleSnappedViews(-1);
    expect(controls.getViewType()).toBe("Bottom");
  });

  test("holds the axis for six degrees of orbiting, and reports both changes of projection", () => {
    const controls = lookFrom(1, -3, 1);
    const log: string[] = [];
    controls.sigPerspectiveToSideOrtographicChange.connect((each) =>
      log.push(`in ${each.changeType} ${each.parameter}`),
    );
    controls.sigOrtographicToPerspectiveChange.connect((each) => log.push(`out ${each.changeType}`));
    controls.setView(ViewType.RIGHT);
    finish(controls);
    const orbit = (degrees: number) => {
      // One canvas width turns by 0.7 of a circle, or 252 degrees. The divisions turn degrees into
      // widths.
      controls.orbit(degrees / 360 / 0.7, 0);
      controls.update();
      finish(controls);
    };
    orbit(5);
    expectNear(viewOf(controls).position, new Vector3(500, 0, 0));
    expectNear(controls.getSnappingPlaneNormal(), new Vector3(-1, 0, 0));
    // The 5 degrees from before are still in the orbit although the camera showed the axis, so
    // these 2 make 7 and exceed the tolerance.
    orbit(2);
    expect(controls.getViewType()).toBe("Perspective");
    // The end of the way in is logged twice, by the progress callback and by the listener for the
    // finished animation.
    expect(log.filter((line) => !line.includes("running"))).toEqual([
      "in start 0",
      "in end 1",
      "in end 1",
      "out start",
      "out end",
    ]);
  });
});

test("a free orbit stops before the pole, zooms to the pointer, and looks around from where it is", () => {
  const controls = lookFrom(1, -2, 1);
  // The ray is stretched until its depth along the view axis is 500, which gives the point under
  // the pointer in the plane of the target.
  const onRay = getCameraDirection(controls.getCamera(), 0.8, 0.3);
  const point = onRay
    .multiplyScalar(500 / onRay.dot(viewOf(controls).lookAtVector))
    .add(viewOf(controls).position);
  // Four notches of 0.05 shorten the distance by a fifth, from 500 to 400.
  controls.dollyStep(-4, { x: 0.8, y: 0.3 });
  expect(controls.getDistance()).toBeCloseTo(400);
  const { position } = viewOf(controls);
  expectNear(getCameraDirection(controls.getCamera(), 0.8, 0.3), point.sub(position).normalize());

  controls.gamepadLook(0.03, 0.02);
  controls.update();
  expectNear(viewOf(controls).position, position);
  // Doubling the field of view from 35 to 70 halves the distance of 400.
  controls.setFov(70);
  expect(controls.getDistance()).toBeCloseTo(200);
  controls.transformStart(0.5, 0.5, 0);
  // 3.5 canvas heights would turn by 882 degrees, so the limit before the pole decides the result.
  controls.transform(0.5, -3);
  expect(controls.view.currentViewCoords.polarAngle).toBeCloseTo(-0.999 * (Math.PI / 2), 6);
});

test("moves an attached camera, follows its parent, and lets go when it is removed", () => {
  const controls = new EditorControls();
  const [camera, parent] = [createCamera(new Vector3(0, -300, 0)), new EmptyObject()];
  parent.setChild(camera);
  controls.setAttachedCamera(camera);
  finish(controls);
  // The camera looks exactly along an axis, yet an attached camera does not snap.
  expect(controls.getViewType()).toBe("Perspective");

  parent.setEuler(new Euler(0, 0, Math.PI / 2));
  expectNear(controls.view.getDirection(), new Vector3(1, 0, 0));
  // A tenth of the distance of 300 is 30. It appears as height in the camera's own position
  // because the view is written in the parent's coordinates.
  controls.pan(0, -0.1);
  controls.update();
  expectNear(camera.getPosition(), new Vector3(0, -300, 30));
  camera.setLocked();
  controls.dollyStep(1);
  expect(controls.getDistance()).toBeCloseTo(300);

  // The parent reports the removal, not the camera: the controls listen to the ancestors as well.
  parent.emitChange("REMOVE");
  expect(controls.getAttachedCamera()).toBeNull();
});

test("fits the drawn vertices of a selection, and shows the origin for none", () => {
  const controls = lookFrom(1, -2, 1);
  const [box, selection] = [new PrimitiveBox(), new Selection()];
  box.setPosition(new Vector3(1000, 0, 0));
  selection.addObject(box);
  controls.fitToSelected(selection);
  expectNear(controls.getCurrentViewTarget(), new Vector3(1000, 0, 50));
  expect(controls.getDistance()).toBeGreaterThan(250);
  // True because the blend to the fitted view has begun. For the empty selection below, no blend
  // starts, hence false.
  expect(controls.update()).toBe(true);

  finish(controls);
  controls.fitToSelected(new Selection());
  expect([controls.getDistance(), controls.getCurrentViewTarget().length(), controls.update()]).toEqual([
    714,
    0,
    false,
  ]);
});

test("follows two fingers and a gamepad", () => {
  const controls = lookFrom(1, -2, 1);
  const center = { x: 0.5, y: 0.5 };
  const pinch = (half: number) =>
    controls.onTouchPinch({ x: 0.5 - half, y: 0.5 }, { x: 0.5 + half, y: 0.5 }, center);
  controls.onTouchPanStart(0.5, 0.5);
  pinch(0.1);
  // The fingers' gap grows from 0.2 to 0.4 of the width. With the pinch factor of 2 that takes 0.4
  // off the distance, so 500 becomes 300.
  pinch(0.2);
  controls.onTouchPan(0.6, 0.5); // suppressed by the pinch before it
  expect(controls.getDistance()).toBeCloseTo(300);
  expectNear(controls.getCurrentViewTarget(), new Vector3());
  // An unchanged gap lifts the suppression, and the next 0.1 pans in full: a tenth of 300 is 30.
  pinch(0.2);
  controls.onTouchPan(0.7, 0.5);
  expectNear(controls.getCurrentViewTarget(), viewOf(controls).rightVector.multiplyScalar(-30));
  controls.onTouchGestureEnd();

  // Takes back the 30 units of the touch pan, which has to happen before the dolly, while the
  // distance is still 300.
  controls.gamepadPan(-0.1, 0);
  controls.gamepadDolly(714 / 300 - 1);
  controls.gamepadOrbit(0.01, 0);
  controls.update();
  expectNear(controls.getCurrentViewTarget(), new Vector3());
  // At 714 the zoom fraction is 713 / 9999, about 0.0713, which gives a near plane of 12.1 and a
  // far plane of 47097.
  expect([controls.getClipNear(), controls.getClipFar()].map(Math.round)).toEqual([12, 47097]);
});

test("holds a snapped view while snapping is ignored, and leaves it when snapping is turned off", () => {
  const controls = lookFrom(-1, 0, 0);
  controls.ignoreSnapping();
  // Turns by about 25 degrees, far beyond the tolerance, so only the ignored snapping can hold the
  // view.
  controls.orbit(0.1, 0);
  controls.update();
  expect([controls.getSnappedAxis(), controls.getSnappedDirection()]).toEqual([SnappedAxis.X, -1]);
  controls.setCameraSnapping(false);
  expect(controls.getViewType()).toBe("Perspective");
});
