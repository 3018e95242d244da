import { type BinaryData, bytesOf } from "../../core/files/binary";
import { getImageArraybufferMimeType } from "../../core/files/fileTypes";
import { SerializationError } from "../../core/files/serializationError";

/** Returns a blob as it is, and wraps raw bytes. Without a type, it is detected from their first four bytes. */
export function toBlob(data: BinaryData, type?: string): Blob {
  if (data instanceof Blob) return data;
  return new Blob([data], { type: type ?? getImageArraybufferMimeType(bytesOf(data).slice(0, 4).buffer) });
}

/** For assets that are read at once, which a blob can't be. */
export function toRawBytes(data: BinaryData): Uint8Array<ArrayBuffer> {
  if (data instanceof Blob) throw new SerializationError("Expected the bytes of a binary, not a Blob");
  return bytesOf(data);
}
