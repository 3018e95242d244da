import { deflateSync, inflateSync } from "fflate";
import { concatUint8Arrays } from "../../../core/files/binary";
import type { CadFormat } from "../occtModule";

/*
 * Shape data is "ZCAD", the three letters of the format, a zero, and the deflated file. The kernel can't write single
 * shapes, so all shapes of a file have the same data, which a project stores once, and differ in their index.
 */

const FORMATS: readonly CadFormat[] = ["stp", "igs"];
const HEADER_SIZE = 8;
const getHeader = (format: CadFormat) => new TextEncoder().encode(`ZCAD${format}\0`);

export function encodeShapes(format: CadFormat, file: Uint8Array): Uint8Array<ArrayBuffer> {
  return concatUint8Arrays([getHeader(format), deflateSync(file)]);
}

/** Throws for the data of another kernel. */
export function getShapeFormat(data: Uint8Array): CadFormat {
  const format = FORMATS.find((candidate) => getHeader(candidate).every((byte, i) => byte === data[i]));
  if (!format)
    throw new Error("The shape was imported by another CAD kernel. Import its file again to mesh it anew.");
  return format;
}

export function decodeShapes(data: Uint8Array, uncompressedSize: number): Uint8Array {
  return inflateSync(data.subarray(HEADER_SIZE), { out: new Uint8Array(uncompressedSize) });
}
