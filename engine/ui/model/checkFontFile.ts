import { inflateSync } from "fflate";
import { FileBudget } from "../../core/limits/fileBudget";

const SFNT_SIGNATURES = ["\0\x01\0\0", "true", "typ1", "OTTO"];
const CODE_POINT_COUNT = 0x110000;

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const tagAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));

/**
 * Throws on what would keep the font parser busy for ever: a compressed table that doesn't end, a character map with
 * absurd ranges, and letters made of letters. Everything else, unknown formats too, is left to the parser.
 */
export function checkFontFile(bytes: Uint8Array): void {
  const tables = readTables(bytes);
  const map = tables.get("cmap");
  if (map) checkCharacterMap(map);
  checkComponents(tables);
}

/** A table may be shorter than its view. */
function readTables(bytes: Uint8Array): Map<string, DataView> {
  const view = viewOf(bytes);
  const tables = new Map<string, DataView>();
  if (tagAt(bytes, 0) === "wOFF") {
    for (let i = 0, at = 44; i < view.getUint16(12); i++, at += 20) {
      const [start, length, fullLength] = [4, 8, 12].map((field) => view.getUint32(at + field));
      const stored = bytes.subarray(start, start + length);
      tables.set(tagAt(bytes, at), viewOf(length < fullLength ? inflateTable(stored) : stored));
    }
  } else if (SFNT_SIGNATURES.includes(tagAt(bytes, 0))) {
    for (let i = 0, at = 12; i < view.getUint16(4); i++, at += 16)
      tables.set(tagAt(bytes, at), viewOf(bytes.subarray(view.getUint32(at + 8))));
  }
  return tables;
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

const MORE_COMPONENTS = 0x20;
/** The bytes of a component, besides its flags and its glyph, by the flags that it has. */
const COMPONENT_FIELDS: readonly (readonly [flag: number, bytes: number])[] = [
  [0x01, 2],
  [0x08, 2],
  [0x40, 4],
  [0x80, 8],
];

/** Counts the points of each glyph, some of which consist of others. */
function checkComponents(tables: ReadonlyMap<string, DataView>): void {
  const [head, profile, locations, glyphs] = ["head", "maxp", "loca", "glyf"].map((tag) => tables.get(tag));
  if (!head || !profile || !locations || !glyphs) return;
  const budget = new FileBudget("A letter of the font");
  const isLong = head.getInt16(50) !== 0;
  const locate = (glyph: number) =>
    isLong ? locations.getUint32(4 * glyph) : 2 * locations.getUint16(2 * glyph);
  const known = new Map<number, number>();

  const countPoints = (glyph: number, level: number): number => {
    const count = known.get(glyph);
    if (count !== undefined) return count;
    budget.check("levels", level);
    known.set(glyph, Infinity); // what contains itself has no end
    let points = 0;
    try {
      const start = locate(glyph);
      const isBlank = start === locate(glyph + 1); // what follows belongs to another glyph
      const contourCount = isBlank ? 0 : glyphs.getInt16(start);
      if (contourCount > 0) points = glyphs.getUint16(start + 8 + 2 * contourCount) + 1;
      let flags = contourCount < 0 ? MORE_COMPONENTS : 0;
      for (let at = start + 10; flags & MORE_COMPONENTS; ) {
        flags = glyphs.getUint16(at);
        points += countPoints(glyphs.getUint16(at + 2), level + 1);
        at += COMPONENT_FIELDS.reduce((size, [flag, bytes]) => size + (flags & flag ? bytes : 0), 6);
      }
    } catch (error) {
      if (!(error instanceof RangeError)) throw error;
      // The glyph is cut short, which the parser reports when it is used.
    }
    budget.check("elements", points);
    known.set(glyph, points);
    return points;
  };
  for (let glyph = 0; glyph < profile.getUint16(4); glyph++) countPoints(glyph, 0);
}
