/*
 * Imports small STL files into a test project and checks the corners and normals of the resulting
 * mesh.
 */
import { expect, test } from "vitest";
import { file, geometryOf, TestImport } from "../testing/testImport";
import { createStl } from "../testing/testStl";

test("a binary file keeps its coordinates, and a first normal of zero has all recomputed", async () => {
  const corners = [0, 0, 10, 1, 0, 10, 0, 1, 10];
  const project = await TestImport.of(createStl([0, 0, 0, ...corners, 1, 0, 0, ...corners]));
  expect(project.points().slice(3).flat()).toEqual(corners);
  // Offset 15 is the normal of the sixth and last corner. The file gives 1, 0, 0 there, so 0, 0, 1
  // proves that it was recomputed.
  expect([...geometryOf(project.meshes[0]).normals!.subarray(15)]).toEqual([0, 0, 1]);
});

test("the solids of a text file become one mesh, without its broken facets", async () => {
  const facet = (corners: string) =>
    ` facet normal 0 0 1\nouter loop\nvertex 0 0 0\n${corners}\nendloop\nendfacet\n`;
  const whole = facet("vertex 1.5e+1 0 0\nvertex .0 +2 0");
  // The middle facet has two corners and must vanish, which leaves two triangles, or six points.
  const text = `solid facet\n${whole}${facet("vertex 1 1 1")}endsolid\nsolid b\n${whole}endsolid`;
  const project = await TestImport.of(file("Part.STL", text));
  expect([project.outline(), project.points().length, project.points().slice(4)]).toEqual([
    "Part",
    6,
    [
      [15, 0, 0],
      [0, 2, 0],
    ],
  ]);
});
