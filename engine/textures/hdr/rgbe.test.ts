/*
 * Checks the conversion between linear colours and RGBE bytes, for single colours and whole
 * images, and the tone mapping to bytes. The expected bytes are exact, since rounding and the
 * choice of the exponent are what can go wrong.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { HDRData } from "../../core/math/hdrData";
import { convertToLDR, decodeRGBEImage, encodeRGBEImage, linearToRGBE, RGBEToLinear } from "./rgbe";

// The exponent belongs to the next power of two: 3 lies below 4 = 2 ** 2, giving 130, and 3 / 4 *
// 255 rounds to 191. An exact power keeps its own exponent with a mantissa of 255.
it.each([
  [
    [1, 0.5, 0.25],
    [255, 128, 64, 128],
  ],
  [
    [0.75, 0, 0],
    [191, 0, 0, 128],
  ],
  [
    [3, 0, 0],
    [191, 0, 0, 130],
  ],
  [
    [1.0000001, 0, 0],
    [128, 0, 0, 129],
  ],
  [
    [0, 0, 2 ** -20],
    [0, 0, 255, 108],
  ],
  [
    [0, 0, 0],
    [0, 0, 0, 0],
  ],
  [
    [-1, 2, 0],
    [0, 255, 0, 129],
  ],
  [
    [Number.POSITIVE_INFINITY, 1, 0],
    [255, 0, 0, 255],
  ],
])("encodes %j", ([red, green, blue], expected) => {
  const rgbe = new Uint8Array(4);
  linearToRGBE(red, green, blue, rgbe);
  expect([...rgbe]).toEqual(expected);
});

it("decodes what it encodes", () => {
  const color = RGBEToLinear(new Uint8Array([9, 255, 128, 64, 128]), 1, new Vector3());
  expect(color.toArray()).toEqual([1, 128 / 255, 64 / 255]);
  // Only pixels in the form that the encoder chooses survive the round trip: a largest mantissa of
  // at least 128, or all zeros for black.
  const rgbe = new HDRData(new Uint8Array([0, 0, 0, 0, 255, 128, 64, 130, 200, 0, 0, 100]), 3, 1);
  const { image, max } = decodeRGBEImage(rgbe);
  expect([image.data[4], image.data[7], max]).toEqual([4, 1, 4]);
  expect(encodeRGBEImage(image)).toEqual(rgbe);
});

it("holds bright colours back for the eye", () => {
  // A value v becomes v / (1 + v) of 255, so 3 gives 191 and even 1e30 stays within 255. Negative
  // values become 0, and alpha is only scaled.
  const image = { width: 2, height: 1, data: new Float32Array([1, 3, 0, 1, -5, 1e30, 0.25, 0.5]) };
  expect([...convertToLDR(image).data]).toEqual([128, 191, 0, 255, 0, 255, 51, 128]);
});
