/*
 * Casts rays at a single polygon and at triangle meshes placed by a matrix. The mesh tests add
 * normals and UVs step by step, and tell hits apart by distance or by a marked normal.
 */
import { expect, it } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { makeCube } from "../testing/testGeometries";
import { makeGrid } from "../testing/testMeshes";
import { rayCastExportMesh, rayCastTriangulatedGeometry } from "./rayCast";

it("hits a polygon through its own triangles or the given ones", () => {
  const [face] = makeGrid(1, 1).facesSet;
  const start = new Vector3(0.25, 0.5, 4);
  const down = new Vector3(0, 0, -2);
  const hit = new Vector3(0.25, 0.5, 0);
  expect(rayCastTriangulatedGeometry(start, down, face)).toEqual(hit);
  // Given triangles replace the face's own rather than adding to them, so the same ray misses when
  // only 0, 1, 2 is passed.
  expect(rayCastTriangulatedGeometry(start, down, face, [[0, 2, 3]])).toEqual(hit);
  expect(rayCastTriangulatedGeometry(start, down, face, [[0, 1, 2]])).toBeNull();
});

it("finds the nearest hit on a mesh, in the mesh's own space", () => {
  const geometry = makeCube();
  geometry.normals = null;
  const turned = new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), Math.PI / 2);
  const matrix = new Matrix4().compose(new Vector3(10, 0, 0), turned, new Vector3(2, 2, 2));
  // In the mesh's space the ray starts at (0.25, -5, 0.1) and runs along +y with unit length,
  // whatever the length of the world direction. It meets the cube at y = -0.5 and y = 0.5, hence
  // the distances 4.5 and 5.5.
  const cast = (min = 0, max = Number.MAX_VALUE) =>
    rayCastExportMesh(new Vector3(20, 0.5, 0.2), new Vector3(-3, 0, 0), geometry, matrix, min, max);
  // Adding 0 turns a rounded -0 into 0, which toEqual would otherwise tell apart.
  const rounded = ({ x, y, z }: Vector3) => [x, y, z].map((value) => Math.round(value * 1e6) / 1e6 + 0);

  const bare = cast();
  expect(bare.rayParam).toBeCloseTo(4.5);
  expect([bare.position, bare.normal, bare.uv].map(rounded)).toEqual([
    [0.25, -0.5, 0.1],
    [0, 0, 0],
    [0, 0, 0],
  ]);

  geometry.computeNormals();
  // Two values per vertex: i = 5 is the second value of vertex 2 and reads index 2 * 3 + 2 = 8,
  // its z.
  geometry.uvs.set(
    UV_TYPE.TEXCOORD0,
    Float32Array.from({ length: 72 }, (_, i) => geometry.vertices[Math.floor(i / 2) * 3 + 2 * (i % 2)]),
  );
  const full = cast();
  expect([full.normal, full.uv].map(rounded)).toEqual([
    [0, -1, 0],
    [0.25, 0.1, 0], // the UVs are x and z
  ]);

  expect(cast(5).rayParam).toBeCloseTo(5.5);
  expect([cast(0, 4).rayParam, cast(6).rayParam]).toEqual([Number.MAX_VALUE, Number.MAX_VALUE]);
});

it("takes the first of two triangles at one place", () => {
  const geometry = makeCube();
  geometry.mergeGeometries([makeCube(), makeCube()]);
  // The corner weights add up to 1, so a normal blended from equal values keeps them and shows
  // which half of the mesh was hit.
  geometry.normals = Float32Array.from(geometry.vertices, (_, i) =>
    i < geometry.vertices.length / 2 ? 1 : 2,
  );
  const hit = rayCastExportMesh(
    new Vector3(0.1, 0.2, 9),
    new Vector3(0, 0, -1),
    geometry,
    new Matrix4(),
    0,
    100,
  );
  expect(hit.normal.x).toBeCloseTo(1);
});
