/*
 * Decides for each texture slot of the PBR materials whether its image is drawn anew from channels
 * or exported by itself, and writes the id of the resulting file into the slot. One packer serves
 * all materials of an export, so equal images share a file across them. The materials are changed
 * in place: a factor that is baked into an image is reset to its neutral value, or it would count
 * twice. Slots arrive with the ids of scene textures and leave with those of files, so the lookup
 * of a source has to come before its slot is rewritten.
 */
import { ErrorExport } from "../../core/errors";
import { getImageBlobMimeType } from "../../core/files/fileTypes";
import { getUuidV4String } from "../../core/uuid";
import type { TextureCache } from "../../render/resources/textureCache";
import type { QeltTexture } from "../../textures/qeltTexture";
import {
  type Channel,
  type Channels,
  TextureSource,
  TextureType,
} from "../../textures/settings/textureChannels";
import { getFilterString, TextureFilterSettings } from "../../textures/settings/textureFilterSettings";
import type { ExportTextureSettings } from "../exportSettings";
import type { ProcessedTexture } from "./exportData";
import {
  EXPORT_SLOTS,
  type ExportColor,
  type ExportMaterialData,
  ExportMaterialDataPBR,
  type ExportSlot,
  type ExportTextureConfig,
} from "./exportMaterialData";

export type TexturePacker = Pick<TextureCache, "saveChannels">;

export interface TextureOptions extends ExportTextureSettings {
  /**
   * Asked anew for each image that has to be drawn, since the cache can be gone by then.
   */
  readonly getTextureCache: () => TexturePacker | undefined;
  readonly combineColorOpacity: boolean;
  readonly combineMetalRough: boolean;
}

/** A texture that is exported by itself. */
export interface SeparateTexture {
  /**
   * A new id instead of the texture's own, because one texture with two sets of filters becomes
   * two files.
   */
  readonly id: string;
  readonly texture: QeltTexture;
  readonly filters: TextureFilterSettings;
}

type Slot = ExportTextureConfig | undefined;

const { Red, Green, Blue, Alpha, Luminance, One } = TextureSource;
export const [PNG, JPEG] = ["image/png", "image/jpeg"];
const WHITE: ExportColor = [1, 1, 1];
/**
 * Fills channels that have no texture. Spread together with a multiplier, it carries a bare
 * factor.
 */
const ONE: Channel = { source: One };
/** The slots that `pack` treats one by one. All others are exported as they are. */
const SPECIAL_SLOTS = new Set<ExportSlot>([
  "baseColorConfig",
  "opacityConfig",
  "metallicConfig",
  "roughnessConfig",
  "emissiveConfig",
  "normalConfig",
  "occlusionConfig",
]);
/**
 * A slot that is added to `EXPORT_SLOTS` lands here, and is exported unpacked, until it is listed
 * above.
 */
const OTHER_SLOTS = [...EXPORT_SLOTS.keys()].filter((slot) => !SPECIAL_SLOTS.has(slot));

/** Gives every slot the id of its file: one that is packed here on the GPU, or one that is still to be made. */
export async function packMaterialTextures(
  materials: readonly ExportMaterialData[],
  sources: ReadonlyMap<string, QeltTexture>,
  options: TextureOptions,
): Promise<{ packed: Map<string, ProcessedTexture>; separate: SeparateTexture[] }> {
  const packer = new MaterialPacker(sources, options);
  // Other materials have no texture slots.
  for (const material of materials)
    if (material instanceof ExportMaterialDataPBR) await packer.pack(material);
  return { packed: packer.packed, separate: [...packer.separate.values()] };
}

class MaterialPacker {
  readonly packed = new Map<string, ProcessedTexture>();
  /** By their image keys. */
  readonly separate = new Map<string, SeparateTexture>();
  /**
   * From the description of an image's channels to the id of its file.
   */
  private readonly packedIds = new Map<string, string>();
  private readonly filters = new Map<string, TextureFilterSettings>();

  constructor(
    private readonly sources: ReadonlyMap<string, QeltTexture>,
    private readonly options: TextureOptions,
  ) {}

  /** Readers of the format that keeps colour and opacity apart take an image in place of the colour. */
  private get bakesColors(): boolean {
    return this.options.bakeValue || !this.options.combineColorOpacity;
  }

  async pack(material: ExportMaterialDataPBR): Promise<void> {
    await this.packColorAndOpacity(material);
    await this.packMetalnessAndRoughness(material);
    const { emissiveConfig: emission } = material;
    if (!this.bakesColors) this.keepSeparate(emission);
    else if (await this.packColors(emission, "emissive", material.emissiveFactor)) {
      material.emissiveColor = WHITE;
      // The baked factor already holds the part of the multiplier up to 1. A multiplier of 0.4
      // must therefore become 1, or the emission would be dimmed twice, while 3 stays 3.
      material.emissiveMultiplier = Math.max(material.emissiveMultiplier, 1);
      // Binary FBX files have this factor without the image.
      if (this.options.combineColorOpacity) material.emissiveFactor = WHITE;
    }
    // White leaves the normals unscaled, so `normalFactor` keeps its meaning.
    await this.packColors(material.normalConfig, "normal", WHITE);
    // The strength of an occlusion can't be baked: it moves the values toward white.
    this.keepSeparate(material.occlusionConfig);
    this.keepSeparate(...OTHER_SLOTS.map((slot) => material[slot]));
  }

  /** The opacity always stays a factor: some readers ignore the alpha of a colour image. */
  private async packColorAndOpacity(material: ExportMaterialDataPBR): Promise<void> {
    const { bakeValue, combineColorOpacity } = this.options;
    const { baseColorConfig: colorSlot, opacityConfig: opacitySlot } = material;
    const [color, opacity] = [this.getSource(colorSlot), this.getSource(opacitySlot)];
    // The combined image can have only one mapping: that of the colour slot, or of the opacity
    // slot if there is no colour slot.
    const slot = colorSlot ?? opacitySlot;
    if (!slot || !(color || opacity)) return;
    if (!(bakeValue || combineColorOpacity)) {
      this.keepSeparate(opacitySlot);
      // A white factor changes nothing, so the image can be exported without drawing the colour
      // into it.
      if (material.color.every((value) => value === 1)) this.keepSeparate(colorSlot);
      else if (await this.packColors(colorSlot, "baseColor", material.color)) material.color = WHITE;
      return;
    }
    // Without an opacity texture the fourth channel is constantly 1. Without a colour texture the
    // first three hold just the factors.
    const channels: Channels = [
      ...this.getColorChannels(colorSlot, bakeValue ? material.color : WHITE),
      this.getChannel(opacitySlot, material.opacityFromRGB ? Luminance : Alpha),
    ];
    // JPEG has no alpha.
    const mimeType = opacity || (await isPng(color)) ? PNG : JPEG;
    // An opacity texture "holes" gives "wood&holes" with the colour "wood", and "_&holes" without
    // one.
    const name = opacity ? joinNames(color, opacity) : (color?.getName() ?? "_");
    // A copy, because the slot may be the opacity's own, and both configs would otherwise be one
    // object.
    material.baseColorConfig = {
      ...slot,
      textureId: await this.combine("baseColor", channels, mimeType, name),
    };
    // Without baking the image holds the plain texture colours, and the factor still has to tint
    // them.
    if (bakeValue) material.color = WHITE;
  }

  private async packMetalnessAndRoughness(material: ExportMaterialDataPBR): Promise<void> {
    const { bakeValue, combineMetalRough } = this.options;
    const { metallicConfig: metalSlot, roughnessConfig: roughSlot } = material;
    const [metal, rough] = [this.getSource(metalSlot), this.getSource(roughSlot)];
    const slot = metalSlot ?? roughSlot;
    // Without baking, two slots that show the same image with the same filters need no packing and
    // end up sharing one separate file. A slot without a partner has a different key from the
    // missing one, so it is packed.
    if (!slot || !(bakeValue || (combineMetalRough && getImageKey(metalSlot) !== getImageKey(roughSlot)))) {
      this.keepSeparate(metalSlot, roughSlot);
      return;
    }
    // Roughness goes into green and metalness into blue, as glTF reads them. When baking, a
    // missing texture leaves its factor as a constant: a roughness of 0.8 fills green with 0.8, so
    // resetting the factor below loses nothing.
    const channels: Channels = [
      ONE,
      { ...this.getChannel(roughSlot, Green), multiplier: bakeValue ? material.roughnessFactor : 1 },
      { ...this.getChannel(metalSlot, Blue), multiplier: bakeValue ? material.metallicFactor : 1 },
      ONE,
    ];
    const textureId = await this.combine("metallicAndRoughness", channels, JPEG, joinNames(metal, rough));
    material.metallicConfig = { ...slot, textureId };
    // The image is now in the metalness slot, and an empty id marks this one as having none. If
    // only roughness had a texture, `slot` is this same object, so the copy above must be made
    // first.
    if (roughSlot) roughSlot.textureId = "";
    if (bakeValue) Object.assign(material, { metallicFactor: 1, roughnessFactor: 1 });
  }

  /** Returns whether the slot has a texture. */
  private async packColors(
    slot: Slot,
    kind: "baseColor" | "emissive" | "normal",
    factors: ExportColor,
  ): Promise<boolean> {
    const source = this.getSource(slot);
    // The caller then leaves its factors alone, as there is no image that could hold them.
    if (!slot || !source) return false;
    const type = kind === "normal" ? TextureType.NormalMap : TextureType.Color;
    const channels: Channels = [...this.getColorChannels(slot, factors, type), ONE];
    slot.textureId = await this.combine(kind, channels, JPEG, source.getName() || `${kind}Texture`);
    return true;
  }

  private keepSeparate(...slots: Slot[]): void {
    for (const slot of slots) {
      const texture = this.getSource(slot);
      if (!slot || !texture) continue;
      // The key contains the scene texture's id, so it must be taken before the slot's id is
      // overwritten below.
      const key = getImageKey(slot);
      // A later slot with the same image gets the id of the first.
      const entry = this.separate.get(key) ?? {
        id: getUuidV4String(),
        texture,
        filters: this.getFilters(slot),
      };
      this.separate.set(key, entry);
      slot.textureId = entry.id;
    }
  }

  /** Returns the id of the file, which is made once for equal channels. */
  private async combine(kind: string, channels: Channels, mimeType: string, name: string): Promise<string> {
    // The channel type is left out because `kind` already separates normal maps from colours. The
    // multipliers count, so one texture baked with two different colours gives two files.
    const describe = ({ texture, filters, source, multiplier }: Channel) =>
      [texture?.getDatabaseId(), filters?.getFilterString(), source, multiplier].join();
    const key = [kind, ...channels.map(describe)].join("_");
    let id = this.packedIds.get(key);
    // On a repeat the first file is kept, along with its name, and the name passed in is ignored.
    if (id === undefined) {
      const cache = this.options.getTextureCache();
      if (!cache) throw new ErrorExport("Textures can't be exported: the graphics context is lost.");
      id = getUuidV4String();
      this.packedIds.set(key, id);
      this.packed.set(id, {
        file: await cache.saveChannels(channels, mimeType, this.options.qualityLevel),
        mimeType,
        name,
      });
    }
    return id;
  }

  private getColorChannels(slot: Slot, [r, g, b]: ExportColor, type: TextureType = TextureType.Color) {
    // The type replaces the one that `getChannel` sets, which matters for normal maps.
    const get = (source: TextureSource, multiplier: number) => ({
      ...this.getChannel(slot, source),
      type,
      multiplier,
    });
    return [get(Red, r), get(Green, g), get(Blue, b)] as const;
  }

  /**
   * A missing slot and a slot whose texture isn't among the sources both give the constant 1.
   */
  private getChannel(slot: Slot, source: TextureSource): Channel {
    const texture = this.getSource(slot);
    return slot && texture
      ? { texture, filters: this.getFilters(slot), type: TextureType.Color, source }
      : ONE;
  }

  private getSource(slot: Slot): QeltTexture | undefined {
    // Finds nothing once the slot holds the id of a file, so each slot can be packed or kept only
    // once.
    return slot && this.sources.get(slot.textureId);
  }

  /** One object for equal values, by which the texture cache sees that channels share an image. */
  private getFilters(slot: ExportTextureConfig): TextureFilterSettings {
    const { saturation, hue, brightness, contrast, invert } = slot;
    // The key is built from the filter values, so slots of different materials can get the same
    // object.
    const key = getFilterString(slot);
    const filters =
      this.filters.get(key) ??
      Object.assign(new TextureFilterSettings(), { saturation, hue, brightness, contrast, invert });
    this.filters.set(key, filters);
    return filters;
  }
}

/** Equal for slots that show one texture with the same filters. */
function getImageKey(slot: Slot): string {
  // Comparable only while the slots still hold the ids of scene textures. A missing slot gives an
  // empty key.
  return slot ? `${slot.textureId}_${getFilterString(slot)}` : "";
}

/** "_" stands for a missing source. */
function joinNames(first?: QeltTexture, second?: QeltTexture): string {
  return `${first?.getName() ?? "_"}&${second?.getName() ?? "_"}`;
}

async function isPng(texture?: QeltTexture): Promise<boolean> {
  // A missing texture or one without a blob counts as not PNG, so a colour without opacity then
  // becomes a JPEG.
  const blob = texture?.getBlob();
  return !!blob && (await getImageBlobMimeType(blob)) === PNG;
}
