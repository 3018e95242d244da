/** What changed about a scene object. */
export const PluginChangeType = {
  /** An object entered the scene; only the scene library's change tracking reports it. */
  ADD: "ADD",
  /** The object left the scene; sent once for it and once for each descendant. */
  REMOVE: "REMOVE",
  /** The object got another parent; only the scene library's change tracking reports it. */
  MOVE: "MOVE",
  NAME: "NAME",
  /** More than one thing changed, as when children are added or removed or the object becomes a copy. */
  DEFAULT: "DEFAULT",
  /** The look changed, but neither settings nor geometry. */
  APPEARANCE: "APPEARANCE",
  SETTINGS: "SETTINGS",
  /** Settings changed that refer to binary data, such as a font. */
  SETTINGS_BINARY: "SETTINGS_BINARY",
  MODIFICATOR: "MODIFICATOR",
  STATE: "STATE",
  TEXTURE_PROJECTION: "TEXTURE_PROJECTION",
  VISIBILITY: "VISIBILITY",
  LOCKED: "LOCKED",
  ON_OFF: "ON_OFF",
  RENDERING_TYPE: "RENDERING_TYPE",
  ROTATION_TYPE: "ROTATION_TYPE",
  EXPAND: "EXPAND",
  GEOMETRY: "GEOMETRY",
  /** The data "freeze" marks a change made on behalf of a listener that drives the object. */
  TRANSFORM: "TRANSFORM",
  MATERIAL: "MATERIAL",
  COMMENT_ADD: "COMMENT_ADD",
  COMMENT_UPDATE: "COMMENT_UPDATE",
  COMMENT_REMOVE: "COMMENT_REMOVE",
  BAKE_TRANSFORMATION: "BAKE_TRANSFORMATION",
  CAMERA_SAFE_FRAME: "CAMERA_SAFE_FRAME",
  OBJECT_SWITCHER: "OBJECT_SWITCHER",
  DECAL_ADDED_OR_REMOVED: "DECAL_ADDED_OR_REMOVED",
  SHADOW_PLANE: "SHADOW_PLANE",
} as const;
export type PluginChangeType = (typeof PluginChangeType)[keyof typeof PluginChangeType];

/** The picking sub-index of what belongs to an object itself and to none of its handles. */
export const SUB_INDEX_NONE = -1;
