import { EXRLoader } from "three/examples/jsm/loaders/EXRLoader.js";
import { concatUint8Arrays } from "../../core/files/binary";
import { FileBudget } from "../../core/limits/fileBudget";
import { FloatType } from "../../core/math";
import { downScaleImage } from "../image/downscale";
import { getReduction } from "./getReduction";

/** Four floats a pixel, the bottom row first. */
export interface DecodedEXR {
  readonly data: Float32Array<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
}

/** The largest half float. Renderers that write half floats make brighter things, such as the sun, infinite. */
const BRIGHTEST = 65504;

/** How many rows are compressed together, by the code of the compression. */
const ROWS_PER_BLOCK = [1, 1, 1, 16, 32, 16, 32, 32, 32, 256];
/** Large images are decoded in bands of whole blocks. */
const BAND_HEIGHT = 256;
/** Tiles, samples of several depths, and several images in one file. */
const OTHER_LAYOUTS = 2 | 8 | 16;

/** An image beyond the limit is reduced as it is decoded. */
export function decodeEXR(file: ArrayBuffer): DecodedEXR {
  const header = readHeader(file);
  const { width, height, rowsPerBlock } = header;
  const reduction = getReduction(width, height);
  const canDivide = rowsPerBlock !== undefined && reduction > 1;
  new FileBudget("The EXR image").check(
    "HDR pixels",
    width * (canDivide ? Math.min(height, BAND_HEIGHT * reduction) : height),
  );
  if (!canDivide) return decode(file);

  const bands = Array.from(divide(file, header, BAND_HEIGHT * reduction), (part) => {
    const band = decode(part);
    const rest = band.height % reduction; // at the bottom of the image, and left out
    const data = band.data.subarray(4 * width * rest);
    return downScaleImage({ data, width, height: band.height - rest }, 1 / reduction);
  }).reverse();
  const data = new Float32Array(bands.reduce((length, band) => length + band.data.length, 0));
  let end = 0;
  for (const band of bands) {
    data.set(band.data, end);
    end += band.data.length;
  }
  return { data, width: bands[0].width, height: bands.reduce((sum, band) => sum + band.height, 0) };
}

function decode(file: ArrayBuffer): DecodedEXR {
  const { data, width, height } = new EXRLoader().setDataType(FloatType).parse(file) as DecodedEXR;
  // One infinite pixel would turn the whole image black when colours are measured against the brightest.
  for (let i = 0; i < data.length; i++) {
    if (!Number.isFinite(data[i])) data[i] = data[i] > 0 ? BRIGHTEST : 0;
  }
  return { data, width, height };
}

interface Header {
  readonly width: number;
  readonly height: number;
  /** Where the header has the first and the last row. */
  readonly firstRowAt: number;
  readonly lastRowAt: number;
  /** Undefined where the rows aren't stored one after the other. */
  readonly rowsPerBlock: number | undefined;
  readonly end: number;
}

/** The decoder allocates as many pixels as the header declares before it reads any. */
function readHeader(file: ArrayBuffer): Header {
  const view = new DataView(file);
  const attributes = new Map<string, number>();
  let at = 8;
  const readName = () => {
    const start = at;
    while (view.getUint8(at++) !== 0);
    return new TextDecoder("latin1").decode(new Uint8Array(file, start, at - 1 - start));
  };
  for (let name = readName(); name !== ""; name = readName()) {
    readName(); // its type
    attributes.set(name, at + 4);
    at += 4 + view.getUint32(at, true);
  }
  const window = attributes.get("dataWindow");
  const compression = attributes.get("compression");
  if (window === undefined || compression === undefined) throw new Error("The EXR image is damaged");
  const [left, top, right, bottom] = [0, 4, 8, 12].map((offset) => view.getInt32(window + offset, true));
  return {
    width: right - left + 1,
    height: bottom - top + 1,
    firstRowAt: window + 4,
    lastRowAt: window + 12,
    rowsPerBlock: view.getUint8(5) & OTHER_LAYOUTS ? undefined : ROWS_PER_BLOCK[view.getUint8(compression)],
    end: at,
  };
}

/** Files of the image's parts, from the top. Their tables of blocks are empty, as the decoder doesn't use them. */
function* divide(file: ArrayBuffer, header: Header, bandHeight: number): Iterable<ArrayBuffer> {
  const { height, firstRowAt, lastRowAt, rowsPerBlock = 1, end } = header;
  const view = new DataView(file);
  const top = view.getInt32(firstRowAt, true);
  const blocks: Uint8Array[][] = Array.from({ length: Math.ceil(height / bandHeight) }, () => []);
  const blockCount = Math.ceil(height / rowsPerBlock);
  for (let i = 0, at = end + 8 * blockCount; i < blockCount; i++) {
    const size = 8 + view.getUint32(at + 4, true);
    blocks[Math.floor((view.getInt32(at, true) - top) / bandHeight)].push(new Uint8Array(file, at, size));
    at += size;
  }
  for (const [i, parts] of blocks.entries()) {
    const table = new Uint8Array(8 * parts.length);
    const band = concatUint8Arrays([new Uint8Array(file, 0, end), table, ...parts]).buffer;
    const bandHeader = new DataView(band);
    bandHeader.setInt32(firstRowAt, top + i * bandHeight, true);
    bandHeader.setInt32(lastRowAt, top + Math.min((i + 1) * bandHeight, height) - 1, true);
    yield band;
  }
}
