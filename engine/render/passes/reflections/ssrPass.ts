/*
 * Draws reflecting meshes a second time with the PBR vertex shader and a fragment shader that
 * traces rays through the colour and depth passed in. `render` walks the items in order and
 * changes program, frame uniforms and surface bindings only where an item differs from the one
 * before, so sorted items cost less. The caller binds the targets first, with the depth of the
 * same items already in them. `denoiser` is a separate call because it works on whole textures and
 * binds targets of its own.
 */
import { AlphaMode } from "../../../materials/materialEnums";
import type { RenderDataPBR } from "../../frame/renderData";
import type { RenderInfo } from "../../frame/renderInfo";
import type { DrawState } from "../../gl/drawState";
import type { RenderTarget2D } from "../../gl/renderTargets";
import type { Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderTrianglesItemPBR } from "../../scene/renderItems";
import {
  bindSurface,
  bindSurroundings,
  bindView,
  drawSurface,
  getMappingSign,
  getProjectedGround,
  PBR_VERTEX_SHADER,
  SURFACE_CHUNKS,
  SURFACE_UNIFORMS,
} from "../shading/pbrSurface";
import { SSRDenoiser, type SSRDenoiserTargets } from "./ssrDenoiser";
import SSR_TRACE_FRAGMENT_SHADER from "./ssrTrace.frag.glsl?raw";

/**
 * `as const` keeps the literal names, from which `Name` is built, so that a misspelt uniform is a
 * type error.
 */
const UNIFORMS = [...SURFACE_UNIFORMS, "uOldViewMatrix", "uOldProjectionMatrix"] as const;
type Name = (typeof UNIFORMS)[number];

/**
 * Only the fragments whose depth equals the stored one pass, so hidden surfaces trace no rays. The
 * vertex positions must therefore match those of the earlier depth drawing exactly.
 */
const VISIBLE: DrawState = { depthTest: "equal", depthWrite: false };
const VISIBLE_IN_MASK: DrawState = { ...VISIBLE, stencil: "inside" };

export interface SSRTraceInputs {
  /** What the rays are traced through, as the previous frame's camera saw it. */
  readonly depth: RenderTarget2D | null;
  readonly color: RenderTarget2D | null;
  /** The item is the cap of a clipping plane, and is drawn inside its mask. */
  readonly clipped?: boolean;
}

/**
 * Screen-space reflections. `render` draws the reflecting items into the bound pair of targets (reflection and blur
 * factor; normal and roughness), over their depth. `denoiser` turns that into what the colour pass adds.
 */
export class SSRPass {
  private readonly shader: ShaderVariants<Name>;
  private readonly denoisers: SSRDenoiser;
  /**
   * One object reused for each choice of variant, to avoid an allocation per item. `selectVariant`
   * has to assign every entry that can vary, or the value of the previous item would carry over;
   * `SEPARATE_SAMPLERS` is constant and stays true.
   */
  private readonly defines = {
    PROJECTED_GROUND: false,
    ALPHA_CUTOFF: false,
    CLEARCOAT: false,
    SEPARATE_COLOR_OPACITY: false,
    SEPARATE_NORMAL_REFLECTIVITY: false,
    SEPARATE_ROUGHNESS_METALNESS: false,
    AO_UV_TRANSFORMATION: false,
    JOINTS: 0,
    HEIGHT_MAP: false,
    CLIPPING_PLANE_COUNT: 0,
    MORPH_TARGETS: 0,
    MORPH_STRIDE: 1,
    MORPH_TARGETS_HAS_NORMALS: false,
    SEPARATE_SAMPLERS: true,
    TEXTURED: false,
  };

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, {
      vertex: PBR_VERTEX_SHADER,
      fragment: SSR_TRACE_FRAGMENT_SHADER,
      uniforms: UNIFORMS,
      chunks: SURFACE_CHUNKS,
    });
    this.denoisers = new SSRDenoiser(webGL);
  }

  render(items: readonly RenderTrianglesItemPBR[], info: RenderInfo, inputs: SSRTraceInputs): void {
    if (items.length === 0) return;
    const { webGL } = this;
    const { clipped = false } = inputs;
    webGL.state.apply(clipped ? VISIBLE_IN_MASK : VISIBLE);
    let data: RenderDataPBR | null = null;
    let uniforms: Uniforms<Name> | null = null;
    let mappingSign = 1;
    for (const item of items) {
      if (!item.ssr) continue;
      // Neighbouring items with the same `data` share the variant, the surface bindings and the
      // mapping sign, so they must agree on material, joint count and clipping planes. `data`
      // starts as null, and the test of `uniforms` makes sure that the first reflecting item sets
      // everything up.
      if (uniforms === null || item.data !== data) {
        data = item.data;
        const previous: Uniforms<Name> | null = uniforms;
        uniforms = this.selectVariant(item, info);
        // Compares with the previous variant only: in the order A, B, A the frame uniforms are
        // bound three times, while in A, A, B they are bound twice.
        if (uniforms !== previous) this.bindFrame(uniforms, info, inputs);
        bindSurface(webGL, uniforms, item, clipped, 1);
        mappingSign = getMappingSign(item.material, data);
      }
      drawSurface(webGL, uniforms, item, info, mappingSign);
    }
  }

  denoiser(info: RenderInfo, targets: SSRDenoiserTargets): void {
    this.denoisers.render(info, targets);
  }

  dispose(): void {
    this.shader.dispose();
    this.denoisers.dispose();
  }

  private selectVariant(item: RenderTrianglesItemPBR, info: RenderInfo): Uniforms<Name> {
    const { defines } = this;
    const { material, data } = item;
    defines.PROJECTED_GROUND = getProjectedGround(info) !== null;
    defines.CLEARCOAT = material.clearcoat > 0;
    defines.ALPHA_CUTOFF = material.alphaMode === AlphaMode.MASK && !defines.CLEARCOAT;
    defines.TEXTURED = data.textured;
    defines.SEPARATE_COLOR_OPACITY = data.separateColorOpacity;
    defines.SEPARATE_NORMAL_REFLECTIVITY = data.separateNormalReflectivity;
    defines.SEPARATE_ROUGHNESS_METALNESS = data.separateRoughnessMetalness;
    defines.AO_UV_TRANSFORMATION = data.aoUvTransformation;
    // The number of matrices is compiled into the shader, so skinned meshes with 20 and 30 joints
    // use two variants, and a mesh without a skeleton gets 0.
    defines.JOINTS = item.jointMatrices?.length ?? 0;
    defines.HEIGHT_MAP = material.heightConfig.texture !== null;
    defines.CLIPPING_PLANE_COUNT = item.clippingPlanes.length;
    defines.MORPH_TARGETS = data.morph?.morphTargetCount ?? 0;
    defines.MORPH_STRIDE = data.morph?.stride ?? 1;
    defines.MORPH_TARGETS_HAS_NORMALS = data.morph?.hasNormals ?? false;
    return this.shader.use(defines);
  }

  private bindFrame(uniforms: Uniforms<Name>, info: RenderInfo, inputs: SSRTraceInputs): void {
    bindView(this.webGL, uniforms, info, 0);
    bindSurroundings(this.webGL, uniforms, inputs.color, inputs.depth);
    // Where no earlier camera is recorded, the current one stands in, as if the camera had not
    // moved.
    uniforms.uOldViewMatrix.setMatrix(info.oldViewMatrix ?? info.viewMatrix);
    uniforms.uOldProjectionMatrix.setMatrix(info.oldProjMatrix ?? info.projMatrix);
  }
}
