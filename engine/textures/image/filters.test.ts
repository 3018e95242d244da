/*
 * Checks the colour filters on images of a single pixel, held as bytes or as floats. A table runs
 * one filter at a time in place and compares the four numbers left in the pixel; a last test runs
 * the whole chain of a slot. Bytes round and clamp whenever a filter stores its result, while
 * floats keep fractions, negatives and values beyond 1, so the expected numbers depend on the kind
 * of array.
 */
import { expect, it } from "vitest";
import {
  type FilterableImage,
  filterImageData,
  filterImageDataBrightness,
  filterImageDataContrast,
  filterImageDataHueRotate,
  filterImageDataInvert,
  filterImageDataMultiply,
  filterImageDataSaturate,
} from "./filters";

const bytes = (...values: number[]) => ({ data: new Uint8ClampedArray(values) });
/**
 * Values are stored in 32 bits, so 3.7 reads back as `Math.fround(3.7)`.
 */
const floats = (...values: number[]) => ({ data: new Float32Array(values) });

// The last number of a pixel is its alpha, which has to stay as it was. Red turned by a third
// gives a green of 0.443 * 200 = 88.7, stored as 89; its red and blue turn negative and clamp to
// 0.
it.each<[string, FilterableImage, (image: FilterableImage) => void, number[]]>([
  [
    "keeps greys when it turns hues",
    bytes(128, 128, 128, 9),
    (i) => filterImageDataHueRotate(i, 1.7),
    [128, 128, 128, 9],
  ],
  [
    "turns red by a third",
    bytes(200, 0, 0, 9),
    (i) => filterImageDataHueRotate(i, (2 * Math.PI) / 3),
    [0, 89, 0, 9],
  ],
  [
    "leaves floats alone at an angle of 0",
    floats(3.7, -1, 0, 1),
    (i) => filterImageDataHueRotate(i, 0),
    [Math.fround(3.7), -1, 0, 1],
  ],
  ["turns red to grey", bytes(255, 0, 0, 9), (i) => filterImageDataSaturate(i, 0), [54, 54, 54, 9]],
  ["oversaturates", bytes(200, 100, 100, 9), (i) => filterImageDataSaturate(i, 2), [255, 79, 79, 9]],
  ["clamps brightness", bytes(200, 3, 5, 9), (i) => filterImageDataBrightness(i, 1.5), [255, 4, 8, 9]],
  ["rounds halves to even", bytes(5, 7, 1, 9), (i) => filterImageDataBrightness(i, 0.5), [2, 4, 0, 9]],
  [
    "lets floats go beyond 1",
    floats(3, 300, -2, 1),
    (i) => filterImageDataBrightness(i, 1.5),
    [4.5, 450, -3, 1],
  ],
  [
    "spreads around the middle",
    bytes(64, 128, 192, 9),
    (i) => filterImageDataContrast(i, 2),
    [0, 128, 255, 9],
  ],
  [
    "spreads floats around a given middle",
    floats(1, 2, 3, 1),
    (i) => filterImageDataContrast(i, 2, 2),
    [0, 2, 4, 1],
  ],
  ["inverts green alone", bytes(10, 20, 30, 40), (i) => filterImageDataInvert(i, "flipY"), [10, 235, 30, 40]],
  ["inverts colours", bytes(10, 20, 30, 40), (i) => filterImageDataInvert(i, "flipAll"), [245, 235, 225, 40]],
  [
    "multiplies a half up",
    bytes(255, 255, 255, 9),
    (i) => filterImageDataMultiply(i, [0.5, 0.5, 0.5]),
    [128, 128, 128, 9],
  ],
  [
    "multiplies a half down",
    bytes(1, 100, 100, 9),
    (i) => filterImageDataMultiply(i, [0.5, 1, 0]),
    [0, 100, 0, 9],
  ],
])("%s", (_, image, filter, expected) => {
  filter(image);
  expect([...image.data]).toEqual(expected);
});

it("rounds after every filter of a slot", () => {
  // A hue of 0 and a saturation of 1 skip their filters, which leaves brightness, contrast and
  // inversion.
  const settings = { hue: 0, saturation: 1, brightness: 0.5, contrast: 2, invert: true };
  const image = bytes(133, 255, 1, 9);
  filterImageData(image, { settings, isNormal: false });
  // 133 halves to 66.5, stored as 66; contrast makes it 128 - 62 * 2 = 4 and inversion 251.
  // Without rounding in between it would end at 250.
  expect([...image.data]).toEqual([251, 127, 255, 9]);
  const normal = bytes(133, 255, 1, 9);
  filterImageData(normal, { settings, isNormal: true });
  // For a normal map only green is inverted, so red stays at 4 and blue at 0.
  expect([...normal.data]).toEqual([4, 127, 0, 9]);
});
