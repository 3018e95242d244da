/*
 * Gives parseFont() font files that were altered or written for the purpose, and checks which it
 * refuses and which it reads. The basis is a real WOFF file, either damaged in place or unpacked
 * and rebuilt by nestGlyphs(). The last test writes a tiny font by hand instead.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { inflateSync } from "node:zlib";
import { expect, it } from "vitest";
import { parseFont } from "./fontParser";

const WOFF = createRequire(import.meta.url).resolve("@fontsource/inter/files/inter-latin-400-normal.woff");

it("refuses a WOFF file whose compressed table is cut short", async () => {
  const bytes = readFileSync(WOFF);
  // The untouched file has to pass first, so that the refusal below can only come from the change.
  expect((await parseFont(new Blob([bytes]))).unitsPerEm).toBe(2048);
  // A WOFF table entry holds the tag, the offset and then the compressed length, 8 bytes in.
  // Halving that length cuts the stream off in the middle.
  const lengthAt = bytes.indexOf("glyf") + 8;
  bytes.writeUInt32BE(bytes.readUInt32BE(lengthAt) >> 1, lengthAt);
  await expect(parseFont(new Blob([bytes]))).rejects.toThrow("Could not read font data");
});

/** The same font, unpacked, with other outlines: each glyph consists of the next one, twice. */
function nestGlyphs(woff: Buffer): Buffer {
  const tables = Array.from({ length: woff.readUInt16BE(12) }, (_, i) => {
    const at = 44 + 20 * i;
    const [start, length, fullLength] = [4, 8, 12].map((field) => woff.readUInt32BE(at + field));
    const stored = woff.subarray(start, start + length);
    return {
      tag: woff.subarray(at, at + 4),
      data: length < fullLength ? inflateSync(stored) : Buffer.from(stored),
    };
  });
  const get = (tag: string) => tables.find((table) => `${table.tag}` === tag)!;
  const count = get("maxp").data.readUInt16BE(4);
  // Selects offsets of 32 bits, to match how "loca" is written below.
  get("head").data.writeInt16BE(1, 50);
  // A glyph header of 10 bytes and two components of 6 make 22, rounded up to a multiple of four.
  const GLYPH_SIZE = 24;
  get("loca").data = Buffer.alloc(4 * (count + 1));
  get("glyf").data = Buffer.alloc(GLYPH_SIZE * count);
  // One offset more than there are glyphs, since the end of a glyph is the start of the next.
  for (let i = 0; i <= count; i++) get("loca").data.writeUInt32BE(GLYPH_SIZE * i, 4 * i);
  for (let i = 0; i < count; i++) {
    const glyph = get("glyf").data.subarray(GLYPH_SIZE * i);
    // Makes chains of 40 glyphs. The last of a chain has one contour with one point, and each
    // glyph before it doubles that, so the first would have 2^39 points. 0xffff reads as -1
    // contours, which marks a composite; 0x22 says that another component follows, 0x02 that none
    // does.
    if (i % 40 < 39)
      for (const [k, value] of [
        [0, 0xffff],
        [5, 0x22],
        [6, i + 1],
        [8, 0x02],
        [9, i + 1],
      ])
        glyph.writeUInt16BE(value, 2 * k);
    else glyph.writeUInt16BE(1, 0);
  }
  const header = Buffer.alloc(12 + 16 * tables.length);
  header.writeUInt32BE(0x10000);
  header.writeUInt16BE(tables.length, 4);
  // The table data starts right behind the directory, and `end` moves on by the length of each
  // table.
  let end = header.length;
  for (const [i, { tag, data }] of tables.entries()) {
    tag.copy(header, 12 + 16 * i);
    header.writeUInt32BE(end, 20 + 16 * i);
    header.writeUInt32BE(data.length, 24 + 16 * i);
    end += data.length;
  }
  return Buffer.concat([header, ...tables.map(({ data }) => data)]);
}

it("refuses letters that are made of letters without bound", async () => {
  const file = nestGlyphs(readFileSync(WOFF));
  await expect(parseFont(new Blob([new Uint8Array(file)]))).rejects.toThrow(
    "A letter of the font has more than",
  );
});

it("reads blank letters, whatever data lies where their outlines would be", async () => {
  const file = nestGlyphs(readFileSync(WOFF));
  const entry = file.indexOf("loca");
  const [start, length] = [8, 12].map((field) => file.readUInt32BE(entry + field));
  // With the offsets all 0, each glyph starts where the next one does and so counts as blank,
  // although the nested outlines are still in the file.
  file.fill(0, start, start + length); // nothing lies between the start of a glyph and that of the next one
  expect((await parseFont(new Blob([new Uint8Array(file)]))).unitsPerEm).toBe(2048);
});

it("refuses a character map of billions of characters", async () => {
  // The range runs from 0 to 0xfffffff0, which makes 4,294,967,281 characters against a limit of
  // 1,114,112.
  const file = [
    "00010000 0001 0000 0000 0000", // one table
    "636d6170 00000000 0000001c 00000028", // "cmap"
    "0000 0001 0003 000a 0000000c", // one encoding
    "000c 0000 0000001c 00000000 00000001", // format 12, one range
    "00000000 fffffff0 00000001",
  ];
  // The spaces are there for the reader and must go, because decoding stops at the first character
  // that isn't a hex digit.
  const bytes = Buffer.from(file.join("").replaceAll(" ", ""), "hex");
  await expect(parseFont(new Blob([bytes]))).rejects.toMatchObject({
    cause: { message: "The character map has more characters than Unicode" },
  });
});
