/*
 * Runs three full-screen steps on the traced colour. The first reduces it to a mean and a
 * deviation for each block, the second blurs it into `spatial`, and the third combines that blur
 * with the reprojected history and writes over the trace. The order matters, because the first two
 * steps read the trace from `color` before the third replaces it. Without a positive blur radius
 * no step runs.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import { NO_TESTS } from "../../gl/drawState";
import { bindRenderTarget, bindRenderTargetPair } from "../../gl/framebuffers";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES, projectionDefines } from "../defines";
import { fillTarget } from "../fillTarget";
import { REPROJECTION_UNIFORMS, setReprojection } from "../reprojection";
import SSR_SPATIAL_DENOISER_FRAGMENT_SHADER from "./ssrSpatial.frag.glsl?raw";
import SSR_TEMPORAL_DENOISER_FRAGMENT_SHADER from "./ssrTemporal.frag.glsl?raw";
import SSR_LOW_RES_VARIANCE_FRAGMENT_SHADER from "./ssrVariance.frag.glsl?raw";

export interface SSRDenoiserTargets {
  /** The trace, which the result replaces. */
  readonly color: RenderTarget2D;
  readonly normalRoughness: RenderTarget2D;
  readonly depth: RenderTarget2D;
  /** The previous frame's result and depth. */
  readonly history: RenderTarget2D;
  readonly oldDepth: RenderTarget2D;
  /** Scratch: one texel for each 8 x 8 block. */
  readonly mean: RenderTarget2D;
  readonly deviation: RenderTarget2D;
  /** Scratch, of full size. */
  readonly spatial: RenderTarget2D;
}

/** Smooths traced reflections across the surface, then over time. */
export class SSRDenoiser {
  private readonly variance;
  private readonly spatial;
  private readonly temporal;

  constructor(private readonly webGL: WebGLContext) {
    this.variance = new ShaderVariants(webGL, {
      fragment: SSR_LOW_RES_VARIANCE_FRAGMENT_SHADER,
      uniforms: ["sColor"],
    });
    this.spatial = new ShaderVariants(webGL, {
      fragment: SSR_SPATIAL_DENOISER_FRAGMENT_SHADER,
      uniforms: ["sColor", "sDepth", "sNormal", "uProjectionMatrix", "uInvResolutionMulRadius"],
    });
    this.temporal = new ShaderVariants(webGL, {
      fragment: SSR_TEMPORAL_DENOISER_FRAGMENT_SHADER,
      uniforms: [
        ...REPROJECTION_UNIFORMS,
        "sDepth",
        "sColor",
        "sOldColor",
        "sMean",
        "sStdDeviation",
        "uProjectionMatrix",
        "uResolutionFix",
      ],
    });
  }

  render(info: RenderInfo, targets: SSRDenoiserTargets): void {
    const { blurRadius } = info.settings.twoRendererSettings.ssrSettings;
    // Written as a negation so that NaN returns here too. `color` then keeps the raw trace, and
    // the scratch targets keep whatever they held.
    if (!(blurRadius > 0)) return;
    this.calcLowResVariance(targets);
    this.spatialDenoiser(info, targets, blurRadius);
    this.temporalDenoiser(info, targets);
  }

  dispose(): void {
    this.variance.dispose();
    this.spatial.dispose();
    this.temporal.dispose();
  }

  private calcLowResVariance({ color, mean, deviation }: SSRDenoiserTargets): void {
    const { webGL } = this;
    bindRenderTargetPair(mean, deviation);
    webGL.state.apply(NO_TESTS);
    // The full-screen draw below replaces the old contents, so they needn't be kept. This comes
    // after the pair is bound because it concerns the bound target.
    webGL.invalidate("color");
    this.variance.use(NO_DEFINES).sColor.bind(color, webGL.samplers.samplerNearestClampNoMips);
    webGL.drawFullscreen();
  }

  private spatialDenoiser(info: RenderInfo, targets: SSRDenoiserTargets, radius: number): void {
    const nearest = this.webGL.samplers.samplerNearestClampNoMips;
    const u = this.spatial.use(projectionDefines(info));
    u.sColor.bind(targets.color, nearest);
    u.sDepth.bind(targets.depth);
    u.sNormal.bind(targets.normalRoughness, nearest);
    u.uProjectionMatrix.setMatrix(info.projMatrix);
    // Turns a radius in pixels into texture coordinates for each axis, which keeps the blur round
    // in a wide view: radius 4 at 1920 x 1080 gives about 0.0021 and 0.0037.
    u.uInvResolutionMulRadius.set(radius / info.resolution.x, radius / info.resolution.y);
    fillTarget(this.webGL, targets.spatial);
  }

  /**
   * Applies no draw state of its own, so it depends on what the spatial step left behind and has
   * to run right after it.
   */
  private temporalDenoiser(info: RenderInfo, targets: SSRDenoiserTargets): void {
    const { samplers } = this.webGL;
    const { color, mean } = targets;
    const u = this.temporal.use(projectionDefines(info));
    setReprojection(u, info, targets.oldDepth);
    u.sDepth.bind(targets.depth);
    u.sColor.bind(targets.spatial, samplers.samplerNearestClampNoMips);
    u.sOldColor.bind(targets.history, samplers.samplerNearestClampNoMips);
    // Linear filtering blends the statistics of neighbouring blocks, so that the edges of the
    // blocks don't show in the result.
    u.sMean.bind(mean, samplers.samplerBilinearClampNoMips);
    u.sStdDeviation.bind(targets.deviation, samplers.samplerBilinearClampNoMips);
    u.uProjectionMatrix.setMatrix(info.projMatrix);
    // Allows for a last block that the image covers only in part. A width of 1001 with 126 blocks
    // gives 1001 / 1008, about 0.993, while a width of 1000 with 125 blocks gives exactly 1.
    u.uResolutionFix.set(color.width / (8 * mean.width), color.height / (8 * mean.height));
    bindRenderTarget(color); // pixels without a surface keep the zeros of the trace
    this.webGL.drawFullscreen();
  }
}
