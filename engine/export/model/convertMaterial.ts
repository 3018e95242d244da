/*
 * Turns a scene material into the plain data that the export works on. A PBR material also gets
 * its factors, a config for each exported slot with a texture, and an alpha mode. The factors are
 * settled first, because glass may be approximated by a lower opacity there; the alpha mode comes
 * last, since it depends on that opacity and on the opacity slot. The texture map belongs to the
 * caller and is filled along the way, so one map can collect the textures of many materials.
 */
import { Vector3 } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import { GAMMA, SamplerWrap } from "../../formats/gltf/constants";
import { UV_TYPE, type UVMapping } from "../../geometry/geometry";
import { ColoredMaterial } from "../../materials/coloredMaterial";
import { AlphaMode } from "../../materials/materialEnums";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import { CONFIG_TO_UVTYPE_MAP } from "../../materials/textureSlots";
import type { QeltTexture } from "../../textures/qeltTexture";
import { type TextureConfig, WrapMode } from "../../textures/settings/textureConfig";
import { DestinationAR } from "../exportSettings";
import {
  EXPORT_SLOTS,
  ExportMaterialData,
  ExportMaterialDataPBR,
  type ExportTextureConfig,
} from "./exportMaterialData";

const WRAP_CODES: Readonly<Record<WrapMode, number>> = {
  [WrapMode.REPEAT]: SamplerWrap.REPEAT,
  [WrapMode.MIRRORED_REPEAT]: SamplerWrap.MIRRORED_REPEAT,
  [WrapMode.CLAMP]: SamplerWrap.CLAMP,
};

/**
 * Neutral in `processTextureConfig`, where repeats are multiplied and offsets and rotations are
 * added.
 */
const NO_MAPPING: UVMapping = { repeatX: 1, repeatY: 1, offsetX: 0, offsetY: 0, rotation: 0 };

/**
 * The textures that the result refers to are added to `textures`, by their ids. Where the format has no refraction, glass
 * is see-through.
 */
export function convertMaterialToExportData(
  material: MaterialInterface,
  textures: Map<string, QeltTexture>,
  destinationAR: DestinationAR,
  hasRefraction = true,
): ExportMaterialData {
  const isPBR = material instanceof MaterialPBR;
  const data = isPBR
    ? convertPBR(material, textures, destinationAR, hasRefraction)
    : new ExportMaterialData();
  // A PBR material has its opacity already, perhaps lowered for glass, and writing the material's
  // own here would undo that.
  if (!isPBR) data.opacity = material.opacity;
  if (material instanceof ColoredMaterial) data.color = material.colorValue.toArray();
  // Object.assign returns the same instance, so the data keeps its class and can still be told
  // apart by instanceof.
  return Object.assign(data, { id: material.getDatabaseId(), name: material.getName() });
}

function convertPBR(
  material: MaterialPBR,
  textures: Map<string, QeltTexture>,
  destinationAR: DestinationAR,
  hasRefraction: boolean,
): ExportMaterialDataPBR {
  const isForIOS = destinationAR === DestinationAR.IOS;
  const approximation = approximateRefraction(material);
  const { baseColor, metalnessValue, refract } = isForIOS ? approximation : material;
  // Outside iOS a format without refraction replaces the opacity alone; colour, metalness and
  // transmission stay those of the material.
  const { opacity } = isForIOS || !hasRefraction ? approximation : material;
  // Not dimmed yet. With a multiplier of 4 the clamp below gives 1, so the factor equals this
  // colour and the excess survives only in `emissiveMultiplier`.
  const emission = material.emissionConfig.getOverlayColor(material.emissionColor);
  const data = Object.assign(new ExportMaterialDataPBR(), {
    color: material.colorConfig.getOverlayColor(baseColor).toArray(),
    opacity,
    opacityFromRGB: material.useOpacityFromRGB(),
    normalFactor: material.normalScale,
    metallicFactor: metalnessValue,
    roughnessFactor: material.roughnessValue,
    reflectivityFactor: material.reflectivityValue,
    ior: material.IOR,
    transmissionFactor: refract,
    thicknessFactor: material.thicknessValue,
    attenuationDistance: material.refractAbsorptionDepth,
    attenuationColor: material.refractAbsorptionColor.toArray(),
    emissiveColor: emission.toArray(),
    emissiveFactor: emission
      .clone()
      .multiplyScalar(clamp01(material.emissionMultiplier) ** (1 / GAMMA)) // it counts in linear light
      .toArray(),
    emissiveMultiplier: material.emissionMultiplier,
    clearcoatFactor: Math.min(material.clearcoat, 1),
    clearcoatRoughnessFactor: material.clearcoatRoughness,
    occlusionFactor: material.ambientOcclusionMultiplier,
    lightmapStrength: material.lightmapStrength || 1,
    doubleSided: material.doubleSided,
  } satisfies Partial<ExportMaterialDataPBR>);

  for (const [slot, name] of EXPORT_SLOTS) {
    // The slot then stays undefined, which the test for the alpha mode relies on.
    if (material[name].texture === null) continue;
    data[slot] = processTextureConfig(
      material[name],
      material.globalMapping,
      CONFIG_TO_UVTYPE_MAP[name],
      textures,
    );
  }
  // This is the exported opacity, not the material's: white glass with an opacity and refraction
  // of 1 comes out of the approximation at about 0.08 and so stops being OPAQUE. Modes other than
  // BLEND become MASK.
  if (opacity !== 1 || data.opacityConfig) {
    data.alphaMode = material.alphaMode === AlphaMode.BLEND ? "BLEND" : "MASK";
    data.alphaCutoff = material.alphaCutoff;
  }
  return data;
}

export function processTextureConfig(
  { texture, wrapping, mapping, filters }: TextureConfig,
  globalMapping: UVMapping,
  uv: UV_TYPE,
  textures: Map<string, QeltTexture>,
): ExportTextureConfig {
  // Textures on the second UV set keep their own mapping. On the first, a repeat of 2 under a
  // global repeat of 3 becomes 6.
  const global = uv === UV_TYPE.TEXCOORD1 ? NO_MAPPING : globalMapping;
  if (texture) textures.set(texture.getDatabaseId(), texture);
  const { saturation, hue, brightness, contrast, invert } = filters;
  return {
    textureId: texture?.getDatabaseId() ?? "",
    textureWrap: WRAP_CODES[wrapping],
    offset: [mapping.offsetX + global.offsetX, mapping.offsetY + global.offsetY],
    scale: [mapping.repeatX * global.repeatX, mapping.repeatY * global.repeatY],
    rotation: mapping.rotation + global.rotation,
    uv,
    saturation,
    hue,
    brightness,
    contrast,
    invert,
  };
}

/** The AR viewer of iOS has no refraction: light glass becomes a see-through metal, and dark glass a darker surface. */
function approximateRefraction(material: MaterialPBR) {
  const { baseColor, refractAbsorptionColor: absorption, metalnessValue, opacity } = material;
  const getBrightness = ({ x, y, z }: Vector3) => 0.33 * (x + y + z);
  const [surface, inside] = [getBrightness(baseColor), getBrightness(absorption)];
  // The absorption colour fades to white as the depth shrinks: a depth of 100 gives 0.1, 20 gives
  // 0.5, and 10 or less gives 1. The lower bound of 1 also keeps a depth of 0 from dividing.
  const thinness = clamp01(10 / Math.max(material.refractAbsorptionDepth, 1));
  const darkness = 2 - surface - inside;
  // The darker of the two colours weighs more. A surface of 0.9 over an inside of 0.4 gives 0.6 /
  // 0.7, about 0.86, and so a brightness of about 0.47.
  const insideShare = darkness === 0 ? 0 : (1 - inside) / darkness;
  const color = baseColor.clone().lerp(absorption.clone().lerp(new Vector3(1, 1, 1), thinness), insideShare);
  const brightness = surface + (inside - surface) * insideShare;
  // The cube keeps weak refraction subtle: 0.5 counts as 0.125, and at 0 the metalness and opacity
  // stay as they are.
  const amount = material.refract ** 3;
  // For a brightness of 0.5 and full refraction, a metalness of 0 becomes 0.5 and an opacity of 1
  // becomes about 0.88.
  return {
    // Darkened in linear light.
    baseColor: color.multiplyScalar(clamp01(1 - (1 - brightness) * amount) ** (1 / GAMMA)),
    metalnessValue: metalnessValue + (1 - metalnessValue) * brightness * amount,
    opacity: opacity - 0.95 * opacity * brightness ** 3 * amount,
    refract: 0,
  };
}
