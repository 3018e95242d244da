/*
 * Packs animation channels into bytes and reads them back. A block holds the keys of one channel,
 * and a container strings blocks together, each behind its length. Reading takes two steps:
 * `readContainer` cuts out the blocks, then a `ChannelBlock` checks one and decodes its keys on
 * demand. When a channel still has such a block as its unchanged source, `writeBlock` returns
 * those bytes instead of encoding the keys again.
 */
import { readUint32, writeFloat32, writeUint8, writeUint32 } from "../../core/files/byteBuffer";
import { Quaternion, Vector3 } from "../../core/math";
import { interpolationTypeFromNumber, interpolationTypeToNumber } from "../../core/math/interpolation";
import type { KeyframeValue, KeyframeValues } from "../../interactions/animation/keyframe";
import type { KeyframeChannel, PackedKeyframes } from "../../interactions/animation/keyframeChannel";

/*
 * The binary file of an animation. Numbers are little-endian, floats have 32 bits.
 *
 *   container  "AC", version, u32 block count, then per block: u32 length, block
 *   block      "AK", version, value type, tangent flag, u32 key count, keys
 *   key        time, interpolation code (1 byte), value, and with the flag: tangent in, tangent out
 *
 * A missing tangent is NaN in every component.
 */

export const KeyframeType = { Vector3: 1, Quaternion: 2, Number: 3 } as const;
export type KeyframeType = (typeof KeyframeType)[keyof typeof KeyframeType];

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Partial because the type is looked up by a byte from the file. An unknown one gives undefined,
 * which `ChannelBlock` rejects.
 */
const COMPONENTS: Partial<Record<number, number>> = {
  [KeyframeType.Vector3]: 3,
  [KeyframeType.Quaternion]: 4,
  [KeyframeType.Number]: 1,
};
/**
 * The sizes follow from the layout above: two magic bytes and the version put the count at 3, and
 * its four bytes end the header at 7. A block has two more bytes before its count, hence 5 and 9.
 */
const CONTAINER = { magic: [65, 67], countAt: 3, headerSize: 7 };
const BLOCK = { magic: [65, 75], typeAt: 3, flagAt: 4, countAt: 5, headerSize: 9 };
const KEY = { interpolationAt: 4, valueAt: 5 };
const VERSION = 0;
const CUT_SHORT = "The animation's binary data is incomplete";

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
/**
 * A `Vector3` key takes 5 + 3 * 4 = 17 bytes, or 5 + 3 * 12 = 41 with both tangents.
 */
const getKeySize = (components: number, hasTangents: boolean) =>
  KEY.valueAt + components * (hasTangents ? 12 : 4);
const startsWith = (bytes: Uint8Array, magic: readonly number[]) =>
  magic.every((byte, i) => bytes[i] === byte);

export function writeContainer(blocks: readonly Uint8Array[]): Bytes {
  // Blocks of 26 and 43 bytes need 7 + (4 + 26) + (4 + 43) = 84 bytes.
  const bytes = new Uint8Array(blocks.reduce((size, block) => size + 4 + block.length, CONTAINER.headerSize));
  const view = viewOf(bytes);
  bytes.set([...CONTAINER.magic, VERSION]);
  let offset = writeUint32(blocks.length, view, CONTAINER.countAt);
  for (const block of blocks) {
    offset = writeUint32(block.length, view, offset);
    bytes.set(block, offset);
    offset += block.length;
  }
  return bytes;
}

/** Returns a copy of each block. */
export function readContainer(bytes: Uint8Array): Bytes[] {
  if (!startsWith(bytes, CONTAINER.magic)) throw new Error("arraybuffer not from animation");
  const view = viewOf(bytes);
  const cursor = { offset: CONTAINER.countAt };
  const readNumber = () => {
    // `readUint32` moves the cursor past the number, so after a length it stands on the first byte
    // of the block.
    if (cursor.offset + 4 > bytes.length) throw new Error(CUT_SHORT);
    return readUint32(view, cursor);
  };
  const blocks: Bytes[] = [];
  // Nothing is allocated from the declared count. One that is too high ends with an error at the
  // first length that is missing.
  for (let count = readNumber(); count > 0; count--) {
    const length = readNumber();
    const end = cursor.offset + length;
    if (end > bytes.length) throw new Error(CUT_SHORT);
    // A mere `subarray` would share the buffer of the whole file and keep it in memory.
    blocks.push(new Uint8Array(bytes.subarray(cursor.offset, end)));
    cursor.offset = end;
  }
  return blocks;
}

/** The first key decides the value type. A channel that wasn't edited since it was read keeps its bytes. */
export function writeBlock(channel: KeyframeChannel): Uint8Array {
  const source = channel.getUnchangedSource();
  if (source instanceof ChannelBlock) return source.bytes;
  // Has to come before the type is taken from the first key.
  if (channel.isEmpty()) throw new Error("Animation channel without keyframes");

  const keys = channel.getKeyframes();
  const type = getKeyframeType(keys[0].value);
  const components = COMPONENTS[type] as number;
  // The flag holds for the whole block, so a single tangent makes room for two in every key. Keys
  // without any are filled with NaN.
  const hasTangents = keys.some(
    ({ tangentIn, tangentOut }) => tangentIn !== undefined || tangentOut !== undefined,
  );
  const bytes = new Uint8Array(BLOCK.headerSize + keys.length * getKeySize(components, hasTangents));
  const view = viewOf(bytes);
  bytes.set([...BLOCK.magic, VERSION, type, Number(hasTangents)]);

  let offset = writeUint32(keys.length, view, BLOCK.countAt);
  const writeValue = (value: KeyframeValue | undefined) => {
    // Writes the same number of floats whatever it is given, since keys are found by their fixed
    // size. A missing tangent becomes `[undefined]`, which gives NaN for each component.
    const numbers = typeof value === "object" ? value.toArray() : [value];
    for (let i = 0; i < components; i++) offset = writeFloat32(numbers[i] ?? Number.NaN, view, offset);
  };
  for (const key of keys) {
    offset = writeFloat32(key.time, view, offset);
    offset = writeUint8(interpolationTypeToNumber(key.interpolationType), view, offset);
    writeValue(key.value);
    if (!hasTangents) continue;
    // A slope of 0 is stored as missing, which plays the same.
    writeValue(key.tangentIn || undefined);
    writeValue(key.tangentOut || undefined);
  }
  return bytes;
}

function getKeyframeType(value: unknown): KeyframeType {
  if (value instanceof Vector3) return KeyframeType.Vector3;
  if (value instanceof Quaternion) return KeyframeType.Quaternion;
  if (typeof value === "number") return KeyframeType.Number;
  throw new Error(`This type of keyframe cannot be saved: ${value}`);
}

/** The keys of one block, checked up front and decoded one by one as they are played. */
export class ChannelBlock implements PackedKeyframes {
  readonly length: number;
  private readonly view: DataView;
  private readonly components: number;
  private readonly hasTangents: boolean;
  private readonly keySize: number;

  constructor(readonly bytes: Uint8Array) {
    if (!startsWith(bytes, BLOCK.magic)) throw new Error("binary is not animation");
    if (bytes.length < BLOCK.headerSize) throw new Error(CUT_SHORT);
    const components = COMPONENTS[bytes[BLOCK.typeAt]];
    if (components === undefined) throw new Error("Unable to read this keyframe type");
    this.view = viewOf(bytes);
    this.components = components;
    this.hasTangents = bytes[BLOCK.flagAt] !== 0;
    this.keySize = getKeySize(components, this.hasTangents);
    this.length = this.view.getUint32(BLOCK.countAt, true);
    // The offset behind the last key is the least size: two `Vector3` keys without tangents need 9
    // + 2 * 17 = 43 bytes. This needs `keySize`, so it has to be set before.
    if (this.offsetOf(this.length) > bytes.length) throw new Error(CUT_SHORT);
    // Converts each interpolation code once in advance, so one that is rejected fails here and not
    // during playback.
    for (let i = 0; i < this.length; i++)
      interpolationTypeFromNumber(bytes[this.offsetOf(i) + KEY.interpolationAt]);
  }

  /**
   * Reads a single float and builds no key, which keeps a search by time cheap. The index must be
   * below `length`, as it isn't checked.
   */
  timeAt(index: number): number {
    return this.floatAt(this.offsetOf(index));
  }

  /**
   * Each call creates new values, so changing them leaves the block's bytes as they are.
   */
  keyAt(index: number): KeyframeValues {
    const offset = this.offsetOf(index);
    const valueAt = offset + KEY.valueAt;
    return {
      time: this.floatAt(offset),
      value: this.valueAt(valueAt),
      interpolationType: interpolationTypeFromNumber(this.bytes[offset + KEY.interpolationAt]),
      tangentIn: this.tangentAt(valueAt + 4 * this.components),
      tangentOut: this.tangentAt(valueAt + 8 * this.components),
    };
  }

  private offsetOf(index: number): number {
    return BLOCK.headerSize + index * this.keySize;
  }

  private floatAt(offset: number): number {
    return this.view.getFloat32(offset, true);
  }

  private valueAt(offset: number): KeyframeValue {
    const x = this.floatAt(offset);
    if (this.components === 1) return x;
    const y = this.floatAt(offset + 4);
    const z = this.floatAt(offset + 8);
    // Only 1, 3 and 4 components get past the constructor, so what remains is a quaternion.
    return this.components === 3 ? new Vector3(x, y, z) : new Quaternion(x, y, z, this.floatAt(offset + 12));
  }

  private tangentAt(offset: number): KeyframeValue | undefined {
    // The flag is tested first: without tangents, the offset points into the next key or beyond
    // the last one. The first component then stands for all, as a missing tangent is NaN
    // throughout.
    return this.hasTangents && !Number.isNaN(this.floatAt(offset)) ? this.valueAt(offset) : undefined;
  }
}
