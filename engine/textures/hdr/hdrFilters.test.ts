/*
 * Checks how images are resized, recoloured and filtered, and how the settings behind this report
 * their changes. In the RGBE images used here, 255 with the exponent 128 stands for 1, and each
 * further step of the exponent doubles it.
 */
import { expect, it } from "vitest";
import { HDRData } from "../../core/math/hdrData";
import { EXRData } from "./exr";
import { HDRFilterSettings } from "./hdrFilterSettings";
import { applyFilterToHDRImageData, convertRGBToHSL, getProcessedRGBEData } from "./hdrFilters";

const makeImage = (width: number, height: number, ...pixel: number[]) =>
  new HDRData(
    new Uint8Array(width * height * 4).map((_, i) => pixel[i % pixel.length]),
    width,
    height,
  );

function makeFilters(hue: number, saturation: number): HDRFilterSettings {
  const filters = new HDRFilterSettings();
  filters.hue = hue;
  filters.saturation = saturation;
  return filters;
}

// Half lightness, so that 255 stands for the full saturation.
const HALF_SATURATED = [255, 255, 255, 128, 191, 64, 64, 128];

// The second pixel is 0.749, 0.251, 0.251, so its saturation is 0.498. A factor of 2 makes that
// 0.498 + 0.502 * 0.498 = 0.748, and red becomes 0.5 + 0.374 = 0.874, which is the byte 223.
it.each([
  ["half a turn", Math.PI, 1, [64, 191, 191, 128]],
  ["half a turn back", -Math.PI, 1, [64, 191, 191, 128]],
  ["a third of a turn", (2 * Math.PI) / 3, 1, [64, 191, 64, 128]],
  ["more saturation", 0, 2, [223, 32, 32, 128]],
  ["less saturation", 0, 0.5, [159, 96, 96, 128]],
  ["no saturation", 0, 0, [255, 255, 255, 127]],
])("gives an image %s", (_, hue, saturation, expected) => {
  const image = makeImage(2, 1, ...HALF_SATURATED);
  const processed = getProcessedRGBEData(image, false, -1, makeFilters(hue, saturation));
  // Skips the white pixel, which is there to make the largest value 1.
  expect([...(processed as HDRData).data.subarray(4)]).toEqual(expected);
  expect(getProcessedRGBEData(image, true, -1, makeFilters(hue, saturation))).toBe(image);
});

it("returns images that need no change as they are", () => {
  const image = makeImage(8, 4, 200, 100, 50, 128);
  expect(getProcessedRGBEData(image, false, -1)).toBe(image);
  expect(getProcessedRGBEData(image, false, 16)).toBe(image);
  expect(getProcessedRGBEData(null, false, -1)).toBeNull();
});

// 0 gives the same size as 4, so a scale of 0 ends up as a half instead of emptying the image.
it.each([
  [4, 4, 2],
  [0, 4, 2],
  [2, 2, 1],
])("shrinks to the resolution %d", (resolution, width, height) => {
  const image = makeImage(8, 4, 200, 100, 50, 128);
  expect(getProcessedRGBEData(image, true, resolution)).toEqual(makeImage(width, height, 200, 100, 50, 128));
});

it("turns float images over and keeps black ones black", () => {
  // The row 2, 0, 0 comes out first, since float images are turned over, and -1 is stored as 0.
  const floats = new EXRData(new Float32Array([1, 0.5, -1, 2, 0, 0]), 1, 2, 3);
  const processed = getProcessedRGBEData(floats, false, -1);
  expect([...(processed as HDRData).data]).toEqual([255, 0, 0, 129, 255, 128, 0, 128]);
  const black = makeImage(2, 2, 0, 0, 0, 0);
  // A largest value of 0 bypasses the colour adjustment, which would divide by it.
  expect(getProcessedRGBEData(black, false, -1, makeFilters(1, 2))).toEqual(black);
});

it("filters floats in place, leaving none below 0", () => {
  const settings = { hue: 0, saturation: 1, brightness: 1, contrast: 1, invert: true };
  const image = { width: 1, height: 1, data: new Float32Array([3.5, 300, 0, 1]) };
  applyFilterToHDRImageData(image, 300, { settings, isNormal: false });
  // 300 would become 255 - 300 = -45 and is raised to 0; the fourth value isn't inverted.
  expect([...image.data]).toEqual([251.5, 0, 255, 1]);
  image.data.set([4, 8, -2, -1]);
  applyFilterToHDRImageData(image, 8, {
    settings: { ...settings, brightness: 0.5, contrast: 2, invert: false },
    isNormal: false,
  });
  // The middle is 8 * 0.5 * 0.5 = 2. Halved and spread from there by 2, the colours become 2, 6
  // and -4, the last raised to 0.
  expect([...image.data]).toEqual([2, 6, 0, 0]);
});

// In the third case the hue is -0.5 sixths, which wraps to 1 - 0.5 / 6 = 11 / 12.
it.each([
  [1, 0, 0, 0, 1, 0.5],
  [0, 0, 1, 2 / 3, 1, 0.5],
  [1, 0, 0.5, 11 / 12, 1, 0.5],
  [0.5, 0.5, 0.5, 0, 0, 0.5],
])("knows hue, saturation and lightness of (%d, %d, %d)", (red, green, blue, ...hsl) => {
  expect(convertRGBToHSL(red, green, blue)).toEqual(hsl);
});

it("emits every change of the settings once", () => {
  const filters = new HDRFilterSettings();
  const changes: HDRFilterSettings[] = [];
  filters.sigChange.connect((settings) => changes.push(settings));
  filters.reset();
  filters.copy(new HDRFilterSettings());
  filters.hue = 0;
  expect([changes, filters.isDefault()]).toEqual([[], true]);

  filters.filteringMinRoughness = 0.1;
  filters.reset();
  expect([changes, filters.isDefault(), filters.filteringMinRoughness]).toEqual([[filters], false, 0.1]);

  const other = makeFilters(1, 2);
  filters.copy(other);
  // Two fields differ, yet copying them counts as one change.
  expect([changes.length, filters.equals(other), other.clone().equals(other)]).toEqual([2, true, true]);
  filters.reset();
  expect([changes.length, filters.hue, filters.saturation]).toEqual([3, 0, 1]);
});
