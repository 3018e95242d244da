/*
 * Builds tiny models as text or STL, runs them through the real importers and compares the
 * `doubleSided` flag of the resulting materials. The first table imports one tetrahedron whole and
 * then with a face missing, in several formats. The second keeps to OBJ and mixes open surfaces
 * with closed ones or with faces that back each other.
 */
import { expect, test } from "vitest";
import { records, TestFbx } from "../testing/testFbx";
import { file, materialOf, TestImport } from "../testing/testImport";
import { createStl } from "../testing/testStl";

const POINTS = [0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1];
/**
 * Wound consistently, so each edge runs once in either direction and the edge sums cancel: 0→2 in
 * the first face meets 2→0 in the third.
 */
const TETRAHEDRON = [
  [0, 2, 1],
  [0, 1, 3],
  [0, 3, 2],
  [1, 2, 3],
];
const getPoint = (index: number) => POINTS.slice(3 * index, 3 * index + 3);

/**
 * Materials alternate by face, so each one's half of the tetrahedron is open and only both
 * together are closed. OBJ counts points from 1.
 */
function createObj(faces: number[][]): File {
  const statements = faces.map((face, i) => `usemtl ${i % 2}\nf ${face.map((index) => index + 1).join(" ")}`);
  const points = [0, 1, 2, 3].map((index) => `v ${getPoint(index).join(" ")}`);
  return file("a.obj", [...points, ...statements].join("\n"));
}

/**
 * A negative index ends a polygon: [0, 2, 1] becomes 0, 2, -2.
 */
function createFbx(faces: number[][], Culling: string): File {
  const fbx = new TestFbx();
  const model = fbx.add("Model", "Box", "Mesh", 0, {}, records({ Culling }));
  const PolygonVertexIndex = faces.flatMap(([a, b, c]) => [a, b, -c - 1]);
  fbx.add("Geometry", "", "Mesh", model, {}, records({ Vertices: POINTS, PolygonVertexIndex }));
  return fbx.toText();
}

const MTL = file("a.mtl", "newmtl 0\nnewmtl 1");

test.for([
  ["OBJ without materials", (faces: number[][]) => [createObj(faces)], true],
  ["OBJ of two materials", (faces: number[][]) => [createObj(faces), MTL], true],
  [
    "STL",
    (faces: number[][]) => [createStl(faces.flatMap((face) => [0, 0, 0, ...face.flatMap(getPoint)]))],
    true,
  ],
  ["FBX", (faces: number[][]) => [createFbx(faces, "CullingOff")], true],
  ["FBX that asks for one side", (faces: number[][]) => [createFbx(faces, "CullingOnCCW")], false],
] as const)(
  "an open surface shows both sides, a closed one has no need to: %s",
  async ([, create, expected]) => {
    const areDoubleSided = async (faces: number[][]) => {
      const { meshes } = await TestImport.of(...create(faces));
      return new Set(meshes.map((mesh) => materialOf(mesh).doubleSided));
    };
    expect(await areDoubleSided(TETRAHEDRON)).toEqual(new Set([false]));
    // Without its first face, the edges 0→1, 1→2 and 2→0 remain as a rim.
    expect(await areDoubleSided(TETRAHEDRON.slice(1))).toEqual(new Set([expected]));
  },
);

const ball = TETRAHEDRON.map((face, i) => `usemtl ${i % 2}\nf ${face.map((index) => index + 1).join(" ")}`);

// The triangle `1 2 4` keeps the last two objects open, as their opposed quads alone would cancel
// out. In the leaf, two of three polygons are backed, far above the tenth allowed, so its single
// mesh stays one-sided.
test.for([
  [
    "a closed object beside an open one",
    ["o ball", ...ball, "o floor\nusemtl 2\nf 1 2 4"],
    [false, false, true],
  ],
  [
    "a card with a material on each side",
    ["usemtl 0\nf 5 6 7 8\nusemtl 1\nf 8 7 6 5\nusemtl 2\nf 1 2 4"],
    [false, false, true],
  ],
  ["a leaf with two faces on an open stalk", ["f 5 6 7 8\nf 8 7 6 5\nf 1 2 4"], [false]],
] as const)(
  "sides that were modelled or can't be seen are left as they are: %s",
  async ([, faces, expected]) => {
    const points = ["0 0 0", "1 0 0", "0 1 0", "0 0 1", "5 0 0", "6 0 0", "6 1 0", "5 1 0"];
    const text = [...points.map((point) => `v ${point}`), ...faces].join("\n");
    const { meshes } = await TestImport.of(
      file("a.obj", text),
      file("a.mtl", "newmtl 0\nnewmtl 1\nnewmtl 2"),
    );
    expect(meshes.map((mesh) => materialOf(mesh).doubleSided)).toEqual(expected);
  },
);
