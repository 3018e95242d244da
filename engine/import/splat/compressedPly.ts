/*
 * Unpacks splats from a PLY file in which 256 splats at a time share one row of bounds. The layout
 * is recognised by its element and property names, and then both tables are read at fixed byte
 * offsets. Each packed number is a fraction between its chunk's minimum and maximum, except for
 * rotations and opacity, which need no bounds.
 */
import { clamp } from "../../core/math/scalars";
import { allocateSplats, type SplatData } from "../../objects/splats/splatData";
import { getElementBytes, type PlyElement, type PlyHeader } from "./plyFile";

// Each splat is four 32-bit integers, quantised between the bounds of its chunk.

export const COMPRESSED_CHUNK_SIZE = 256;
/**
 * Eighteen floats: three attributes with six bounds each.
 */
const CHUNK_ROW_SIZE = 72;
const VERTEX_ROW_SIZE = 16;
/** Where an attribute's bounds begin in a chunk row: three minimums, then three maximums. */
const BOUNDS = { position: 0, scale: 24, color: 48 } as const;

function findElement(
  { elements }: PlyHeader,
  name: string,
  required: readonly string[],
): PlyElement | undefined {
  const element = elements.find((candidate) => candidate.name === name);
  // A missing element has no properties, so it fails the test like an incomplete one.
  return required.every((key) => element?.properties.some((property) => property.name === key))
    ? element
    : undefined;
}

/** Returns null for a file in another layout. */
export function parseCompressedPly(
  bytes: Uint8Array,
  header: PlyHeader,
  onRow: (i: number, count: number) => void,
): SplatData | null {
  const chunk = findElement(header, "chunk", ["min_x", "max_x"]);
  const vertex = findElement(header, "vertex", [
    "packed_position",
    "packed_rotation",
    "packed_scale",
    "packed_color",
  ]);
  if (!chunk || !vertex) return null;
  if (header.format !== "binary_little_endian") {
    throw new Error(`Compressed PLY format only supports binary_little_endian, got: ${header.format}`);
  }
  const chunks = getElementBytes(bytes, header, chunk, CHUNK_ROW_SIZE);
  const rows = getElementBytes(bytes, header, vertex, VERTEX_ROW_SIZE);
  // Two chunks cover up to 512 splats, so 300 need both. Without this check the bounds of the last
  // splats would be read past the end.
  if (chunk.count * COMPRESSED_CHUNK_SIZE < vertex.count) {
    throw new Error(`Invalid PLY file: ${chunk.count} chunks don't cover ${vertex.count} splats`);
  }

  const between = (bounds: number, fraction: number) => {
    // The maximum lies three floats, or 12 bytes, after the minimum of the same axis.
    const min = chunks.getFloat32(bounds, true);
    return min + fraction * (chunks.getFloat32(bounds + 12, true) - min);
  };
  const unpackVector = (packed: number, bounds: number, target: Float32Array, at: number) => {
    // The 32 bits are split into 11, 10 and 11. Dividing by the largest value of each field makes
    // all ones land exactly on the maximum.
    target[at] = between(bounds, (packed >>> 21) / 2047);
    target[at + 1] = between(bounds + 4, ((packed >>> 11) & 1023) / 1023);
    target[at + 2] = between(bounds + 8, (packed & 2047) / 2047);
  };

  const splats = allocateSplats(vertex.count);
  for (let i = 0; i < vertex.count; i++) {
    // Splats 0 to 255 use the bounds at byte 0, splat 256 those at byte 72.
    const bounds = Math.floor(i / COMPRESSED_CHUNK_SIZE) * CHUNK_ROW_SIZE;
    const row = i * VERTEX_ROW_SIZE;
    unpackVector(rows.getUint32(row, true), bounds + BOUNDS.position, splats.positions, 3 * i);
    unpackRotation(rows.getUint32(row + 4, true), splats.rotations, 4 * i);
    unpackVector(rows.getUint32(row + 8, true), bounds + BOUNDS.scale, splats.scales, 3 * i);
    for (let k = 0; k < 3; k++) {
      // The integer is little-endian with red in its highest byte, so red is at byte 15, green at
      // 14 and blue at 13. Opacity, at byte 12, is copied as it is.
      splats.colors[4 * i + k] = toColorByte(
        between(bounds + BOUNDS.color + 4 * k, rows.getUint8(row + 15 - k) / 255),
      );
    }
    splats.colors[4 * i + 3] = rows.getUint8(row + 12);
    onRow(i, vertex.count);
  }
  return splats;
}

/** The two highest bits say which component is the largest. It follows from the other three, of ten bits each. */
function unpackRotation(packed: number, target: Float32Array, at: number): void {
  const largest = packed >>> 30;
  let rest = 1;
  for (let k = 0, shift = 20; k < 4; k++) {
    // The shift stays put for the skipped component, so the other three still read at 20, 10 and
    // 0.
    if (k === largest) continue;
    // No component but the largest can exceed the root of one half, so the ten bits span only that
    // range on either side of zero.
    const component = (((packed >>> shift) & 1023) / 1023 - 0.5) * Math.SQRT2;
    target[at + k] = component;
    rest -= component * component;
    shift -= 10;
  }
  // Rounding can push the sum of squares above 1, and the root of a negative number would be NaN.
  target[at + largest] = Math.sqrt(Math.max(0, rest));
}

export function toColorByte(value: number): number {
  return clamp(Math.round(value * 255), 0, 255);
}
