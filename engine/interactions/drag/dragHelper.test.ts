/*
 * Checks the poses that the pointer and grab helpers hand out while an object is dragged. An
 * object joins a drag only when its pose is first asked for, so the point of the first `get`
 * decides which position counts as the start. The expected numbers follow from simple cameras,
 * offsets and quarter turns.
 */
import { expect, it } from "vitest";
import { Euler, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { Camera } from "../../scene/cameras/camera";
import { CameraType } from "../../scene/cameras/cameraSettings";
import { objectAt, rounded } from "../testing/testParts";
import type { DragTransforms } from "./dragTransforms";
import { GrabDragHelper } from "./grabDragHelper";
import { PointerDragHelper } from "./pointerDragHelper";

it.each(["PERSPECTIVE", "ORTHOGRAPHIC", "XR"] as const)("drags in the plane that faces a %s view", (view) => {
  // Each view shows -10 to 10 at the origin.
  const camera = new Camera();
  camera.setView(new Vector3(0, -10, 0), new Vector3(), new Vector3(0, 0, 1));
  camera.setAspect(1);
  // At a distance of 10, a field of 90 degrees reaches 10 * tan(45°) = 10 to each side, which
  // matches the orthographic size.
  camera.setPerspectiveFOV(90);
  if (view === "ORTHOGRAPHIC") camera.setCameraType(CameraType.ORTHOGRAPHIC);
  camera.setOrthographicSize(10);
  const scene = new Matrix4().makeTranslation(3, 0, 0);
  // The view undoes the scene's shift of 3, so the XR case must give the same numbers as the other
  // two.
  const xr =
    view === "XR"
      ? {
          view: camera.getViewMatrix().clone().multiply(scene.clone().invert()),
          projection: camera.getProjectionMatrix().clone(),
          scene,
        }
      : null;
  // The parent sits at height 2, so the object is at (1, 0, 2) in the world. The centre pointer
  // meets its plane at (0, 0, 0), which makes the offset (1, 0, 2). The pointer at (0.75, 1) then
  // hits (5, 0, 10), or (5, 0, 8) for the parent, and with the offset (6, 0, 10).
  const object = objectAt(1, 0, 0, objectAt(0, 0, 2));
  const helper = new PointerDragHelper();
  const poseAt = (x: number, y: number) => helper.drag(camera, { x, y }, xr)?.transforms.get(object);

  expect(poseAt(0.5, 0.5)).toBeUndefined();
  helper.dragStart(object);
  expect(rounded(poseAt(0.5, 0.5)!.position)).toEqual([1, 0, 0]);
  const { position, positionKeepOffset } = poseAt(0.75, 1)!;
  expect([rounded(position), rounded(positionKeepOffset)]).toEqual([
    [5, 0, 8],
    [6, 0, 10],
  ]);
  expect([helper.dragEnd(), helper.dragEnd(), poseAt(0, 0)]).toEqual([true, false, undefined]);
});

it("keeps the first move, which is reported before the object has joined", () => {
  const object = objectAt(3);
  const helper = new GrabDragHelper();
  helper.dragStart(object);
  const moveTo = (z: number) => helper.drag(new Vector3(1, 0, z), new Quaternion())!.transforms;
  const heightAt = (transforms: DragTransforms) => transforms.get(object)?.positionKeepOffset.z;
  // Both moves are made before any pose is read. Reading `start` joins the object with the hand at
  // height 0, and `first` then finds that start and reports 2.
  const [start, first] = [moveTo(0), moveTo(2)];
  expect([heightAt(start), heightAt(first), heightAt(moveTo(5))]).toEqual([0, 2, 5]);
});

// The object starts 2 along x from the hand. A quarter turn about z makes that 2 along y, and from
// the hand at (1, 0, 4) it leads to (1, 2, 4).
it("swings a grabbed object around the hand", () => {
  const object = objectAt(3);
  const helper = new GrabDragHelper();
  helper.dragStart(object);
  helper.drag(new Vector3(1, 0, 0), new Quaternion())?.transforms.get(object);
  const turn = new Quaternion().setFromEuler(new Euler(0, 0, Math.PI / 2));
  const { position, positionKeepOffset, orientation } = helper
    .drag(new Vector3(1, 0, 4), turn)!
    .transforms.get(object)!;
  expect([rounded(position), rounded(positionKeepOffset), orientation.angleTo(turn)]).toEqual([
    [1, 0, 4],
    [1, 2, 4],
    expect.closeTo(0),
  ]);
});
