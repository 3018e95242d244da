import { expect, it } from "vitest";
import { convertImageDataToNormalMap, generateNormalMap } from "./normalMap";
import { createEmptyImageData, type PixelBuffer } from "./pixelBuffers";

function makeImage(width: number, height: number, colorAt: (x: number, y: number) => number[]): PixelBuffer {
  const image = createEmptyImageData(width, height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) image.data.set([...colorAt(x, y), 255], 4 * (y * width + x));
  }
  return image;
}

const FLAT = [128, 128, 255, 255];

it("keeps normal maps and makes them of other images", () => {
  const normals = makeImage(20, 20, () => [128, 128, 255]);
  expect(convertImageDataToNormalMap(normals)).toBe(normals);
  for (const color of [
    [128, 128, 128],
    [255, 255, 255],
    [200, 30, 10],
  ]) {
    const { data } = convertImageDataToNormalMap(makeImage(1, 1, () => color));
    expect([...data]).toEqual(FLAT);
  }
});

it("takes brightness for heights", () => {
  const ramp = makeImage(5, 5, (x) => [10 * x, 10 * x, 10 * x]);
  expect([...generateNormalMap(ramp).data.subarray(4 * 12, 4 * 13)]).toEqual([89, 128, 249, 255]);
  const downwards = makeImage(5, 5, (_, y) => [0, 200 * (y / 4), 0]);
  const { data } = generateNormalMap(downwards);
  expect([...data.subarray(4 * 12, 4 * 13)]).toEqual([128, 222, 213, 255]);
  expect([...downwards.data.subarray(4 * 20, 4 * 20 + 4)]).toEqual([143, 143, 143, 255]);
});
