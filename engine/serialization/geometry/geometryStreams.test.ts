/*
 * Checks that a large stream inflated ahead of time gives the same arrays as its source, and that
 * damage surfaces only on reading. `inflateAhead` makes starting a worker fail, hands over the
 * buffers and waits for them; `streams.read` then gets a view of the same buffer, by which the
 * result is found.
 */
import { deflateRawSync, deflateSync } from "node:zlib";
import { afterEach, expect, it, vi } from "vitest";
import { GeometryStreams } from "./geometryStreams";

/**
 * Version 3 is compressed and placed by the record: 90,000 position values, then 60,000 UV values,
 * hence five per vertex below.
 */
const RECORD = { version: 3, offset: 0, numOfVertices: 30_000, hasUVs: true };
const values = Float32Array.from({ length: 5 * RECORD.numOfVertices }, (_, i) => Math.sin(i));
const raw = new Uint8Array(values.buffer);
/**
 * Copies, so that the buffer holds these bytes alone and no shared Buffer memory.
 */
const toBuffer = (bytes: Uint8Array) => new Uint8Array(bytes).buffer;

afterEach(() => {
  vi.unstubAllGlobals();
});

/** Pages of another origin may start no workers, and inflate ahead by themselves. */
async function inflateAhead(streams: GeometryStreams, ...stored: ArrayBuffer[]): Promise<void> {
  vi.stubGlobal(
    "Worker",
    class {
      constructor() {
        throw new Error("No workers here");
      }
    },
  );
  streams.inflateAhead(new Map(stored.map((buffer) => [buffer, RECORD])));
  for (const buffer of stored) await streams.whenInflated(buffer);
}

it.each([
  ["raw", deflateRawSync(raw)],
  ["zlib", deflateSync(raw)],
  ["with bytes behind it", Buffer.concat([deflateRawSync(raw), Buffer.alloc(99, 1)])],
])("inflates a large stream ahead: %s", async (_, bytes) => {
  const stored = toBuffer(bytes);
  const streams = new GeometryStreams(stored.byteLength);
  await inflateAhead(streams, stored);
  new Uint8Array(stored).fill(255); // it is needed no more
  const { arrays } = streams.read(RECORD, new Uint8Array(stored));
  expect(arrays.vertices).toEqual(values.subarray(0, 90_000));
  expect(arrays.uvs).toEqual(values.subarray(90_000));
});

it("lets a damaged stream fail when it is read", async () => {
  const bytes = deflateRawSync(raw);
  const [whole, cut] = [toBuffer(bytes), toBuffer(bytes.subarray(0, 200_000))];
  const streams = new GeometryStreams(whole.byteLength);
  await inflateAhead(streams, whole, cut);
  expect(() => streams.read(RECORD, new Uint8Array(cut))).toThrow("can't be inflated");
  expect(streams.read(RECORD, new Uint8Array(whole)).arrays.vertices).toHaveLength(90_000);
});
