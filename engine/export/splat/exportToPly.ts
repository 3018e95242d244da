/*
 * Turns a cloud into a text header and a body of 32-bit floats, splat after splat. Colours and
 * opacities are bytes in memory, so two tables hold the converted value for each possible byte.
 */
import type { Matrix4 } from "../../core/math";
import { clamp } from "../../core/math/scalars";
import { getCoefficientProperties, REQUIRED_PROPERTIES, SH_C0 } from "../../formats/splat/constants";
import type { SplatData } from "../../objects/splats/splatData";
import { toFileSpace } from "./toFileSpace";

/** Opacities of 0 and 1 have no logit. */
const MIN_OPACITY = 1e-6;

/**
 * Inverts colour = 0.5 + SH_C0 · value, so byte 255 gives 0.5 / SH_C0 and byte 0 its negative.
 */
const COLOR_OF_BYTE = Float32Array.from({ length: 256 }, (_, byte) => (byte / 255 - 0.5) / SH_C0);
/**
 * Byte 255 is clamped to 0.999999, whose logit is about 13.8 instead of infinity.
 */
const LOGIT_OF_BYTE = Float32Array.from({ length: 256 }, (_, byte) => {
  const opacity = clamp(byte / 255, MIN_OPACITY, 1 - MIN_OPACITY);
  return Math.log(opacity / (1 - opacity));
});

/** Writes a cloud as a binary PLY file in the layout of 3D gaussian splatting. Higher bands aren't rotated with it. */
export function exportToPly(splatData: SplatData, worldMatrix: Matrix4): Blob {
  const { numSplats, positions, scales, rotations, colors, shBands, shCoefficients } = toFileSpace(
    splatData,
    worldMatrix,
  );
  const coefficients = getCoefficientProperties(shBands);
  // The loop below must fill `body` in this order, with 14 values before the coefficients.
  const properties = [...REQUIRED_PROPERTIES, ...coefficients];
  // With 0, any coefficient columns keep the zeros of the new array.
  const copiedCount = shCoefficients ? coefficients.length : 0;

  const body = new Float32Array(numSplats * properties.length);
  for (let i = 0; i < numSplats; i++) {
    let at = i * properties.length;
    for (let k = 0; k < 3; k++) body[at++] = positions[3 * i + k];
    for (let k = 0; k < 3; k++) body[at++] = scales[3 * i + k];
    for (let k = 0; k < 4; k++) body[at++] = rotations[4 * i + k];
    for (let k = 0; k < 3; k++) body[at++] = COLOR_OF_BYTE[colors[4 * i + k]];
    body[at++] = LOGIT_OF_BYTE[colors[4 * i + 3]];
    for (let k = 0; k < copiedCount; k++) body[at++] = shCoefficients?.[i * copiedCount + k] ?? 0;
  }
  const header = [
    "ply",
    "format binary_little_endian 1.0",
    `element vertex ${numSplats}`,
    ...properties.map((name) => `property float ${name}`),
    "end_header\n",
  ];
  return new Blob([header.join("\n"), body], { type: "application/octet-stream" });
}
