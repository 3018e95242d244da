import type { EulerOrder } from "../../core/math";

/** A binary file begins with this, two more bytes and its version as a 32-bit number. */
export const FBX_BINARY_MAGIC = "Kaydara FBX Binary  \0";
export const FBX_VERSION_OFFSET = 23;
export const FBX_HEADER_SIZE = 27;
/** From this version on, the three numbers in front of a record have 64 bits. */
export const FBX_WIDE_RECORDS_VERSION = 7500;

/** In binary files an object's name is followed by this and its class; text files write "Class::name". */
export const FBX_NAME_SEPARATOR = "\0\x01";

export const FBX_TICKS_PER_SECOND = 46186158000;
/** Before the file's `UnitScaleFactor`. */
export const MILLIMETERS_PER_UNIT = 10;

/** By `RotationOrder`. FBX names the axes in the order of their turns, an Euler order in that of their matrices. */
export const FBX_EULER_ORDERS: readonly EulerOrder[] = ["ZYX", "YZX", "XZY", "ZXY", "YXZ", "XYZ"];

/** The arrays of a binary file, by their type codes. */
export const FBX_ARRAY_TYPES = {
  b: Uint8Array,
  c: Uint8Array,
  i: Int32Array,
  l: BigInt64Array,
  f: Float32Array,
  d: Float64Array,
} as const;
