/*
 * Turns pointer positions into transforms of the dragged object and passes them to the
 * interactions. The helper holds the object between the steps, so whether it has one decides who
 * owns the drag.
 */
import type { Vector2Like } from "../../core/math";
import { PointerDragHelper, type XRMatrices } from "../../interactions/drag/pointerDragHelper";
import { WhileTriggerPhase } from "../../interactions/model/interactionTypes";
import type { Plugin } from "../../scene/plugin/plugin";
import type { App } from "../app";

/** Offers drags to the scene's interactions. Each step returns false when the drag is not theirs, but the camera's. */
export class ObjectDrag {
  private readonly helper = new PointerDragHelper();

  constructor(
    private readonly app: App,
    private readonly xrMatrices?: XRMatrices,
  ) {}

  start(object: Plugin | null, point: Vector2Like): boolean {
    if (object) this.helper.dragStart(object);
    const isClaimed = object !== null && this.report(WhileTriggerPhase.Start, point);
    // Dropping an unclaimed object at once makes the following `move` calls return false.
    if (!isClaimed) this.cancel();
    return isClaimed;
  }

  move(point: Vector2Like): boolean {
    // The result is ignored on purpose of ownership: a claimed drag stays claimed even if no
    // interaction answers this move.
    this.report(WhileTriggerPhase.While, point);
    return this.helper.draggedObject !== null;
  }

  end(point: Vector2Like): boolean {
    this.report(WhileTriggerPhase.End, point);
    return this.helper.dragEnd();
  }

  cancel(): void {
    this.helper.dragEnd();
  }

  private report(phase: WhileTriggerPhase, point: Vector2Like): boolean {
    const { lastPointerCoordinates, orbitControls, interactionsController } = this.app;
    // Comes before the test for a dragged object, so `move` and `end` record the pointer during
    // the camera's drags too.
    lastPointerCoordinates.copy(point);
    const move =
      this.helper.draggedObject && this.helper.drag(orbitControls.getCamera(), point, this.xrMatrices);
    return (
      !!move &&
      interactionsController.applyInteractionsOnMouseDrag(move.object, move.transforms, phase, point)
    );
  }
}
