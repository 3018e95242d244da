/*
 * Works out the preprocessor switches that select a variant of the colour pass program from the
 * frame, the material and the request. One function creates a record with its effects off, the
 * other overwrites such a record in place. The order of the assignments matters, since later
 * switches read earlier ones: shadows depend on the light counts, absorption on refraction, the
 * lightmap on its preview. The sampler count reads the finished record and therefore comes last.
 */
import { BackgroundType } from "../../../materials/environment/bgOptions";
import { AlphaMode } from "../../../materials/materialEnums";
import type { MaterialPBR } from "../../../materials/materialPbr";
import type { RenderDataPBR } from "../../frame/renderData";
import type { RenderInfo } from "../../frame/renderInfo";
import type { WebGLContext } from "../../gl/webglContext";
import {
  COMMON_TEXTURES,
  OPTIONAL_TEXTURES,
  type SlotSampler,
  type TextureDefine,
} from "../../resources/materialTextures";
import type { MeshUniforms } from "../meshUniforms";
import type { ColorPassUniform } from "./colorPassPbr";
import { getProjectedGround } from "./pbrSurface";

/** What a variant of the colour pass depends on, besides the frame. */
export interface ColorShaderRequest {
  material: MaterialPBR;
  /** Only its flags and morph targets are read. */
  data: RenderDataPBR;
  /**
   * Takes effect only while the frame has a preview texture.
   */
  bakePreview: boolean;
  /** 0 without shadow maps. */
  invShadowMapSize: number;
  transparent: boolean;
  sss: boolean;
  /**
   * Also needs WebGL 2 and the effect's own setting.
   */
  ssr: boolean;
  jointCount: number;
  clippingPlaneCount: number;
  /**
   * Ignored in WebGL 1, where the switch stays 0.
   */
  morphTargetCount: number;
  /** The cap of a clipping plane, which no lightmap was baked for. */
  cap?: boolean;
}

/** What WebGL 2 guarantees to a fragment program. */
const MAX_FRAGMENT_SAMPLERS = 16;
/** With fewer, WebGL 1 does without the lookup tables and the back faces of refracting items. */
const UNITS_FOR_TABLES = 11;

/** The switches of `pbr.vert.glsl` and `pbr.frag.glsl`. */
export function createColorPassDefines() {
  // The type of the record is derived from these values, so a new switch has to be added here
  // first, and then in `setColorPassDefines`, or it keeps this value.
  return {
    SHADOWS_RECTANGLE_LIGHT_COUNT: 0,
    RECTANGLE_LIGHT_COUNT: 0,
    SHADOWS_SPHERE_LIGHT_COUNT: 0,
    SPHERE_LIGHT_COUNT: 0,
    SHADOWS_SPOT_LIGHT_COUNT: 0,
    SPOT_LIGHT_COUNT: 0,
    SHADOWS_DIRECTIONAL_LIGHT_COUNT: 0,
    DIRECTIONAL_LIGHT_COUNT: 0,
    SSS: false,
    SSR: false,
    TRANSPARENT: false,
    SSAO: false,
    FADING: false,
    SOFT_SHADOWS: false,
    ENV_SHADOW: false,
    TRANSPARENT_BACKGROUND: false,
    ABSORPTION_FROM_BACKFACE: false,
    INTEGRATED_BRDF: false,
    INV_SHADOW_MAP_SIZE: 0,
    PROJECTED_GROUND: false,
    NO_ENVIRONMENT: false,
    ALPHA_CUTOFF: false,
    CLEARCOAT: false,
    LIGHTMAP: false,
    LIGHTMAP_PREVIEW: false,
    LIGHTMAP_RGBE: false,
    SHADOW_CATCHER: false,
    SEPARATE_COLOR_OPACITY: false,
    SEPARATE_NORMAL_REFLECTIVITY: false,
    SEPARATE_ROUGHNESS_METALNESS: false,
    SEPARATE_EMISSION_THICKNESS: false,
    AO_UV_TRANSFORMATION: false,
    LIGHTMAP_UV_TRANSFORMATION: false,
    HIGHLIGHT: 1,
    HEIGHT_MAP: false,
    CLIPPING_PLANE_COUNT: 0,
    WEBXR_ENVIRONMENT: false,
    JOINTS: 0,
    MORPH_TARGETS: 0,
    MORPH_STRIDE: 1,
    MORPH_TARGETS_HAS_NORMALS: false,
    LTC_TABLE: false,
    SEPARATE_SAMPLERS: false,
    TEXTURED: false,
    REFRACTION: false,
    ...(Object.fromEntries(OPTIONAL_TEXTURES.map(({ define }) => [define, false])) as Record<
      TextureDefine,
      boolean
    >),
  };
}
export type ColorPassPBRDefines = ReturnType<typeof createColorPassDefines>;

/**
 * Goes by the name alone: a uniform that begins with a small s counts as a sampler.
 */
type Sampler = Extract<ColorPassUniform, `s${string}`>;
/**
 * What remains must have an entry in `FRAME_SAMPLERS`, or the `satisfies` there fails to compile.
 * Samplers among the mesh uniforms are left out of the count.
 */
type FrameSampler = Exclude<Sampler, SlotSampler | keyof MeshUniforms>;

const always = () => true;
const isUpsampling = (d: ColorPassPBRDefines) => d.SSAO || d.SOFT_SHADOWS;
const isTransparent = (d: ColorPassPBRDefines) => d.TRANSPARENT;

/** When the fragment program reads each sampler that doesn't belong to a slot of the material. */
const FRAME_SAMPLERS = Object.values({
  sEnvSpecular: always,
  // Shares one unit with the lightmap, as exactly one of the two is read. The same goes for the
  // hard and the soft shadow maps below.
  sEnvDiffuse: (d) => !d.LIGHTMAP,
  sLightmap: (d) => d.LIGHTMAP,
  sEnvIntegratedBDRF: always,
  sLtc: always,
  sShadowMaps: (d) => !d.SOFT_SHADOWS,
  sSoftShadows: (d) => d.SOFT_SHADOWS,
  sHalfResDepth: isUpsampling,
  sHalfResTriNormal: isUpsampling,
  sReflectionRefractionTexture: isTransparent,
  sReflectionRefractionDepthTexture: isTransparent,
  sRefractionBackFaceDepthTexture: isTransparent,
  sSSAO: (d) => d.SSAO,
  sSSR: (d) => d.SSR,
} satisfies Record<FrameSampler, (d: ColorPassPBRDefines) => boolean>);

/** Fills in all but `HIGHLIGHT`. */
export function setColorPassDefines(
  d: ColorPassPBRDefines,
  webGL: WebGLContext,
  info: RenderInfo,
  request: ColorShaderRequest,
): void {
  const { scene } = info;
  const { material, data, transparent } = request;
  const { ssrSettings, ssaoSettings, pcssSettings } = info.settings.twoRendererSettings;
  const isWebGL2 = webGL.gl2 !== null;
  const hasTables = webGL.gl_maxCombinedTextureImageUnits >= UNITS_FOR_TABLES;
  // Screen-space effects need a surface that has a depth image of its own.
  const hasOwnDepth = !transparent || info.orderIndependentTransparency;

  d.SHADOWS_RECTANGLE_LIGHT_COUNT = scene.shadowsRectangleLights.length;
  d.RECTANGLE_LIGHT_COUNT = scene.rectangleLights.length;
  d.SHADOWS_SPHERE_LIGHT_COUNT = scene.shadowsSphereLights.length;
  d.SPHERE_LIGHT_COUNT = scene.sphereLights.length;
  d.SHADOWS_SPOT_LIGHT_COUNT = scene.shadowsSpotLights.length;
  d.SPOT_LIGHT_COUNT = scene.spotLights.length;
  d.SHADOWS_DIRECTIONAL_LIGHT_COUNT = scene.shadowsDirectionalLights.length;
  d.DIRECTIONAL_LIGHT_COUNT = scene.directionalLights.length;
  // With the table still null, the lights get a program that does without it, and another one once
  // it is there.
  d.LTC_TABLE = hasTables && info.ltcTexture !== null;
  // Has to be set before `hasShadows` reads it.
  d.ENV_SHADOW = isWebGL2 && info.envShadowViewProjMatrix !== null;
  // A switch that a variant has no use for stays off, or it would compile the same program once more.
  const hasShadows =
    d.ENV_SHADOW ||
    d.SHADOWS_RECTANGLE_LIGHT_COUNT + d.SHADOWS_SPHERE_LIGHT_COUNT > 0 ||
    d.SHADOWS_SPOT_LIGHT_COUNT + d.SHADOWS_DIRECTIONAL_LIGHT_COUNT > 0;
  d.SOFT_SHADOWS = isWebGL2 && hasShadows && pcssSettings.isUsed() && hasOwnDepth;
  // Soft shadows don't use the size, so a change of resolution gives them no new variant. Hard
  // shadows in a map of 2048 texels get 1 / 2048.
  d.INV_SHADOW_MAP_SIZE = hasShadows && !d.SOFT_SHADOWS ? request.invShadowMapSize : 0;

  d.SSS = request.sss && hasOwnDepth;
  d.SSR = isWebGL2 && ssrSettings.isUsed() && request.ssr;
  // Stricter than `hasOwnDepth`: a transparent item gets no occlusion even with order-independent
  // transparency.
  d.SSAO = isWebGL2 && ssaoSettings.isUsed() && !transparent;
  d.TRANSPARENT = transparent;
  // An opaque item doesn't refract, whatever its material says, and the two switches that build on
  // this one then stay off too.
  d.REFRACTION = transparent && material.refract > 0;
  d.FADING = info.fadingDensity > 0;
  d.TRANSPARENT_BACKGROUND = d.REFRACTION && info.backgroundType === BackgroundType.NONE;
  d.ABSORPTION_FROM_BACKFACE = d.REFRACTION && hasTables && info.orderIndependentTransparency;
  d.INTEGRATED_BRDF = hasTables;
  d.PROJECTED_GROUND = getProjectedGround(info) !== null;
  d.WEBXR_ENVIRONMENT = info.envXRRotation !== null;
  // An environment estimated by WebXR stands in for the image, so this needs both to be absent.
  d.NO_ENVIRONMENT = !d.WEBXR_ENVIRONMENT && info.settings.background.hdrOptions.hdrImage === null;

  d.ALPHA_CUTOFF = material.alphaMode === AlphaMode.MASK;
  d.TEXTURED = data.textured;
  // Must precede the sampler count, which reads these switches.
  for (const { define, find } of OPTIONAL_TEXTURES) d[define] = find(material) !== null;
  d.CLEARCOAT = material.clearcoat > 0;
  d.SHADOW_CATCHER = material.shadowCatcher;
  d.LIGHTMAP_PREVIEW = request.bakePreview && info.lightmapPreviewTexture !== null;
  // The preview wins over the material's own settings, and it applies to a cap as well; `cap` only
  // rules out the material's own lightmap.
  d.LIGHTMAP =
    d.LIGHTMAP_PREVIEW ||
    (!request.cap && material.lightmapEnabled && material.lightmapConfig.texture !== null);
  d.LIGHTMAP_RGBE = data.lightmapRGBE;
  d.SEPARATE_COLOR_OPACITY = data.separateColorOpacity;
  d.SEPARATE_NORMAL_REFLECTIVITY = data.separateNormalReflectivity;
  d.SEPARATE_ROUGHNESS_METALNESS = data.separateRoughnessMetalness;
  d.SEPARATE_EMISSION_THICKNESS = data.separateEmissionThickness;
  d.AO_UV_TRANSFORMATION = data.aoUvTransformation;
  d.LIGHTMAP_UV_TRANSFORMATION = data.lightmapUvTransformation;

  d.HEIGHT_MAP = isWebGL2 && material.heightConfig.texture !== null;
  d.CLIPPING_PLANE_COUNT = request.clippingPlaneCount;
  d.JOINTS = request.jointCount;
  d.MORPH_TARGETS = isWebGL2 ? request.morphTargetCount : 0;
  // Without morph data the stride falls back to its initial 1, so such items share a variant.
  d.MORPH_STRIDE = data.morph?.stride ?? 1;
  d.MORPH_TARGETS_HAS_NORMALS = data.morph?.hasNormals ?? false;

  // Rather than fail to link, the second slot of a pair takes the wrap mode of the first.
  d.SEPARATE_SAMPLERS = isWebGL2 && hasRoomForSeparateSamplers(d);
}

/** Whether each slot that needs a sampler of its own can have one. */
function hasRoomForSeparateSamplers(d: ColorPassPBRDefines): boolean {
  // The plus turns each switch into 0 or 1, one further sampler for each pair that has to be
  // split.
  let count = +d.SEPARATE_COLOR_OPACITY + +d.SEPARATE_NORMAL_REFLECTIVITY + +d.SEPARATE_ROUGHNESS_METALNESS;
  // Unlike the other three pairs, this texture is optional, so a split counts only if the texture
  // is there.
  if (d.EMISSION_THICKNESS) count += +d.SEPARATE_EMISSION_THICKNESS;
  // Nothing has to be split, so the total doesn't matter.
  if (count === 0) return true;
  count += COMMON_TEXTURES.length;
  for (const { define } of OPTIONAL_TEXTURES) if (d[define]) count++;
  for (const isRead of FRAME_SAMPLERS) if (isRead(d)) count++;
  // All pairs are split or none. An opaque item without lightmap or screen-space effects reads
  // five frame samplers, which leaves 11 for its textures and the splits; transparency takes three
  // more.
  return count <= MAX_FRAGMENT_SAMPLERS;
}
