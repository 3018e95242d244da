/*
 * Inflates a batch of stored streams one after the other and sorts their bytes into the arrays
 * that the places describe. Results keep the order of the input, so callers can match the two by
 * index.
 */
import { inflateNatively } from "../../core/files/inflate";
import { type ByteRange, StreamContents } from "./streamContents";

export interface StoredStream {
  readonly stored: ArrayBuffer;
  readonly places: readonly ByteRange[];
}

export type InflatedStream = Pick<StreamContents, "buffers" | "length">;

/** Collects the arrays of compressed streams. One that can't be inflated gives null. */
export async function inflateStreams(streams: readonly StoredStream[]): Promise<(InflatedStream | null)[]> {
  const inflated: (InflatedStream | null)[] = [];
  for (const { stored, places } of streams) {
    const contents = new StreamContents(places);
    // The rejection becomes a flag, so a damaged stream costs only its own entry and the loop goes
    // on.
    const isRead = await inflateNatively(new Uint8Array(stored), (chunk) => contents.add(chunk)).then(
      () => true,
      () => false,
    );
    inflated.push(isRead ? { buffers: contents.buffers, length: contents.length } : null);
  }
  return inflated;
}
