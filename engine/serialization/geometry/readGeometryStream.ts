import { concatUint8Arrays } from "../../core/files/binary";
import { inflateChunks } from "../../core/files/inflate";
import { SerializationError } from "../../core/files/serializationError";
import type { GeometryBudget } from "./geometryBudget";
import type { GeometryRecord } from "./geometryRecord";
import { type ByteRange, StreamContents } from "./streamContents";
import { type ArraySlot, getBufferOffsets, MAX_HEADERS_END, SLOTS, WriteBuffer } from "./writeBuffer";

/** The arrays that a stream stores, each in a buffer of its own. */
export type GeometryArrays = { [Name in ArraySlot]?: InstanceType<(typeof SLOTS)[Name]["Type"]> };

export interface GeometryStream {
  readonly version: number;
  readonly arrays: GeometryArrays;
}

/** What a stream says about itself before its arrays. */
export interface StreamLayout {
  readonly version: number;
  readonly places: readonly (ByteRange & { readonly slot: ArraySlot; readonly isOpenEnded: boolean })[];
  /** A shorter stream is damaged. */
  readonly requiredLength: number;
  /** What the arrays take of the budget. */
  readonly size: number;
}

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
): GeometryStream {
  const { layout, start, chunks } = openGeometryStream(record, stored, budget);
  const contents = new StreamContents(layout.places);
  for (let chunk: Uint8Array | undefined = start; chunk && contents.add(chunk); ) chunk = chunks.next().value;
  return toGeometryStream(layout, contents);
}

/** Inflates no more than the table, and takes from the budget what it declares. */
export function openGeometryStream(record: GeometryRecord, stored: Uint8Array, budget: GeometryBudget) {
  const chunks = record.version ? inflateChunks(stored, "Geometry stream") : [stored].values();
  const hasTable = (record.version ?? 0) >= 4;
  const start = takeBytes(chunks, MAX_HEADERS_END);
  const table = hasTable ? new WriteBuffer().setFromArrayBuffer(start) : getBufferOffsets(record);
  const places = [...table.entries].map(([slot, { offset, length }]) => ({
    slot,
    start: table.headLength + offset,
    length,
    isOpenEnded: slot === "triangulations" && !hasTable,
  }));
  const requiredLength = Math.max(
    0,
    ...places.filter(({ isOpenEnded }) => !isOpenEnded).map(({ start, length }) => start + length),
  );
  if (requiredLength > stored.length * (record.version ? MAX_DEFLATE_RATIO : 1))
    throw createCutError(requiredLength);
  // In a damaged table, arrays may overlap or lie far apart.
  const size = Math.max(
    requiredLength,
    places.reduce((sum, { length }) => sum + length, 0),
  );
  budget.take(size);
  const layout: StreamLayout = { version: table.version, places, requiredLength, size };
  return { layout, start, chunks };
}

export function toGeometryStream(
  { version, places, requiredLength }: StreamLayout,
  contents: Pick<StreamContents, "buffers" | "length">,
): GeometryStream {
  if (contents.length < requiredLength) throw createCutError(requiredLength);
  const arrays: Record<string, ArrayBufferView> = {};
  for (const [i, { slot, start, isOpenEnded }] of places.entries()) {
    const { Type } = SLOTS[slot];
    const { buffer } = contents.buffers[i];
    const length = Math.min(buffer.byteLength, contents.length - start) / Type.BYTES_PER_ELEMENT;
    if (!Number.isInteger(length) && !isOpenEnded) {
      throw new SerializationError(`Geometry stream has a broken "${slot}" array.`);
    }
    arrays[slot] = new Type(buffer, 0, Math.floor(length));
  }
  return { version, arrays };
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
