/*
 * Turns the half-resolution depth and normals into ambient occlusion, which ends up in `ao`. A raw
 * estimate goes to `scratch1` and is shrunk twice to get a local average; both are blended with
 * the last frame's `ao` into `scratch2`, and two blur passes bring the result back through
 * `scratch1` into `ao`. Because `ao` is history first and output last, and `scratch1` is used
 * twice, the order of the steps in `render` matters. The size of `scratch1` sets the size of the
 * result.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES, projectionDefines, toLoopCount } from "../defines";
import { fillTarget } from "../fillTarget";
import { REPROJECTION_UNIFORMS, setReprojection } from "../reprojection";
import AO_AVERAGE_FRAGMENT_SHADER from "./aoAverage.frag.glsl?raw";
import AO_COMBINE_FRAGMENT_SHADER from "./aoCombine.frag.glsl?raw";
import { BilateralBlur, type HalfResSurfaces } from "./bilateralBlur";
import HBAO_FRAGMENT_SHADER from "./hbao.frag.glsl?raw";

export interface HBAOTargets extends HalfResSurfaces {
  /**
   * Goes to the reprojection, and has to belong to the same frame as the old contents of `ao`.
   */
  readonly oldDepth: RenderTarget2D;
  /**
   * Holds the raw estimate until the blend has read it, and then the horizontally blurred result.
   */
  readonly scratch1: RenderTarget2D;
  /**
   * Takes the blended result. It can't be `ao` itself, since WebGL doesn't allow drawing into a
   * texture that the same draw samples.
   */
  readonly scratch2: RenderTarget2D;
  /** Scratch: a quarter and a sixteenth of the size. */
  readonly average1: RenderTarget2D;
  readonly average2: RenderTarget2D;
  /** The previous frame's result, and then this one's: visibility in red, its local average in green. */
  readonly ao: RenderTarget2D;
}

/** Horizon-based ambient occlusion at half resolution: a noisy estimate, steadied over time and blurred. */
export class HBAOPass {
  private readonly horizon;
  private readonly average;
  private readonly combine;
  private readonly blur: BilateralBlur;
  /**
   * The values last handed to the horizon shader. `estimate` compares the new settings with them
   * before it overwrites them.
   */
  private readonly definesAO = { RAY_COUNT: 1, TAPS_PER_RAY: 11, ORTHOGRAPHIC: false };

  constructor(private readonly webGL: WebGLContext) {
    this.horizon = new ShaderVariants(webGL, {
      fragment: HBAO_FRAGMENT_SHADER,
      uniforms: [
        "sDepth",
        "sNormal",
        "uProjectionMatrix",
        "uScreenSize_invScreenSize",
        "uRadius",
        "uDepthBias",
        "uIntensity",
        "uResultPow",
        "uTemporalOffset",
      ],
    });
    this.average = new ShaderVariants(webGL, { fragment: AO_AVERAGE_FRAGMENT_SHADER, uniforms: ["sSource"] });
    this.combine = new ShaderVariants(webGL, {
      fragment: AO_COMBINE_FRAGMENT_SHADER,
      uniforms: [...REPROJECTION_UNIFORMS, "sDepth", "sAO", "sOldAO", "sAverage", "uProjectionMatrix"],
    });
    this.blur = new BilateralBlur(webGL);
  }

  render(info: RenderInfo, targets: HBAOTargets): void {
    const { webGL, blur } = this;
    const { scratch1, scratch2, average1, average2, ao } = targets;
    const { width, height } = scratch1;
    this.estimate(info, targets);
    // Has to come before the blur, which overwrites the raw estimate in `scratch1`.
    this.downscale(scratch1, average1);
    this.downscale(average1, average2);
    this.blendWithHistory(info, targets);
    // One texel to the side per tap: at a width of 960 the step is 1/960. The estimate in
    // `scratch1` has been used up by now, so the blur may draw over it.
    blur.use(info, targets, scratch2, 1 / width, 0);
    fillTarget(webGL, scratch1);
    ao.resize(width, height); // only now: the history has been read at its old size
    blur.use(info, targets, scratch1, 0, 1 / height);
    fillTarget(webGL, ao);
  }

  dispose(): void {
    this.horizon.dispose();
    this.average.dispose();
    this.combine.dispose();
    this.blur.dispose();
  }

  private estimate(info: RenderInfo, { depth, normals, scratch1 }: HBAOTargets): void {
    const { definesAO } = this;
    const settings = info.settings.twoRendererSettings.ssaoSettings;
    const rays = toLoopCount(settings.rays);
    const taps = toLoopCount(settings.samples);
    // The counts are compiled into the program, so a change drops what was built for the old ones,
    // and `use` below builds anew. The projection type is left out of the test, so switching the
    // camera between perspective and orthographic doesn't throw programs away.
    if (rays !== definesAO.RAY_COUNT || taps !== definesAO.TAPS_PER_RAY) this.horizon.dispose();
    definesAO.RAY_COUNT = rays;
    definesAO.TAPS_PER_RAY = taps;
    definesAO.ORTHOGRAPHIC = info.orthographic;

    const { width, height } = scratch1;
    // Makes the program current, so it has to precede the uniforms and the draw. The defines must
    // be up to date by then.
    const u = this.horizon.use(definesAO);
    u.sDepth.bind(depth);
    u.sNormal.bind(normals, this.webGL.samplers.samplerNearestClampNoMips);
    u.uProjectionMatrix.setMatrix(info.projMatrix);
    u.uScreenSize_invScreenSize.set(width, height, 1 / width, 1 / height);
    u.uRadius.set(settings.radius);
    u.uDepthBias.set(settings.bias);
    u.uIntensity.set(settings.intensity);
    u.uResultPow.set(settings.resultPow);
    u.uTemporalOffset.set(info.temporalOffset);
    fillTarget(this.webGL, scratch1);
  }

  /**
   * Source and target must be different textures. The second call reads what the first one has
   * drawn.
   */
  private downscale(source: RenderTarget2D, target: RenderTarget2D): void {
    this.average.use(NO_DEFINES).sSource.bind(source, this.webGL.samplers.samplerNearestClampNoMips);
    fillTarget(this.webGL, target);
  }

  private blendWithHistory(info: RenderInfo, targets: HBAOTargets): void {
    const nearest = this.webGL.samplers.samplerNearestClampNoMips;
    const u = this.combine.use(projectionDefines(info));
    setReprojection(u, info, targets.oldDepth);
    u.sDepth.bind(targets.depth);
    u.sAO.bind(targets.scratch1, nearest);
    // Still the previous frame's result here: `render` resizes `ao` and draws into it after this
    // step.
    u.sOldAO.bind(targets.ao, nearest);
    u.sAverage.bind(targets.average2, nearest);
    u.uProjectionMatrix.setMatrix(info.projMatrix);
    fillTarget(this.webGL, targets.scratch2);
  }
}
