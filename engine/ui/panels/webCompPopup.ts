import { Vector2, type Vector2Like } from "../../core/math";
import { clamp } from "../../core/math/scalars";
import { concerns, QeltChangeEvent, type WebCompChange } from "../elements/events";
import { WebCompType } from "../elements/vocabulary";
import { WebComp, type WebCompProps } from "./webComp";

/** Keeps a box of `size` inside `bounds`. One that is too large is placed at 0. */
export function clampPopupPosition(bounds: Vector2Like, position: Vector2Like, size: Vector2Like): Vector2 {
  return new Vector2(clamp(position.x, 0, bounds.x - size.x), clamp(position.y, 0, bounds.y - size.y));
}

/** The root of one customizer. It reports "change" with the `WebCompChange` of every element in it. */
export class WebCompPopup extends WebComp {
  constructor(props: Partial<WebCompProps> = {}) {
    super({ ...props, type: WebCompType.CUSTOMIZER_POPUP });
  }

  override setConnections(): void {
    this.connections.removeAll();
    this.listenToWindow(QeltChangeEvent, (event) => this.onQeltChangeEvent(event));
  }

  onQeltChangeEvent(event: CustomEvent<WebCompChange>): void {
    event.preventDefault();
    if (event.detail.customizerId === this.getDatabaseId() && concerns(event, this._element))
      this.emit({ action: "change", data: event.detail });
  }

  override setVisible(visible = true, force = false): this {
    this.toggleClass("-pointerEventsNone", !visible);
    return super.setVisible(visible, force);
  }

  getPoisition(): Vector2 {
    const { left = "", top = "" } = this._element?.style ?? {};
    return new Vector2(Number.parseFloat(left) || 0, Number.parseFloat(top) || 0);
  }

  /** Keeps the popup on the canvas, and writes the result back into `position`. */
  updatePosition(canvasSize: Vector2Like, position: { x: number; y: number }, popupSize: Vector2Like): void {
    if (!this._element) return;
    const { x, y } = clampPopupPosition(canvasSize, position, popupSize);
    Object.assign(position, { x, y });
    Object.assign(this._element.style, { left: `${x}px`, top: `${y}px` });
  }
}
