import { decode } from "fast-png";
import { getExtensionFromFileName } from "../../core/files/fileNames";
import { unzipEntries } from "../../core/files/zip";
import { HDRData } from "../../core/math/hdrData";
import { type EXRData, readEXR } from "./exr";
import { readHDR } from "./radiance";

/** Decodes the image that an archive begins with; nothing when it is of a kind without a high dynamic range. */
export async function promiseHDRData(archive: Blob): Promise<HDRData | EXRData | null> {
  for await (const { name, arrayBuffer } of unzipEntries(archive)) {
    const extension = getExtensionFromFileName(name);
    return extension === "exr" ? readEXR(arrayBuffer) : parseHDRData(new Uint8Array(arrayBuffer), extension);
  }
  throw new Error("The archive holds no HDR image");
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
