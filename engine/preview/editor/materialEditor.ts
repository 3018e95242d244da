// The lists of the full editor's material, texture and bake panels. The viewer itself reads none of them.

import { TexturePreviewFilterId as FILTER } from "../../core/enums";
import { namesAsValues } from "../../core/values/namesAsValues";
import type { QeltTexture, TextureType } from "../../textures/qeltTexture";
import {
  BakerPanelQuality,
  CONFIG_TYPE_PANEL as PANEL,
  TEXTURE_POPUP_TYPE as POPUP,
} from "../../ui/editor/vocabulary/settingsPanelKeys";

export const MaterialUiType = {
  NONE: "",
  PBR_BASIC: "basicPBR",
  PBR_ADVANCED: "advancedPBR",
  SHADOW_CATCHER: "shadowCatcher",
} as const;
export const MATERIAL_LIST = namesAsValues("COLLAPSE_ALL", "ADD_MATERIAL");
export const MULTI_MATERIAL_LIST = namesAsValues("COLLAPSE_ALL_TO_SELECTED", "COLLAPSE_ALL_TO_NEW");
/**
 * The names come from `MULTI_MATERIAL_LIST`, but the order here is its own. Only the second entry
 * has a `disabled` key.
 */
export const MULTI_MATERIAL_OPTIONS = [
  { name: MULTI_MATERIAL_LIST.COLLAPSE_ALL_TO_NEW, label: "Merge all into New" },
  { name: MULTI_MATERIAL_LIST.COLLAPSE_ALL_TO_SELECTED, label: "Replace all with Selected", disabled: true },
] as const;

/**
 * The union of the values of `POPUP`, not of its keys.
 */
type Popup = (typeof POPUP)[keyof typeof POPUP];

/**
 * The `Record` over `TextureType` makes the compiler ask for an entry as soon as a new type of
 * texture is added.
 */
export const TEXTURE_POPUP_BY_KIND: Readonly<Record<TextureType, Popup>> = {
  SVG: POPUP.IMAGE_TEXTURE,
  IMAGE: POPUP.IMAGE_TEXTURE,
  HDR: POPUP.IMAGE_TEXTURE,
  LOTTIE: POPUP.ANIMATED_IMAGE_TEXTURE,
  GIF: POPUP.ANIMATED_IMAGE_TEXTURE,
  MP4: POPUP.ANIMATED_IMAGE_TEXTURE,
  LINEAR_GRADIENT: POPUP.GRADIENT_TEXTURE_LINEAR,
  RADIAL_GRADIENT: POPUP.GRADIENT_TEXTURE_RADIAL,
  FIGMA_FRAME: POPUP.FIGMA_FRAME,
};

type TextureTest = (texture: Pick<QeltTexture, "type">, allowsHdr?: boolean) => boolean;

/**
 * Two conditions must hold: the type belongs to this popup, and an HDR image is allowed. For
 * `IMAGE_TEXTURE` an HDR texture gives false when `allowsHdr` is left out and true when it is set;
 * for another popup it gives false either way.
 */
const acceptedBy =
  (popup: Popup): TextureTest =>
  ({ type }, allowsHdr = false) =>
    TEXTURE_POPUP_BY_KIND[type] === popup && (allowsHdr || type !== "HDR");

/** Whether a kind of popup can show a texture. */
export const TEXTURE_POPUP_ACCEPTS = Object.fromEntries(
  Object.values(POPUP).map((popup) => [popup, acceptedBy(popup)]),
) as Readonly<Record<Popup, TextureTest>>;

/**
 * The panels of `CONFIG_PANEL_FILTERS` without `BASE_COLOR` and `EMISSION`.
 */
export const NON_COLOR_CONFIG_PANELS = [
  PANEL.ROUGHNESS,
  PANEL.METALNESS,
  PANEL.OPACITY,
  PANEL.NORMAL_MAP,
  PANEL.REFLECTIVITY,
  PANEL.REFRACTION_THICKNESS_MAP,
  PANEL.AMBIENT_OCCLUSION,
  PANEL.LIGHT_MAP,
  PANEL.THINFILM,
] as const;
/**
 * A subset of the list above, without the normal map, reflectivity, light map and thin film.
 */
export const SINGLE_CHANNEL_CONFIG_PANELS = [
  PANEL.ROUGHNESS,
  PANEL.METALNESS,
  PANEL.OPACITY,
  PANEL.AMBIENT_OCCLUSION,
  PANEL.REFRACTION_THICKNESS_MAP,
] as const;

/**
 * A filter doesn't lead back to one panel, as `OPACITY` serves two. Occlusion, roughness and
 * metalness show the red, green and blue channel, the layout glTF uses, so one packed image can
 * hold all three.
 */
export const CONFIG_PANEL_FILTERS = [
  { mat: PANEL.BASE_COLOR, filter: FILTER.BASE_COLOR },
  { mat: PANEL.EMISSION, filter: FILTER.EMISSION },
  { mat: PANEL.LIGHT_MAP, filter: FILTER.LIGHT_MAP },
  { mat: PANEL.REFLECTIVITY, filter: FILTER.REFLECTIVITY },
  { mat: PANEL.THINFILM, filter: FILTER.THINFILM },
  { mat: PANEL.OPACITY, filter: FILTER.OPACITY },
  { mat: PANEL.REFRACTION_THICKNESS_MAP, filter: FILTER.OPACITY },
  { mat: PANEL.NORMAL_MAP, filter: FILTER.FLIP_G },
  { mat: PANEL.ROUGHNESS, filter: FILTER.CHANNEL_G },
  { mat: PANEL.METALNESS, filter: FILTER.CHANNEL_B },
  { mat: PANEL.AMBIENT_OCCLUSION, filter: FILTER.CHANNEL_R },
] as const;

/**
 * Shown from the lowest preset to the highest, with the custom setting last.
 */
export const BAKER_QUALITY_OPTIONS = [
  { name: BakerPanelQuality.DRAFT, label: "Draft" },
  { name: BakerPanelQuality.MEDIUM, label: "Medium" },
  { name: BakerPanelQuality.HIGH, label: "High" },
  { name: BakerPanelQuality.CUSTOM, label: "Custom" },
] as const;
