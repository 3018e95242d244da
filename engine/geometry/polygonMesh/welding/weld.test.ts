/*
 * Checks which vertices `weld` and `weldTwoSets` merge, where the vertex that stays ends up and
 * what becomes of the faces. Welding changes the mesh in place, so vertices are picked out of
 * `verticesSet` beforehand and then compared with the returned map, which leads from each merged
 * vertex to its survivor. The picks go by the order of that set, so the expectations depend on the
 * order in which a mesh is built.
 */
import { describe, expect, it } from "vitest";
import { Matrix4, Vector3 } from "../../../core/math";
import { MersenneTwister } from "../../../core/math/mersenneTwister";
import { UV_TYPE } from "../../geometry";
import { makeGrid, makeMesh, type Point } from "../../testing/testMeshes";
import { StructuredGeometry } from "../structuredGeometry";
import { Vertex } from "../vertex";
import { removeFacesWithZeroSurfaceAreaFromStructuredGeometry, weld, weldTwoSets } from "./weld";

const positionsOf = (mesh: StructuredGeometry) => Array.from(mesh.verticesSet, (vertex) => vertex.toArray());

describe("weld", () => {
  // These run with the default threshold of 1e-3. In the last row 0 and 8e-4 meet at 4e-4, which
  // leaves 12e-4 to the third vertex, so it stays although it began only 8e-4 from the second.
  it.each<[string, number[], number[]]>([
    ["merges at the middle", [0, 5e-4], [2.5e-4]],
    ["leaves what is apart", [0, 2e-3], [0, 2e-3]],
    ["merges equal places however far out", [0, 1e30, 1e30, -1e30, 5, 5], [0, 1e30, -1e30, 5]],
    ["measures from where a merge moved the vertex", [0, 8e-4, 16e-4], [4e-4, 16e-4]],
  ])("%s", (_name, before, after) => {
    const mesh = makeMesh(
      before.map((x) => [x, 0] as const),
      [],
    );
    weld(mesh);
    expect(positionsOf(mesh)).toEqual(after.map((x) => [x, 0, 0]));
  });

  it("joins faces along their touching edges, UV faces included", () => {
    const mesh = makeGrid(1, 1);
    mesh.computeDefaultUvs(UV_TYPE.TEXCOORD0);
    const other = makeGrid(1, 1);
    other.computeDefaultUvs(UV_TYPE.TEXCOORD0);
    mesh.cloneAndMergeGeometry(null, other.applyMatrix(new Matrix4().makeTranslation(1, 0, 0)));
    const [, b, , d, e, , g] = mesh.verticesSet;
    expect(weld(mesh)).toEqual(
      new Map([
        [e, b],
        [g, d],
      ]),
    );
    // Two separate squares have 8 vertices and 8 edges; two merged pairs leave 6 vertices and turn
    // two edges into one.
    expect(mesh.getStats()).toEqual({ vertexCount: 6, edgeCount: 7, faceCount: 2 });
    expect(b.getEdgeTo(d)?.faces).toHaveLength(2);
    expect(mesh.getTextureGeometry(UV_TYPE.TEXCOORD0)?.facesSet.size).toBe(2);
  });

  it.each([
    ["in space", [12, 12, 12]],
    ["in a plane", [40, 40, 1]],
    ["on a line", [1, 1000, 1]],
  ])("finds every group of near vertices %s, in the space of the matrix", (_name, spots) => {
    const random = new MersenneTwister(5);
    const spot = () => new Vertex(...spots.map((count) => 0.01371 * random.randomUInt(count)));
    const mesh = new StructuredGeometry();
    const groups = new Map<string, Vertex[]>();
    for (let i = 0; i < 2000; i++) {
      const vertex = spot();
      // Taken before the shift below, so that vertices of one spot share a key.
      const key = `${vertex}`.replace(/.*:/, "");
      groups.set(key, [...(groups.get(key) ?? []), vertex]);
      // The matrix scales a shift of at most 5e-5 per axis to 5e-4, about 8.7e-4 along the
      // diagonal and within the threshold of 2e-3, while different spots end up at least 0.1371
      // apart.
      vertex.addScaledVector(new Vector3(1, 1, 1), random.random() * 5e-5);
      mesh.addVertex(null, vertex);
    }
    const matrix = new Matrix4().makeScale(10, 10, 10).setPosition(7, 0, 0);
    const survivors = weld(mesh, null, undefined, 2e-3, 80, matrix);
    const expected = [...groups.values()].flatMap(([first, ...others]) =>
      others.map((other) => [other, first]),
    );
    expect(survivors).toEqual(new Map(expected as [Vertex, Vertex][]));
    expect([...mesh.verticesSet]).toEqual([...groups.values()].map(([first]) => first));
  });

  it("merges a survivor that comes near again, and points on from it", () => {
    const points: Point[] = [
      [-0.4, 0],
      [0.4, 0],
      [0.95, 0.4],
      [0.95, -0.4],
    ];
    const mesh = makeMesh(points, []);
    const [a, b, c, d] = mesh.verticesSet;
    // With b merged, a lies at 0, about 1.03 from c and out of reach. Merging d moves c to (0.95,
    // 0), only 0.95 from a, which the search finds by starting over from the front of its list.
    // The entry of b, first a, is then redirected to c.
    expect([...weld(mesh, null, undefined, 1, 1)]).toEqual([
      [b, c],
      [d, c],
      [a, c],
    ]);
    expect(positionsOf(mesh)).toEqual([[0.475, 0, 0]]);
  });

  it("merges the second set into the first, where its grid reaches", () => {
    const mesh = makeMesh(
      [0, 1, 1.0005, 0.0005].map((x) => [x, 0] as const),
      [],
    );
    const [a, b, c, d] = mesh.verticesSet;
    // The grid spans the second set only, so it begins at 0.0005. That puts a in cell -1, which no
    // vertex touches, and d stays despite being near.
    expect(weldTwoSets(mesh, null, new Set([a, b]), new Set([c, d]))).toEqual(new Map([[c, b]]));
    expect(weldTwoSets(mesh, null, new Set(), new Set([a, d]))).toEqual(new Map());
    expect([...mesh.verticesSet]).toEqual([a, b, d]);
  });
});

it("removes faces without area and welds what is left", () => {
  const base: Point[] = [
    [0, 0],
    [1, 0],
    [0, 1],
    [2, 0],
    [0.01, 0],
    [0.01, 0.004],
    [0, 1.0005],
    [200, 0], // in a small mesh, what counts as no area and as near is less
  ];
  // The far vertex raises the weld distance to its limit of 1e-3, so faces below an area of 1e-5
  // go. The second has none, while the third has 2e-5 and stays.
  const mesh = makeMesh(base, [
    [0, 1, 2],
    [0, 1, 3],
    [0, 4, 5],
    [1, 3, 6],
  ]);
  const [large, sliver, small, touching] = mesh.facesSet;
  removeFacesWithZeroSurfaceAreaFromStructuredGeometry(mesh);
  const isLeft = [large, sliver, small, touching].map((face) => mesh.facesSet.has(face));
  // The last face is there, but made anew on a vertex of the first.
  expect(isLeft).toEqual([true, false, true, false]);
  expect(mesh.getStats()).toMatchObject({ vertexCount: 7, faceCount: 3 });
});
