/** The kinds of materials, as projects store them. */
export const MaterialType = {
  UNKNOWN: 0,
  MATCAP: 1,
  PBR: 4,
  FLAT_COLOR: 5,
  /** Only stored: a PBR material set up as a shadow catcher. */
  SHADOW_CATCHER: 6,
  SELECTOR: 7,
  OUTLINE: 8,
  /** Only stored: a PBR material. */
  PBR_ADVANCED: 10,
  GIZMO: 11,
  GRID: 12,
  LINE: 13,
} as const;
export type MaterialType = (typeof MaterialType)[keyof typeof MaterialType];

export const MaterialChangeType = {
  ADD: "ADD",
  REMOVE: "REMOVE",
  NAME: "NAME",
  /** The content of a texture that the material uses. */
  APPEARANCE: "APPEARANCE",
  TEXTURE: "TEXTURE",
  SETTINGS: "SETTINGS",
  /** The wrapping, mapping or tint of a texture slot. */
  CONFIG_SETTINGS: "CONFIG_SETTINGS",
  FILTERS: "FILTERS",
  COLOR: "COLOR",
} as const;
export type MaterialChangeType = (typeof MaterialChangeType)[keyof typeof MaterialChangeType];

/** What the alpha of a material does, as projects store it. */
export const AlphaMode = {
  BLEND: 0,
  /** Cuts away what is below the alpha cutoff. */
  MASK: 1,
  ADDITIVE: 2,
} as const;
export type AlphaMode = (typeof AlphaMode)[keyof typeof AlphaMode];

/** The kinds of material extensions, as projects store them. */
export const MaterialExtensionType = {
  UNKNOWN: 0,
  MATCAP: 1,
  SUBDIV: 4,
  MATCAP_SAMPLER: 6,
  OUTPUT_FORMAT: 7,
  BACKFACE: 8,
  PBR: 9,
  FLAT_COLOR: 10,
  SELECTOR: 12,
  OUTLINE: 13,
  GIZMO: 14,
  LINE: 15,
  CONSTANTS: 101,
  RAND: 102,
  HEMISPHERE_LIGHT: 206,
  CLIP: 401,
} as const;
export type MaterialExtensionType = (typeof MaterialExtensionType)[keyof typeof MaterialExtensionType];
