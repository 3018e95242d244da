/*
 * Blurs an image according to depth in five fullscreen draws. The first turns depth into a circle
 * of confusion in `coc1`, and two dilation draws widen it, going through `coc2` and back into
 * `coc1`. The blur then reads that result and the image, and the combine step joins the sharp and
 * the blurred image in the destination. Each draw reads what an earlier one wrote, so their order
 * is fixed. The shader defines are updated first, because they select the variants for the blur
 * and combine steps.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import type { DrawState } from "../../gl/drawState";
import { bindRenderTarget } from "../../gl/framebuffers";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES, toLoopCount } from "../defines";
import { fillTarget } from "../fillTarget";
import DOF_BLUR_FRAGMENT_SHADER from "./dofBlur.frag.glsl?raw";
import DOF_COC_FRAGMENT_SHADER from "./dofCoc.frag.glsl?raw";
import DOF_COMBINE_FRAGMENT_SHADER from "./dofCombine.frag.glsl?raw";
import dofCommon from "./dofCommon.glsl?raw";
import DOF_NEAR_DILATE_FRAGMENT_SHADER from "./dofDilate.frag.glsl?raw";

/** The largest blur radius, as a share of the view's longer side, for each unit of the camera's size setting. */
const SIZE_FACTOR = 0.0002;
/** The dilation reaches 0.4 of that radius in five steps. */
const DILATION_STEP = 0.4 / 5;
/**
 * Keeps the focal distance above zero, so that a camera setting of 0 still yields a finite image.
 */
const MIN_FOCUS_DISTANCE = 0.001;

/**
 * Alpha only shrinks the destination's: a layer of alpha 0.5 over a destination alpha of 1 leaves
 * 0.5, which is the background share that still shows.
 */
const PREMULTIPLIED_OVER: DrawState = { blend: ["one", "oneMinusSrcAlpha", "zero", "oneMinusSrcAlpha"] };

export interface DepthOfFieldTargets {
  readonly image: RenderTarget2D;
  readonly depth: RenderTarget2D;
  /** Scratch with one channel, of the depth's size. */
  readonly coc1: RenderTarget2D;
  /**
   * Holds the horizontal dilation while the vertical one writes `coc1`, so the two must be
   * different textures.
   */
  readonly coc2: RenderTarget2D;
  /** Scratch with mip levels, of the image's size. */
  readonly blur: RenderTarget2D;
  readonly destination: RenderTarget2D;
  /** The image is a transparent layer, which is blended over the destination. */
  readonly blend: boolean;
}

/** Blurs what lies in front of and behind the focus distance. */
export class DepthOfFieldPass {
  private readonly coc;
  private readonly dilate;
  private readonly blur;
  private readonly combine;
  /**
   * Both define objects are changed in place by `updateDefines`, so their values hold for one
   * render only.
   */
  private readonly blurDefines = { SAMPLE_COUNT: 16, TRANSPARENT: false };
  private readonly combineDefines = { TRANSPARENT: false };
  private blurSamples = 16;
  private blurSamplesOnStatic = 16;

  constructor(private readonly webGL: WebGLContext) {
    // The const type parameter keeps the uniform names as literal types, so a misspelt
    // `coc.sDepth` fails to compile.
    const create = <const Name extends string>(fragment: string, uniforms: readonly Name[]) =>
      new ShaderVariants(webGL, { fragment, uniforms, chunks: { dofCommon } });
    this.coc = create(DOF_COC_FRAGMENT_SHADER, ["sDepth", "uProjectionMatrix", "uFocalDistance"]);
    this.dilate = create(DOF_NEAR_DILATE_FRAGMENT_SHADER, ["sDepth", "sCOC", "uOffset"]);
    this.blur = create(DOF_BLUR_FRAGMENT_SHADER, ["sCOC", "sImage", "uMaxSize"]);
    this.combine = create(DOF_COMBINE_FRAGMENT_SHADER, ["sCOC", "sImage", "sBlurred"]);
  }

  render(info: RenderInfo, targets: DepthOfFieldTargets): void {
    const { webGL } = this;
    const { samplerBilinearClampNoMips: bilinear, samplerBilinearClampMips } = webGL.samplers;
    const { image, depth, coc1, coc2, destination, blend } = targets;
    const { x: width, y: height } = info.resolution;
    // In pixels: a size of 100 at 1920 x 1080 gives 100 * 0.0002 * 1920 = 38.4. Dividing by width
    // and height separately below keeps the blur round.
    const radius = info.dofSize * SIZE_FACTOR * Math.max(width, height);
    this.updateDefines(info, blend);

    const coc = this.coc.use(NO_DEFINES);
    coc.sDepth.bind(depth);
    coc.uProjectionMatrix.setMatrix(info.projMatrix);
    coc.uFocalDistance.set(Math.max(info.dofOffset, MIN_FOCUS_DISTANCE));
    fillTarget(webGL, coc1);

    const dilate = this.dilate.use(NO_DEFINES);
    dilate.sDepth.bind(depth);
    dilate.sCOC.bind(coc1, bilinear);
    dilate.uOffset.set((DILATION_STEP * radius) / width, 0);
    fillTarget(webGL, coc2);
    // The program, its depth texture and its other state carry over from the horizontal draw; only
    // the source and the axis change.
    dilate.sCOC.bind(coc2, bilinear);
    dilate.uOffset.set(0, (DILATION_STEP * radius) / height);
    fillTarget(webGL, coc1);

    const blur = this.blur.use(this.blurDefines);
    blur.sCOC.bind(coc1, bilinear);
    blur.sImage.bind(image, bilinear);
    blur.uMaxSize.set(radius / width, radius / height);
    // Uses level 1 to save fill, or level 0 if the target has a single level.
    fillTarget(webGL, targets.blur, Math.min(1, targets.blur.mipmapCount - 1));

    const combine = this.combine.use(this.combineDefines);
    combine.sCOC.bind(coc1, bilinear);
    combine.sImage.bind(image, bilinear);
    combine.sBlurred.bind(targets.blur, samplerBilinearClampMips);
    // The destination's content must survive here, so it is bound directly and drawn over with
    // blending.
    if (blend) {
      bindRenderTarget(destination);
      webGL.state.apply(PREMULTIPLIED_OVER);
      webGL.drawFullscreen();
    } else {
      fillTarget(webGL, destination);
    }
  }

  dispose(): void {
    for (const shader of [this.coc, this.dilate, this.blur, this.combine]) shader.dispose();
  }

  private updateDefines(info: RenderInfo, transparent: boolean): void {
    const settings = info.settings.twoRendererSettings.dofSettings;
    const samples = toLoopCount(settings.samples);
    const samplesOnStatic = toLoopCount(settings.samplesOnStatic);
    // Compare before the fields are overwritten. Only a changed setting drops the compiled
    // variants; a scene that merely stops or starts moving does not.
    if (samples !== this.blurSamples || samplesOnStatic !== this.blurSamplesOnStatic) this.blur.dispose();
    this.blurSamples = samples;
    this.blurSamplesOnStatic = samplesOnStatic;
    this.blurDefines.SAMPLE_COUNT = info.staticScene ? samplesOnStatic : samples;
    this.blurDefines.TRANSPARENT = transparent;
    this.combineDefines.TRANSPARENT = transparent;
  }
}
