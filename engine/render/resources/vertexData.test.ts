/*
 * Checks the vertex buffers by reading single attributes back through their pointers, on a square
 * given both as triangle arrays and as a polygon mesh. The importance table and the half float
 * decoder are tested here as well.
 */
import { describe, expect, it } from "vitest";
import { getIndexFromColor } from "../../core/math/pickingColor";
import { bufferGeometryToStructured } from "../../geometry/conversions";
import type { Geometry } from "../../geometry/geometry";
import { square } from "../testing/testModels";
import { ImportanceTable1D } from "./environment/importanceTable";
import { halfToFloat } from "./lookupTables";
import { createLines, createTriangles, LineSlot, TriangleSlot, type VertexData } from "./vertexData";

const read = (data: VertexData, slot: number, vertex: number) => [
  ...data.floats.subarray(data.at(slot, vertex), data.at(slot, vertex) + data.pointers[slot]!.size),
];
/**
 * Scales the three colour floats back to bytes, which together hold the index.
 */
const readIndex = (data: VertexData, slot: number, vertex: number) =>
  getIndexFromColor(
    ...(read(data, slot, vertex).map((value) => Math.floor(value * 255)) as [number, number, number]),
  );

describe("triangles", () => {
  it("lie in three blocks, and read the first UV set for the second", () => {
    const geometry = square(2);
    const { revision } = geometry;
    const data = createTriangles(geometry);
    expect(data.floats).toHaveLength(6 * 15);
    // In floats: six positions fill 0 to 17, then come normal, tangent and UV with a stride of 9,
    // and the indices start at 18 + 6 * 9 = 72. Both UV slots point to 25.
    expect(Array.from(data.pointers, (pointer) => pointer && pointer.offset / 4)).toEqual([
      0,
      18,
      21,
      25,
      25,
      undefined,
      undefined,
      72,
    ]);
    // Vertex 2 closes the first triangle and vertex 3 opens the second.
    expect([2, 3].map((vertex) => readIndex(data, TriangleSlot.INDEX, vertex))).toEqual([0, 1]);
    expect([read(data, TriangleSlot.TANGENT, 0)[0], geometry.revision]).toEqual([1, revision]);
  });

  it("have joints only with weights, which then sum to 1", () => {
    const geometry = square(2);
    geometry.joints = new Uint16Array(24).fill(3);
    expect(createTriangles(geometry).pointers[TriangleSlot.JOINT]).toBeUndefined();
    // Only the first two floats become 2, so vertex 0 has the weights 2, 2, 0, 0 and vertex 1 has
    // none.
    geometry.jointWeights = new Float32Array(24).fill(2, 0, 2);
    const data = createTriangles(geometry);
    // Joint 3 plus the bias of 0.1.
    expect(read(data, TriangleSlot.JOINT, 0)[0]).toBeCloseTo(3.1);
    expect([0, 1].map((vertex) => read(data, TriangleSlot.WEIGHT, vertex))).toEqual([
      [0.5, 0.5, 0, 0],
      [1, 0, 0, 0],
    ]);
  });

  it("of a polygon carry the index of their face", () => {
    const data = createTriangles(bufferGeometryToStructured(square(2)));
    // Vertex 5 is in the second triangle, yet still in face 0.
    expect([data.vertexCount, readIndex(data, TriangleSlot.INDEX, 5)]).toEqual([6, 0]);
    expect(read(data, TriangleSlot.TANGENT, 4)[0]).toBeCloseTo(1);
    expect(() => createTriangles({} as Geometry)).toThrow("unknown geometry type");
  });
});

it.each([
  ["triangle arrays", square(2), 2, undefined],
  ["a polygon mesh", bufferGeometryToStructured(square(2)), 1, [1, 0, 0]],
])(
  "numbers the lines of %s after the faces, and gives dashes their vectors",
  (_, geometry, firstIndex, color) => {
    const data = createLines(geometry, true, true);
    expect([0, 7].map((vertex) => readIndex(data, LineSlot.INDEX, vertex))).toEqual([
      firstIndex,
      firstIndex + 3,
    ]);
    // The first vertex keeps zeros; the second holds the side, of length 2.
    expect([0, 1].map((vertex) => Math.hypot(...read(data, LineSlot.DISTANCE, vertex)))).toEqual([0, 2]);
    expect(data.pointers[LineSlot.COLOR] && read(data, LineSlot.COLOR, 0)).toEqual(color);
  },
);

it("samples a table by its values, and an empty one evenly", () => {
  const table = new ImportanceTable1D(Float32Array.of(0, 1, 3, 0));
  // The values sum to 4, so the cumulative steps are 0, 0, 0.25, 1, 1: the empty ends are skipped.
  expect([0, 1].map((u) => table.findInterval(u))).toEqual([1, 3]);
  // 0.625 lies halfway between 0.25 and 1, hence in the middle of interval 2: 2.5 / 4 = 0.625.
  expect(table.sampleContinuous(0.625)).toEqual({ remapped: 0.625, pdf: 3, offset: 2 });
  expect(new ImportanceTable1D(new Float32Array(4)).sampleContinuous(0.375)).toEqual({
    remapped: 0.375,
    pdf: 0,
    offset: 1,
  });
});

it("decodes half floats", () => {
  // In order: one, a negative number, the smallest subnormal, infinity and NaN.
  expect([0x3c00, 0xc100, 1, 0x7c00, 0x7c01].map(halfToFloat)).toEqual([
    1,
    -2.5,
    2 ** -24,
    1 / 0,
    Number.NaN,
  ]);
});
