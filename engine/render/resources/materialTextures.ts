import type { MaterialPBR } from "../../materials/materialPbr";
import { type Channel, TextureSource, TextureType } from "../../textures/settings/textureChannels";
import { type TextureConfig, WrapMode } from "../../textures/settings/textureConfig";
import type { RenderDataPBR } from "../frame/renderData";
import type { TextureCache } from "./textureCache";

// The slots of a PBR material are packed into few textures, because a fragment shader is only sure of 16 samplers.

const { Red, Green, Blue, Alpha, Luminance } = TextureSource;
const { Color, NormalMap } = TextureType;
const ONE: Channel = { source: TextureSource.One };
const HALF: Channel = { source: TextureSource.Half };

/** Without a texture in any of these, shaders skip all their lookups. One switch for all keeps the variants few. */
const SURFACE_SLOTS = [
  "colorConfig",
  "opacityConfig",
  "normalConfig",
  "reflectivityConfig",
  "ambientOcclusionConfig",
  "roughnessConfig",
  "metalnessConfig",
] as const;

/** A slot without a texture gives 1. */
function channel(slot: TextureConfig, source: TextureSource): Channel {
  return slot.texture === null ? ONE : { texture: slot.texture, filters: slot.filters, type: Color, source };
}

function filtered(cache: TextureCache, slot: TextureConfig, type: TextureType = Color) {
  return cache.getTexture(slot.texture, slot.filters, type, slot.wrapping);
}

/** For one texture that fills several slots, whose filters may differ. */
function unfiltered(cache: TextureCache, slot: TextureConfig, type: TextureType = Color): WebGLTexture {
  return cache.getTexture(slot.texture, null, type, slot.wrapping).texture;
}

/** The colours of one slot with the alpha from another, at least one of which has a texture. */
function pack(
  cache: TextureCache,
  rgb: TextureConfig,
  type: TextureType,
  alpha: TextureConfig,
  from: TextureSource,
) {
  const alphaChannel = channel(alpha, from);
  if (rgb.texture !== null) {
    const image = { texture: rgb.texture, filters: rgb.filters, type };
    return cache.combineTexturesRGB_A(image, alphaChannel, rgb.wrapping).texture;
  }
  const neutral = type === NormalMap ? HALF : ONE;
  return cache.combineTextures([neutral, neutral, ONE, alphaChannel], alpha.wrapping).texture;
}

export function getColorOpacityTexture(cache: TextureCache, material: MaterialPBR): WebGLTexture {
  const { colorConfig: color, opacityConfig: opacity } = material;
  if (color.texture === null && opacity.texture === null) return cache.getWhiteTexture();
  const fromRGB = material.useOpacityFromRGB();
  const servesAsItIs =
    opacity.texture === null
      ? color.texture?.hasWhiteAlpha()
      : color.texture === opacity.texture && !fromRGB && color.filters.equals(opacity.filters);
  return servesAsItIs
    ? filtered(cache, color).texture
    : pack(cache, color, Color, opacity, fromRGB ? Luminance : Alpha);
}

function getNormalReflectivityTexture(cache: TextureCache, material: MaterialPBR): WebGLTexture {
  const { normalConfig: normal, reflectivityConfig: reflectivity } = material;
  if (normal.texture === reflectivity.texture) return unfiltered(cache, normal, NormalMap);
  if (reflectivity.texture === null && normal.texture?.hasWhiteAlpha()) {
    return filtered(cache, normal, NormalMap).texture;
  }
  return pack(cache, normal, NormalMap, reflectivity, Luminance);
}

function getAORoughnessMetalnessTexture(cache: TextureCache, material: MaterialPBR): WebGLTexture {
  const { ambientOcclusionConfig: ao, roughnessConfig: roughness, metalnessConfig: metalness } = material;
  if (ao.texture === roughness.texture && ao.texture === metalness.texture) return unfiltered(cache, ao);
  const channels = [channel(ao, Red), channel(roughness, Green), channel(metalness, Blue), ONE] as const;
  return cache.combineTextures(channels, ao.wrapping).texture;
}

function getEmissionThicknessTexture(cache: TextureCache, material: MaterialPBR): WebGLTexture {
  const { emissionConfig: emission, thicknessConfig: thickness } = material;
  if (emission.texture === thickness.texture) return unfiltered(cache, emission);
  return pack(cache, emission, Color, thickness, Luminance);
}

export function setMaterialTextures(data: RenderDataPBR, material: MaterialPBR, cache: TextureCache): void {
  const { lightmapConfig, heightConfig, iridescenceConfig } = material;
  data.colorOpacityTexture = getColorOpacityTexture(cache, material);
  data.normalReflectivityTexture = getNormalReflectivityTexture(cache, material);
  data.aoRoughnessMetalnessTexture = getAORoughnessMetalnessTexture(cache, material);
  data.emissionThicknessTexture = getEmissionThicknessTexture(cache, material);
  data.iridescenceTexture = cache.getTexture(iridescenceConfig.texture, null, Color, WrapMode.CLAMP).texture;
  data.heightTexture = heightConfig.texture && filtered(cache, heightConfig).texture;

  const lightmap =
    lightmapConfig.texture && material.lightmapEnabled ? filtered(cache, lightmapConfig) : null;
  data.lightmapTexture = lightmap?.texture ?? null;
  data.lightmapWidth = lightmap?.width ?? 0;
  data.lightmapHeight = lightmap?.height ?? 0;
  data.lightmapRGBE = lightmap?.rgbe ?? true;
}

/** Whether two slots that share a texture can't share one lookup. */
export function needSeparateLookups(a: TextureConfig, b: TextureConfig): boolean {
  return a.wrapping !== b.wrapping || !a.hasDefaultMapping() || !b.hasDefaultMapping();
}

export function isTextured(material: MaterialPBR): boolean {
  return SURFACE_SLOTS.some((name) => material[name].texture !== null);
}

export function setMappingFlags(data: RenderDataPBR, material: MaterialPBR): void {
  data.textured = isTextured(material);
  data.separateColorOpacity = needSeparateLookups(material.colorConfig, material.opacityConfig);
  data.separateNormalReflectivity = needSeparateLookups(material.normalConfig, material.reflectivityConfig);
  data.separateRoughnessMetalness = needSeparateLookups(material.roughnessConfig, material.metalnessConfig);
  data.separateEmissionThickness = needSeparateLookups(material.emissionConfig, material.thicknessConfig);
  data.aoUvTransformation = !material.ambientOcclusionConfig.hasDefaultMapping();
  data.lightmapUvTransformation = !material.lightmapConfig.hasDefaultMapping();
}
