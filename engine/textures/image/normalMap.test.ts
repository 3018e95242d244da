/*
 * Checks how images are told from normal maps and how heights become normals. Small images are
 * painted by a function of the position. Most are of one colour, so the random sample that judges
 * them gives the same result on each run.
 */
import { expect, it } from "vitest";
import { convertImageDataToNormalMap, generateNormalMap, verifyCorrectnessOfNormalMap } from "./normalMap";
import { createEmptyImageData, type PixelBuffer } from "./pixelBuffers";

function makeImage(width: number, height: number, colorAt: (x: number, y: number) => number[]): PixelBuffer {
  const image = createEmptyImageData(width, height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) image.data.set([...colorAt(x, y), 255], 4 * (y * width + x));
  }
  return image;
}

/**
 * A normal straight at the viewer: 0 maps to 127.5, which rounds to 128, and 1 to 255.
 */
const FLAT = [128, 128, 255, 255];

it("keeps normal maps and makes them of other images", () => {
  const normals = makeImage(20, 20, () => [128, 128, 255]);
  expect(convertImageDataToNormalMap(normals)).toBe(normals);
  for (const color of [
    [128, 128, 128],
    [255, 255, 255],
    [200, 30, 10],
  ]) {
    // In a single pixel all neighbours clamp to the pixel itself, so there is no slope.
    const { data } = convertImageDataToNormalMap(makeImage(1, 1, () => color));
    expect([...data]).toEqual(FLAT);
  }
});

it("measures how far an image is from a normal map", () => {
  // White is (1, 1, 1), of length 1.732, hence the distance.
  const white = makeImage(2, 2, () => [255, 255, 255]);
  expect(verifyCorrectnessOfNormalMap(white)).toEqual({
    isNormalMap: false,
    distance: expect.closeTo(0.732),
  });
  expect(verifyCorrectnessOfNormalMap(white, 0.8).isNormalMap).toBe(true);
  const facingAway = makeImage(2, 2, () => [128, 128, 0]);
  expect(verifyCorrectnessOfNormalMap(facingAway)).toEqual({ isNormalMap: false, distance: 1 });
  // Its length is about 1, so only the skipped check lets it be converted.
  const tilted = makeImage(1, 1, () => [218, 128, 218]);
  expect([...convertImageDataToNormalMap(tilted, false).data]).toEqual(FLAT);
});

it("takes brightness for heights", () => {
  const ramp = makeImage(5, 5, (x) => [10 * x, 10 * x, 10 * x]);
  // Pixel 12 is the centre. Its slope is (40 - 120) / 255 = -0.314, which normalizes to -0.299 and
  // is stored as 89.
  expect([...generateNormalMap(ramp).data.subarray(4 * 12, 4 * 13)]).toEqual([89, 128, 249, 255]);
  expect([...generateNormalMap(ramp, 2).data.subarray(4 * 12, 4 * 13)]).toEqual([60, 128, 236, 255]);
  const downwards = makeImage(5, 5, (_, y) => [0, 200 * (y / 4), 0]);
  const { data } = generateNormalMap(downwards);
  expect([...data.subarray(4 * 12, 4 * 13)]).toEqual([128, 222, 213, 255]);
  // The source itself has turned grey: 0.715 * 200 = 143.
  expect([...downwards.data.subarray(4 * 20, 4 * 20 + 4)]).toEqual([143, 143, 143, 255]);
});
