/*
 * Writes a ZIP archive as a stream, without knowing an entry's size in advance: each entry goes
 * out as header, name, contents and then checksum and sizes. The index records are collected
 * meanwhile and follow at the end, so memory grows with the number of entries and not with their
 * contents.
 */
import { crc32 } from "node:zlib";
import { END, ENTRY, LISTED_ENTRY } from "../../shared/qelt3/zipReader";

export interface StoredZipEntry {
  /** Ends in a slash for a folder. */
  readonly name: string;
  readonly chunks: Iterable<Uint8Array> | AsyncIterable<Uint8Array>;
}

const VERSION = 20;
/** UTF-8 names, and sizes that follow the contents. */
const FLAGS = 0x0808;
const FOLDER_ATTRIBUTE = 0x10;
const SIZES_SIGNATURE = 0x08074b50;

/** ZIP keeps local time, in steps of two seconds. */
function zipTime(time: Date): number {
  // 5 March 2024 gives (44 << 9) | (3 << 5) | 5 = 22,629.
  const date = ((time.getFullYear() - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate();
  const clock = (time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1);
  // From 2044 on the year reaches bit 31 and the shifted value turns negative, which
  // `writeUInt32LE` would reject without `>>> 0`.
  return ((date << 16) | clock) >>> 0;
}

/** Streams an uncompressed ZIP archive. Throws beyond the format's limits of 4 GiB and 65,535 entries. */
export async function* storedZip(entries: AsyncIterable<StoredZipEntry>): AsyncGenerator<Uint8Array> {
  const time = zipTime(new Date());
  const list: Buffer[] = [];
  let count = 0;
  let offset = 0;
  for await (const { name, chunks } of entries) {
    const nameBytes = Buffer.from(name);
    const header = Buffer.alloc(ENTRY.size);
    header.writeUInt32LE(ENTRY.signature);
    header.writeUInt16LE(VERSION, 4);
    header.writeUInt16LE(FLAGS, 6);
    header.writeUInt32LE(time, 10);
    header.writeUInt16LE(nameBytes.length, 26);
    yield Buffer.concat([header, nameBytes]);

    let size = 0;
    let checksum = 0;
    for await (const chunk of chunks) {
      size += chunk.length;
      checksum = crc32(chunk, checksum);
      yield chunk;
    }
    const sizes = Buffer.alloc(16);
    sizes.writeUInt32LE(SIZES_SIGNATURE);
    sizes.writeUInt32LE(checksum, 4);
    // The range check of this write enforces the 4 GiB limit, after the contents have gone out.
    sizes.writeUInt32LE(size, 8);
    sizes.writeUInt32LE(size, 12);
    yield sizes;

    const listed = Buffer.alloc(LISTED_ENTRY.size);
    listed.writeUInt32LE(LISTED_ENTRY.signature);
    listed.writeUInt16LE(VERSION, 4);
    header.copy(listed, 6, 4); // both records have these fields in common
    // Must follow the copy of the header, which leaves zeros where the checksum and sizes belong.
    sizes.copy(listed, 16, 4);
    listed.writeUInt32LE(name.endsWith("/") ? FOLDER_ATTRIBUTE : 0, 38);
    listed.writeUInt32LE(offset, 42);
    list.push(listed, nameBytes);

    count++;
    // With ZIP's 30-byte header, a 5-byte name and 10 bytes of contents, the next entry starts 30
    // + 5 + 10 + 16 = 61 bytes later.
    offset += header.length + nameBytes.length + size + sizes.length;
  }
  const listBytes = Buffer.concat(list);
  const end = Buffer.alloc(END.size);
  end.writeUInt32LE(END.signature);
  end.writeUInt16LE(count, 8);
  end.writeUInt16LE(count, 10);
  end.writeUInt32LE(listBytes.length, 12);
  end.writeUInt32LE(offset, 16);
  yield listBytes;
  yield end;
}
