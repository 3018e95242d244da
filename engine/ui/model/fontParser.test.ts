import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { expect, it } from "vitest";
import { parseFont } from "./fontParser";

const WOFF = createRequire(import.meta.url).resolve("@fontsource/inter/files/inter-latin-400-normal.woff");

it("refuses a WOFF file whose compressed table is cut short", async () => {
  const bytes = readFileSync(WOFF);
  expect((await parseFont(new Blob([bytes]))).unitsPerEm).toBe(2048);
  const lengthAt = bytes.indexOf("glyf") + 8;
  bytes.writeUInt32BE(bytes.readUInt32BE(lengthAt) >> 1, lengthAt);
  await expect(parseFont(new Blob([bytes]))).rejects.toThrow("Could not read font data");
});

it("refuses a character map of billions of characters", async () => {
  const file = [
    "00010000 0001 0000 0000 0000", // one table
    "636d6170 00000000 0000001c 00000028", // "cmap"
    "0000 0001 0003 000a 0000000c", // one encoding
    "000c 0000 0000001c 00000000 00000001", // format 12, one range
    "00000000 fffffff0 00000001",
  ];
  const bytes = Buffer.from(file.join("").replaceAll(" ", ""), "hex");
  await expect(parseFont(new Blob([bytes]))).rejects.toMatchObject({
    cause: { message: "The character map has more characters than Unicode" },
  });
});
