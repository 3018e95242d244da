// Enumerations that the toolkit shares with the editing application. The viewer reads none of them.
import { namesAsValues } from "../statics/namesAsValues";

/**
 * The values are the keywords that the HTML `target` attribute understands, leading underscore
 * included.
 */
export const LINK_TARGETS = { SELF: "_self", BLANK: "_blank", PARENT: "_parent", TOP: "_top" } as const;
export const LIST_TYPE = namesAsValues("SINGLE", "MULTI");
export const UnitOfLength = { INCH: "inch", MM: "mm" } as const;
export const ColorSliderType = namesAsValues("HUE", "SATURATION", "BRIGHTNESS", "CONTRAST");
/** What a floating panel is attached to. */
export const TARGET_TYPE = namesAsValues("OBJECT", "SELECTION", "FLOATING_UI");
/**
 * Maps both ways, like a numeric enum: PanelLockState.LOCKED is 1 and PanelLockState[1] is
 * "LOCKED". Object.values therefore returns the numbers and the names mixed.
 */
export const PanelLockState = { UNLOCKED: 0, LOCKED: 1, 0: "UNLOCKED", 1: "LOCKED" } as const;

/**
 * The values can't be derived from the keys by lower-casing: SPLASH_SCREEN is "splash screen",
 * with a space.
 */
export const AssetType = {
  MATERIAL: "material",
  ENVIRONMENT: "environment",
  PROJECT: "project",
  SPLASH_SCREEN: "splash screen",
} as const;

export const UIKavrelMode = namesAsValues(
  "VIEWER",
  "PREVIEW",
  "PREVIEW_VIEW",
  "OBJECT",
  "ANIMATE",
  "INTERACT",
  "SELECTION_MANAGER",
  "ORIGIN",
  "EDIT",
  "EDIT_SUBOBJECTS",
  "NO_UI",
  "GEN_AI_HISTORY",
  "GEN_AI_HISTORY_PREVIEW",
);

export const UIInterpolationType = namesAsValues(
  "CONSTANT",
  "LINEAR",
  "HERMITE_NORMALIZED",
  "EASE_IN_CUBIC",
  "EASE_OUT_CUBIC",
  "EASE_IN_OUT_CUBIC",
  "EASE_OUT_ELASTIC",
  "EASE_OUT_BOUNCE",
  "EASE_IN_OUT_SINE",
  "EASE_OUT_BACK",
  "EASE_IN_OUT_BACK",
);

/**
 * Pairs the wording for the user with the stored name. The two can differ, as "Ease auto" stands
 * for HERMITE_NORMALIZED, so look entries up by name and not by label.
 */
export const BASIC_INTERPOLATIONS = [
  { label: "Constant", name: UIInterpolationType.CONSTANT },
  { label: "Linear", name: UIInterpolationType.LINEAR },
  { label: "Ease auto", name: UIInterpolationType.HERMITE_NORMALIZED },
  { label: "Ease in & out", name: UIInterpolationType.EASE_IN_OUT_CUBIC },
  { label: "Ease in", name: UIInterpolationType.EASE_IN_CUBIC },
  { label: "Ease out", name: UIInterpolationType.EASE_OUT_CUBIC },
] as const;

/**
 * Shares no name with BASIC_INTERPOLATIONS, so the two lists can be joined without duplicates.
 * EASE_IN_OUT_SINE is in neither of them and finds no label here.
 */
export const FURTHER_INTERPOLATIONS = [
  { label: "Ease out elastic", name: UIInterpolationType.EASE_OUT_ELASTIC },
  { label: "Ease out bounce", name: UIInterpolationType.EASE_OUT_BOUNCE },
  { label: "Ease out back", name: UIInterpolationType.EASE_OUT_BACK },
  { label: "Ease in & out back", name: UIInterpolationType.EASE_IN_OUT_BACK },
] as const;
