/*
 * Runs whole textures through the conversion to metal and roughness, from encoded blobs to encoded
 * blobs, and reads single pixels of the results. The images have one colour throughout, so any
 * pixel can stand for all.
 */
import { expect, it } from "vitest";
import {
  createBlobFromImageData,
  createEmptyImageData,
  getImageDataFromBlob,
  imageDataHasWhiteAlpha,
} from "./pixelBuffers";
import { convertSpecGlossTexturesToMetalRough } from "./specGloss";

async function makePng(size: number, pixel: number[]) {
  const image = createEmptyImageData(size, size);
  // The index modulo 4 picks the channel, which repeats the pixel over the image.
  image.data.forEach((_, i) => {
    image.data[i] = pixel[i % 4];
  });
  return createBlobFromImageData(image, "image/png");
}

it("converts textures of unequal sizes and keeps their opacity", async () => {
  const { metallicRoughnessBlob, baseColorBlob } = await convertSpecGlossTexturesToMetalRough(
    await makePng(16, [128, 128, 128, 51]),
    await makePng(8, [0, 0, 0, 155]),
  );
  const metallicRoughness = await getImageDataFromBlob(metallicRoughnessBlob);
  // The results take the larger size, 16. Green holds the roughness, 255 - 155 = 100, and blue the
  // metalness, where a precision of -1 accepts differences below 5.
  expect([metallicRoughness.width, ...metallicRoughness.data.subarray(-4)]).toEqual([
    16,
    0,
    100,
    expect.closeTo(0, -1),
    255,
  ]);
  const base = await getImageDataFromBlob(baseColorBlob);
  // The alpha of 51 comes from the first texture.
  expect([base.width, ...base.data.subarray(-4)]).toEqual([16, 130, 130, 130, 51]);
});

it("does without one of the textures", async () => {
  const withoutDiffuse = await convertSpecGlossTexturesToMetalRough(
    null,
    await makePng(8, [255, 255, 255, 255]),
  );
  const metal = await getImageDataFromBlob(withoutDiffuse.metallicRoughnessBlob);
  expect([...metal.data.subarray(0, 4)]).toEqual([0, 0, expect.closeTo(255, -1), 255]);
  const withoutSpecular = await convertSpecGlossTexturesToMetalRough(await makePng(8, [9, 9, 9, 255]), null);
  const dielectric = await getImageDataFromBlob(withoutSpecular.metallicRoughnessBlob);
  expect([...dielectric.data.subarray(0, 4)]).toEqual([0, 0, 0, 255]);
  // The opaque alpha has to survive without a second texture.
  expect(imageDataHasWhiteAlpha(await getImageDataFromBlob(withoutSpecular.baseColorBlob))).toBe(true);
});
