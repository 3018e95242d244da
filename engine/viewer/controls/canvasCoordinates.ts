import type { Vector2Like } from "../../core/math";
import type { PreviewControlsSettings } from "../../core/settings/previewControlsSettings";

/** Converts pointer positions to normalised canvas coordinates, which run from 0 at the left and bottom edges to 1. */
export class CanvasCoordinates {
  private cachedVisualRect: DOMRect | null = null;
  private cachedAt: CSSNumberish | null = null;

  constructor(
    private readonly canvas: HTMLElement,
    private readonly options: PreviewControlsSettings,
  ) {}

  /** Read once per display frame, during which the document's clock stands still. */
  getVisualRect(): DOMRect {
    const frameTime = document.timeline.currentTime;
    if (!this.cachedVisualRect || frameTime !== this.cachedAt)
      this.cachedVisualRect = this.canvas.getBoundingClientRect();
    this.cachedAt = frameTime;
    return this.cachedVisualRect;
  }

  /** From CSS pixels measured from the canvas's top-left corner. */
  fromCanvas(x: number, y: number): Vector2Like {
    const { clientWidth, clientHeight } = this.canvas;
    const { width, height } = this.options.useVisualBounds
      ? this.getVisualRect()
      : { width: clientWidth, height: clientHeight };
    return width && height ? { x: x / width, y: 1 - y / height } : { x: 0.5, y: 0.5 };
  }

  fromClient(clientX: number, clientY: number): Vector2Like {
    const { left, top } = this.getVisualRect();
    return this.fromCanvas(clientX - left, clientY - top);
  }
}
