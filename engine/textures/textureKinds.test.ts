/*
 * Checks how textures of different kinds behave where there is no browser page to decode them.
 * Constructing a texture and asking for its type and file must work there, while loading must
 * reject with a telling reason. Textures made from pixels or gradients need no loading.
 */
import { expect, it } from "vitest";
import { GIFTexture } from "./animated/gifTexture";
import { LottieTexture } from "./animated/lottieTexture";
import { MP4Texture } from "./animated/mp4Texture";
import { LinearGradientTexture } from "./gradients/linearGradientTexture";
import { RadialGradientTexture } from "./gradients/radialGradientTexture";
import { HDRImageTexture } from "./hdr/hdrImageTexture";
import { createEmptyImageData } from "./image/pixelBuffers";
import { FigmaFrameTexture } from "./still/figmaFrameTexture";
import { ImageTexture } from "./still/imageTexture";
import { SVGTexture } from "./svg/svgTexture";

const file = new Blob(["file"]);

// Each row holds the expected type, the texture and a part of the error message that `load` must
// give.
it.each([
  ["IMAGE", new ImageTexture(file), "without a page"],
  ["SVG", new SVGTexture(file), "DOMParser"],
  ["FIGMA_FRAME", new FigmaFrameTexture("link").refreshBlob(file), "without a page"],
  ["GIF", new GIFTexture(file), "Invalid GIF"],
  ["LOTTIE", new LottieTexture(file), "JSON"],
  ["MP4", new MP4Texture(file), "without a page"],
  ["HDR", new HDRImageTexture(file), "The project archive is damaged"],
])("holds the file of a texture of type %s without a page", async (type, texture, reason) => {
  expect([texture.getType(), texture.getBlob()]).toEqual([type, file]);
  await expect(texture.load()).rejects.toThrow(reason);
  expect(texture.isReady()).toBe(false);
});

it("refuses a vector animation of millions of empty lists", async () => {
  // The text holds 5,000,001 empty lists inside one outer list, so the limit is passed only if an
  // empty list weighs about six values.
  const texture = new LottieTexture(new Blob([`[${"[],".repeat(5e6)}[]]`]));
  await expect(texture.load()).rejects.toThrow("has more than 30,000,000 values");
});

it("has pixels and colours ready at once", () => {
  for (const texture of [
    new ImageTexture(createEmptyImageData(2, 1)),
    new LinearGradientTexture(),
    new RadialGradientTexture().clone(),
  ]) {
    // Nothing is awaited before the check, and the clone must reach the same revision as the newly
    // built textures.
    texture.resolution = 1;
    expect([texture.isReady(), texture.getRevision()]).toEqual([true, 3]);
  }
});
