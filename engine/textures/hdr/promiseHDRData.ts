import { decode } from "fast-png";
import { getExtensionFromFileName } from "../../core/files/fileNames";
import { readArrayBuffer } from "../../core/files/files";
import { unifiedUnzipFile } from "../../core/files/zip";
import { HDRData } from "../../core/math/hdrData";
import { type EXRData, readEXR } from "./exr";
import { readHDR } from "./radiance";

/** Decodes the image that an archive begins with; nothing when it is of a kind without a high dynamic range. */
export async function promiseHDRData(archive: Blob): Promise<HDRData | EXRData | null> {
  const [entry] = await unifiedUnzipFile(archive);
  if (entry === undefined) throw new Error("The archive holds no HDR image");
  const file = await readArrayBuffer(entry.blob);
  const extension = getExtensionFromFileName(entry.name);
  return extension === "exr" ? readEXR(file) : parseHDRData(new Uint8Array(file), extension);
}

function parseHDRData(file: Uint8Array, extension: string): HDRData | null {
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
  const { data, width, height, depth, channels } = decode(file);
  if (depth !== 8 || channels !== 4) throw new Error("The PNG image has no exponents");
  return new HDRData(new Uint8Array(data), width, height);
}
