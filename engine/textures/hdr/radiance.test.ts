/*
 * Checks writing and reading of Radiance files against each other and against the loader of
 * three.js, so that an error made alike in saveHDR and readHDR still shows. Generated images cover
 * the packing of rows, a stored file stands for other writers, and short handmade files cover the
 * refusals.
 */
import { readFileSync } from "node:fs";
import { FloatType } from "three";
import { HDRLoader } from "three/examples/jsm/loaders/HDRLoader.js";
import { expect, it } from "vitest";
import { HDRData } from "../../core/math/hdrData";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { readHDR, saveHDR } from "./radiance";
import { decodeRGBEImage } from "./rgbe";

const readElsewhere = (file: Uint8Array<ArrayBuffer>) =>
  new HDRLoader().setDataType(FloatType).parse(file.slice().buffer).data as Float32Array;

/** Runs of all lengths between single values. */
function makeImage(width: number, height: number): HDRData {
  // Seeded with the width, so each case gets the same image every time.
  const random = new MersenneTwister(width);
  const data = new Uint8Array(width * height * 4);
  for (let channel = 0; channel < 4; channel++) {
    for (let i = channel; i < data.length; ) {
      const value = 128 + random.random() * 127;
      // Lengths reach almost 300, more than the 127 values that one run can hold, so long runs
      // have to be split. The cube favours short ones.
      const length = random.random() < 0.7 ? 1 : random.random() ** 3 * 300;
      for (const end = i + 4 * length; i < end && i < data.length; i += 4) data[i] = value;
    }
  }
  return new HDRData(data, width, height);
}

// Rows are packed from a width of 8 up to 0x7fff, so 7 and 0x8000 lie just outside. 127 to 129
// surround the largest counts of a run and of single values.
it.each([1, 7, 8, 127, 128, 129, 700, 0x8000])(
  "writes images of width %d that others read",
  async (width) => {
    const image = makeImage(width, 3);
    const file = saveHDR(image);
    const { data } = await readHDR(file);
    expect(Buffer.compare(data, image.data)).toBe(0);
    const floats = new Uint8Array(decodeRGBEImage(image).image.data.buffer);
    expect(Buffer.compare(new Uint8Array(readElsewhere(file).buffer), floats)).toBe(0);
  },
);

it("reads the images of others", async () => {
  const file = new Uint8Array(readFileSync(new URL("../testing/files/gradient.hdr", import.meta.url)));
  const image = await readHDR(file);
  expect([image.width, image.height]).toEqual([16, 3]);
  expect([...image.data.subarray(32, 36)]).toEqual([128, 64, 128, 129]);
  expect(decodeRGBEImage(image).image.data).toEqual(readElsewhere(file));
});

const HEADER = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 8\n";

// The last two rows are marked as packed with a width of 8. One announces 9 single values; the
// other fills its first channel, and then the line break added below is read as a count of 10.
it.each([
  ["PNG", "The file is not an HDR image"],
  ["#?RADIANCE\n\n+X 8 -Y 1\n", "The HDR image has no size"],
  [HEADER.replace("rgbe", "xyze"), "HDR images with FORMAT=32-bit_rle_xyze can't be read"],
  [`${HEADER}only a few bytes`, "The HDR image ends too early"],
  [`${HEADER}\x02\x02\x00\x08\x09123456789`, "The HDR image is damaged"],
  [`${HEADER}\x02\x02\x00\x08\x0812345678`, "The HDR image is damaged"],
])("refuses %j", async (file, message) => {
  await expect(readHDR(new TextEncoder().encode(`${file}\n`))).rejects.toThrow(message);
});
