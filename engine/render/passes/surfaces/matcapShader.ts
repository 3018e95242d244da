/*
 * Draws the opaque or the transparent matcap meshes of a scene, skinned and morphed ones included.
 * For each item, `render` first completes the shared defines, then selects the program, fills its
 * uniforms and draws. Blending is the only part of the draw state that differs between the two
 * lists.
 */
import { Matrix3 } from "../../../core/math";
import type { RenderInfo } from "../../frame/renderInfo";
import { BLEND } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { drawGeometry } from "../drawGeometry";
import type { Opacity } from "../drawTarget";
import { bindMorphTargets, MESH_UNIFORMS, MeshDefines, placeMesh } from "../meshUniforms";
import fragment from "./matcap.frag.glsl?raw";
import vertex from "./matcap.vert.glsl?raw";

const UNIFORMS = [...MESH_UNIFORMS, "uViewMatrix", "uNormalMatrix", "sMatcapSampler", "uOpacity"] as const;

/**
 * Scratch space shared by all draws: its value holds only until the next item overwrites it.
 */
const normalMatrix = new Matrix3();

/** Draws meshes that take their shading from the image of a ball. Both sides of their faces show. */
export class MatcapShader {
  private readonly shader;
  private readonly defines = Object.assign(new MeshDefines(), { MORPH_TARGETS_HAS_NORMALS: false });

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
  }

  render(info: RenderInfo, opacity: Opacity): void {
    const { webGL, defines } = this;
    const isOpaque = opacity === "opaque";
    const items = isOpaque ? info.scene.opaqueTriangleMatcap : info.scene.transparentTriangleMatcap;
    if (items.length === 0) return;
    webGL.state.apply({ depthTest: "lequal", blend: isOpaque ? null : BLEND.over });
    for (const item of items) {
      const { geometryBuffer, matcapTexture, morph } = item.data;
      // Has to be set before `select`, whose result decides the program.
      defines.MORPH_TARGETS_HAS_NORMALS = morph?.hasNormals ?? false;
      const uniforms = this.shader.use(defines.select(item, morph));
      // Set for each item although it is the same all frame, because the next item may use another
      // program, and uniforms belong to their program.
      uniforms.uViewMatrix.setMatrix(info.viewMatrix);
      uniforms.uNormalMatrix.setMatrix(normalMatrix.getNormalMatrix(item.worldMatrix));
      uniforms.uOpacity.set(isOpaque ? 0 : item.material.opacity);
      uniforms.sMatcapSampler.bind(matcapTexture, webGL.samplers.samplerBilinearClampNoMips);
      bindMorphTargets(uniforms, morph);
      placeMesh(uniforms, item, info.viewProjMatrix, morph);
      // Nothing is culled, yet the winding still decides what the shader sees in `gl_FrontFacing`.
      webGL.state.setWinding(item.worldMatrixDeterminant);
      drawGeometry(webGL, geometryBuffer, "TRIANGLES");
    }
  }

  dispose(): void {
    this.shader.dispose();
  }
}
