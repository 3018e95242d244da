/*
 * Draws one full-screen copy of the given textures. The sources that are not null select the
 * shader variant, and they also decide the depth test and whether colour is written. The caller
 * binds the target beforehand.
 */
import type { Blend } from "../../gl/drawState";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import fragment from "./passthrough.frag.glsl?raw";

export interface PassthroughSources {
  readonly color?: RenderTarget2D | WebGLTexture | null;
  /** WebGL 2 only. */
  readonly depth?: RenderTarget2D | WebGLTexture | null;
  readonly bilinear?: boolean;
  readonly blend?: Blend | null;
}

/** Copies colour, depth or both into the bound target, whatever its size. */
export class PassthroughPass {
  private readonly shader;
  private readonly defines = { COLOR: false, DEPTH: false };

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { fragment, uniforms: ["sColor", "sDepth"] });
  }

  render({ color = null, depth = null, bilinear = false, blend = null }: PassthroughSources): void {
    const { webGL, defines } = this;
    const { state, samplers } = webGL;
    defines.COLOR = color !== null;
    defines.DEPTH = depth !== null;
    const uniforms = this.shader.use(defines);
    uniforms.sColor.bind(
      color,
      bilinear ? samplers.samplerBilinearClampNoMips : samplers.samplerNearestClampNoMips,
    );
    uniforms.sDepth.bind(depth);
    // WebGL writes depth only while the depth test is enabled, so a depth copy turns it on with a
    // comparison that every pixel passes.
    state.apply({ depthTest: defines.DEPTH ? "always" : null, blend });
    // WebGL refuses to draw a program without a colour output into a writable colour buffer.
    state.setColorWrite(defines.COLOR);
    webGL.drawFullscreen();
    // Put back at once, or later draws could lose their colour.
    state.setColorWrite(true);
  }

  dispose(): void {
    this.shader.dispose();
  }
}
