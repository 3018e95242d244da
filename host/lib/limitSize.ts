import { TOO_LARGE } from "../../shared/downloadErrors";

/** Passes chunks on, and throws once they exceed the limit. */
export async function* limitSize(
  chunks: AsyncIterable<Uint8Array>,
  maxBytes: number,
): AsyncGenerator<Uint8Array> {
  let size = 0;
  for await (const chunk of chunks) {
    size += chunk.length;
    if (size > maxBytes) throw new Error(`The project is ${TOO_LARGE}`);
    yield chunk;
  }
}
