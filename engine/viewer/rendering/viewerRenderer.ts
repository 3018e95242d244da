import { Listeners } from "../../core/listeners";
import { Vector2 } from "../../core/math";
import { Signal } from "../../core/signal";
import type { Gizmo } from "../../gizmos/gizmo";
import type { InteractionCondition } from "../../interactions/model/interactionCondition";
import { meetsBreakpoint } from "../../interactions/runtime/meetsBreakpoint";
import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { HDRImage } from "../../materials/environment/hdrImage";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { OutlineSettings } from "../../render/frame/outlineSettings";
import { RenderViewport } from "../../render/frame/renderViewport";
import { RenderLog } from "../../render/gl/renderLog";
import { RecoveringRenderer } from "../../render/recoveringRenderer";
import type { RendererBase } from "../../render/rendererBase";
import type { GlRenderScene, RenderUV1Library } from "../../render/scene/glRenderScene";
import { RenderScene } from "../../render/scene/renderScene";
import type { ImageRenderer, ImageRequest, RenderedImage } from "../../render/thumbnails/imageRenderer";
import { Viewport } from "../../render/viewport";
import { Camera } from "../../scene/cameras/camera";
import { AdaptiveResolution } from "./adaptiveResolution";
import { type AnyContext, createContext, createRenderer, isWebGL2, loseContext } from "./createContext";
import { DEFAULT_RENDER_REQUESTS, FrameLoop } from "./frameLoop";
import { PickingIndex } from "./pickingIndex";
import type { PreRenderEvent } from "./preRenderEvent";
import { renderStillImage } from "./renderStillImage";
import { SelectionOutlines } from "./selectionOutlines";
import { updateConstantScreenSizeItems, updateRenderViewport } from "./viewSetup";
import { watchPageVisibility } from "./watchPageVisibility";
import { watchPixelRatio } from "./watchPixelRatio";
import { XRSupport } from "./xrSupport";

export interface ViewerRendererOptions {
  readonly settings: RendererSettings;
  readonly uv1Library: RenderUV1Library;
  /** Holds the canvas and the element "canvas-wrapper", whose size the canvas takes. */
  readonly canvasContainer: HTMLElement;
  readonly antialias?: boolean;
  /** "auto" hibernates while the page is hidden; any other value leaves that to the caller. */
  readonly hibernationPolicy?: string;
  /** A context of the canvas that the host draws with too. */
  readonly sharedGlContext?: AnyContext;
}

/** A stalled frame must not make the scene jump. */
export const MAX_DELTA_TIME_MS = 100;

/**
 * All that lies between the viewer's canvas and the GPU renderer. It knows no scene: listeners of `sigPreRender` fill the
 * render scene of each view. Nothing is drawn unless somebody calls `requestRender`.
 */
export class ViewerRenderer implements ImageRenderer {
  readonly sigPreRender = new Signal<PreRenderEvent>();
  /** In CSS pixels. */
  readonly sigResize = new Signal<Vector2>();
  /** Listeners add the materials that later frames may show. */
  readonly sigPrecompileShaders = new Signal<MaterialPBR[]>();
  /** True when the context is lost, false when it is back. */
  readonly sigContextLost = new Signal<boolean>();

  readonly loop = new FrameLoop({
    beginFrame: () => this.picking.update(),
    drawRequestedFrame: (isContinuous) => this.drawRequestedFrame(isContinuous),
    drawStaticFrame: () => this.render(),
  });
  readonly sigFrame = this.loop.sigFrame;
  readonly picking = new PickingIndex(this);
  readonly resolution: AdaptiveResolution;
  readonly log = new RenderLog();
  readonly xrSupport = new XRSupport();

  readonly settings: RendererSettings;
  readonly canvas: HTMLCanvasElement;
  readonly gl: AnyContext;
  readonly viewport = new Viewport({ x: 800, y: 500 }, new Camera());
  readonly renderViewport = new RenderViewport();
  readonly renderScene = new RenderScene();
  /** Drawn over every view. */
  gizmo: Gizmo | null = null;
  showAspectRatioBars = true;
  /** The next frame emits `sigPrecompileShaders`. */
  precompileShadersRequired = true;

  private readonly renderers: RecoveringRenderer<RendererBase>;
  private readonly gizmoScene = new RenderScene();
  private readonly selectionOutlines = new SelectionOutlines();
  private readonly connections = new Listeners();
  private readonly canvasWrapper: HTMLElement;
  private canvasRect = new DOMRect();
  private pixelRatio = 1;
  private timeAtFrameStart = 0;
  private pHybernating = false;
  private pIsInXR = false;
  private currentCursor = "";
  private sharedSurfacePresenter: ((this: ViewerRenderer) => void) | null = null;
  private sharedSurfaceInputElement: HTMLElement | null = null;

  constructor(private readonly options: ViewerRendererOptions) {
    const {
      settings,
      canvasContainer,
      antialias = false,
      hibernationPolicy = "auto",
      sharedGlContext,
    } = options;
    const { connections } = this;
    const canvas = canvasContainer.querySelector("canvas");
    if (!canvas) throw new Error("The canvas container holds no canvas");
    this.canvas = canvas;
    this.canvasWrapper = canvasContainer.querySelector("#canvas-wrapper") ?? canvasContainer;
    this.settings = settings;
    this.resolution = new AdaptiveResolution(settings);

    this.gl = sharedGlContext?.canvas === canvas ? sharedGlContext : createContext(canvas, antialias);
    this.renderers = new RecoveringRenderer(canvas, () =>
      createRenderer(this.gl, () => this.requestRender()),
    );
    if (isWebGL2(this.gl)) this.xrSupport.init(navigator.xr);
    connections.on(canvas, "webglcontextlost", () => this.sigContextLost.emit(true));
    connections.on(canvas, "webglcontextrestored", () => {
      this.precompileShadersRequired = true;
      this.sigContextLost.emit(false);
    });

    const resizeObserver = new ResizeObserver(() => this.requestRender());
    resizeObserver.observe(this.canvasWrapper);
    connections.add(() => resizeObserver.disconnect());
    watchPixelRatio(connections, () => this.requestRender());
    this.autoResize();
    if (hibernationPolicy === "auto") {
      watchPageVisibility(connections, (isVisible) => {
        this.hybernating = !isVisible;
      });
    }
    console.log(this.getGraphicCardInfo());
  }

  /** Null while the context is lost, and after `dispose`. */
  get glRenderer(): RendererBase | null {
    return this.renderers.current;
  }

  get isContextLost(): boolean {
    // The loss is reported a moment after it happens.
    return this.glRenderer === null || this.gl.isContextLost();
  }

  get isStarting(): boolean {
    return this.loop.isStarting;
  }

  dispose(): void {
    if (this.connections.isEmpty()) return;
    this.loop.stop();
    this.connections.removeAll();
    this.renderers.dispose();
    if (this.gl !== this.options.sharedGlContext) loseContext(this.gl);
  }

  // The frame loop

  startRenderLoop(): void {
    this.loop.start();
  }

  /** A count of 0 only draws the static frames again. */
  requestRender(count = DEFAULT_RENDER_REQUESTS): void {
    this.loop.requestRender(count);
  }

  getNumRequestedRenders(): number {
    return this.loop.rendersRequested;
  }

  /** While it is set, no frame runs and the GPU holds as little as it can. */
  get hybernating(): boolean {
    return this.pHybernating;
  }

  set hybernating(isHibernating: boolean) {
    if (isHibernating === this.pHybernating) return;
    this.pHybernating = isHibernating;
    this.loop.suspend(isHibernating || this.isInXR);
    if (isHibernating) this.releaseGPUResources();
  }

  /** While it is set, an XR session drives the frames and gives the view its size. */
  get isInXR(): boolean {
    return this.pIsInXR;
  }

  set isInXR(isInXR: boolean) {
    this.pIsInXR = isInXR;
    this.loop.suspend(isInXR || this.hybernating);
    this.canvasRect = new DOMRect(); // the next frame resizes fully
    this.glRenderer?.resetSharedContextState();
    this.requestRender();
  }

  private drawRequestedFrame(isContinuous: boolean): void {
    if (this.resolution.checkPerformance()) this.requestRender();
    const now = performance.now();
    if (isContinuous) this.resolution.addFrameTime(now - this.timeAtFrameStart);
    this.timeAtFrameStart = now;
    this.render();
  }

  // Drawing

  /** Draws one view now. */
  render(): void {
    const { renderScene, viewport, renderViewport, settings, loop } = this;
    if (this.isInXR) return;
    this.autoResize();
    if (this.canvasRect.width === 0 || this.canvasRect.height === 0) return;
    this.emitPreRender();

    const staticScene = loop.rendersRequested <= 0;
    const accumulate = loop.rendersRequested < 0;
    viewport.resolutionScaling = staticScene ? 1 : this.resolution.canvasScale;
    if (!accumulate) this.picking.requestRender();
    const glRenderer = this.prepareView();
    if (!glRenderer) return;
    const outlines = this.finishCollection();
    const view = { scene: renderScene.glScene, viewport: renderViewport, settings };
    glRenderer.render({
      ...view,
      staticScene,
      accumulate,
      outlines,
      toScreen: true,
      premultipliedAlpha: true,
    });
    const overlay = this.collectGizmo();
    if (overlay) glRenderer.renderOverlay({ ...view, scene: overlay, staticScene });

    if (this.precompileShadersRequired) {
      this.precompileShadersRequired = false;
      const materials: MaterialPBR[] = [];
      this.sigPrecompileShaders.emit(materials);
      if (materials.length > 0) glRenderer.precompileShaders(materials, view);
    }
    this.sharedSurfacePresenter?.call(this);
  }

  /** Makes the collected scene ready to draw, and returns its outlines. */
  finishCollection(): readonly OutlineSettings[] {
    const { renderScene, viewport } = this;
    renderScene.glScene.process(this.getUv1Library());
    updateConstantScreenSizeItems(renderScene.glScene, viewport);
    return this.selectionOutlines.getSelectionItems(renderScene, viewport.camera);
  }

  renderToImage(request: ImageRequest, onBlob?: (blob: Blob) => void): RenderedImage {
    const { options, thumbnail = false, renderScene, settings = this.settings } = request;
    if (!renderScene) this.emitPreRender();
    const glRenderer = this.prepareView();
    if (!glRenderer) throw new Error("No image can be rendered: the graphics context is lost.");
    const { glScene: scene, renderMeshTasks: tasks } = renderScene ?? this.renderScene;
    scene.process(this.getUv1Library());
    const { showAspectRatioBars } = this;
    const image = renderStillImage(glRenderer, {
      scene,
      tasks,
      settings,
      options,
      thumbnail,
      showAspectRatioBars,
    });
    if (this.hybernating) this.releaseGPUResources();
    this.requestRender(renderScene ? 0 : undefined); // frames as for a moving scene would be coarser on a slow GPU
    onBlob?.(image.blob);
    return image;
  }

  /** Brings `renderViewport` up to date and returns the renderer, ready to draw; null while the context is lost. */
  prepareView(): RendererBase | null {
    if (this.isContextLost) return null;
    updateRenderViewport(this.renderViewport, this.viewport);
    this.renderViewport.showAspectRatioBars = this.showAspectRatioBars;
    return this.takeContext();
  }

  /** The renderer, with the context in the state that it expects: a host may have drawn with it since. */
  private takeContext(): RendererBase | null {
    if (this.sharedSurfacePresenter) this.glRenderer?.resetSharedContextState();
    return this.glRenderer;
  }

  async cacheCubemap(image: HDRImage, doNotDelete = false): Promise<void> {
    await this.glRenderer?.cacheCubemap(image, doNotDelete);
  }

  /** Null when there is nothing to draw. */
  private collectGizmo(): GlRenderScene | null {
    const { gizmoScene, viewport } = this;
    gizmoScene.init();
    this.gizmo?.collectRenderTasks(gizmoScene, viewport.camera);
    updateConstantScreenSizeItems(gizmoScene.glScene, viewport);
    return gizmoScene.renderMeshTasks.length > 0 ? gizmoScene.glScene : null;
  }

  private emitPreRender(): void {
    const { renderScene, loop, resolution } = this;
    const frameTime = loop.rendersRequested > 0 ? (resolution.frameTimes.at(-1) ?? 0) : 0;
    renderScene.init();
    this.sigPreRender.emit({ renderScene, deltaTime: Math.min(frameTime, MAX_DELTA_TIME_MS) });
  }

  private releaseGPUResources(): void {
    this.glRenderer?.releaseGPUResources();
    this.picking.requestRender();
  }

  // The canvas

  autoResize(): void {
    if (this.isInXR) return;
    const { x, y, width, height } = (
      this.sharedSurfaceInputElement ?? this.canvasWrapper
    ).getBoundingClientRect();
    this.resize(x, y, width, height);
    if (this.sharedSurfacePresenter) this.applyCanvasSize(); // the host may have changed it
  }

  /** In CSS pixels. */
  resize(x: number, y: number, width: number, height: number): void {
    const { canvasRect, pixelRatio } = this;
    const isResized =
      width !== canvasRect.width || height !== canvasRect.height || devicePixelRatio !== pixelRatio;
    this.canvasRect = new DOMRect(x, y, width, height);
    this.pixelRatio = devicePixelRatio;
    if (!isResized) return;
    this.viewport.setCanvasSize(new Vector2(width, height).multiplyScalar(devicePixelRatio).ceil());
    this.applyCanvasSize();
    this.sigResize.emit(new Vector2(width, height));
  }

  /** To the size of an XR view, in device pixels. The canvas itself isn't drawn to, and stays as it is. */
  resizeXR(width: number, height: number): void {
    if (width === this.canvasRect.width && height === this.canvasRect.height) return;
    this.canvasRect = new DOMRect(0, 0, width, height);
    this.viewport.resolutionScaling = 1;
    this.viewport.setCanvasSize(new Vector2(width, height));
    this.sigResize.emit(new Vector2(width, height));
  }

  /** Setting a size clears the canvas, even the one that it has. */
  private applyCanvasSize(): void {
    const { x: width, y: height } = this.viewport.canvasSize;
    if (this.canvas.width !== width || this.canvas.height !== height)
      Object.assign(this.canvas, { width, height });
  }

  meetsBreakpointCondition(condition: InteractionCondition): boolean {
    return meetsBreakpoint(condition, this.canvasRect);
  }

  /** Replaces the cursor's class on the element that takes the input. */
  setCursor(className = ""): void {
    const { classList } = this.sharedSurfaceInputElement ?? this.canvas;
    if (this.currentCursor) classList.remove(this.currentCursor);
    if (className) classList.add(className);
    this.currentCursor = className;
  }

  getCanvas(): HTMLCanvasElement {
    return this.canvas;
  }

  getCanvasContainer(): HTMLElement {
    return this.options.canvasContainer;
  }

  getWebGL(): AnyContext {
    return this.gl;
  }

  getUv1Library(): RenderUV1Library {
    return this.options.uv1Library;
  }

  /** Undefined while the context is lost. */
  getTextureCache(): RendererBase["resources"]["textureCache"] | undefined {
    return this.takeContext()?.resources.textureCache;
  }

  getGeometryCache(): RendererBase["resources"]["geometryCache"] | undefined {
    return this.takeContext()?.resources.geometryCache;
  }

  getCanvasRect(): DOMRect {
    return DOMRect.fromRect(this.canvasRect);
  }

  getCanvasAspect(): number {
    return this.viewport.canvasSize.x / this.viewport.canvasSize.y;
  }

  getCameraAspectFromMainViewport(): number {
    return this.viewport.camera.settingsAspectRatio.cameraAspect;
  }

  getGraphicCardInfo(): string {
    const info = this.gl.getExtension("WEBGL_debug_renderer_info");
    return info ? this.gl.getParameter(info.UNMASKED_RENDERER_WEBGL) : "";
  }

  // Drawing into a surface that a host shares

  /** It is called after every frame. */
  setSharedSurfacePresenter(presenter: ((this: ViewerRenderer) => void) | null): void {
    this.sharedSurfacePresenter = presenter;
  }

  getSharedSurfaceInputElement(): HTMLElement | null {
    return this.sharedSurfaceInputElement;
  }

  /** The element gives the canvas its size and shows the cursor. */
  setSharedSurfaceInputElement(element: HTMLElement | null): void {
    const cursor = this.currentCursor;
    this.setCursor();
    this.sharedSurfaceInputElement = element;
    this.setCursor(cursor);
  }
}
