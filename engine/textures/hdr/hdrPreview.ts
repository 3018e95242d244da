/*
 * Builds a small, display-ready canvas from an RGBE or a float image. The source is brought to one
 * form, four floats per pixel, and shrunk first, so that sorting the luminances and tone mapping
 * touch few pixels. The luminances of the shrunk image then fix the range and the exponent that
 * the pixel loop applies.
 */
import { HDRData } from "../../core/math/hdrData";
import { downScaleImage } from "../image/downscale";
import { createEmptyImageData, createSourceCanvasFromImageData } from "../image/pixelBuffers";
import type { EXRData } from "./exr";
import { decodeRGBEImage } from "./rgbe";

const PREVIEW_WIDTH = 256;

function luminance(red: number, green: number, blue: number): number {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** A small preview image, exposed according to the median brightness of the original. */
export function createHDRPreviewCanvas(source: HDRData | EXRData): HTMLCanvasElement {
  const isFloat = !(source instanceof HDRData);
  const image = isFloat ? source : decodeRGBEImage(source).image;
  // A narrower image gives a scale above 1, which leaves its size as it is.
  const { width, height, data } = downScaleImage(image, PREVIEW_WIDTH / image.width);

  const luminances = new Float64Array(width * height);
  for (let i = 0; i < luminances.length; i++) {
    luminances[i] = luminance(data[4 * i], data[4 * i + 1], data[4 * i + 2]);
  }
  // Typed arrays sort by number, so this needs no comparator; the minimum, maximum and median
  // below rely on the order.
  luminances.sort();
  const min = luminances[0];
  const max = Math.max(luminances[luminances.length - 1], Number.MIN_VALUE);
  // A darker median gives a larger exponent, which lifts the dark tones: with a maximum of 8 and a
  // median of 2 it is 2, and toByte turns a scaled 0.5 into 0.75 of 255.
  const exponent = max / 2 / luminances[Math.floor(luminances.length / 2)];

  const preview = createEmptyImageData(width, height);
  const normalize = (value: number) => (value - min) / (max - min);
  for (let y = 0; y < height; y++) {
    // Float images begin with the bottom row.
    let to = 4 * width * (isFloat ? height - 1 - y : y);
    for (let from = 4 * width * y; from < 4 * width * (y + 1); from += 4, to += 4) {
      const red = normalize(data[from]);
      const green = normalize(data[from + 1]);
      const blue = normalize(data[from + 2]);
      // Extended Reinhard tone mapping, which leaves the brightest colour white.
      const light = luminance(red, green, blue);
      const scale = (1 + light / max ** 2) / (1 + light);
      const toByte = (value: number) => (1 - (1 - value * scale) ** exponent) * 255;
      preview.data[to] = toByte(red);
      preview.data[to + 1] = toByte(green);
      preview.data[to + 2] = toByte(blue);
      preview.data[to + 3] = 255;
    }
  }
  return createSourceCanvasFromImageData(preview);
}
