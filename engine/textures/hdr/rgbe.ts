import { Vector3 } from "../../core/math";
import { HDRData } from "../../core/math/hdrData";
import { createEmptyImageData, type FloatImage, type PixelBuffer } from "../image/pixelBuffers";

// High-dynamic-range colours in four bytes: three mantissas, in 255ths, and the exponent that they share.

const EXPONENT_BIAS = 128;

/** The factor that each exponent byte stands for. */
const SCALES = Float64Array.from({ length: 256 }, (_, exponent) => 2 ** (exponent - EXPONENT_BIAS));

/** Writes a linear colour as the four bytes from `offset` on. What is below 0 becomes 0. */
export function linearToRGBE(
  red: number,
  green: number,
  blue: number,
  rgbe: Uint8Array | Uint8ClampedArray,
  offset = 0,
): void {
  const exponentByte = getExponentByte(Math.max(red, green, blue, 0));
  const factor = 255 / SCALES[exponentByte];
  rgbe[offset] = toByte(red * factor);
  rgbe[offset + 1] = toByte(green * factor);
  rgbe[offset + 2] = toByte(blue * factor);
  rgbe[offset + 3] = exponentByte;
}

const double = new Float64Array(1);
const doubleWords = new Uint32Array(double.buffer);

/** The exponent of the next power of two, read from the bits of the value: logarithms take most of the time. */
function getExponentByte(value: number): number {
  double[0] = Math.fround(value); // rounding errors must not raise the exponent
  const exponent = (doubleWords[1] >>> 20) - 1023 + ((doubleWords[1] & 0xfffff) | doubleWords[0] ? 1 : 0);
  return Math.min(Math.max(exponent + EXPONENT_BIAS, 0), 255);
}

function toByte(value: number): number {
  return value > 0 ? Math.min(value + 0.5, 255) | 0 : 0;
}

/** The linear colour of the four bytes from `offset` on. */
export function RGBEToLinear(rgbe: Uint8Array | Uint8ClampedArray, offset: number, color: Vector3): Vector3 {
  const scale = SCALES[rgbe[offset + 3]];
  color.x = (rgbe[offset] / 255) * scale;
  color.y = (rgbe[offset + 1] / 255) * scale;
  color.z = (rgbe[offset + 2] / 255) * scale;
  return color;
}

/** The image in floats, all of it opaque, and its largest value. */
export function decodeRGBEImage({ data, width, height }: HDRData): { image: FloatImage; max: number } {
  const floats = new Float32Array(width * height * 4);
  const color = new Vector3();
  let max = 0;
  for (let i = 0; i < floats.length; i += 4) {
    RGBEToLinear(data, i, color);
    floats[i] = color.x;
    floats[i + 1] = color.y;
    floats[i + 2] = color.z;
    floats[i + 3] = 1;
    max = Math.max(max, color.x, color.y, color.z);
  }
  return { image: { width, height, data: floats }, max };
}

/** Drops the alpha. */
export function encodeRGBEImage({ data, width, height }: FloatImage): HDRData {
  const rgbe = new Uint8Array(data.length);
  for (let i = 0; i < data.length; i += 4) linearToRGBE(data[i], data[i + 1], data[i + 2], rgbe, i);
  return new HDRData(rgbe, width, height);
}

/** Tone-maps the image for display. */
export function convertToLDR({ data, width, height }: FloatImage): PixelBuffer {
  const buffer = createEmptyImageData(width, height);
  for (let i = 0; i < data.length; i += 4) {
    for (let channel = i; channel < i + 3; channel++) {
      const value = Math.max(data[channel], 0);
      buffer.data[channel] = (value / (1 + value)) * 255;
    }
    buffer.data[i + 3] = data[i + 3] * 255;
  }
  return buffer;
}
