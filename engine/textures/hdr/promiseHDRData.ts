import { decode } from "fast-png";
import { strFromU8, Unzlib } from "fflate";
import { type BinaryData, concatUint8Arrays } from "../../core/files/binary";
import { getExtensionFromFileName } from "../../core/files/fileNames";
import { unzipEntries } from "../../core/files/zip";
import { FileBudget } from "../../core/limits/fileBudget";
import { HDRData } from "../../core/math/hdrData";
import { type EXRData, readEXR } from "./exr";
import { readHDR } from "./radiance";

/** Decodes the image that an archive begins with; nothing when it is of a kind without a high dynamic range. */
export async function promiseHDRData(archive: BinaryData): Promise<HDRData | EXRData | null> {
  for await (const { name, arrayBuffer } of unzipEntries(archive)) {
    const extension = getExtensionFromFileName(name);
    return extension === "exr" ? readEXR(arrayBuffer) : parseHDRData(new Uint8Array(arrayBuffer), extension);
  }
  throw new Error("The archive holds no HDR image");
}

async function parseHDRData(file: Uint8Array, extension: string): Promise<HDRData | null> {
  switch (extension) {
    case "hdr":
      return readHDR(file);
    case "png":
      return readRgbePng(file);
    default:
      return null;
  }
}

/** A PNG whose alpha is the exponent. A canvas would premultiply the colours by it. */
function readRgbePng(file: Uint8Array): HDRData {
  const { data, width, height, depth, channels } = decode(keepPixels(file));
  if (depth !== 8 || channels !== 4) throw new Error("The PNG image has no exponents");
  return new HDRData(new Uint8Array(data), width, height);
}

const PNG_SIGNATURE_SIZE = 8;
/** With the size of the image. */
const PNG_HEADER_SIZE = 24;
/** How much of a stream is inflated between checks of the output's size. */
const INFLATE_STEP = 64 * 1024;

/** The chunks that make the image, once they are known to hold no more than it: the decoder inflates whatever there is. */
function keepPixels(file: Uint8Array): Uint8Array {
  if (file.length < PNG_HEADER_SIZE) throw new Error("The HDR image is damaged");
  const view = new DataView(file.buffer, file.byteOffset, file.length);
  const [width, height] = [view.getUint32(16), view.getUint32(20)];
  new FileBudget("The HDR image").spend("HDR pixels", width * height);
  let left = 2 * height * (1 + 4 * width); // interlaced images take somewhat more than their pixels
  const inflater = new Unzlib((part) => {
    left -= part.length;
    if (left < 0) throw new Error("The HDR image is damaged");
  });
  const kept = [file.subarray(0, PNG_SIGNATURE_SIZE)];
  for (let start = PNG_SIGNATURE_SIZE; start + 12 <= file.length; ) {
    const chunk = file.subarray(start, start + 12 + view.getUint32(start));
    const type = strFromU8(chunk.subarray(4, 8), true);
    if (type === "IDAT") {
      for (let at = 8; at < chunk.length - 4; at += INFLATE_STEP)
        inflater.push(chunk.subarray(at, Math.min(at + INFLATE_STEP, chunk.length - 4)));
    }
    if (["IHDR", "IDAT", "IEND"].includes(type)) kept.push(chunk);
    start += chunk.length;
  }
  return concatUint8Arrays(kept);
}
