import { Listeners } from "../../core/listeners";
import { TouchPair } from "./touchPair";
import { TouchPoint } from "./touchPoint";

export const TouchCoordinateType = { Client: "client", Element: "element" } as const;
export type TouchCoordinateType = (typeof TouchCoordinateType)[keyof typeof TouchCoordinateType];

/** Recognises taps, holds and drags with one or two fingers on an element. Callbacks receive the live points. */
export class TouchController {
  onTap?: (point: TouchPoint) => void;
  /** Reported when the finger lifts. */
  onHold?: (point: TouchPoint) => void;
  /** A swipe that scrolls the page starts too, but neither moves nor ends. */
  onDragSingleStart?: (point: TouchPoint) => void;
  onDragSingleMove?: (point: TouchPoint) => void;
  onDragSingleEnd?: (point: TouchPoint) => void;
  onDragDoubleStart?: (pair: TouchPair) => void;
  onDragDoubleMove?: (pair: TouchPair) => void;
  onDragDoubleEnd?: (pair: TouchPair) => void;
  /** Touches that begin on such an element are left to it. */
  ignores?: (target: Element) => boolean;

  readonly settings = {
    doubleTapTimeMS: 300,
    timeToHoldMS: 1000,
    /** As a fraction of the page's smaller extent. */
    deadzone: 0.02,
    /** Steeper swipes scroll the page, where that is allowed. In degrees. */
    verticalScrollAngle: 70,
    allowVerticalScroll: false,
    /** Tablets send touch events for a pen too. Set this where the pen is handled as a mouse. */
    ignorePen: false,
    coordinateType: TouchCoordinateType.Element as TouchCoordinateType,
  };

  private readonly touchmap = new Map<number, TouchPoint>();
  private activeDragSingle: TouchPoint | null = null;
  private activeDragDouble: TouchPair | null = null;
  private inDeadzone = true;
  private inScrollmode = false;
  private lastTap = 0;
  /** What made the latest contact; its pointer event comes before its touch event. */
  private pointerType = "touch";
  private readonly listeners = new Listeners();

  constructor(
    readonly element: HTMLElement,
    allowVerticalScroll: boolean,
  ) {
    this.settings.allowVerticalScroll = allowVerticalScroll;
    this.connect();
  }

  connect(): void {
    const { listeners, element } = this;
    listeners.removeAll();
    listeners.on(element, "pointerdown", ({ pointerType }) => {
      this.pointerType = pointerType;
    });
    const isOwn = ({ target }: TouchEvent) => !this.ignores?.(target as Element);
    listeners.on(element, "touchstart", (event) => isOwn(event) && this.handleStart(event), {
      passive: false,
    });
    listeners.on(element, "touchmove", (event) => isOwn(event) && this.handleMove(event), { passive: false });
    listeners.on(element, ["touchend", "touchcancel"], (event) => this.handleEnd(event));
  }

  disconnect(): void {
    this.listeners.removeAll();
  }

  /** In pixels. A body whose content is all positioned has no height, and no touch would be a tap. */
  deadzoneSize(): number {
    const { clientWidth, clientHeight } = document.body;
    return Math.min(clientWidth || innerWidth, clientHeight || innerHeight) * this.settings.deadzone;
  }

  private handleStart({ changedTouches, targetTouches }: TouchEvent): void {
    const { touchmap } = this;
    if (this.settings.ignorePen && this.pointerType === "pen") return;
    for (const touch of changedTouches) {
      touchmap.set(touch.identifier, new TouchPoint(touch.identifier, ...this.getPosition(touch)));
    }
    this.inDeadzone = touchmap.size === 1;
    this.inScrollmode = false;
    if (touchmap.size < 2) return;
    if (this.activeDragSingle) this.onDragSingleEnd?.(this.activeDragSingle);
    this.activeDragSingle = null;

    const [first, second] = [...targetTouches].map(({ identifier }) => touchmap.get(identifier));
    if (touchmap.size > 2 || this.activeDragDouble || !first || !second) return;
    this.activeDragDouble = new TouchPair(first, second);
    this.onDragDoubleStart?.(this.activeDragDouble);
  }

  private handleMove(event: TouchEvent): void {
    const points = [...event.targetTouches].flatMap((touch) => this.follow(touch) ?? []);
    const isSingle = points.length === 1;
    if (isSingle && this.inDeadzone && points[0].distance() > this.deadzoneSize()) {
      const { allowVerticalScroll, verticalScrollAngle } = this.settings;
      this.inScrollmode = allowVerticalScroll && points[0].angle() > verticalScrollAngle;
      this.inDeadzone = false;
      this.activeDragSingle = points[0];
      this.onDragSingleStart?.(points[0]);
    }
    if (this.inScrollmode) return;
    if (event.cancelable) event.preventDefault();
    if (this.inDeadzone) return;
    if (isSingle && this.activeDragSingle) this.onDragSingleMove?.(this.activeDragSingle);
    if (!isSingle && this.activeDragDouble) this.onDragDoubleMove?.(this.activeDragDouble);
  }

  private handleEnd({ changedTouches }: TouchEvent): void {
    for (const touch of changedTouches) {
      const point = this.follow(touch);
      if (!point) continue;
      if (this.touchmap.size === 1 && point.distance() < this.deadzoneSize()) this.reportTapOrHold(point);
      this.touchmap.delete(point.identifier);

      if (point.identifier === this.activeDragSingle?.identifier) {
        if (!this.inScrollmode) this.onDragSingleEnd?.(point);
        this.activeDragSingle = null;
      }
      const pair = this.activeDragDouble;
      if (pair && [pair.touch0.identifier, pair.touch1.identifier].includes(point.identifier)) {
        this.onDragDoubleEnd?.(pair);
        this.activeDragDouble = null;
      }
    }
  }

  private reportTapOrHold(point: TouchPoint): void {
    if (point.duration() >= this.settings.timeToHoldMS) {
      this.onHold?.(point);
      return;
    }
    const now = Date.now();
    point.tapCount = now - this.lastTap < this.settings.doubleTapTimeMS ? 2 : 1;
    this.lastTap = now;
    this.onTap?.(point);
  }

  /** Moves the touch's point, if it is tracked. */
  private follow(touch: Touch): TouchPoint | undefined {
    const point = this.touchmap.get(touch.identifier);
    point?.move(...this.getPosition(touch));
    return point;
  }

  private getPosition({ clientX, clientY }: Touch): [x: number, y: number] {
    const origin = this.settings.coordinateType === "element" ? this.element.getBoundingClientRect() : null;
    return [clientX - (origin?.left ?? 0), clientY - (origin?.top ?? 0)];
  }
}
