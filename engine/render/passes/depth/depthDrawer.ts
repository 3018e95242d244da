import type { Matrix4 } from "../../../core/math";
import { AlphaMode } from "../../../materials/materialEnums";
import type { RenderDataPBR } from "../../frame/renderData";
import type { RenderTarget2D } from "../../gl/renderTargets";
import type { Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import {
  packClippingPlanes,
  setCombinedUvTransformUniform,
  setUvTransformUniform,
} from "../../gl/uniformHelpers";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderTrianglesItemPBR } from "../../scene/renderItems";
import { bindHeightMap, bindMorphTargets, MESH_UNIFORMS, placeMesh } from "../meshUniforms";
import DEPTH_VERTEX_SHADER from "./depth.vert.glsl?raw";

/** Which items lose the parts whose opacity is below a cutoff: all, none, or those of masked materials. */
export const AlphaCutoffMode = { Enabled: 1, Disabled: 2, FromMaterial: 3 } as const;
export type AlphaCutoffMode = (typeof AlphaCutoffMode)[keyof typeof AlphaCutoffMode];

/** The cutoff of materials that aren't masked: only what is invisible goes. */
export const MIN_OPACITY = 0.001;

const UNIFORMS = [
  ...MESH_UNIFORMS,
  "uViewMatrix",
  "uClippingPlanes",
  "sRefDepthTexture",
  "uMaxGap",
  "uSSSIndex",
  "sOpacity",
  "uOpacityUvTransformR0",
  "uOpacityUvTransformR1",
  "uAlphaCutoff_opacityValue",
] as const;
type Name = (typeof UNIFORMS)[number];

/** What sets one use of the depth programs apart from the others. */
export interface DepthStyle {
  readonly alphaCutoff: AlphaCutoffMode;
  /** The items are where light leaves the bodies that it has entered at the reference depth. */
  readonly isExit?: boolean;
  /** The view is that of a light. */
  readonly isLight?: boolean;
  /** Which faces of an item are left out. */
  cull(item: RenderTrianglesItemPBR): "back" | "front" | null;
  skips?(item: RenderTrianglesItemPBR): boolean;
}

/** Draws PBR items without shading them, for the depth pass and the shadow maps. */
export class DepthDrawer {
  /** Only what lies behind this depth is drawn. */
  refDepth: RenderTarget2D | null = null;
  /** When set, face normals in the space of this view are written to the colour target. */
  normalView: Matrix4 | null = null;

  private readonly shader: ShaderVariants<Name>;
  private readonly defines = {
    REF_DEPTH: false,
    EXIT: false,
    NORMAL: false,
    ALPHA_CUTOFF: false,
    JOINTS: 0,
    HEIGHT_MAP: false,
    CLIPPING_PLANE_COUNT: 0,
    MORPH_TARGETS: 0,
    MORPH_STRIDE: 1,
  };

  constructor(
    private readonly webGL: WebGLContext,
    fragment: string,
  ) {
    this.shader = new ShaderVariants(webGL, { vertex: DEPTH_VERTEX_SHADER, fragment, uniforms: UNIFORMS });
  }

  /** The caller has applied the depth and stencil state. */
  draw(items: readonly RenderTrianglesItemPBR[], viewProj: Matrix4, style: DepthStyle): void {
    const { gl, state } = this.webGL;
    const maxGap = getMaxGap(viewProj);
    let data: RenderDataPBR | null = null;
    let uniforms: Uniforms<Name> | null = null;
    for (let i = 0; i < items.length; i++) {
      const item = items[i];
      if (item.data !== data) {
        data = item.data;
        uniforms = this.beginRun(item, style);
      }
      if (uniforms === null) continue;
      uniforms.uMaxGap.set(item.decalLayer === 0 ? maxGap : 0);
      state.setWinding(item.worldMatrixDeterminant);
      state.setCull(style.cull(item));
      if (uniforms.uClippingPlanes.active)
        uniforms.uClippingPlanes.setArray(packClippingPlanes(item.clippingPlanes));
      placeMesh(uniforms, item, viewProj, data.morph, style.isLight);
      item.geometryBuffer.bindGeometry(item.geometryUV1Buffer);
      gl.drawArrays(gl.TRIANGLES, 0, item.geometryBuffer.getVertexCount());
    }
  }

  dispose(): void {
    this.shader.dispose();
  }

  /** Sets up for the items that share this one's render data. Null when nothing of them is to be drawn. */
  private beginRun(item: RenderTrianglesItemPBR, style: DepthStyle): Uniforms<Name> | null {
    const { webGL, defines, refDepth, normalView } = this;
    const { material, data } = item;
    const isMasked = material.alphaMode === AlphaMode.MASK;
    const cuts =
      style.alphaCutoff === AlphaCutoffMode.FromMaterial
        ? isMasked
        : style.alphaCutoff === AlphaCutoffMode.Enabled;
    const cutoff = isMasked ? material.alphaCutoff : MIN_OPACITY;
    if ((cuts && material.opacity < cutoff) || style.skips?.(item)) return null;

    const isWebGL2 = webGL.gl2 !== null;
    defines.REF_DEPTH = isWebGL2 && refDepth !== null;
    defines.EXIT = defines.REF_DEPTH && style.isExit === true;
    defines.NORMAL = isWebGL2 && normalView !== null;
    defines.ALPHA_CUTOFF = cuts && material.opacityConfig.texture !== null;
    defines.JOINTS = item.jointMatrices?.length ?? 0;
    defines.HEIGHT_MAP = isWebGL2 && material.heightConfig.texture !== null;
    defines.CLIPPING_PLANE_COUNT = item.clippingPlanes.length;
    defines.MORPH_TARGETS = data.morph?.morphTargetCount ?? 0;
    defines.MORPH_STRIDE = data.morph?.stride ?? 1;
    const uniforms = this.shader.use(defines);

    if (normalView !== null) uniforms.uViewMatrix.setMatrix(normalView);
    uniforms.sRefDepthTexture.bind(refDepth);
    uniforms.uSSSIndex.set(encodeSubsurfaceIndex(item.subsurfaceIndex));
    bindHeightMap(webGL, uniforms, material, data.heightTexture);
    bindMorphTargets(uniforms, data.morph);
    if (defines.ALPHA_CUTOFF) {
      const { wrapping, mapping } = material.opacityConfig;
      const { uOpacityUvTransformR0: r0, uOpacityUvTransformR1: r1 } = uniforms;
      if (data.separateColorOpacity) setCombinedUvTransformUniform(r0, r1, mapping, material.globalMapping);
      else setUvTransformUniform(r0, r1, material.globalMapping);
      uniforms.sOpacity.bind(data.textures.colorOpacity, webGL.samplers.getSamplerAnisotropic(wrapping));
      uniforms.uAlphaCutoff_opacityValue.set(cutoff, material.opacity);
    }
    return uniforms;
  }
}

/** The depth in which surfaces count as touching: in parallel views, that of a fifth of a millimetre. */
function getMaxGap({ elements: e }: Matrix4): number {
  return Math.min(0.00001, 0.1 * Math.hypot(e[2], e[6], e[10]));
}

/** The value that an 8-bit channel stores as exactly this index. */
export function encodeSubsurfaceIndex(index: number): number {
  return (index + 0.01) / 255;
}
