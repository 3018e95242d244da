/*
 * Checks in a real browser that pixels survive decoding, encoding and canvases. PNG files are
 * built from plain numbers with a separate encoder, so the readers are tested against known bytes;
 * later tests feed the module's own encoders back into its readers. Colours under low or zero
 * alpha get special care, since a canvas would lose them.
 */
import { encode } from "fast-png";
import { expect, it } from "vitest";
import { NamedBlob } from "../../core/files/files";
import { downscaleImageBlob } from "./downscale";
import {
  blobHasWhiteAlpha,
  createBlobFromImageData,
  createEmptyImageData,
  createSourceCanvasFromImageData,
  getImageDataFromBlob,
  getImageDataFromCanvasElement,
  getImageElementFromBlob,
  loadImageFromNamedBlob,
  loadImageFromUrl,
  reencodeImageBlob,
} from "./pixelBuffers";

const makePng = (width: number, ...data: number[]) => {
  // The height follows from the count of numbers: 24 of them at a width of 3 make 24 / 4 / 3 = 2
  // rows.
  const bytes = encode({ width, height: data.length / 4 / width, data: new Uint8Array(data), channels: 4 });
  return new Blob([bytes as Uint8Array<ArrayBuffer>], { type: "image/png" });
};

it("reads the exact bytes of an image, row by row", async () => {
  // The pixels with an alpha of 0 and 3 would not come back exactly if colours were multiplied by
  // alpha on the way.
  const pixels = [10, 20, 30, 0, 200, 100, 50, 128, 7, 3, 250, 3, 1, 2, 3, 255, 4, 5, 6, 255, 7, 8, 9, 254];
  const { width, height, data } = await getImageDataFromBlob(makePng(3, ...pixels));
  expect([width, height, [...data]]).toEqual([3, 2, pixels]);
});

it("reads images that the GPU can't hold", async () => {
  const limit = document
    .createElement("canvas")
    .getContext("webgl")
    ?.getParameter(WebGLRenderingContext.MAX_TEXTURE_SIZE);
  // One pixel wider than a texture may be, which forces the detour over a canvas. The pixels are
  // opaque because a canvas keeps only those exactly.
  const pixels = Array.from({ length: limit + 1 }, () => [9, 8, 7, 255]).flat();
  const { width, data } = await getImageDataFromBlob(makePng(limit + 1, ...pixels));
  expect([width, [...data.subarray(-4)]]).toEqual([limit + 1, [9, 8, 7, 255]]);
});

it("encodes opaque images as JPEG and others as PNG", async () => {
  const buffer = createEmptyImageData(8, 8);
  // Fills alpha too, which makes the image opaque.
  buffer.data.fill(255);
  const opaque = await createBlobFromImageData(buffer);
  // Index 7 is the alpha of the second pixel; a single value of 254 is enough to rule out JPEG.
  buffer.data[7] = 254;
  const other = await createBlobFromImageData(buffer);
  expect([opaque.type, other.type]).toEqual(["image/jpeg", "image/png"]);
  expect([await blobHasWhiteAlpha(opaque), await blobHasWhiteAlpha(other)]).toEqual([true, false]);
  expect((await createBlobFromImageData(buffer, "image/webp")).type).toBe("image/webp");

  // Whoever draws them opaque, filtered or cut out needs the colour of transparent pixels.
  buffer.data.set([200, 100, 50, 0]);
  const { data } = await getImageDataFromBlob(await createBlobFromImageData(buffer));
  expect([...data.subarray(0, 4)]).toEqual([200, 100, 50, 0]);
});

it("encodes images again, also smaller ones", async () => {
  const source = new NamedBlob(makePng(4, ...Array(16).fill([9, 8, 7, 255]).flat()), "a.png");
  const again = await reencodeImageBlob(source, 0.9, "image/jpeg");
  const smaller = await downscaleImageBlob(source, 0.5);
  // Both calls can deliver null, which would show up here as an undefined type.
  expect([again?.type, smaller?.type]).toEqual(["image/jpeg", "image/png"]);
  const { width, height, data } = await getImageDataFromBlob(smaller as Blob);
  expect([width, height, [...data.subarray(0, 4)]]).toEqual([2, 2, [9, 8, 7, 255]]);
});

it("copies the pixels of a drawing surface", () => {
  const buffer = createEmptyImageData(2, 3);
  // Offset 20 is the last of the six pixels, 4 * (2 * 2 + 1), so swapped sides or rows would be
  // noticed.
  buffer.data.set([1, 2, 3, 255], 20);
  const { width, height, data } = getImageDataFromCanvasElement(createSourceCanvasFromImageData(buffer));
  expect([width, height, data]).toEqual([2, 3, buffer.data]);
});

it("names the file that is no image", async () => {
  // The type claims a PNG, so the fault only shows when the browser decodes the bytes.
  const broken = new Blob(["no image"], { type: "image/png" });
  const message = (name: string) => `Invalid image "${name}". Please try to repair this image file.`;
  await expect(loadImageFromNamedBlob(new NamedBlob(broken, "wood.png"))).rejects.toThrow(
    message("wood.png"),
  );
  await expect(getImageElementFromBlob(broken)).rejects.toThrow(message(""));
  await expect(loadImageFromUrl("data:image/png,no")).rejects.toThrow(message(""));
});
