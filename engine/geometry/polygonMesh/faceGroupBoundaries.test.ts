/*
 * Checks the boundary walk on small meshes, first by the number and lengths of the loops, then by
 * the vertices of one loop.
 */
import { expect, it } from "vitest";
import { makeCubeMesh, makeGrid } from "../testing/testMeshes";
import { getFaceGroupBoundaries } from "./faceGroupBoundaries";
import type { StructuredGeometry } from "./structuredGeometry";

// A 3 by 3 grid without its middle quad has 12 edges around the outside and 4 around the hole.
it.each<[string, StructuredGeometry, number[]]>([
  ["a quad", makeGrid(1, 1), [4]],
  ["a closed surface", makeCubeMesh(), []],
  ["a surface with a hole", makeGrid(3, 3, [4]), [12, 4]],
  ["two quads that touch at a corner", makeGrid(2, 2, [1, 2]), [4]],
])("follows the boundaries of %s", (_name, mesh, lengths) => {
  const loops = getFaceGroupBoundaries(new Set(mesh.facesSet));
  expect(loops.map((loop) => loop.length)).toEqual(lengths);
  const isClosed = loops.every((loop) =>
    loop.every((vertex, i) => vertex.getEdgeTo(loop[(i + 1) % loop.length]) !== null),
  );
  expect(isClosed).toBe(true);
});

it("takes a group's neighbours for its boundary", () => {
  const mesh = makeGrid(3, 3);
  const middle = [...mesh.facesSet][4];
  // None of the middle quad's edges is open, so the loop comes from neighbours outside the group.
  // Sets leave the starting corner and direction free.
  expect(getFaceGroupBoundaries(new Set([middle])).map((loop) => new Set(loop))).toEqual([
    new Set(middle.vertices),
  ]);
});
