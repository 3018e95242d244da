import { type ByteSource, readZipEntries, readZipEntry } from "../../../shared/qelt3/zipReader";
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { type BinaryData, toBinaryBytes } from "../../core/files/binary";
import { NamedArrayBuffer } from "../../core/files/files";
import { SerializationError } from "../../core/files/serializationError";

/**
 * Yields an archive's entries in order, without those that macOS adds for itself. Only one is unpacked at a time, so
 * the JSON of all nodes is never in memory at once.
 */
export async function* unzipProject(archive: BinaryData): AsyncGenerator<NamedArrayBuffer> {
  const bytes = await toBinaryBytes(archive, "unzipProject");
  // Entries are read in small steps, so the page gets its turns inside a large one too.
  const source: ByteSource = {
    size: bytes.length,
    async read(start, end) {
      await yieldWhenBusy();
      return bytes.subarray(start, end);
    },
  };
  for (const [name, entry] of await readZipEntries(source)) {
    if (name.startsWith("__MACOSX")) continue;
    const contents = await readZipEntry(source, entry).catch((cause) => {
      throw new SerializationError(`The project archive is damaged: ${name} can't be unpacked`, { cause });
    });
    yield new NamedArrayBuffer(contents.buffer as ArrayBuffer, name);
  }
}
