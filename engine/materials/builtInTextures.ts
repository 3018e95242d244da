/*
 * Keeps shared holders for the engine's own textures, which can be imported before the textures
 * exist because only the field inside a holder is replaced.
 */
import type { QeltTexture } from "../textures/qeltTexture";

/** One of the engine's own textures. There is none until the engine's default data has loaded. */
export interface BuiltInTexture {
  /**
   * Read this when it is needed and allow for null; a value taken out early does not follow a
   * later assignment.
   */
  texture: QeltTexture | null;
}

export const SHADOW_OPACITY_MAP_TEXTURE: BuiltInTexture = { texture: null };
export const MATCAP_VIOLET_TEXTURE: BuiltInTexture = { texture: null };
export const MATCAP_WHITE_TEXTURE: BuiltInTexture = { texture: null };
export const IMAGE_PLANE_TEXTURE: BuiltInTexture = { texture: null };
export const DEFAULT_IMAGE_TEXTURE: BuiltInTexture = { texture: null };
export const DEFAULT_NORMAL_MAP_TEXTURE: BuiltInTexture = { texture: null };
export const DEFAULT_ANIMATED_TEXTURE: BuiltInTexture = { texture: null };
export const DEFAULT_ANIMATED_NORMAL_MAP_TEXTURE: BuiltInTexture = { texture: null };
export const DEFAULT_HOTSPOT_IMAGE: BuiltInTexture = { texture: null };
