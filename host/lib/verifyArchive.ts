import { pipeline } from "node:stream/promises";
import { crc32, createInflateRaw, inflateRawSync } from "node:zlib";
import {
  type ByteSource,
  damaged,
  readRawChunks,
  readZipEntries,
  STORED,
  sourceOf,
  type ZipEntry,
} from "../../shared/qelt3/zipReader";

const CHUNK_SIZE = 256 * 1024;

/** Checks every entry's size and checksum, without holding an entry in memory or blocking the event loop. */
export async function verifyArchive(archive: Uint8Array | ByteSource): Promise<void> {
  const source = sourceOf(archive);
  for (const entry of (await readZipEntries(source)).values()) {
    await verifyEntry(source, entry).catch((error: NodeJS.ErrnoException) => {
      throw /^(?:Z_|ERR_BUFFER_TOO_LARGE)/.test(error.code ?? "") ? damaged() : error;
    });
  }
}

async function verifyEntry(source: ByteSource, entry: ZipEntry): Promise<void> {
  let size = 0;
  let checksum = 0;
  const consume = (chunk: Uint8Array): void => {
    size += chunk.length;
    if (size > entry.size) throw damaged();
    checksum = crc32(chunk, checksum);
  };
  const chunks = readRawChunks(source, entry, CHUNK_SIZE);
  if (entry.method === STORED) {
    for await (const chunk of chunks) consume(chunk);
  } else if (Math.max(entry.size, entry.compressedSize) <= CHUNK_SIZE) {
    // Archives hold thousands of small nodes, and a stream for each would cost more than inflating it.
    for await (const chunk of chunks) consume(inflateRawSync(chunk, { maxOutputLength: entry.size + 1 }));
  } else {
    const inflate = createInflateRaw({ chunkSize: CHUNK_SIZE });
    pipeline(chunks, inflate).catch(() => {}); // reading from `inflate` throws the same error
    for await (const chunk of inflate) consume(chunk);
  }
  if (size !== entry.size || checksum !== entry.checksum) throw damaged();
}
