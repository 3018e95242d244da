/*
 * Checks the mesh helpers on small shapes whose answers can be worked out by hand: vertex centres,
 * connected groups, convex hulls, boundary loops and UV projections. Most cases build a grid or
 * cube and compare plain numbers or loop lengths. The projection case instead builds its own ring
 * of quads, turns and shifts it, and reads the UV corners back through the faces' associated
 * faces. Orders are part of several expectations, so a helper that returns the same items in
 * another order can fail here.
 */
import { expect, it } from "vitest";
import { Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { makeCubeMesh, makeGrid, makeMesh, type Point } from "../testing/testMeshes";
import { convexHull } from "../tools/convexHull";
import { cylindricalProjectStructured, sphericalProjectStructured } from "../uv/structuredProjections";
import { getFaceGroupBoundaries } from "./faceGroupBoundaries";
import type { StructuredGeometry } from "./structuredGeometry";
import { getContinuousComponents, getVerticesCenter } from "./structuredUtils";
import { TextureGeometry } from "./textureGeometry";

it("finds the middle of vertices", () => {
  expect(getVerticesCenter(makeCubeMesh().verticesSet)).toEqual(new Vector3(0.5, 0.5, 0.5));
  expect(() => getVerticesCenter([])).toThrow("no vertices provided");
});

it("groups what is connected, nearest first", () => {
  // Neither 4 nor 6 is in the list, so 5 stays alone, and its duplicate at the end starts no
  // second group. From 9 the walk reaches 8 but stops there, as 7 is missing.
  const numbers = [5, 1, 9, 2, 3, 8, 5];
  const components = getContinuousComponents(numbers, (n) => [n + 1, n - 1]);
  expect(components).toEqual([[5], [1, 2, 3], [9, 8]]);
  const faces = [...makeGrid(2, 2, [1, 2]).facesSet];
  expect(getContinuousComponents(faces, (face) => face.getNeighbours())).toHaveLength(2);
});

it("draws the hull around points, without those on its sides", () => {
  const hullOf = (points: [number, number][]) =>
    convexHull(points.map(([x, y]) => ({ x, y }))).map(({ x, y }) => [x, y]);
  const square: [number, number][] = [
    [1, 1],
    [0.5, 0],
    [0, 0],
    [0.5, 0.5],
    [0, 1],
    [1, 0],
    [0, 0],
  ];
  // The repeated origin appears once, and [0.5, 0] is dropped because it lies on the bottom side.
  expect(hullOf(square)).toEqual([
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ]);
  expect(
    hullOf([
      [2, 2],
      [0, 0],
      [1, 1],
    ]),
  ).toEqual([
    [0, 0],
    [2, 2],
  ]);
});

it.each<[string, StructuredGeometry, number[]]>([
  ["a quad", makeGrid(1, 1), [4]],
  ["a closed surface", makeCubeMesh(), []],
  ["a surface with a hole", makeGrid(3, 3, [4]), [12, 4]],
  ["two quads that touch at a corner", makeGrid(2, 2, [1, 2]), [4]],
])("follows the boundaries of %s", (_name, mesh, lengths) => {
  const loops = getFaceGroupBoundaries(new Set(mesh.facesSet));
  expect(loops.map((loop) => loop.length)).toEqual(lengths);
  // The modulo also tests the step from the last vertex back to the first.
  const isClosed = loops.every((loop) =>
    loop.every((vertex, i) => vertex.getEdgeTo(loop[(i + 1) % loop.length]) !== null),
  );
  expect(isClosed).toBe(true);
});

it("takes a group's neighbours for its boundary", () => {
  const mesh = makeGrid(3, 3);
  const middle = [...mesh.facesSet][4];
  // Compared as sets, since the corner a loop starts from doesn't matter here.
  expect(getFaceGroupBoundaries(new Set([middle])).map((loop) => new Set(loop))).toEqual([
    new Set(middle.vertices),
  ]);
});

/** A ring of quads around the z axis, from -1 to 1 in height. */
function makeRing(count: number): StructuredGeometry {
  const points = Array.from({ length: 2 * count }, (_, i): Point => {
    const angle = (2 * Math.PI * ((i >> 1) + 0.5)) / count;
    return [Math.cos(angle), Math.sin(angle), i % 2 === 0 ? -1 : 1];
  });
  // Points come in pairs, low then high, so face 0 takes 0, 2, 3, 1. With 8 quads the last takes
  // 14, 0, 1, 15, where the modulo closes the ring.
  const loops = Array.from({ length: count }, (_, i) =>
    [0, 2, 3, 1].map((step) => (2 * i + step) % points.length),
  );
  const mesh = makeMesh(points, loops);
  mesh.atomicAddTextureGeometry(UV_TYPE.TEXCOORD0, new TextureGeometry());
  return mesh;
}

it("wraps faces around a cylinder or a sphere, whole across the seam", () => {
  const center = new Vector3(3, 0, 0);
  const orientation = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), Math.PI / 2);
  for (const [project, low, high] of [
    [cylindricalProjectStructured, 0.25, 0.75],
    [sphericalProjectStructured, 0.25, 0.75],
  ] as const) {
    const mesh = makeRing(8);
    for (const vertex of mesh.verticesSet) vertex.applyQuaternion(orientation).add(center);
    project(mesh, mesh.facesSet, center, orientation, 2);
    const uvs = Array.from(mesh.facesSet, (face) => face.getAssociatedFace(UV_TYPE.TEXCOORD0)!.vertices);
    uvs.forEach((corners, i) => {
      // Face 0 runs from 0.0625 to 0.1875. Face 7 crosses the seam and must run from 0.9375 on to
      // 1.0625, not jump back to 0.0625.
      const [left, right] = [(i + 0.5) / 8, (i + 1.5) / 8];
      const expected = [
        [left, low],
        [right, low],
        [right, high],
        [left, high],
      ];
      corners.forEach(({ x, y }, k) => {
        expect([x - expected[k][0], y - expected[k][1]].every((error) => Math.abs(error) < 1e-9)).toBe(true);
      });
    });
    // Only the seam has UV vertices of its own on both sides.
    expect(mesh.getTextureGeometry(UV_TYPE.TEXCOORD0)!.verticesSet.size).toBe(18);
  }
});
