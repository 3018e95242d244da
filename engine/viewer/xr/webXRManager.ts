import { Matrix4, Vector3, Vector4 } from "../../core/math";
import { isAppleVisionPro } from "../../core/page/device";
import { Signal } from "../../core/signal";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { WebXRSettings } from "../../library/settings/viewerSettings";
import { logRender } from "../../render/gl/renderLog";
import { XRHand } from "./xrHand";
import { XRHandEvents } from "./xrHandEvents";
import { updateInputSources } from "./xrInputSources";
import { XRLightEstimation } from "./xrLightEstimation";
import { XRModels } from "./xrModels";
import { XRPlacement } from "./xrPlacement";

/** One frame of a session, ready to be drawn. */
export interface XRRenderFrame {
  readonly time: number;
  readonly layer: XRWebGLLayer;
  readonly views: readonly XRView[];
}

export interface XRSessionRequest {
  readonly isAR: boolean;
  readonly gl: WebGL2RenderingContext;
  readonly domOverlayRoot: HTMLElement | null;
  renderFrame(frame: XRRenderFrame): void;
}

const AR_FEATURES = ["hit-test", "dom-overlay", "light-estimation", "hand-tracking"];
const VR_FEATURES = ["local-floor", "hand-tracking"];

/** Runs one immersive session at a time: it places the scene in the room, reads the hands and drives the frames. */
export class WebXRManager {
  readonly sigSessionChanged = new Signal<boolean>();
  /** In every frame of a session with hit tests: true while the viewer's ray hits nothing. */
  readonly sigNoPlacementHit = new Signal<boolean>();
  /** True when a tap has placed the scene, false at the session's end. */
  readonly sigObjectPlaced = new Signal<boolean>();
  /** Whether popups and hotspots should show. */
  readonly sigRequestUIVisibility = new Signal<boolean>();

  /** The first view of the latest frame, in XR space. */
  readonly view = {
    viewMatrix: new Matrix4(),
    projectionMatrix: new Matrix4(),
    /** From scene space to XR space. */
    sceneTransformMatrix: new Matrix4(),
    /** The pose of the head. */
    transform: new Matrix4(),
    viewport: new Vector4(),
    headPosition: new Vector3(),
  };
  readonly xrHandLeft = new XRHand();
  readonly xrHandRight = new XRHand();
  readonly hands = [this.xrHandLeft, this.xrHandRight] as const;
  readonly xrHandEvents: XRHandEvents;
  readonly models = new XRModels();
  /** A headset that calls itself a Mac points by gaze, and reports a pointer only during a pinch. */
  readonly isVisionPro = isAppleVisionPro();
  placement = new XRPlacement();
  lightEstimation: XRLightEstimation | null = null;
  isAR = false;
  /** A phone or tablet. */
  isSingleScreen = false;

  private session: XRSession | null = null;
  /** Only a running session gets frames. */
  private phase: "idle" | "starting" | "running" | "ending" = "idle";
  private xrHitTestSource: XRHitTestSource | undefined;
  private xrHitTestSourceTransient: XRTransientInputHitTestSource | undefined;

  constructor(
    private readonly system: XRSystem,
    readonly library: SceneLibrary,
  ) {
    this.xrHandEvents = new XRHandEvents(this);
    if (this.isVisionPro) logRender("identified as vision pro");
  }

  get settings(): WebXRSettings {
    return this.library.zintaraSettings.webxrSettings;
  }

  hasActiveSession(): boolean {
    return this.session !== null;
  }

  isScenePlaced(): boolean {
    return this.placement.isPlaced;
  }

  /** The next frames with a suitable hit place or move the scene. */
  requestObjectPlacement(): void {
    this.placement.isRequested = true;
  }

  /** Rejects when the session is refused or can't be set up; nothing has changed then. */
  async sessionStart(request: XRSessionRequest): Promise<void> {
    const { isAR, gl, domOverlayRoot: root } = request;
    if (!root) return console.warn("No `domOverlay root` was specified");
    if (this.phase !== "idle") return;
    this.phase = "starting";
    let session: XRSession | undefined;
    try {
      await gl.makeXRCompatible?.();
      session = await (isAR
        ? this.system.requestSession("immersive-ar", { optionalFeatures: AR_FEATURES, domOverlay: { root } })
        : this.system.requestSession("immersive-vr", { optionalFeatures: VR_FEATURES }));
      await this.runSession(session, request);
    } catch (error) {
      this.reset();
      session?.end().catch(() => {}); // it may have ended by itself
      throw error;
    }
  }

  /** The reset follows with the session's end event. */
  sessionEnd(): void {
    if (this.phase === "idle" || this.phase === "ending") return;
    this.phase = "ending";
    this.session?.end().catch(() => {}); // the system may be ending it already
  }

  private async runSession(session: XRSession, request: XRSessionRequest): Promise<void> {
    const { isAR, gl } = request;
    let hasEnded = false;
    session.addEventListener("end", () => {
      hasEnded = true;
      if (this.session === session) this.onSessionEnd();
    });
    const framebufferScaleFactor = XRWebGLLayer.getNativeFramebufferScaleFactor(session);
    console.log(`XRWebGLLayer.getNativeFramebufferScaleFactor: ${framebufferScaleFactor}`);
    const layer = new XRWebGLLayer(session, gl, { framebufferScaleFactor });
    session.updateRenderState({ baseLayer: layer });
    const space = await session.requestReferenceSpace("local");
    const viewerSpace = await session.requestReferenceSpace("viewer");
    if (isAR) {
      await this.requestHitTests(session, viewerSpace);
      this.lightEstimation = await XRLightEstimation.request(session, gl);
    }
    if (hasEnded || this.phase !== "starting")
      throw new DOMException("The XR session ended before it began.", "AbortError");

    this.session = session;
    this.phase = "running";
    this.isAR = isAR;
    this.placement.isPlaced = !isAR;
    this.placement.getSceneTransform(this.settings, this.view.sceneTransformMatrix);
    const onFrame: XRFrameRequestCallback = (time, frame) => {
      if (this.phase !== "running") return;
      session.requestAnimationFrame(onFrame);
      const views = this.readFrame(frame, space, layer);
      if (views && this.phase === "running") request.renderFrame({ time, layer, views });
    };
    session.requestAnimationFrame(onFrame);
    this.sigSessionChanged.emit(true);
    this.sigRequestUIVisibility.emit(false);
  }

  private async requestHitTests(session: XRSession, space: XRSpace): Promise<void> {
    try {
      this.xrHitTestSource = await session.requestHitTestSource?.({ space });
      this.xrHitTestSourceTransient = await session.requestHitTestSourceForTransientInput?.({
        profile: "generic-touchscreen",
      });
    } catch {
      // Reported below. A source that was granted stays in use.
    }
    if (!this.xrHitTestSourceTransient) console.log("hit-test not available");
  }

  /** Returns the views to draw; none while the device doesn't know where it is. */
  private readFrame(frame: XRFrame, space: XRReferenceSpace, layer: XRWebGLLayer): readonly XRView[] | null {
    const { view } = this;
    this.updatePlacement(frame, space);
    updateInputSources(this, frame, space);
    this.xrHandEvents.step();
    if (this.phase !== "running") return null; // a gesture or an interaction has ended it
    this.placement.getSceneTransform(this.settings, view.sceneTransformMatrix);
    this.lightEstimation?.update(frame, view.sceneTransformMatrix);

    const pose = frame.getViewerPose(space);
    const viewport = pose && layer.getViewport(pose.views[0]);
    if (!pose || !viewport) return null;
    this.isSingleScreen = pose.views.length === 1;
    view.headPosition.copy(pose.transform.position);
    view.transform.fromArray(pose.transform.matrix);
    view.viewMatrix.fromArray(pose.views[0].transform.matrix).invert();
    view.projectionMatrix.fromArray(pose.views[0].projectionMatrix);
    view.viewport.set(viewport.x, viewport.y, viewport.width, viewport.height);
    return pose.views;
  }

  private updatePlacement(frame: XRFrame, space: XRSpace): void {
    const { placement, xrHitTestSource, xrHitTestSourceTransient } = this;
    if (!xrHitTestSource) return;
    const hit = frame.getHitTestResults(xrHitTestSource)[0]?.getPose(space);
    if (hit) placement.aim.fromArray(hit.transform.matrix);
    if (hit && placement.isRequested && !placement.isPlaced) {
      placement.pose.copyPosition(placement.aim);
      placement.isPlaced = true;
      placement.isRequested = false;
      this.sigObjectPlaced.emit(true);
      this.sigRequestUIVisibility.emit(true);
    }
    placement.hasHit = Boolean(hit);
    this.sigNoPlacementHit.emit(!hit);

    if (!placement.isRequested || !placement.isPlaced || !xrHitTestSourceTransient) return;
    const touch = frame
      .getHitTestResultsForTransientInput(xrHitTestSourceTransient)[0]
      ?.results[0]?.getPose(space);
    if (!touch) return;
    const { x, y, z } = touch.transform.position;
    placement.placeAt(placement.aim.setPosition(x, y, z));
    placement.isRequested = false;
  }

  private onSessionEnd(): void {
    // First, so that listeners find the viewer out of XR and may start another session.
    this.reset();
    this.sigNoPlacementHit.emit(false);
    this.sigObjectPlaced.emit(false);
    this.sigSessionChanged.emit(false);
    this.sigRequestUIVisibility.emit(true);
    this.xrHandEvents.clear();
  }

  private reset(): void {
    this.phase = "idle";
    this.session = this.lightEstimation = null;
    this.xrHitTestSource = this.xrHitTestSourceTransient = undefined;
    this.isSingleScreen = false;
    this.placement = new XRPlacement();
    for (const hand of this.hands) hand.clear();
  }
}
