// The field and tab keys of an editor's settings panels, misspellings included. The viewer itself reads none of them.
import { namesAsValues } from "../../../core/values/namesAsValues";

export const REFLECTION_DATA = namesAsValues(
  "REALTIME_SAMPLES",
  "STEADY_SAMPLES",
  "SELECTION_ONLY",
  "SELECTED_PLUGIN_OR_SELECTION",
);
/**
 * Field keys are unique within a table, not across tables. INTENSITY is also a field of
 * FADING_DATA, GRAIN_DATA and BLOOM_DATA, so code that receives a key must also know which effect
 * it belongs to.
 */
export const AO_DATA = namesAsValues("INTENSITY", "RADIUS");
export const FADING_DATA = namesAsValues("START", "INTENSITY");
/**
 * The values are words, not numbers: "FOUR" has to be mapped to 4 before it can serve as a sample
 * count.
 */
export const MSAA_POPUP_SAMPLE_VALUES = { SAMPLES_2: "TWO", SAMPLES_4: "FOUR", SAMPLES_8: "EIGHT" } as const;
export const MSAA_DATA = namesAsValues("SAMPLES");
export const COLOR_BALANCE_DATA = namesAsValues("RED", "GREEN", "BLUE", "OFFSET", "RANGE");
export const COLOR_BALANCE_RANGE = namesAsValues("LOW", "MID", "HIGH");
export const VIGNETTE_DATA = namesAsValues("RADIUS", "SOFTNESS");
export const GRAIN_DATA = namesAsValues("INTENSITY", "TYPE_OF_GRAIN");
export const TYPE_OF_GRAIN = namesAsValues("MULTIPLICATIVE", "ADDITIVE");
export const ADJUSTMENTS_DATA = namesAsValues("SATURATION", "CONTRAST", "EXPOSURE", "TONEMAPPING");
/**
 * Written out because the value "TRESHOLD" is spelled differently from its key. Compare with
 * BLOOM_DATA.THRESHOLD, not with a string typed by hand.
 */
export const BLOOM_DATA = { INTENSITY: "INTENSITY", THRESHOLD: "TRESHOLD", SIZE: "SIZE" } as const;
export const EffectUiType = namesAsValues(
  "REFLECTIONS",
  "AMBIENT_OCCLUSION",
  "SOFT_SHADOWS",
  "FADING",
  "MSAA",
  "ADJUSTMENTS",
  "COLOR_BALANCE",
  "VIGNETTE",
  "GRAIN",
  "BLOOM",
);
export const AR_DATA = namesAsValues(
  "UPLOAD_GLB",
  "UPLOAD_USDZ",
  "REFRESH_GLB",
  "REFRESH_USDZ",
  "ALLOW_SCALING",
  "UNIT",
  "SCALE_FACTOR",
  "DYNAMIC_AR",
  "BACKLINK",
  "LANGUAGE",
  "SELECTION_ID",
  "TURN_OFF_SELECTION",
  "BUTTON_VISIBILITY",
  "ALIGN",
  "MAX_AR_BUTTON_WIDTH",
  "PADDING",
  "CUSTOM_IMAGE",
  "DELETE_CUSTOM_IMAGE",
);
export const AR_TABS = namesAsValues("SOURCE", "TRIGGER", "BEHAVIOR");
export const AR_BUTTON_VISIBILITY = namesAsValues("SHOW", "HIDE");
/**
 * ALL is no format of its own, so code that picks a file by this key needs a separate case for it.
 */
export const AR_FILE = namesAsValues("GLB", "USDZ", "ALL");
/**
 * Written out because the key IMPORT has the value "UPLOAD".
 */
export const CUSTOM_IMAGE_DATA = { IMPORT: "UPLOAD", DELETE: "DELETE" } as const;
/**
 * Shares keys such as ALIGN, PADDING and UNIT with AR_DATA, but the switch for scaling is
 * SCALE_ALLOWED here and ALLOW_SCALING there, so one handler can't serve both tables unchanged.
 */
export const WEBXR_DATA = namesAsValues(
  "BUTTON_VISIBILITY",
  "ALIGN",
  "PADDING",
  "WIDTH",
  "ENTER_IMAGE",
  "EXIT_IMAGE",
  "DELETE_ENTER_IMAGE",
  "DELETE_EXIT_IMAGE",
  "SCALE_ALLOWED",
  "UNIT",
  "SCALE_FACTOR",
);
export const WEBXR_TABS = namesAsValues("TRIGGER", "BEHAVIOR");
export const WEBXR_BUTTON_VISIBILITY = namesAsValues("SHOW", "HIDE");
export const MOUSE_CONTROLS_DATA = namesAsValues(
  "ROTATION",
  "PANNING",
  "DOLLY_SENSITIVITY",
  "DOLLY_CURSOR",
  "MOUSE_FOLLOW",
  "FOLLOW_SENSITIVITY",
  "RESUME",
  "INVERT_AXES",
);
export const LOADING_SCREEN_TABS = namesAsValues("BACKGROUND", "PRELOADER", "PLAY_BUTTON");
/**
 * BACKGROUND is also a key in LOADING_SCREEN_TABS, so the string alone doesn't tell a tab from a
 * field. The image sizes come in pairs, where the key ending in _ON is separate from the size
 * itself.
 */
export const LOADING_SCREEN_DATA = namesAsValues(
  "BACKGROUND",
  "USE_COVER_IMAGE",
  "BLUR",
  "PRELOADER_IMAGE",
  "DELETE_PRELOADER_IMAGE",
  "PRELOADER_IMAGE_SIZE",
  "PRELOADER_IMAGE_SIZE_ON",
  "AUTOPLAY",
  "PLAY_BUTTON_IMAGE",
  "DELETE_PLAY_BUTTON_IMAGE",
  "PLAY_BUTTON_IMAGE_SIZE",
  "PLAY_BUTTON_IMAGE_SIZE_ON",
);
/**
 * Written out because IMAGE_DELETED has its words swapped in the value, "DELETED_IMAGE".
 */
export const INTERACTION_PROMPT_DATA = {
  IMAGE: "IMAGE",
  IMAGE_DELETED: "DELETED_IMAGE",
  IMAGE_SIZE_ON: "IMAGE_SIZE_ON",
  IMAGE_SIZE: "IMAGE_SIZE",
  VERTICAL_OFFSET: "VERTICAL_OFFSET",
  ANIMATE: "ANIMATE",
  HIDE_ON: "HIDE_ON",
} as const;
export const InteractionPromptTabNames = { DESIGN: "Design", BEHAVIOUR: "Behaviour" } as const;
export const ADVANCED_UI_TYPE = namesAsValues(
  "LOADING_SCREEN",
  "MOUSE_CONTROLS",
  "INTERACTION_PROMPT",
  "WEBXR",
);
export const PROGRESS_POPUP_DATA_OCCT = namesAsValues("PROGRESS");
/**
 * Key and value can differ completely: COLOR is "Solid" and HDR is "Environment". The latter is
 * also a value in TEXTURE_TAB_NAMES, so keep a type and a tab apart by their tables.
 */
export const TEXTURE_POPUP_TYPE = {
  COLOR: "Solid",
  GRADIENT_TEXTURE_LINEAR: "Linear",
  GRADIENT_TEXTURE_RADIAL: "Radial",
  IMAGE_TEXTURE: "Texture",
  ANIMATED_IMAGE_TEXTURE: "Animation",
  FIGMA_FRAME: "Figma Frame",
  HDR: "Environment",
  TRANSPARENT: "Transparent",
  GROUND: "Ground",
} as const;
/**
 * Spelling is part of the key: REFRACTION_ABSORTION_COLOR has to be used exactly as it stands.
 */
export const CONFIG_TYPE_PANEL = namesAsValues(
  "BASE_COLOR",
  "ROUGHNESS",
  "METALNESS",
  "OPACITY",
  "EMISSION",
  "NORMAL_MAP",
  "SUBSURFACE_CLEARCOAT_COLOR",
  "REFRACTION_ABSORTION_COLOR",
  "REFRACTION_THICKNESS_MAP",
  "REFLECTIVITY",
  "AMBIENT_OCCLUSION",
  "LIGHT_MAP",
  "THINFILM",
);
/**
 * The black and white points have two keys each, with and without _SUBMIT. Match the whole key,
 * since a test of its beginning would confuse them.
 */
export const BakerDataNames = namesAsValues(
  "UNWRAP",
  "USEUV0",
  "RESOLUTION",
  "QUALITY",
  "SAMPLE_COUNT",
  "DENOISE",
  "DYNAMIC_OR_BAKED",
  "BLACK_POINT",
  "WHITE_POINT",
  "BLACK_POINT_SUBMIT",
  "WHITE_POINT_SUBMIT",
);
export const BakerPanelQuality = namesAsValues("DRAFT", "MEDIUM", "HIGH", "CUSTOM");
export const BakerPanelDynamicTab = namesAsValues("DYNAMIC", "BAKED");
export const ENVIRONMENT_MODE_SELECTOR = namesAsValues("PROJECTED", "CLASSIC");
export const TEXTURE_TAB_NAMES = {
  ADJUST: "Adjust",
  TRANSFORM: "Transform",
  OVERLAY: "Overlay",
  BAKER: "Bake",
  FIGMA: "Figma",
  ENVIRONMENT: "Environment",
} as const;
/**
 * Its PROGRESS is the same string as the one in PROGRESS_POPUP_DATA_OCCT, so the key doesn't show
 * which popup it came from.
 */
export const PROGRESS_POPUP_DATA = namesAsValues("PROGRESS", "ESTIMATED_TIME");
export const ENVIRONMENT_TABS = { ADJUST: "Adjust", LIBRARY: "Library" } as const;
/**
 * The keys name percentages, while the values are factors held as strings: TEN is 10 %, thus
 * "0.1", and THOUSAND is "10". Convert them before calculating, because + would join them as text.
 */
export const TIMELINE_SCALE_PERCENTAGE = { TEN: "0.1", HUNDRED: "1", THOUSAND: "10" } as const;
