/*
 * Carries objects along with a hand that has a position and an orientation. `drag` gives `move`
 * two callbacks: one records the poses of object and hand when the object joins, and the other
 * works out the goal from that record and the current hand.
 */
import type { Quaternion, Vector3 } from "../../core/math";
import { getQuaternionDifference } from "../../core/math/mathHelpers";
import type { Plugin } from "../../scene/plugin/plugin";
import { DragHelper, type DragMove, type DragStart, getDragStart } from "./dragHelper";

interface GrabDragStart extends DragStart {
  readonly startGrabPositionWorld: Vector3;
  readonly startGrabOrientationWorld: Quaternion;
}

/** Moves and turns objects with an XR hand. */
export class GrabDragHelper extends DragHelper<GrabDragStart> {
  initObject(object: Plugin, grabPosition: Vector3, grabOrientation: Quaternion): void {
    // A second call for the same object replaces its record, so the drag goes on from the pose it
    // has then.
    this.draggedInfo.set(object, {
      ...getDragStart(object),
      startGrabPositionWorld: grabPosition.clone(),
      startGrabOrientationWorld: grabOrientation.clone(),
    });
  }

  drag(grabPosition: Vector3, grabOrientation: Quaternion): DragMove | undefined {
    // Objects join in a later frame, when the hand's own vectors may have moved on.
    const point = grabPosition.clone();
    const orientation = grabOrientation.clone();
    return this.move(
      (object) => this.initObject(object, point, orientation),
      (start) => {
        // The rotation of the hand since the object joined. It also turns the offset from the grab
        // point, so the object swings around the hand instead of spinning in place.
        const turn = getQuaternionDifference(start.startGrabOrientationWorld, orientation);
        const offset = start.startObjectPositionWorld
          .clone()
          .sub(start.startGrabPositionWorld)
          .applyQuaternion(turn);
        return { point, offset, orientation: turn.multiply(start.startOrientation) };
      },
    );
  }
}
