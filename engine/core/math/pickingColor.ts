import { Vector3 } from ".";

/** The colour that stands for an index in a picking image: index + 1 in three bytes, so that black is none. */
export function getColorFromIndex(index: number, target = new Vector3()): Vector3 {
  return target.set(getChannel(index, 16), getChannel(index, 8), getChannel(index, 0));
}

/** The same colour as three floats of an array. */
export function writeColorFromIndex(index: number, floats: Float32Array, offset: number): void {
  floats[offset] = getChannel(index, 16);
  floats[offset + 1] = getChannel(index, 8);
  floats[offset + 2] = getChannel(index, 0);
}

/** The hundredth keeps each channel in the middle of its byte, whichever way the GPU rounds. */
function getChannel(index: number, shift: number): number {
  return ((((index + 1) >> shift) & 255) + 0.01) / 255;
}

/** The index encoded in a pixel's bytes; -1 when there is none. */
export function getIndexFromColor(red: number, green: number, blue: number): number {
  return blue + (green << 8) + (red << 16) - 1;
}
