import { SerializationError } from "../../core/files/serializationError";
import type { GeometryRecord } from "./geometryRecord";

/*
 * A geometry stream, before compression:
 *
 *   head    "QELT" and two digits of the version, in UTF-16; from version 5
 *   table   per slot a 32-bit byte offset, counted from the start of the table, and a 32-bit byte length
 *   arrays  back to back, without alignment
 *
 * Everything is little-endian, as typed arrays are wherever the engine runs.
 */

/** The arrays of a stream in table order, and the version that introduced each. */
export const SLOTS = {
  /** Always empty. */
  name: { Type: Uint8Array, since: 4 },
  vertices: { Type: Float32Array, since: 4 },
  normals: { Type: Float32Array, since: 4 },
  uvs: { Type: Float32Array, since: 4 },
  vertexIndices: { Type: Uint32Array, since: 4 },
  uvIndices: { Type: Uint32Array, since: 4 },
  /** The number of triangles of each polygon. */
  triangleCounts: { Type: Uint32Array, since: 4 },
  /** The triangles of all polygons, one polygon after the other. */
  triangulations: { Type: Uint32Array, since: 4 },
  uvs2: { Type: Float32Array, since: 5 },
  uvIndices2: { Type: Uint32Array, since: 5 },
  joints: { Type: Uint16Array, since: 8 },
  weights: { Type: Float32Array, since: 8 },
  morphPositions: { Type: Float32Array, since: 9 },
  /** Only of the targets that have normals. */
  morphNormals: { Type: Float32Array, since: 9 },
  /** The index buffer of the oldest records, which no table has. */
  indices: { Type: Uint32Array, since: Number.POSITIVE_INFINITY },
} as const;
export type ArraySlot = keyof typeof SLOTS;

/** The place of an array, in bytes. */
export interface ArrayByteOffsetAndLength {
  readonly offset: number;
  readonly length: number;
}

const MAGIC = "QELT";
const HEAD_LENGTH = 12;
const ENTRY_LENGTH = 8;
/** The version of streams without a head. */
const FIRST_VERSION = 4;

/** Enough of a stream to parse any head and table. */
export const MAX_HEADERS_END = HEAD_LENGTH + ENTRY_LENGTH * Object.keys(SLOTS).length;

/** UTF-16 code units, low byte first. */
export function str2ab(text: string): ArrayBuffer {
  return Uint16Array.from({ length: text.length }, (_, i) => text.charCodeAt(i)).buffer;
}

export function ab2str(bytes: ArrayBuffer): string {
  return new TextDecoder("utf-16le", { ignoreBOM: true }).decode(bytes);
}

/** Returns the version in the head of an inflated stream. */
export function readVersion(stream: Uint8Array): number {
  const head = ab2str(new Uint8Array(stream.subarray(0, HEAD_LENGTH)).buffer);
  return (head.startsWith(MAGIC) && Number.parseInt(head.slice(MAGIC.length), 10)) || FIRST_VERSION;
}

/** The table of a stream: built while arrays are added, or parsed. */
export class WriteBuffer {
  /** The stored arrays. */
  readonly entries = new Map<ArraySlot, ArrayByteOffsetAndLength>();
  private readonly dataArrays: ArrayBufferView<ArrayBuffer>[] = [];
  private offsetInBytes: number;

  constructor(public version = FIRST_VERSION) {
    this.offsetInBytes = this.getHeadersLength();
  }

  /** Takes the version and the table from the start of an inflated stream. */
  setFromArrayBuffer(stream: Uint8Array): this {
    this.version = Math.max(readVersion(stream), FIRST_VERSION);
    if (stream.length < this.headLength + this.getHeadersLength()) {
      throw new SerializationError("Geometry stream is too short for its table.");
    }
    const view = new DataView(stream.buffer, stream.byteOffset + this.headLength);
    this.getPropertiesAsArray().forEach((slot, i) => {
      const offset = view.getUint32(i * ENTRY_LENGTH, true);
      const length = view.getUint32(i * ENTRY_LENGTH + 4, true);
      if (length > 0 && slot !== "name") this.entries.set(slot, { offset, length });
    });
    return this;
  }

  /** Where the table starts, and with it the offsets. */
  get headLength(): number {
    return this.version > FIRST_VERSION ? HEAD_LENGTH : 0;
  }

  getPropertiesAsArray(): ArraySlot[] {
    return (Object.keys(SLOTS) as ArraySlot[]).filter((slot) => SLOTS[slot].since <= this.version);
  }

  getHeadersLength(): number {
    return this.getPropertiesAsArray().length * ENTRY_LENGTH;
  }

  /** Stores arrays, back to back, as one slot. */
  add(slot: ArraySlot, ...arrays: readonly ArrayBufferView[]): void {
    const length = arrays.reduce((sum, { byteLength }) => sum + byteLength, 0);
    this.entries.set(slot, { offset: this.offsetInBytes, length });
    this.offsetInBytes += length;
    this.dataArrays.push(...(arrays as ArrayBufferView<ArrayBuffer>[]));
  }

  getHead(): ArrayBuffer {
    return str2ab(MAGIC + String(this.version).padStart(2, "0"));
  }

  /** The table. */
  getHeaders(): Uint32Array<ArrayBuffer> {
    const table = this.getPropertiesAsArray().flatMap((slot) => {
      const { offset = 0, length = 0 } = this.entries.get(slot) ?? {};
      return [offset, length];
    });
    return new Uint32Array(table);
  }

  getData(): readonly ArrayBufferView<ArrayBuffer>[] {
    return this.dataArrays;
  }

  /** The pieces of the stream, in order. */
  getAll(): (ArrayBuffer | ArrayBufferView<ArrayBuffer>)[] {
    return [this.getHead(), this.getHeaders(), ...this.getData()];
  }
}

/** The table of a stream below version 4, which its record describes. */
export function getBufferOffsets(record: GeometryRecord): WriteBuffer {
  const { offset = 0, numOfVertices = 0, numOfIndices = 0, numOfNgons = 0 } = record;
  if (![offset, numOfVertices, numOfIndices, numOfNgons].every((n) => Number.isInteger(n) && n >= 0)) {
    throw new SerializationError("Geometry record has invalid counts.");
  }
  const perVertex = (isStored: boolean | undefined, bytes: number) => (isStored ? numOfVertices * bytes : 0);
  const lengths: [slot: ArraySlot | null, length: number][] = [
    ["vertices", perVertex(true, 12)],
    ["normals", perVertex(record.hasNormals, 12)],
    ["uvs", perVertex(record.hasUVs, 8)],
    [null, perVertex(record.hasTangents, 16)],
    ["indices", numOfIndices * 4],
    ["vertexIndices", perVertex(record.hasVertexIndices, 4)],
    ["uvIndices", perVertex(record.hasUvIndices, 4)],
    ["triangleCounts", numOfNgons * 4],
    // Runs to the end of the stream, so this is an upper bound: there are fewer triangles than corners.
    ["triangulations", numOfNgons > 0 ? Math.max(numOfVertices, numOfIndices) * 4 : 0],
  ];
  const table = new WriteBuffer();
  let end = offset;
  for (const [slot, length] of lengths) {
    if (slot && length > 0) table.entries.set(slot, { offset: end, length });
    end += length;
  }
  return table;
}
