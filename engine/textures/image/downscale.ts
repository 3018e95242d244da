import type { NamedBlob } from "../../core/files/files";
import {
  createEmptyImageData,
  encodePixels,
  type FloatImage,
  getImageDataFromImageElement,
  loadImageFromNamedBlob,
  type PixelBuffer,
} from "./pixelBuffers";

/** Keeps the quotient of a resolution limit and an image's resolution usable as a scale. */
export function validateAndClampScale(scale: number): number {
  return scale <= 0 ? 0.5 : Math.min(scale, 1);
}

/** A side of a shrunk image; a remainder as small as a rounding error gets no pixel of its own. */
export function getScaledLength(length: number, scale: number): number {
  return Math.ceil(length * scale - 1e-6);
}

/**
 * Shrinks an image by averaging over areas. Pixels of the last row and column that the source covers only in
 * part get only their part, in every channel. A scale from 1 on changes nothing.
 */
export function downScaleImage(image: PixelBuffer | FloatImage, scale: number): FloatImage {
  if (scale >= 1) {
    return image.data instanceof Float32Array
      ? (image as FloatImage)
      : { width: image.width, height: image.height, data: new Float32Array(image.data) };
  }
  const side = validateAndClampScale(scale);
  const { data: source } = image;
  const width = getScaledLength(image.width, side);
  const height = getScaledLength(image.height, side);
  const data = new Float32Array(width * height * 4);
  const columns = spreadCells(image.width, width, side);
  const rows = spreadCells(image.height, height, side);

  const addPixel = (from: number, to: number, weight: number) => {
    data[to] += source[from] * weight;
    data[to + 1] += source[from + 1] * weight;
    data[to + 2] += source[from + 2] * weight;
    data[to + 3] += source[from + 3] * weight;
  };
  let from = 0;
  for (let y = 0; y < image.height; y++) {
    const row = rows.cell[y] * width;
    const rowShare = rows.share[y];
    const nextRowShare = rows.nextShare[y];
    for (let x = 0; x < image.width; x++, from += 4) {
      const to = 4 * (row + columns.cell[x]);
      const columnShare = columns.share[x];
      const nextColumnShare = columns.nextShare[x];
      addPixel(from, to, columnShare * rowShare);
      if (nextColumnShare > 0) addPixel(from, to + 4, nextColumnShare * rowShare);
      if (nextRowShare > 0) {
        addPixel(from, to + 4 * width, columnShare * nextRowShare);
        if (nextColumnShare > 0) addPixel(from, to + 4 * width + 4, nextColumnShare * nextRowShare);
      }
    }
  }
  return { width, height, data };
}

/** Where each source row or column lands: its first target cell and how much of it that and the next one get. */
function spreadCells(sourceLength: number, targetLength: number, scale: number) {
  const cell = new Int32Array(sourceLength);
  const share = new Float64Array(sourceLength).fill(scale);
  const nextShare = new Float64Array(sourceLength);
  for (let i = 0; i < sourceLength; i++) {
    const start = i * scale;
    cell[i] = Math.floor(start);
    const next = cell[i] + 1;
    if (start + scale < next) continue;
    share[i] = next - start;
    if (next < targetLength) nextShare[i] = start + scale - next;
  }
  return { cell, share, nextShare };
}

/** As bytes, rounded up. */
function toPixelBuffer({ width, height, data }: FloatImage): PixelBuffer {
  const buffer = createEmptyImageData(width, height);
  for (let i = 0; i < data.length; i++) buffer.data[i] = Math.ceil(data[i]);
  return buffer;
}

/** Returns the same buffer when there is nothing to shrink. */
export function downScaleImageData(buffer: PixelBuffer, scale: number): PixelBuffer {
  return scale >= 1 ? buffer : toPixelBuffer(downScaleImage(buffer, scale));
}

/** Shrinks an encoded image and encodes it again, by default in the format it has. */
export async function downscaleImageBlob(
  source: NamedBlob,
  scale: number,
  type?: string,
  quality?: number,
): Promise<Blob | null> {
  const pixels = getImageDataFromImageElement(await loadImageFromNamedBlob(source));
  return encodePixels(downScaleImageData(pixels, scale), type ?? source.blob.type, quality);
}
