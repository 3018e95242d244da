import type { RGB } from "../../core/math/colorMath";

/** Pixels whose colours are filtered in place. In bytes each filter rounds and clamps its result. */
export interface FilterableImage {
  readonly data: Uint8ClampedArray | Float32Array;
}

/** How a slot changes the colours of its texture: the hue in radians, the rest in factors around 1. */
export interface ColorFilter {
  readonly hue: number;
  readonly saturation: number;
  readonly brightness: number;
  readonly contrast: number;
  readonly invert: boolean;
}

/** The filter of a slot and whether the slot takes the texture for a normal map. */
export interface FilterRequest {
  readonly settings: ColorFilter;
  readonly isNormal: boolean;
}

/** Runs all filters of a slot; `contrastMid` is the value that contrast leaves as it is. */
export function filterImageData(
  image: FilterableImage,
  { settings, isNormal }: FilterRequest,
  contrastMid?: number,
): void {
  filterImageDataHueRotate(image, settings.hue);
  filterImageDataSaturate(image, settings.saturation);
  filterChannels(image, (channels) => {
    filterImageDataBrightness(channels, settings.brightness);
    filterImageDataContrast(channels, settings.contrast, contrastMid);
    if (settings.invert) filterImageDataInvert(channels, isNormal ? "flipY" : "flipAll");
  });
}

export function filterImageDataHueRotate(image: FilterableImage, angle: number): void {
  if (angle !== 0) transformColors(image, hueRotateMatrix(angle));
}

export function filterImageDataSaturate(image: FilterableImage, amount: number): void {
  if (amount !== 1) transformColors(image, saturateMatrix(amount));
}

export function filterImageDataBrightness(image: FilterableImage, amount: number): void {
  if (amount !== 1) mapColors(image, (value) => value * amount);
}

export function filterImageDataContrast(image: FilterableImage, amount: number, mid = 128): void {
  if (amount !== 1) mapColors(image, (value) => mid + (value - mid) * amount);
}

/** All colours or, with "flipY", the green channel alone, which turns normals upside down. */
export type InvertMode = "flipAll" | "flipY";

export function filterImageDataInvert(image: FilterableImage, mode: InvertMode, maximum = 255): void {
  const invert: Curve = (value) => maximum - value;
  if (mode === "flipAll") mapColors(image, invert);
  else mapColors(image, IDENTITY, invert, IDENTITY);
}

const GAMMA = 2.2;

/** Multiplies by an overlay colour, in linear light. */
export function filterImageDataMultiply(image: FilterableImage, color: Readonly<RGB>): void {
  if (color.every((component) => component === 1)) return;
  const [red, green, blue] = color.map((component): Curve => {
    const factor = component ** GAMMA;
    return (value) => (factor * value ** GAMMA) ** (1 / GAMMA);
  });
  mapColors(image, red, green, blue);
}

/** What red, green and blue add to each channel of the result: nine numbers, row by row. */
type ColorMatrix = readonly number[];

export function hueRotateMatrix(angle: number): ColorMatrix {
  const c = Math.cos(angle);
  const s = Math.sin(angle);
  // biome-ignore format: a matrix reads in rows
  return [
    0.213 + 0.787 * c - 0.213 * s, 0.715 - 0.715 * c - 0.715 * s, 0.072 - 0.072 * c + 0.928 * s,
    0.213 - 0.213 * c + 0.143 * s, 0.715 + 0.285 * c + 0.140 * s, 0.072 - 0.072 * c - 0.283 * s,
    0.213 - 0.213 * c - 0.787 * s, 0.715 - 0.715 * c + 0.715 * s, 0.072 + 0.928 * c + 0.072 * s,
  ];
}

function saturateMatrix(a: number): ColorMatrix {
  // biome-ignore format: a matrix reads in rows
  return [
    0.213 + 0.787 * a, 0.715 - 0.715 * a, 0.072 - 0.072 * a,
    0.213 - 0.213 * a, 0.715 + 0.285 * a, 0.072 - 0.072 * a,
    0.213 - 0.213 * a, 0.715 - 0.715 * a, 0.072 + 0.928 * a,
  ];
}

function transformColors({ data }: FilterableImage, matrix: ColorMatrix): void {
  const [a00, a01, a02, a10, a11, a12, a20, a21, a22] = matrix;
  for (let i = 0; i < data.length; i += 4) {
    const red = data[i];
    const green = data[i + 1];
    const blue = data[i + 2];
    data[i] = a00 * red + a01 * green + a02 * blue;
    data[i + 1] = a10 * red + a11 * green + a12 * blue;
    data[i + 2] = a20 * red + a21 * green + a22 * blue;
  }
}

type Curve = (value: number) => number;

const IDENTITY: Curve = (value) => value;

function mapColors(image: FilterableImage, red: Curve, green = red, blue = red): void {
  filterChannels(image, ({ data }) => {
    for (let i = 0; i < data.length; i += 4) {
      data[i] = red(data[i]);
      data[i + 1] = green(data[i + 1]);
      data[i + 2] = blue(data[i + 2]);
    }
  });
}

/** A pixel for each byte, which all its channels hold. */
const RAMP = Uint8ClampedArray.from({ length: 4 * 256 }, (_, i) => i >> 2);

/**
 * Runs filters that treat each channel independently. Bytes have so few values that it is enough to filter a ramp of
 * them all, in which those of the image are then looked up.
 */
function filterChannels(image: FilterableImage, filter: (image: FilterableImage) => void): void {
  const { data } = image;
  if (data instanceof Float32Array) {
    filter(image);
    return;
  }
  const ramp = RAMP.slice();
  filter({ data: ramp });
  if (ramp.every((value, i) => value === RAMP[i])) return;
  for (let i = 0; i < data.length; i += 4) {
    data[i] = ramp[4 * data[i]];
    data[i + 1] = ramp[4 * data[i + 1] + 1];
    data[i + 2] = ramp[4 * data[i + 2] + 2];
  }
}
