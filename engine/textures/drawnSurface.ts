import { createCanvas } from "./image/pixelBuffers";

/** A drawing surface whose picture is only drawn when someone looks at it. */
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

  /** Has the picture drawn anew for whoever looks next. */
  invalidate(): void {
    this.isDrawn = false;
  }
}
