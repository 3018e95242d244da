/*
 * Loads, replaces, scales, filters and saves still images, with real decoding and canvases.
 * Textures are made either from a file, which has to be awaited with `load`, or from pixels, which
 * are ready at once. The tests compare sizes, first pixels, file types and the order of emitted
 * changes. Where a file and pixels or several files compete, they check which of them shows in the
 * end.
 */
import { encode } from "fast-png";
import { expect, it } from "vitest";
import { SCENE_LIMITS, SceneBudget } from "../../core/limits/sceneBudget";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import {
  createEmptyImageData,
  getImageDataFromBlob,
  getReadableContext,
  type PixelBuffer,
} from "../image/pixelBuffers";
import { AlphaType, TextureChangeType } from "../qeltTexture";
import { TextureFilterSettings } from "../settings/textureFilterSettings";
import { readTestFile } from "../testing/testFile";
import { FigmaFrameTexture } from "./figmaFrameTexture";
import { ImageTexture } from "./imageTexture";

const { FRAME, BINARY, SETTINGS } = TextureChangeType;

/**
 * The given bytes repeat over the whole buffer: four make one RGBA pixel, and a single one fills
 * the colours and the alpha alike.
 */
function createPixels(width: number, height: number, ...pixel: number[]): PixelBuffer {
  const pixels = createEmptyImageData(width, height);
  pixels.data.forEach((_, i) => {
    pixels.data[i] = pixel[i % pixel.length];
  });
  return pixels;
}

function followChanges(texture: ImageTexture) {
  const changes: number[] = [];
  texture.sigChange.connect(({ type }) => changes.push(type));
  // Taking the changes also empties the list, so each expectation sees only what came since the
  // last one.
  return () => changes.splice(0);
}

const sizeOf = ({ width, height }: { width: number; height: number }) => [width, height];

it("shrinks images to their resolution, but never enlarges them", async () => {
  const texture = new ImageTexture(createPixels(1000, 750, 100, 100, 100, 255), "photo.jpg");
  expect([texture.isReady(), sizeOf(texture.getImageData())]).toEqual([true, [1000, 750]]);
  const takeChanges = followChanges(texture);
  texture.resolution = 250;
  // The height follows the width: 750 * 250 / 1000 is 187.5, rounded to 188.
  expect([sizeOf(texture.getImageData()), texture.hasWhiteAlpha()]).toEqual([[250, 188], true]);
  texture.resolution = 4096;
  expect(sizeOf(texture.getImageData())).toEqual([1000, 750]);
  // Each of the two new resolutions emits the redrawn frame first and the setting after it.
  expect(takeChanges()).toEqual([FRAME, SETTINGS, FRAME, SETTINGS]);

  // There is no source file, so one is encoded here. The image is opaque, which lets the smaller
  // JPEG win over the PNG.
  const file = texture.getBlob() as Blob;
  const small = new ImageTexture(file, "photo.jpg", null, 250);
  await small.load();
  expect([file.type, sizeOf(small.getImageData()), small.hasWhiteAlpha()]).toEqual([
    "image/jpeg",
    [250, 188],
    true,
  ]);
});

it("refuses a small file of a huge image without decoding it", { timeout: 10_000 }, async () => {
  // 144,000,000 pixels, just above the limit. At one bit each they take 18 MB, and as equal bytes
  // they compress to a small file.
  const side = 12_000;
  const png = encode({
    width: side,
    height: side,
    channels: 1,
    depth: 1,
    data: new Uint8Array(side ** 2 / 8),
  });
  const texture = new ImageTexture(new Blob([png as BlobPart]), "wall.png");
  await expect(texture.load()).rejects.toThrow('The image "wall" has more than 134,217,728 pixels');
});

it("leaves out an image that the scene has no room for, and loads it once there is some", async () => {
  const file = await readTestFile("quadrants.png"); // of 64 x 32
  const [pixels, others] = [new SceneBudget("pixels"), {}];
  // Leaves room for 2,047 pixels, one fewer than the 64 * 32 = 2,048 that the image needs.
  pixels.hold(others, SCENE_LIMITS.pixels - 64 * 32 + 1);
  const texture = new ImageTexture(file, "wall.png");
  texture.joinBudget(pixels);
  await expect(texture.load()).rejects.toThrow("the images of the scene have more than 1,073,741,824 pixels");
  pixels.release(others);
  // The file is set again to start a new attempt after the failed one.
  await texture.refreshBlob(file).load();
  // Claiming the whole limit yields only what the texture leaves over, which shows that it holds
  // its 2,048 pixels.
  expect([texture.isReady(), pixels.claim(others, SCENE_LIMITS.pixels)]).toEqual([
    true,
    SCENE_LIMITS.pixels - 64 * 32,
  ]);
});

it("emits for a new file before it is decoded, and for new pixels once they show", async () => {
  const texture = new ImageTexture(await readTestFile("quadrants.png", "image/png"));
  const takeChanges = followChanges(texture);
  await texture.load();
  // The file was set in the constructor, before anyone listened, so only its frame is seen.
  expect(takeChanges()).toEqual([FRAME]);
  texture.refreshBlob(await readTestFile("quadrants.jpg"));
  expect(takeChanges()).toEqual([BINARY]);
  await texture.load();
  expect(takeChanges()).toEqual([FRAME]);

  await texture.refreshImageData(createPixels(2, 2, 1, 2, 3, 128));
  // Without `detectAlpha` the pixels still count as opaque, although their alpha is 128. The next
  // call asks for detection and gets the other answer.
  expect([takeChanges(), texture.hasWhiteAlpha()]).toEqual([[FRAME, BINARY], true]);
  await texture.refreshImageData(createPixels(2, 2, 1, 2, 3, 128), true);
  expect([texture.hasWhiteAlpha(), texture.getBlob()?.type]).toEqual([false, "image/png"]);
});

it("shows the last of several files, and keeps what it shows when one is broken", async () => {
  const texture = new ImageTexture(await readTestFile("quadrants.png"), "a.png");
  const first = texture.load();
  // Replaces the file after `first` was requested; that older promise must still lead to the
  // newest image.
  texture.refreshBlob((await new ImageTexture(createPixels(3, 1, 9, 8, 7, 255)).getBlob()) as Blob);
  await first;
  expect(sizeOf(texture.getOriginalSize())).toEqual([3, 1]);

  texture.refreshBlob(new Blob(["no image"]));
  const message = 'Invalid image "a". Please try to repair this image file.';
  await expect(texture.load()).rejects.toThrow(message);
  // Pixels wait for the pending file first, so its error reaches this caller too and the pixels
  // aren't taken.
  await expect(texture.refreshImageData(createPixels(1, 1, 0))).rejects.toThrow(message);
  expect([texture.isReady(), sizeOf(texture.getImageData())]).toEqual([true, [3, 1]]);
  texture.refreshBlob(await readTestFile("quadrants.png"));
  await texture.load();
  expect(sizeOf(texture.getImageData())).toEqual([64, 32]);
});

it("prefers pixels to a file that was set before them", async () => {
  const file = await readTestFile("quadrants.png");
  const texture = new ImageTexture(file);
  // The same file is set once more as soon as the first load ends, which may be while the pixels
  // still wait for it. They must win all the same.
  const reloaded = texture.load().then(() => texture.refreshBlob(file).load());
  await texture.refreshImageData(createPixels(2, 2, 1));
  await reloaded;
  expect(sizeOf(texture.getOriginalSize())).toEqual([2, 2]);
});

it("keeps the colour of transparent pixels until somebody draws on the canvas", async () => {
  // Alpha 0 with a colour: a canvas would return it without the colour, so a correct read proves
  // that the pixels didn't pass through one.
  const pixel = [200, 100, 50, 0];
  const pixels = createPixels(4, 4, ...pixel);
  const file = new Blob([encode({ ...pixels, channels: 4 }) as BlobPart], { type: "image/png" });
  const sources = [file, pixels];
  // Covers files and pixels, each at full size and scaled down to 2 x 2.
  for (const resolution of [undefined, 2])
    for (const source of sources) {
      const texture = new ImageTexture(source, "leaf", null, resolution);
      await texture.load();
      const read = () => [...(texture.getTextureImageData() as PixelBuffer).data.subarray(0, 4)];
      expect([read(), texture.hasWhiteAlpha()]).toEqual([pixel, false]);
      const settings = new TextureFilterSettings();
      settings.invert = true;
      const { data } = texture.getTextureData({ settings, isNormal: false }) as PixelBuffer;
      // Inverting takes each colour from 255, so 200, 100 and 50 become 55, 155 and 205; the alpha
      // stays.
      expect([...data.subarray(0, 4)]).toEqual([55, 155, 205, 0]);
      const saved = await getImageDataFromBlob(texture.getBlob() as Blob);
      expect([...saved.data.subarray(0, 4)]).toEqual(pixel);
      const context = getReadableContext(texture.getElement());
      // Merely getting the canvas and its context must not switch reading over to it.
      expect([read(), texture.getElement().width]).toEqual([pixel, resolution ?? 4]);
      context.fillStyle = "#102030";
      context.fillRect(0, 0, 4, 4);
      // Tells the texture that its canvas was drawn on. From then on the canvas counts, and the
      // kept colours are given up.
      texture.textureChanged();
      expect(read()).toEqual([16, 32, 48, 255]);
    }
});

it("returns filtered copies and leaves the image as it is", async () => {
  const texture = new ImageTexture(createPixels(4, 4, 10, 20, 30, 255));
  const settings = new TextureFilterSettings();
  // With nothing to filter, the canvas itself is returned instead of a copy, so callers share it
  // with the texture.
  expect(texture.getTextureData({ settings, isNormal: false })).toBe(texture.getElement());
  settings.invert = true;
  const { data } = texture.getTextureData({ settings, isNormal: false }) as PixelBuffer;
  expect([...data.subarray(0, 4)]).toEqual([245, 235, 225, 255]);
  expect([...texture.getImageData().data.subarray(0, 4)]).toEqual([10, 20, 30, 255]);
  // For a normal map only green is inverted: 20 becomes 235, while 10 and 30 stay.
  const file = await texture.getProcessedBlob({ settings, isNormal: true });
  expect([file.type, ...(await getImageDataFromBlob(file)).data.subarray(0, 4)]).toEqual([
    "image/png",
    10,
    235,
    30,
    255,
  ]);
});

it("stores the smallest file of a smaller image, and PNGs without loss", async () => {
  const noise = createPixels(64, 64, 255);
  const random = new MersenneTwister(1);
  noise.data.forEach((_, i) => {
    // Skips every fourth byte, so the alpha stays 255 and a JPEG remains possible. Noise
    // compresses badly as a PNG, which makes the JPEG smaller.
    if (i % 4 < 3) noise.data[i] = 256 * random.random();
  });
  const png = await new ImageTexture(noise).getProcessedBlob();
  // Both files have the same bytes and differ only in their declared type, which alone decides
  // whether a JPEG is allowed.
  const sourceTypes = ["image/png", "image/other"].map(async (type) => {
    const texture = new ImageTexture(new Blob([png], { type }));
    await texture.load();
    return (await texture.getRescaledBlob(32, 0.8)).type;
  });
  expect(await Promise.all(sourceTypes)).toEqual(["image/png", "image/jpeg"]);

  const small = await readTestFile("quadrants.png", "image/png");
  const texture = new ImageTexture(small);
  await texture.load();
  // The image already has this size, so the source file itself comes back, not an equal copy.
  expect(await texture.getRescaledBlob(64)).toBe(small);
  expect(await texture.clone().getBlob()).toBe(small);
});

it("keeps the link to a frame with its image", async () => {
  const texture = new FigmaFrameTexture("https://design.example/frame", "frame", null, 32);
  expect([texture.isReady(), texture.getBlob()]).toEqual([false, null]);
  await texture.refreshBlob(await readTestFile("quadrants.png")).load();
  expect([texture.getFigmaFrameUrl(), sizeOf(texture.getImageData())]).toEqual([
    "https://design.example/frame",
    [32, 16],
  ]);
  // Unlike an `ImageTexture`, whose processed file is always a PNG, this texture yields a JPEG
  // while it is opaque.
  expect((await texture.getProcessedBlob()).type).toBe("image/jpeg");
  // A JPEG can't hold alpha, so with this alpha type the data URI has to be a PNG.
  texture.setAlphaType(AlphaType.GRAY_SCALE);
  expect(await texture.getDataUri()).toMatch(/^data:image\/png;base64,/);
});
