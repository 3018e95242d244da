/*
 * Checks the look-at controller against the matrices of a real perspective camera. `setUp`
 * supplies a controller whose eye starts at (0, -10, 0) with z up, and a `look` that turns at once
 * unless a test overrides the duration. Moving the eye or an object only marks a look-at for
 * recalculation, so a test must call `applyTransformations` before it reads the new direction.
 * Results are compared as world directions of an object's axes, which avoids depending on one of
 * several equal Euler triples.
 */
import { expect, it } from "vitest";
import { Euler, Matrix4, PerspectiveCamera, Vector3 } from "../../core/math";
import { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { Plugin } from "../../scene/plugin/plugin";
import { LookAtTrackAxis, LookAtUpAxis } from "../model/interactionTypes";
import { objectAt, rounded } from "../testing/testParts";
import { LookAtController, type LookAtOptions } from "./lookAtController";

function setUp(baseRotation = new ExpressionVector3()) {
  const controller = new LookAtController(() => baseRotation);
  /** Puts the eye somewhere, looking at the origin. */
  const setEye = (x: number, y: number, z: number, cursor = { x: 0.5, y: 0.5 }, xr?: Matrix4) => {
    const camera = new PerspectiveCamera(90, 1, 1, 1000);
    // Must precede `lookAt`, which reads the up vector.
    camera.up.set(0, 0, 1);
    camera.position.set(x, y, z);
    camera.lookAt(0, 0, 0);
    // Also refreshes `matrixWorldInverse`, which is handed over below as the view matrix.
    camera.updateMatrixWorld();
    controller.setCameraAndCursor(
      camera.position,
      camera.matrixWorldInverse,
      camera.projectionMatrix,
      cursor,
      xr,
    );
  };
  const look = (object: Plugin, target: LookAtOptions["target"], options: Partial<LookAtOptions> = {}) =>
    controller.transform(object, {
      target,
      trackAxis: "X",
      upAxis: "Z",
      billboard: false,
      duration: 0,
      interpolationType: "LINEAR",
      ...options,
    });
  setEye(0, -10, 0);
  return { controller, setEye, look };
}

/** Where one of the object's axes points in the world. */
function direction(object: Plugin, axis: LookAtTrackAxis = "X"): number[] {
  // The last character picks the component and a leading minus the sign: "-Y" gives (0, -1, 0).
  const local = new Vector3().setComponent("XYZ".indexOf(axis.slice(-1)), axis.startsWith("-") ? -1 : 1);
  return rounded(local.transformDirection(object.getMatrix()));
}

/**
 * Leaves out track axes that lie on the up axis: with Z up, both Z and -Z are dropped and four
 * remain.
 */
const AXIS_PAIRS = Object.values(LookAtUpAxis).flatMap((upAxis) =>
  Object.values(LookAtTrackAxis)
    .filter((trackAxis) => !trackAxis.endsWith(upAxis))
    .map((trackAxis) => ({ upAxis, trackAxis })),
);

it.each(AXIS_PAIRS)(
  "points $trackAxis at the eye, or as a billboard out of the screen, with $upAxis up",
  (axes) => {
    const { look } = setUp();
    const parent = objectAt();
    // This brings both objects to (10, 0, 0) in the world. The eye lies from there along (-10,
    // -10, 0), hence the two equal components of `half`, while the billboard ignores its position
    // and faces straight out along -y.
    parent.setEuler(new Euler(0, Math.PI / 2, 0));
    const [turned, billboard] = [objectAt(0, 0, 10, parent), objectAt(0, 0, 10, parent)];
    look(turned, "View", axes);
    look(billboard, "View", { ...axes, billboard: true });
    const half = Math.round(Math.SQRT1_2 * 1e4) / 1e4;
    expect([direction(turned, axes.trackAxis), direction(turned, axes.upAxis)]).toEqual([
      [-half, -half, 0],
      [0, 0, 1],
    ]);
    expect([direction(billboard, axes.trackAxis), direction(billboard, axes.upAxis)]).toEqual([
      [0, -1, 0],
      [0, 0, 1],
    ]);
  },
);

it("eases once, then tracks the eye without easing, and rests while nothing moves", () => {
  const { controller, setEye, look } = setUp();
  const object = objectAt();
  look(object, "View", { duration: 1 });
  // Half of a linear turn from 0 to -90 degrees, so -45.
  controller.applyTransformations(500);
  expect([object.getEuler().z, controller.isObjectInStateAndPlayingTransition(object, "View")]).toEqual([
    expect.closeTo(-Math.PI / 4),
    true,
  ]);
  controller.applyTransformations(500);
  setEye(0, 10, 0);
  // A position that is not finite must be ignored, leaving the eye at (0, 10, 0).
  setEye(Number.NaN, 0, 0);
  // The transition's time is up, so even a frame of zero length moves the object all the way to
  // the new direction.
  controller.applyTransformations(0);
  expect([direction(object), controller.isObjectInStateAndFinishedTransition(object, "View")]).toEqual([
    [0, 1, 0],
    true,
  ]);

  let turns = 0;
  controller.sigLookAtPlaying.connect(() => turns++);
  // The same eye again marks nothing, so the next frame must not emit a turn.
  setEye(0, 10, 0);
  controller.applyTransformations(16);
  expect(turns).toBe(0);

  look(object, "None", { duration: 1 });
  let endings = 0;
  controller.sigLookAtEnded.connect(() => endings++);
  // The turn ends with the second frame; the third shows that the end is reported once. Afterwards
  // no listener may remain on the object.
  for (const deltaTime of [500, 500, 500]) controller.applyTransformations(deltaTime);
  expect(endings).toBe(1);
  expect([direction(object), object.sigChange.connNo(), controller.isObjectInState(object, "None")]).toEqual([
    [1, 0, 0],
    0,
    true,
  ]);
});

it.each([0, 1])("brings back the formulas of the base rotation in %i s", (duration) => {
  const object = objectAt();
  // The formula gives 90 degrees, which points the x axis along +y. Looking at the eye overwrites
  // it with the plain number -90, so the text can come back only from the base rotation.
  object.euler.z.input = "45 * 2";
  const { controller, look } = setUp(object.getEulerExpression());
  look(object, "View");
  expect(object.euler.z.input).toBe("-90");
  look(object, "None", { duration });
  controller.applyTransformations(500);
  controller.applyTransformations(500);
  expect([object.euler.z.input, direction(object)]).toEqual(["45 * 2", [0, 1, 0]]);
});

it("takes the short way across a half turn", () => {
  const { controller, look } = setUp();
  const object = objectAt();
  // From -135 to 135 degrees the short way is 90 degrees through the half turn, with its middle at
  // (-1, 0, 0). Blending the angles as numbers would pass through 0 and give (1, 0, 0).
  object.setEuler(new Euler(0, 0, (-3 * Math.PI) / 4));
  look(object, objectAt(-1, 1), { duration: 1, interpolationType: "HERMITE_NORMALIZED" });
  controller.applyTransformations(500);
  expect(direction(object)).toEqual([-1, 0, 0]);
});

it("aims at the eye while the pointer is over the object, and at the object's depth a screen away", () => {
  const { controller, setEye, look } = setUp();
  const object = objectAt(-10);
  look(object, "Pointer");
  setEye(0, -10, 0, { x: 0, y: 0.5 });
  // The object projects to the left edge, where the cursor is. The tolerance is needed because a
  // fourth root enlarges rounding errors: a screen distance of 1e-16 still gives a factor near
  // 1e-4.
  expect(controller.getPointerTargetPosition(object).distanceTo(new Vector3(0, -10, 0))).toBeLessThan(0.01);
  // Now the cursor is two units away in device coordinates, the full width, so the target lies at
  // the object's depth of 10 on the right edge: (10, 0, 0).
  setEye(0, -10, 0, { x: 1, y: 0.5 });
  controller.applyTransformations(16);
  expect([
    rounded(controller.getPointerTargetPosition(object)),
    direction(object),
    controller.hasPointerLookAt(),
  ]).toEqual([[10, 0, 0], [1, 0, 0], true]);
});

it("turns a billboard against the scene's rotation in XR", () => {
  const { setEye, look } = setUp();
  const object = objectAt();
  // Undoing the quarter turn takes the billboard's direction from (0, -1, 0) to (-1, 0, 0). The
  // scale of 3 must have no effect.
  setEye(0, -10, 0, undefined, new Matrix4().makeRotationZ(Math.PI / 2).scale(new Vector3(3, 3, 3)));
  look(object, "View", { billboard: true });
  expect(direction(object)).toEqual([-1, 0, 0]);
});

it("lets two objects face each other, and comes to rest", () => {
  const { controller, look } = setUp();
  const [a, b] = [objectAt(), objectAt(5)];
  look(a, b);
  look(b, a);
  // One move has to turn both objects, since each look-at listens to its own object as well as to
  // its target.
  b.setPosition(new Vector3(0, 5, 0));
  controller.applyTransformations(16);
  expect([direction(a), direction(b)]).toEqual([
    [0, 1, 0],
    [0, -1, 0],
  ]);
  // If each object's turn marked the other's look-at, the pair would keep turning in every frame.
  let turns = 0;
  controller.sigLookAtPlaying.connect(() => turns++);
  controller.applyTransformations(16);
  expect(turns).toBe(0);
});
