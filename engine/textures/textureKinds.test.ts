import { expect, it } from "vitest";
import { FigmaFrameTexture } from "./figmaFrameTexture";
import { GIFTexture } from "./gifTexture";
import { HDRImageTexture } from "./hdrImageTexture";
import { createEmptyImageData } from "./image/pixelBuffers";
import { ImageTexture } from "./imageTexture";
import { LinearGradientTexture } from "./linearGradientTexture";
import { LottieTexture } from "./lottieTexture";
import { MP4Texture } from "./mp4Texture";
import { RadialGradientTexture } from "./radialGradientTexture";
import { SVGTexture } from "./svgTexture";

const file = new Blob(["file"]);

it.each([
  ["IMAGE", new ImageTexture(file), "without a page"],
  ["SVG", new SVGTexture(file), "DOMParser"],
  ["FIGMA_FRAME", new FigmaFrameTexture("link").refreshBlob(file), "without a page"],
  ["GIF", new GIFTexture(file), "Invalid GIF"],
  ["LOTTIE", new LottieTexture(file), "JSON"],
  ["MP4", new MP4Texture(file), "without a page"],
  ["HDR", new HDRImageTexture(file), "invalid zip data"],
])("holds the file of a texture of type %s without a page", async (type, texture, reason) => {
  expect([texture.getType(), texture.getBlob()]).toEqual([type, file]);
  await expect(texture.load()).rejects.toThrow(reason);
  expect(texture.isReady()).toBe(false);
});

it("has pixels and colours ready at once", () => {
  for (const texture of [
    new ImageTexture(createEmptyImageData(2, 1)),
    new LinearGradientTexture(),
    new RadialGradientTexture().clone(),
  ]) {
    texture.resolution = 1;
    expect([texture.isReady(), texture.getRevision()]).toEqual([true, 3]);
  }
});
