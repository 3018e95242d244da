/*
 * Turns the texture slots of a PBR material into the textures, sizes and flags that a draw reads
 * from its render data. `setMaterialTextures` walks the table of surface textures, whose `make`
 * functions either pass an image on as it is or have the texture cache pack several slots into the
 * channels of one. In a pack, a slot without an image is filled with a neutral value, so the
 * result is complete whatever is missing. `setMappingFlags` separately works out which slots need
 * lookups or UV transforms of their own. The results live in the cache and the render data; no
 * state is kept here.
 */
import type { MaterialPBR } from "../../materials/materialPbr";
import type { ConfigName } from "../../materials/textureSlots";
import type { QeltTexture } from "../../textures/qeltTexture";
import { type Channel, TextureSource, TextureType } from "../../textures/settings/textureChannels";
import { type TextureConfig, WrapMode } from "../../textures/settings/textureConfig";
import type { RenderDataPBR } from "../frame/renderData";
import type { TextureCache } from "./textureCache";

// The slots of a PBR material are packed into few textures, because a fragment shader is only sure of 16 samplers.

const { Red, Green, Blue, Alpha, Luminance } = TextureSource;
const { Color, NormalMap } = TextureType;
const ONE: Channel = { source: TextureSource.One };
/**
 * Comes out as about 128 of 255, which as the x and y of a normal map means no tilt.
 */
const HALF: Channel = { source: TextureSource.Half };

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
  // An empty alpha slot becomes the constant 1, so the colour image's own alpha doesn't leak into
  // the result: 10, 20, 30, 40 with nothing in the other slot packs to 10, 20, 30, 255.
  const alphaChannel = channel(alpha, from);
  if (rgb.texture !== null) {
    const image = { texture: rgb.texture, filters: rgb.filters, type };
    return cache.combineTexturesRGB_A(image, alphaChannel, rgb.wrapping).texture;
  }
  // Only the alpha slot has an image here, so its wrapping counts and the colours are made up:
  // white, or for normals half, half, one, which points straight out.
  const neutral = type === NormalMap ? HALF : ONE;
  return cache.combineTextures([neutral, neutral, ONE, alphaChannel], alpha.wrapping).texture;
}

export function getColorOpacityTexture(cache: TextureCache, material: MaterialPBR): WebGLTexture {
  const { colorConfig: color, opacityConfig: opacity } = material;
  if (color.texture === null && opacity.texture === null) return cache.getWhiteTexture();
  const fromRGB = material.useOpacityFromRGB();
  // An image can go unpacked when its own alpha is already the right opacity: all white if no
  // opacity map is set, or the same image in both slots, read by alpha. Differing filters rule
  // that out, because one texture can't hold both results. A lone opacity map fails both
  // conditions and is packed with white.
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
  // Also true when both are null, for which the cache gives a flat normal. A shared image already
  // has the packed layout, normal in the colours and reflectivity in the alpha.
  if (normal.texture === reflectivity.texture) return unfiltered(cache, normal, NormalMap);
  // White alpha reads as reflectivity 1, the value that packing would write for the empty slot, so
  // this saves a texture.
  if (reflectivity.texture === null && normal.texture?.hasWhiteAlpha()) {
    return filtered(cache, normal, NormalMap).texture;
  }
  return pack(cache, normal, NormalMap, reflectivity, Luminance);
}

function getAORoughnessMetalnessTexture(cache: TextureCache, material: MaterialPBR): WebGLTexture {
  const { ambientOcclusionConfig: ao, roughnessConfig: roughness, metalnessConfig: metalness } = material;
  if (ao.texture === roughness.texture && ao.texture === metalness.texture) return unfiltered(cache, ao);
  // Each slot reads the channel it will be stored in, which is why one image in all three needs no
  // packing. Roughness from 10, 20, 30 and metalness from 50, 60, 70 without occlusion give 255,
  // 20, 70, 255.
  const channels = [channel(ao, Red), channel(roughness, Green), channel(metalness, Blue), ONE] as const;
  return cache.combineTextures(channels, ao.wrapping).texture;
}

function getEmissionThicknessTexture(cache: TextureCache, material: MaterialPBR): WebGLTexture {
  const { emissionConfig: emission, thicknessConfig: thickness } = material;
  // Thickness comes from the alpha if both slots share the image, but from the luminance if it has
  // an image of its own.
  if (emission.texture === thickness.texture) return unfiltered(cache, emission);
  return pack(cache, emission, Color, thickness, Luminance);
}

/** A texture that surfaces read one or more slots from. */
interface SurfaceTexture {
  /** Shaders skip it without this define. Null for what many materials have: `TEXTURED` keeps their variants few. */
  readonly define: string | null;
  /** Returns any texture in its slots. */
  readonly find: (material: MaterialPBR) => QeltTexture | null;
  readonly make: (cache: TextureCache, material: MaterialPBR) => WebGLTexture;
}

/**
 * The keys become the names in `data.textures`. `find` serves to tell whether a texture is in use,
 * so with several slots filled the first stands for all.
 */
const SURFACE_TEXTURES = {
  colorOpacity: {
    define: null,
    find: (material) => material.colorConfig.texture ?? material.opacityConfig.texture,
    make: getColorOpacityTexture,
  },
  normalReflectivity: {
    define: null,
    find: (material) => material.normalConfig.texture ?? material.reflectivityConfig.texture,
    make: getNormalReflectivityTexture,
  },
  aoRoughnessMetalness: {
    define: null,
    find: ({ ambientOcclusionConfig: ao, roughnessConfig: roughness, metalnessConfig: metalness }) =>
      ao.texture ?? roughness.texture ?? metalness.texture,
    make: getAORoughnessMetalnessTexture,
  },
  emissionThickness: {
    define: "EMISSION_THICKNESS",
    find: (material) => material.emissionConfig.texture ?? material.thicknessConfig.texture,
    make: getEmissionThicknessTexture,
  },
  iridescence: {
    define: "IRIDESCENCE",
    find: (material) => material.iridescenceConfig.texture,
    make: (cache, { iridescenceConfig: slot }) =>
      cache.getTexture(slot.texture, null, Color, WrapMode.CLAMP).texture,
  },
} as const satisfies Record<string, SurfaceTexture>;
export type TextureName = keyof typeof SURFACE_TEXTURES;

/**
 * How surfaces read each slot: from which texture, through which sampler, and with which UV transform, whose two uniforms
 * end in R0 and R1. Slots without all three are bound by code of their own.
 */
export const SLOT_SHADING = {
  colorConfig: ["colorOpacity", "sColor_opacity", "uColorUvTransform"],
  opacityConfig: ["colorOpacity", "sSeparateOpacity", "uOpacityUvTransform"],
  normalConfig: ["normalReflectivity", "sNormal_reflectivity", "uNormalUvTransform"],
  reflectivityConfig: ["normalReflectivity", "sSeparateReflectivity", "uReflectivityUvTransform"],
  ambientOcclusionConfig: ["aoRoughnessMetalness", null, null],
  roughnessConfig: ["aoRoughnessMetalness", "sAO_roughness_metalness", "uRoughnessUvTransform"],
  metalnessConfig: ["aoRoughnessMetalness", "sSeparateMetalness", "uMetalnessUvTransform"],
  emissionConfig: ["emissionThickness", "sEmissionThickness", "uEmissionUvTransform"],
  thicknessConfig: ["emissionThickness", "sSeparateThickness", "uThicknessUvTransform"],
  iridescenceConfig: ["iridescence", "sIridescence", null],
  lightmapConfig: null,
  heightConfig: null,
} as const satisfies Record<
  ConfigName,
  readonly [texture: TextureName, sampler: string | null, uvTransform: string | null] | null
>;
export type ShadedSlot = keyof typeof SLOT_SHADING;
export type SlotSampler = NonNullable<NonNullable<(typeof SLOT_SHADING)[ShadedSlot]>[1]>;
export type TextureDefine = NonNullable<(typeof SURFACE_TEXTURES)[TextureName]["define"]>;

const TEXTURES = Object.entries(SURFACE_TEXTURES) as [TextureName, SurfaceTexture][];
export const COMMON_TEXTURES = Object.values(SURFACE_TEXTURES).filter((texture) => texture.define === null);
export const OPTIONAL_TEXTURES = Object.values(SURFACE_TEXTURES).filter((texture) => texture.define !== null);

export function setMaterialTextures(data: RenderDataPBR, material: MaterialPBR, cache: TextureCache): void {
  for (const [name, { make }] of TEXTURES) data.textures[name] = make(cache, material);
  const { lightmapConfig, heightConfig } = material;
  data.heightTexture = heightConfig.texture && filtered(cache, heightConfig).texture;

  // A lightmap that is switched off is treated like a missing one: null, size 0 by 0 and `rgbe`
  // true.
  const lightmap =
    lightmapConfig.texture && material.lightmapEnabled ? filtered(cache, lightmapConfig) : null;
  data.lightmapTexture = lightmap?.texture ?? null;
  data.lightmapWidth = lightmap?.width ?? 0;
  data.lightmapHeight = lightmap?.height ?? 0;
  data.lightmapRGBE = lightmap?.rgbe ?? true;
}

/** Whether two slots that share a texture can't share one lookup. */
export function needSeparateLookups(a: TextureConfig, b: TextureConfig): boolean {
  // Two equal transforms other than the default still count as separate, because they aren't
  // compared with each other.
  return a.wrapping !== b.wrapping || !a.hasDefaultMapping() || !b.hasDefaultMapping();
}

export function isTextured(material: MaterialPBR): boolean {
  // An emission or iridescence map alone gives false, since those textures have defines of their
  // own.
  return COMMON_TEXTURES.some(({ find }) => find(material) !== null);
}

export function setMappingFlags(data: RenderDataPBR, material: MaterialPBR): void {
  data.textured = isTextured(material);
  data.separateColorOpacity = needSeparateLookups(material.colorConfig, material.opacityConfig);
  data.separateNormalReflectivity = needSeparateLookups(material.normalConfig, material.reflectivityConfig);
  data.separateRoughnessMetalness = needSeparateLookups(material.roughnessConfig, material.metalnessConfig);
  data.separateEmissionThickness = needSeparateLookups(material.emissionConfig, material.thicknessConfig);
  // Occlusion has no sampler of its own in `SLOT_SHADING`, so it gets a flag for its transform
  // rather than a test against a partner.
  data.aoUvTransformation = !material.ambientOcclusionConfig.hasDefaultMapping();
  data.lightmapUvTransformation = !material.lightmapConfig.hasDefaultMapping();
}
