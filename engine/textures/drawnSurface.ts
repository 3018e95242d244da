import { createCanvas } from "./image/pixelBuffers";

/** A canvas that is drawn lazily, on first access. */
export class DrawnSurface {
  private canvas: HTMLCanvasElement | null = null;
  private drawn = false;

  constructor(private readonly draw: (canvas: HTMLCanvasElement) => void) {}

  get isDrawn(): boolean {
    return this.drawn;
  }

  get element(): HTMLCanvasElement {
    this.canvas ??= createCanvas();
    if (!this.drawn) {
      this.draw(this.canvas);
      this.drawn = true;
    }
    return this.canvas;
  }

  /** Makes the next access redraw the canvas. */
  invalidate(): void {
    this.drawn = false;
  }

  /** Frees the pixels until the next access. */
  release(): void {
    this.invalidate();
    if (this.canvas !== null) this.canvas.width = 0;
  }
}
