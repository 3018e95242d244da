import { strFromU8, strToU8 } from "fflate";
import { MersenneTwister } from "../../../core/math/mersenneTwister";

// What somebody could do to a file on purpose: it stays readable for the most part, but asks for far more.

type Span = readonly [start: number, end: number];

/** A file that grows beyond this many bytes would only test how long reading takes. */
const MAX_SIZE = 2 ** 20;
/** Where the document of a binary glTF file starts. */
const GLB_TEXT = 20;
const CLOSINGS: Readonly<Record<string, string>> = { "{": "}", "[": "]", "(": ")" };
const OPENING = /[{[(]|<([\w:]+)[^<>]*>/g;
/** Numbers, strings and the ids of drawings and CAD files: whatever may refer to another part. */
const REFERENCE = /#[\w-]+|-?\b\d[\w.+-]*|"[^"\n]{1,80}"/g;
const HUGE = ["1e9", "2147483647", "65535", "100000", "-1", "0"];

export const pickFrom = <Item>(random: MersenneTwister, items: readonly Item[]): Item =>
  items[random.randomUInt(items.length)];

/** Makes a file larger, deeper or more self-referring. Equal seeds give equal files. */
export function growBytes(bytes: Uint8Array, seed: number): Uint8Array<ArrayBuffer> {
  const random = new MersenneTwister(seed);
  if (strFromU8(bytes.subarray(0, 4), true) === "glTF" && bytes.length > GLB_TEXT)
    return growGlb(bytes, seed);
  if (bytes.subarray(0, 256).includes(0) || bytes.length > MAX_SIZE) return growBinary(bytes, random);
  let text = strFromU8(bytes);
  const mustParse = isJson(text);
  for (let steps = 1 + random.randomUInt(3), tries = 0; steps > 0 && tries < 20; tries++) {
    const grown = pickFrom(random, GROWTHS)(text, random);
    if (grown === text || (mustParse && !isJson(grown))) continue;
    text = grown;
    steps--;
  }
  return strToU8(text) as Uint8Array<ArrayBuffer>;
}

/** Grows the document of a binary glTF file, and corrects the sizes that precede it. */
function growGlb(bytes: Uint8Array, seed: number): Uint8Array<ArrayBuffer> {
  const end = GLB_TEXT + new DataView(bytes.buffer, bytes.byteOffset).getUint32(12, true);
  const text = growBytes(bytes.subarray(GLB_TEXT, end), seed);
  const length = Math.ceil(text.length / 4) * 4;
  const grown = new Uint8Array(GLB_TEXT + length + Math.max(0, bytes.length - end)).fill(32);
  grown.set(bytes.subarray(0, GLB_TEXT));
  grown.set(text, GLB_TEXT);
  grown.set(bytes.subarray(end), GLB_TEXT + length);
  const view = new DataView(grown.buffer);
  view.setUint32(8, grown.length, true);
  view.setUint32(12, length, true);
  return grown;
}

function isJson(text: string): boolean {
  try {
    return typeof JSON.parse(text) === "object";
  } catch {
    return false;
  }
}

/** How often a piece of this length may be repeated: seldom often, so that small growth is tried too. */
function pickCount(random: MersenneTwister, length: number): number {
  return Math.max(1, Math.min(2 ** random.randomUInt(16), Math.floor(MAX_SIZE / (length + 1))));
}

/** A random part between matching brackets or tags, or a few lines of a text that has none. */
function pickPart(random: MersenneTwister, text: string, [from, to]: Span = [0, text.length]): Span | null {
  const openings = [...text.slice(from, to).matchAll(OPENING)];
  if (openings.length === 0) {
    const start = text.lastIndexOf("\n", from + random.randomUInt(to - from || 1)) + 1;
    const end = text.indexOf("\n", start + random.randomUInt(200)) + 1;
    return end > start ? [start, end] : null;
  }
  const { 0: opening, 1: tag, index } = pickFrom(random, openings);
  const start = from + index;
  if (opening.endsWith("/>")) return [start, start + opening.length];
  const [up, down] = tag ? [`<${tag}`, `</${tag}`] : [opening, CLOSINGS[opening]];
  for (let i = start, depth = 0; i < to; i++) {
    if (text.startsWith(up, i)) depth++;
    else if (text.startsWith(down, i) && --depth === 0)
      return [start, tag ? text.indexOf(">", i) + 1 : i + 1];
  }
  return null;
}

function repeatPart(text: string, random: MersenneTwister): string {
  const part = pickPart(random, text);
  if (!part) return text;
  const piece = text.slice(...part);
  const separator = /^\s*[{[]/.test(text) ? "," : "";
  const copies = Array(pickCount(random, piece.length)).fill(piece).join(separator);
  return text.slice(0, part[0]) + copies + text.slice(part[1]);
}

/** Puts a part into itself, in place of one of its own parts, and that again. */
function nestPart(text: string, random: MersenneTwister): string {
  const outer = pickPart(random, text);
  const inner = outer && pickPart(random, text, [outer[0] + 1, outer[1]]);
  if (!inner) return text;
  const [before, after] = [text.slice(outer[0], inner[0]), text.slice(inner[1], outer[1])];
  const levels = pickCount(random, before.length + after.length);
  return (
    text.slice(0, outer[0]) +
    before.repeat(levels) +
    text.slice(...inner) +
    after.repeat(levels) +
    text.slice(outer[1])
  );
}

/** Replaces a number, string or id by others of the file, so that parts refer to themselves or to one part many times. */
function swapReference(text: string, random: MersenneTwister): string {
  const references = [...text.matchAll(REFERENCE)];
  if (references.length === 0) return text;
  const { 0: old, index } = pickFrom(random, references);
  const alike = references.filter(([other]) => other[0] === old[0]).map(([other]) => other);
  const others = Array.from({ length: pickFrom(random, [1, 1, 2, 50]) }, () => pickFrom(random, alike));
  return text.slice(0, index) + others.join(",") + text.slice(index + old.length);
}

function setHuge(text: string, random: MersenneTwister): string {
  const numbers = [...text.matchAll(/\b\d[\d.]*\b/g)];
  if (numbers.length === 0) return text;
  const { 0: old, index } = pickFrom(random, numbers);
  return text.slice(0, index) + pickFrom(random, HUGE) + text.slice(index + old.length);
}

/** Repeats a piece, or copies one over another. */
function growBinary(bytes: Uint8Array, random: MersenneTwister): Uint8Array<ArrayBuffer> {
  const pickPosition = () => Math.floor(bytes.length * random.random() ** pickFrom(random, [1, 6]));
  const [start, other] = [pickPosition(), pickPosition()];
  const piece = bytes.slice(start, start + 2 ** random.randomUInt(12));
  if (random.random() < 0.5) {
    const copy = new Uint8Array(bytes);
    copy.set(piece.subarray(0, bytes.length - other), other);
    return copy;
  }
  const count = pickCount(random, piece.length);
  const grown = new Uint8Array(bytes.length + count * piece.length);
  grown.set(bytes.subarray(0, start));
  for (let i = 0; i < count; i++) grown.set(piece, start + i * piece.length);
  grown.set(bytes.subarray(start), start + count * piece.length);
  return grown;
}

const GROWTHS = [repeatPart, repeatPart, nestPart, nestPart, swapReference, swapReference, setHuge];
