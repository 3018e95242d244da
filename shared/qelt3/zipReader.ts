import { inflateSync } from "fflate";

/** Bytes that can be read in parts, so that nobody has to hold a large archive whole. */
export interface ByteSource {
  readonly size: number;
  read(start: number, end: number): Promise<Uint8Array>;
}

export interface ZipEntry {
  readonly name: string;
  readonly method: number;
  readonly compressedSize: number;
  /** Where the entry's header stands; its bytes follow it. */
  readonly offset: number;
}

/** The records of the format, by their first bytes and their sizes without names and comments. */
export const ENTRY = { signature: 0x04034b50, size: 30 };
export const LISTED_ENTRY = { signature: 0x02014b50, size: 46 };
export const END = { signature: 0x06054b50, size: 22 };
const MAX_COMMENT_SIZE = 0xffff;

const STORED = 0;
const DEFLATED = 8;

function sourceOf(archive: Uint8Array | ByteSource): ByteSource {
  if (!(archive instanceof Uint8Array)) return archive;
  return { size: archive.length, read: async (start, end) => archive.subarray(start, end) };
}

const damaged = (): Error => new Error("The project archive is damaged");

async function readBytes(source: ByteSource, start: number, size: number): Promise<Uint8Array> {
  if (start < 0 || start + size > source.size) throw damaged();
  return source.read(start, start + size);
}

function viewOf(bytes: Uint8Array, record: { signature: number; size: number }, offset = 0): DataView {
  if (offset + record.size > bytes.length) throw damaged();
  const view = new DataView(bytes.buffer, bytes.byteOffset + offset, record.size);
  if (view.getUint32(0, true) !== record.signature) throw damaged();
  return view;
}

/** The list of entries stands at the archive's end, before a closing record and a comment of any length. */
async function readList(source: ByteSource): Promise<Uint8Array> {
  const size = Math.min(source.size, END.size + MAX_COMMENT_SIZE);
  const tail = await readBytes(source, source.size - size, size);
  const signature = [0x50, 0x4b, 0x05, 0x06];
  let offset = size - END.size;
  while (offset > 0 && !signature.every((byte, i) => tail[offset + i] === byte)) offset--;
  const end = viewOf(tail, END, Math.max(offset, 0));
  return readBytes(source, end.getUint32(16, true), end.getUint32(12, true));
}

/** The entries of an archive by name, in its order. */
export async function readZipEntries(archive: Uint8Array | ByteSource): Promise<Map<string, ZipEntry>> {
  const list = await readList(sourceOf(archive));
  const entries = new Map<string, ZipEntry>();
  const decoder = new TextDecoder();
  let position = 0;
  while (position < list.length) {
    const view = viewOf(list, LISTED_ENTRY, position);
    const nameStart = position + LISTED_ENTRY.size;
    const nameEnd = nameStart + view.getUint16(28, true);
    const name = decoder.decode(list.subarray(nameStart, nameEnd));
    entries.set(name, {
      name,
      method: view.getUint16(10, true),
      compressedSize: view.getUint32(20, true),
      offset: view.getUint32(42, true),
    });
    position = nameEnd + view.getUint16(30, true) + view.getUint16(32, true);
  }
  return entries;
}

export async function readZipEntry(archive: Uint8Array | ByteSource, entry: ZipEntry): Promise<Uint8Array> {
  const source = sourceOf(archive);
  const header = viewOf(await readBytes(source, entry.offset, ENTRY.size), ENTRY);
  const start = entry.offset + ENTRY.size + header.getUint16(26, true) + header.getUint16(28, true);
  const bytes = await readBytes(source, start, entry.compressedSize);
  if (entry.method === STORED) return bytes;
  if (entry.method === DEFLATED) return inflateSync(bytes);
  throw new Error(`The project archive uses an unknown compression (${entry.method})`);
}
