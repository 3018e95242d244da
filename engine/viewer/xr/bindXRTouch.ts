/*
 * Maps finger gestures on the XR overlay to the placed scene and its objects. A tap clicks what
 * pick finds, or asks for placement while the scene isn't placed. One finger drags an object, or
 * else moves the scene, and two fingers turn and scale it. Placement is only requested here; the
 * manager carries it out in a later frame.
 */
import type { Listeners } from "../../core/listeners";
import type { Vector2Like } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import type { App } from "../app";
import { updateHighlightedSet } from "../input/hoverTest";
import { ObjectDrag } from "../input/objectDrag";
import { TouchController } from "../input/touchController";
import type { WebXRManager } from "./webXRManager";

/** A finger that lifts this soon after a drag is no tap. */
const TAP_BLOCK_MS = 400;
const MIN_SCALE = 0.001;
/** The panels, markers and buttons that lie over the room. */
const CONTROLS = "qelt-customizer-popup, .hotspots, .ar_button";

/** For one session on a phone: fingers place, move, turn and scale the scene, and trigger its interactions. */
export function bindXRTouch(app: App, xr: WebXRManager, connections: Listeners): void {
  const { view } = xr;
  const element = app.ui.webxrUI.webxrOverlay;
  const touch = new TouchController(element, app.isInPage());
  // These are the manager's own matrices, which it overwrites in place with each frame it reads.
  const matrices = {
    view: view.viewMatrix,
    projection: view.projectionMatrix,
    scene: view.sceneTransformMatrix,
  };
  const objectDrag = new ObjectDrag(app, matrices);
  // Infinitely long ago, so that the first tap isn't blocked.
  let dragEndTime = Number.NEGATIVE_INFINITY;
  let start = { rotation: 0, scale: 1 };
  connections.add(() => {
    touch.disconnect();
    if (!app.destroyed) objectDrag.end(app.lastPointerCoordinates);
  });

  const isTapBlocked = () => performance.now() - dragEndTime < TAP_BLOCK_MS;
  const blockTaps = () => {
    dragEndTime = performance.now();
  };
  // From pixels with y down to the range 0 to 1 with y up: (100, 200) on a 400 by 800 overlay
  // becomes (0.25, 0.75).
  const normalize = ({ x, y }: Vector2Like) => ({
    x: x / element.clientWidth,
    y: 1 - y / element.clientHeight,
  });
  const pick = (point: Vector2Like) => {
    const { x, y } = app.lastPointerCoordinates.copy(normalize(point));
    if (!xr.isScenePlaced()) return null; // it isn't shown, so it must not catch the tap that places it
    app.selector.setXRView(view.viewMatrix, view.projectionMatrix, view.sceneTransformMatrix);
    // The selector must get its usual view back even if picking throws.
    try {
      updateHighlightedSet(app, { x: x * view.viewport.z, y: y * view.viewport.w - 1 }, true);
    } finally {
      app.selector.resetXRView();
    }
    return app.highlightedSet.getLastAddedObject();
  };

  touch.ignores = (target) => target.closest(CONTROLS) !== null;
  touch.onTap = (point) => {
    if (isTapBlocked()) return;
    app.interactionsController.applyInteractionsOnClick(pick(point));
    if (!xr.isScenePlaced()) xr.requestObjectPlacement();
  };
  touch.onDragSingleStart = (point) => objectDrag.start(pick(point), normalize(point));
  touch.onDragSingleMove = (point) => {
    // The block also covers the moments after a two-finger gesture, so that they don't shift the
    // scene.
    if (!objectDrag.move(normalize(point)) && !isTapBlocked()) xr.requestObjectPlacement();
  };
  touch.onDragSingleEnd = (point) => {
    blockTaps();
    pick(point);
    if (objectDrag.end(normalize(point))) return;
    app.orbitControls.touchDrag(point.x, point.y, false);
    app.orbitControls.touchDrag(point.x, point.y, true);
  };
  touch.onDragDoubleStart = () => {
    // Each move is measured from the start of the gesture, so these values must stay fixed until
    // it ends.
    start = { rotation: xr.placement.userRotation, scale: xr.placement.userScale };
  };
  touch.onDragDoubleMove = (pair) => {
    xr.placement.userRotation = start.rotation + toRad(pair.angleDelta());
    // A start scale of 2 and a pair scale of 1.5 give 3. The minimum keeps the scale above zero.
    if (xr.settings.scaleAllowed) xr.placement.userScale = Math.max(MIN_SCALE, start.scale * pair.scale());
  };
  touch.onDragDoubleEnd = blockTaps;
}
