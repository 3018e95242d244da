/*
 * Runs a frame as a list of passes over one set of render targets. A render first prepares
 * everything the passes share, such as layer counts, scene data, flags and shadow maps, and
 * bundles it into a Frame that each pass receives in turn. Targets and shadow maps outlive the
 * frame, so counters and history carry over to the next one.
 */
import { compileColorShaders } from "./frame/colorShaders";
import { RenderInfo } from "./frame/renderInfo";
import type { RenderRequest } from "./frame/renderRequest";
import { updateDirectionalLightFrustum } from "./frame/shadowVolume";
import { logRender } from "./gl/renderLog";
import { createPipelinePasses, type Frame, type FramePass, getFrameFlags } from "./pipeline/frame";
import { FrameBufferSet } from "./pipeline/frameBufferSet";
import { FRAME_PASSES } from "./pipeline/framePasses";
import { testMSAA, testQueries } from "./pipeline/probes/capabilityTests";
import { ShadowMaps } from "./pipeline/shadowMaps";
import { RendererBase } from "./rendererBase";

/** The full renderer. It needs a WebGL 2 context that can draw into half floats. */
export class WebGL2Renderer extends RendererBase<FrameBufferSet> {
  /** What a frame runs, in order. */
  framePasses: readonly FramePass[] = FRAME_PASSES;
  queryAvailable: boolean;
  /** Unknown until a frame asks for multisampling: the test waits for the GPU, which would delay every start. */
  msaaAvailable: boolean | undefined;
  readonly shadowMaps: ShadowMaps;
  /**
   * Declares a narrower type without creating a field; a real field could overwrite the passes
   * that the base constructor has set.
   */
  declare readonly passes: Frame["passes"];

  constructor(gl: WebGL2RenderingContext, requestRender: () => void) {
    super(gl, requestRender, FrameBufferSet);
    // Adds to the object made by the base class, so the new passes can be built from those already
    // in it.
    Object.assign(this.passes, createPipelinePasses(this.webGL, this.passes, requestRender));
    this.shadowMaps = new ShadowMaps(this.webGL);
    this.queryAvailable = testQueries(this.webGL);
    logRender(this.queryAvailable ? "Query available" : "Query not available");
  }

  render(request: RenderRequest): void {
    const frame = this.prepareFrame(request);
    for (const pass of this.framePasses) {
      // Only an explicit false skips a pass; without a condition the result is undefined and the
      // pass runs.
      if (pass.when?.(frame) === false) continue;
      pass.draw(frame);
      this.webGL.gl.flush();
    }
  }

  getTransparentLayerCount(): number {
    return this.fbTexturesMain.transparentLayers.count;
  }

  getShadowResolution(): number {
    return this.shadowMaps.target.width;
  }

  override releaseGPUResources(): void {
    super.releaseGPUResources();
    this.shadowMaps.dispose();
  }

  override dispose(): void {
    this.shadowMaps.dispose();
    super.dispose();
  }

  /**
   * Tests once and remembers the answer, whether true or false.
   */
  private checkMSAA(): boolean {
    if (this.msaaAvailable === undefined) {
      this.msaaAvailable = testMSAA(this.webGL, this.passes.passthrough);
      logRender(this.msaaAvailable ? "MSAA available" : "MSAA not available");
    }
    return this.msaaAvailable;
  }

  /** All that comes before drawing. */
  private prepareFrame(request: RenderRequest): Frame {
    const { webGL, passes, resources } = this;
    const { scene, settings } = request;
    const { msaaSettings } = settings.twoRendererSettings;
    // The order matters: isUsed comes first, so the slow test is not run for frames without
    // multisampling.
    const msaaAvailable = msaaSettings.isUsed() && this.checkMSAA();
    const targets = this.beginFrame(request);
    if (!request.thumbnail) passes.splats.updateCaches();
    targets.currentFrame++;
    // A frame that does not accumulate ends the running average, and the next accumulating one
    // starts again from 0.
    if (!request.accumulate) targets.staticAccumCount = 0;

    // The masks of transparent caps would count as samples of a layer.
    const hasTransparentCaps =
      scene.transparentClippingPlanesPBR.length + scene.transparentClippingPlanesPBRSSS.length > 0;
    const useQueries = this.queryAvailable && !hasTransparentCaps;
    targets.updateTransparentLayerCount(useQueries);

    const bounds = this.prepareScene(request);
    passes.visibilityTest.evaluateTests();
    const jitterIndex = request.accumulate ? targets.staticAccumCount : -1;
    // An index of -1 stands for no accumulation; otherwise it is the number of frames gathered so
    // far.
    const info = new RenderInfo(resources, request, { bounds, history: targets, jitterIndex });
    const flags = getFrameFlags(request, info, { useQueries, msaaAvailable });
    // A complete image cannot wait for the layer count to adapt over later frames, so it asks for
    // the most layers at once.
    if (request.complete && flags.transparency)
      targets.transparentLayers.adjustTransparentLayerCount(Number.POSITIVE_INFINITY);

    // The size of the shadow maps is compiled into the colour shaders.
    this.shadowMaps.updateShadowData(info, targets.softShadowsRT);
    compileColorShaders(passes.colorPassPBR, info, this.getShadowResolution());
    updateDirectionalLightFrustum(scene.shadowsDirectionalLights, bounds);
    targets.setSampleCount(flags.multisampling ? msaaSettings.samples : 0);

    const shadowMapsRT = this.shadowMaps.target;
    return { webGL, passes, request, scene, info, flags, targets, shadowMapsRT };
  }
}
