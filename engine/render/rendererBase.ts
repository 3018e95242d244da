import type { HDRImage } from "../materials/environment/hdrImage";
import type { MaterialPBR } from "../materials/materialPbr";
import { type CommonPasses, createCommonShaders } from "./commonPasses";
import { precompileColorShaders } from "./frame/colorShaders";
import { FrustumBounds } from "./frame/frustumBounds";
import { RenderInfo, type RenderInfoView, type SceneView } from "./frame/renderInfo";
import type { RenderRequest } from "./frame/renderRequest";
import { ScenePreparer } from "./frame/scenePreparer";
import { bindCanvas, readTargetPixels } from "./gl/framebuffers";
import type { PixelRect } from "./gl/glState";
import type { RenderTarget2D } from "./gl/renderTargets";
import { WebGLContext } from "./gl/webglContext";
import { forgetMeshUniforms } from "./passes/meshUniforms";
import type { PickingTargets } from "./picking/pickingTargets";
import { RenderResources } from "./resources/renderResources";

/** Up to this size, thumbnails and the visible view both keep their targets. */
const SMALL_THUMBNAIL_SIZE = 128;

/** The render targets of one view. */
export interface TargetSet {
  readonly width: number;
  readonly height: number;
  /** Holds the image after a frame with `toReadback`. */
  readonly readbackRT: RenderTarget2D;
  resize(width: number, height: number): void;
  /** Frees what no later frame reads. */
  releaseTempTextures(): void;
  dispose(): void;
}

/** What the WebGL 2 renderer and the WebGL 1 fallback share: all but the frame itself. */
export abstract class RendererBase<Targets extends TargetSet = TargetSet> {
  readonly webGL: WebGLContext;
  readonly resources: RenderResources;
  readonly preparer: ScenePreparer;
  readonly passes: CommonPasses;
  readonly fbTexturesMain: Targets;
  readonly fbTexturesThumbnail: Targets;

  /** `requestRender` is called when something that was missing from the last frame has arrived. */
  constructor(
    gl: WebGLRenderingContext | WebGL2RenderingContext,
    readonly requestRender: () => void,
    targetSet: new (webGL: WebGLContext) => Targets,
  ) {
    this.webGL = new WebGLContext(gl);
    this.resources = new RenderResources(this.webGL, requestRender);
    this.preparer = new ScenePreparer(this.resources.geometryCache, this.resources.textureCache);
    this.passes = createCommonShaders(this.webGL, this.resources);
    this.fbTexturesMain = new targetSet(this.webGL);
    this.fbTexturesThumbnail = new targetSet(this.webGL);
  }

  /** Draws a scene that has been collected and processed. */
  abstract render(request: RenderRequest): void;
  abstract getTransparentLayerCount(): number;
  /** The side of the shadow maps; 0 where there are none. */
  abstract getShadowResolution(): number;

  // Getting ready

  get ltcLoadPromise(): Promise<void> {
    return this.resources.ltcLoadPromise;
  }

  cacheCubemap(image: HDRImage, doNotDelete = false): Promise<void> {
    return this.resources.cubemapCache.cacheCubemap(image, doNotDelete);
  }

  /** Has the driver finish what the first environment needs, while the page waits for it. */
  warmUp(): void {
    this.resources.cubemapCache.warmUp();
  }

  /** Starts compiling the programs of materials that later frames may show under the lights of this view. */
  precompileShaders(materials: Iterable<MaterialPBR>, view: RenderInfoView): void {
    const info = new RenderInfo(this.resources, view, { bounds: this.prepareScene(view) });
    precompileColorShaders(this.passes.colorPassPBR, info, this.getShadowResolution(), materials);
  }

  // Around the frame

  /** Draws a scene of gizmos over the finished image, in display colours. */
  renderOverlay(view: RenderInfoView): void {
    const { viewport, xrView } = view;
    this.preparer.updateRenderData(view, null);
    const info = new RenderInfo(this.resources, view);
    const { overlays } = this.passes;
    if (xrView) {
      bindCanvas(this.webGL, viewport.canvasSize, xrView);
      overlays.renderOverlay(info, viewport);
    } else {
      overlays.smoothOverlay.render(viewport.canvasSize, () => overlays.renderOverlay(info, viewport));
    }
  }

  /** Fills the picking targets from a picking scene. */
  renderSelectorTexture(...request: Parameters<PickingTargets["render"]>): void {
    this.passes.picking.render(...request);
  }

  /** What the picking targets hold in a square around a canvas pixel. */
  getSelectorIndex(x: number, y: number, size: number) {
    return this.passes.picking.read(x, y, size);
  }

  // Results

  /** RGBA bytes of the last frame with `toReadback`, bottom row first. `out` is used if it has the right length. */
  readImageData(thumbnail: boolean, rect: PixelRect, out: Uint8Array | null = null): Uint8Array {
    return readTargetPixels(
      (thumbnail ? this.fbTexturesThumbnail : this.fbTexturesMain).readbackRT,
      rect,
      out,
    );
  }

  /** Shows the visible view's last frame with `toReadback`. */
  renderResultToScreen(width: number, height: number): void {
    bindCanvas(this.webGL, { x: width, y: height });
    this.passes.passthrough.render({ color: this.fbTexturesMain.readbackRT, bilinear: true });
  }

  getResolutionRT(): [width: number, height: number] {
    return [this.fbTexturesMain.width, this.fbTexturesMain.height];
  }

  getRenderTargetMemory(): number {
    return this.webGL.renderTargetMemory;
  }

  getTextureMemory(): number {
    return this.resources.textureCache.getUsedMemory() + this.resources.cubemapCache.getUsedMemory();
  }

  // Lifetime

  /** To be called before a frame whenever other code has used the context. */
  resetSharedContextState(): void {
    this.webGL.state.reset();
  }

  /** Frees what comes back on demand. The temporal history stays. */
  releaseGPUResources(): void {
    this.resources.textureCache.releaseResources();
    this.passes.overlays.releaseGPUResources();
    this.passes.picking.releaseGPUResources();
    this.fbTexturesMain.releaseTempTextures();
    this.fbTexturesThumbnail.releaseTempTextures();
  }

  dispose(): void {
    this.fbTexturesMain.dispose();
    this.fbTexturesThumbnail.dispose();
    for (const pass of Object.values(this.passes)) pass.dispose();
    this.resources.dispose();
    this.webGL.dispose();
    forgetMeshUniforms();
  }

  // The first steps of every frame

  /** Chooses and sizes the targets, and ages the caches. */
  protected beginFrame({ thumbnail, viewport }: RenderRequest): Targets {
    const { fbTexturesMain: main, fbTexturesThumbnail: thumbnails } = this;
    const [targets, others] = thumbnail ? [thumbnails, main] : [main, thumbnails];
    targets.resize(Math.max(viewport.internalResolution.x, 1), Math.max(viewport.internalResolution.y, 1));
    if (Math.max(thumbnails.width, thumbnails.height) > SMALL_THUMBNAIL_SIZE) others.releaseTempTextures();
    this.resources.updateCaches(thumbnail);
    return targets;
  }

  /** Sorts the items, attaches their GPU data and returns their bounds. */
  protected prepareScene(view: SceneView): FrustumBounds {
    const { viewMatrix, projMatrix } = view.viewport;
    const { maxShadowDistance } = view.settings.twoRendererSettings.renderSettings;
    const bounds = new FrustumBounds(viewMatrix.clone().invert(), projMatrix, maxShadowDistance);
    this.preparer.updateRenderData(view, bounds);
    return bounds;
  }
}
