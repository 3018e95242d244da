import { open } from "node:fs/promises";
import type { ByteSource } from "../../shared/qelt3/zipReader";

const READ_AHEAD = 256 * 1024;

/** Opens a file for reading in parts. It reads ahead, since the small entries of an archive lie side by side. */
export async function withFileSource<T>(path: string, use: (source: ByteSource) => Promise<T>): Promise<T> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    let block = Buffer.alloc(0);
    let blockStart = 0;
    const read = async (start: number, end: number): Promise<Uint8Array> => {
      if (start < blockStart || end > blockStart + block.length) {
        const length = Math.min(Math.max(end - start, READ_AHEAD), size - start);
        const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(length), 0, length, start);
        block = buffer.subarray(0, bytesRead);
        blockStart = start;
      }
      return block.subarray(start - blockStart, end - blockStart);
    };
    return await use({ size, read });
  } finally {
    await file.close();
  }
}

/** Joins chunks as they arrive; when their length is known beforehand, without holding them twice. */
export async function collectBytes(
  chunks: AsyncIterable<Uint8Array>,
  expectedLength = 0,
): Promise<Uint8Array<ArrayBuffer>> {
  let bytes = new Uint8Array(expectedLength);
  let length = 0;
  for await (const chunk of chunks) {
    if (length + chunk.length > bytes.length) {
      const larger = new Uint8Array(Math.max(2 * bytes.length, length + chunk.length));
      larger.set(bytes);
      bytes = larger;
    }
    bytes.set(chunk, length);
    length += chunk.length;
  }
  return bytes.subarray(0, length);
}
