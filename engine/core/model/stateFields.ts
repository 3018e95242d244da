// The keys under which configurator states and interactions read and write an object's properties. They are
// part of the stored formats.

export const STATE_COMMON_PLUGIN_FIELDS = {
  VISIBILITY: "visibility",
  ACTIVE_MATERIAL_ID: "active_material_id",
  POSITION_X: "position_x",
  POSITION_Y: "position_y",
  POSITION_Z: "position_z",
  SCALE_X: "scale_x",
  SCALE_Y: "scale_y",
  SCALE_Z: "scale_z",
  EULER_X: "euler_x",
  EULER_Y: "euler_y",
  EULER_Z: "euler_z",
  QUATERNION: "quaternion",
} as const;

export const STATE_MATERIAL_FIELDS = {
  COLOR_TEXTURE_ID: "color_texture_id",
  OPACITY_TEXTURE_ID: "opacity_texture_id",
  EMISSION_TEXTURE_ID: "emission_texture_id",
} as const;

export const STATE_OBJECT_SWITCHER_FIELDS = { ACTIVE_CHILD_ID: "object_switcher_active_child_id" } as const;
export const STATE_INTERACTION_FIELDS = { DISABLE: "disable" } as const;
export const STATE_VARIABLE_FIELDS = { INPUT: "input" } as const;
export const STATE_USER_INTERFACE_FIELDS = { VISIBILITY: "visibility" } as const;

/** A mesh has one more key for each morph target: this prefix and the target's index. */
export const MORPH_WEIGHT_PREFIX = "morph_weight_";

/** Far beyond any real mesh. Counts and indices come from files, and millions of targets would fill the memory. */
export const MAX_MORPH_TARGETS = 2 ** 14;

const F = STATE_COMMON_PLUGIN_FIELDS;

/** The vector component that a position, scale or Euler key names. */
const COMPONENTS: ReadonlyMap<string, number> = new Map([
  ...[F.POSITION_X, F.SCALE_X, F.EULER_X].map((key) => [key, 0] as const),
  ...[F.POSITION_Y, F.SCALE_Y, F.EULER_Y].map((key) => [key, 1] as const),
  ...[F.POSITION_Z, F.SCALE_Z, F.EULER_Z].map((key) => [key, 2] as const),
]);

export function transformTypeToComponentIdx(key: string): number | undefined {
  return COMPONENTS.get(key);
}

/** The key itself when a transformation state can hold it, else null. */
export function isTransformationState(key: string): string | null {
  return COMPONENTS.has(key) || key === F.QUATERNION || isMorphWeightField(key) ? key : null;
}

export function morphWeightField(index: number): string {
  return `${MORPH_WEIGHT_PREFIX}${index}`;
}

export function isMorphWeightField(key: string): boolean {
  if (!key.startsWith(MORPH_WEIGHT_PREFIX) || morphWeightIndex(key) >= MAX_MORPH_TARGETS) return false;
  return !Number.isNaN(Number(key.slice(MORPH_WEIGHT_PREFIX.length)));
}

/** The morph target that a key names; NaN when it names none, as the bare prefix does. */
export function morphWeightIndex(key: string): number {
  return Number.parseInt(key.slice(MORPH_WEIGHT_PREFIX.length), 10);
}
