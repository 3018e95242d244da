/*
 * Measures how fast the engine imports OBJ, STL and FBX against the loaders of three, all on one
 * torus of a million triangles. The arrays of the torus are built once when the module loads, and
 * a function for each format turns them into a file in memory. The file is made before the clock
 * starts, and both readers then get the same one. A reported ratio below 1 means that ours is
 * faster.
 */
import { FBXLoader } from "three/examples/jsm/loaders/FBXLoader.js";
import { OBJLoader } from "three/examples/jsm/loaders/OBJLoader.js";
import { STLLoader } from "three/examples/jsm/loaders/STLLoader.js";
import { record, records, TestFbx } from "../engine/import/testing/testFbx";
import { geometryOf, TestImport } from "../engine/import/testing/testImport";
import { createStl } from "../engine/import/testing/testStl";
import { compareTimes } from "./support/compareTimes";
import { makeGeometry, makeTorus } from "./support/torus";

const TRIANGLES = 1_000_000;

const torus = makeTorus(TRIANGLES);
const { positions, uvs, indices } = torus;
/** Any unit vectors will do. */
const normals = positions.map(
  (value, i) => value / Math.hypot(...positions.slice(i - (i % 3), i - (i % 3) + 3)),
);
/**
 * Six indices hold the two triangles of a quad. With triangles a b c and a c d, places 0, 1, 2 and
 * 5 give its outline a b c d.
 */
const quads = Array.from({ length: indices.length / 6 }, (_, quad) =>
  [0, 1, 2, 5].map((k) => indices[6 * quad + k]),
);

function createObj(): File {
  const lines = (keyword: string, values: number[], width: number) =>
    Array.from({ length: values.length / width }, (_, i) => {
      const numbers = values.slice(width * i, width * (i + 1)).map((value) => value.toFixed(6));
      return `${keyword} ${numbers.join(" ")}\n`;
    }).join("");
  // OBJ counts from 1, so index 0 becomes 1/1/1. One index serves for position, UV and normal,
  // because the three lists run in parallel.
  const faces = quads.map(
    (quad) => `f ${quad.map((index) => `${index + 1}/${index + 1}/${index + 1}`).join(" ")}\n`,
  );
  return new File(
    [lines("v", positions, 3), lines("vt", uvs, 2), lines("vn", normals, 3), faces.join("")],
    "torus.obj",
  );
}

function createFbx(): File {
  const layer = (name: string, reference: string, arrays: Record<string, ArrayLike<number>>) =>
    record(
      name,
      [0],
      records({ MappingInformationType: "ByPolygonVertex", ReferenceInformationType: reference, ...arrays }),
    );
  const corners = Int32Array.from(quads.flat());
  // Direct normals are stored for each corner rather than each vertex: value 7 belongs to corner 2
  // and is the y of the normal of that corner's vertex.
  const Normals = Float64Array.from(
    { length: 3 * corners.length },
    (_, i) => normals[3 * corners[Math.floor(i / 3)] + (i % 3)],
  );
  const fbx = new TestFbx();
  // FBX marks the end of a polygon by the complement of its last index, so a quad 4 5 9 8 is
  // stored as 4 5 9 -9.
  fbx.addMesh(
    "Torus",
    {},
    { Vertices: positions, PolygonVertexIndex: corners.map((index, i) => (i % 4 === 3 ? ~index : index)) },
    [
      layer("LayerElementNormal", "Direct", { Normals }),
      layer("LayerElementUV", "IndexToDirect", { UV: uvs, UVIndex: corners }),
    ],
  );
  return fbx.toBinary();
}

function createTorusStl(): File {
  const { vertices, normals } = makeGeometry(torus);
  // A triangle takes 12 numbers, the normal of its first corner and then three positions. Number
  // 17 is k = 5 of triangle 1, which reads vertices[11].
  const getNumber = (triangle: number, k: number) =>
    k < 3 ? normals![9 * triangle + k] : vertices[9 * triangle + k - 3];
  return createStl(
    Float32Array.from({ length: 4 * indices.length }, (_, i) => getNumber(Math.floor(i / 12), i % 12)),
  );
}

const READERS: [format: string, create: () => File, readWithThree: (file: File) => Promise<unknown>][] = [
  ["OBJ", createObj, async (file) => new OBJLoader().parse(await file.text())],
  ["STL", createTorusStl, async (file) => new STLLoader().parse(await file.arrayBuffer())],
  ["FBX", createFbx, async (file) => new FBXLoader().parse(await file.arrayBuffer(), "")],
];

/** Ours is the whole import, up to the object in a scene library. */
export async function run(report: (name: string, value: string) => void): Promise<void> {
  for (const [format, create, readWithThree] of READERS) {
    const file = create();
    const read = async () => {
      // A reader that drops faces or leaves quads whole would look fast, so a wrong count ends the
      // run before this format is reported.
      const count = geometryOf((await TestImport.of(file)).meshes[0]).getFacesLength();
      if (count !== TRIANGLES) throw new Error(`The ${format} file gave ${count} triangles`);
    };
    const [ours, theirs] = await compareTimes([read, () => readWithThree(file)]);
    report(`read ${format} against three`, (ours / theirs).toFixed(2));
    report(`read ${format}`, `${ours.toFixed(0)} ms`);
  }
}
