/*
 * Checks shrinking by area, in floats and in bytes, and the helpers that settle scale and size.
 * Uniform images make the coverage visible: any pixel that differs from the source was covered
 * only in part.
 */
import { expect, it } from "vitest";
import { downScaleImage, downScaleImageData, getScaledLength, validateAndClampScale } from "./downscale";
import { createEmptyImageData, type PixelBuffer } from "./pixelBuffers";

function makeUniform(width: number, height: number, pixel: number[]): PixelBuffer {
  const buffer = createEmptyImageData(width, height);
  buffer.data.forEach((_, i) => {
    buffer.data[i] = pixel[i % 4];
  });
  return buffer;
}

const GREY = [100, 100, 100, 255];

it("averages areas and gives half covered pixels their half", () => {
  expect(downScaleImageData(makeUniform(10, 10, GREY), 0.5)).toEqual(makeUniform(5, 5, GREY));
  // Here source pixels straddle target pixels, and rounding up keeps a sum just below 255 from
  // becoming 254.
  expect(downScaleImageData(makeUniform(10, 10, GREY), 0.3).data[3]).toBe(255);
  const { width, height, data } = downScaleImageData(makeUniform(3, 3, GREY), 0.5);
  expect([width, height]).toEqual([2, 2]);
  // Three pixels at half scale cover one and a half, so the edges get half of each channel and the
  // corner a quarter: 255 / 4 = 63.75, rounded up to 64.
  expect([...data]).toEqual([...GREY, 50, 50, 50, 128, 50, 50, 50, 128, 25, 25, 25, 64]);
});

it("weighs what falls on two pixels", () => {
  const source = { width: 3, height: 1, data: new Float32Array([90, 0, 0, 1, 30, 0, 0, 1, 60, 0, 0, 1]) };
  const { width, data } = downScaleImage(source, 2 / 3);
  expect(width).toBe(2);
  // The middle 30 is split evenly, 15 to each side. The factor is 2/3 for the columns times 2/3
  // for the single row, which is covered only that far.
  expect([data[0], data[4]]).toEqual([
    expect.closeTo((90 + 15) * (4 / 9), 4),
    expect.closeTo((15 + 60) * (4 / 9), 4),
  ]);
});

it("leaves images alone that are small enough", () => {
  const buffer = makeUniform(2, 1, GREY);
  expect(downScaleImageData(buffer, 1)).toBe(buffer);
  expect([1.5, 0, -2, 0.25].map(validateAndClampScale)).toEqual([1, 0.5, 0.5, 0.25]);
});

it("makes no pixels out of rounding errors", () => {
  expect(297 * (250 / 297)).toBeGreaterThan(250);
  // Plain rounding up would give 251, with a last column that hardly anything covers. The real
  // remainder of 187.5 below still gets its pixel.
  expect(getScaledLength(297, 250 / 297)).toBe(250);
  expect(getScaledLength(750, 0.25)).toBe(188);
  const { data } = downScaleImageData(makeUniform(297, 2, GREY), 250 / 297);
  expect([...data.subarray(249 * 4, 250 * 4)]).toEqual(GREY);
});
