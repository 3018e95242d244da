/*
 * Draws all splats of a `SplatTextures` in one call, with no vertex buffers: positions, scales,
 * rotations, colours, order and world matrices are bound as textures. Blending depends on the
 * sequence of the splats, so the order texture has to be up to date before `render` is called.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import type { DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES } from "../defines";
import fragment from "./gaussianSplat.frag.glsl?raw";
import vertex from "./gaussianSplat.vert.glsl?raw";
import type { SplatTextures } from "./splatTextures";

const UNIFORMS = [
  "uViewMatrix",
  "uProjectionMatrix",
  "uViewportSize",
  "uFocalLength",
  "uTextureWidth",
  "uPositionTexture",
  "uScaleTexture",
  "uRotationTexture",
  "uColorTexture",
  "uOrderTexture",
  "uWorldMatrices",
] as const;

/** Colours are premultiplied. Surfaces hide splats; splats don't hide each other. */
const DRAW_STATE: DrawState = {
  depthTest: "lequal",
  depthWrite: false,
  blend: ["one", "oneMinusSrcAlpha", "zero", "oneMinusSrcAlpha"],
};

/** Draws each splat as the ellipse that its gaussian projects to. WebGL 2 only. */
export class GaussianSplatShader {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
  }

  render({ viewMatrix, projMatrix, resolution }: RenderInfo, splats: SplatTextures): void {
    const { gl2, state } = this.webGL;
    // Does nothing on WebGL 1, where `gl2` is null, or when there are no splats.
    if (gl2 === null || splats.splatCount === 0) return;
    const uniforms = this.shader.use(NO_DEFINES);
    uniforms.uViewMatrix.setMatrix(viewMatrix);
    uniforms.uProjectionMatrix.setMatrix(projMatrix);
    uniforms.uViewportSize.setVector(resolution);
    // The focal length in pixels. An element of 1.5 and a width of 1000 give 750.
    uniforms.uFocalLength.set(0.5 * projMatrix.elements[0] * resolution.x);
    uniforms.uTextureWidth.set(splats.textureWidth);
    uniforms.uPositionTexture.bind(splats.positionTexture);
    uniforms.uScaleTexture.bind(splats.scaleTexture);
    uniforms.uRotationTexture.bind(splats.rotationTexture);
    uniforms.uColorTexture.bind(splats.colorTexture);
    uniforms.uOrderTexture.bind(splats.orderTexture);
    uniforms.uWorldMatrices.bind(splats.worldMatrixTexture);
    state.apply(DRAW_STATE);
    // Unbinds the last mesh's vertex array, so that its attributes play no part in this draw.
    state.bindVertexArray(null);
    // Six vertices make the two triangles of one splat, so 1000 splats take 6000.
    gl2.drawArrays(gl2.TRIANGLES, 0, 6 * splats.splatCount);
  }

  dispose(): void {
    this.shader.dispose();
  }
}
