/** Where an array lies in an inflated stream, in bytes. */
export interface ByteRange {
  readonly start: number;
  readonly length: number;
}

/** Collects the arrays of a stream from its chunks, each in a buffer of its own. */
export class StreamContents {
  readonly buffers: readonly Uint8Array<ArrayBuffer>[];
  /** How much of the stream has been added. */
  length = 0;

  constructor(private readonly places: readonly ByteRange[]) {
    this.buffers = places.map(({ length }) => new Uint8Array(length));
  }

  /** Returns whether arrays lie behind the chunk. */
  add(chunk: Uint8Array): boolean {
    const chunkEnd = this.length + chunk.length;
    let isIncomplete = false;
    for (const [i, { start, length }] of this.places.entries()) {
      const from = Math.max(start, this.length);
      const to = Math.min(start + length, chunkEnd);
      if (from < to) this.buffers[i].set(chunk.subarray(from - this.length, to - this.length), from - start);
      isIncomplete ||= start + length > chunkEnd;
    }
    this.length = chunkEnd;
    return isIncomplete;
  }
}
