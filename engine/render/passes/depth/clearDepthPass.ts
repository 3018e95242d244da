import type { DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES } from "../defines";
import fragment from "./clearDepth.frag.glsl?raw";

/** Resets the bound depth to the far plane by drawing, which heeds the stencil and needs no fast clear of the driver. */
export class ClearDepthPass {
  private readonly shader: ShaderVariants;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { fragment });
  }

  render(stencil: DrawState["stencil"] = null): void {
    const { state } = this.webGL;
    this.shader.use(NO_DEFINES);
    state.apply({ depthTest: "always", stencil });
    state.setColorWrite(false);
    this.webGL.drawFullscreen();
    state.setColorWrite(true);
  }

  dispose(): void {
    this.shader.dispose();
  }
}
