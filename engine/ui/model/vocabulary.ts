// The enumerations of the in-scene user interface. Projects store these values, misspellings included.

/** The kinds of elements. There are no titles; only the word is reserved. */
export const userInterfaceObjects = {
  CUSTOMIZER: "CUSTOMIZER",
  CONTAINER: "CONTAINER",
  TITLE: "TITLE",
  TEXT: "TEXT",
  IMAGE: "IMAGE",
  DIVIDER: "DIVIDER",
  BUTTON: "BUTTON",
  SLIDER: "SLIDER",
  INPUT_FIELD: "INPUT_FILED",
  EMBED: "EMBED",
  COLOR_PANEL: "COLOR_PANEL",
  OBJECT_SWITCHER_DATA: "OBJECT_SWITCHER_DATA",
  MATERIAL_SWITCHER_DATA: "MATERIAL_SWITCHER_DATA",
} as const;
export type UserInterfaceType = (typeof userInterfaceObjects)[keyof typeof userInterfaceObjects];

/** What changed about an element. */
export const UIChangeType = {
  /** An element entered the scene; only the scene's change tracking reports it. */
  ADD: "ADD",
  /** An element left the scene; as `ADD`. */
  REMOVE: "REMOVE",
  NAME: "NAME",
  /** A panel became one of another type, which its name doesn't show. */
  NAME_REQUEST: "NAME_REQUEST",
  SETTINGS: "SETTINGS",
  /** Settings changed that refer to binary data, such as a font. */
  SETTINGS_BINARY: "SETTINGS_BINARY",
  SET_OBJECT_LIST_PARENT: "SET_OBJECT_LIST_PARENT",
  OBJECT_REFERENCE: "OBJECT_REFERENCE",
  SET_CHILD: "SET_CHILD",
  UNSET_CHILD: "UNSET_CHILD",
  EXPAND: "EXPAND",
  VISIBILITY: "VISIBILITY",
} as const;
export type UIChangeType = (typeof UIChangeType)[keyof typeof UIChangeType];

/** The groups of style fields that settings can carry. */
export const MIXIN_TYPE = {
  BACKGROUND: "BACKGROUND",
  BORDER: "BORDER",
  CSS: "CSS",
  EFFECTS: "EFFECTS",
  FONT: "FONT",
  LAYOUT: "LAYOUT",
} as const;
export type MIXIN_TYPE = (typeof MIXIN_TYPE)[keyof typeof MIXIN_TYPE];

/** How a width or height is found: as given, as small as the content allows, or all that the parent has. */
export const DIMENSION_TYPE = { FIXED: "FIXED", HUG: "HUG", FILL: "FILL" } as const;
export type DIMENSION_TYPE = (typeof DIMENSION_TYPE)[keyof typeof DIMENSION_TYPE];

/** The direction in which children follow each other. */
export const FLEX_DIRECTION = { COLUMN: "column", ROW: "row" } as const;
export type FLEX_DIRECTION = (typeof FLEX_DIRECTION)[keyof typeof FLEX_DIRECTION];

export const FLEX_POSITION = {
  START: "flex-start",
  CENTER: "center",
  END: "flex-end",
  SPACE_BETWEEN: "space-between",
} as const;
export type FLEX_POSITION = (typeof FLEX_POSITION)[keyof typeof FLEX_POSITION];

/** How a switcher shows its choices. */
export const SINGLE_CHOICE_COMPS = { SELECT: "SELECT", SWATCH: "SWATCH" } as const;
export type SINGLE_CHOICE_COMPS = (typeof SINGLE_CHOICE_COMPS)[keyof typeof SINGLE_CHOICE_COMPS];

/** The four sides, and the nine cells of a grid with the horizontal word first. */
export const PREDEFINED_POSITIONS = {
  TOP: "TOP",
  LEFT: "LEFT",
  BOTTOM: "BOTTOM",
  RIGHT: "RIGHT",
  LEFT_TOP: "LEFT_TOP",
  LEFT_CENTER: "LEFT_CENTER",
  LEFT_BOTTOM: "LEFT_BOTTOM",
  CENTER_TOP: "CENTER_TOP",
  CENTER: "CENTER",
  CENTER_BOTTOM: "CENTER_BOTTOM",
  RIGHT_TOP: "RIGHT_TOP",
  RIGHT_CENTER: "RIGHT_CENTER",
  RIGHT_BOTTOM: "RIGHT_BOTTOM",
} as const;
export type PREDEFINED_POSITIONS = (typeof PREDEFINED_POSITIONS)[keyof typeof PREDEFINED_POSITIONS];

/** Whether a panel floats over the view or is docked to one of its sides. */
export const CUSTOMIZER_TYPE = { FLOATING: "FLOATING", DOCKED: "DOCKED" } as const;
export type CUSTOMIZER_TYPE = (typeof CUSTOMIZER_TYPE)[keyof typeof CUSTOMIZER_TYPE];

export const DEFAULT_UI_BACKGROUND = "#fcfcfc";
export const LIGHT_GREY = "#efefef";
export const SOFT_GREY = "#d0d0d0";
export const ALMOST_BLACK = "#252525";
export const PRIMARY = "#6100ff";
export const WHITE = "#ffffff";
