/*
 * Checks how meshes become the flat arrays of an export, and that the text writer formats numbers
 * like JavaScript. The meshes are mostly built from lists of point numbers, so an expected index
 * can be read directly against the input. The cases cover welding into a single index, separate
 * indices with whole polygons, the errors for broken meshes, and text that outgrows a chunk.
 */
import { expect, test } from "vitest";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { box } from "../../render/testing/testModels";
import { type ExportMesh, ExportMeshData } from "../../scene/plugin/exportObjectData";
import { getIndexedGeometryData, getSingleIndexedGeometryData } from "./geometryData";
import { TextFile } from "./textFile";

/**
 * The name comes back in the error message that the test of broken UVs expects.
 */
const toMesh = (geometry: QeltBufferGeometry) => new ExportMeshData("", "Door", geometry) as ExportMesh;

/** Triangles over points that lie along a parabola. */
function createMesh(indices: number[], triangulations: number[][] | null = null): ExportMesh {
  const geometry = new QeltBufferGeometry();
  // Point 3 lies at (3, 9, 0). No three different points of a parabola are in line, so no triangle
  // is degenerate.
  geometry.vertices = Float32Array.from(indices.flatMap((index) => [index, index * index, 0]));
  return toMesh(Object.assign(geometry, { vertexIndices: Uint32Array.from(indices), triangulations }));
}

test("corners are welded where all their attributes are equal", () => {
  const cube = box(10);
  cube.uvs.clear();
  const data = getSingleIndexedGeometryData(toMesh(cube));
  // The 36 corners of 12 triangles weld to 4 on each of the 6 sides, not to 8 in all, because the
  // normals differ between sides.
  expect([data.vertexData.length / 3, data.faceData.length]).toEqual([24, 36]);
  expect(
    [...data.faceData].flatMap((index) => [...data.vertexData.subarray(3 * index, 3 * index + 3)]),
  ).toEqual([...cube.vertices]);

  const mesh = createMesh([0, 1, 2, 0, 3, 4]);
  // This is the x of the fourth corner, which repeats point 0. A negative zero must still weld
  // with the first corner's zero.
  mesh.geometry.vertices[9] = -0;
  expect([...getSingleIndexedGeometryData(mesh).faceData]).toEqual([0, 1, 2, 0, 3, 4]);
});

// Both fields change only the fourth corner: 12 is 3 corners of 4 joints, and 9 is 3 corners of 3
// coordinates. It repeats point 0 but gets index 3, while the fifth corner still joins point 2.
test.for<[string, Partial<QeltBufferGeometry>]>([
  ["joint", { joints: Uint16Array.from({ length: 24 }, (_, i) => Number(i === 12)) }],
  [
    "morph offset",
    { morphTargets: [{ positions: Float32Array.from({ length: 18 }, (_, i) => Number(i === 9)) }] },
  ],
])("equal corners with another %s stay apart", ([, fields]) => {
  const mesh = createMesh([0, 1, 2, 0, 2, 3]);
  Object.assign(mesh.geometry, fields);
  expect([...getSingleIndexedGeometryData(mesh).faceData]).toEqual([0, 1, 2, 3, 2, 4]);
});

test("without equal corners there are no indices unless they are forced, and flipping v leaves the mesh alone", () => {
  const mesh = createMesh([0, 1, 2]);
  mesh.geometry.uvs.set(UV_TYPE.TEXCOORD1, new Float32Array(6).fill(0.25));
  const { faceData, uv2Data } = getSingleIndexedGeometryData(mesh, { uvVFlip: true });
  expect([faceData.length, uv2Data[0], uv2Data[1]]).toEqual([0, 0.25, 0.75]);
  // The unflipped 0.25 shows that the first call flipped a copy.
  const forced = getSingleIndexedGeometryData(mesh, { forceIndices: true });
  expect([...forced.faceData, forced.uv2Data[1]]).toEqual([0, 1, 2, 0.25]);
});

// Each row holds the point ids, the triangle numbers that form a polygon, and the expected corner
// counts and indices. Three triangles make a pentagon if their outline has 3 + 2 corners; around
// the inner point 0 it can't, so they stay triangles.
test.for<[string, number[], number[][] | null, number[], number[]]>([
  [
    "a pentagon and a triangle",
    [0, 1, 2, 0, 2, 3, 0, 3, 4, 4, 3, 5],
    [[0, 1, 2]],
    [5, 3],
    [0, 1, 2, 3, 4, 4, 3, 5],
  ],
  ["two loose triangles", [0, 1, 2, 0, 2, 3], null, [3, 3], [0, 1, 2, 0, 2, 3]],
  [
    "a polygon with an inner vertex",
    [0, 1, 2, 0, 2, 3, 0, 3, 1],
    [[0, 1, 2]],
    [3, 3, 3],
    [0, 1, 2, 0, 2, 3, 0, 3, 1],
  ],
])("the polygons of %s", ([, indices, groups, counts, corners]) => {
  const data = getIndexedGeometryData(createMesh(indices, groups));
  expect([[...data.faceCounts], [...data.faceData], data.faceNormalData.length]).toEqual([
    counts,
    corners,
    corners.length,
  ]);
});

test("polygons need vertex ids and complete UVs", () => {
  const mesh = createMesh([0, 1, 2, 0, 2, 3], [[0, 1]]);
  // Four values cover two of the six corners. Having no UVs at all would be accepted.
  mesh.geometry.uvs.set(UV_TYPE.TEXCOORD0, new Float32Array(4));
  expect(() => getIndexedGeometryData(mesh)).toThrow("UV coordinates of the object Door are broken.");
  // The UVs are still broken, so this also shows that the ids are checked first.
  mesh.geometry.vertexIndices = null;
  expect(() => getIndexedGeometryData(mesh)).toThrow("doesn't have vertex indices");
});

test("a text file writes numbers as the language does, across its chunks", async () => {
  // Among these are a negative that rounds to zero, a tie at three digits, a carry to 10.000, and
  // sizes at which the language switches to exponents.
  const special = [0, -0.0004, 0.0625, 9.9996, 1e-7, 2147483, 3e9, 1e21, Number.NaN];
  const values = Float32Array.from({ length: 9000 }, (_, i) => special[i] ?? Math.sin(i) * 10 ** (i % 9));
  const text = new TextFile();
  for (const value of values) text.writeFixed(value, 3).write("é").writeNumber(value).write(" ");
  // These are 80,000 characters of three bytes each in UTF-8.
  const long = "日本".repeat(40_000);
  const expected = Array.from(values, (value) => `${value.toFixed(3)}é${value} `).join("") + long;
  expect((await text.write(long).toBlob().text()) === expected).toBe(true);
});
