import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { fillTarget } from "../../passes/fillTarget";
import fragment from "./occlusion.frag.glsl?raw";

/** Finds out without a query whether a depth image lies in front of another anywhere. */
export class OcclusionTest {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { fragment, uniforms: ["sValue", "sRefDepth"] });
  }

  /** Each level has a quarter of the sides of the one before. The last one ends up with the result. */
  render(depth: RenderTarget2D, reference: RenderTarget2D, levels: readonly RenderTarget2D[]): void {
    let source = depth;
    for (const level of levels) {
      const { sValue, sRefDepth } = this.shader.use({ COMPARE: source === depth });
      sValue.bind(source);
      sRefDepth.bind(reference);
      fillTarget(this.webGL, level);
      source = level;
    }
  }

  dispose(): void {
    this.shader.dispose();
  }
}
