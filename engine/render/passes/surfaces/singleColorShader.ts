/*
 * Fills the shapes of the given items with one colour, as triangles or lines. For each item,
 * `render` selects a program by skinning, morphing and the presence of a material, then binds what
 * that program needs and draws. `bindOpacity` runs only for items with a material, where it
 * supplies the texture and threshold for the cut-outs.
 */
import type { Matrix4, Vector4 } from "../../../core/math";
import { AlphaMode } from "../../../materials/materialEnums";
import type { MaterialPBR } from "../../../materials/materialPbr";
import type { SelectionRenderItem } from "../../frame/outlineSettings";
import type { RenderDataPBR } from "../../frame/renderData";
import type { DrawState } from "../../gl/drawState";
import type { Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import {
  packClippingPlanes,
  setCombinedUvTransformUniform,
  setUvTransformUniform,
} from "../../gl/uniformHelpers";
import type { WebGLContext } from "../../gl/webglContext";
import { MIN_OPACITY } from "../depth/depthDrawer";
import { drawGeometry, type Primitive } from "../drawGeometry";
import { bindMorphTargets, MESH_UNIFORMS, MeshDefines, placeMesh } from "../meshUniforms";
import fragment from "./singleColor.frag.glsl?raw";
import vertex from "./singleColor.vert.glsl?raw";

const UNIFORMS = [
  ...MESH_UNIFORMS,
  "uClippingPlanes",
  "uColor",
  "sOpacity",
  "uAlphaCutoff",
  "uOpacityUvTransformR0",
  "uOpacityUvTransformR1",
] as const;

/** Draws the silhouettes of an outline layer, without depth test. Items with a material keep its cut-outs. */
export class SingleColorShader {
  private readonly shader;
  private readonly defines = Object.assign(new MeshDefines(), { ALPHA_CUTOFF: false });

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
  }

  /** The colour is written as it is. With a stencil, the backs of the items are drawn inside it. */
  render(
    color: Vector4,
    items: readonly SelectionRenderItem[],
    viewProj: Matrix4,
    primitive: Primitive,
    { blend = null, stencil = null }: Pick<DrawState, "blend" | "stencil"> = {},
  ): void {
    const { webGL, defines } = this;
    if (items.length === 0) return;
    webGL.state.apply({ blend, stencil });
    for (const item of items) {
      const { material } = item;
      // Lines are drawn without morph targets. The same value goes to the defines, the binding and
      // the placement, which have to agree.
      const morph = primitive === "TRIANGLES" ? item.data.morph : null;
      defines.ALPHA_CUTOFF = material !== null;
      const uniforms = this.shader.use(defines.select(item, morph));
      uniforms.uColor.setVector(color);
      if (material !== null) this.bindOpacity(uniforms, material, item.data);
      // Skips the packing when the selected program has no use for the planes.
      if (uniforms.uClippingPlanes.active)
        uniforms.uClippingPlanes.setArray(packClippingPlanes(item.clippingPlanes));
      bindMorphTargets(uniforms, morph);
      placeMesh(uniforms, item, viewProj, morph);
      webGL.state.setWinding(item.worldMatrixDeterminant);
      // A stencil overrides `doubleSided`: fronts are then culled even on items that otherwise
      // show both sides.
      webGL.state.setCull(stencil ? "front" : item.doubleSided ? null : "back");
      drawGeometry(webGL, item.geometryBuffer, primitive);
    }
  }

  dispose(): void {
    this.shader.dispose();
  }

  private bindOpacity(
    uniforms: Uniforms<(typeof UNIFORMS)[number]>,
    material: MaterialPBR,
    data: RenderDataPBR,
  ): void {
    const { wrapping, mapping } = material.opacityConfig;
    const { uOpacityUvTransformR0: r0, uOpacityUvTransformR1: r1 } = uniforms;
    // A separate texture has a mapping of its own, which is combined with the global one;
    // otherwise only the global mapping applies.
    if (data.separateColorOpacity) setCombinedUvTransformUniform(r0, r1, mapping, material.globalMapping);
    else setUvTransformUniform(r0, r1, material.globalMapping);
    uniforms.sOpacity.bind(data.textures.colorOpacity, this.webGL.samplers.getSamplerAnisotropic(wrapping));
    // Other alpha modes still get a small threshold, so that almost invisible parts leave no
    // silhouette.
    const cutoff = material.alphaMode === AlphaMode.MASK ? material.alphaCutoff : MIN_OPACITY;
    // Dividing here spares the shader the multiplication by opacity. With a cutoff of 0.5 and an
    // opacity of 0.8, texture alpha has to reach 0.625, since 0.625 * 0.8 = 0.5. An opacity of 0
    // would divide by zero.
    uniforms.uAlphaCutoff.set(material.opacity > 0 ? cutoff / material.opacity : 2); // 2 is above every alpha
  }
}
