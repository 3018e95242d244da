/*
 * Translates a texture slot into plain values for panels, and panel input back into settings.
 * Filters change their unit on the way: the settings hold fractions where panels use percent.
 * Mappings travel as the formulas that were typed, with their current values beside them. The full
 * description of a slot combines both with the size of its texture, and a texture that can't be
 * measured yields an error text in place of an exception. The CSS filters start from the panel
 * values and turn them into fractions again.
 */
import { type OBJECT_FIT, TexturePreviewFilterId } from "../../core/enums";
import type { Vector3 } from "../../core/math";
import { AlphaMode } from "../../materials/materialEnums";
import { MP4Texture } from "../../textures/animated/mp4Texture";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { TextureConfig } from "../../textures/settings/textureConfig";
import { getFilterString, TextureFilterSettings } from "../../textures/settings/textureFilterSettings";
import { TextureMapSettings } from "../../textures/settings/textureMapSettings";

/** The hue is in radians, the other numbers in percent. */
export interface UiFilters {
  readonly hue?: number;
  readonly saturation?: number;
  readonly brightness?: number;
  readonly contrast?: number;
  readonly invert?: boolean;
  /** The id of an SVG filter element in the page. */
  readonly svgFilterId?: string;
}

/**
 * Each key stands for a number on the settings and, with `Exp` added, for the expression behind
 * it. The conversions in both directions loop over this list.
 */
const MAPPING_KEYS = ["repeatX", "repeatY", "offsetX", "offsetY", "rotation"] as const;
type Mapping<Value> = Record<(typeof MAPPING_KEYS)[number], Value> & { fit: OBJECT_FIT };
export type UiMapping = Mapping<{ value: number; input: string }>;

export interface ResolutionInfo {
  /**
   * The three resolutions are -1 when the texture couldn't be measured.
   */
  readonly current: number;
  readonly maximum: number;
  readonly original: number;
  readonly landscapeMode: boolean;
  /** Height by width. */
  readonly ratio: number;
  /**
   * Present only when measuring failed.
   */
  readonly error?: string;
}

export interface TextureConfigUi {
  readonly filters: UiFilters;
  readonly mapping: UiMapping & { readonly resolution: ResolutionInfo };
  readonly overlay: Vector3;
  readonly overlayInput: string;
  readonly otherModifiers: { readonly volume?: number };
}

/**
 * Modes that are missing here have no name in panels, and converting them gives undefined.
 */
const UI_ALPHA_MODES = new Map<AlphaMode, string>([
  [AlphaMode.MASK, "mask"],
  [AlphaMode.BLEND, "blend"],
]);

function toFractions({ hue, saturation, brightness, contrast, invert }: UiFilters) {
  // Undefined stays undefined instead of becoming NaN, so a filter that was left out can still be
  // recognised.
  const fraction = (percent?: number) => (percent === undefined ? undefined : percent / 100);
  return {
    hue,
    saturation: fraction(saturation),
    brightness: fraction(brightness),
    contrast: fraction(contrast),
    invert,
  };
}

/** Converts between the settings of a texture slot and the plain values that panels work with. */
export class TextureConfigUiMapping {
  static toUIOpacityChannel(usesRgb: boolean): string {
    return usesRgb ? "rgbChannels" : "alphaChannel";
  }

  static fromUIOpacityChannel(channel: string): boolean {
    // Any other string counts as the alpha channel.
    return channel === "rgbChannels";
  }

  static toUIAlphaMode(mode: AlphaMode): string | undefined {
    return UI_ALPHA_MODES.get(mode);
  }

  static fromUIAlphaMode(name: string): AlphaMode | undefined {
    // Searches the same map backwards, so a new mode needs one entry for both directions.
    return [...UI_ALPHA_MODES.keys()].find((mode) => UI_ALPHA_MODES.get(mode) === name);
  }

  static toUIMapping(mapping: TextureMapSettings): UiMapping {
    const entries = MAPPING_KEYS.map((key) => [
      key,
      { value: mapping[key], input: mapping[`${key}Exp`].input },
    ]);
    return { ...Object.fromEntries(entries), fit: mapping.objectFit };
  }

  static fromUIMapping(inputs?: Mapping<string> | null): TextureMapSettings {
    // Without inputs the result is a new object with the defaults, not null.
    const mapping = new TextureMapSettings();
    if (!inputs) return mapping;
    // Sets the text of the expression rather than the number, so a formula such as "2*3" survives
    // and can be edited again.
    for (const key of MAPPING_KEYS) mapping[`${key}Exp`].input = inputs[key];
    mapping.objectFit = inputs.fit;
    return mapping;
  }

  static toUIFilters({ hue, saturation, brightness, contrast, invert }: TextureFilterSettings): UiFilters {
    return {
      hue,
      saturation: saturation * 100,
      brightness: brightness * 100,
      contrast: contrast * 100,
      invert,
    };
  }

  static fromUIFilters(filters?: UiFilters | null): TextureFilterSettings {
    // `Object.assign` would copy an undefined value over a default, so such entries are dropped
    // first. 0 and false are real settings and pass.
    const given = Object.entries(toFractions(filters ?? {})).filter(([, value]) => value !== undefined);
    return Object.assign(new TextureFilterSettings(), Object.fromEntries(given));
  }
}

/** The CSS filter that gives an element the colours of a filtered texture. */
export function getUiFilterString(filters: UiFilters): string {
  // The id decides between two ways: a flip filter depends on `invert` alone, while any other SVG
  // filter is added to the colour filters.
  const { svgFilterId, invert } = filters;
  const svgFilter = svgFilterId ? ` url(#${svgFilterId})` : "";
  // That filter inverts a normal map, to which no colour filter applies.
  if (svgFilterId?.includes(TexturePreviewFilterId.FLIP_G)) return invert ? svgFilter : "";
  // CSS applies filters from left to right, so the SVG filter works on colours that are already
  // adjusted. For a contrast of 200 and the id "tint" this gives " contrast(2) url(#tint)".
  return getFilterString(toFractions(filters)) + svgFilter;
}

export function getTextureResolutionInfo(texture: QeltTexture): ResolutionInfo {
  // One broken texture must not keep a panel from opening, so whatever the getters throw becomes
  // part of the result.
  try {
    const { width, height } = texture.getOriginalSize();
    return {
      current: texture.resolution,
      maximum: texture.getMaxResolution(),
      original: texture.getOriginalResolution(),
      landscapeMode: width >= height,
      ratio: height / width,
    };
  } catch (cause) {
    const summary = `Corrupted texture ${texture.getName()}`;
    console.error(`${summary}: ${cause}`);
    // `||` also replaces an empty message, so `error` is never empty and can be tested for truth.
    const error = (cause as Error | undefined)?.message || summary;
    return { current: -1, maximum: -1, original: -1, landscapeMode: false, ratio: 0, error };
  }
}

export function textureConfigToUi(
  slot: TextureConfig | null | undefined,
  fallback?: QeltTexture | null,
): TextureConfigUi | undefined {
  // The slot's own texture goes first. The fallback supplies only a texture: without a slot there
  // are no settings to describe, and the result is undefined.
  const texture = slot?.texture ?? fallback;
  if (!slot || !texture) return undefined;
  return {
    filters: TextureConfigUiMapping.toUIFilters(slot.filters),
    mapping: {
      ...TextureConfigUiMapping.toUIMapping(slot.mapping),
      resolution: getTextureResolutionInfo(texture),
    },
    overlay: slot.colorValue,
    overlayInput: slot.colorInput,
    otherModifiers:
      texture instanceof MP4Texture && texture.hasSound() ? { volume: texture.getVolume() } : {},
  };
}

/** The CSS filter of a slot. */
export function getSlotFilter(slot: TextureConfig): string {
  // The settings carry no SVG filter id, so the result holds colour filters only.
  return getUiFilterString(TextureConfigUiMapping.toUIFilters(slot.filters));
}
