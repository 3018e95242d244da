/*
 * Draws one full-screen copy for each `render` call, with a shader variant chosen by which of the
 * two textures is given. The caller binds the target and sets the viewport beforehand, since
 * nothing here does.
 */
import { type Blend, NO_TESTS } from "../../gl/drawState";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import fragment from "./passthrough.frag.glsl?raw";

export interface PassthroughSource {
  readonly color?: RenderTarget2D | WebGLTexture | null;
  /** WebGL 2 only. */
  readonly depth?: RenderTarget2D | WebGLTexture | null;
  readonly bilinear?: boolean;
  readonly blend?: Blend | null;
}

/** Copies a colour texture, a depth texture or both into the bound target, which may have another size. */
export class PassthroughPass {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { fragment, uniforms: ["sColor", "sDepth"] });
  }

  render({ color = null, depth = null, bilinear = false, blend = null }: PassthroughSource): void {
    const { state, samplers } = this.webGL;
    const { sColor, sDepth } = this.shader.use({ COLOR: color !== null, DEPTH: depth !== null });
    sColor.bind(color, bilinear ? samplers.samplerBilinearClampNoMips : samplers.samplerNearestClampNoMips);
    sDepth.bind(depth);
    // WebGL writes depth only while the depth test is on, so copying depth needs a test that
    // passes every fragment. Without depth no test is asked for, and without a blend either, the
    // shared `NO_TESTS` will do.
    state.apply(depth === null && blend === null ? NO_TESTS : { depthTest: depth && "always", blend });
    this.webGL.drawFullscreen();
  }

  dispose(): void {
    this.shader.dispose();
  }
}
