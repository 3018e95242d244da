import { Listeners } from "../../core/listeners";
import { Signal } from "../../core/signal";

export const MouseCoordinateType = { Client: "client", Element: "element" } as const;
export type MouseCoordinateType = (typeof MouseCoordinateType)[keyof typeof MouseCoordinateType];

type MouseCallback = (event: MouseEvent) => void;

const SECONDARY_BUTTON = 2;
/** A pen reports every change of pressure and tilt as a move, and its tip slips a little in a tap. */
const PEN_SLIP_PX = 4;
const BREAKER_STYLE =
  "position: absolute; top: 0; width: 100%; height: 100%; z-index: 2147483647; cursor: grabbing";

/** Recognises the clicks and drags of a mouse on one element. What they mean is up to the owner of the callbacks. */
export class MouseController {
  /** On the first move over the element. */
  onEnter?: MouseCallback;
  /** Waits for the end of a drag, and is dropped if that ends over the element. */
  onLeave?: MouseCallback;
  /** While no button is pressed. */
  onMove?: MouseCallback;
  onDown?: MouseCallback;
  onUp?: MouseCallback;
  onClick?: MouseCallback;
  /** Takes the place of the second click. */
  onClickDouble?: MouseCallback;
  onContextMenu?: MouseCallback;
  /** Only false lets the page scroll. */
  onWheel?: (event: WheelEvent) => boolean | undefined;
  /** Receives the press, not the move that made it a drag. */
  onDragStart?: MouseCallback;
  onDragMove?: MouseCallback;
  onDragEnd?: MouseCallback;

  readonly sigDragModeChange = new Signal<boolean>();
  readonly settings = {
    /** The first move after this time makes a press a drag, however short the move. */
    timeToDragMilliseconds: 80,
    coordinateType: MouseCoordinateType.Element as MouseCoordinateType,
    penAsMouse: false,
  };
  lastPositionX = 0;
  lastPositionY = 0;
  isMouseInViewportArea = false;
  isMouseDragging = false;

  private press: MouseEvent | null = null;
  private clickCount = 0;
  /** Covers the page during a drag, so that nothing else on it takes the pointer. */
  private mouseEventBreaker: HTMLElement | null = null;
  private ignoreContextMenu = false;
  private readonly listeners = new Listeners();
  /** Follow a press or a drag that has left the element. */
  private readonly outerListeners = new Listeners();

  constructor(readonly element: HTMLElement) {
    const { listeners } = this;
    this.listenToPointer(listeners, element, "pointerdown", this.handleDown);
    this.listenToPointer(listeners, element, "pointermove", this.handleMove);
    this.listenToPointer(listeners, element, "pointerup", this.handleUp);
    this.listenToPointer(listeners, element, "pointerleave", this.handleLeave);
    listeners.on(element, "contextmenu", (event) => event.preventDefault());
    listeners.on(
      element,
      "wheel",
      (event) => {
        this.updateLastPosition(event);
        if (this.onWheel?.(event) !== false) event.preventDefault();
      },
      { passive: false },
    );
    // Most browsers count clicks in mouse events only.
    listeners.on(element, "mousedown", ({ detail }) => {
      this.clickCount = detail;
    });
  }

  get isMouseDown(): boolean {
    return this.press !== null;
  }

  /** Ends a press or a drag; the controller stays usable. */
  interruptInteraction(): void {
    if (this.isMouseDragging) this.stopDrag(new MouseEvent("pointerup", { bubbles: true }));
    this.press = null;
    this.releasePage();
  }

  dispose(): void {
    this.interruptInteraction();
    this.listeners.removeAll();
  }

  private listenToPointer(
    connections: Listeners,
    target: EventTarget,
    type: `pointer${string}`,
    handle: MouseCallback,
  ): void {
    connections.on(target, type, (event) => {
      const { pointerType } = event as PointerEvent;
      const isMouse = pointerType === "mouse" || (pointerType === "pen" && this.settings.penAsMouse);
      if (isMouse) handle.call(this, event as PointerEvent);
    });
  }

  private handleDown(event: MouseEvent): void {
    this.releasePage();
    this.setDraggingMode(false);
    this.press = event;
    this.clickCount = 0;
    this.setLastPosition(event);
    this.onDown?.(event);
  }

  private handleMove(event: MouseEvent): void {
    if (!this.isMouseInViewportArea) {
      this.isMouseInViewportArea = true;
      this.outerListeners.removeAll();
      this.onEnter?.(event);
    }
    this.updateLastPosition(event);
    if (!this.press) {
      this.onMove?.(event);
      return;
    }
    if (!this.isMouseDragging && this.isMouseDownAlreadyADrag(this.press, event)) this.startDrag(this.press);
    // After a slow frame, a press and all its moves, merged into one, arrive at once.
    if (this.isMouseDragging) this.onDragMove?.(event);
  }

  private isMouseDownAlreadyADrag(press: MouseEvent, move: MouseEvent): boolean {
    if (move.timeStamp - press.timeStamp <= this.settings.timeToDragMilliseconds) return false;
    const distance = Math.hypot(move.clientX - press.clientX, move.clientY - press.clientY);
    return (press as PointerEvent).pointerType !== "pen" || distance > PEN_SLIP_PX;
  }

  private handleUp(event: MouseEvent): void {
    if (!this.press) return;
    const wasDragging = this.isMouseDragging;
    this.release(event);
    if (wasDragging) return;
    if ((event.detail || this.clickCount) === 2) this.onClickDouble?.(event);
    else if (event.button !== SECONDARY_BUTTON) this.onClick?.(event);
    else if (!this.ignoreContextMenu) this.defer(() => this.onContextMenu?.(event));
  }

  private handleLeave(event: MouseEvent): void {
    this.isMouseInViewportArea = false;
    if (!this.isMouseDragging) this.onLeave?.(event);
    if (!this.press) return;
    const { outerListeners } = this;
    outerListeners.removeAll();
    this.listenToPointer(outerListeners, window, "pointerup", this.handleOuterPointerEnd);
    this.listenToPointer(outerListeners, window, "pointercancel", this.handleOuterPointerEnd);
    if (this.isMouseDragging)
      this.listenToPointer(outerListeners, window, "pointermove", this.handleOuterPointerMove);
  }

  private handleOuterPointerMove(event: MouseEvent): void {
    this.updateLastPosition(event);
    this.onDragMove?.(event);
  }

  private handleOuterPointerEnd(event: MouseEvent): void {
    const wasDragging = this.isMouseDragging;
    this.release(event);
    // The cover takes the pointer from the element as soon as a drag starts, although it may never have left.
    if (wasDragging && event.type === "pointerup" && this.isOverElement(event)) {
      this.isMouseInViewportArea = true;
      this.onMove?.(event);
    } else this.onLeave?.(event);
  }

  private isOverElement({ clientX, clientY }: MouseEvent): boolean {
    const root = this.element.getRootNode() as Document | ShadowRoot;
    return this.element.isConnected && this.element.contains(root.elementFromPoint(clientX, clientY));
  }

  private release(event: MouseEvent): void {
    this.updateLastPosition(event);
    this.press = null;
    this.outerListeners.removeAll();
    if (this.isMouseDragging) this.stopDrag(event);
    else this.onUp?.(event);
  }

  private startDrag(pressEvent: MouseEvent): void {
    this.setDraggingMode(true);
    const breaker = document.createElement("div");
    breaker.style.cssText = BREAKER_STYLE;
    breaker.dataset.qeltMouseEventBreaker = "true";
    this.mouseEventBreaker = document.body.appendChild(breaker);
    this.onDragStart?.(pressEvent);
  }

  private stopDrag(event: MouseEvent): void {
    this.setDraggingMode(false);
    try {
      this.onDragEnd?.(event);
      this.onUp?.(event);
    } catch (error) {
      console.warn("[MouseController] drag end handler failed", error);
    }
    this.releasePage();
    this.ignoreContextMenu = true;
    this.defer(() => {
      this.ignoreContextMenu = false;
    });
  }

  private releasePage(): void {
    this.outerListeners.removeAll();
    this.mouseEventBreaker?.remove();
    this.mouseEventBreaker = null;
  }

  private setDraggingMode(isDragging: boolean): void {
    if (isDragging === this.isMouseDragging) return;
    this.isMouseDragging = isDragging;
    this.sigDragModeChange.emit(isDragging);
  }

  /** Events without coordinates carry 0. */
  private updateLastPosition(event: MouseEvent): void {
    if (event.clientX !== 0) this.setLastPosition(event);
  }

  private setLastPosition({ clientX, clientY }: MouseEvent): void {
    const origin = this.settings.coordinateType === "element" ? this.element.getBoundingClientRect() : null;
    this.lastPositionX = clientX - (origin?.left ?? 0);
    this.lastPositionY = clientY - (origin?.top ?? 0);
  }

  private defer(action: () => void): void {
    const timer = setTimeout(() => {
      forget();
      action();
    });
    const forget = this.listeners.add(() => clearTimeout(timer));
  }
}
