/** Concatenates chunks; with a known length, without holding them twice. */
export async function collectBytes(
  chunks: AsyncIterable<Uint8Array>,
  expectedLength = 0,
): Promise<Uint8Array<ArrayBuffer>> {
  let bytes = new Uint8Array(expectedLength);
  let length = 0;
  for await (const chunk of chunks) {
    if (length + chunk.length > bytes.length) {
      // Without an expected length, chunks of 3, 2 and 4 bytes make the capacity 3, 6 and then 12.
      const larger = new Uint8Array(Math.max(2 * bytes.length, length + chunk.length));
      larger.set(bytes);
      bytes = larger;
    }
    bytes.set(chunk, length);
    length += chunk.length;
  }
  // This is a view, so its `buffer` may be longer than the result.
  return bytes.subarray(0, length);
}
