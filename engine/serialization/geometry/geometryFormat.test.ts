/*
 * Checks the geometry format in both directions. Streams are laid out by hand with `stream`,
 * deflated with Node's zlib and passed through `read` to `deserialize`, while `getStored` unpacks
 * the blob that `serialize` makes. Building the input apart from the writer keeps a mistake shared
 * by writer and reader from cancelling out. The cases go from the current layout through older
 * ones to damaged input, which is either refused with the geometry untouched or repaired.
 */
import { createHash } from "node:crypto";
import { deflateRawSync, deflateSync, inflateRawSync } from "node:zlib";
import { describe, expect, it } from "vitest";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { deserialize, serialize } from "./geometryFormat";
import type { GeometryRecord } from "./geometryRecord";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;
const f32 = (values: ArrayLike<number>) => Buffer.from(Float32Array.from(values).buffer);
const u32 = (values: ArrayLike<number>) => Buffer.from(Uint32Array.from(values).buffer);
/**
 * Counts upwards from a start: `count(3, 10)` gives 10, 11, 12.
 */
const count = (length: number, from = 0) => Array.from({ length }, (_, i) => from + i);
const sha1 = (bytes: Uint8Array) => createHash("sha1").update(bytes).digest("hex");

/** Separate triangles, side by side. */
const triangles = (length: number) => count(length).flatMap((x) => [x, 0, 0, x + 1, 0, 0, x, 1, 0]);

/** A stream put together from the description of the format. `slots` are by their place in the table. */
function stream(
  head: string,
  entryCount: number,
  slots: Record<number, Buffer>,
  table: Record<number, number[]> = {},
) {
  // Offsets count from the start of the table, not of the head. With 14 entries the table takes
  // 112 bytes, so the first array is at 112, and a 72-byte one there puts the next at 184. An
  // entry in `table` replaces the computed pair only; the bytes in `slots` are still laid out as
  // before, which lets a test declare lengths that the data doesn't have.
  let offset = entryCount * 8;
  const entries = count(entryCount).flatMap((i) => {
    const length = slots[i]?.length ?? 0;
    offset += length;
    return table[i] ?? (length ? [offset - length, length] : [0, 0]);
  });
  // `Object.values` returns integer keys in ascending order, the order in which the offsets were
  // added up. The head takes two bytes a character, so "QELT09" is 12 bytes, and an empty head
  // leaves the table at byte 0.
  return Buffer.concat([Buffer.from(head, "utf16le"), u32(entries), ...Object.values(slots)]);
}

/**
 * Copies the Buffer, as a small one may be a view into memory that Node shares between Buffers.
 * Passing a geometry lets a test see what a failed read leaves behind.
 */
function read(record: GeometryRecord, bytes: Buffer, geometry = new QeltBufferGeometry()) {
  deserialize(geometry, record, new Uint8Array(bytes));
  return geometry;
}

const getStored = async (geometry: QeltBufferGeometry) =>
  Buffer.from(await (serialize(geometry).bin as Blob).arrayBuffer());

describe("writing", () => {
  // Two hashes tell two kinds of change apart: if only the second differs, the compression
  // changed; if the first does too, so did the layout or the values.
  it("gives the bytes that name a geometry", async () => {
    const geometry = new QeltBufferGeometry();
    geometry.vertices = new Float32Array(triangles(1));
    geometry.normals = new Float32Array([0, 0, 1, 0, 0, 1, 0, 0, 1]);
    geometry.uvs.set(TEXCOORD0, new Float32Array([0, 0, 1, 0, 0, 1]));
    geometry.vertexIndices = new Uint32Array([0, 1, 2]);
    geometry.uvIndices.set(TEXCOORD0, new Uint32Array([0, 1, 2]));
    geometry.joints = new Uint16Array(12); // not stored without weights
    const stored = await getStored(geometry);
    expect(sha1(inflateRawSync(stored))).toBe("f1be34243b152f1c804b7f244f42d80e86cef8ba");
    expect(sha1(stored)).toBe("0189478e36f1994ec1b72ae80fbd3973592cf1af");
    expect(serialize(geometry, false)).toMatchObject({
      jsonObject: { version: 9, binNodeDependencyIdx: -1 },
      bin: null,
    });
  });

  // Vertices get an entry even when there are none, hence the offset of 112 with a length of 0.
  // The other arrays are left out and stay at 0, 0.
  it("stores an empty geometry", async () => {
    const stored = await getStored(new QeltBufferGeometry());
    expect(inflateRawSync(stored)).toEqual(stream("QELT09", 14, {}, { 1: [112, 0] }));
    expect(read({ version: 9 }, stored).isEmpty()).toBe(true);
  });

  it("gives back every array of a stream that spans many chunks", async () => {
    const length = 4000;
    // `width` is the number of values per corner. Square roots from different starting points make
    // arrays that differ from each other and compress badly, so a mixed-up slot or a lost chunk
    // shows.
    const values = (width: number, from: number) => f32(count(3 * length * width, from).map(Math.sqrt));
    const record = {
      version: 9,
      binNodeDependencyIdx: -1,
      morphTargetCount: 3,
      morphTargetNames: ["Smile", "", "Blink"],
      morphTargetHasNormals: [true, false, true],
      morphWeights: [0.5, 0, 1],
    };
    // The 4000 triangles have 12,000 corners. Slot 12 has 9 values for each of them, three morph
    // targets of 3, but slot 13 only 6, since the second target has no normals.
    const ids = u32(count(3 * length));
    const raw = stream("QELT09", 14, {
      1: f32(triangles(length)),
      2: values(3, 1),
      3: values(2, 2),
      4: ids,
      5: ids,
      6: u32(count(length / 2).fill(2)),
      7: u32(count(length).reverse()),
      8: values(2, 3),
      9: ids,
      10: Buffer.from(Uint16Array.from(count(12 * length)).buffer),
      11: values(4, 4),
      12: values(9, 0),
      13: values(6, 0),
    });
    const geometry = read(record, deflateRawSync(raw));
    expect(geometry.triangulations?.[0]).toEqual([length - 1, length - 2]);
    // One target takes 36,000 values, so the second starts at the root of 9 * 4000. The normals of
    // "Blink" start there too: it is the third target, but its normals are the second block. The
    // empty name is read as undefined and written as an empty string again.
    expect(
      geometry.morphTargets.map(({ name, positions, normals }) => [name, positions[0], normals?.[0]]),
    ).toEqual([
      ["Smile", 0, 0],
      [undefined, Math.fround(Math.sqrt(9 * length)), undefined],
      ["Blink", Math.fround(Math.sqrt(18 * length)), Math.fround(Math.sqrt(9 * length))],
    ]);
    expect(serialize(geometry).jsonObject).toEqual(record);
    expect(inflateRawSync(await getStored(geometry)).equals(raw)).toBe(true);
  });
});

describe("older layouts", () => {
  const SQUARE = [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0];
  // Four positions, four UVs and six indices. Corner 0 uses vertex 2, which is why the expanded
  // positions begin with 1, 1, 0. The expected vertex indices number the vertices by first use: 2,
  // 0, 1, 3 become 0, 1, 2, 3.
  const INDEXED = Buffer.concat([f32(SQUARE), f32([0, 0, 1, 0, 1, 1, 0, 1]), u32([2, 0, 1, 2, 1, 3])]);

  it.each([
    ["uncompressed", undefined, INDEXED],
    ["compressed", 1, deflateRawSync(INDEXED)],
    ["wrapped by zlib", 1, deflateSync(INDEXED)],
  ])("expand an index buffer, %s", (_, version, bytes) => {
    const geometry = read({ version, offset: 0, numOfVertices: 4, numOfIndices: 6, hasUVs: true }, bytes);
    expect([...geometry.vertices.subarray(0, 6)]).toEqual([1, 1, 0, 0, 0, 0]);
    expect([...(geometry.vertexIndices ?? [])]).toEqual([0, 1, 2, 0, 2, 3]);
    expect(geometry.uvIndices.get(TEXCOORD0)).toEqual(geometry.vertexIndices);
  });

  // Version 2 discards the stored UV indices, 10 to 18, for ones derived from the polygons;
  // version 3 keeps them. In the derived ones the third triangle gets 4, 5, 6, although its vertex
  // indices are 0, 1, 2 again, because it is a polygon of its own.
  it.each([
    [2, [0, 1, 2, 0, 2, 3, 4, 5, 6]],
    [3, count(9, 10)],
  ])("are placed by the record in version %i", (version, uvIndices) => {
    // The leading 3 bytes match the record's `offset` and put the arrays off any multiple of four.
    // The last array is one polygon: its count, 2, and then triangles 0 and 1. Triangle 2 is in no
    // stored polygon and has to be given one.
    const bytes = Buffer.concat([
      Buffer.alloc(3),
      f32(triangles(3)),
      f32(count(27, 1)),
      f32(count(18)),
      Buffer.alloc(9 * 16, 255), // tangents
      u32([0, 0, 0]), // an index buffer that no longer counts
      u32([0, 1, 2, 0, 2, 3, 0, 1, 2]),
      u32(count(9, 10)),
      u32([2, 0, 1]),
    ]);
    const flags = {
      hasNormals: true,
      hasUVs: true,
      hasTangents: true,
      hasVertexIndices: true,
      hasUvIndices: true,
    };
    const record = { version, offset: 3, numOfVertices: 9, numOfIndices: 3, numOfNgons: 1, ...flags };
    const geometry = read(record, deflateRawSync(bytes));
    expect(geometry.normals).toEqual(new Float32Array(count(27, 1)));
    expect(geometry.triangulations).toEqual([[0, 1], [2]]);
    expect([...(geometry.uvIndices.get(TEXCOORD0) ?? [])]).toEqual(uvIndices);
  });

  // The record stays at version 4, so only the head and the table length differ. Up to "QELT06"
  // the triangles without a polygon, 2 and 3, get one each; from "QELT07" they stay out. The
  // arrays of slots 8, 10 and 11 are in the bytes throughout, but are found only where the table
  // reaches that far.
  it.each([
    ["", 8, [[0, 1], [2], [3]], false, false],
    ["QELT05", 10, [[0, 1], [2], [3]], true, false],
    ["QELT06", 10, [[0, 1], [2], [3]], true, false],
    ["QELT07", 10, [[0, 1]], true, false],
    ["QELT08", 12, [[0, 1]], true, true],
    ["QELT12", 14, [[0, 1]], true, true],
  ])("follow the head %j", (head, entryCount, polygons, hasSecondUVs, hasJoints) => {
    const slots = {
      1: f32(triangles(4)),
      6: u32([2, 0]),
      7: u32([0, 1]),
      8: f32(count(24)),
      10: Buffer.alloc(96),
      11: f32(count(48)),
    };
    const geometry = read({ version: 4 }, deflateRawSync(stream(head, entryCount, slots)));
    expect([
      geometry.triangulations,
      geometry.hasUVs(TEXCOORD1),
      geometry.hasJointData(),
      geometry.normals,
    ]).toEqual([polygons, hasSecondUVs, hasJoints, null]);
  });
});

describe("damage", () => {
  const TWO = f32(triangles(2));
  const pack = (slots: Record<number, Buffer>, table?: Record<number, number[]>) =>
    deflateRawSync(stream("QELT09", 14, slots, table));
  const ZEROS = Buffer.alloc(48 * 2 ** 20);
  const V9 = { version: 9 };
  /** Declares 256 MiB in a slot, and is as long as that many zeros are deflated. */
  const bomb = (slot: number) =>
    Buffer.concat([pack({ 1: TWO }, { [slot]: [184, 2 ** 28] }), Buffer.alloc(2 ** 18)]);

  // The table entries are chosen by their sums. 12 bytes of head, an offset of 112 and a length of
  // 108 need 232 bytes, where the stream has 196. The 4 GB entry ends at 2 ** 32 + 108, which
  // would wrap round to 108 in 32 bits and seem to fit. The bombs are padded to about 256 KiB, for
  // which a `GeometryBudget` allows 128 + 64 MiB, less than the 256 MiB declared.
  it.each<[string, GeometryRecord, () => Buffer, string]>([
    ["no bytes", V9, () => Buffer.alloc(0), "Geometry buffer has zero length."],
    ["no DEFLATE", V9, () => Buffer.alloc(40, 255), "can't be inflated"],
    ["a cut file", V9, () => pack({ 1: f32(triangles(900)) }).subarray(0, 900), "Geometry stream"],
    ["a cut table", V9, () => deflateRawSync(stream("QELT09", 3, {})), "too short for its table"],
    ["an array past the end", V9, () => pack({ 1: TWO }, { 1: [112, 108] }), "shorter than the 232 bytes"],
    ["an array of 4 GB", V9, () => pack({ 1: TWO }, { 2: [112, 2 ** 32 - 4] }), "shorter than"],
    ["half a number", V9, () => pack({ 1: TWO }, { 1: [112, 70] }), 'broken "vertices" array'],
    [
      "polygons past the end",
      V9,
      () => pack({ 1: TWO, 6: u32([2 ** 32 - 1]), 7: u32([0]) }),
      "run past its end",
    ],
    ["a bomb", V9, () => bomb(1), "too large unpacked"],
    [
      "a bomb of morph targets",
      { ...V9, morphTargetCount: 4e6, morphTargetNames: new Array(4e6) },
      () => bomb(12),
      "too large unpacked",
    ],
    ["a count beyond an old file", { numOfVertices: 1e12 }, () => TWO, "shorter than"],
    ["a negative count", { version: 3, numOfVertices: -1 }, () => deflateRawSync(TWO), "invalid counts"],
  ])("is refused: %s", (_, record, getBytes, message) => {
    // Starts from a geometry with one triangle, so that the last line can prove that a refused
    // stream changed nothing.
    const geometry = read(V9, pack({ 1: f32(triangles(1)) }));
    expect(() => read(record, getBytes(), geometry)).toThrow(message);
    expect(geometry.getFacesLength()).toBe(1);
  });

  it("behind the arrays is never inflated", () => {
    // The 48 MiB of zeros deflate to tens of kilobytes, and all from byte 4096 on is then
    // overwritten. Reading succeeds only if inflating stops once the declared arrays are complete.
    const bytes = deflateRawSync(Buffer.concat([stream("QELT09", 14, { 1: TWO }), ZEROS]));
    expect(read(V9, bytes.fill(255, 4096)).getFacesLength()).toBe(2);
  });

  // `read` passes no `throwSentryError`, so the expected error is not raised by that callback.
  it("to a position empties the geometry", () => {
    const bytes = pack({ 1: f32([Number.NaN, ...triangles(1).slice(1)]) });
    expect(() => read(V9, bytes)).toThrow("Geometry has corrupted vertices (Load)");
  });

  it("is repaired where it can be", () => {
    // Two triangles need 18 normal values, so an array of 3 is dropped. Of the polygons, the empty
    // one is skipped, 0, 99, 1 loses the unknown 99, and 98 leaves nothing. The UV indices repeat
    // 5 in the second triangle and are derived anew. 20 morph values hold one whole target of 18,
    // whatever the record claims.
    const geometry = read(
      { ...V9, morphTargetCount: 1e9 },
      pack({
        1: TWO,
        2: f32([0, 0, 1]),
        3: f32(count(12)),
        4: u32([0, 1, 2, 0, 2, 3]),
        5: u32([7, 8, 9, 5, 5, 6]),
        6: u32([0, 3, 1]),
        7: u32([0, 99, 1, 98]),
        12: f32(count(20)),
      }),
    );
    expect(geometry).toMatchObject({ normals: null, triangulations: [[0, 1]], morphWeights: [0] });
    expect([...(geometry.uvIndices.get(TEXCOORD0) ?? [])]).toEqual([0, 1, 2, 0, 2, 3]);
  });
});
