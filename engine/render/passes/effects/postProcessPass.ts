/*
 * Draws a frame's light as the displayed image in one or two full-screen passes. A render call
 * first derives the shader switches from the request. If they ask for a prepass, an intermediate
 * image goes into the scratch target, and the main draw reads that image in place of the source.
 * The output is bound only after this, since the prepass binds a framebuffer of its own. The two
 * sets of defines are kept between calls and rewritten at the start of each render, so nothing
 * else should rely on their earlier values.
 */
import type { Vector2 } from "../../../core/math";
import {
  DEFAULT_COLOR_FILTER,
  DEFAULT_CONTRAST,
  DEFAULT_EXPOSURE,
  DEFAULT_SATURATION,
  type PostprocessOptions,
  TonemappingOperator,
} from "../../../library/settings/postprocessOptions";
import { BLEND, type DrawState, NO_TESTS } from "../../gl/drawState";
import { bindCanvas, bindRenderTarget, type ExternalView } from "../../gl/framebuffers";
import type { RenderTarget2D } from "../../gl/renderTargets";
import type { Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { fillTarget } from "../fillTarget";
import { getRawLiftGammaGain, NEUTRAL } from "./liftGammaGain";
import POST_PROCESS_FRAGMENT_SHADER from "./postProcess.frag.glsl?raw";
import POST_PROCESS_PREPASS_FRAGMENT_SHADER from "./postProcessPrepass.frag.glsl?raw";

const { NONE, FILMIC, REINHARD, ACES, CINEON } = TonemappingOperator;
/** In the order of their numbers in the `tonemapOperators` chunk. */
const OPERATORS: readonly TonemappingOperator[] = [NONE, FILMIC, REINHARD, ACES, CINEON];

/**
 * The position in the list is the number. REINHARD gives 2, and an operator that is not listed
 * gives -1 from indexOf, which the clamp turns into 0, the number of NONE.
 */
export function tonemapNumber(operator: TonemappingOperator): number {
  return Math.max(OPERATORS.indexOf(operator), 0);
}

const PREPASS_UNIFORMS = ["sSourceTexture", "sBloomTexture", "uExposure"] as const;
/**
 * Starts with the names of the prepass, so that bindImage can fill the uniforms of either program.
 */
const UNIFORMS = [
  ...PREPASS_UNIFORMS,
  "sSourceTexels",
  "uInverseScreenSize",
  "uIsNeutral",
  "uColorFilter",
  "uSaturation",
  "uContrast",
  "uLift",
  "uGamma",
  "uGain",
  "uNoiseIntensity",
  "uNoiseType",
  "uVignetteRadius",
  "uVignetteSoftness",
] as const;
type PrepassName = (typeof PREPASS_UNIFORMS)[number];
type Name = (typeof UNIFORMS)[number];

const ADDITIVE: DrawState = { blend: BLEND.additive };

export interface PostProcessRequest {
  /** Linear light, with transmittance in alpha. */
  source: RenderTarget2D;
  bloom: RenderTarget2D | null;
  /** Scratch of the source's size. It must not be the output. */
  prepassTarget: RenderTarget2D;
  /** Null for the canvas. */
  output: RenderTarget2D | null;
  /** The framebuffer and viewport of an XR view, which take the place of the output. */
  external: ExternalView | null;
  options: PostprocessOptions;
  fxaa: boolean;
  /** Of the source. */
  resolution: Vector2;
  canvasSize: Vector2;
  transparentBackground: boolean;
  premultiplied: boolean;
  /** Adds to what the output holds, for accumulating still frames. */
  additive: boolean;
}

/** Turns a frame's linear light into the displayed image: bloom, tone curve, FXAA, grading, grain, vignette, gamma. */
export class PostProcessPass {
  private readonly shaderPrepass: ShaderVariants<PrepassName>;
  private readonly shader: ShaderVariants<Name>;
  /**
   * Changed in place by updateDefines. The initial values matter only to the constructor, which
   * hands them to compile and so decides which variant is prepared early.
   */
  private readonly prepassDefines = {
    BLOOM: false,
    ALPHA: false,
    PREMULTIPLIED_ALPHA: false,
    TONEMAP: tonemapNumber(FILMIC),
  };
  private readonly defines = {
    BLOOM: false,
    COLORS: false,
    NOISE: false,
    VIGNETTE: false,
    FXAA: true,
    ALPHA: false,
    PREMULTIPLIED_ALPHA: false,
    TONEMAP: 0,
    PREPASS: false,
  };

  constructor(private readonly webGL: WebGLContext) {
    this.shaderPrepass = new ShaderVariants(webGL, {
      fragment: POST_PROCESS_PREPASS_FRAGMENT_SHADER,
      uniforms: PREPASS_UNIFORMS,
    });
    this.shader = new ShaderVariants(webGL, { fragment: POST_PROCESS_FRAGMENT_SHADER, uniforms: UNIFORMS });
    // The driver can compile these while the scene loads.
    this.shaderPrepass.compile(this.prepassDefines);
    this.shader.compile(this.defines);
  }

  render(request: Readonly<PostProcessRequest>): void {
    const { webGL, defines } = this;
    this.updateDefines(request);
    // This has to finish before the main program is chosen, because fillTarget draws with
    // whichever program is current.
    if (defines.PREPASS) {
      this.bindImage(this.shaderPrepass.use(this.prepassDefines), request.source, request);
      fillTarget(webGL, request.prepassTarget);
    }

    const uniforms = this.shader.use(defines);
    // From here on the size of this image counts, not only its content: it decides below between
    // nearest and bilinear sampling.
    const image = defines.PREPASS ? request.prepassTarget : request.source;
    this.bindImage(uniforms, image, request);
    const { samplerNearestClampNoMips, samplerBilinearClampNoMips } = webGL.samplers;
    // The same image is bound a second time, under a sampler that depends on scale. An image 800
    // pixels wide on an output just as wide is read texel by texel if the heights match too, while
    // one 400 wide on that output is interpolated.
    uniforms.sSourceTexels.bind(
      image,
      fallsOnPixels(image, request) ? samplerNearestClampNoMips : samplerBilinearClampNoMips,
    );
    // The step from one source texel to the next in texture coordinates: 0.001 for a width of
    // 1000.
    uniforms.uInverseScreenSize.set(1 / request.resolution.x, 1 / request.resolution.y);
    setLook(uniforms, request.options);
    // An external view wins over an output that is also given. The other branch therefore serves
    // both the XR view and the plain canvas.
    if (request.output !== null && !request.external) bindRenderTarget(request.output);
    else bindCanvas(webGL, request.canvasSize, request.external);
    webGL.state.apply(request.additive ? ADDITIVE : NO_TESTS);
    webGL.drawFullscreen();
  }

  dispose(): void {
    this.shaderPrepass.dispose();
    this.shader.dispose();
  }

  /**
   * Shared switches are assigned to both sets in one statement, so that the prepass and the main
   * shader cannot disagree on bloom, alpha or the curve.
   */
  private updateDefines(request: Readonly<PostProcessRequest>): void {
    const { defines, prepassDefines } = this;
    const { adjustments, colorGrading, noise, vignette } = request.options;
    const hasCurve = adjustments.isUsedTonemapping();
    defines.BLOOM = prepassDefines.BLOOM = request.bloom !== null;
    defines.ALPHA = prepassDefines.ALPHA = request.transparentBackground;
    // The request's flag has no effect on an opaque background, so both of its values lead to the
    // same variant there.
    defines.PREMULTIPLIED_ALPHA = prepassDefines.PREMULTIPLIED_ALPHA = defines.ALPHA && request.premultiplied;
    defines.TONEMAP = prepassDefines.TONEMAP = hasCurve ? tonemapNumber(adjustments.operator) : 0;
    defines.COLORS = colorGrading.isUsed();
    defines.NOISE = noise.isUsed();
    defines.VIGNETTE = vignette.isUsed();
    defines.FXAA = request.fxaa;
    // With an opaque background and no tone curve, the main draw reads the source directly and the
    // scratch target is left as it was.
    defines.PREPASS = defines.ALPHA || hasCurve;
  }

  /**
   * Serves both programs. For the main one the image may already be the result of the prepass, and
   * the PREPASS define is what tells the shader so.
   */
  private bindImage(
    u: Uniforms<PrepassName>,
    image: RenderTarget2D,
    request: Readonly<PostProcessRequest>,
  ): void {
    const { gl2, samplers } = this.webGL;
    const { adjustments } = request.options;
    u.sSourceTexture.bind(image, samplers.samplerBilinearClampNoMips);
    u.sBloomTexture.bind(request.bloom, samplers.samplerNearestClampNoMips);
    // On WebGL 1 the colour pass has applied it, before its 8-bit target could clip the light.
    u.uExposure.set(gl2 && adjustments.isUsed() ? adjustments.exposure : DEFAULT_EXPOSURE);
  }
}

/** Whether the image is drawn in its own size. */
function fallsOnPixels(
  { width, height }: RenderTarget2D,
  { output, external, canvasSize }: Readonly<PostProcessRequest>,
): boolean {
  // The order of the checks must match the choice of framebuffer in render: external view, then
  // output, then canvas. Otherwise the sampler would be picked for the wrong size.
  if (external) return width === external.viewport.width && height === external.viewport.height;
  if (output !== null) return width === output.width && height === output.height;
  return width === canvasSize.x && height === canvasSize.y;
}

function setLook(u: Uniforms<Name>, options: PostprocessOptions): void {
  const { adjustments, colorFilter, noise, vignette } = options;
  const { lift, gamma, gain } = getRawLiftGammaGain(options);
  // Settings that are not in use are replaced by their defaults, so values left over in a disabled
  // group do not reach the shader.
  const filter = colorFilter.isUsed() ? colorFilter.getIntensityScaledColor() : DEFAULT_COLOR_FILTER;
  const saturation = adjustments.isUsed() ? adjustments.saturation : DEFAULT_SATURATION;
  const contrast = adjustments.isUsed() ? adjustments.contrast : DEFAULT_CONTRAST;
  // One difference among the six is enough to clear the flag.
  u.uIsNeutral.set(
    saturation === DEFAULT_SATURATION &&
      contrast === DEFAULT_CONTRAST &&
      filter.equals(DEFAULT_COLOR_FILTER) &&
      lift.equals(NEUTRAL.lift) &&
      gamma.equals(NEUTRAL.gamma) &&
      gain.equals(NEUTRAL.gain),
  );
  u.uColorFilter.setVector(filter);
  // Sent as an offset from 1, so a saturation of 1.25 arrives as 0.25 and a saturation of 1 as 0.
  u.uSaturation.set(saturation - 1);
  u.uContrast.set(contrast);
  u.uLift.setVector(lift);
  u.uGamma.setVector(gamma);
  u.uGain.setVector(gain);
  // Noise and vignette are written even when unused. Whether they count is decided by the NOISE
  // and VIGNETTE defines.
  u.uNoiseIntensity.set(noise.intensity);
  u.uNoiseType.set(noise.type);
  u.uVignetteRadius.set(vignette.radius);
  u.uVignetteSoftness.set(vignette.softness);
}
