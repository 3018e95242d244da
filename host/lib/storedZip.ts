import { crc32 } from "node:zlib";
import { END, ENTRY, LISTED_ENTRY } from "../../shared/qelt3/zipReader";

export interface StoredZipEntry {
  /** Ends in a slash for a folder. */
  readonly name: string;
  readonly chunks: readonly Uint8Array[];
}

const VERSION = 20;
const UTF8_NAMES = 0x0800;
const FOLDER_ATTRIBUTE = 0x10;

/** ZIP keeps local time, in steps of two seconds. */
function zipTime(time: Date): number {
  const date = ((time.getFullYear() - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate();
  const clock = (time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1);
  return ((date << 16) | clock) >>> 0;
}

/**
 * Streams an uncompressed ZIP archive, holding only the current entry. Throws beyond the format's limits of 4 GiB
 * and 65,535 entries.
 */
export async function* storedZip(entries: AsyncIterable<StoredZipEntry>): AsyncGenerator<Uint8Array> {
  const time = zipTime(new Date());
  const list: Buffer[] = [];
  let count = 0;
  let offset = 0;
  for await (const { name, chunks } of entries) {
    const nameBytes = Buffer.from(name);
    const size = chunks.reduce((sum, chunk) => sum + chunk.length, 0);

    // The local header and the central directory share these fields.
    const fields = Buffer.alloc(26);
    fields.writeUInt16LE(VERSION, 0);
    fields.writeUInt16LE(UTF8_NAMES, 2);
    fields.writeUInt32LE(time, 6);
    fields.writeUInt32LE(
      chunks.reduce((sum, chunk) => crc32(chunk, sum), 0),
      10,
    );
    fields.writeUInt32LE(size, 14);
    fields.writeUInt32LE(size, 18);
    fields.writeUInt16LE(nameBytes.length, 22);

    const header = Buffer.alloc(4);
    header.writeUInt32LE(ENTRY.signature);
    yield Buffer.concat([header, fields, nameBytes]);
    yield* chunks;

    const listed = Buffer.alloc(6);
    listed.writeUInt32LE(LISTED_ENTRY.signature);
    listed.writeUInt16LE(VERSION, 4);
    const place = Buffer.alloc(14);
    place.writeUInt32LE(name.endsWith("/") ? FOLDER_ATTRIBUTE : 0, 6);
    place.writeUInt32LE(offset, 10);
    list.push(listed, fields, place, nameBytes);

    count++;
    offset += header.length + fields.length + nameBytes.length + size;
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
