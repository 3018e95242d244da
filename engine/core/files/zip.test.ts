/*
 * Packs files and reads them back, with Node's zlib and fflate as independent partners for streams
 * and foreign archives. Most round trips go through `contents`, which unpacks an archive into
 * pairs of name and text in the order of its entries. Some archives are altered or built by hand
 * to reach cases that the packing functions don't produce.
 */
import { deflateRawSync, deflateSync, gzipSync, inflateRawSync } from "node:zlib";
import { zipSync } from "fflate";
import { expect, it, vi } from "vitest";
import { NamedBlob } from "./files";
import {
  createHDRZip,
  unifiedUnzipBuffer,
  unifiedUnzipFile,
  unifiedZipFileBuffers,
  unifiedZipFilesPromise,
  zipNamedBuffersSync,
} from "./zip";

/**
 * The length must be a multiple of ten, since `repeat` drops a fraction: 15 would give ten
 * characters.
 */
const text = (length: number) => "0123456789".repeat(length / 10);
const contents = async (archive: Blob) =>
  Promise.all((await unifiedUnzipFile(archive)).map(async ({ name, blob }) => [name, await blob.text()]));

it("packs files of any size in their order", async () => {
  // The second "1" replaces the content of the first but keeps its place. A plain object would
  // list the key "1" before "b/large", so the order of entries must not rest on one.
  const files = [
    new NamedBlob(new Blob([text(9_000_000)]), "b/large"),
    new NamedBlob(new Blob(["old"]), "1"),
    new NamedBlob(new Blob(), "empty"),
    new NamedBlob(new Blob(["new"]), "1"),
  ];
  const archive = await unifiedZipFilesPromise(files);
  expect(archive.type).toBe("");
  expect(await contents(archive)).toEqual([
    ["b/large", text(9_000_000)],
    ["1", "new"],
    ["empty", ""],
  ]);
});

it("gives equal archives for equal files", async () => {
  const file = { file: new Blob(["abc"]), name: "sky", extension: "hdr" };
  const archive = new Uint8Array(await (await createHDRZip(file)).arrayBuffer());
  // The time and date of the first entry, low byte first: 0x5821 holds 44 years after 1980, month
  // 1 and day 1. Comparing two archives isn't enough, as both could be packed within the same
  // clock step.
  expect([...archive.subarray(10, 14)]).toEqual([0, 0, 0x21, 0x58]); // 2024-01-01 00:00
  expect(new Uint8Array(await (await createHDRZip(file)).arrayBuffer())).toEqual(archive);
});

it("logs and passes on what fails", async () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  const failure = new Error("gone");
  const file = new Blob(["a"]);
  // Makes reading fail only once a part of the blob is asked for; the very same error must reach
  // the caller.
  file.slice = () => Object.assign(new Blob(), { arrayBuffer: () => Promise.reject(failure) });
  await expect(unifiedZipFilesPromise([new NamedBlob(file, "a")])).rejects.toBe(failure);
  expect(log.mock.calls).toEqual([["ERROR WHILE ZIPPING:", failure]]);
});

it("packs bytes at once and leaves out what macOS adds", async () => {
  const encode = (value: string) => new TextEncoder().encode(value);
  const archive = zipNamedBuffersSync([
    [encode("b"), "2"],
    [encode("a"), "1"],
  ]);
  expect([archive.type, await contents(archive)]).toEqual([
    "application/zip",
    [
      ["2", "b"],
      ["1", "a"],
    ],
  ]);
  // fflate turns the nested object into the entry "__MACOSX/._a". That one is dropped, but the
  // empty folder "a/" stays in the list.
  const foreign = zipSync({ __MACOSX: { "._a": encode("x") }, "a/": new Uint8Array(), "a/b": encode("c") });
  expect((await unifiedUnzipFile(foreign as Uint8Array<ArrayBuffer>)).map(({ name }) => name)).toEqual([
    "a/",
    "a/b",
  ]);
  await expect(unifiedUnzipFile(new Blob(["no archive"]))).rejects.toThrow();
});

it("reads names that aren't UTF-8", async () => {
  const archive = zipSync({ "T@r": new Uint8Array(1), "T^r": new Uint8Array(2) });
  const [u, o] = [0x81, 0x94]; // as old versions of Windows write "\u00fc" and "\u00f6"
  // Swaps the byte after each "T", both in the entry's header and in the directory at the end.
  // Every name keeps its length, so the offsets in the archive still hold.
  const bytes = archive.map((byte, i) => (archive[i - 1] !== 0x54 ? byte : byte === 0x40 ? u : o));
  const files = await unifiedUnzipFile(new Blob([bytes]));
  expect(files.map(({ name, blob }) => [name, blob.size])).toEqual([
    ["Tür", 1],
    ["Tör", 2],
  ]);
});

it("writes the raw stream that zlib writes and reads its three forms", () => {
  const values = new Float32Array(10_000).map((_, i) => Math.sin(i));
  const bytes = new Uint8Array(values.buffer);
  for (const level of [4, 6] as const) {
    // A view of 100 floats is 400 bytes, and the buffer's rest follows from byte 400. Together
    // they must give the same stream as one piece.
    const stream = unifiedZipFileBuffers([values.subarray(0, 100), values.buffer.slice(400)], level);
    expect(Buffer.compare(stream, deflateRawSync(bytes, { level }))).toBe(0);
    expect(Buffer.compare(inflateRawSync(stream), bytes)).toBe(0);
  }
  // The copy gives each stream a buffer of its own, since a Node `Buffer` may be part of a larger
  // one.
  for (const pack of [deflateRawSync, deflateSync, gzipSync])
    expect(unifiedUnzipBuffer(new Uint8Array(pack(bytes)))).toEqual(values.buffer);
});
