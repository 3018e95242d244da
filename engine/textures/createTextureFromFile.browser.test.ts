/*
 * Loads sample files and checks which kind of texture each one becomes, its name and whether it is
 * ready. One table also checks the stored media type and reads pixels back, and another asks for
 * normal maps. The last test separates files that give null from damaged ones that reject.
 */
import { expect, it } from "vitest";
import { createTextureFromFile } from "./createTextureFromFile";
import type { StillTexture } from "./still/stillTexture";
import { readTestFile } from "./testing/testFile";

// WebP and AVIF are stored as PNG because they are converted before a texture is made.
it.each([
  ["quadrants.png", "", "IMAGE", "image/png"],
  ["quadrants.jpg", "", "IMAGE", "image/jpeg"],
  ["quadrants.jpg", "image/jpeg", "IMAGE", "image/jpeg"],
  ["quadrants.webp", "image/webp", "IMAGE", "image/png"],
  ["quadrants.avif", "", "IMAGE", "image/png"],
  ["quadrants.svg", "", "SVG", "image/svg+xml;charset=utf-8"],
])("shows the image of %s (%s)", async (name, type, kind, storedType) => {
  const texture = (await createTextureFromFile(await readTestFile(name, type), name)) as StillTexture;
  expect(texture).toMatchObject({ type: kind, name: "quadrants" });
  expect([texture.isReady(), texture.hasWhiteAlpha(), texture.getBlob()?.type]).toEqual([
    true,
    true,
    storedType,
  ]);
  const { width, height, data } = texture.getImageData();
  expect([width, height]).toEqual([64, 32]);
  // Rounds each channel to a multiple of 51 to absorb lossy compression: 250 / 51 is 4.9, so it
  // counts as 255.
  const colorAt = (x: number, y: number) =>
    [...data.subarray(4 * (y * width + x), 4 * (y * width + x) + 4)].map(
      (value) => Math.round(value / 51) * 51,
    );
  // The points are the centres of the four 32 by 16 fields, away from edges where compression
  // mixes colours.
  expect([colorAt(16, 8), colorAt(48, 8), colorAt(16, 24), colorAt(48, 24)]).toEqual([
    [255, 0, 0, 255],
    [0, 255, 0, 255],
    [0, 0, 255, 255],
    [255, 255, 255, 255],
  ]);
});

// Only the GIF and image makers pass the normal map flag on; the others drop it.
it.each([
  ["moving.gif", "", "GIF", "moving_normal", true],
  ["moving.json", "text/plain", "LOTTIE", "moving", false],
  ["sound.mp4", "video/mp4", "MP4", "sound", false],
  ["gradient.hdr", "", "HDR", "gradient", false],
  ["quadrants.png", "", "IMAGE", "quadrants", true],
  ["quadrants.svg", "", "SVG", "quadrants", false],
])("makes a texture for a normal map of %s (%s)", async (name, type, kind, textureName, isNormalMap) => {
  const texture = await createTextureFromFile(await readTestFile(name, type), name, undefined, true);
  expect(texture).toMatchObject({ type: kind, name: textureName });
  expect([texture?.isReady(), texture?.isNormalMap()]).toEqual([true, isNormalMap]);
});

it("makes no texture of other files, and fails for damaged ones", async () => {
  expect(await createTextureFromFile(new Blob([], { type: "image/bmp" }), "pic.bmp")).toBeNull();
  // The extension alone sends this text to the PNG conversion, where decoding fails.
  await expect(createTextureFromFile(new Blob(["text"]), "pic.webp")).rejects.toThrow("Invalid image");
  await expect(createTextureFromFile(new Blob(["text"]), "pic.json")).rejects.toThrow(SyntaxError);
});
