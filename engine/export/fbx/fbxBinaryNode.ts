/*
 * Encodes values, records and finally a whole binary FBX file. Nodes are built from the leaves up,
 * and each knows its full size in bytes from the start. That lets `createFbxFile` write in a
 * single pass, although every record opens with the absolute offset of its own end.
 */
import { type FBX_ARRAY_TYPES, FBX_BINARY_MAGIC } from "../../formats/fbx/constants";
import type { FbxFields } from "./fbxScene";

// The bytes of a binary FBX file. Typed arrays are little-endian wherever the engine runs, as the format is.

type Piece = ArrayBufferView<ArrayBuffer>;
/** An encoded value: its type code and its bytes. */
export type FbxProperty = readonly Piece[];

export interface FbxBinaryNode {
  /** From the number of properties to the last property. */
  readonly body: readonly Piece[];
  readonly children: readonly FbxBinaryNode[];
  /** Of the whole record in the file. */
  readonly size: number;
}

export const FBX_VERSION = 7400;
/**
 * With two 32-bit counts and one byte for the length of the name, this makes the 13 bytes of an
 * empty record, the size of NULL_RECORD.
 */
const END_OFFSET_SIZE = 4;
/** Closes a list of records. */
const NULL_RECORD = new Uint8Array(13);
const FOOTER_ID = fromHex("FA BC AB 09 D0 C8 D4 66 B1 76 FB 83 1C F7 26 7E");
const FOOTER_END = fromHex("F8 5A 8C 6A DE F5 D9 7E EC E9 0C E3 75 8F 29 0B");

export function fromHex(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(text.split(" "), (byte) => Number.parseInt(byte, 16));
}

const encoder = new TextEncoder();
const encode = (text: string) => encoder.encode(text);
/**
 * Counts bytes, not elements, so it holds for typed arrays of any width.
 */
const getSize = (pieces: readonly Piece[]) => pieces.reduce((sum, piece) => sum + piece.byteLength, 0);
/**
 * The length is that of the encoded bytes, which for text outside ASCII is more than the number of
 * characters.
 */
const withLength = (code: string, bytes: Piece) => [encode(code), Uint32Array.of(bytes.byteLength), bytes];

/** Arrays are never compressed. */
function encodeArray(code: keyof typeof FBX_ARRAY_TYPES, array: Piece & ArrayLike<unknown>): FbxProperty {
  // Three numbers precede the data: element count, encoding and byte length. Three doubles give 3,
  // 0, 24.
  return [encode(code), Uint32Array.of(array.length, 0, array.byteLength), array];
}

/** Encodes a value, by the type code of the format. */
export const FbxPropertyEncoder = {
  C: (value: boolean): FbxProperty => [encode("C"), Uint8Array.of(Number(value))],
  Y: (value: number): FbxProperty => [encode("Y"), Int16Array.of(value)],
  I: (value: number): FbxProperty => [encode("I"), Int32Array.of(value)],
  F: (value: number): FbxProperty => [encode("F"), Float32Array.of(value)],
  D: (value: number): FbxProperty => [encode("D"), Float64Array.of(value)],
  // `BigInt` throws a RangeError for a number with a fraction, so only integers may come here.
  L: (value: number): FbxProperty => [encode("L"), BigInt64Array.of(BigInt(value))],
  S: (text: string): FbxProperty => withLength("S", encode(text)),
  R: (bytes: Piece): FbxProperty => withLength("R", bytes),
  d: (values: ArrayLike<number>) => encodeArray("d", new Float64Array(values)),
  f: (values: ArrayLike<number>) => encodeArray("f", new Float32Array(values)),
  i: (values: ArrayLike<number>) => encodeArray("i", new Int32Array(values)),
  l: (values: ArrayLike<number>) => encodeArray("l", BigInt64Array.from(values, BigInt)),
  c: (values: ArrayLike<boolean>) => encodeArray("c", Uint8Array.from(values, Number)),
} as const;

const { I, F, D, L, S } = FbxPropertyEncoder;

/**
 * Leaves the end offset out of the body, since it depends on where the record lands, but counts it
 * in the size. A `Version` record with one 32-bit integer takes 4 + 8 + 1 + 7 + 5 = 25 bytes.
 */
export function createNode(
  name: string,
  properties: readonly FbxProperty[],
  children: readonly FbxBinaryNode[] = [],
): FbxBinaryNode {
  const [nameBytes, values] = [encode(name), properties.flat()];
  const body = [
    Uint32Array.of(properties.length, getSize(values)),
    Uint8Array.of(nameBytes.length),
    nameBytes,
    ...values,
  ];
  // The closing null record counts only when there are children. `emitNode` uses the same
  // condition; if the two differed, the end offsets would be wrong.
  const nested = children.reduce((sum, { size }) => sum + size, children.length > 0 ? NULL_RECORD.length : 0);
  return { body, children, size: END_OFFSET_SIZE + getSize(body) + nested };
}

export function createPropertyNode(name: string, property: FbxProperty): FbxBinaryNode {
  return createNode(name, [property]);
}

/**
 * Numbers are written as 32-bit integers, so a fraction would be cut off. Nested objects become
 * records without properties.
 */
export function createFieldNodes(fields: FbxFields): FbxBinaryNode[] {
  return Object.entries(fields).map(([name, value]) => {
    if (typeof value === "object") return createNode(name, [], createFieldNodes(value));
    return createPropertyNode(name, typeof value === "string" ? S(value) : I(value));
  });
}

/**
 * Makes a function that writes four strings, then however many values it is given: one for a
 * number, three for a colour or vector.
 */
function defineP70<Value>(
  type: string,
  label: string,
  flags: string,
  encodeValue: (value: Value) => FbxProperty,
) {
  return (name: string, ...values: readonly Value[]) =>
    createNode("P", [...[name, type, label, flags].map(S), ...values.map(encodeValue)]);
}

/** The entries of a `Properties70` record, by kind. */
export const P70 = {
  int: defineP70("int", "Integer", "", I),
  // Strict readers refuse the file unless this is an integer.
  bool: defineP70("bool", "", "", (value: boolean) => I(Number(value))),
  double: defineP70("double", "Number", "", D),
  float: defineP70("float", "", "", F),
  numberA: defineP70("Number", "", "A", D),
  colorRGB: defineP70("ColorRGB", "Color", "", D),
  colorA: defineP70("Color", "", "A", D),
  vectorA: defineP70("Vector", "", "A", D),
  string: defineP70("KString", "", "", S),
  enum: defineP70("enum", "", "", I),
  time: defineP70("KTime", "Time", "", L),
} as const;

export function createProperties70(entries: readonly FbxBinaryNode[]): FbxBinaryNode {
  return createNode("Properties70", [], entries);
}

/** The whole file: header, records and footer. */
export function createFbxFile(nodes: readonly FbxBinaryNode[]): Blob {
  const pieces: Piece[] = [];
  let offset = 0;
  const emit = (...added: readonly Piece[]) => {
    pieces.push(...added);
    offset += getSize(added);
  };
  // The offset is read before anything of this record is emitted, so adding the size gives the
  // position just behind it, children included.
  const emitNode = ({ body, children, size }: FbxBinaryNode) => {
    emit(Uint32Array.of(offset + size), ...body);
    for (const child of children) emitNode(child);
    if (children.length > 0) emit(NULL_RECORD);
  };
  emit(encode(`${FBX_BINARY_MAGIC}\x1a\0`), Uint32Array.of(FBX_VERSION));
  for (const node of nodes) emitNode(node);
  emit(NULL_RECORD, FOOTER_ID);
  // Pads to a multiple of 16 and adds a full 16 bytes when already aligned: an offset of 100 gets
  // 12 bytes, one of 96 gets 16.
  emit(new Uint8Array(16 - (offset % 16)), Uint32Array.of(0, FBX_VERSION), new Uint8Array(120), FOOTER_END);

  // A blob takes long over each of its parts, and most of these are a few bytes.
  const bytes = new Uint8Array(offset);
  let at = 0;
  // A piece may be a view of part of a larger buffer, so its own offset and length have to be
  // respected.
  for (const { buffer, byteOffset, byteLength } of pieces) {
    bytes.set(new Uint8Array(buffer, byteOffset, byteLength), at);
    at += byteLength;
  }
  return new Blob([bytes], { type: "application/octet-stream" });
}
