/*
 * Shades a list of PBR items with the shader variants that compileShader has prepared for them. A
 * variant has to be stored in an item's data.colorShader before render sees the item, as render
 * uses it without compiling. render applies the depth, blend and stencil state once, packs the
 * scene's lights, then walks the items in runs that share render data. Frame values are set anew
 * when the program changes, material values once per run, highlight and placement once per item,
 * so items of equal data and program are cheapest side by side.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import { BLEND, type DrawState } from "../../gl/drawState";
import type { RenderTarget2D, RenderTarget2DArray } from "../../gl/renderTargets";
import type { ShaderProgram, ShaderSources, Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderTrianglesItemPBR } from "../../scene/renderItems";
import { encodeSubsurfaceIndex } from "../depth/depthDrawer";
import { bindLightmap, LIGHTMAP_UNIFORMS } from "../lightmapUniforms";
import { type ColorShaderRequest, createColorPassDefines, setColorPassDefines } from "./colorPassDefines";
import { LIGHT_UNIFORMS, LightArrays } from "./lightArrays";
import { getLinearColors } from "./linearColors";
import PBR_FRAGMENT_SHADER from "./pbr.frag.glsl?raw";
import pbrLights from "./pbrLights.glsl?raw";
import pbrRefraction from "./pbrRefraction.glsl?raw";
import {
  bindSurface,
  bindSurroundings,
  bindView,
  drawSurface,
  getMappingSign,
  PBR_VERTEX_SHADER,
  SURFACE_CHUNKS,
  SURFACE_UNIFORMS,
} from "./pbrSurface";
import pbrUpsampling from "./pbrUpsampling.glsl?raw";

export type { ColorShaderRequest };

const UNIFORMS = [
  ...SURFACE_UNIFORMS,
  ...LIGHT_UNIFORMS,
  ...LIGHTMAP_UNIFORMS,
  "sLtc",
  "sShadowMaps",
  "sSoftShadows",
  "uEnvShadowMatrix",
  "uEnvShadowDirection_shadowIntensity",
  "sSSAO",
  "sSSR",
  "uCalcSSR",
  "sHalfResDepth",
  "sHalfResTriNormal",
  "uInvHalfResolution_halfPixel",
  "uInvResolution",
  "sRefractionBackFaceDepthTexture",
  "uFading_nearPlane_density",
  "uExposure",
  "uFresnelIntensity",
  "sIridescence",
  "uRefraction_invIOR_Thickness",
  "uRefractionColor_depth",
  "uCcTint",
  "uSSSIndex",
  "uHighlightColor",
] as const;
type Name = (typeof UNIFORMS)[number];
export type ColorPassUniform = Name;
export type ColorShader = ShaderProgram<Name>;

const COLOR_PASS_SOURCES: ShaderSources<Name> = {
  vertex: PBR_VERTEX_SHADER,
  fragment: PBR_FRAGMENT_SHADER,
  uniforms: UNIFORMS,
  chunks: { ...SURFACE_CHUNKS, pbrLights, pbrRefraction, pbrUpsampling },
};

/** What earlier passes have drawn. What the items' variants don't read can be left out. */
export interface ColorPassInputs {
  halfResDepth?: RenderTarget2D | null;
  halfResTriNormal?: RenderTarget2D | null;
  refractionBackFaceDepth?: RenderTarget2D | null;
  /** Without it, transparent items trace their own reflections. */
  ssrResult?: RenderTarget2D | null;
  /** What lies behind transparent items. */
  reflectionRefractionColor?: RenderTarget2D | null;
  reflectionRefractionDepth?: RenderTarget2D | null;
  /** The blurriest level of that colour, when it isn't the last mip level. */
  maxRefractionLod?: number | null;
  shadowMaps?: RenderTarget2DArray | null;
  softShadows?: RenderTarget2DArray | null;
  ssao?: RenderTarget2D | null;
}

export interface ColorPassOptions {
  /**
   * Picks the depth test together with the frame's order-independent transparency; it doesn't
   * switch blending on, which is the part of the blend option.
   */
  transparent?: boolean;
  /** Draws only inside the mask of a clipping plane. */
  clippingPlaneCaps?: boolean;
  blend?: boolean;
  /** The target's alpha is transmittance, so a surface that is drawn without blending covers it with 0. */
  alphaMultiplier: number;
}

/** Shades PBR items into the bound target, over the depth that the depth pass has left there. */
export class ColorPassPBR {
  /** A choice of the host for all its viewers. 1 blends the finished colour towards an item's highlight, 2 adds the highlight to its diffuse light. */
  static highlightMode: 1 | 2 = 1;

  private readonly shader: ShaderVariants<Name>;
  private readonly defines = createColorPassDefines();
  private readonly lights = new LightArrays();
  /**
   * Depth is never written, so the values of the depth pass stay as they are for the equal test of
   * later draws. The mapped type lifts readonly, so that render can change the object in place.
   */
  private readonly drawState: { -readonly [Key in keyof DrawState]: DrawState[Key] } = { depthWrite: false };

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, COLOR_PASS_SOURCES);
  }

  /**
   * Reaches only variants requested afterwards: a shader already stored in an item's data keeps
   * the mode it was compiled with.
   */
  static setHighlightMode(additive: boolean): void {
    ColorPassPBR.highlightMode = additive ? 2 : 1;
  }

  static getHighlightMode(): boolean {
    return ColorPassPBR.highlightMode === 2;
  }

  /** Returns the variant for an item's `data.colorShader`, without waiting for the compiler. */
  compileShader(info: RenderInfo, request: ColorShaderRequest): ColorShader {
    setColorPassDefines(this.defines, this.webGL, info, request);
    this.defines.HIGHLIGHT = ColorPassPBR.highlightMode;
    return this.shader.compile(this.defines);
  }

  render(
    items: readonly RenderTrianglesItemPBR[],
    info: RenderInfo,
    inputs: Readonly<ColorPassInputs>,
    options: Readonly<ColorPassOptions>,
  ): void {
    if (items.length === 0) return;
    const { webGL, drawState } = this;
    // Sorted transparent items have no depth of their own to meet.
    drawState.depthTest = options.transparent && !info.orderIndependentTransparency ? "lequal" : "equal";
    // Blend and stencil are assigned in every call, even to null and undefined, because the object
    // still holds the choice of the previous call.
    drawState.blend = options.blend ? BLEND.over : null;
    drawState.stencil = options.clippingPlaneCaps ? "inside" : undefined;
    webGL.state.apply(drawState);
    this.lights.pack(info.scene);

    let program: ColorShader | null = null;
    // The inner loop moves i on, and by at least one, since the first item matches its own data.
    // Items with data A, A, B take two rounds: surface and material are bound at 0 and 2, with
    // three draws in all.
    for (let i = 0; i < items.length; ) {
      const { data, material } = items[i];
      const shader = data.colorShader as ColorShader; // compiled before any pass runs
      const uniforms = shader.use();
      // Uniform values belong to a program, so the frame is set again whenever the program differs
      // from the one before. For runs with shaders P, P, Q, P that is three times, the last one
      // although P had been set already.
      if (shader !== program) this.bindFrame(uniforms, info, inputs);
      program = shader;
      bindSurface(webGL, uniforms, items[i], options.clippingPlaneCaps ?? false, options.alphaMultiplier);
      this.bindMaterial(uniforms, items[i], info);

      const mappingSign = getMappingSign(material, data);
      for (; i < items.length && items[i].data === data; i++) {
        // The uniform keeps the value of the item before, so an item without a highlight has to
        // reset it.
        const { highlight } = items[i];
        if (highlight) uniforms.uHighlightColor.setVector(highlight);
        else uniforms.uHighlightColor.set(0);
        drawSurface(webGL, uniforms, items[i], info, mappingSign);
      }
    }
  }

  dispose(): void {
    this.shader.dispose();
  }

  /**
   * Sets what all items of a pass have in common. It needs its program in use and the lights
   * packed, and it passes absent inputs on to bind instead of skipping them.
   */
  private bindFrame(u: Uniforms<Name>, info: RenderInfo, inputs: Readonly<ColorPassInputs>): void {
    const behind = inputs.reflectionRefractionColor;
    // An explicit level wins, even 0. Otherwise it is the last mip level, 8 for a target with 9 of
    // them, or 0 when there is no image behind.
    bindView(this.webGL, u, info, inputs.maxRefractionLod ?? (behind ? behind.mipmapCount - 1 : 0));
    bindSurroundings(this.webGL, u, behind, inputs.reflectionRefractionDepth);
    u.sRefractionBackFaceDepthTexture.bind(inputs.refractionBackFaceDepth);

    this.lights.upload(u);
    u.sLtc.bind(info.ltcTexture);
    u.sShadowMaps.bind(inputs.shadowMaps);
    u.sSoftShadows.bind(inputs.softShadows);
    const { envShadowViewProjMatrix, envShadowDirection: direction } = info;
    if (envShadowViewProjMatrix && direction) {
      u.uEnvShadowMatrix.setMatrix(envShadowViewProjMatrix);
      u.uEnvShadowDirection_shadowIntensity.set(
        direction.x,
        direction.y,
        direction.z,
        info.envShadowIntensity,
      );
    }

    u.sSSAO.bind(inputs.ssao);
    u.sSSR.bind(inputs.ssrResult);
    u.uCalcSSR.set(!inputs.ssrResult);
    u.sHalfResDepth.bind(inputs.halfResDepth);
    u.sHalfResTriNormal.bind(inputs.halfResTriNormal);
    const { x: width, y: height } = info.resolution;
    // Sizes are halved and rounded down, but to no less than 1, which keeps a frame one pixel wide
    // from dividing by 0. A width of 1921 gives texels of 1/960 and half texels of 1/1920.
    const texelX = 1 / Math.max(width >> 1, 1);
    const texelY = 1 / Math.max(height >> 1, 1);
    u.uInvHalfResolution_halfPixel.set(texelX, texelY, texelX / 2, texelY / 2);
    u.uInvResolution.set(1 / width, 1 / height);

    u.uFading_nearPlane_density.set(info.fadingNearPlane, info.fadingDensity);
    u.uExposure.set(info.exposure);
    u.uFresnelIntensity.set(info.settings.twoRendererSettings.renderSettings.fresnelIntensity);
  }

  /** The part of a material that the reflection trace has no use for. */
  private bindMaterial(u: Uniforms<Name>, item: RenderTrianglesItemPBR, info: RenderInfo): void {
    const { samplers } = this.webGL;
    const { material, data } = item;
    const { absorption, clearcoatTint } = getLinearColors(material);
    // The index goes in inverted, 1.5 as about 0.667, which is the ratio for light that enters
    // from air.
    u.uRefraction_invIOR_Thickness.set(material.refract, 1 / material.IOR, material.thicknessValue);
    u.uRefractionColor_depth.set(absorption.x, absorption.y, absorption.z, material.refractAbsorptionDepth);
    u.uCcTint.setVector(clearcoatTint);
    // Read from the first item of a run, so items that share render data have to agree on it.
    u.uSSSIndex.set(encodeSubsurfaceIndex(item.subsurfaceIndex));
    u.sIridescence.bind(data.textures.iridescence, samplers.samplerBilinearClampNoMips);
    bindLightmap(this.webGL, u, item, info);
  }
}
