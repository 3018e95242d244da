/** A GLB file is a header (magic, version, total length) and chunks (length, type, data), all little-endian. */
export const GLB = {
  MAGIC: 0x46546c67,
  VERSION: 2,
  HEADER_SIZE: 12,
  CHUNK_HEADER_SIZE: 8,
  JSON_CHUNK: 0x4e4f534a,
  BINARY_CHUNK: 0x004e4942,
} as const;

/** glTF measures in metres. */
export const MILLIMETERS_PER_UNIT = 1000;

/** Colour factors are linear, the engine's colours are display values. */
export const GAMMA = 2.2;

export const NUMBER_OF_COMPONENTS = {
  SCALAR: 1,
  VEC2: 2,
  VEC3: 3,
  VEC4: 4,
  MAT2: 4,
  MAT3: 9,
  MAT4: 16,
} as const;
export type AccessorType = keyof typeof NUMBER_OF_COMPONENTS;

export const ComponentType = {
  BYTE: 5120,
  UNSIGNED_BYTE: 5121,
  SHORT: 5122,
  UNSIGNED_SHORT: 5123,
  UNSIGNED_INT: 5125,
  FLOAT: 5126,
} as const;
export type ComponentType = (typeof ComponentType)[keyof typeof ComponentType];

export const COMPONENT_ARRAYS = {
  [ComponentType.BYTE]: Int8Array,
  [ComponentType.UNSIGNED_BYTE]: Uint8Array,
  [ComponentType.SHORT]: Int16Array,
  [ComponentType.UNSIGNED_SHORT]: Uint16Array,
  [ComponentType.UNSIGNED_INT]: Uint32Array,
  [ComponentType.FLOAT]: Float32Array,
} as const;

/** By the number that a primitive's `mode` holds. */
export const PRIMITIVE_MODE = [
  "POINTS",
  "LINES",
  "LINE_LOOP",
  "LINE_STRIP",
  "TRIANGLES",
  "TRIANGLE_STRIP",
  "TRIANGLE_FAN",
] as const;
export const TRIANGLES_MODE = PRIMITIVE_MODE.indexOf("TRIANGLES");

export const SamplerWrap = { REPEAT: 10497, MIRRORED_REPEAT: 33648, CLAMP: 33071 } as const;

/** What a buffer view holds: vertex attributes or indices. */
export const BufferTarget = { ARRAY_BUFFER: 34962, ELEMENT_ARRAY_BUFFER: 34963 } as const;
