import { inflateSync } from "fflate";

const SFNT_SIGNATURES = ["\0\x01\0\0", "true", "typ1", "OTTO"];
const CODE_POINT_COUNT = 0x110000;

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const tagAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));

/**
 * Throws on the damage that would keep the font parser busy for ever: a compressed table that doesn't end, and a
 * character map with absurd ranges. Everything else, unknown formats too, is left to the parser.
 */
export function checkFontFile(bytes: Uint8Array): void {
  const view = viewOf(bytes);
  if (tagAt(bytes, 0) === "wOFF") {
    for (let i = 0, at = 44; i < view.getUint16(12); i++, at += 20) {
      const [start, length, fullLength] = [4, 8, 12].map((field) => view.getUint32(at + field));
      const stored = bytes.subarray(start, start + length);
      const table = length < fullLength ? inflateTable(stored) : stored;
      if (tagAt(bytes, at) === "cmap") checkCharacterMap(viewOf(table));
    }
  } else if (SFNT_SIGNATURES.includes(tagAt(bytes, 0))) {
    for (let i = 0, at = 12; i < view.getUint16(4); i++, at += 16) {
      if (tagAt(bytes, at) === "cmap") checkCharacterMap(viewOf(bytes.subarray(view.getUint32(at + 8))));
    }
  }
}

/** Like the parser, this skips the zlib header and ignores the checksum. */
function inflateTable(stored: Uint8Array): Uint8Array {
  try {
    return inflateSync(stored.subarray(2));
  } catch (cause) {
    throw new RangeError("A compressed table is damaged", { cause });
  }
}

/** Only the formats 12 and 13 have ranges of 32 bits. */
function checkCharacterMap(map: DataView): void {
  for (let i = 0; i < map.getUint16(2); i++) {
    const start = map.getUint32(8 + 8 * i);
    if (![12, 13].includes(map.getUint16(start))) continue;
    let count = 0;
    for (let group = 0, at = start + 16; group < map.getUint32(start + 12); group++, at += 12)
      count += Math.max(0, map.getUint32(at + 4) - map.getUint32(at) + 1);
    if (count > CODE_POINT_COUNT) throw new RangeError("The character map has more characters than Unicode");
  }
}
