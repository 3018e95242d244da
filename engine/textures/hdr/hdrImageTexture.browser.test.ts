/*
 * Draws HDR images in a real browser canvas: whole textures made from test files, and the small
 * previews made directly from decoded data.
 */
import { expect, it } from "vitest";
import { HDRData } from "../../core/math/hdrData";
import { createTextureFromFile } from "../createTextureFromFile";
import { getImageDataFromCanvasElement } from "../image/pixelBuffers";
import { readTestFile } from "../testing/testFile";
import { EXRData } from "./exr";
import { createHDRPreviewCanvas } from "./hdrPreview";

it.each(["gradient.hdr", "rgb.exr", "rgba.exr"])("shows a toned-down image of %s", async (name) => {
  const texture = await createTextureFromFile(await readTestFile(name), name);
  const { width, height, data } = getImageDataFromCanvasElement(texture?.getElement() as HTMLCanvasElement);
  expect({ width, height }).toEqual(texture?.getOriginalSize());
  // Neither black nor clipped everywhere: at least one value lies strictly in between.
  expect(data.some((value) => value > 0 && value < 255)).toBe(true);
  expect(await texture?.getDataUri()).toMatch(/^data:image\/jpeg/);
  expect((await texture?.getProcessedBlob(null, null, true))?.type).toMatch(/^image\/(png|jpeg)$/);
});

it("makes thumbnails of environments", () => {
  const wide = createHDRPreviewCanvas(new HDRData(new Uint8Array(1024 * 512 * 4).fill(128), 1024, 512));
  // A quarter of each side, so the shape of 2 to 1 is kept.
  expect([wide.width, wide.height]).toEqual([256, 128]);

  // Dark above bright, and the other way round, as float images are.
  const rgbe = new HDRData(new Uint8Array([0, 0, 0, 0, 128, 128, 128, 128, 255, 255, 255, 128]), 1, 3);
  // Rows of 0, 0.5 and 1, matching the RGBE rows above to within rounding.
  const floats = [0, 0.5, 1].flatMap((value) => [value, value, value, 1]);
  const exr = new EXRData(new Float32Array(floats), 1, 3, 4);
  const [down, up] = [rgbe, exr].map((source) => {
    const { data } = getImageDataFromCanvasElement(createHDRPreviewCanvas(source));
    // The canvas is one pixel wide, so every fourth value is the red of the next row.
    return [data[0], data[4], data[8]];
  });
  expect(down).toEqual([...up].reverse());
  expect([down[0], down[2]]).toEqual([0, 255]);
});
