/*
 * Takes HDR textures through their life in Node: loading from an archive, handing out data for the
 * GPU, taking new images, and being stored or downloaded. The tests build small RGBE images or
 * wrap test files in archives. They compare both contents and object identity, since getting the
 * same object back shows that nothing was converted or copied.
 */
import { readFile } from "node:fs/promises";
import { expect, it } from "vitest";
import { createHDRZip, unifiedUnzipFile } from "../../core/files/zip";
import { SCENE_LIMITS, SceneBudget } from "../../core/limits/sceneBudget";
import { HDRData } from "../../core/math/hdrData";
import { TextureChangeType } from "../qeltTexture";
import { TextureFilterSettings } from "../settings/textureFilterSettings";
import { EXRData } from "./exr";
import { HDRImageTexture } from "./hdrImageTexture";
import { readHDR } from "./radiance";

/**
 * Missing bytes become 0, so a single 0 makes a black image.
 */
const createImage = (width: number, height: number, ...pixel: number[]) =>
  new HDRData(
    new Uint8Array(width * height * 4).map((_, i) => pixel[i % 4]),
    width,
    height,
  );

/**
 * The extension names the archive's entry, while the second argument can take the bytes from
 * another file.
 */
async function readTestArchive(extension: string, file = `gradient.${extension}`): Promise<Blob> {
  const bytes = await readFile(new URL(`../testing/files/${file}`, import.meta.url));
  return createHDRZip({ file: new Blob([bytes]), name: "sky", extension });
}

const inverted = new TextureFilterSettings();
inverted.invert = true;
const reddened = new TextureFilterSettings();
reddened.hue = 1;

it("hands out the image of its archive, as it is or smaller", async () => {
  const archive = await readTestArchive("hdr");
  const texture = new HDRImageTexture(archive, "sky.hdr");
  // The load hasn't finished yet, so the black placeholder is handed out.
  expect([texture.isReady(), texture.getTextureData()]).toEqual([false, createImage(4, 4, 0)]);
  await texture.load();
  const data = texture.getTextureData();
  expect([data.width, data.height, texture.hasWhiteAlpha()]).toEqual([16, 3, true]);
  expect(texture.getTextureData()).toBe(data);
  expect(await texture.getProcessedBlob()).toBe(archive);

  texture.resolution = 8;
  // A scale of 8 / 16 turns 3 rows into 1.5, which come out as 2.
  expect(texture.getTextureData()).toMatchObject({ width: 8, height: 2 });
  const [entry] = await unifiedUnzipFile(await texture.getProcessedBlob());
  expect([entry.name, await readHDR(new Uint8Array(await entry.blob.arrayBuffer()))]).toEqual([
    "sky.hdr",
    texture.getTextureData(),
  ]);
});

it("takes another image of its size in a scene that is full", async () => {
  const [archive, pixels] = [await readTestArchive("hdr"), new SceneBudget("pixels")];
  const texture = new HDRImageTexture(archive);
  await texture.load();
  texture.joinBudget(pixels);
  // Another holder takes the whole limit, so nothing more fits.
  pixels.hold({}, SCENE_LIMITS.pixels);
  texture.refreshBlob(archive);
  await texture.load();
  // Unlike the first texture, this one holds no pixels that its image could take over.
  const late = new HDRImageTexture(archive);
  late.joinBudget(pixels);
  await expect(late.load()).rejects.toThrow("is left out");
});

it("keeps requests with different filters apart", () => {
  const texture = new HDRImageTexture(createImage(2, 1, 200, 100, 50, 128));
  const plain = texture.getTextureData();
  const first = texture.getTextureData({ settings: inverted, isNormal: false });
  const normal = texture.getTextureData({ settings: inverted, isNormal: true });
  const second = texture.getTextureData({ settings: reddened, isNormal: false });
  // Compares the bytes, so that equal results in separate objects would be noticed.
  expect(new Set([plain, first, normal, second].map(({ data }) => data.join())).size).toBe(4);
  // Found again among the kept data, as no timer can run within this synchronous test.
  expect(texture.getTextureData({ settings: inverted, isNormal: false })).toBe(first);
  texture.resolution = 1;
  expect(texture.getTextureData({ settings: inverted, isNormal: false })).toMatchObject({ width: 1 });
});

it("stores an imported file as it is until the image changes", async () => {
  const archive = await readTestArchive("exr", "rgb.exr");
  const texture = new HDRImageTexture(archive, "sky");
  const changes: number[] = [];
  texture.sigChange.connect(({ type }) => changes.push(type));
  await texture.load();
  expect([texture.getBlob(), changes]).toEqual([archive, [TextureChangeType.FRAME]]);

  const old = texture.getTextureData();
  await texture.addImageData(createImage(old.width, old.height, 255, 255, 255, 128), 0);
  expect(texture.getTextureData()).toEqual(old);
  await texture.addImageData(createImage(old.width, old.height, 255, 255, 255, 130), 0.25);
  expect(texture.getTextureData().data).not.toEqual(old.data);
  const white = createImage(old.width, old.height, 255, 255, 255, 128);
  await texture.addImageData(white, 1);
  expect(texture.getTextureData()).toEqual(white);
  const other = createImage(3, 3, 1, 2, 3, 128);
  await texture.addImageData(other, 0);
  // Another size replaces the image whatever the weight, here 0.
  expect(texture.getTextureData()).toBe(other);
  // One for the load and one for each of the four added images.
  expect(changes).toEqual(Array(5).fill(TextureChangeType.FRAME));
  const [entry] = await unifiedUnzipFile(texture.getBlob());
  // The changed image is no longer the imported EXR file but is packed as a Radiance file named
  // after the texture.
  expect(entry.name).toBe("sky.hdr");
});

it("recovers from an archive without an image", async () => {
  const texture = new HDRImageTexture(await readTestArchive("txt", "moving.json"), "sky");
  await expect(texture.load()).rejects.toThrow('The archive of "sky" holds no HDR image');
  expect(texture.isReady()).toBe(false);
  // Must not reject although the load before it failed.
  await texture.refreshImageData(new EXRData(new Float32Array([1, 1, 1, 1]), 1, 1, 4));
  await texture.load();
  expect([...texture.getTextureData().data]).toEqual([255, 255, 255, 128]);
  const download = await texture.getProcessedBlob(null, null, false, true);
  // The bare Radiance file, which begins with "#?", not an archive.
  expect([download.type, (await download.text()).slice(0, 2)]).toEqual(["image/vnd.radiance", "#?"]);
});
