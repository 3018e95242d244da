/*
 * Blends one fullscreen draw over the bound target, with the clear area given by the two aspect
 * ratios alone.
 */
import { BLEND } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES } from "../defines";
import fragment from "./aspectRatioBars.frag.glsl?raw";

/** Darkens what lies outside a camera's own aspect ratio. */
export class AspectRatioBarsPass {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { fragment, uniforms: ["uClearSize"] });
  }

  render(customAspect: number, viewportAspect: number): void {
    // At most one of the two is below 1. A camera of 2 in a square viewport gives 2 and 0.5, which
    // leaves the middle half of the height clear.
    this.shader.use(NO_DEFINES).uClearSize.set(customAspect / viewportAspect, viewportAspect / customAspect);
    this.webGL.state.apply({ blend: BLEND.overlay });
    this.webGL.drawFullscreen();
  }

  dispose(): void {
    this.shader.dispose();
  }
}
