import { Vector3 } from ".";

/** The colour that stands for an index in a picking picture: index + 1 in three bytes, so that black is none. */
export function getColorFromIndex(index: number): Vector3 {
  const code = index + 1;
  // The hundredth keeps each channel in the middle of its byte, whichever way the GPU rounds.
  const channel = (shift: number) => (((code >> shift) & 255) + 0.01) / 255;
  return new Vector3(channel(16), channel(8), channel(0));
}

/** The index behind a pixel's bytes; -1 when there is none. */
export function getIndexFromColor(red: number, green: number, blue: number): number {
  return blue + (green << 8) + (red << 16) - 1;
}
