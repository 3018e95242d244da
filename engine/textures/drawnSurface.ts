import { createCanvas } from "./image/pixelBuffers";

/** A canvas that is drawn lazily, on first access. */
export class DrawnSurface {
  private canvas: HTMLCanvasElement | null = null;
  private isDrawn = false;

  constructor(private readonly draw: (canvas: HTMLCanvasElement) => void) {}

  get element(): HTMLCanvasElement {
    this.canvas ??= createCanvas();
    if (!this.isDrawn) {
      this.draw(this.canvas);
      this.isDrawn = true;
    }
    return this.canvas;
  }

  /** Makes the next access redraw the canvas. */
  invalidate(): void {
    this.isDrawn = false;
  }
}
