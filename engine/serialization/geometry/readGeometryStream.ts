import { Inflate } from "pako";
import { concatUint8Arrays } from "../../core/files/binary";
import { SerializationError } from "../../core/files/serializationError";
import type { GeometryBudget } from "./geometryBudget";
import type { GeometryRecord } from "./geometryRecord";
import { getBufferOffsets, MAX_HEADERS_END, SLOTS, type Slot, WriteBuffer } from "./writeBuffer";

/** The arrays that a stream stores, each in a buffer of its own. */
export type GeometryArrays = { [Name in Slot]?: InstanceType<(typeof SLOTS)[Name]["Type"]> };

/** How many stored bytes are inflated at a time. */
const SLICE_LENGTH = 64 * 1024;
/** No DEFLATE stream grows by more than this. */
const MAX_DEFLATE_RATIO = 1032;

/**
 * Reads the arrays of a stream. The table is checked before anything is allocated, inflated bytes go straight to their
 * arrays, and nothing behind the last array is inflated.
 */
export function readGeometryStream(
  record: GeometryRecord,
  stored: Uint8Array,
  budget: GeometryBudget,
): { version: number; arrays: GeometryArrays } {
  const chunks = record.version ? inflateChunks(stored) : [stored].values();
  const hasTable = (record.version ?? 0) >= 4;
  const start = takeBytes(chunks, MAX_HEADERS_END);
  const table = hasTable ? new WriteBuffer().setFromArrayBuffer(start) : getBufferOffsets(record);
  const places = [...table.entries].map(([slot, { offset, length }]) => ({
    slot,
    start: table.headLength + offset,
    length,
    isOpenEnded: slot === "triangulations" && !hasTable,
  }));
  const endOf = (some: typeof places) => Math.max(0, ...some.map(({ start, length }) => start + length));
  const requiredLength = endOf(places.filter(({ isOpenEnded }) => !isOpenEnded));
  if (requiredLength > stored.length * (record.version ? MAX_DEFLATE_RATIO : 1))
    throw createCutError(requiredLength);
  // In a damaged table, arrays may overlap or lie far apart.
  budget.take(
    Math.max(
      requiredLength,
      places.reduce((sum, { length }) => sum + length, 0),
    ),
  );

  const targets = places.map((place) => ({ ...place, bytes: new Uint8Array(place.length) }));
  const wantedLength = endOf(places);
  let position = 0;
  for (let chunk: Uint8Array | undefined = start; chunk; ) {
    for (const { start, bytes } of targets) {
      const from = Math.max(start, position);
      const to = Math.min(start + bytes.length, position + chunk.length);
      if (from < to) bytes.set(chunk.subarray(from - position, to - position), from - start);
    }
    position += chunk.length;
    chunk = position < wantedLength ? chunks.next().value : undefined;
  }
  if (position < requiredLength) throw createCutError(requiredLength);

  const arrays: Record<string, ArrayBufferView> = {};
  for (const { slot, start, bytes, isOpenEnded } of targets) {
    const { Type } = SLOTS[slot];
    const length = Math.min(bytes.length, position - start) / Type.BYTES_PER_ELEMENT;
    if (!Number.isInteger(length) && !isOpenEnded) {
      throw new SerializationError(`Geometry stream has a broken "${slot}" array.`);
    }
    arrays[slot] = new Type(bytes.buffer, 0, Math.floor(length));
  }
  return { version: table.version, arrays };
}

function createCutError(length: number): Error {
  return new SerializationError(`Geometry stream is shorter than the ${length} bytes that it declares.`);
}

/** Joins chunks until there are that many bytes, or no more chunks. */
function takeBytes(chunks: Iterator<Uint8Array>, length: number): Uint8Array {
  let bytes: Uint8Array = new Uint8Array();
  while (bytes.length < length) {
    const { value, done } = chunks.next();
    if (done) break;
    bytes = bytes.length === 0 ? value : concatUint8Arrays([bytes, value]);
  }
  return bytes;
}

function* inflateChunks(stored: Uint8Array): Generator<Uint8Array, undefined> {
  // No raw stream begins like a zlib or gzip one.
  const inflate = new Inflate({ raw: stored[0] !== 0x78 && stored[0] !== 0x1f });
  const chunks: Uint8Array[] = [];
  inflate.onData = (chunk) => chunks.push(chunk);
  // The first slices are small: the table may say that the rest isn't worth inflating.
  for (let from = 0, length = 1024; from < stored.length && !inflate.ended; length = SLICE_LENGTH) {
    inflate.push(stored.subarray(from, from + length), from + length >= stored.length);
    from += length;
    if (inflate.err)
      throw new SerializationError(`Geometry stream can't be inflated: ${inflate.msg || "cut off"}.`);
    yield* chunks.splice(0);
  }
}
