/*
 * Guards the constant tables of the full editor against accidental change. One test pins the
 * number of entries of each table, one looks for shortcuts that share their keys, and two check a
 * sort order and the texture popups' rule for HDR images.
 */
import { expect, it } from "vitest";
import * as menus from "./editorMenus";
import { EDITOR_SHORTCUTS, type ShortcutDefinition } from "./editorShortcuts";
import * as interactions from "./interactionEditor";
import * as materials from "./materialEditor";
import * as icons from "./toolIcons";
import * as panels from "./viewerPanels";

it("has whole tables", () => {
  const tables = { EDITOR_SHORTCUTS, ...menus, ...interactions, ...materials, ...icons, ...panels };
  // Works for arrays and objects alike, as `Object.keys` of an array gives its indices. A new
  // export in one of the spread modules also fails the test until it is listed below.
  const sizes = Object.entries(tables).map(([name, table]) => [name, Object.keys(table).length]);
  // biome-ignore format: a table
  expect(Object.fromEntries(sizes)).toEqual({
    EDITOR_SHORTCUTS: 96, TOOL_ICONS: 86, GIZMO_SPACE_ICONS: 2, SNAP_STATE_ICONS: 2,
    MAIN_MENU_ITEMS: 8, EDIT_MENIU_OPTIONS: 12, SETTINGS_MENU_OPTIONS: 6, HELP_MENIU_OPTIONS: 5, EXPORT_OPTIONS: 12,
    SIZE_OPTIONS: 6, FORMAT_OPTIONS: 2, SHARE_POPUP_ITEMS: 12, SHARE_STATUS: 2, SHARE_ROW_SUBLABELS: 3, ButtonStates: 4,
    TRIGGER_OPTIONS: 9, ACTION_OPTIONS: 18, CONDITION_OPTIONS: 15, TRIGGERS_WITHOUT_TARGET: 2, TriggerObjectType: 5,
    TRIGGER_TARGET_PICKERS: 5, TriggerSubObjectType: 2, TRIGGER_SUBOBJECT_PICKERS: 2, ACTION_TARGET_PICKERS: 16,
    CONDITION_TARGET_PICKERS: 11, MaterialUiType: 4, MATERIAL_LIST: 2, MULTI_MATERIAL_LIST: 2, MULTI_MATERIAL_OPTIONS: 2,
    TEXTURE_POPUP_BY_KIND: 9, TEXTURE_POPUP_ACCEPTS: 9, NON_COLOR_CONFIG_PANELS: 9, SINGLE_CHANNEL_CONFIG_PANELS: 5,
    CONFIG_PANEL_FILTERS: 11, BAKER_QUALITY_OPTIONS: 4, EFFECT_UI_TYPE_LIST: 10, ADVANCED_UI_TYPE_LIST: 4, UI_ELEMENT_LIST: 11,
  });
});

it("gives only two key combinations to more than one command", () => {
  // The type counts as part of the combination, so the same keys with different types are no
  // clash.
  const combinations = Object.values<ShortcutDefinition>(EDITOR_SHORTCUTS).map(
    ({ ctrl, shift, alt, key, type }) =>
      [ctrl && "ctrl", shift && "shift", alt && "alt", key, type !== undefined && `(${type})`]
        .filter(Boolean)
        .join("+"),
  );
  // Keeps each occurrence after the first: a combination with three commands would be listed
  // twice.
  expect(combinations.filter((keys, i) => combinations.indexOf(keys) < i)).toEqual(["e", "ctrl+shift+u"]);
});

it("sorts options by code unit", () => {
  const labels = interactions.ACTION_OPTIONS.map(({ label }) => label);
  // "R" has a lower code than "n", so "AR" precedes "Animated Texture"; a sort that ignores case
  // would turn them round.
  expect(labels.slice(0, 3)).toEqual(["AR", "Animated Texture", "Animation"]);
});

it("shows HDR images only in the texture popup, and only when they are allowed", () => {
  const popups = (allowsHdr: boolean) =>
    Object.entries(materials.TEXTURE_POPUP_ACCEPTS).flatMap(([popup, accepts]) =>
      accepts({ type: "HDR" }, allowsHdr) ? popup : [],
    );
  expect([popups(false), popups(true)]).toEqual([[], ["Texture"]]);
});
