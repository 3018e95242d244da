/*
 * Runs HDR images through decoding, processing and export, using a tiny picture that is packed
 * into an archive once for all tests. Its two halves differ in colour, so that scaling and
 * filtering can be told from the pixels. The revision counter and the emitted changes show when
 * the pixels were processed.
 */
import { beforeAll, expect, test } from "vitest";
import { unifiedUnzipFile, zipNamedBuffersSync } from "../../core/files/zip";
import { HDRData } from "../../core/math/hdrData";
import { recordChanges } from "../../core/testing/recordChanges";
import { readHDR, saveHDR } from "../../textures/hdr/radiance";
import { HDRImage } from "./hdrImage";

/**
 * The fourth byte is a shared exponent, offset by 128: red is about 200 / 256 * 4 = 3.1, ten times
 * the green.
 */
const RED = [200, 20, 20, 130];
const GREY = [90, 90, 90, 128];

/** Red on the left and grey on the right. */
const PIXELS = new HDRData(
  Uint8Array.from({ length: 8 * 4 * 4 }, (_, i) => (i % 32 < 16 ? RED : GREY)[i % 4]),
  8,
  4,
);

let archive: Blob;

beforeAll(() => {
  archive = zipNamedBuffersSync([[saveHDR(PIXELS), "studio.hdr"]]);
});

async function createImage(...[name, id, resolution]: [name?: string, id?: string, resolution?: number]) {
  const image = new HDRImage(archive, name, id, resolution);
  await image.load();
  // Recording starts after loading, so the lists hold only what a test changes.
  return { image, takeChanges: recordChanges(image.sigChange) };
}

test("decodes its archive from the start and keeps unchanged pixels as they are", async () => {
  const image = new HDRImage(archive, "", "", 0);
  // A resolution of 0 falls back to -1, the image's own size, and the generated id is a UUID of 36
  // characters.
  expect([image.getName(), image.getDatabaseId().length, image.resolution]).toEqual(["HDR", 36, -1]);
  expect([image.isLoaded(), image.getRevision(), image.getOriginalResolution()]).toEqual([false, 0, 0]);
  expect(await image.getRescaledBlob()).toBe(null);

  const processed = await image.loadProcessed();
  expect([image.isLoaded(), image.getRevision(), image.getOriginalResolution()]).toEqual([true, 1, 8]);
  // Without scaling or filters the processed pixels are the original object itself, so writing to
  // them would alter the source.
  expect(processed).toBe(image.getOriginalHDROrEXRData());
  expect(processed?.data).toEqual(PIXELS.data);
});

test("processes its pixels before it emits a change", async () => {
  const { image, takeChanges } = await createImage("Studio", "id");
  // Reads the width during each change, which fails if the signal is emitted before processing.
  const takeWidths = recordChanges(image.sigChange, () => image.getProcessedHDRData()?.width);
  image.resolution = 4;
  image.resolution = 4;
  image.resolution = 100;
  image.filters.hue = 1;
  // The repeated 4 is ignored, and 100 is more than the 8 pixels there are, so the width returns
  // to 8. Loading counts as the first revision, the three changes make it 4.
  expect([takeChanges().length, takeWidths(), image.getRevision()]).toEqual([3, [4, 8, 8], 4]);
  expect(image.getProcessedHDRData()?.data).not.toEqual(PIXELS.data);
});

test("rescales its source without the filters", async () => {
  const { image } = await createImage("Studio", "id", 4);
  image.filters.saturation = 0;
  const entries = await unifiedUnzipFile((await image.getRescaledBlob()) as Blob);
  expect(entries.map(({ name }) => name)).toEqual(["Studio.hdr"]);
  const { data, width, height } = await readHDR(new Uint8Array(await entries[0].blob.arrayBuffer()));
  expect([width, height]).toEqual([4, 2]);
  // With the saturation filter applied, red and green would be alike; the source has 200 to 20.
  expect(data[0]).toBeGreaterThan(5 * data[1]);
  expect(image.getBlob()).toBe(archive);
});

test.each([
  ["no archive", new Blob(["?"])],
  ["another kind of file", zipNamedBuffersSync([[new Uint8Array(4), "image.jpg"]])],
])("fails for %s only those who wait for it", async (_, blob) => {
  const image = new HDRImage(blob);
  // Gives the load time to fail while nobody waits for it; an unhandled rejection would fail the
  // run.
  await new Promise((resolve) => setTimeout(resolve, 20));
  await expect(image.load()).rejects.toThrow();
  await expect(image.loadProcessed()).rejects.toThrow();
  expect([image.isLoaded(), image.getBlob()]).toEqual([false, blob]);
});
