import type { RenderInfo } from "../../frame/renderInfo";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { projectionDefines } from "../defines";
import BILATERAL_BLUR_FRAGMENT_SHADER from "./bilateralBlur.frag.glsl?raw";

/** What the half-resolution depth pre-pass has drawn. */
export interface HalfResSurfaces {
  readonly depth: RenderTarget2D;
  readonly normals: RenderTarget2D;
}

/** A seven-tap blur that stays on each pixel's surface, for soft shadows and ambient occlusion. */
export class BilateralBlur {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, {
      fragment: BILATERAL_BLUR_FRAGMENT_SHADER,
      uniforms: ["sDepth", "sNormal", "sSource", "uProjectionMatrix", "uDir"],
    });
  }

  /** Makes the program current for one direction. The step between taps is in UV. */
  use(
    info: RenderInfo,
    surfaces: HalfResSurfaces,
    source: RenderTarget2D,
    stepX: number,
    stepY: number,
  ): void {
    const nearest = this.webGL.samplers.samplerNearestClampNoMips;
    const u = this.shader.use(projectionDefines(info));
    u.sDepth.bind(surfaces.depth);
    u.sNormal.bind(surfaces.normals, nearest);
    u.sSource.bind(source, nearest);
    u.uProjectionMatrix.setMatrix(info.projMatrix);
    u.uDir.set(stepX, stepY);
  }

  dispose(): void {
    this.shader.dispose();
  }
}
