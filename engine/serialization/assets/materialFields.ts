/*
 * Describes the stored keys of a PBR material as tables of fields that mostly serve both writing
 * and reading. The tables are divided by the versions and kinds of node that have the keys, so
 * that a reader can apply just the ones that hold for a node. When they are joined for writing,
 * their order becomes the order of the keys. Old forms of a value, such as fractions and switches,
 * are converted while reading.
 */
import { Vector3 } from "../../core/math";
import { sanitizeNumericExpressionInput } from "../../core/values/numericInput";
import { AlphaMode } from "../../materials/materialEnums";
import type { MaterialPBR } from "../../materials/materialPbr";
import {
  converted,
  type Field,
  group,
  orElse,
  plain,
  plainEach,
  readSwitch,
  storedField,
} from "../records/fieldTable";
import { MAPPING_FIELDS } from "../records/textureSlotRecord";
import {
  deserializeExpression,
  deserializeVector3,
  type StoredVector3,
  serializeVector3,
} from "../records/valueEncodings";

// The `pbrMaterial` block of a material node, in the order of its keys.

type MaterialField = Field<MaterialPBR>;

/**
 * Passes a new vector on each call, so that two colours are not read into the same object.
 */
export const readColor = (stored: StoredVector3) => deserializeVector3(new Vector3(), stored);

/**
 * Key and property share one name here, and the generic keeps it as a literal type.
 */
const color = <Name extends string>(name: Name) => converted(name, serializeVector3, readColor);

/** The input is a percentage; older nodes have the fraction. */
function percentage(key: string, name: "metalnessValueExp" | "roughnessValueExp" | "emissionMultiplierExp") {
  // Key and property differ, as with metallicFactor and metalnessValueExp. Only the input is
  // stored; the value follows from it again after loading.
  return storedField<MaterialPBR, string | number>(
    key,
    (material) => material[name].input,
    (stored, material) => {
      // A stored 0.5 becomes the input "50", while strings are kept as they are, formulas
      // included. A tiny fraction such as 1e-9 would print in exponent notation even after the
      // multiplication, hence the detour over the sanitizer.
      material[name].input =
        typeof stored === "number" ? sanitizeNumericExpressionInput(stored * 100) : stored;
    },
  );
}

/** What all versions have. */
export const BASIC_FIELDS: readonly MaterialField[] = [
  group("globalTextureMapping", (material: MaterialPBR) => material.globalMapping, MAPPING_FIELDS),
  percentage("metallicFactor", "metalnessValueExp"),
  plain("reflectivityValue", "reflectivityFactor"),
  percentage("roughnessFactor", "roughnessValueExp"),
  plain("ambientOcclusionMultiplier", "occlusionFactor"),
  percentage("emissionFactor", "emissionMultiplierExp"),
  converted(
    "alphaMode",
    Number,
    (mode): AlphaMode => (mode === AlphaMode.MASK ? AlphaMode.MASK : AlphaMode.BLEND),
  ),
  plain("alphaCutoff"),
  plain("doubleSided"),
  storedField<MaterialPBR, string | number>(
    "normalFactor",
    ({ normalScaleExp }) => normalScaleExp.input,
    (stored, { normalScaleExp }) => deserializeExpression(normalScaleExp, stored),
  ),
  converted("lightmapStrength", Number, (strength: number) => strength || 1),
  converted("lightmapEnabled", Boolean, (stored) => readSwitch(stored, true)),
  orElse(plain("opacityFromRGB"), true),
];

/**
 * With a texture in the slot, the colour is stored as the tint of that slot. These keys are read together with their
 * slots.
 */
export const TINTED_COLOR_FIELDS: readonly MaterialField[] = [
  {
    key: "baseColorFactor",
    // Only one of the two colours is stored, so the material's own colour is not kept while the
    // slot has a texture. There is no read function because the target depends on whether that
    // texture can be loaded.
    write: ({ colorConfig: slot, baseColor }) => serializeVector3(slot.texture ? slot.colorValue : baseColor),
  },
  {
    key: "baseColorFactorInput",
    // Makes the same choice as the key before it, so that vector and input describe one colour.
    write: ({ colorConfig: slot, baseColorInput }) => (slot.texture ? slot.colorInput : baseColorInput),
  },
  {
    key: "emissionColor",
    write: ({ emissionConfig: slot, emissionColor }) =>
      serializeVector3(slot.texture ? slot.colorValue : emissionColor),
  },
  { key: "emissionColorInput", write: ({ emissionColorInput }) => emissionColorInput },
];

/** From version 4, and in every version of the retired advanced kind. */
export const REFRACTION_FIELDS: readonly MaterialField[] = [
  plain("refract"),
  plain("IOR"),
  plain("refractAbsorptionDepth"),
  color("refractAbsorptionColor"),
];

/** As `LAYER_FIELDS`. */
export const THICKNESS: MaterialField = plain("thicknessValue", "thicknessIntensity");

/** As `REFRACTION_FIELDS`. */
export const SUBSURFACE_FIELDS: readonly MaterialField[] = [
  plain("subsurface"),
  plain("subsurfaceRadius"),
  color("subsurfaceColor"),
  plain("subsurfaceColorInput"),
];

/** From version 4, and from version 3 of the advanced kind. */
export const LAYER_FIELDS: readonly MaterialField[] = [
  // It was a switch once.
  converted("clearcoat", Number, (stored) => (typeof stored === "number" ? stored : Number(Boolean(stored)))),
  plain("clearcoatReflectivity"),
  plain("clearcoatRoughness"),
  color("clearcoatTint"),
  plain("iridescenceIntensity"),
  plain("heightScale"),
  plain("heightBias"),
];

/**
 * Stands apart from the layers because it is read for every version, whereas those are not.
 */
export const SHADOW_CATCHER: MaterialField = plain("shadowCatcher");

const BAKER_FIELDS = plainEach("unwrap", "useUV0", "resolution", "quality", "sampleCount", "denoiser");

/**
 * A table of its own, since these blocks are written behind the texture slots. Both share the
 * baker settings, and the ambient one adds a radius.
 */
export const BAKE_FIELDS: readonly MaterialField[] = [
  group(
    "ambientOcclussionMapBakerSettings",
    (material: MaterialPBR) => material.ambientOcclussionMapBakerSettings,
    [...BAKER_FIELDS, plain("radius")],
  ),
  group("lightMapBakerSettings", (material: MaterialPBR) => material.lightMapBakerSettings, BAKER_FIELDS),
];
