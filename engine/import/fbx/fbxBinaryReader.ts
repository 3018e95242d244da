/*
 * Decodes a binary FBX file into a tree of records with their values. A single position moves
 * through the bytes, and every read goes through advance, which refuses to pass the end of the
 * file. The constructor reads the version first, since it decides how wide the record offsets are;
 * read then starts behind the header and descends recursively. Arrays are charged to an allowance
 * before memory is reserved for them.
 */
import { Unzlib } from "fflate";
import { decodeText } from "../../core/files/binary";
import {
  FBX_ARRAY_TYPES,
  FBX_BINARY_MAGIC,
  FBX_HEADER_SIZE,
  FBX_VERSION_OFFSET,
  FBX_WIDE_RECORDS_VERSION,
} from "../../formats/fbx/constants";
import type { FbxArray, FbxRecord, FbxValue } from "../../formats/fbx/fbxRecord";
import { Allowance } from "../model/allowance";
import { createCorruptedError, MAX_RECORD_DEPTH, narrowInteger } from "./recordReading";

/** Real files expand a few times; deflate can expand a thousand times. */
const ALLOWED_BYTES = 256 * 2 ** 20;
const ALLOWED_RATIO = 50;
/** How much is inflated between checks of the output's size. */
const INFLATE_STEP = 64 * 1024;

export function isBinaryFbx(bytes: Uint8Array): boolean {
  return decodeText(bytes.subarray(0, FBX_BINARY_MAGIC.length)) === FBX_BINARY_MAGIC;
}

/** Reads the records of a binary FBX file. No count is believed before the bytes for it were seen. */
export class FbxBinaryReader {
  private readonly view: DataView;
  private position = FBX_VERSION_OFFSET;
  private readonly allowance: Allowance;
  readonly version: number;

  constructor(private readonly bytes: Uint8Array<ArrayBuffer>) {
    // The view must start at the offset of the bytes within their buffer, so that one position
    // serves both.
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    this.allowance = new Allowance(ALLOWED_BYTES + ALLOWED_RATIO * bytes.length);
    this.version = this.readUint32();
  }

  read(): FbxRecord[] {
    this.position = FBX_HEADER_SIZE;
    return this.readList(this.bytes.length, 0);
  }

  /** A list ends with a record of zeros or, below the top level, with its parent. */
  private readList(listEnd: number, depth: number): FbxRecord[] {
    if (depth > MAX_RECORD_DEPTH) throw createCorruptedError("its records are nested too deeply");
    const records: FbxRecord[] = [];
    while (depth === 0 || this.position < listEnd) {
      const end = this.readOffset();
      const valueCount = this.readOffset();
      this.readOffset(); // the size of the values
      // The name is read even for the closing record of zeros, which moves the position past that
      // record before the loop ends.
      const name = decodeText(this.readBytes(this.bytes[this.advance(1)]));
      if (end === 0) break;
      if (end > this.bytes.length) throw createCorruptedError("it ends too early");
      const values: FbxValue[] = [];
      // Each value takes at least its type byte, so a count that is too high runs into the end of
      // the file and throws.
      for (let i = 0; i < valueCount; i++) values.push(this.readValue());
      records.push({ name, values, children: this.readList(end, depth + 1) });
      // The values and children must end by this record's end, and that within the parent's. As
      // the position can't be past the end, the jump below never goes backwards and the loop can't
      // repeat a record.
      if (this.position > end || end > listEnd) throw createCorruptedError("its records overlap");
      this.position = end;
    }
    return records;
  }

  private readValue(): FbxValue {
    const { view } = this;
    const type = String.fromCharCode(this.bytes[this.advance(1)]);
    switch (type) {
      case "B":
      case "C":
        return view.getUint8(this.advance(1));
      case "Y":
        return view.getInt16(this.advance(2), true);
      case "I":
        return view.getInt32(this.advance(4), true);
      case "L":
        return narrowInteger(view.getBigInt64(this.advance(8), true));
      case "F":
        return view.getFloat32(this.advance(4), true);
      case "D":
        return view.getFloat64(this.advance(8), true);
      case "S":
        return decodeText(this.readBytes(this.readUint32()));
      case "R":
        return this.readBytes(this.readUint32());
    }
    if (!(type in FBX_ARRAY_TYPES)) throw createCorruptedError("it has a value of an unknown type");
    return this.readArray(FBX_ARRAY_TYPES[type as keyof typeof FBX_ARRAY_TYPES]);
  }

  private readArray(Values: (typeof FBX_ARRAY_TYPES)[keyof typeof FBX_ARRAY_TYPES]): FbxArray {
    // Both factors are ordinary numbers, so the product of a 32-bit count and the element size
    // doesn't wrap around.
    const size = this.readUint32() * Values.BYTES_PER_ELEMENT;
    const isDeflated = this.readUint32() === 1;
    const stored = this.readBytes(this.readUint32());
    this.allowance.spend(size);
    // Raw bytes are copied because the typed array below spans a whole buffer from offset 0; a
    // mere view would bring in the whole file's buffer.
    const data = isDeflated ? inflate(stored, size) : stored.slice();
    if (data?.length !== size) throw createCorruptedError("an array differs from its declared length");
    const values = new Values(data.buffer);
    // Callers get plain numbers instead of bigints, at the price of exactness beyond 2 ** 53.
    return values instanceof BigInt64Array ? Float64Array.from(values, Number) : values;
  }

  private readOffset(): number {
    if (this.version < FBX_WIDE_RECORDS_VERSION) return this.readUint32();
    // The low half comes first. It is multiplied, not shifted, because shifts work on 32 bits: a
    // low half of 5 and a high half of 1 give 4294967301.
    return this.readUint32() + 2 ** 32 * this.readUint32();
  }

  private readUint32(): number {
    return this.view.getUint32(this.advance(4), true);
  }

  private readBytes(count: number): Uint8Array<ArrayBuffer> {
    // The order of the arguments matters: advance returns the start and moves the position, which
    // is then read as the end. The result shares memory with the file.
    return this.bytes.subarray(this.advance(count), this.position);
  }

  /** Returns where the skipped bytes begin. */
  private advance(count: number): number {
    const start = this.position;
    this.position += count;
    if (this.position > this.bytes.length) throw createCorruptedError("it ends too early");
    return start;
  }
}

/** Null unless the stream holds exactly `size` bytes. */
function inflate(stored: Uint8Array, size: number): Uint8Array<ArrayBuffer> | null {
  const data = new Uint8Array(size);
  let length = 0;
  const stream = new Unzlib((chunk) => {
    data.set(chunk, length); // throws on an excess
    length += chunk.length;
  });
  try {
    // Small steps let an excess stop the work early, as the callback throws during the push that
    // overruns. 150,000 bytes go in as three pushes, from 0, 65,536 and 131,072, and the last is
    // marked final.
    for (let start = 0; start < stored.length; start += INFLATE_STEP)
      stream.push(stored.subarray(start, start + INFLATE_STEP), start + INFLATE_STEP >= stored.length);
  } catch {
    return null;
  }
  // A stream that ends short would leave zeros at the end of the array, so it counts as a failure
  // too.
  return length === size ? data : null;
}
