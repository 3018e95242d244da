/*
 * Checks that reading a view into an `Orbit` discards its pending motion, by writing the result to
 * a second camera.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { Camera } from "../../scene/cameras/camera";
import { Orbit } from "./orbit";

it("shows a camera's view exactly, whatever motion was still to come", () => {
  const [camera, shown] = [new Camera(), new Camera()];
  camera.setView(new Vector3(0, -500, 200), new Vector3(10, 0, 0), new Vector3(0, 0, 1));
  const orbit = new Orbit();
  orbit.rotate(0.2, 0.1);
  orbit.pan(0.1, 0.1);
  orbit.dolly(0.5, { x: 0.3, y: 0 });
  orbit.readView(camera.getTargetViewData(), false);
  // Half of whatever `readView` left pending would be applied here and shift the position.
  orbit.advance(0.5, 0.5);
  orbit.writeView(shown);
  expect(orbit.isMoving()).toBe(false);
  expect(shown.getPosition().distanceTo(camera.getPosition())).toBeCloseTo(0);
});
