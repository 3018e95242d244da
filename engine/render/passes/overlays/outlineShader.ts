/*
 * Turns a mask into a blended rim with one fullscreen draw. The width is a define and not a
 * uniform, so it has to be set before the variant is chosen.
 */
import type { Vector4 } from "../../../core/math";
import { BLEND } from "../../gl/drawState";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { toLoopCount } from "../defines";
import { setColor } from "../drawTarget";
import fragment from "./outline.frag.glsl?raw";

/** The pixels of an outline of weight 1. */
export const OUTLINE_KERNEL_SCALE = 20;

/** Draws a rim around the silhouette in the red channel of a mask. */
export class OutlineShader {
  private readonly shader;
  /**
   * Reused for each draw, with SIZE overwritten before `use` reads it.
   */
  private readonly defines = { SIZE: 0 };

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, {
      fragment,
      uniforms: ["sSourceTexture", "uColor", "uResolution"],
    });
  }

  render(color: Vector4, weight: number, mask: RenderTarget2D): void {
    const { webGL, defines } = this;
    // The rim's width in pixels of the mask: a weight of 0.1 gives 2 and 0.25 gives 5. Weights
    // below 0.025 round to no rim.
    defines.SIZE = toLoopCount(Math.round(OUTLINE_KERNEL_SCALE * weight), 0);
    const uniforms = this.shader.use(defines);
    setColor(uniforms.uColor, color, color.w);
    uniforms.uResolution.set(mask.width, mask.height);
    // Texels are read unfiltered, and clamping keeps a shape at one border from showing up at the
    // opposite one.
    uniforms.sSourceTexture.bind(mask, webGL.samplers.samplerNearestClampNoMips);
    webGL.state.apply({ blend: BLEND.over });
    webGL.drawFullscreen();
  }

  dispose(): void {
    this.shader.dispose();
  }
}
