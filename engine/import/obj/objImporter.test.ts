/*
 * Imports small OBJ and MTL texts through the whole importer and compares the meshes, materials
 * and warnings that come out; the last test holds the number reader alone against `parseFloat`.
 * The models all start with the same four points. Expected coordinates and normals are those after
 * the turn to Z-up.
 */
import { expect, test, vi } from "vitest";
import { NamedBlob } from "../../core/files/files";
import { TextScanner } from "../model/textScanner";
import { file, geometryOf, materialOf, TestImport } from "../testing/testImport";
import { ObjImporter } from "./objImporter";

/**
 * A unit square, written with both kinds of line ends, a tab, an indent and extra numbers behind a
 * point, none of which may change what is read.
 */
const POINTS = "v 0 0 0\r\nv 1 0 0\nv\t1 1 0\n  v 0 1 0 0.5 0.5 0.5\n";
/**
 * The first Kd precedes any newmtl and is dropped. The rest covers a continued line, an opacity
 * above 1, an image that does not exist, and a single number that stands for all three channels.
 */
const MTL = file(
  "a.mtl",
  "Kd 0 0 0\nnewmtl red\nKd 1 \\\n 0 0\nd 1.7\nmap_Kd -s 2 2 maps\\gone.png\nnewmtl blue\nKd 0.2\n",
);
/**
 * The text has no mtllib line unless a test adds one: the MTL file is found because it lies beside
 * the model.
 */
const read = (text: string) => TestImport.of(file("a.obj", POINTS + text), MTL);

test("the faces of a group are merged by material", async () => {
  // The quad gives triangles 0 and 1 and the last face triangle 2, so red ends up with [[0, 1],
  // [2]] although blue comes between them.
  const { meshes, library } = await read(
    "o thing\nusemtl red\nf 1 2 3 4\nusemtl blue\nf 1 2 3\nusemtl red\nf 1 3 4",
  );
  expect(library.getAll()[0].getName()).toBe("thing");
  expect(
    meshes.map((mesh) => [materialOf(mesh).baseColor.toArray(), geometryOf(mesh).triangulations]),
  ).toEqual([
    [
      [1, 0, 0],
      [[0, 1], [2]],
    ],
    [[0.2, 0.2, 0.2], [[0]]],
  ]);
  // The opacity of 1.7 is clamped to 1, and 0.7 is the roughness that every material from an MTL
  // file starts with.
  expect([materialOf(meshes[0]).opacityExp.value, materialOf(meshes[0]).roughnessValue]).toEqual([1, 0.7]);
});

test("a file with a group for every face becomes one object per material", async () => {
  // 5001 groups with two materials each would make 10,002 meshes, just above the limit of 10,000.
  const faces = Array.from({ length: 5001 }, (_, i) => `g ${i}\nusemtl red\nf 1 2 3\nusemtl blue\nf 2 3 4`);
  const project = await read(faces.join("\n"));
  expect(
    project.meshes.map((mesh) => [materialOf(mesh).getName(), geometryOf(mesh).getFacesLength()]),
  ).toEqual([
    ["red", 5001],
    ["blue", 5001],
  ]);
  // The joined group has an empty name, so the file's name shows instead.
  expect(project.library.getAll()[0].getName()).toBe("a");
});

test("groups without faces are renamed, and a material outlasts its group", async () => {
  // "two" has no usemtl of its own and keeps red; blue is set before "three" begins and still
  // applies to it.
  const project = await read(
    "o x\no one\nusemtl red\nf 1 2 3\ng two\nf 1 2 3\nusemtl blue\ng three\nf 1 2 3",
  );
  expect(project.outline()).toBe("a(one, two, three)");
  expect(project.meshes.map((mesh) => materialOf(mesh).getName())).toEqual(["red", "red", "blue"]);
});

test("negative indices count back from their line, and Y becomes Z", async () => {
  // With four points read so far, -3 is the second one, and the fifth point further down must not
  // shift it. The turn takes (1, 1, 0) to (1, 0, 1).
  expect((await read("f -3 \\\n-2 -1 # last\nv 9 9 9")).points()).toEqual([
    [1, 0, 0],
    [1, 0, 1],
    [0, 0, 1],
  ]);
});

test("a face keeps its normals and UVs only when every corner has them", async () => {
  // The middle corner of the second face has no normal, and its UV index 0 is invalid because OBJ
  // counts from 1. The face therefore loses both, also at its other corners.
  const [mesh] = (await read("vn 1 0 0\nvt 0.5 0.5\nf 1/1/1 2/1/1 3/1/1\nf 1/1/1 3/0/ 4/1/1")).meshes;
  const { normals, uvs, uvIndices, vertexIndices } = geometryOf(mesh);
  // Number 10 is the Y of the second face's first corner: its computed normal points along +Z,
  // which the turn makes -Y.
  expect([normals![0], normals![10]]).toEqual([1, -1]);
  expect([...uvs.get("texCoords")!.subarray(4)]).toEqual([0.5, 0.5, 0, 0, 1, 0, 0, 1]);
  // The first face names one UV three times, so two copies are appended and it gets 0, 1 and 2.
  // The defaults of the second face follow from 3.
  expect([[...vertexIndices!], [...uvIndices.get("texCoords")!]]).toEqual([
    [0, 1, 2, 0, 2, 3],
    [0, 1, 2, 3, 4, 5],
  ]);
});

test("what is skipped or missing is reported", async () => {
  const progress = vi.fn();
  // The mtllib line names three files, two of them the same. A face needs three corners, so "f 1
  // 2" is the invalid one.
  const obj = file("a.obj", `mtllib ./a.mtl a.mtl b.mtl\n${POINTS}l 1 2\nf 1 2\nf 1 2 3`);
  await new ObjImporter().importFile(
    [new NamedBlob(MTL)],
    { file: obj, name: "a", extension: "obj" },
    progress,
  );
  // The image is reported although no face uses its material, because the MTL file is read as a
  // whole.
  expect(progress.mock.calls.filter(([, isWarning]) => isWarning).map(([text]) => text)).toEqual([
    "Line elements are not supported.",
    expect.stringContaining("1 invalid face which was skipped"),
    "Importer could not find following files:<br />b.mtl <br />gone.png",
  ]);
});

test("a material finds its images beside its own file, also where names and paths differ in encoding", async () => {
  // Writes one byte per character: "ü" becomes a byte that is not valid UTF-8, while "Ã\x84"
  // becomes the two bytes that are "Ä" in UTF-8. One file thus mixes two encodings.
  const encode = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0));
  const image = (name: string, content: string) => file(name, encode(`\x89PNG${content}`));
  const project = new TestImport();
  // An image foot/color.png also lies at the top, where it must lose to the one beside the MTL
  // file.
  const files = [
    file("lamp/lamp.obj", `mtllib tex/lamp.mtl\n${POINTS}${"AÄC".replace(/./g, "usemtl $&\nf 1 2 3\n")}`),
    file(
      "lamp/tex/lamp.mtl",
      encode(
        "newmtl A\nmap_Kd foot/color.png\nnewmtl Ã\x84\nmap_Kd shade/color.png\nnewmtl C\nmap_Kd Füße.png",
      ),
    ),
    image("foot/color.png", "?"),
    image("lamp/tex/foot/color.png", "foot"),
    image("lamp/tex/shade/color.png", "shade"),
    image("lamp/tex/füße.png", "feet"),
  ];
  await project.manager.import(files);
  const images = project.meshes.map((mesh) => materialOf(mesh).colorConfig.texture?.getBlob());
  expect(await Promise.all(images.map((blob) => blob?.text()))).toEqual(
    ["foot", "shade", "feet"].map((content) => expect.stringContaining(content)),
  );
});

test("hundreds of models with materials of their own are read in time", { timeout: 30_000 }, async () => {
  // Every model goes through all 200 MTL files, which would be 40,000 readings if the parsed files
  // were not kept for the next model.
  const models = Array.from({ length: 200 }, (_, i) => {
    const names = Array.from({ length: 20 }, (_, j) => `m${i}-${j}`);
    const materials = names.map((name) => `newmtl ${name}\nKd 1 0 0\nmap_Kd maps/${i}.png\n`);
    return [
      file(`${i}.obj`, `mtllib ${i}.mtl\n${POINTS}usemtl ${names[7]}\nf 1 2 3`),
      file(`${i}.mtl`, materials.join("")),
      file(`maps/${i}.png`, "\x89PNG"),
    ];
  });
  const start = performance.now();
  const { meshes } = await TestImport.of(...models.flat());
  expect(meshes.map((mesh) => materialOf(mesh).getName())).toEqual(models.map((_, i) => `m${i}-7`));
  expect(performance.now() - start).toBeLessThan(15_000);
});

test.for([
  "-2.",
  "+.5e1",
  "2.E-3",
  "3.1+e2",
  "1e",
  "1e-40",
  "0.1234567890123",
  `1${"0".repeat(35)}`,
  "-",
  "x",
])("%s is read as parseFloat reads it", (text) => {
  // `toBe` takes NaN as equal to NaN, which "-" and "x" give. 1e-40 and the number with 35 zeros
  // exceed the scanner's own arithmetic and take its `parseFloat` path.
  expect(new TextScanner(new TextEncoder().encode(text)).readNumber()).toBe(Number.parseFloat(text));
});
