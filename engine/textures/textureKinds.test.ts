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
  ["IMAGE", new ImageTexture(file)],
  ["SVG", new SVGTexture(file)],
  ["FIGMA_FRAME", new FigmaFrameTexture("link").refreshBlob(file)],
  ["GIF", new GIFTexture(file)],
  ["LOTTIE", new LottieTexture(file)],
  ["MP4", new MP4Texture(file)],
  ["HDR", new HDRImageTexture(file)],
])("holds the file of a texture of type %s without a page", async (type, texture) => {
  expect([texture.getType(), texture.getBlob()]).toEqual([type, file]);
  await expect(texture.load()).rejects.toThrow();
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
