/*
 * Checks the whole way from a zipped image file to its pixels: the decoder is chosen by the
 * entry's extension, and the result is RGBE bytes for Radiance and PNG or floats for EXR. Most
 * inputs are made here with encoders and then zipped by promiseFrom; damaged ones are patched at
 * byte positions that the PNG and ZIP formats fix. The tests of reduction change the shared
 * FILE_LIMITS and therefore have to restore it.
 */
import { readFileSync } from "node:fs";
import { encode } from "fast-png";
import { DataTexture, FloatType, RGBAFormat } from "three";
import {
  EXRExporter,
  NO_COMPRESSION,
  ZIP_COMPRESSION,
  ZIPS_COMPRESSION,
} from "three/examples/jsm/exporters/EXRExporter.js";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { NamedBlob } from "../../core/files/files";
import { unifiedZipFilesPromise } from "../../core/files/zip";
import { FILE_LIMITS } from "../../core/limits/fileBudget";
import { HDRData } from "../../core/math/hdrData";
import { downScaleImage } from "../image/downscale";
import { EXRData, flipImageEXR } from "./exr";
import { promiseHDRData } from "./promiseHDRData";
import { saveHDR } from "./radiance";
import { decodeRGBEImage, encodeRGBEImage } from "./rgbe";

const readTestFile = (name: string) =>
  new Uint8Array(readFileSync(new URL(`../testing/files/${name}`, import.meta.url)));

/**
 * promiseHDRData takes only archives, so the file becomes the single entry of one. The name
 * matters, as its extension selects the decoder.
 */
const promiseFrom = async (name: string, file: Uint8Array) =>
  promiseHDRData(
    await unifiedZipFilesPromise([new NamedBlob(new Blob([file as Uint8Array<ArrayBuffer>]), name)]),
  );

/**
 * The second pixel has an exponent of 0 but colours other than 0. Read as alpha and premultiplied,
 * it would lose them, so equality to the byte shows that the PNG path avoids this. A width of 2
 * also means that saveHDR writes the row unpacked.
 */
const image = new HDRData(new Uint8Array([7, 3, 250, 3, 10, 20, 30, 0]), 2, 1);

it("reads RGBE images, also out of a PNG, to the byte", async () => {
  const png = encode({ width: 2, height: 1, data: image.data, channels: 4 });
  expect(await promiseFrom("sky.HDR", saveHDR(image))).toEqual(image);
  expect(await promiseFrom("sky.png", png)).toEqual(image);
  const opaque = encode({ width: 2, height: 1, data: new Uint8Array(6), channels: 3 });
  await expect(promiseFrom("sky.png", opaque)).rejects.toThrow("The PNG image has no exponents");
});

it.each([
  ["rgb.exr", [1, 1, 1, 1]],
  ["rgba.exr", [1, 0.5, 0, 1]],
])("reads %s from the bottom up and turns it over", async (name, [a, b, c, d]) => {
  const exr = (await promiseFrom(name, readTestFile(name))) as EXRData;
  // The letters are the alphas, in the order of the rows from the top: a and b here, c and d
  // below. A file without alpha gets 1 throughout.
  const top = [1, 2, 3, a, 0.5, 0.25, 0, b];
  const bottom = [-1, 0, 8, c, 65504, 0.125, 16, d]; // the file has an infinite red
  // The bottom row comes first as read. The infinite red is expected as 65504, the largest finite
  // half float.
  expect([exr.width, exr.height, exr.channels, [...exr.data]]).toEqual([2, 2, 4, [...bottom, ...top]]);
  expect([...flipImageEXR(exr).data]).toEqual([...top, ...bottom]);
});

it("makes three channels opaque", () => {
  const { data, channels } = flipImageEXR(new EXRData(new Float32Array([1, 2, 3, 4, 5, 6]), 1, 2, 3));
  // The first 4 is the number of channels; the next one starts the pixel 4, 5, 6, which was the
  // last row and is now the first.
  expect([channels, ...data]).toEqual([4, 4, 5, 6, 1, 1, 2, 3, 1]);
});

it("finds nothing in other images and fails without any", async () => {
  // The extension alone leads to null here; the single zero byte is never decoded.
  expect(await promiseFrom("sky.jpg", new Uint8Array(1))).toBeNull();
  await expect(promiseHDRData(await unifiedZipFilesPromise([]))).rejects.toThrow(
    "The archive holds no HDR image",
  );
});

it("unpacks only the first entry, and nothing from an archive whose entries overlap", async () => {
  const second = { name: "other.hdr", blob: new Blob([new Uint8Array(1000).map((_, i) => i * i)]) };
  const archive = await unifiedZipFilesPromise([
    new NamedBlob(new Blob([saveHDR(image) as Uint8Array<ArrayBuffer>]), "sky.hdr"),
    new NamedBlob(second.blob, second.name),
  ]);
  const bytes = new Uint8Array(await archive.arrayBuffer());
  // The name occurs twice in the archive: first in the header before the entry's data, then in the
  // directory at the end.
  const nameOf = (start: number) => Buffer.from(bytes).indexOf(second.name, start);
  const damaged = bytes.slice();
  // Overwrites what follows the name in the second entry. The first image still comes out, as
  // promiseHDRData returns within its first pass through the loop. The bytes are a copy, so the
  // case below starts from an intact archive.
  damaged.fill(0xff, nameOf(0) + second.name.length, nameOf(0) + second.name.length + 100);
  expect(await promiseHDRData(new Blob([damaged]))).toEqual(image);

  // A directory record has 46 bytes before the name, and those from 42 on hold the position of the
  // entry's header. Setting them to 0 makes the second entry start where the first does.
  const listed = nameOf(nameOf(0) + 1) - 46; // its record in the directory
  new DataView(bytes.buffer).setUint32(listed + 42, 0, true);
  await expect(promiseHDRData(new Blob([bytes]))).rejects.toThrow("its entries overlap");
});

it("refuses a small file of a huge image before it makes room for the pixels", async () => {
  // A header without any pixels. As the image is beyond the limit, it is read a few rows at a
  // time, and the first row already runs past the end of the file.
  const file = new TextEncoder().encode("#?RADIANCE\n\n-Y 15000 +X 30000\n");
  await expect(promiseFrom("sky.hdr", file)).rejects.toThrow("The HDR image ends too early");
  const png = encode({ width: 1, height: 1, data: new Uint8Array(4), channels: 4 });
  // Width and height stand at bytes 16 and 20 of a PNG, big-endian. 15,000 squared is 225,000,000
  // pixels, which the budget refuses before the decoder sees the file.
  for (const at of [16, 20]) new DataView(png.buffer, png.byteOffset).setUint32(at, 15_000);
  await expect(promiseFrom("sky.png", png)).rejects.toThrow(
    "The HDR image has more than 33,554,432 HDR pixels",
  );
});

describe("with a limit of 2100 pixels", () => {
  // Kept for afterEach, since FILE_LIMITS is one object that the other tests use too.
  const limit = FILE_LIMITS["HDR pixels"];
  const setLimit = (pixels: number) => Object.assign(FILE_LIMITS, { "HDR pixels": pixels });
  beforeEach(() => void setLimit(2100));
  afterEach(() => void setLimit(limit));

  // These 4804 pixels exceed the limit, while half of each side, 2 by 601, fits. The odd height
  // leaves a last row without a partner.
  const [width, height] = [4, 1201];
  const pixels = Float32Array.from({ length: 4 * width * height }, (_, i) => (i % 4 === 3 ? 1 : i % 1009));

  it("reduces a Radiance image", async () => {
    const rgbe = encodeRGBEImage({ width, height, data: pixels });
    // Halving the image in one go must equal what readHDR does in strips of two rows. The last
    // strip has one row and gives a half covered row in both cases.
    const expected = encodeRGBEImage(downScaleImage(decodeRGBEImage(rgbe).image, 0.5));
    expect(await promiseFrom("sky.hdr", saveHDR(rgbe))).toEqual(expected);
  });

  it.each([NO_COMPRESSION, ZIPS_COMPRESSION, ZIP_COMPRESSION])(
    "reduces an EXR image of compression %d",
    async (compression) => {
      const texture = new DataTexture(pixels, width, height, RGBAFormat, FloatType);
      const file = await new EXRExporter().parse(texture, { type: FloatType, compression });
      const exr = (await promiseFrom("sky.exr", file)) as EXRData;
      // The same file is now read in full for comparison, so the limit may be lifted only after
      // the reduced reading.
      setLimit(limit);
      const whole = (await promiseFrom("sky.exr", file)) as EXRData;
      // The scaled image has 601 rows, the last of them half covered. A reduced EXR image leaves
      // that row out, unlike a Radiance image, so only 600 rows are compared.
      const expected = downScaleImage(flipImageEXR(whole), 0.5).data.slice(0, 4 * 2 * 600);
      expect(flipImageEXR(exr)).toEqual(new EXRData(expected, 2, 600, 4));
    },
  );
});

it("refuses a PNG that is cut off, or holds far more than its pixels", { timeout: 10_000 }, async () => {
  const png = encode({ width: 1000, height: 1000, data: new Uint8Array(4e6), channels: 4 });
  // With a height of 100 the check allows 2 * 100 * 4001 = 800,200 bytes, but the stream inflates
  // to 4,001,000. The other file, of 20 bytes, ends before the height.
  new DataView(png.buffer, png.byteOffset).setUint32(20, 100); // its height
  for (const file of [png, png.subarray(0, 20)])
    await expect(promiseFrom("sky.png", file)).rejects.toThrow("The HDR image is damaged");
});
