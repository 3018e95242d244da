import { readZipEntries, readZipEntry } from "../../../shared/qelt3/zipReader";
import { type BinaryData, toBinaryBytes } from "../../core/files/binary";
import { NamedArrayBuffer } from "../../core/files/files";
import { SerializationError } from "../../core/files/serializationError";
import { yieldToPage } from "../../core/page/yieldToPage";

/** Milliseconds after which the page gets a turn. */
const TIME_SLICE_MS = 25;

/**
 * Yields an archive's entries in order, without those that macOS adds for itself. Only one is unpacked at a time, so
 * the JSON of all nodes is never in memory at once.
 */
export async function* unzipProject(archive: BinaryData): AsyncGenerator<NamedArrayBuffer> {
  const bytes = await toBinaryBytes(archive, "unzipProject");
  let turnStart = performance.now();
  for (const [name, entry] of await readZipEntries(bytes)) {
    if (name.startsWith("__MACOSX")) continue;
    const contents = await readZipEntry(bytes, entry).catch((cause) => {
      throw new SerializationError(`The project archive is damaged: ${name} can't be unpacked`, { cause });
    });
    yield new NamedArrayBuffer(contents.buffer as ArrayBuffer, name);
    if (performance.now() - turnStart > TIME_SLICE_MS) {
      await yieldToPage();
      turnStart = performance.now();
    }
  }
}
