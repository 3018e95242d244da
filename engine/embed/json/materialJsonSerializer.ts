/*
 * Translates a PBR material into the plain JSON that host pages read, and applies partial JSON of
 * the same shape back to it. A table pairs the regular texture slots with their JSON part and
 * their number, and both directions loop over it; slots of another form are handled by hand.
 * Reading builds a complete object, with colours from 0 to 255 and rotations in degrees. Writing
 * first looks up all textures that the edit names, then fills the slots, and finally sets the
 * material's own numbers and colours. Missing fields travel as undefined down to assignGiven,
 * which passes over them.
 */
import type { Vector3, Vector3Like } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import type { TypedExpression } from "../../expressions/typedExpression";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { AlphaMode } from "../../materials/materialEnums";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import type { ConfigName } from "../../materials/textureSlots";
import { GradientTexture } from "../../textures/gradients/gradientTexture";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { TextureConfig, WrapMode } from "../../textures/settings/textureConfig";
import type { TextureFilterSettings } from "../../textures/settings/textureFilterSettings";
import type { TextureMapSettings } from "../../textures/settings/textureMapSettings";
import { assignGiven, toPoint, toVector } from "./values";

/**
 * Each key needs a field of the same name plus "Exp" in the mapping settings, since writeMapping
 * composes that name. A new key must also be added to toMappingJson.
 */
const MAPPING_KEYS = ["repeatX", "repeatY", "offsetX", "offsetY", "rotation"] as const;

/** The rotation is in degrees. */
type MappingJson = Record<(typeof MAPPING_KEYS)[number], number>;
/** Red, green and blue, from 0 to 255. */
type ColorJson = Vector3Like;

export interface ApiTextureConfigJson {
  wrapping?: WrapMode;
  /** The texture's. */
  id?: string;
  /**
   * In a change, this renames the texture itself and not just its use in this slot.
   */
  name?: string;
  /**
   * Missing when a gradient fills the slot; present for a slot without a texture.
   */
  mapping?: MappingJson;
  filters?: Partial<Pick<TextureFilterSettings, "hue" | "saturation" | "brightness" | "contrast" | "invert">>;
}

interface SlotJson {
  /** In a change, null removes the texture. */
  textureConfig: ApiTextureConfigJson | null;
  value: number;
}

/** Where host pages find each slot, and the number that goes with it. Null for what has a part of another form, or none. */
const PARTS_BY_SLOT = {
  colorConfig: null,
  roughnessConfig: ["roughness", "roughnessValueExp"],
  metalnessConfig: ["metalness", "metalnessValueExp"],
  emissionConfig: ["emission", "emissionMultiplierExp"],
  normalConfig: ["normal", "normalScaleExp"],
  opacityConfig: ["opacity", "opacityExp"],
  iridescenceConfig: ["iridescence", "iridescenceIntensity"],
  reflectivityConfig: ["reflectivity", "reflectivityValue"],
  ambientOcclusionConfig: null,
  lightmapConfig: null,
  thicknessConfig: null,
  heightConfig: null,
} as const satisfies Record<ConfigName, readonly [part: string, value: keyof MaterialPBR] | null>;

type ListedSlot = keyof typeof PARTS_BY_SLOT;
/**
 * The part names are derived from the table, so a new row that isn't null also becomes a required
 * part of ApiMaterialJson.
 */
type SlotPart = NonNullable<(typeof PARTS_BY_SLOT)[ListedSlot]>[0];
/**
 * Drops the null rows and flattens the others: roughnessConfig becomes { name: "roughnessConfig",
 * part: "roughness", value: "roughnessValueExp" }. Seven of the twelve slots remain.
 */
export const SLOT_PARTS = (Object.keys(PARTS_BY_SLOT) as ListedSlot[]).flatMap((name) => {
  const row = PARTS_BY_SLOT[name];
  return row ? [{ name, part: row[0], value: row[1] }] : [];
});

export interface ApiMaterialJson extends Record<SlotPart, SlotJson> {
  id: string;
  name: string;
  baseColor: Omit<SlotJson, "value"> & { color: ColorJson };
  emission: SlotJson & { color: ColorJson };
  opacity: SlotJson & { alphaMode: AlphaMode; alphaCutoff: number };
  doubleSided: boolean;
  clearcoat: { amount: number; reflectivity: number; roughness: number; color: ColorJson };
  /** The thickness is read-only. */
  refraction: {
    amount: number;
    IOR: number;
    absorptionDepth: number;
    absorptionColor: ColorJson;
    thicknessTextureConfig: ApiTextureConfigJson;
    thicknessValue: number;
  };
  subsurface: { amount: number; color: ColorJson; radius: number };
  baked: { ambientOcclusion: SlotJson; lightmap: SlotJson };
  globalMapping: MappingJson;
}

/** Any parts of a material, each with any of its fields. */
export type ApiMaterialChanges = {
  /**
   * Partial reaches only one level down. The parts of "baked" lie a level deeper, so they get a
   * mapping of their own; a colour has to be given whole.
   */
  readonly [Key in Exclude<keyof ApiMaterialJson, "baked">]?: Partial<ApiMaterialJson[Key]>;
} & { readonly baked?: { readonly [Key in keyof ApiMaterialJson["baked"]]?: Partial<SlotJson> } };

/**
 * A channel of 0.25 becomes 63.75 and is rounded to 64, and 1.2 becomes 306 and is cut to 255. So
 * reading a colour and writing it back can change it slightly.
 */
const toColorJson = (color: Vector3): ColorJson =>
  toPoint(toVector(color).multiplyScalar(255).round().clampScalar(0, 255));
/**
 * An absent colour stays undefined, so that the assignment leaves the material's colour alone. A
 * channel of 300 ends up as 1.
 */
const toColor = (color?: ColorJson): Vector3 | undefined =>
  color && toVector(color).divideScalar(255).clampScalar(0, 1);

function toMappingJson({ repeatX, repeatY, offsetX, offsetY, rotation }: TextureMapSettings): MappingJson {
  return { repeatX, repeatY, offsetX, offsetY, rotation: toDeg(rotation) };
}

/**
 * Goes through the expressions' input, which is text, rather than the numbers that toMappingJson
 * reads. A rotation of 90 is passed on as "90", still in degrees. A missing key gives undefined,
 * whereas 0 gives "0" and is written.
 */
function writeMapping(mapping: TextureMapSettings, json: Partial<MappingJson>): void {
  for (const key of MAPPING_KEYS) assignGiven(mapping[`${key}Exp`], { input: json[key]?.toString() });
}

/** Converts between PBR materials and the form in which host pages see them. */
export class MaterialJsonSerializer {
  constructor(private readonly library: SceneLibrary) {}

  /** Null for other kinds of material. */
  serialize(material: MaterialInterface | null): ApiMaterialJson | null {
    if (!(material instanceof MaterialPBR)) return null;
    // For an expression, the host page gets its current value and not its formula.
    const slot = (config: TextureConfig, value: number | TypedExpression<number>) => ({
      textureConfig: this.serializeTextureConfig(config),
      value: typeof value === "number" ? value : value.value,
    });
    const slots = Object.fromEntries(
      SLOT_PARTS.map(({ name, part, value }) => [part, slot(material[name], material[value])]),
    ) as Record<SlotPart, SlotJson>;
    // The spread of the slots has to come before emission and opacity, which repeat their slot
    // with extra fields. After them, it would overwrite these with the bare slots.
    return {
      id: material.getDatabaseId(),
      name: material.getName(),
      baseColor: {
        textureConfig: this.serializeTextureConfig(material.colorConfig),
        color: toColorJson(material.baseColor),
      },
      ...slots,
      emission: { ...slots.emission, color: toColorJson(material.emissionColor) },
      opacity: { ...slots.opacity, alphaMode: material.alphaMode, alphaCutoff: material.alphaCutoff },
      doubleSided: material.doubleSided,
      clearcoat: {
        amount: material.clearcoat,
        reflectivity: material.clearcoatReflectivity,
        roughness: material.clearcoatRoughness,
        color: toColorJson(material.clearcoatTint),
      },
      refraction: {
        amount: material.refract,
        IOR: material.IOR,
        absorptionDepth: material.refractAbsorptionDepth,
        absorptionColor: toColorJson(material.refractAbsorptionColor),
        thicknessTextureConfig: this.serializeTextureConfig(material.thicknessConfig),
        thicknessValue: material.thicknessValue,
      },
      subsurface: {
        amount: material.subsurface,
        color: toColorJson(material.subsurfaceColor),
        radius: material.subsurfaceRadius,
      },
      baked: {
        ambientOcclusion: slot(material.ambientOcclusionConfig, material.ambientOcclusionMultiplier),
        lightmap: slot(material.lightmapConfig, material.lightmapStrength),
      },
      globalMapping: toMappingJson(material.globalMapping),
    };
  }

  serializeTextureConfig(config: TextureConfig): ApiTextureConfigJson {
    const { texture, wrapping } = config;
    const json: ApiTextureConfigJson = { wrapping };
    if (texture) Object.assign(json, { id: texture.getDatabaseId(), name: texture.getName() });
    // An empty slot passes this test too, so its mapping is still reported.
    if (!(texture instanceof GradientTexture)) json.mapping = toMappingJson(config.mapping);
    if (texture?.canHaveFilters()) {
      const { hue, saturation, brightness, contrast, invert } = config.filters;
      json.filters = { hue, saturation, brightness, contrast, invert };
    }
    return json;
  }

  /** Leaves what is absent as it is. */
  deserialize(material: MaterialPBR, json: ApiMaterialChanges): void {
    const { baseColor, emission, opacity, clearcoat, refraction, subsurface, baked } = json;
    // Pairs each slot that can be edited with its part of the change, which is undefined if the
    // edit doesn't mention it. The lookup below and the writing loop share this list, so a slot
    // added here is covered by both.
    const slots: (readonly [TextureConfig, Partial<SlotJson & { color: ColorJson }>?])[] = [
      [material.colorConfig, baseColor],
      ...SLOT_PARTS.map(({ name, part }) => [material[name], json[part]] as const),
      [material.ambientOcclusionConfig, baked?.ambientOcclusion],
      [material.lightmapConfig, baked?.lightmap],
    ];
    // An edit that fails changes nothing.
    for (const [, part] of slots) this.findTexture(part?.textureConfig?.id);

    if (typeof json.name === "string") material.setName(json.name);
    for (const [config, part] of slots) {
      if (part?.textureConfig) this.deserializeTextureConfig(config, part.textureConfig);
      else if (part?.textureConfig === null) config.texture = null;
      // A texture is tinted by its slot's colour instead of the material's.
      const isTinted = config === material.colorConfig || config === material.emissionConfig;
      // Looks at the texture after this edit has set or removed it, so a texture and its tint can
      // arrive together. The same colour is also written to the material's baseColor or
      // emissionColor below, and those are what serialize reads back.
      if (isTinted && config.texture && !(config.texture instanceof GradientTexture))
        assignGiven(config, { colorValue: toColor(part?.color) });
    }

    // The table's value names either a plain number, which is replaced on the material, or an
    // expression object, which stays in place and receives the number.
    for (const { part, value } of SLOT_PARTS) {
      const factor = material[value];
      if (typeof factor === "number") assignGiven(material, { [value]: json[part]?.value });
      else factor.setCachedValue(json[part]?.value);
    }
    // Optional chaining makes each field of a missing part undefined. Only the colours are brought
    // into range here; the other numbers are handed over as they came.
    assignGiven(material, {
      baseColor: toColor(baseColor?.color),
      emissionColor: toColor(emission?.color),
      alphaMode: opacity?.alphaMode,
      alphaCutoff: opacity?.alphaCutoff,
      doubleSided: json.doubleSided,
      clearcoat: clearcoat?.amount,
      clearcoatReflectivity: clearcoat?.reflectivity,
      clearcoatRoughness: clearcoat?.roughness,
      clearcoatTint: toColor(clearcoat?.color),
      refract: refraction?.amount,
      IOR: refraction?.IOR,
      refractAbsorptionDepth: refraction?.absorptionDepth,
      refractAbsorptionColor: toColor(refraction?.absorptionColor),
      // Here a zero counts as absent.
      subsurface: subsurface?.amount || undefined,
      subsurfaceRadius: subsurface?.radius || undefined,
      subsurfaceColor: toColor(subsurface?.color),
      ambientOcclusionMultiplier: baked?.ambientOcclusion?.value,
      lightmapStrength: baked?.lightmap?.value,
    });
    if (json.globalMapping) writeMapping(material.globalMapping, json.globalMapping);
  }

  /**
   * Looks the texture up after writing filters and mapping, so a caller that needs all or nothing
   * has to check the id first, as deserialize does.
   */
  deserializeTextureConfig(config: TextureConfig, json: ApiTextureConfigJson): void {
    if (json.filters) {
      // Picks the five filters by name, so other fields in a page's object don't reach the
      // settings.
      const { hue, saturation, brightness, contrast, invert } = json.filters;
      assignGiven(config.filters, { hue, saturation, brightness, contrast, invert });
    }
    if (json.mapping) writeMapping(config.mapping, json.mapping);
    assignGiven(config, { wrapping: json.wrapping, texture: this.findTexture(json.id) });
    // Must follow the assignment above, or the name would go to the texture that the edit
    // replaces.
    if (json.name) config.texture?.setName(json.name);
  }

  /**
   * Serves as a check as well as a lookup: deserialize calls it once per slot just for the error.
   * No id is a valid case and gives null; an id that the library doesn't know throws.
   */
  private findTexture(id?: string): QeltTexture | null {
    if (!id) return null;
    const texture = this.library.textures.getById(id);
    if (!texture) throw new Error(`Texture with id ${id} not found`);
    return texture;
  }
}
