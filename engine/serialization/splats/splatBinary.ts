/*
 * Packs splat arrays into one block of bytes and reads them back. Each kind of value lies in its
 * own run, so reading can lay typed arrays over the bytes without copying splat by splat. The
 * header is checked before any array is made, and what remains after the fixed part is taken as
 * harmonic coefficients.
 */
import { bytesOf } from "../../core/files/binary";
import type { SplatData } from "../../objects/splats/splatData";

/*
 * Little-endian: "GSPL", version, splat count and band count as 32-bit integers; then all positions, scales, rotations
 * and colours, and the harmonic coefficients up to the end.
 */

export const MAGIC = 0x4c505347;
export const BINARY_VERSION = 1;
const HEADER_SIZE = 16;
/**
 * Bytes per splat: 12 for the position, 12 for the scale, 16 for the rotation and 4 for the
 * colour. The offsets 0, 12, 24 and 40 used for unpacking follow from this.
 */
const SPLAT_SIZE = 44;

export function packSplatBinary(splats: SplatData): Uint8Array<ArrayBuffer> {
  const { numSplats, positions, scales, rotations, colors, shBands, shCoefficients } = splats;
  const header = Uint32Array.of(MAGIC, BINARY_VERSION, numSplats, shBands);
  // Coefficients are left out when the band count is 0, but the count is written as it is even if
  // they are missing.
  const coefficients = shBands > 0 && shCoefficients ? shCoefficients : new Float32Array();
  const bytes = new Uint8Array(HEADER_SIZE + SPLAT_SIZE * numSplats + coefficients.byteLength);
  let offset = 0;
  for (const { buffer, byteOffset, byteLength } of [
    header,
    positions,
    scales,
    rotations,
    colors,
    coefficients,
  ]) {
    // Goes through offset and length because an array may be a view of part of a larger buffer.
    bytes.set(new Uint8Array(buffer, byteOffset, byteLength), offset);
    offset += byteLength;
  }
  return bytes;
}

/** The arrays of the result are views of the given bytes, unless those don't start on a multiple of four. */
export function unpackSplatBinary(data: ArrayBuffer | ArrayBufferView<ArrayBuffer>): SplatData {
  const bytes = bytesOf(data);
  // 32-bit typed arrays must start on a multiple of four, so other input is copied into a buffer
  // of its own.
  const { buffer, byteOffset, length } = bytes.byteOffset % 4 === 0 ? bytes : new Uint8Array(bytes);
  if (length < HEADER_SIZE)
    throw new Error(`Invalid Gaussian Splat binary: ${length} bytes can't hold a header`);
  const [magic, version, numSplats, shBands] = new Uint32Array(buffer, byteOffset, 4);
  if (magic !== MAGIC) {
    throw new Error(
      `Invalid Gaussian Splat binary: expected magic GSPL (0x${MAGIC.toString(16)}), got 0x${magic.toString(16)}`,
    );
  }
  if (version !== BINARY_VERSION) throw new Error(`Unsupported Gaussian Splat binary version: ${version}`);
  // Must not be negative before the views are made. For one splat in 60 bytes it is 60 - 16 - 44 =
  // 0, so no coefficients follow.
  const rest = length - HEADER_SIZE - SPLAT_SIZE * numSplats;
  if (rest < 0)
    throw new Error(`Invalid Gaussian Splat binary: ${length} bytes can't hold ${numSplats} splats`);

  // Start of a run, given the bytes per splat that precede it. With 2 splats at offset 0 the
  // rotations begin at 16 + 24 * 2 = 64.
  const after = (bytesPerSplat: number) => byteOffset + HEADER_SIZE + bytesPerSplat * numSplats;
  return {
    numSplats,
    positions: new Float32Array(buffer, after(0), 3 * numSplats),
    scales: new Float32Array(buffer, after(12), 3 * numSplats),
    rotations: new Float32Array(buffer, after(24), 4 * numSplats),
    colors: new Uint8Array(buffer, after(40), 4 * numSplats),
    shBands,
    ...(shBands > 0 &&
      rest > 0 && { shCoefficients: new Float32Array(buffer, after(SPLAT_SIZE), Math.floor(rest / 4)) }),
  };
}
