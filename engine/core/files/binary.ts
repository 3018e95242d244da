import { fromBase64 } from "../../../shared/base64";
import { FileBudget } from "../limits/fileBudget";
import { SerializationError } from "./serializationError";

export type BinaryData = Blob | ArrayBuffer | ArrayBufferView<ArrayBuffer>;

/** The bytes of a buffer or of a view, not copied. */
export function bytesOf(data: ArrayBuffer | ArrayBufferView<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  return ArrayBuffer.isView(data)
    ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    : new Uint8Array(data);
}

/** The bytes of stored data that should be binary; `label` names the data in the error when it is not. */
export async function toBinaryBytes(data: unknown, label: string): Promise<Uint8Array<ArrayBuffer>> {
  if (data === null || data === undefined) throw new SerializationError(`${label}: binary data is missing`);
  if (data instanceof Blob) return new Uint8Array(await data.arrayBuffer());
  if (data instanceof ArrayBuffer || ArrayBuffer.isView(data))
    return bytesOf(data as ArrayBuffer | ArrayBufferView<ArrayBuffer>);
  throw new SerializationError(`${label}: binary data is not a Blob or ArrayBuffer`);
}

export function concatUint8Arrays(arrays: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(arrays.reduce((length, array) => length + array.length, 0));
  let offset = 0;
  for (const array of arrays) {
    all.set(array, offset);
    offset += array.length;
  }
  return all;
}

/** Whether two blobs hold the same bytes; a missing one equals nothing. */
export async function blobsEqual(a: Blob | null | undefined, b: Blob | null | undefined): Promise<boolean> {
  if (!a || !b) return false;
  if (a === b) return true;
  if (a.size !== b.size) return false;
  const [first, second] = (await Promise.all([a.arrayBuffer(), b.arrayBuffer()])).map(bytesOf);
  return first.every((byte, i) => byte === second[i]);
}

const utf8 = new TextDecoder("utf-8", { fatal: true });
const windows1252 = new TextDecoder("windows-1252");

/** For formats that name no encoding, whose older files are in that of Western Windows. */
export function decodeText(bytes: ArrayBuffer | Uint8Array): string {
  try {
    return utf8.decode(bytes);
  } catch {
    return windows1252.decode(bytes);
  }
}

const VALUES_PER_LIST = 5;

/** Parses JSON. A few kilobytes of ZIP can hold enough empty lists to keep the parser busy for minutes. */
export function arrayBufferToObject(
  bytes: ArrayBuffer | ArrayBufferView<ArrayBuffer>,
  budget = new FileBudget("The file"),
): unknown {
  let values = 0;
  for (const byte of bytesOf(bytes)) {
    if (byte === 0x2c)
      values++; // a comma
    else if (byte === 0x5b || byte === 0x7b) values += VALUES_PER_LIST; // an opening bracket or brace
  }
  budget.spend("values", values);
  return JSON.parse(new TextDecoder().decode(bytes));
}

/** The bytes of a Base64 data URL. */
export function base64ToBinaryConvert(dataUrl: string): Uint8Array<ArrayBuffer> {
  return fromBase64(dataUrl.slice(dataUrl.indexOf(",") + 1));
}

/** A blob of a bare Base64 string. */
export function base64ToBlob(base64: string, type = ""): Blob {
  return new Blob([fromBase64(base64)], { type });
}

export function blobToDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}
