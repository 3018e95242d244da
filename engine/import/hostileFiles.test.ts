/*
 * Checks that damaged, contradictory or oversized files end in a clear import error or a usable
 * result. Small helpers build a valid glTF or FBX document and let a test spoil one detail of it.
 * A table pairs such files with the expected messages, a second test cuts and garbles valid files
 * at random, and the others cover content that is merely left out and polygons that are slow to
 * triangulate. The console is silenced during each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ErrorImport } from "../core/errors";
import { MersenneTwister } from "../core/math/mersenneTwister";
import { records, TestFbx } from "./testing/testFbx";
import { TestGltf } from "./testing/testGltf";
import { file, TestImport } from "./testing/testImport";
import { createStl } from "./testing/testStl";

/**
 * The result of the callback is ignored, so a test can pass a bare expression such as
 * Object.assign.
 */
function glb(change: (gltf: TestGltf) => unknown): File {
  const gltf = new TestGltf();
  change(gltf);
  return gltf.toGlb();
}

/**
 * Returns the document and not a file, since the tests choose between text and binary.
 */
function fbx(change: (document: TestFbx) => unknown): TestFbx {
  const document = new TestFbx();
  change(document);
  return document;
}

/** Every node lists the next one that many times. */
const chain = (length: number, times: number) =>
  glb(({ json }) => {
    // With two references each, the last of 60 nodes is reached on 2 ** 59 paths, although the
    // file is short. With one reference only the depth grows.
    json.nodes = Array.from({ length }, (_, i) =>
      i < length - 1 ? { children: Array(times).fill(i + 1) } : { mesh: 0 },
    );
  });

/**
 * The order counts: tests below take the first entry as a GLB and the second as a binary FBX, and
 * give them wrong names or cut them.
 */
const VALID = [
  glb((gltf) => gltf.animate(0, "translation", [0, 1], [0, 0, 0, 1, 1, 1])),
  fbx((document) => document.addMesh("Box")).toBinary(),
  fbx((document) => document.addMesh("Box")).toText(),
  file("a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nv 1 1 0\nvt 0 0\nvn 0 0 1\ng a\nf 1/1/1 2/1/1 4/1/1 3/1/1\n"),
  createStl(),
];

beforeEach(() => {
  for (const method of ["debug", "warn", "error"] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

// The first item is only a part of the message, as toThrow looks for a substring.
test.for<[string, File]>([
  ["Not a real .glb file.", file("a.glb", "")],
  ["Not a real .fbx file.", file("a.fbx", VALID[0])],
  ["The file a.gltf is corrupted", file("a.gltf", VALID[1])],
  ["No face found.", file("a.obj", VALID[0])],
  ["No face found.", file("a.stl", new Blob([createStl(), " "]))],
  ["The GLB file is corrupted: it ends too early.", file("a.glb", VALID[0].slice(0, -4))],
  ["Trying to import gltf version 1.0.", file("a.gltf", '{"asset":{"version":"1.0"}}')],
  ["File ../../etc/passwd not found.", new TestGltf().toGltf("../../etc/passwd")],
  ["beyond the end of its buffer", glb(({ json }) => Object.assign(json.accessors[0], { count: 2e9 }))],
  [
    "implausible size",
    glb(({ json }) => Object.assign(json.accessors[0], { count: 6e6, bufferView: undefined })),
  ],
  ["refers to accessor 7", glb(({ primitive }) => Object.assign(primitive, { indices: 7 }))],
  [
    "index out of range",
    glb((gltf) => Object.assign(gltf.primitive, { indices: gltf.add("SCALAR", Uint8Array.of(0, 1, 3)) })),
  ],
  ["corrupted vertices (Import)", new TestGltf([0, 0, 0, 1, 0, 0, 0, 1, Number.NaN]).toGlb()],
  ["corrupted vertices (Import)", new TestGltf([0, 0, 0, 1, 0, 0, 0, 1, Number.POSITIVE_INFINITY]).toGlb()],
  ["its own ancestor", glb(({ json }) => Object.assign(json.nodes[0], { children: [0] }))],
  ["nested too deeply", chain(20_000, 1)],
  ["repeats its objects too often", chain(60, 2)],
  [
    "implausible size",
    glb((gltf) => {
      // The skinned mesh is listed 2000 times and has 2000 joints, so 2000 * 2000 = 4 million
      // joints would have to be set up, from only 2000 matrices in the file.
      const joints = Array(2000).fill(0);
      gltf.json.skins = [{ joints, inverseBindMatrices: gltf.add("MAT4", new Float32Array(16 * 2000)) }];
      gltf.json.nodes = [{ children: Array(2000).fill(1) }, { mesh: 0, skin: 0 }];
    }),
  ],
  ["longer than the file", file("a.fbx", "FBXVersion: 7400\nVertices: *4000000000 { a: 1 }")],
  ["nested too deeply", file("a.fbx", `FBXVersion: 7400\n${"A: {".repeat(1e5)}`)],
  ["it ends too early", file("a.fbx", VALID[1].slice(0, 400))],
  [
    "its own ancestor",
    fbx((document) => {
      // The mesh and Child become each other's parent. The link to Root gives the mesh a way to
      // the top as well, so that the loop can be reached from there.
      const mesh = document.addMesh("A");
      document.link(mesh, document.add("Model", "Child", "Null", mesh));
      document.link(mesh, document.add("Model", "Root", "Null", 0));
    }).toText(),
  ],
  [
    "index out of range",
    fbx((document) => document.addMesh("A", {}, { PolygonVertexIndex: [0, 1, -2e9] })).toText(),
  ],
  ["linearly independent", fbx(({ settings }) => Object.assign(settings, { UpAxis: 2 })).toText()],
  ["Vertex index out of range.", file("a.obj", "v 0 0 0\nf 1 1 99999999999")],
  ["Invalid coordinates of a vertex:<br /> ( 1, NaN, 3 )", file("a.obj", "v 1 <b> 3\nf 1 1 1")],
  ["Invalid indices for a vertex:<br /> ( NaN, 0, NaN )", file("a.obj", "v 0 0 0\nvt 0 0\nf 1 1 0/1")],
])("$0", async ([message, hostile]) => {
  // The project already holds a part, so the test also shows that a failed import leaves earlier
  // content alone.
  const project = await TestImport.of(createStl());
  await expect(project.manager.import([hostile])).rejects.toThrow(message);
  expect([project.outline(), project.animations]).toEqual(["part", []]);
});

test("a model imports without an animation of a million weights, or an image that isn't Base64", async () => {
  // The character @ isn't in the Base64 alphabet, so this content can't be decoded.
  const video = records({ Filename: "a.png", Content: "@" });
  const project = await TestImport.of(
    glb((gltf) => {
      gltf.animate(0, "weights", [0], [0]);
      // The accessor of the weights now claims a million numbers without a buffer view, so the
      // file itself stays tiny.
      Object.assign(gltf.json.accessors[2], { count: 1e6, bufferView: undefined });
    }),
    fbx((document) => [document.addMesh("Box"), document.add("Video", "", "Clip", null, {}, video)]).toText(),
  );
  expect([project.meshes.length, project.animations.length]).toEqual([2, 0]);
});

test.for(VALID)("$name, cut or garbled, imports or fails with an import error", async (valid) => {
  // The fixed seed makes each run garble the same bytes, so a failure can be repeated.
  const random = new MersenneTwister(1);
  const pick = (count: number) => Math.floor(random.random() * count);
  for (let round = 0; round < 150; round++) {
    // Every third round cuts the file at a random length. The others keep its full length and
    // replace one or two bytes below.
    const bytes = new Uint8Array(
      await valid.slice(0, round % 3 === 0 ? pick(valid.size) : undefined).arrayBuffer(),
    );
    // The new byte is 255, an ASCII digit or any value. A digit often leaves a text file readable,
    // so that the wrong number gets past the parser to later steps.
    for (let i = round % 3; i > 0; i--) bytes[pick(bytes.length)] = [255, 48 + pick(10), pick(256)][pick(3)];
    const project = new TestImport();
    // Both handlers go into one call of then, so a failed expectation in the first isn't taken for
    // an import error by the second. After an error the project must still be empty.
    await project.manager.import([file(valid.name, bytes)]).then(
      () => expect(project.points().flat().every(Number.isFinite)).toBe(true),
      (error) => expect([error instanceof ErrorImport, project.outline()]).toEqual([true, ""]),
    );
  }
});

test("a file of polygons that cross themselves isn't triangulated for minutes", {
  timeout: 30_000,
}, async () => {
  // As 1009 is prime and i stays below it, no two points share an x. From one point to the next x
  // jumps by 153 or 856, so the outline crosses itself again and again.
  const points = Array.from({ length: 1000 }, (_, i) => `v ${(i * 7919) % 1009} ${(i * 104_729) % 997} 0`);
  const face = `\nf ${points.map((_, i) => i + 1).join(" ")}`;
  const [mesh] = (await TestImport.of(file("a.obj", points.join("\n") + face.repeat(600)))).meshes;
  // A polygon of n corners gives n - 2 triangles, so 1000 corners give 998, also when its edges
  // cross.
  expect(mesh.geometry.getStats().faceCount).toBe(600 * 998);
});
