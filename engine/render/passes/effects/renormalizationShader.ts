/*
 * Scales an accumulated image by one over its number of frames in a single full-screen draw,
 * leaving the framebuffer to the caller, who has to bind it before calling render.
 */
import { NO_TESTS } from "../../gl/drawState";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES } from "../defines";
import fragment from "./renormalization.frag.glsl?raw";

/** Draws the mean of summed frames into the bound target. */
export class RenormalizationShader {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { fragment, uniforms: ["sSourceTexture", "uFactor"] });
  }

  render(sum: RenderTarget2D, frameCount: number): void {
    const { sSourceTexture, uFactor } = this.shader.use(NO_DEFINES);
    sSourceTexture.bind(sum, this.webGL.samplers.samplerBilinearClampNoMips);
    // Eight summed frames give 0.125. The count must be above zero, since a count of 0 would make
    // the factor infinite.
    uFactor.set(1 / frameCount);
    this.webGL.state.apply(NO_TESTS);
    this.webGL.drawFullscreen();
  }

  dispose(): void {
    this.shader.dispose();
  }
}
