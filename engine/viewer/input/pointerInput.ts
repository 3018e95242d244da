/*
 * Turns mouse, pen and touch gestures on the viewer canvas into camera moves, object interactions,
 * gizmo drags, selection and app events. `install` assigns callbacks to the app's mouse controller
 * and, where touch exists, to a touch controller that it creates. What a gesture hits is read from
 * the app's shared `highlightedSet`, which has to be refreshed for the pointer position
 * beforehand. One target claims a drag at its start, and the later move and end callbacks ask the
 * targets again in the same order.
 */
import type { Listeners } from "../../core/listeners";
import type { Vector2Like } from "../../core/math";
import { BrowserInfo } from "../../core/page/browserInfo";
import type { InteractionPromptHideType } from "../../library/settings/viewerSettings";
import type { Selectable } from "../../scene/handles/selectable";
import type { Plugin } from "../../scene/plugin/plugin";
import type { App } from "../app";
import { selectOnClick, selectOnDoubleClick } from "./clickSelection";
import { pointerEventToCanvasPixel, touchPointToCanvasPixel, updateHighlightedSet } from "./hoverTest";
import { ObjectDrag } from "./objectDrag";
import { TouchController } from "./touchController";
import type { TouchPoint } from "./touchPoint";

/**
 * Whether to pick afresh for the given position ("now") or to accept the latest picking result,
 * which can lag behind the pointer ("cached").
 */
type HoverTest = "now" | "cached";

/** Decides what the gestures on the canvas mean. A drag goes to a gizmo handle, else to an interaction, else to the camera. */
export class PointerInput {
  wheelZoomEnabled = true;
  /** Inside another page, the wheel scrolls that page until the user has turned to the viewer. */
  private pointerEngaged = false;
  /** The last mouse move, until the picking result for its position has been read. */
  private lastMove: MouseEvent | null = null;
  private readonly objectDrag: ObjectDrag;

  constructor(private readonly app: App) {
    this.objectDrag = new ObjectDrag(app);
  }

  /** Resets the state and connects the handlers, for a scene that has just loaded. */
  install(connections: Listeners): void {
    const { app } = this;
    const { canvas } = app.renderer;
    const isInPage = app.isInPage();
    // Standing alone, the viewer may use the wheel from the start; embedded, it waits for a drag,
    // tap or hold.
    this.pointerEngaged = !isInPage;
    this.objectDrag.cancel();

    const stopWatching = connections.on(canvas, "mouseover", () => {
      stopWatching();
      this.hidePrompt("MOUSE_ENTER");
    });
    // Cancelling needs a non-passive listener; a passive one would have its preventDefault
    // ignored.
    connections.on(
      app.documentRoot,
      "wheel",
      (event) => {
        if (event.ctrlKey || event.metaKey) event.preventDefault(); // or the page would zoom
      },
      { passive: false },
    );
    this.installMouseHover(connections);
    this.installMouseDrag();
    this.installMouseButtons();
    if (BrowserInfo.isTouchAvailable()) {
      const touch = new TouchController(canvas, isInPage);
      // Otherwise a pen stroke would be handled twice, by the mouse callbacks and as a finger.
      touch.settings.ignorePen = app.mouseController.settings.penAsMouse;
      connections.add(() => touch.disconnect());
      this.installTouch(touch);
    }
  }

  private installMouseHover(connections: Listeners): void {
    const { app } = this;
    const { mouseController: mouse, orbitControls: orbit, interactionsController: interactions } = app;
    // `highlightedSet` may be ahead of it: clicks and the wheel look for themselves.
    let reported: { object: Plugin | null; handle: Selectable | null } = { object: null, handle: null };
    // Reads the handle from `highlightedSet`, so `hoverMouse` must have run for the same event.
    // Remembering what was reported lets the picking callback below stay silent when nothing has
    // changed.
    const reportHover = (object: Plugin | null, event: MouseEvent) => {
      reported = { object, handle: this.getHoveredHandle() };
      app.gizmoController.updateHandleHighlight(reported.handle);
      app.eventManager?.reportHover(object?.getName() ?? null);
      const normalizedCoordinates = this.getMousePoint(event);
      app.lastPointerCoordinates.copy(normalizedCoordinates);
      interactions.applyInteractionsOnMouseMoveObject(object, {
        camera: orbit.getCamera(),
        normalizedCoordinates,
      });
    };
    // A move finds what lay under the pointer a frame ago. Where the pointer comes to rest, no move follows to catch up.
    connections.connect(app.renderer.picking.sigRead, () => {
      const event = this.lastMove;
      if (!event) return;
      // One move is caught up with at most once. If the pointer goes from empty space to an object
      // and stops, the move reports null, the read then finds the object, and the difference
      // triggers a second report.
      this.lastMove = null;
      const object = this.hoverMouse(event, "cached");
      if (object !== reported.object || this.getHoveredHandle() !== reported.handle)
        reportHover(object, event);
    });

    mouse.onEnter = (event) =>
      interactions.applyInteractionsOnMouseEnterScene(this.hoverMouse(event, "cached"));
    mouse.onLeave = () => {
      // A picking result that arrives later must not report a hover for a pointer that has left.
      this.lastMove = null;
      interactions.applyInteractionsOnMouseExitScene();
    };
    mouse.onMove = (event) => {
      event.preventDefault();
      this.lastMove = event;
      reportHover(this.hoverMouse(event, "cached"), event);
      app.eventManager?.sigCanvasMouseMove.emit({ clientX: event.clientX, clientY: event.clientY });
      orbit.onMouseMove(event);
    };
  }

  private installMouseDrag(): void {
    const { app, objectDrag } = this;
    const { mouseController: mouse, orbitControls: orbit, gizmoController: gizmo } = app;
    mouse.onDragStart = (event) => {
      // Keeps a late picking result from reporting a hover in the middle of the drag.
      this.lastMove = null;
      this.pointerEngaged = true;
      // A pen may touch down without having hovered there.
      const isPen = (event as PointerEvent).pointerType === "pen";
      const object = isPen ? this.hoverMouse(event, "now") : app.highlightedSet.getLastAddedObject();
      const handle = this.getHoveredHandle();
      // One target gets the start. `objectDrag.start` is asked just when no handle is hit, and its
      // false result passes the press to the camera.
      if (handle) gizmo.handleGizmoDragStart(handle, event);
      else if (!objectDrag.start(object, this.getMousePoint(event))) {
        orbit.onMouseDown(event);
        orbit.onMouseMove(event); // anchors the gesture at the press
      }
      event.preventDefault();
    };
    mouse.onDragMove = (event) => {
      event.preventDefault();
      // Handle drags return before the signal, so `sigCanvasMouseDrag` is emitted for object and
      // camera drags alone.
      if (gizmo.isDraggingHandle()) return gizmo.handleGizmoDragMove(event);
      app.eventManager?.sigCanvasMouseDrag.emit({ clientX: event.clientX, clientY: event.clientY });
      if (!objectDrag.move(this.getMousePoint(event))) orbit.onMouseMove(event);
    };
    mouse.onDragEnd = (event) => {
      event.preventDefault();
      if (gizmo.isDraggingHandle()) return gizmo.handleGizmoDragEnd();
      // A failed lookup must not keep the drag open: the object drag or the camera still has to
      // get its end below.
      try {
        this.hoverMouse(event, "now");
      } catch (error) {
        console.warn("[zintara] highlight update skipped on drag end", error);
      }
      this.pointerEngaged = true;
      if (!objectDrag.end(this.getMousePoint(event))) orbit.onMouseUp();
    };
  }

  private installMouseButtons(): void {
    const { app } = this;
    const { mouseController: mouse, orbitControls: orbit, gizmoController: gizmo, selection } = app;
    mouse.onDown = ({ clientX, clientY, button }) => {
      app.eventManager?.sigCanvasMouseDown.emit({ clientX, clientY, button });
      this.hidePrompt("INTERACTION");
    };
    mouse.onUp = ({ clientX, clientY }) => app.eventManager?.sigCanvasMouseUp.emit({ clientX, clientY });

    // A click on a gizmo handle stops after clearing the highlight: no selection, no interaction,
    // no click signal. Elsewhere selection depends on the gizmo being enabled, while interactions
    // and the signal do not.
    const click = (event: MouseEvent, select: typeof selectOnClick) => {
      const object = this.hoverMouse(event, "now");
      if (this.getHoveredHandle()) {
        app.highlightedSet.clear();
        app.renderer.requestRender();
        return;
      }
      if (gizmo.isEnabled()) select(selection, object, event);
      app.interactionsController.applyInteractionsOnClick(object);
      app.eventManager?.sigCanvasClick.emit({
        clientX: event.clientX,
        clientY: event.clientY,
        button: event.button,
      });
    };
    mouse.onClick = (event) => click(event, selectOnClick);
    mouse.onClickDouble = (event) => click(event, selectOnDoubleClick);
    mouse.onWheel = (event) => {
      app.eventManager?.sigCanvasMouseWheel.emit({ deltaX: event.deltaX, deltaY: event.deltaY });
      this.hoverMouse(event, "cached");
      // The order of the conditions matters: the camera is not given the wheel at all unless the
      // viewer is engaged and zooming is enabled. Without ctrl or meta the handler then returns
      // false.
      const zooms = this.pointerEngaged && this.wheelZoomEnabled && orbit.onMouseWheel(event);
      if (zooms) this.hidePrompt("INTERACTION");
      return zooms || event.ctrlKey || event.metaKey;
    };
  }

  private installTouch(touch: TouchController): void {
    const { app, objectDrag } = this;
    const { orbitControls: orbit } = app;
    const getPoint = ({ x, y }: TouchPoint) => orbit.coordinates.fromCanvas(x, y);
    // A finger does not hover before it touches, so no earlier result fits and each lookup is
    // fresh.
    const hover = (point: TouchPoint) =>
      this.hover(touchPointToCanvasPixel(touch.element as HTMLCanvasElement, point), "now");
    const engage = () => {
      this.pointerEngaged = true;
    };

    touch.onTap = (point) => {
      app.lastPointerCoordinates.copy(getPoint(point));
      app.interactionsController.applyInteractionsOnClick(hover(point));
      engage();
    };
    touch.onHold = engage;
    touch.onDragSingleStart = (point) => objectDrag.start(hover(point), getPoint(point));
    touch.onDragSingleMove = (point) => {
      if (!objectDrag.move(getPoint(point))) orbit.touchDrag(point.x, point.y, false);
      engage();
      this.hidePrompt("INTERACTION");
    };
    touch.onDragSingleEnd = (point) => {
      hover(point);
      if (objectDrag.end(getPoint(point))) return;
      // The lift position is first applied as an ordinary move; the second call, with true, then
      // ends the camera's drag.
      orbit.touchDrag(point.x, point.y, false);
      orbit.touchDrag(point.x, point.y, true);
    };
    touch.onDragDoubleMove = (pair) => {
      const [x, y] = pair.center();
      orbit.touchPan(x, y);
      orbit.touchPinch(pair.touch0, pair.touch1, { x, y });
      engage();
      this.hidePrompt("INTERACTION");
    };
    touch.onDragDoubleEnd = () => orbit.onTouchGestureEnd();
  }

  private getMousePoint({ clientX, clientY }: MouseEvent): Vector2Like {
    return this.app.orbitControls.getNormalizedCanvasCoordinatesFromEvent(clientX, clientY);
  }

  private hoverMouse(event: MouseEvent, test: HoverTest): Plugin | null {
    return this.hover(pointerEventToCanvasPixel(this.app.renderer.canvas, event), test);
  }

  /**
   * Returns null when the updated set holds no object. The set is shared, so the call also changes
   * what `getHoveredHandle` returns afterwards.
   */
  private hover(pixel: Vector2Like, test: HoverTest): Plugin | null {
    updateHighlightedSet(this.app, pixel, test === "now");
    return this.app.highlightedSet.getLastAddedObject();
  }

  /**
   * While the gizmo is disabled this is null even over a gizmo part, so drags and clicks fall
   * through to the object or the camera.
   */
  private getHoveredHandle(): Selectable | null {
    const part = this.app.highlightedSet.getFirstAddedSubObject();
    return part?.isGizmo() && this.app.gizmoController.isEnabled() ? part : null;
  }

  private hidePrompt(cause: InteractionPromptHideType): void {
    const settings = this.app.library.zintaraSettings.interactionPromptSettings;
    if (settings.isUsed() && settings.hideOn === cause) this.app.ui.removeInteractionPrompt();
  }
}
