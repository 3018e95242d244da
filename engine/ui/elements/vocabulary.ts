export const WebCompType = {
  CUSTOMIZER_POPUP: "CUSTOMIZER-POPUP",
  CONTAINER: "CONTAINER",
  TEXT: "TEXT",
  BUTTON: "BUTTON",
  DIVIDER: "DIVIDER",
  IMAGE: "IMAGE",
  SELECT: "SELECT",
  SWATCH: "SWATCH",
  SLIDER: "SLIDER",
  INPUT: "INPUT",
  EMBED_WINDOW: "EMBED_WINDOW",
  COLOR_PICKER: "COLOR_PICKER",
} as const;
export type WebCompType = (typeof WebCompType)[keyof typeof WebCompType];

export function getTagName(type: WebCompType): string {
  return `qelt-${type.toLowerCase()}`;
}

/** Attributes that mark the inner nodes to which the host applies each kind of style. */
export const WebCompData = {
  DIMENSIONS: "data-dimensions-target",
  BACKGROUND: "data-background-target",
  BORDER_RADIUS: "data-border-radius-target",
  BORDER: "data-border-target",
  FONT: "data-font-target",
  UNIQUE_SETTINGS: "data-unique-target",
} as const;
export type WebCompData = (typeof WebCompData)[keyof typeof WebCompData];

export const WebCompDataArray: readonly WebCompData[] = Object.values(WebCompData);

/** Marks the chosen option of a swatch or select, and the customizer in front. */
export const CLASS_QELT_ACTIVE = "-qelt-active";

const COMMON_ATTRIBUTES = [
  "customizerid",
  "uuid",
  "update_styles",
  "border_color",
  "border_hover_color",
  "border_thickness",
  "border_radius",
  "href",
];

export function getObservedAttributes(extraNames: readonly string[] = []): string[] {
  return [...COMMON_ATTRIBUTES, ...extraNames];
}
