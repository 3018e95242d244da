/*
 * Draws a headset session frame by frame: the scene is collected once, then rendered for each view
 * into the framebuffer of the layer. XRItems adds hands, controllers and placement aids to that
 * collection, and puts its hit markers into a second scene that is drawn afterwards. One viewport
 * object and the scratch matrices are rewritten per view, so a view has to be rendered before the
 * next one is set. The renderer's change signal only marks the settings as stale, and the next
 * frame that is drawn copies them.
 */
import type { Listeners } from "../../core/listeners";
import { Matrix3, Matrix4, Vector3 } from "../../core/math";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { RenderViewport } from "../../render/frame/renderViewport";
import { RenderScene } from "../../render/scene/renderScene";
import { MAX_DELTA_TIME_MS, type ViewerRenderer } from "../rendering/viewerRenderer";
import type { WebXRManager, XRRenderFrame } from "./webXRManager";
import { XRItems } from "./xrItems";

const eye = new Matrix4();
const toScene = new Matrix4();
const scale = new Vector3();

/**
 * Draws the frames of one session. The eyes are transformed to scene space, not the scene to room space: lights,
 * environments and all lengths of materials then hold as they are, and one collection serves every view.
 */
export class XRFrameRenderer {
  private readonly items: XRItems;
  private readonly viewport = new RenderViewport();
  private readonly overlayScene = new RenderScene();
  private readonly cubemapRotation = new Matrix3();
  private readonly settings = new RendererSettings();
  /**
   * True at first, so the first drawn frame fills the settings without waiting for a change.
   */
  private hasStaleSettings = true;
  /**
   * Null until the first frame, which therefore counts as 0 ms long.
   */
  private previousTime: number | null = null;

  constructor(
    private readonly renderer: ViewerRenderer,
    private readonly xr: WebXRManager,
    connections: Listeners,
  ) {
    this.items = new XRItems(xr);
    connections.connect(renderer.settings.sigChange, () => {
      this.hasStaleSettings = true;
    });
  }

  render({ time, layer, views }: XRRenderFrame): void {
    const { renderer, xr, viewport, overlayScene, settings, cubemapRotation } = this;
    const { renderScene } = renderer;
    // The clamp keeps a timestamp that runs backwards from giving a negative duration.
    const elapsed = Math.max(time - (this.previousTime ?? time), 0);
    this.previousTime = time;
    renderer.resizeXR(xr.view.viewport.z, xr.view.viewport.w);
    renderer.sigFrame.emit(elapsed); // a headset gives the page no display frames
    renderScene.init({ renderModeActive: true, disableShadows: true });
    // Listeners here wait until the scene has its place, and get a capped time step after a long
    // pause. The signal above gets the full time in either case.
    if (xr.isScenePlaced())
      renderer.sigPreRender.emit({
        renderScene,
        deltaTime: Math.min(elapsed, MAX_DELTA_TIME_MS),
        xrView: xr.view,
      });
    this.items.collectRenderTasks(renderScene);
    overlayScene.init({ renderModeActive: true });
    // Has to follow collectRenderTasks of the items, which computes the room-to-scene matrix that
    // the markers use.
    this.items.collectOverlayRenderTasks(overlayScene);

    const glRenderer = renderer.prepareView();
    if (!glRenderer) return;
    const outlines = renderer.finishCollection();
    this.updateSettings();
    const { framebuffer } = layer;
    const cubemap = xr.lightEstimation?.environmentTexture ?? null;
    // The rotation from scene to room, without scale and position. The matrix `eye` is mere
    // scratch space here, and setView overwrites it.
    cubemapRotation.setFromMatrix4(eye.extractRotation(xr.view.sceneTransformMatrix));
    if (cubemap) glRenderer.resetSharedContextState(); // the estimation may have bound it
    glRenderer.webGL.state.bindFramebuffer(framebuffer);
    // Once, before the loop: the views share this framebuffer, and a clear inside the loop would
    // erase the views already drawn.
    glRenderer.webGL.state.clearColorAndDepth(0, 0, 0, 0);

    for (const view of views) {
      const rect = layer.getViewport(view);
      // A view without a visible area is skipped, but the others are still drawn.
      if (!rect || rect.width === 0 || rect.height === 0) continue;
      this.setView(view, rect);
      const { viewMatrix, projMatrix: projectionMatrix } = viewport;
      const xrView = { framebuffer, viewport: rect, viewMatrix, projectionMatrix, cubemap, cubemapRotation };
      const request = { scene: renderScene.glScene, viewport, settings, xrView };
      glRenderer.render({ ...request, outlines, toScreen: true, premultipliedAlpha: true });
      if (overlayScene.renderMeshTasks.length > 0)
        glRenderer.renderOverlay({ ...request, scene: overlayScene.glScene });
    }
  }

  private setView({ transform, projectionMatrix }: XRView, { width, height }: XRViewport): void {
    const { viewport } = this;
    const { sceneTransformMatrix } = this.xr.view;
    // The scene transform leads from scene units to metres, so its scale is the length of one
    // unit.
    const metresPerUnit = sceneTransformMatrix.getMaxScaleOnAxis();
    // The inverse transform brings the eye into the scene but also scales its axes by 1 /
    // metresPerUnit. The scaling below cancels that, which leaves a view matrix of rotation and
    // translation only.
    eye.fromArray(transform.matrix).premultiply(toScene.copy(sceneTransformMatrix).invert());
    viewport.viewMatrix.copy(eye.scale(scale.setScalar(metresPerUnit))).invert();
    // Of a perspective projection, only this entry is a length.
    const { elements } = viewport.projMatrix.fromArray(projectionMatrix);
    elements[14] /= metresPerUnit;
    // Near and far are solved from the two depth entries. With near 1 m and far 3 m, entries 10
    // and 14 are -2 and -3. At 0.5 m per unit, entry 14 becomes -6, which gives -6 / -3 = 2 and -6
    // / -1 = 6 units.
    viewport.clipNear = elements[14] / (elements[10] - 1);
    viewport.clipFar = elements[14] / (elements[10] + 1);
    for (const size of [viewport.canvasSize, viewport.resolution, viewport.internalResolution])
      size.set(width, height);
  }

  /** The scene's settings, without the effects that are too slow or that need the previous frame. */
  private updateSettings(): void {
    if (!this.hasStaleSettings) return;
    const { settings } = this;
    const { pcssSettings, ssaoSettings, ssrSettings } = settings.twoRendererSettings;
    this.hasStaleSettings = false;
    settings.copy(this.renderer.settings);
    pcssSettings.enabled = ssaoSettings.enabled = ssrSettings.enabled = false;
    if (this.xr.isAR) settings.background.type = BackgroundType.NONE;
  }
}
