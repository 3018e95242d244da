import type { RendererBase } from "./rendererBase";

/**
 * Keeps a canvas supplied with a renderer across context losses. A renderer holds nothing that the scene can't give it
 * again, so the restored context simply gets a new one.
 */
export class RecoveringRenderer<Renderer extends RendererBase> {
  /** Null while the context is lost. */
  current: Renderer | null;
  private readonly listening = new AbortController();

  constructor(canvas: EventTarget, create: () => Renderer) {
    const { signal } = this.listening;
    const onLost = (event: Event) => {
      event.preventDefault(); // or the browser never restores it
      this.disposeCurrent();
    };
    const onRestored = () => {
      this.current = create();
      this.current.requestRender();
    };
    canvas.addEventListener("webglcontextlost", onLost, { signal });
    canvas.addEventListener("webglcontextrestored", onRestored, { signal });
    this.current = create();
  }

  dispose(): void {
    this.listening.abort();
    this.disposeCurrent();
  }

  private disposeCurrent(): void {
    this.current?.dispose();
    this.current = null;
  }
}
