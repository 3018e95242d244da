import { UV_TYPE } from "../../geometry/geometry";
import { type ConfigName, listSlots, TEXTURE_SLOTS } from "../../materials/textureSlots";
import type { ColorFilter } from "../../textures/image/filters";

export type ExportColor = readonly [r: number, g: number, b: number];

/** A texture slot, with the material's global mapping folded in. */
export interface ExportTextureConfig extends ColorFilter {
  /** Of the scene's texture at first, then of its file. Empty when the slot has none. */
  textureId: string;
  /** A GL code. */
  readonly textureWrap: number;
  /** With v pointing down from the top left corner, about which the rotation turns. */
  readonly offset: readonly [u: number, v: number];
  readonly scale: readonly [u: number, v: number];
  /** In radians. */
  readonly rotation: number;
  uv: UV_TYPE;
}

/** The offset for formats in which v points up from the bottom left corner. */
export function getOffsetFromBottom({
  offset,
  scale,
  rotation,
}: Pick<ExportTextureConfig, "offset" | "scale" | "rotation">): [u: number, v: number] {
  return [offset[0] + Math.sin(rotation) * scale[0], 1 - Math.cos(rotation) * scale[1] - offset[1]];
}

export type ExportSlot = NonNullable<(typeof TEXTURE_SLOTS)[ConfigName]["exported"]>;

/** The exported slots, each with its name in the scene's material. */
export const EXPORT_SLOTS: ReadonlyMap<ExportSlot, ConfigName> = new Map(
  listSlots(
    "colorConfig",
    "opacityConfig",
    "normalConfig",
    "metalnessConfig",
    "roughnessConfig",
    "emissionConfig",
    "lightmapConfig",
  ).flatMap((name) => {
    const { exported } = TEXTURE_SLOTS[name];
    return exported ? [[exported, name]] : [];
  }),
);

/** Colours are display values. */
export class ExportMaterialData {
  id = "";
  name = "";
  color: ExportColor = [1, 1, 1];
  opacity = 1;
}

export interface ExportMaterialDataPBR extends Partial<Record<ExportSlot, ExportTextureConfig>> {}

// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: a slot without a texture is left out
export class ExportMaterialDataPBR extends ExportMaterialData {
  normalFactor = 1;
  metallicFactor = 0.5;
  roughnessFactor = 0.8;
  /** `emissiveColor` dimmed by the multiplier, of which at most 1 counts. */
  emissiveFactor: ExportColor = [0, 0, 0];
  emissiveColor: ExportColor = [0, 0, 0];
  emissiveMultiplier = 0;
  lightmapStrength = 1;
  occlusionFactor = 1;
  reflectivityFactor = 0;
  transmissionFactor = 0;
  ior = 1.5;
  thicknessFactor = 0;
  attenuationDistance = 0;
  attenuationColor: ExportColor = [1, 1, 1];
  clearcoatFactor = 0;
  clearcoatRoughnessFactor = 0;
  alphaMode: "OPAQUE" | "BLEND" | "MASK" = "OPAQUE";
  alphaCutoff = 0;
  doubleSided = false;
  /** The opacity texture is read by its luminance instead of its alpha. */
  opacityFromRGB = false;

  getAllConfigs(): (ExportTextureConfig | undefined)[] {
    return Array.from(EXPORT_SLOTS.keys(), (slot) => this[slot]);
  }

  hasTextureOnUVs(uvType: UV_TYPE): boolean {
    return this.getAllConfigs().some((config) => config?.uv === uvType && config.textureId !== "");
  }

  /** Moves every slot to the first UV set. */
  setAllTexturesToUV1(): void {
    for (const config of this.getAllConfigs()) if (config) config.uv = UV_TYPE.TEXCOORD0;
  }
}
