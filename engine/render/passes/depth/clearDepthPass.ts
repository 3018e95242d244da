import type { DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES } from "../defines";
import fragment from "./clearDepth.frag.glsl?raw";

const OVERWRITE: DrawState = { depthTest: "always" };

/** Resets the bound multisampled depth to the far plane by drawing, which doesn't depend on the driver's fast clear. */
export class ClearDepthPass {
  private readonly shader: ShaderVariants;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { fragment });
  }

  render(): void {
    const { state } = this.webGL;
    this.shader.use(NO_DEFINES);
    state.apply(OVERWRITE);
    state.setColorWrite(false);
    this.webGL.drawFullscreen();
    state.setColorWrite(true);
  }

  dispose(): void {
    this.shader.dispose();
  }
}
