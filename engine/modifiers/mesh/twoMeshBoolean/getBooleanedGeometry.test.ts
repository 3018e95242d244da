/*
 * Checks mesh booleans by measuring their results instead of comparing triangles. Solids are
 * compared by volume, a flat sheet by bounds, area and vertex indices, and an empty operand by
 * object identity.
 */
import { expect, it } from "vitest";
import { Matrix4 } from "../../../core/math";
import { createBox } from "../../../geometry/builders/box";
import { createPlane } from "../../../geometry/builders/plane";
import { getBounds, getVolume } from "../../../geometry/testing/measures";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { BOOL_OPS } from "../boolean/boolOps";
import { getBooleanedGeometry } from "./getBooleanedGeometry";

const cube = () => createBox({ width: 2, height: 2, depth: 2 });
const at = (x: number, y: number, z: number) => new Matrix4().makeTranslation(x, y, z);
const OPERATIONS = Object.values(BOOL_OPS);

// Volumes are in the order union, intersection, A minus B, B minus A. The mirrored B has a volume
// of 2 * 1 * 1 = 2, half of it inside A: 8 + 2 - 1 = 9, 1, 7 and 1.
it.each([
  ["a corner in common", at(1, 1, 1), [15, 1, 7, 7]],
  ["faces in one plane", at(1, 0, 0), [12, 4, 4, 4]],
  ["the same place", at(0, 0, 0), [8, 8, 0, 0]],
  ["a face between them", at(2, 0, 0), [16, 0, 8, 8]],
  ["a mirrored, smaller B", at(1, 0, 0).multiply(new Matrix4().makeScale(-1, 0.5, 0.5)), [9, 1, 7, 1]],
])("combines cubes with %s in A's space", (_, matrix, volumes) => {
  // Both operands carry the same shift by 7, so only B's place relative to A may affect the
  // volumes.
  const results = OPERATIONS.map((operation) =>
    getBooleanedGeometry(cube(), cube(), operation, at(7, 0, 0), at(7, 0, 0).multiply(matrix)),
  );
  expect(results.map(getVolume)).toEqual(volumes.map((volume) => expect.closeTo(volume)));
});

// The cube covers a 2 by 2 square of the sheet: 4 is left inside and 100 - 4 = 96 outside. Caps
// would add to these areas.
it("cuts a flat sheet without adding caps, and keeps its pieces joined", () => {
  const inside = getBooleanedGeometry(
    createPlane({ width: 10, depth: 10 }),
    cube(),
    BOOL_OPS.INTERSECTION,
    undefined,
    at(0.5, 0, 0),
  );
  expect([getBounds(inside), inside.getSurfaceArea()]).toEqual([[-0.5, -1, 0, 1.5, 1, 0], expect.closeTo(4)]);
  // Indices rebuilt from nothing must have as many distinct values as those the operation left.
  const ids = new Set(inside.vertexIndices);
  inside.vertexIndices = null;
  inside.createVertexIndices();
  expect(new Set(inside.vertexIndices).size).toBe(ids.size);
  expect(
    getBooleanedGeometry(createPlane({ width: 10, depth: 10 }), cube(), BOOL_OPS.A_MINUS_B).getSurfaceArea(),
  ).toBeCloseTo(96);
});

it("returns an operand itself when one is empty", () => {
  const [empty, full] = [new QeltBufferGeometry(), cube()];
  expect(OPERATIONS.map((operation) => getBooleanedGeometry(empty, full, operation) === full)).toEqual([
    true,
    false,
    false,
    true,
  ]);
});
