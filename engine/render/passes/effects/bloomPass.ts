/*
 * Extracts the bright parts of an image and later lays their blurred glow out for the final
 * picture. `renderExtract` has to run first, then the caller blurs its output into mip levels, and
 * `renderCombine` reads that chain. The two methods share no state besides the context, so the
 * caller carries the textures from one to the other.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import type { DrawState } from "../../gl/drawState";
import { bindRenderTarget } from "../../gl/framebuffers";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES } from "../defines";
import { fillTarget } from "../fillTarget";
import BLOOM_COMBINE_FRAGMENT_SHADER from "./bloomCombine.frag.glsl?raw";
import BLOOM_EXTRACT_FRAGMENT_SHADER from "./bloomExtract.frag.glsl?raw";

/**
 * Adds colour but keeps the destination's alpha, which the glow must not change.
 */
const ADD_COLOR: DrawState = { blend: ["one", "one", "zero", "one"] };

/** Makes bright areas glow. Between the two steps the frame blurs the extract into a mip chain. */
export class BloomPass {
  private readonly extract;
  private readonly combine;

  constructor(private readonly webGL: WebGLContext) {
    this.extract = new ShaderVariants(webGL, {
      fragment: BLOOM_EXTRACT_FRAGMENT_SHADER,
      uniforms: ["sColor", "uThreshold", "uCurve", "uCurveExp"],
    });
    this.combine = new ShaderVariants(webGL, {
      fragment: BLOOM_COMBINE_FRAGMENT_SHADER,
      uniforms: ["uBlurred", "uBloomRadius", "uIntensity", "uInvTextureSize"],
    });
  }

  /** Keeps what is above the threshold. */
  renderExtract(info: RenderInfo, source: RenderTarget2D, destination: RenderTarget2D): void {
    const { threshold, curve } = info.settings.postprocessOptions.bloom;
    const u = this.extract.use(NO_DEFINES);
    u.sColor.bind(source);
    u.uThreshold.set(threshold);
    u.uCurve.set(curve);
    // Computed once here instead of for each pixel: a curve of 0 gives 1, a curve of 1 gives 2.
    u.uCurveExp.set(2 ** curve);
    fillTarget(this.webGL, destination);
  }

  /** Sums five levels of the chain. On WebGL 1 the destination is the image itself, and the glow is added to it. */
  renderCombine(info: RenderInfo, blurred: RenderTarget2D, destination: RenderTarget2D): void {
    const { webGL } = this;
    const { size, intensity } = info.settings.postprocessOptions.bloom;
    const u = this.combine.use(NO_DEFINES);
    u.uBlurred.bind(blurred, webGL.samplers.samplerBilinearClampMips);
    u.uBloomRadius.set(size);
    u.uIntensity.set(intensity);
    // The texel size is that of the destination, not of the blurred chain.
    u.uInvTextureSize.set(1 / destination.width, 1 / destination.height);
    // On WebGL 2 the glow gets a target of its own, so nothing there needs to be kept or blended.
    if (webGL.gl2) {
      fillTarget(webGL, destination);
    } else {
      bindRenderTarget(destination);
      webGL.state.apply(ADD_COLOR);
      webGL.drawFullscreen();
    }
  }

  dispose(): void {
    this.extract.dispose();
    this.combine.dispose();
  }
}
