/** What happens to the items of a container when it is cleared. */
export const DETACH_STRATEGY = {
  /** They leave as they are. */
  NO_DETACH: "NO_DETACH",
  /** Whenever they are added again, their signals get back the listeners they have now. */
  EXPERIMENTAL__SIG_RESTORE: "RESTORE_SIGNALS",
  /** The container drops its own listeners. */
  SIG_ALL: "ALL_SIGNALS",
  /** They are disposed. */
  FULL_DETACH: "FULL_DETACH",
} as const;
export type DETACH_STRATEGY = (typeof DETACH_STRATEGY)[keyof typeof DETACH_STRATEGY];

/** One active item; several, of which a click selects one; or several, selected with Ctrl and Shift. */
export const MULTI_SELECT = { NONE: "NONE", DIRECT: "DIRECT", ADVANCED: "ADVANCED" } as const;
export type MULTI_SELECT = keyof typeof MULTI_SELECT;

/** The CSS property that hides a component. */
export const VISIBILITY_MODE = { DISPLAY: "DISPLAY", VISIBILITY: "VISIBILITY", OPACITY: "OPACITY" } as const;
export type VISIBILITY_MODE = keyof typeof VISIBILITY_MODE;

/** The side of a tooltip or popup. */
export const POSITION = { TOP: "TOP", LEFT: "LEFT", BOTTOM: "BOTTOM", RIGHT: "RIGHT" } as const;
export type POSITION = keyof typeof POSITION;

// State classes. `theme.css` gives them their effect.
export const CLASS_HIDDEN = "-hidden";
export const CLASS_HIDDEN_VISIBILITY = "-hidden_visibility";
export const CLASS_HIDDEN_OPACITY = "-hidden_opacity";
export const CLASS_ACTIVE = "-active";
export const CLASS_DISABLED = "-disabled";
export const CLASS_LOCKED = "-locked";
export const CLASS_WARNING = "-warning";
export const CLASS_SHOW_ON_TOP = "-showOnTop";
export const CLASS_SHOW_CONTENT = "-showContent";
export const CLASS_ROW_DIVIDER = "-rowDivider";
export const CLASS_DIVIDER = "-divider";
export const CLASS_DIVIDER_2 = "divider";
export const CLASS_BOTTOM_DIVIDER = "-divider_bottom";
export const DRAG = "-drag";
