/*
 * Projects small meshes into UV sets and compares the UVs of their faces with fixed values. The
 * size of the UV mesh shows what the UVs alone can't: whether faces share UV vertices, and whether
 * a repeated projection replaces the old UV faces or adds to them. Each mesh gets its empty UV set
 * before it is projected.
 */
import { expect, it } from "vitest";
import { Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import { makeCubeMesh, makeGrid, makeMesh } from "../testing/testMeshes";
import {
  associateChart,
  boxProjectStructured,
  planarProjectStructured,
  quickPlanarProject,
  sphericalProjectStructured,
} from "./structuredProjections";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;
const ORIGIN = new Vector3();
const UPRIGHT = new Quaternion();
const UNIT = new Vector3(1, 1, 1);

function withUVSet(mesh: StructuredGeometry, type: UV_TYPE = TEXCOORD0): StructuredGeometry {
  mesh.atomicAddTextureGeometry(type, new TextureGeometry());
  return mesh;
}

/**
 * Rounding removes floating-point noise but can leave -0, which toEqual tells apart from 0. Adding
 * 0 turns it into 0.
 */
const uvsOf = (mesh: StructuredGeometry, type: UV_TYPE = TEXCOORD0) =>
  Array.from(mesh.facesSet, (face) =>
    face
      .getAssociatedFace(type)!
      .vertices.map(({ x, y }) => [x, y].map((v) => Math.round(v * 1e4) / 1e4 + 0)),
  );

/** The numbers of vertices, edges and faces of the UV mesh. */
const sizesOf = (mesh: StructuredGeometry, type: UV_TYPE = TEXCOORD0) => {
  const { verticesSet, edgesSet, facesSet } = mesh.getTextureGeometry(type)!;
  return [verticesSet.size, edgesSet.size, facesSet.size];
};

it("lays one texture over the plane's rectangle and parts faces that only touch", () => {
  // The plane's origin is the middle of the texture, so the point (0, 0) gets u = (0 - 1) / 2 +
  // 0.5 = 0 and v = (0 - 1) / 4 + 0.5 = 0.25. The two faces meet only at (1, 1), where each has a
  // UV vertex of its own: 8 in all instead of 7.
  const mesh = withUVSet(makeGrid(2, 2, [1, 2]), TEXCOORD1);
  const project = () =>
    planarProjectStructured(
      mesh,
      mesh.facesSet,
      new Vector3(1, 1, 5),
      new Vector3(2, 0, 0),
      new Vector3(0, 4, 0),
      TEXCOORD1,
    );
  project();
  const expected = [
    [
      [0, 0.25],
      [0.5, 0.25],
      [0.5, 0.5],
      [0, 0.5],
    ],
    [
      [0.5, 0.5],
      [1, 0.5],
      [1, 0.75],
      [0.5, 0.75],
    ],
  ];
  expect(uvsOf(mesh, TEXCOORD1)).toEqual(expected);
  expect(sizesOf(mesh, TEXCOORD1)).toEqual([8, 8, 2]);
  project();
  expect(uvsOf(mesh, TEXCOORD1)).toEqual(expected);
  expect(sizesOf(mesh, TEXCOORD1)).toEqual([8, 8, 2]);
});

it("fills a texture on every side of a box", () => {
  const mesh = withUVSet(makeCubeMesh());
  // Centred and stretched, the cube is as large as the projection's box, so each side spans
  // exactly one texture.
  for (const vertex of mesh.verticesSet) vertex.subScalar(0.5).multiply(new Vector3(2, 4, 6));
  const sides = boxProjectStructured(mesh, mesh.facesSet, ORIGIN, UPRIGHT, TEXCOORD0, new Vector3(2, 4, 6));
  const [bottom, top, front, back, left, right] = mesh.facesSet;
  expect(sides.map((faces) => [...faces])).toEqual([[right], [back], [top], [left], [front], [bottom]]);
  for (const uvs of uvsOf(mesh)) {
    expect(new Set(uvs.map(String))).toEqual(new Set(["0,0", "1,0", "0,1", "1,1"]));
  }
  // u grows along -y and v along +x.
  expect([top.vertices[0].toArray(), uvsOf(mesh)[1][0]]).toEqual([
    [-1, -2, 3],
    [1, 0],
  ]);
  expect(sizesOf(mesh)).toEqual([24, 24, 6]);
});

// The triangle's normal points along (1, 1, 0), halfway between two sides. The face must land in
// one set only, the earlier in the list.
it("takes the first of the sides that a face faces alike", () => {
  const mesh = withUVSet(
    makeMesh(
      [
        [1, 0, 0],
        [0, 1, 0],
        [0, 1, 1],
      ],
      [[0, 1, 2]],
    ),
  );
  const sides = boxProjectStructured(mesh, mesh.facesSet, ORIGIN, UPRIGHT, TEXCOORD0, UNIT);
  expect(sides.map((faces) => faces.size)).toEqual([1, 0, 0, 0, 0, 0]);
});

// Turned about x, the 4 by 2 grid stands upright. Its width fills u from 0 to 1, and the same
// scale makes it 2 / 4 high, centred in v from 0.25 to 0.75.
it("lays a chart out from the front, in its proportions", () => {
  const mesh = withUVSet(makeGrid(4, 2));
  for (const vertex of mesh.verticesSet) vertex.applyAxisAngle(new Vector3(1, 0, 0), Math.PI / 2);
  quickPlanarProject(mesh, mesh.facesSet, TEXCOORD0);
  const uvs = uvsOf(mesh);
  expect([uvs[0][0], uvs[7][2]]).toEqual([
    [0, 0.25],
    [1, 0.75],
  ]);
  expect(() => quickPlanarProject(mesh, new Set(), TEXCOORD0)).toThrow("no vertices provided");
});

// Vertices are numbered row by row, with 4 in the middle. A seam from 1 to 4 doubles only vertex
// 1, because the faces around 4 still hang together on its other side. Continued to 7, it cuts the
// chart in two and doubles 1, 4 and 7: 9 + 3 = 12.
it.each([
  ["no seam", [], 9],
  ["a seam that ends inside", [[1, 4]], 10],
  [
    "a seam from side to side",
    [
      [1, 4],
      [4, 7],
    ],
    12,
  ],
])("gives a chart with %s one UV vertex per side", (_name, ends, count) => {
  const mesh = withUVSet(makeGrid(2, 2));
  const vertices = [...mesh.verticesSet];
  const seams = new Set(ends.map(([start, end]) => vertices[start].getEdgeTo(vertices[end])!));
  const uvFaces = associateChart(mesh, mesh.facesSet, TEXCOORD0, seams);
  expect(uvFaces).toEqual(new Set(mesh.getTextureGeometry(TEXCOORD0)!.facesSet));
  expect(sizesOf(mesh)[0]).toBe(count);
});

// Azimuth counts from +x, so (0, 1, 0) has u = 0.25. The pole has no azimuth of its own: in the
// second loop it gets the 0.25 of the first corner plus a quarter turn, 0.5. Where it is the first
// corner itself, it gets 0.25.
it("gives corners at a pole the azimuth of a quarter turn from the face's first", () => {
  const points = [
    [0, 0, 1],
    [0, 1, 0],
    [1, 0, 0],
  ] as const;
  const project = (loop: number[]) => {
    const mesh = withUVSet(makeMesh(points, [loop]));
    sphericalProjectStructured(mesh, mesh.facesSet, ORIGIN, UPRIGHT);
    sphericalProjectStructured(mesh, mesh.facesSet, ORIGIN, UPRIGHT);
    expect(sizesOf(mesh)).toEqual([3, 3, 1]);
    return uvsOf(mesh)[0];
  };
  expect(project([0, 1, 2])).toEqual([
    [0.25, 1],
    [0.25, 0.5],
    [0, 0.5],
  ]);
  expect(project([1, 2, 0])).toEqual([
    [0.25, 0.5],
    [0, 0.5],
    [0.5, 1],
  ]);
});
