/*
 * Checks the colour conversions by worked values, and the parsers by what they accept, refuse and
 * expand.
 */
import { expect, it } from "vitest";
import {
  convertHSBToRGB,
  convertRGBToHSB,
  hexToRgb,
  isHexColor,
  normalizeHexColor,
  parseHSB,
  parseRGBColorString,
  type RGB,
  rgbToHex,
} from "./colorMath";

// For the second row the largest component is 204 and the spread 102, so the hue is 60 * (4 - 51 /
// 102) = 210. Greys keep the starting hue of -125, which becomes 235.
it.each<[rgb: RGB, hsb: [number, number, number]]>([
  [
    [255, 0, 0],
    [0, 100, 100],
  ],
  [
    [102, 153, 204],
    [210, 50, 80],
  ],
  [
    [0, 255, 128],
    [150, 100, 100],
  ],
  [
    [255, 0, 255],
    [300, 100, 100],
  ],
  [
    [128, 128, 128],
    [235, 0, 50],
  ],
  [
    [0, 0, 0],
    [235, 0, 0],
  ],
])("converts %o to the hue, saturation and brightness %o and back", (rgb, [hue, saturation, brightness]) => {
  const hsb = convertRGBToHSB(rgb.map((component) => component / 255) as RGB);
  // With 0 digits a difference below 0.5 passes: 128 of 255 gives a hue of 150.12 and a brightness
  // of 50.2.
  expect(hsb.hue).toBeCloseTo(hue, 0);
  expect(hsb.saturation).toBeCloseTo(saturation);
  expect(hsb.brightness).toBeCloseTo(brightness, 0);
  expect(convertHSBToRGB(hsb)).toEqual(rgb);
});

it("has a black beyond a full turn of the hue", () => {
  const rgb = (hue: number, saturation = 50) => convertHSBToRGB({ hue, saturation, brightness: 80 });
  expect(rgb(360)).toEqual(rgb(0));
  // No sector takes a hue of 400, which leaves the initial black.
  expect(rgb(400)).toEqual([0, 0, 0]);
  // Zero saturation is tested before the hue, so this is a grey of 80% of 255.
  expect(rgb(400, 0)).toEqual([204, 204, 204]);
  expect(convertHSBToRGB({ hue: 210, saturation: 50, brightness: 80 }, true)).toEqual([0.4, 0.6, 0.8]);
});

// Whole numbers are tried first, so "1, 1, 1" means 1 of 255 each, while "1.0" only fits the
// decimal notation and is full. 256 fits the whole notation and is refused there.
it.each([
  ["RGB(255, 0, 0)", "ff0000"],
  [" rgb ( 255,0 , 0 ) ", "ff0000"],
  ["rgb(0.5, 0, 1)", "8000ff"],
  ["255 128 0", "ff8000"],
  ["(255, 128 ,0", "ff8000"],
  ["1, 1, 1", "010101"],
  ["1.0, 1.0, 1.0", "ffffff"],
  ["rgb(256, 0, 0)", null],
  ["rgb(1.5, 0, 0)", null],
  ["rgb(-1, 0, 0)", null],
  ["#ff0000", null],
])("reads the typed colour %s", (text, hex) => {
  const { isValid, color } = parseRGBColorString(text);
  expect([isValid, color?.getHexString() ?? null]).toEqual([hex !== null, hex]);
});

it("reads typed HSB colours", () => {
  expect(parseHSB(" HSB (200, 50 ,75) ").hsb).toEqual({ hue: 200, saturation: 50, brightness: 75 });
  // The prefix must be in capitals, unlike that of RGB; the others fail by range and by the
  // decimal point.
  for (const text of ["hsb(200, 50, 75)", "HSB(361, 0, 0)", "HSB(20.5, 1, 1)"])
    expect(parseHSB(text)).toEqual({ isValid: false, hsb: null });
});

// The last column is stricter than the expansion: it wants "#" and exactly three or six digits. Of
// eight digits the last two are dropped.
it.each([
  ["#f", "ffffff", false],
  ["#ab", "ababab", false],
  ["#abc", "aabbcc", true],
  ["#abcd", null, false],
  ["#0a0B0c", "0a0B0c", true],
  ["0a0b0c", "0a0b0c", false],
  ["#0a0b0cff", "0a0b0c", false],
])("expands the hexadecimal colour %s", (text, digits, isComplete) => {
  expect([normalizeHexColor(text), isHexColor(text)]).toEqual([digits, isComplete]);
});

it("converts hexadecimal colours", () => {
  expect([hexToRgb("#abc"), hexToRgb("#0a0B0c"), hexToRgb("")]).toEqual([
    [170, 187, 204],
    [10, 11, 12],
    null,
  ]);
  // 0.5 * 255 = 127.5 rounds up to 128, which is 80 in hexadecimal.
  expect(rgbToHex(1, 0.5, 0)).toBe("ff8000");
});
