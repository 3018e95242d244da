import { convertHSLToRGB } from "../../core/math/colorMath";
import { HDRData } from "../../core/math/hdrData";
import { clamp01 } from "../../core/math/scalars";
import { downScaleImage, validateAndClampScale } from "../image/downscale";
import { type FilterRequest, filterImageData } from "../image/filters";
import type { FloatImage } from "../image/pixelBuffers";
import { type EXRData, flipImageEXR } from "./exr";
import { HDRFilterSettings } from "./hdrFilterSettings";
import { decodeRGBEImage, encodeRGBEImage, linearToRGBE } from "./rgbe";

/** The largest red, green or blue value, at least 0. */
export function getMaxValue({ data }: FloatImage): number {
  let max = 0;
  for (let i = 0; i < data.length; i += 4) max = Math.max(max, data[i], data[i + 1], data[i + 2]);
  return max;
}

/**
 * A decoded image at a resolution, which is that of its width and -1 for its own, and with its colours adjusted
 * unless `resizeOnly` is set. Returns the source itself when there is nothing to change.
 */
export function getProcessedRGBEData(
  source: HDRData | EXRData | null,
  resizeOnly: boolean,
  resolution: number,
  filters = new HDRFilterSettings(),
): HDRData | null {
  if (source === null) return null;
  const scale = resolution === -1 ? 1 : Math.min(resolution / source.width, 1);
  const { hue, saturation } = resizeOnly ? new HDRFilterSettings() : filters;
  const hasOwnColors = hue === 0 && saturation === 1;
  if (hasOwnColors && scale === 1 && source instanceof HDRData) return source;
  const image = source instanceof HDRData ? decodeRGBEImage(source).image : flipImageEXR(source);
  const scaled = downScaleImage(image, validateAndClampScale(scale));
  const max = hasOwnColors ? 0 : getMaxValue(image);
  return max === 0 ? encodeRGBEImage(scaled) : adjustColors(scaled, max, hue, saturation);
}

/** Turns hues and scales saturations, with `max` for full lightness. */
function adjustColors(
  { data, width, height }: FloatImage,
  max: number,
  hue: number,
  saturation: number,
): HDRData {
  const turn = hue / (2 * Math.PI) + 1;
  const rgbe = new Uint8Array(data.length);
  for (let i = 0; i < data.length; i += 4) {
    const hsl = convertRGBToHSL(
      Math.max(data[i] / max, 0),
      Math.max(data[i + 1] / max, 0),
      Math.max(data[i + 2] / max, 0),
    );
    const rgb = convertHSLToRGB((hsl[0] + turn) % 1, scaleSaturation(hsl[1], saturation), hsl[2]);
    linearToRGBE(rgb[0] * max, rgb[1] * max, rgb[2] * max, rgbe, i);
  }
  return new HDRData(rgbe, width, height);
}

/** Of colours that gain saturation, the greyest and the purest gain least. */
function scaleSaturation(saturation: number, factor: number): number {
  return factor > 1
    ? clamp01(saturation + (1 - saturation) * (factor - 1) * saturation)
    : saturation + saturation * (factor - 1);
}

/** Everything from 0 to 1. */
export function convertRGBToHSL(
  red: number,
  green: number,
  blue: number,
): [hue: number, saturation: number, lightness: number] {
  const max = Math.max(red, green, blue);
  const min = Math.min(red, green, blue);
  const range = max - min;
  if (range === 0) return [0, 0, red];
  const lightness = (max + min) / 2;
  const saturation = range / (lightness < 0.5 ? max + min : 2 - max - min);
  let sixths = 4 + (red - green) / range;
  if (red === max) sixths = (green - blue) / range;
  else if (green === max) sixths = 2 + (blue - red) / range;
  return [sixths < 0 ? sixths / 6 + 1 : sixths / 6, saturation, lightness];
}

/** Filters an image in place as its slot wants it. `max` is its largest value. */
export function applyFilterToHDRImageData(
  image: FloatImage,
  max: number,
  filter?: FilterRequest | null,
): void {
  if (!filter) return;
  filterImageData(image, filter, max * filter.settings.brightness * 0.5);
  const { data } = image;
  for (let i = 0; i < data.length; i++) {
    if (data[i] < 0) data[i] = 0;
  }
}
