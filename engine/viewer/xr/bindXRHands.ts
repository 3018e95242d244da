/*
 * Turns the signals of each tracked hand into hover, click and drag interactions for one session.
 * Pointer and touch records set what the hand is on, a pinch picks the candidate for a drag, and
 * the drag signals move it through a GrabDragHelper. Each hand keeps its state in its own call of
 * bindHand, so the two don't disturb each other. Removing the connections also finishes a gesture
 * that is still open.
 */
import type { Listeners } from "../../core/listeners";
import { GrabDragHelper } from "../../interactions/drag/grabDragHelper";
import { WhileTriggerPhase } from "../../interactions/model/interactionTypes";
import { InteractionCursorType } from "../../interactions/runtime/interactionEventDispatcher";
import type { Plugin } from "../../scene/plugin/plugin";
import type { App } from "../app";
import type { WebXRManager } from "./webXRManager";
import type { XRPose } from "./xrRecords";

const CURSORS = { left: InteractionCursorType.LEFT_POINTER, right: InteractionCursorType.RIGHT_POINTER };

/** Lets a hand hover, click and drag. What it touches goes before what it points at. */
function bindHand(app: App, xr: WebXRManager, side: "left" | "right", connections: Listeners): void {
  const { interactionsController: interactions } = app;
  const { hand, sigPointer, sigTouch } = xr.xrHandEvents[side];
  const helper = new GrabDragHelper();
  let pointed: Plugin | null = null;
  let touched: Plugin | null = null;
  // Chosen when the pinch starts, so that a drag takes that object even if the hand has moved off
  // it by then.
  let candidate: Plugin | null = null;
  /** The ray of a gaze comes only with its pinch, and is cast after the pinch has started. */
  let awaitsGaze = false;
  let lastPose: XRPose | null = null;

  const hover = (object: Plugin | null, { position, orientation }: XRPose) => {
    const grab = { grabPointWorld: position, grabOrientationWorld: orientation };
    interactions.applyInteractionsOnMouseMoveObject(object, null, grab, CURSORS[side]);
  };
  const drag = (phase: WhileTriggerPhase, pose: XRPose) => {
    lastPose = pose;
    const move = helper.draggedObject && helper.drag(pose.position, pose.orientation);
    if (move) interactions.applyInteractionsOnMouseDrag(move.object, move.transforms, phase);
  };
  // Without a pose no End interaction is sent, but the helper still lets go of its object.
  const endDrag = (pose: XRPose | null) => {
    if (pose) drag(WhileTriggerPhase.End, pose);
    helper.dragEnd();
  };

  connections.connect(sigPointer, (record) => {
    if (record && !touched) hover(record.object, record.data);
    // Kept up to date during a touch too, so that it can take over once the touch ends.
    pointed = record?.object ?? null;
    if (awaitsGaze) candidate = touched ?? pointed;
    awaitsGaze = false;
  });
  connections.connect(sigTouch, (record) => {
    // A touch record without an object gives the hover back to what the hand points at.
    if (record) hover(record.object ?? pointed, record.data);
    touched = record?.object ?? null;
  });
  connections.connect(hand.sigPinchStart, () => {
    candidate = touched ?? pointed;
    awaitsGaze = xr.isVisionPro;
  });
  connections.connect(hand.sigPinchEnd, () => {
    candidate = null;
  });
  connections.connect(hand.sigDragStart, (pose) => {
    // Must come before the Start phase, since drag sends nothing until the helper holds an object.
    if (candidate) helper.dragStart(candidate);
    drag(WhileTriggerPhase.Start, pose);
  });
  connections.connect(hand.sigDrag, (pose) => drag(WhileTriggerPhase.While, pose));
  connections.connect(hand.sigDragEnd, endDrag);
  connections.connect(hand.sigClick, () => {
    interactions.applyInteractionsOnClick(touched ?? pointed);
    console.log(`${side} click`);
  });
  // A session may end in the middle of a gesture.
  connections.add(() => {
    if (app.destroyed) return;
    endDrag(lastPose);
    // Hovering null takes this hand's cursor off the object it was on.
    if (touched ?? pointed) interactions.applyInteractionsOnMouseMoveObject(null, null, null, CURSORS[side]);
  });
}

/** For one session. */
export function bindXRHands(app: App, xr: WebXRManager, connections: Listeners): void {
  connections.connect(app.defaultChangesTracker.sigLibraryObjectChange, ({ self }) =>
    xr.xrHandEvents.queries.invalidate(self),
  );
  bindHand(app, xr, "left", connections);
  bindHand(app, xr, "right", connections);
}
