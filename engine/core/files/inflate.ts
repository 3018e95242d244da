import { Inflate, Z_SYNC_FLUSH } from "pako";
import { SerializationError } from "./serializationError";

/** How many compressed bytes are inflated at a time. */
const SLICE_LENGTH = 64 * 1024;

/** No raw stream begins like a zlib or gzip one. */
const FORMATS = new Map<number, CompressionFormat>([
  [0x78, "deflate"],
  [0x1f, "gzip"],
]);

/** Inflates a raw, zlib or gzip stream at once, as far as the caller reads it. `subject` begins the error message. */
export function* inflateChunks(compressed: Uint8Array, subject: string): Generator<Uint8Array, undefined> {
  const inflate = new Inflate({ raw: !FORMATS.has(compressed[0]) });
  const chunks: Uint8Array[] = [];
  inflate.onData = (chunk) => chunks.push(chunk);
  // The first slice is small and yields at once: a header may say that the rest isn't worth inflating.
  for (let from = 0, length = 1024; from < compressed.length && !inflate.ended; length = SLICE_LENGTH) {
    const isLast = from + length >= compressed.length;
    inflate.push(compressed.subarray(from, from + length), isLast || (from === 0 && Z_SYNC_FLUSH));
    from += length;
    if (inflate.err)
      throw new SerializationError(`${subject} can't be inflated: ${inflate.msg || "cut off"}.`);
    yield* chunks.splice(0);
  }
}

/** The same with the platform's decoder, which is several times as fast. Stops when `onOutput` returns false. */
export async function inflateNatively(
  compressed: Uint8Array<ArrayBuffer>,
  onOutput: (chunk: Uint8Array) => boolean,
): Promise<void> {
  let from = 0;
  const slices = new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull(controller) {
      controller.enqueue(compressed.subarray(from, from + SLICE_LENGTH));
      from += SLICE_LENGTH;
      if (from >= compressed.length) controller.close();
    },
  });
  const decoder = new DecompressionStream(FORMATS.get(compressed[0]) ?? "deflate-raw");
  const reader = slices.pipeThrough(decoder).getReader();
  for (;;) {
    const { value } = await reader.read();
    if (!value || !onOutput(value)) break;
  }
  await reader.cancel();
}
