/*
 * Checks the removal, extraction and merging of triangles through the methods of
 * `QeltBufferGeometry`. Most expectations rest on a cube whose per-corner arrays store the number
 * of their corner, so the result itself shows where each value came from. Merges use squares of
 * two triangles instead, and compare ids and groups with hand-counted lists.
 */
import { describe, expect, it } from "vitest";
import { UV_TYPE } from "../geometry";
import { makeCube, makeGeometry, makeSquare } from "../testing/testGeometries";
import { QeltBufferGeometry } from "./bufferGeometry";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

/** The corner numbers that a per-corner array of `width` copies of them holds. */
const cornersOf = (values: ArrayLike<number> | null | undefined, width: number) =>
  Array.from(values ?? []).filter((_, i) => i % width === 0);

/** A cube whose per-corner arrays hold the number of their corner. */
function makeNumberedCube(): QeltBufferGeometry {
  const cube = makeCube();
  // Every component of corner c is c: with a width of 3 the array starts 0, 0, 0, 1, 1, 1. A step
  // that mixes up widths or corners therefore shows in the numbers.
  const count = (width: number) => Float32Array.from({ length: 36 * width }, (_, i) => Math.floor(i / width));
  cube.vertices = count(3);
  cube.normals = count(3);
  cube.tangents = count(4);
  cube.joints = Uint16Array.from(count(4));
  cube.jointWeights = count(4);
  cube.uvs.set(TEXCOORD0, count(2));
  cube.uvIndices.set(TEXCOORD0, Uint32Array.from(count(1)));
  cube.morphTargets = [{ name: "wide", positions: count(3), normals: count(3) }];
  cube.morphWeights = [0.5];
  return cube;
}

/**
 * Expects every per-corner array to hold exactly these corners in this order. Only the first
 * component of each corner is compared. The name and default weight of the morph target belong to
 * no corner, so they must survive any edit.
 */
function expectCorners(geometry: QeltBufferGeometry, corners: number[]): void {
  const [target] = geometry.morphTargets;
  const arrays: [ArrayLike<number> | null | undefined, number][] = [
    [geometry.vertices, 3],
    [geometry.normals, 3],
    [geometry.tangents, 4],
    [geometry.joints, 4],
    [geometry.jointWeights, 4],
    [geometry.uvs.get(TEXCOORD0), 2],
    [target.positions, 3],
    [target.normals, 3],
  ];
  for (const [array, width] of arrays) expect(cornersOf(array, width)).toEqual(corners);
  expect([target.name, target.tangents, geometry.morphWeights]).toEqual(["wide", undefined, [0.5]]);
}

describe("removing triangles", () => {
  it("compacts every array and renumbers polygon groups, but not ids", () => {
    const cube = makeNumberedCube();
    const { revision } = cube;
    const ids = Array.from(cube.vertexIndices ?? []);
    // The indices are unsorted on purpose; the remaining triangles must still keep their old
    // order.
    cube.removeFaces([4, 2, 3, 11]);
    const kept = [0, 1, 5, 6, 7, 8, 9, 10].flatMap((triangle) => [
      3 * triangle,
      3 * triangle + 1,
      3 * triangle + 2,
    ]);
    expectCorners(cube, kept);
    // Vertex ids move along with their corners but keep their values, so the list may have gaps.
    expect([...(cube.vertexIndices ?? [])]).toEqual(kept.map((corner) => ids[corner]));
    expect([...(cube.uvIndices.get(TEXCOORD0) ?? [])]).toEqual(kept);
    // Triangles 2 and 3 formed one polygon, whose group disappears. Triangle 5 loses its partner 4
    // and becomes triangle 2, in a group of one.
    expect(cube.triangulations).toEqual([[0, 1], [2], [3, 4], [5, 6], [7]]);
    expect(cube.revision).toBe(revision + 1);
  });

  it("drops groups that no longer join triangles, and does nothing without triangles", () => {
    const square = makeSquare();
    square.removeFaces([]);
    expect([square.revision, square.triangulations]).toEqual([1, [[0, 1]]]);
    // This leaves the single group [0], which joins nothing, so the groups become null.
    square.removeFaces([0]);
    expect([square.revision, square.triangulations]).toEqual([2, null]);
  });
});

describe("a geometry of chosen polygons", () => {
  it("has their corners, groups and ids counted from 0", () => {
    const part = makeNumberedCube().createSubgeometryFromFaces(new Set([4, 1]));
    // Polygons come in the order of the geometry, not of the set: polygon 1 with corners 6 to 11
    // precedes polygon 4 with corners 24 to 29.
    expectCorners(part, [6, 7, 8, 9, 10, 11, 24, 25, 26, 27, 28, 29]);
    expect(part.triangulations).toEqual([
      [0, 1],
      [2, 3],
    ]);
    // Both polygons share the vertices 0 and 3, so the edge between them stays joined after the
    // renumbering.
    expect([...(part.vertexIndices ?? [])]).toEqual([0, 1, 2, 0, 2, 3, 4, 0, 3, 4, 3, 5]);
    expect([...(part.uvIndices.get(TEXCOORD0) ?? [])]).toEqual(Array.from({ length: 12 }, (_, i) => i));
    expect(part.revision).toBe(0);
  });

  it("is empty, with its morph targets, when none is chosen", () => {
    const part = makeNumberedCube().createSubgeometryFromFaces(new Set());
    expectCorners(part, []);
    expect([part.isEmpty(), part.triangulations]).toEqual([true, []]);
  });
});

describe("merging", () => {
  it("fills in missing attributes and joins the parts with ids and groups of their own", () => {
    const parts = [makeSquare(), makeSquare()];
    // Without groups, the triangles of the first part stay polygons of their own, and only the
    // second part's group appears, moved up by two triangles.
    parts[0].triangulations = null;
    const merged = new QeltBufferGeometry();
    merged.mergeGeometries(parts);
    expect(merged.triangulations).toEqual([[2, 3]]);
    // The first part uses the ids 0 to 3 but has 6 corners, so the second part's ids start at 6.
    expect([...(merged.vertexIndices ?? [])]).toEqual([0, 1, 2, 0, 2, 3, 6, 7, 8, 6, 8, 9]);
    expect([...(merged.uvIndices.get(TEXCOORD0) ?? [])]).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 6, 8, 9]);
    expect([...merged.uvs.keys()]).toEqual([TEXCOORD0]);
    for (const [part, corner] of [
      [parts[0], 0],
      [parts[1], 6],
    ] as const) {
      // The merge adds the missing attributes to the parts themselves, which is why they can be
      // compared with the result.
      expect(part.hasNormals() && part.hasTangents()).toBe(true);
      expect(merged.normals?.slice(3 * corner, 3 * corner + 18)).toEqual(part.normals);
      expect(merged.tangents?.slice(4 * corner, 4 * corner + 24)).toEqual(part.tangents);
      expect(merged.uvs.get(TEXCOORD0)?.slice(2 * corner, 2 * corner + 12)).toEqual(part.uvs.get(TEXCOORD0));
    }
  });

  it("gives every part the second UVs that one of them has", () => {
    const parts = [makeSquare(), makeSquare()];
    parts[1].computeDefaultUvs(TEXCOORD1);
    const merged = new QeltBufferGeometry();
    merged.mergeGeometries(parts);
    // Two squares of 6 corners with 2 values each make 24.
    expect(merged.uvs.get(TEXCOORD1)).toHaveLength(24);
    expect(parts[0].hasUVs(TEXCOORD1)).toBe(true);
  });

  it("keeps parts apart whose ids lie above their number of corners", () => {
    const part = makeGeometry(
      [
        [0, 0, 0],
        [1, 0, 0],
        [0, 1, 0],
      ],
      [0, 1, 2],
    );
    part.vertexIndices = new Uint32Array([3, 4, 5]); // as after the removal of a first triangle
    const merged = new QeltBufferGeometry();
    merged.mergeGeometries([part, makeSquare(), makeSquare()]);
    // The first part ends at id 5, so the second starts at 6 and the third at 10. Starting at the
    // corner count, 3, would join the second part to the first.
    expect([...(merged.vertexIndices ?? [])]).toEqual([3, 4, 5, 6, 7, 8, 6, 8, 9, 10, 11, 12, 10, 12, 13]);
  });
});
