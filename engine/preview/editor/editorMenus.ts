// The entries of the full editor's menus and share dialog, misspellings included. The viewer itself reads none of them.
import { namesAsValues } from "../../core/values/namesAsValues";

/**
 * The size of each table in this module is pinned in `definitions.test.ts`, so adding or removing
 * an entry means changing the number there.
 */
export const MAIN_MENU_ITEMS = namesAsValues(
  "BACK_TO_PROJECT",
  "VERSION_HISTORY",
  "EDIT_MENU",
  "EXPORT_MENU",
  "IMPORT_MENU",
  "SETTINGS",
  "HELP",
  "OPEN_DEBUG_MENU",
);
export const EDIT_MENIU_OPTIONS = namesAsValues(
  "UNDO",
  "REDO",
  "DUPLICATE",
  "SHORTCUTS",
  "DUPLICATE_LINKED",
  "MERGE",
  "CONVERT_TO_GEOMETRY",
  "GROUP",
  "UNGROUP",
  "HIDE_SELECTION",
  "LOCK_SELECTION",
  "DELETE",
);
export const SETTINGS_MENU_OPTIONS = namesAsValues(
  "AUTO_SAVE",
  "X_RAY",
  "GRID",
  "IMPORT_UNITS",
  "PUBLISH",
  "OPEN_RENDERER",
);
/**
 * `SHORTCUTS` is also in `EDIT_MENIU_OPTIONS`, so a name identifies an entry only together with
 * its menu.
 */
export const HELP_MENIU_OPTIONS = namesAsValues(
  "ONBOARDING_TUTORIAL",
  "LEARN_3D",
  "DISCORD",
  "SHORTCUTS",
  "SUPPORT",
);
export const EXPORT_OPTIONS = namesAsValues(
  "TYPE",
  "UNIT",
  "SCALE_FACTOR",
  "SIZE",
  "QUALITY",
  "SELECTION_ONLY",
  "ALL_UV_MAPS",
  "INCLUDE_CAMERA",
  "AR_FIX",
  "IMAGE_SIZE",
  "INNER_FORMAT",
  "HIDDEN_ONJECTS",
);
/**
 * The leading letter keeps the keys from being integer-like. `Object.keys` would list bare numbers
 * first and in ascending order, and the original size would no longer lead.
 */
export const SIZE_OPTIONS = {
  MAX_TEXTURE_SIZE: "Original size",
  Q2048: "2048px",
  Q1024: "1024px",
  Q512: "512px",
  Q256: "256px",
  Q128: "128px",
} as const;
export const FORMAT_OPTIONS = { ASCII: "ASCII", BINARY: "Binary" } as const;

/**
 * `RESTRICTED` is written out between the two calls because its value is spelled differently from
 * its key. Compare with the constant, not with a retyped string.
 */
export const SHARE_POPUP_ITEMS = {
  ...namesAsValues("SHARE_TO_WEB", "SYNCHRONIZE", "ALLOW_COMMENTING", "ALLOW_PUBLIC_DUPLICATING"),
  RESTRICTED: "RESTRICED",
  ...namesAsValues(
    "COPY_EMBED_CODE",
    "COPY_DIRECT_LINK",
    "COPY_EMBED_LINK",
    "COPY_FRAMER_LINK",
    "COPY_FIGMA_LINK",
    "INFO",
    "WORKSPACE",
  ),
} as const;
export const SHARE_STATUS = namesAsValues("NEEDS_SYNC", "INTERRUPT");
export const SHARE_ROW_SUBLABELS = {
  NOT_SHARED: "Anyone with the link can access this project",
  PUBLIC: "Public link - This project is live on the web",
  PRIVATE: "Private link - Workspace members with link can access",
} as const;
/**
 * The value can't be derived from the key: `SECONDARY` gives "btn-processing".
 */
export const ButtonStates = {
  PRIMARY: "btn-primary",
  SUCCESS: "btn-success",
  FAILED: "btn-failed",
  SECONDARY: "btn-processing",
} as const;
