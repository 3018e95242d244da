import { deflateSync, Zip, ZipDeflate, ZipPassThrough } from "fflate";
import { Deflate } from "pako";
import { type ByteSource, readZipEntries, readZipEntry } from "../../../shared/qelt3/zipReader";
import { yieldToPage, yieldWhenBusy } from "../async/yieldToPage";
import { type BinaryData, bytesOf, concatUint8Arrays, toBinaryBytes } from "./binary";
import { type FileData, NamedArrayBuffer, NamedBlob } from "./files";
import { inflateChunks } from "./inflate";
import { SerializationError } from "./serializationError";

/** How many bytes are packed at a time; the job yields to the page in between. */
const SLICE_SIZE = 4 * 1024 * 1024;

/** One time for all entries: equal files give equal archives. ZIP stores local time, so it is local here too. */
const ENTRY_TIME = new Date(2024, 0, 1).getTime();

/** Milliseconds after which packing yields to the page. */
const TIME_SLICE_MS = 25;

type Bytes = Uint8Array<ArrayBuffer>;

/** An entry that is pushed whole. Setting up a stream costs more than packing the small JSON of a node. */
class WholeEntry extends ZipPassThrough {
  override compression = 8;

  protected override process(bytes: Bytes): void {
    this.ondata(null, deflateSync(bytes, { level: 6 }), true);
  }
}

/** Writes entries in the order they are added, which an object of names would not keep for names like "1". */
class ZipWriter {
  private readonly chunks: Bytes[] = [];
  private readonly zip = new Zip((error, chunk) => {
    if (error) throw error;
    this.chunks.push(chunk as Bytes);
  });

  addEntry(name: string, mtime?: number, isWhole = true): ZipDeflate | WholeEntry {
    const entry = isWhole ? new WholeEntry(name) : new ZipDeflate(name, { level: 6 });
    entry.mtime = mtime;
    this.zip.add(entry);
    return entry;
  }

  finish(type?: string): Blob {
    this.zip.end();
    return new Blob(this.chunks, { type });
  }
}

/** A ZIP archive of the files; of those with one name the last counts. */
export async function unifiedZipFilesPromise(
  files: readonly (NamedBlob | NamedArrayBuffer)[],
): Promise<Blob> {
  try {
    const writer = new ZipWriter();
    let turnStart = performance.now();
    for (const [name, file] of new Map(files.map((file) => [file.name, file]))) {
      const data = "blob" in file ? file.blob : new Uint8Array(file.arrayBuffer);
      const size = data instanceof Blob ? data.size : data.length;
      const entry = writer.addEntry(name, ENTRY_TIME, size <= SLICE_SIZE);
      let end = 0;
      do {
        const slice = data.slice(end, end + SLICE_SIZE);
        end += SLICE_SIZE;
        entry.push(slice instanceof Blob ? new Uint8Array(await slice.arrayBuffer()) : slice, end >= size);
        if (performance.now() - turnStart > TIME_SLICE_MS) {
          await yieldToPage();
          turnStart = performance.now();
        }
      } while (end < size);
    }
    return writer.finish();
  } catch (error) {
    console.error("ERROR WHILE ZIPPING:", error);
    throw error;
  }
}

export function zipNamedBuffersSync(buffers: readonly (readonly [bytes: Uint8Array, name: string])[]): Blob {
  const writer = new ZipWriter();
  for (const [bytes, name] of buffers) writer.addEntry(name).push(bytes, true);
  return writer.finish("application/zip");
}

/** The form in which environment images are stored: an archive of the one file. */
export function createHDRZip({ file, name, extension }: FileData): Promise<Blob> {
  return unifiedZipFilesPromise([new NamedBlob(file, `${name}.${extension}`)]);
}

/** macOS keeps what other disks and archives have no room for in files of its own, such as "._chair.obj" beside "chair.obj". */
export const isMadeByMacOS = (path: string): boolean => /^__MACOSX|(^|\/)\._[^/]*$/.test(path);

/**
 * Yields an archive's entries in order, folders included, without those that macOS adds for itself. Only one is unpacked
 * at a time, so callers that need one entry pay for that alone.
 */
export async function* unzipEntries(archive: BinaryData): AsyncGenerator<NamedArrayBuffer> {
  const bytes = await toBinaryBytes(archive, "unzipEntries");
  // Entries are read in small steps, so the page gets its turns inside a large one too.
  const source: ByteSource = {
    size: bytes.length,
    async read(start, end) {
      await yieldWhenBusy();
      return bytes.subarray(start, end);
    },
  };
  for (const [name, entry] of await readZipEntries(source)) {
    if (isMadeByMacOS(name)) continue;
    const contents = await readZipEntry(source, entry).catch((cause) => {
      throw new SerializationError(`The project archive is damaged: ${name} can't be unpacked`, { cause });
    });
    yield new NamedArrayBuffer(contents.buffer as ArrayBuffer, name);
  }
}

/** All entries at once. */
export async function unifiedUnzipFile(archive: BinaryData): Promise<NamedBlob[]> {
  const entries: NamedBlob[] = [];
  for await (const { name, arrayBuffer } of unzipEntries(archive))
    entries.push(new NamedBlob(new Blob([arrayBuffer]), name));
  return entries;
}

/** One raw DEFLATE stream of all buffers. Stored geometries are named by the hash of these bytes. */
export function unifiedZipFileBuffers(
  buffers: readonly (ArrayBuffer | ArrayBufferView<ArrayBuffer>)[],
  level: 4 | 6 = 6,
): Uint8Array<ArrayBuffer> {
  const deflate = new Deflate({ level, raw: true });
  for (const buffer of buffers) deflate.push(bytesOf(buffer), false);
  deflate.push(new Uint8Array(), true);
  return deflate.result as Bytes;
}

/** Inflates a raw, zlib or gzip stream. */
export function unifiedUnzipBuffer(compressed: ArrayBuffer | ArrayBufferView<ArrayBuffer>): ArrayBuffer {
  return concatUint8Arrays([...inflateChunks(bytesOf(compressed), "The data")]).buffer;
}
