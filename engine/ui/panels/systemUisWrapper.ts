import type { Component } from "../framework/component";
import { Container, type ContainerProps } from "../framework/container";

/** The kinds of system panels. */
export const SYSTEM_UI_TYPE = {
  MATERIAL_POPUP: "MATERIAL_POPUP",
  TEXTURE_BAKER_POPUP: "BAKER_POPUP",
  TEXTURE_POPUP: "TEXTURE_POPUP",
  ENVIRONMENT_POPUP: "ENVIRONMENT_POPUP",
  BACKGROUND_POPUP: "BACKGROUND_POPUP",
  GROUND_PLANE_POPUP: "GROUND_PLANE_POPUP",
  AR_POPUP: "AR_POPUP",
  REFLECTIONS_POPUP: "REFLECTIONS_POPUP",
  AMBINET_OCCLUSION_POPUP: "AMBINET_OCCLUSION_POPUP",
  SOFT_SHADOWS_POPUP: "SOFT_SHADOWS_POPUP",
  FADING_POPUP: "FADING_POPUP",
  ADJUSTMENTS_POPUP: "ADJUSTMENTS_POPUP",
  COLOR_BALANCE_POPUP: "COLOR_BALANCE_POPUP",
  VIGNETTE_POPUP: "VIGNETTE_POPUP",
  GRAIN_POPUP: "GRAIN_POPUP",
  BLOOM_POPUP: "BLOOM_POPUP",
  MATERIAL_LIB_POPUP: "MATERIAL_LIB_POPUP",
  MSAA_POPUP: "MSAA_POPUP",
  MOUSE_CONTROLS_POPUP: "MOUSE_CONTROLS_POPUP",
  LOADING_SCREEN_POPUP: "LOADING_SCREEN_POPUP",
  INTERACTION_PROMPT_POPUP: "INTERACTION_PROMPT_POPUP",
  TURNTABLE_POPUP: "TURNTABLE_POPUP",
  WEBXR_POPUP: "WEBXR_POPUP",
  SPLASH_SCREEN: "SPLASH_SCREEN",
  MATERIAL_SWITCHER_DATA_POPUP: "MATERIAL_SWITCHER_DATA_POPUP",
  OBJECT_SWITCHER_DATA_POPUP: "OBJECT_SWITCHER_DATA_POPUP",
  TEXT_DATA_POPUP: "TEXT_DATA_POPUP",
  DIVIDER_POPUP: "DIVIDER_POPUP",
  CONTAINER_POPUP: "CONTAINER_POPUP",
  BUTTON_DATA_POPUP: "BUTTON_DATA_POPUP",
  IMAGE_DATA_POPUP: "IMAGE_DATA_POPUP",
  EVENTS: "TARGET",
  TRIGGER: "TRIGGER",
  HOTSPOT: "HOTSPOT",
  INTERACTION_ACTION: "INTERACTION_ACTION",
  INTERACTION_CONDITIONS: "INTERACTION_CONDITIONS",
  INTERACTION_TRIGGER: "INTERACTION_TRIGGER",
  PROGRESS_POPUP: "PROGRESS_POPUP",
  SELECTION_POPUP: "SELECTION_POPUP",
} as const;
/**
 * The union of the values, not of the keys: `EVENTS` contributes "TARGET" and
 * `TEXTURE_BAKER_POPUP` contributes "BAKER_POPUP".
 */
export type SYSTEM_UI_TYPE = (typeof SYSTEM_UI_TYPE)[keyof typeof SYSTEM_UI_TYPE];

type SystemUi = Component & { readonly floatingUiType?: SYSTEM_UI_TYPE };

/** Holds floating system panels, such as hotspot markers. */
export class SystemUIsWrapper<Item extends SystemUi = SystemUi> extends Container<Item> {
  constructor(props: ContainerProps<Item> = {}) {
    super(props);
    this.addClass("FloatingUI-wrapper");
  }

  /** Removes the panel whose database id is that of the new one or, when that has none, its type. */
  replace(item: Item, dispose = true): this {
    // The old panel goes before the new one is added, since afterwards the lookup could meet two
    // panels with the same id. An empty id doesn't fall back to the type, as `??` passes over null
    // and undefined alone.
    this.remove(this.getItemByDatabaseId(item.getDatabaseId() ?? item.floatingUiType), dispose);
    return this.add(item);
  }

  getOfType(type: SYSTEM_UI_TYPE): Item[] {
    // Gives a new array, so panels may be removed while a caller walks through it.
    return this.getItems().filter((item) => item.floatingUiType === type);
  }

  /** Does nothing: only a class can hide the wrapper. */
  override setVisible(): this {
    // Returns the wrapper so that chained calls go on working.
    return this;
  }
}
