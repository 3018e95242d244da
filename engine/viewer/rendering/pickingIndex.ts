import { Signal } from "../../core/signal";
import type {
  Selector,
  SelectorRenderer,
  SelectorRenderOptions,
  SelectorXRView,
} from "../../render/picking/selector";
import { createEmptySelectorIndex, type SelectorIndex } from "../../render/picking/selectorIndex";
import type { ViewerRenderer } from "./viewerRenderer";
import { updateConstantScreenSizeItems } from "./viewSetup";

/**
 * The selector's access to the picking targets. They are drawn only when they are read and the image has changed, so
 * frames cost nothing extra while the pointer rests.
 */
export class PickingIndex implements SelectorRenderer {
  /** The frame loop has read what was last requested. */
  readonly sigRead = new Signal();
  /** Collects the scene for the reads of the frame loop. */
  selector: Pick<Selector, "fillRenderOptions"> | null = null;
  private request: { readonly x: number; readonly y: number; readonly size: number } | null = null;
  private cachedSelectorIndex: SelectorIndex | null = null;
  private isStale = true;

  constructor(private readonly renderer: ViewerRenderer) {}

  /** Marks the targets as out of date. The visible image is left alone. */
  requestRender(): void {
    this.isStale = true;
  }

  requestSelectionUpdate(x: number, y: number, size: number): SelectorIndex {
    this.request = { x, y, size };
    this.renderer.loop.wake();
    return this.cachedSelectorIndex ?? createEmptySelectorIndex(size);
  }

  getSelectorIndexSynchronous(
    x: number,
    y: number,
    size: number,
    options: SelectorRenderOptions,
    view: SelectorXRView | null,
  ): SelectorIndex {
    const { glRenderer } = this.renderer;
    if (!glRenderer || !options.selectorRenderScene) return createEmptySelectorIndex(size);
    this.draw(options, view);
    this.isStale = true; // the loop's reads may want other content
    // Otherwise the first move after a drag would find what lay under the pointer before it.
    const index = glRenderer.getSelectorIndex(x, y, size);
    if (!view) this.cachedSelectorIndex = index;
    return index;
  }

  /** The frame step: at most one read. */
  update(): void {
    const { request, selector } = this;
    const { glRenderer } = this.renderer;
    this.request = null;
    if (!request || !selector || !glRenderer) return;
    if (this.isStale) {
      const options: SelectorRenderOptions = {
        additionalTransform: null,
        selectorRenderScene: null,
        selectorUseEdges: false,
        selectorUseSubobjectIndex: false,
      };
      selector.fillRenderOptions(options);
      this.draw(options, null);
      this.isStale = false;
    }
    this.cachedSelectorIndex = glRenderer.getSelectorIndex(request.x, request.y, request.size);
    this.sigRead.emit();
  }

  private draw(options: SelectorRenderOptions, view: SelectorXRView | null): void {
    const { renderer } = this;
    const scene = options.selectorRenderScene?.glScene;
    if (!scene) return;
    updateConstantScreenSizeItems(scene, renderer.viewport);
    renderer.prepareView()?.renderSelectorTexture(
      { scene, viewport: renderer.renderViewport, settings: renderer.settings },
      {
        useEdges: options.selectorUseEdges,
        useSubobjectIndex: options.selectorUseSubobjectIndex,
        viewMatrix: view?.viewMatrix,
        projMatrix: view?.projectionMatrix,
      },
    );
  }
}
