/*
 * Checks in a browser that readEXR ends with an error on a truncated file and on an oversized one.
 */
import { afterEach, expect, it, vi } from "vitest";
import { readTestFile } from "../testing/testFile";
import { readEXR } from "./exr";

const readBytes = async () => (await readTestFile("rgba.exr")).arrayBuffer();

afterEach(() => vi.useRealTimers());

it("gives up on a file from which the decoder never returns, and reads the next", async () => {
  const file = await readBytes();
  vi.useFakeTimers();
  // Expected before the timers run, so that the rejection already has a handler when it comes.
  const outcome = expect(readEXR(file.slice(0, 12))).rejects.toThrow("The EXR image is damaged");
  await vi.runAllTimersAsync();
  await outcome;
  vi.useRealTimers();
  expect((await readEXR(file)).data.slice(8, 12)).toEqual(Float32Array.of(1, 2, 3, 1));
});

it("refuses a size that would exhaust the memory", async () => {
  const file = await readBytes();
  // The name with its zero takes 11 bytes, the type 6, the length 4, left and top 8: 29 in all.
  const right = new TextDecoder("latin1").decode(file).indexOf("dataWindow") + 29;
  new DataView(file).setInt32(right, 1e8, true);
  await expect(readEXR(file)).rejects.toMatchObject({
    cause: { message: expect.stringContaining("more than 33,554,432 HDR pixels") },
  });
});
