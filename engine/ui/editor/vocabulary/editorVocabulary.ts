// Enumerations that the toolkit shares with the editing application. The viewer reads none of them.
import { namesAsValues } from "../../../core/values/namesAsValues";

/**
 * The values are HTML's own target keywords, underscore included, so they fit a link's `target`
 * attribute unchanged.
 */
export const LINK_TARGETS = { SELF: "_self", BLANK: "_blank", PARENT: "_parent", TOP: "_top" } as const;
export const LIST_TYPE = namesAsValues("SINGLE", "MULTI");
export const UnitOfLength = { INCH: "inch", MM: "mm" } as const;
export const ColorSliderType = namesAsValues("HUE", "SATURATION", "BRIGHTNESS", "CONTRAST");
/** What a floating panel is attached to. */
export const TARGET_TYPE = namesAsValues("OBJECT", "SELECTION", "FLOATING_UI");
/**
 * Maps both ways, as a numeric TypeScript enum does: PanelLockState.LOCKED is 1, and
 * PanelLockState[1] is "LOCKED". Listing its values therefore yields names and numbers mixed, four
 * entries for two states.
 */
export const PanelLockState = { UNLOCKED: 0, LOCKED: 1, 0: "UNLOCKED", 1: "LOCKED" } as const;

/**
 * "splash screen" has a space where its key has an underscore, so lower-casing a key doesn't give
 * its value.
 */
export const AssetType = {
  MATERIAL: "material",
  ENVIRONMENT: "environment",
  PROJECT: "project",
  SPLASH_SCREEN: "splash screen",
} as const;

/**
 * Compare whole names, not beginnings: PREVIEW also starts PREVIEW_VIEW, EDIT starts
 * EDIT_SUBOBJECTS, and GEN_AI_HISTORY starts GEN_AI_HISTORY_PREVIEW.
 */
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

/**
 * The two lists below label ten of these eleven curves. EASE_IN_OUT_SINE is in neither, so a
 * search for its label there must cope with finding nothing.
 */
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
 * An array, so that the order of the choices is fixed. Labels can't be derived from names: "Ease
 * auto" belongs to HERMITE_NORMALIZED, and "Ease in & out" to the cubic curve.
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
 * Shares no curve with BASIC_INTERPOLATIONS, so the two can be joined without duplicates.
 */
export const FURTHER_INTERPOLATIONS = [
  { label: "Ease out elastic", name: UIInterpolationType.EASE_OUT_ELASTIC },
  { label: "Ease out bounce", name: UIInterpolationType.EASE_OUT_BOUNCE },
  { label: "Ease out back", name: UIInterpolationType.EASE_OUT_BACK },
  { label: "Ease in & out back", name: UIInterpolationType.EASE_IN_OUT_BACK },
] as const;

/** The controls of an action's row in the interaction editor. */
export const ACTION_UI_TYPE = {
  DELAY: "DELAY",
  SUBTYPE: "ACTIONS_SUBTYPE",
  OBJECT: "ACTIVE_OBJECT",
  OBJECT_TYPE: "ACTIVE_OBJECT_TYPE",
  OBJECT_RENAME: "OBJECT_RENAME",
  ADDITIONAL_DATA_SUBOBJECT: "ADDITIONAL_DATA_CHILD",
  OBJECT_RIGHT_BUTTON: "OBJECT_PICKER",
  ...namesAsValues("ADDITIONAL_DATA_DURATION", "ADDITIONAL_DATA_INTERPOLATION"),
  TRANSFORMATION_DATA_PIVOT: "PIVOT_CHANGE",
  TRANSFORMATION_STATE_ADD: "ADD_NEW_TRANSFORMATION",
  TRANSFORMATION_STATE_RENAME: "RENAME_TRANSFORMATION_STATE",
  TRANSFORMATION_STATE_DUPLICATE: "DUPLICATE_TRANSFORMATION_STATE",
  TRANSFORMATION_STATE_DELETE: "DELETE_TRANSFORMATION_STATE",
  ...namesAsValues(
    "TRANSFORMATION_STATE_CHANGE",
    "TRANSFORMATION_STATE_OBJECT_PICKER",
    "TRANSFORMATION_MASK_CHANGE",
    "LOOK_AT_TARGET_CHANGE",
    "LOOK_AT_TARGET_PICKER",
    "LOOK_AT_BILLBOARD_CHANGE",
    "LOOK_AT_TRACK_AXIS_CHANGE",
    "LOOK_AT_UP_AXIS_CHANGE",
    "ADDITIONAL_DATA_VISIBILITY",
    "ADDITIONAL_DATA_ANIM_TEXTURE",
    "ADDITIONAL_DATA_HIGHLIGHT",
    "OPEN_COPY_LINK",
    "ADDITIONAL_DATA_SOUND",
    "ADDITIONAL_DATA_TAKE_SCREENSHOT",
    "ADDITIONAL_DATA_UPLOAD_IMAGE",
    "OBJECT_NAME_CHANGE",
    "CAROUSEL_FOR_LOCKED",
    "SET_VARIABLE",
  ),
} as const;
