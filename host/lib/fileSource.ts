/*
 * Lends out random access to a file for as long as a callback runs: ranges come from one cached
 * block, and the disk is read only when a range leaves it.
 */
import { open } from "node:fs/promises";
import type { ByteSource } from "../../shared/qelt3/zipReader";

const READ_AHEAD = 256 * 1024;

/** Opens a file for random access. It reads ahead, since the small entries of an archive are adjacent. */
export async function withFileSource<T>(path: string, use: (source: ByteSource) => Promise<T>): Promise<T> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    let block = Buffer.alloc(0);
    let blockStart = 0;
    const read = async (start: number, end: number): Promise<Uint8Array> => {
      if (start < blockStart || end > blockStart + block.length) {
        // In a file of 300,000 bytes, a request for 100 bytes at 200,000 would read 262,144; the
        // rest of the file caps that at 100,000.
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
