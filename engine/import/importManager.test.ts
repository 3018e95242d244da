/*
 * Runs the import from file names to the finished outline of a project, with small files built in
 * memory. The first tests check the choice of files, the lookup of side files and the reading of
 * units by themselves. The later ones send blobs through the manager and compare what the project
 * holds afterwards, which also shows that failed and aborted imports add nothing.
 */
import { strToU8, type Zippable, zipSync } from "fflate";
import { afterEach, expect, test, vi } from "vitest";
import { NamedBlob } from "../core/files/files";
import { makeCube } from "../geometry/testing/testGeometries";
import { QeltImportType } from "../loading/load/importType";
import { serialize } from "../serialization/geometry/geometryFormat";
import { filterFiles } from "./filterFiles";
import { SUPPORTED_IMPORT_EXTENSIONS } from "./importRoutes";
import { getUnitsFromString } from "./model/importerBase";
import { SideFiles } from "./model/sideFiles";
import { TestGltf } from "./testing/testGltf";
import { file, geometryOf, materialOf, TestImport } from "./testing/testImport";
import { createStl } from "./testing/testStl";

/**
 * The blobs are empty because these tests depend on names alone. Names are split at spaces, so
 * none may contain one.
 */
const named = (names: string) => names.split(" ").map((name) => new NamedBlob(new Blob(), name));
/**
 * The archive is packed from a project that has just imported an STL, which is where the outline
 * "part" below comes from.
 */
const createArchive = async () =>
  file("scene.QELT3", await (await TestImport.of(createStl())).pack(), "application/zip");

afterEach(() => vi.restoreAllMocks());

test("models, scenes and projects are imported whatever comes with them", () => {
  const extensions =
    "svg gltf gltf2 fbx glb stl obj hdr exr usdz step stp iges igs qelt3 project qeltexport ply splat";
  // A set keeps the order of insertion, so this also pins the order of the routes. Geometry and
  // texture extensions are filtered out there and must not appear.
  expect([...SUPPORTED_IMPORT_EXTENSIONS].join(" ")).toBe(extensions);
});

test.for([
  ["scene.glb photo.png", "scene/glb"],
  ["photo.png notes.txt a.b.JPG", "photo/png a.b/jpg"],
  ["Model.GLB part.geometry.bin chair.geometry", "Model/glb part/geometry chair/geometry"],
  ["a.3ds photo.png", ""],
])("of %s, it loads %s", ([names, expected]) => {
  const { filesToLoad } = filterFiles(named(names));
  // Next to a model, photo.png is a side file and isn't loaded by itself; without one, pictures
  // are loaded and notes.txt is dropped. Extensions come out in lower case, and
  // "part.geometry.bin" counts as "geometry".
  expect(filesToLoad.map(({ name, extension }) => `${name}/${extension}`).join(" ")).toBe(expected);
});

test.for([
  ["wood.png", "darkwood.png tex/wood.png", "tex/wood.png"],
  ["./tex/wood.png", "old/wood.png a/tex/wood.png", "a/tex/wood.png"],
  ["C:\\maps\\wood.png", "tex/wood.png", "tex/wood.png"],
  ["D:\\maps\\foot\\wood.png", "tex/shade/wood.png tex/foot/wood.png", "tex/foot/wood.png"],
  ["w%C3%B6od.png", "wöod.png", "wöod.png"],
  ["wood.png", "darkwood.png", "darkwood.png"],
  ["../../100%", "wood.png", undefined],
  ["..", "wood.png", undefined],
  ["wood.png", "wood.png tex/wood.png lamp/wood.png", "lamp/wood.png"],
  ["../wood.png", "lamp/wood.png wood.png", "wood.png"],
  ["tex/wood.png", "lamp/wood.png old/tex/wood.png tex/wood.png", "tex/wood.png"],
  ["wood.png", "tex/wood.png lamp/maps/wood.png", "lamp/maps/wood.png"],
  ["Wood.PNG", "lamp/wood.png lamp/Wood.PNG", "lamp/Wood.PNG"],
  ["Wood.PNG", "tex/Wood.PNG lamp/wood.png", "lamp/wood.png"],
  ["wo\u0308od.png", "darkwood.png w\u00f6od.png", "w\u00f6od.png"],
] as const)("lamp/lamp.obj refers to %s, and among %s finds its file", ([reference, names, expected]) => {
  // References start from the folder of the OBJ file, so "../wood.png" means the file at the top
  // and not lamp/wood.png. A whole name beats a mere ending: darkwood.png is taken just where no
  // wood.png exists. The folder counts more than the case of letters, which decides between two
  // files in lamp.
  expect(new SideFiles(named(names)).findFileCandidate(reference, "lamp/lamp.obj")?.name).toBe(expected);
});

test("units are found in comments", () => {
  // The colon form yields an empty string, while "=" and "-" lead to a unit, and "meters" is
  // shortened to "m".
  expect(["# units: mm", "#units=cm", "unit-in", "units=meters"].map(getUnitsFromString)).toEqual([
    "",
    "cm",
    "in",
    "m",
  ]);
});

test.for(Object.values(QeltImportType))("a project archive goes to the loader in mode %i", async (mode) => {
  const project = new TestImport();
  const result = await project.manager.import([await createArchive()], mode);
  // The part is in the project although the result lists no objects, because the loader fills the
  // library itself.
  expect([project.outline(), result.objects]).toEqual(["part", []]);
});

test("a ZIP archive is unpacked, and the model finds its buffer in it", async () => {
  const gltf = new TestGltf();
  // The reference leads out of the archive on purpose; the buffer at data/chair.bin must still be
  // found.
  const text = new Uint8Array(await gltf.toGltf("../data/chair.bin").arrayBuffer());
  const archive = zipSync({
    "__MACOSX/._chair.gltf": new Uint8Array(9),
    "._chair.gltf": new Uint8Array(9),
    "chair.gltf": text,
    "data/chair.bin": gltf.bytes,
  });
  // The second file isn't a ZIP archive at all. The import succeeds because its name gets it
  // skipped before anything is unpacked.
  const files = [file("a.zip", archive, "application/zip"), file("._a.zip", "?", "application/zip")];
  expect((await TestImport.of(...files)).outline()).toBe("chair");
});

test("models with side files of the same names each get their own", async () => {
  // Nine numbers make three points, and the height is the y of the third, at index 7.
  const gltf = (height: number) => new TestGltf([0, 0, 0, 1, 0, 0, 0, height, 0]);
  const createEntries = async (height: number, color: string) => ({
    "lamp.gltf": new Uint8Array(await gltf(height).toGltf("lamp.bin").arrayBuffer()),
    "lamp.bin": gltf(height).bytes,
    "lamp.obj": strToU8("mtllib lamp.mtl\nusemtl paint\nv 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3"),
    "lamp.mtl": strToU8(`newmtl paint\nKd ${color}`),
  });
  const low = await createEntries(1, "1 0 0");
  const tall = await createEntries(2, "0 0 1");
  const zip = (name: string, entries: Zippable) => file(name, zipSync(entries), "application/zip");
  // Here the folders low and tall keep equal names apart; in the next import the paths are
  // identical and just the archives differ.
  const inFolders = await TestImport.of(zip("both.zip", { low, tall }));
  const inArchives = await TestImport.of(zip("low.zip", low), zip("tall.zip", tall));
  for (const { meshes } of [inFolders, inArchives]) {
    // Each set gives its glTF mesh first and its OBJ mesh second, so meshes 0 and 2 carry the
    // heights, 1 and 3 the paint. A mix-up of side files would repeat a height or a color.
    const heights = [meshes[0], meshes[2]].map((mesh) => geometryOf(mesh).vertices[7]);
    const colors = [meshes[1], meshes[3]].map((mesh) => materialOf(mesh).baseColor.toArray());
    expect([heights, colors]).toEqual([
      [1, 2],
      [
        [1, 0, 0],
        [0, 0, 1],
      ],
    ]);
  }
});

test("a geometry file becomes a mesh", async () => {
  const { bin } = serialize(makeCube());
  const project = await TestImport.of(file("cube.geometry.bin", bin!));
  // Six sides of two triangles each make 12.
  expect(geometryOf(project.meshes[0]).getFacesLength()).toBe(12);
});

test("formats that can't be read are reported, not thrown", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await TestImport.of(file("a.abc", ""), file("b.xyz", ""));
  await TestImport.of(file("a.3ds", ""));
  // Two unknown formats in one import share one message. The list holds a single call, so a.3ds
  // causes no error, just the warning below.
  expect(error.mock.calls).toEqual([
    ["We do not support import of <strong>abc</strong>, <strong>xyz</strong> file formats"],
  ]);
  expect(warn).toHaveBeenLastCalledWith("    - a.3ds");
});

test.for([
  [file("a.usdz", ""), 'Loader: no importer for extension "usdz"'],
  [file("a.project", "{}"), "There is something wrong with your file. Error: The imported file was old."],
  [file("a.qelt3", "PK"), "There is something wrong with your file. Error: The project archive is damaged"],
  [file("a.geometry", ""), "There is something wrong with your geometry."],
  [file("a.hdr", "#?"), "HDR file failed to load"],
  [file("a.zip", "PK", "application/zip"), "The archive a.zip can't be unpacked"],
] as const)("a failure adds none of the files: $1", async ([broken, message]) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const project = new TestImport();
  // The STL is valid and comes first, yet it must not show up in the outline: one broken file
  // keeps back the whole import.
  await expect(project.manager.import([createStl(), broken])).rejects.toThrow(message);
  expect(project.outline()).toBe("");
});

test("an aborted import leaves the library alone", async () => {
  // The two sources cover both ways into the library: the project loader and the manager's own
  // adding at the end.
  for (const source of [await createArchive(), createStl()]) {
    const [project, controller] = [new TestImport(), new AbortController()];
    const read = source.arrayBuffer.bind(source);
    // Aborts as soon as the bytes have been read, so the import is already under way and has to
    // notice it at a later check. The bound original is needed because this property now hides the
    // method.
    source.arrayBuffer = () => read().finally(() => controller.abort());
    await expect(project.manager.import([source], undefined, controller.signal)).rejects.toMatchObject({
      name: "AbortError",
    });
    expect(project.outline()).toBe("");
  }
});

test("an importer that can't be downloaded is not blamed on the file", async () => {
  // The importer is fetched by a dynamic import, so a mock registered at this point still takes
  // effect. Restoring spies doesn't remove a module mock, hence the unmock at the end.
  vi.doMock("./stl/stlImporter", () => Promise.reject(new TypeError("Failed to fetch")));
  const importing = new TestImport().manager.import([file("chair.stl", "solid")]);
  await expect(importing).rejects.toThrow("Check your connection");
  vi.doUnmock("./stl/stlImporter");
});
