/*
 * Packs a cloud into records of fixed size: position at byte 0, size at 12, colour at 24 and
 * rotation at 28. Scales are logarithms in memory and are written as plain sizes.
 */
import type { Matrix4 } from "../../core/math";
import { SPLAT_RECORD_SIZE } from "../../formats/splat/constants";
import type { SplatData } from "../../objects/splats/splatData";
import { toFileSpace } from "./toFileSpace";

/** Writes a cloud as a ".splat" file, which has no higher bands. */
export function exportToSplat(splatData: SplatData, worldMatrix: Matrix4): Blob {
  const { numSplats, positions, scales, rotations, colors } = toFileSpace(splatData, worldMatrix);
  // Clamped, as a rotation of 1 gives 256, which is stored as 255 instead of wrapping to 0.
  const bytes = new Uint8ClampedArray(numSplats * SPLAT_RECORD_SIZE);
  const view = new DataView(bytes.buffer);
  for (let i = 0, at = 0; i < numSplats; i++, at += SPLAT_RECORD_SIZE) {
    for (let k = 0; k < 3; k++) {
      view.setFloat32(at + 4 * k, positions[3 * i + k], true);
      view.setFloat32(at + 12 + 4 * k, Math.exp(scales[3 * i + k]), true);
    }
    for (let k = 0; k < 4; k++) {
      bytes[at + 24 + k] = colors[4 * i + k];
      bytes[at + 28 + k] = 128 + 128 * rotations[4 * i + k];
    }
  }
  return new Blob([bytes], { type: "application/octet-stream" });
}
