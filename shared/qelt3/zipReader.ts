import { inflateSync } from "fflate";

/** Random access to bytes, so that a large archive needn't be held in memory. */
export interface ByteSource {
  readonly size: number;
  read(start: number, end: number): Promise<Uint8Array>;
}

export interface ZipEntry {
  readonly name: string;
  readonly method: number;
  readonly checksum: number;
  readonly compressedSize: number;
  /** The declared size of the contents; readers refuse entries that differ from it. */
  readonly size: number;
  /** The offset of the entry's local header; its data follows it. */
  readonly offset: number;
}

/** The format's records: their signatures, and their sizes without names and comments. */
export const ENTRY = { signature: 0x04034b50, size: 30 };
export const LISTED_ENTRY = { signature: 0x02014b50, size: 46 };
export const END = { signature: 0x06054b50, size: 22 };
const MAX_COMMENT_SIZE = 0xffff;

export const STORED = 0;
const DEFLATED = 8;

/** Real archives expand a few times, and a single node may reach 100 MB; deflate can expand a thousand times. */
const EXPANSION = { allowance: 256 * 2 ** 20, maxRatio: 50 };
/** How much is inflated between checks of the output's size. */
const INFLATE_STEP = 64 * 1024;

export function sourceOf(archive: Uint8Array | ByteSource): ByteSource {
  if (!(archive instanceof Uint8Array)) return archive;
  return { size: archive.length, read: async (start, end) => archive.subarray(start, end) };
}

export const damaged = (): Error => new Error("The project archive is damaged");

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

/** Reads the central directory, which precedes the end record and a comment of any length. */
async function readList(source: ByteSource): Promise<Uint8Array> {
  const size = Math.min(source.size, END.size + MAX_COMMENT_SIZE);
  const tail = await readBytes(source, source.size - size, size);
  const signature = [0x50, 0x4b, 0x05, 0x06];
  let offset = size - END.size;
  while (offset > 0 && !signature.every((byte, i) => tail[offset + i] === byte)) offset--;
  const end = viewOf(tail, END, Math.max(offset, 0));
  return readBytes(source, end.getUint32(16, true), end.getUint32(12, true));
}

/** Refuses archives that would take far more time or memory to read than their size suggests. */
function checkSizes(entries: readonly ZipEntry[], archiveSize: number): void {
  let end = 0;
  let expandedSize = 0;
  for (const { offset, compressedSize, size } of entries.toSorted((a, b) => a.offset - b.offset)) {
    if (offset < end) throw new Error("The project archive is damaged: its entries overlap");
    end = offset + ENTRY.size + compressedSize;
    expandedSize += size;
  }
  if (end > archiveSize) throw damaged();
  if (expandedSize > EXPANSION.allowance + EXPANSION.maxRatio * archiveSize) {
    throw new Error("The project archive expands to an implausible size");
  }
}

const UTF8 = new TextDecoder("utf-8", { fatal: true });

/** The characters from 128 on in the format's first encoding, code page 437, which Windows still writes. */
const UPPER_CHARACTERS =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐" +
  "└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";

function decodeName(bytes: Uint8Array): string {
  try {
    return UTF8.decode(bytes);
  } catch {
    return Array.from(bytes, (byte) => UPPER_CHARACTERS[byte - 128] ?? String.fromCharCode(byte)).join("");
  }
}

/** The entries of an archive by name, in its order. */
export async function readZipEntries(archive: Uint8Array | ByteSource): Promise<Map<string, ZipEntry>> {
  const source = sourceOf(archive);
  const list = await readList(source);
  const entries: ZipEntry[] = [];
  let position = 0;
  while (position < list.length) {
    const view = viewOf(list, LISTED_ENTRY, position);
    const nameStart = position + LISTED_ENTRY.size;
    const nameEnd = nameStart + view.getUint16(28, true);
    entries.push({
      name: decodeName(list.subarray(nameStart, nameEnd)),
      method: view.getUint16(10, true),
      checksum: view.getUint32(16, true),
      compressedSize: view.getUint32(20, true),
      size: view.getUint32(24, true),
      offset: view.getUint32(42, true),
    });
    position = nameEnd + view.getUint16(30, true) + view.getUint16(32, true);
  }
  checkSizes(entries, source.size);
  return new Map(entries.map((entry) => [entry.name, entry]));
}

/** An entry's bytes as they are stored, in chunks of at most `chunkSize`. */
export async function* readRawChunks(
  source: ByteSource,
  entry: ZipEntry,
  chunkSize: number,
): AsyncGenerator<Uint8Array> {
  const { method, offset, compressedSize } = entry;
  if (method !== STORED && method !== DEFLATED) {
    throw new Error(`The project archive uses an unknown compression (${method})`);
  }
  const header = viewOf(await readBytes(source, offset, ENTRY.size), ENTRY);
  const start = offset + ENTRY.size + header.getUint16(26, true) + header.getUint16(28, true);
  for (let done = 0; done < compressedSize; done += chunkSize) {
    yield readBytes(source, start + done, Math.min(chunkSize, compressedSize - done));
  }
}

/** Most entries are small nodes, for which setting up a stream would cost more than inflating them. */
async function inflateSmall(source: ByteSource, entry: ZipEntry): Promise<Uint8Array> {
  const { value: stored = new Uint8Array() } = await readRawChunks(source, entry, INFLATE_STEP).next();
  const contents = inflateSync(stored, { out: new Uint8Array(entry.size + 1) }); // one more shows an excess
  if (stored.length === 0 ? entry.size > 0 : contents.length !== entry.size) throw damaged();
  return contents.slice(0, entry.size);
}

/** With the platform's own decoder, which is several times as fast as one in script. */
async function inflateChunks(
  chunks: AsyncIterable<Uint8Array>,
  onOutput: (chunk: Uint8Array) => void,
): Promise<void> {
  const { readable, writable } = new DecompressionStream("deflate-raw");
  const writer = writable.getWriter();
  const feed = async (): Promise<void> => {
    for await (const chunk of chunks) await writer.write(chunk as Uint8Array<ArrayBuffer>);
    await writer.close();
  };
  await Promise.all([readable.pipeTo(new WritableStream({ write: onOutput })), feed()]);
}

/** An entry's contents. Stops as soon as they exceed the declared size. */
export async function readZipEntry(archive: Uint8Array | ByteSource, entry: ZipEntry): Promise<Uint8Array> {
  if (entry.method === DEFLATED && entry.compressedSize <= INFLATE_STEP)
    return inflateSmall(sourceOf(archive), entry);
  const contents = new Uint8Array(entry.size);
  let length = 0;
  const append = (chunk: Uint8Array): void => {
    if (length + chunk.length > entry.size) throw damaged();
    contents.set(chunk, length);
    length += chunk.length;
  };
  const chunks = readRawChunks(sourceOf(archive), entry, INFLATE_STEP);
  if (entry.method === STORED) for await (const chunk of chunks) append(chunk);
  else await inflateChunks(chunks, append);
  if (length < entry.size) throw damaged();
  return contents;
}
