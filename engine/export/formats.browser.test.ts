/*
 * Exports test scenes in the various formats and reads the files back, both with readers from
 * outside the engine and with the engine's own importer. What comes back is compared with the
 * source scene by bounds, triangle counts, material values, file names or rendered pixels. One
 * renderer and its texture cache are shared by the tests, and `write` passes that cache to the
 * exporter. Textures are made in code, so the expected colours can be worked out by hand.
 */
import { unzipSync } from "fflate";
import { GifWriter } from "omggif";
import pixelmatch from "pixelmatch";
import {
  type Mesh,
  MeshBasicMaterial,
  type MeshStandardMaterial,
  OrthographicCamera,
  WebGLRenderer,
} from "three";
import { beforeAll, describe, expect, test, vi } from "vitest";
import { blobToDataUrl } from "../core/files/binary";
import { NamedBlob } from "../core/files/files";
import { type Box3, Vector3 } from "../core/math";
import type { GltfMaterial } from "../formats/gltf/gltfJson";
import { TestGltf } from "../import/testing/testGltf";
import { file, geometryOf, materialOf, TestImport } from "../import/testing/testImport";
import { describeScene } from "../loading/testing/describeScene";
import { buildEveryKind } from "../loading/testing/everyKind";
import type { TestProject } from "../loading/testing/testProject";
import type { MaterialPBR } from "../materials/materialPbr";
import type { ConfigName } from "../materials/textureSlots";
import { LinearCloner } from "../modifiers/cloners/linearCloner";
import { Twist } from "../modifiers/deformers/twist";
import { box, glowing, pbr, sphere, square } from "../render/testing/testModels";
import {
  createEnvironment,
  createTestRenderer,
  type TestImage,
  TestStage,
} from "../render/testing/testRenderer";
import { GIFTexture } from "../textures/animated/gifTexture";
import { createBlobFromImageData, getImageDataFromBlob } from "../textures/image/pixelBuffers";
import { ImageTexture } from "../textures/still/imageTexture";
import { TestApp } from "../viewer/testing/testApp";
import {
  defaultGltfOptions,
  defaultTextureSettings,
  type Export3DFormats,
  ExportGltfSettings,
  type ExportSettings,
  type ExportTextureSettings,
  ExportUSDZSettings,
} from "./exportSettings";
import {
  countUsdTriangles,
  flattenUsd,
  listMeshes,
  type MaterialValues,
  measureMaterial,
  measureModel,
  readWithThree,
} from "./testing/independentReaders";
import {
  exportScene,
  FORMATS,
  measureScene,
  readGltfJson,
  readUsdLayers,
  validateGltf,
} from "./testing/testExport";
import { addMesh, animate, buildArm, named } from "./testing/testScenes";

const renderer = createTestRenderer();
const cache = renderer.resources.textureCache;
/**
 * Exports with the shared cache and the project's own camera.
 */
const write = (project: TestProject, settings: ExportSettings) =>
  exportScene(project, settings, { cache, camera: project.camera });

/**
 * Waits for the textures to load, so that callers can measure or render straight away.
 */
async function importFiles(files: readonly NamedBlob[]): Promise<TestImport> {
  const project = await TestImport.of(...files.map(({ name, blob }) => file(name, blob)));
  await Promise.all(project.library.getAllUsedTextures().map((texture) => texture.load()));
  return project;
}

/**
 * The test of every kind of object picks its checks by these names: "Android" and "USDZ" exempt a
 * format from the comparison of materials.
 */
const FOR_AR = {
  "GLB for Android": new ExportGltfSettings("GLB", { ...defaultGltfOptions, destinationAR: "ANDROID" }),
  "USDZ for iOS": new ExportUSDZSettings("USDZ", { destinationAR: "IOS", useOnlyExportableMaterials: true }),
};

// Silences warnings and logs for the run. Vitest calls the returned function as the teardown.
beforeAll(() => {
  const spies = [vi.spyOn(console, "warn"), vi.spyOn(console, "log")].map((spy) =>
    spy.mockImplementation(() => {}),
  );
  return () => spies.map((spy) => spy.mockRestore());
});

/** Red grows to the right and green downwards. */
async function ramp(
  name: string,
  { type = "image/png", alpha = 255, size = 16 } = {},
): Promise<ImageTexture> {
  const image = new ImageData(size, size);
  // At the default size of 16, the pixel in column 1 of row 1 gets 16 for red and for green. Since
  // the two channels follow different axes, a flipped, turned or shifted image shows in the
  // colours.
  for (let i = 0; i < size * size; i++)
    image.data.set([(256 * (i % size)) / size, (256 * Math.floor(i / size)) / size, 200, alpha], 4 * i);
  const texture = new ImageTexture(await createBlobFromImageData(image, type), name);
  await texture.load();
  return texture;
}

/**
 * All 64 pixels get the same colour, so neither UVs nor filtering affect what a reader finds. The
 * colour is part of the texture's name.
 */
async function solid(...rgba: number[]): Promise<ImageTexture> {
  const image = new ImageData(8, 8);
  for (let i = 0; i < 64; i++) image.data.set(rgba, 4 * i);
  const texture = new ImageTexture(await createBlobFromImageData(image, "image/png"), `solid ${rgba}`);
  await texture.load();
  return texture;
}

/**
 * Takes the larger distance of the two corners. Both boxes go into the message, because the number
 * alone wouldn't tell which side is off.
 */
function expectBounds(actual: Box3, expected: Box3, tolerance = 0.02): void {
  const error = Math.max(actual.min.distanceTo(expected.min), actual.max.distanceTo(expected.max));
  expect(error, JSON.stringify({ actual, expected })).toBeLessThan(tolerance);
}

/**
 * The number of pixels that differ visibly. The `undefined` stands for the picture of the
 * differences, which isn't wanted.
 */
const countDifferences = (a: Uint8Array, b: Uint8Array, size: number) =>
  pixelmatch(a, b, undefined, size, size, { threshold: 0.05 });

describe("a scene with every kind of object", () => {
  let project: TestProject;

  beforeAll(async () => {
    project = buildEveryKind();
    const [color, roughness] = await Promise.all([ramp("wood", { type: "image/jpeg" }), ramp("rough")]);
    // Only slots that already have a texture get one of the generated images, so materials without
    // textures stay as they were built.
    for (const material of project.library.getAllUsedMaterials() as MaterialPBR[]) {
      if (material.colorConfig?.texture) material.colorConfig.texture = color;
      if (material.roughnessConfig?.texture) material.roughnessConfig.texture = roughness;
    }
    // Some kinds compute their meshes once they have been asked for them.
    measureScene(project);
    // `allSettled` lets the tests go on even when an object's promise is rejected.
    await Promise.allSettled(project.library.getAllRecursive().map((object) => object.waitTillReady()));
  });

  test.for(Object.entries({ ...FORMATS, ...FOR_AR }))(
    "is read by others as %s, and stays as it was",
    async ([name, settings]) => {
      // Measured before the export, to serve both as the reference for the files and as proof that
      // the scene itself didn't change.
      const expected = measureScene(project);
      const before = describeScene(project.library);
      // Catches changes that are undone again before the export ends, which the comparison of
      // descriptions before and after would miss.
      const changes = vi.fn();
      const items = [...project.library.getAllRecursive(), ...project.library.getAllUsedMaterials()];
      for (const item of items) item.sigChange.connect(changes);
      const files = await write(project, settings);
      expect(describeScene(project.library)).toEqual(before);
      expect(measureScene(project)).toEqual(expected);
      expect(changes).not.toHaveBeenCalled();

      if (settings instanceof ExportGltfSettings) expect(await validateGltf(files)).toEqual([]);
      if (settings instanceof ExportUSDZSettings)
        expect(await countUsdTriangles(files)).toBe(expected.triangles);
      // Up to eight triangles may be lost in the FBX formats; the others must match exactly.
      const read = measureModel(await readWithThree(files));
      // three drops the corners of an FBX polygon that lie on a straight edge.
      expect(expected.triangles - read.triangles).toBeOneOf(
        name.endsWith("FBX") ? [0, 1, 2, 3, 4, 5, 6, 7, 8] : [0],
      );
      expectBounds(read.bounds, expected.bounds);
      // The file may hold further materials; only those of the scene have to be among them.
      if (!/STL|USDZ|Android/.test(name))
        expect([...read.materials]).toEqual(expect.arrayContaining([...expected.materials]));
    },
  );
});

test.for(["GLB", "glTF", "USDZ", "OBJ", "DAE", "binary FBX", "text FBX"] as const)(
  "%s keeps colours, opacity, normals, UVs and images",
  async (format) => {
    const project = new TestImport();
    const printed = named("Printed");
    printed.colorConfig.texture = await ramp("my print");
    // One box has plain values and no image, the other an image, so each failure points to one of
    // the two paths.
    addMesh(project, "A", { material: named("Glass", pbr({ color: [0.2, 0.4, 0.6], opacity: 0.5 })) });
    addMesh(project, "B", { material: printed });
    const files = await write(project, FORMATS[format]);
    const [a, b] = listMeshes(await readWithThree(files)) as Mesh<Mesh["geometry"], MeshStandardMaterial>[];
    // The pattern picks GLB, glTF and USDZ, whose colour factors are linear. A component of 0.6 is
    // expected there as 0.6 ** 2.2, about 0.33, and as 0.6 in the rest.
    const gamma = /GL|gl|USD/.test(format) ? 2.2 : 1;
    expect([...a.material.color, a.material.opacity]).toEqual(
      [0.2 ** gamma, 0.4 ** gamma, 0.6 ** gamma, 0.5].map((value) => expect.closeTo(value, 2)),
    );
    if (format === "DAE") return; // it has no images
    // three fills in images after the model has been returned, so this has to wait. The 16 is the
    // default width of `ramp`.
    await expect.poll(() => (b.material.map?.image as ImageBitmap | null)?.width).toBe(16);
    expect(Object.keys(b.geometry.attributes)).toEqual(expect.arrayContaining(["normal", "uv"]));

    if (format === "USDZ") return;
    const { meshes, library } = await importFiles(files);
    // The glass box must come back without a texture and the printed one with exactly one.
    expect(meshes.map((mesh) => mesh.getActiveMaterial()?.getTextures().length)).toEqual([0, 1]);
    expectBounds(measureScene({ library }).bounds, measureScene(project).bounds);
  },
);

// Runs the export through the public API of a running viewer, and compares the material values
// that an outside reader finds with values computed from the inputs.
describe("exportFile of the API", () => {
  /** Each row fills some texture slots of a material that has a value for everything. */
  const SLOTS: Partial<Record<ConfigName, number[]>>[] = [
    {},
    { metalnessConfig: [0, 0, 150, 255] },
    { roughnessConfig: [0, 150, 0, 255] },
    { metalnessConfig: [0, 0, 150, 255], roughnessConfig: [0, 200, 0, 255] },
    { emissionConfig: [100, 200, 250, 255], ambientOcclusionConfig: [100, 100, 100, 255] },
    { colorConfig: [200, 100, 50, 255] },
    { opacityConfig: [255, 255, 255, 100] },
    { colorConfig: [200, 100, 50, 255], opacityConfig: [255, 255, 255, 100] },
  ];

  // Set on each slot that gets a texture. Its parts differ, so swapped channels would be noticed.
  const TINT = new Vector3(0.5, 1, 0.8);

  // Adds one box for each row of SLOTS and computes the values that it should show. The boxes
  // stand in the order of the rows, which later lets results be matched by index.
  async function buildMaterials(metalness: number) {
    const project = new TestImport();
    const expected: MaterialValues[] = [];
    for (const [index, slots] of SLOTS.entries()) {
      const look = pbr({ color: [0.9, 0.5, 0.2], opacity: 0.5, metalness, roughness: 0.6 });
      const material = named("Paint", look);
      material.emissionColor = new Vector3(0.3, 0.8, 0.6);
      material.emissionMultiplier = material.ambientOcclusionMultiplier = 0.5;
      for (const [slot, rgba] of Object.entries(slots)) {
        material[slot as ConfigName].texture = await solid(...rgba);
        material[slot as ConfigName].colorValue = TINT;
      }
      addMesh(project, `Box ${index}`, { material, at: [200 * index, 0, 0] });

      const near = (value: number) => expect.closeTo(value, 1.7) as number; // about two of 255 steps
      // One channel of a slot's image as a fraction. An empty slot counts as 255, which makes it 1
      // and leaves the factor alone. Green of 150 for roughness gives 0.6 * 150 / 255, about 0.35.
      const texel = (slot: ConfigName, channel: number) => (slots[slot]?.[channel] ?? 255) / 255;
      // With a texture, the tint takes the place of the material's plain colour. The image [200,
      // 100, 50] under the tint gives about 0.39, 0.39 and 0.16.
      const shown = (slot: ConfigName, value: Vector3, factor = 1) =>
        (slots[slot] ? TINT : value).toArray().map((part, i) => near(part * factor * texel(slot, i)));
      // The emission multiplier acts on linear light while these colours are encoded, so 0.5
      // becomes 0.5 ** (1 / 2.2), about 0.73. Occlusion fades towards 1 by its multiplier: red of
      // 100 gives 1 - 0.5 * (1 - 100 / 255), about 0.70.
      expected.push({
        color: shown("colorConfig", material.baseColor),
        opacity: near(0.5 * texel("opacityConfig", 3)),
        emission: shown("emissionConfig", material.emissionColor, 0.5 ** (1 / 2.2)),
        metalness: near(metalness * texel("metalnessConfig", 2)),
        roughness: near(0.6 * texel("roughnessConfig", 1)),
        occlusion: near(1 - 0.5 * (1 - texel("ambientOcclusionConfig", 0))),
      });
    }
    return { project, expected };
  }

  /** The files that the viewer's page saves. */
  async function exportFile(project: TestProject, exportFormat: Export3DFormats): Promise<NamedBlob[]> {
    // The page saves by clicking a link to an object URL. The click is replaced so that nothing is
    // downloaded, while the URL function still works and merely records the blob.
    const { app } = await TestApp.open(project);
    const createUrl = vi.spyOn(URL, "createObjectURL");
    const save = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => {});
    await app.api.exportFile({ exportFormat });
    // The mock keeps the `this` of each call, here the link, whose `download` is the file name.
    const { download } = save.mock.contexts[0] as HTMLAnchorElement;
    const blob = createUrl.mock.lastCall?.[0] as Blob;
    for (const spy of [createUrl, save]) spy.mockRestore();
    app.destroy();
    // A result of one file is saved as it is. Several come as a zip, which is unpacked so that
    // callers get a list of files either way.
    if (!download.endsWith(".zip")) return [new NamedBlob(blob, download)];
    const entries = Object.entries(unzipSync(new Uint8Array(await blob.arrayBuffer())));
    return entries.map(([name, bytes]) => new NamedBlob(new Blob([bytes.slice()]), name));
  }

  // The number is how many rows of SLOTS, from the top, are compared. Six for FBX stops before the
  // rows with an opacity image, and five for DAE also leaves out the one with a colour image.
  test.for([
    ["GLB", SLOTS.length],
    ["GLTF", SLOTS.length],
    ["USDZ", SLOTS.length],
    ["OBJ", SLOTS.length],
    // With the image of an opacity, three reads no more than the image.
    ["FBX", 6],
    ["DAE", 5],
  ] as const)("gives others the values of all materials as %s", async ([format, count]) => {
    // Only the glTF and USD formats are compared by all values; for the others colour and opacity
    // are enough.
    const isComplete = /GL|USD/.test(format);
    // Once without metalness and once with much of it, since a factor of 0 would hide what the
    // metalness image does.
    for (const metalness of [0, 0.8]) {
      const { project, expected } = await buildMaterials(metalness);
      const meshes = listMeshes(await readWithThree(await exportFile(project, format)));
      const found = await Promise.all(
        meshes.map(({ material }) => measureMaterial(material as never, isComplete)),
      );
      const pick = ({ color, opacity, ...rest }: MaterialValues) => ({
        color,
        opacity,
        ...(isComplete && rest),
      });
      expect(found.slice(0, count).map(pick)).toEqual(expected.slice(0, count).map(pick));
    }
  });
});

// The tint must be multiplied into the pixels: [200, 100, 50] times [0.5, 1, 0.8] gives [100, 100,
// 40].
test.for(["binary FBX", "text FBX"] as const)(
  "%s has the material's colours in its images, which many readers show alone",
  async (format) => {
    const project = new TestImport();
    const material = named("Paint");
    for (const slot of [material.colorConfig, material.emissionConfig]) {
      slot.texture = await solid(200, 100, 50, 255);
      slot.colorValue = new Vector3(0.5, 1, 0.8);
    }
    // At 1 the multiplier changes nothing, so the emission image must equal the colour image.
    material.emissionMultiplier = 1;
    addMesh(project, "Box", { material });
    // The first file is the FBX itself; the rest are its images.
    const [, ...images] = await write(project, FORMATS[format]);
    const pixels = await Promise.all(images.map(async ({ blob }) => (await getImageDataFromBlob(blob)).data));
    expect(pixels.map(([r, g, b]) => [r, g, b])).toEqual([
      [100, 100, 40],
      [100, 100, 40],
    ]);
  },
);

// Compares the bounds of the posed model one second into the animation, as three computes them,
// with those of the engine.
test.for([
  ["GLB", false],
  ["USDZ", false],
  ["USDZ", true],
] as const)(
  "%s poses a skin as the engine does; with another object moving: %s",
  async ([format, hasMover]) => {
    const project = buildArm();
    if (hasMover) {
      const plugin = addMesh(project, "Mover", { geometry: box(10), at: [0, 200, 0] });
      // Moves the box from 200 through 250 to 300 along y, in the same animation that drives the
      // arm. At the compared time it stands at 250.
      for (const time of [0, 1, 2])
        project.animations[0].setKeyframe(null, { plugin, path: "position_y", time, value: 200 + 50 * time });
    }
    const files = await write(project, FORMATS[format]);
    if (format === "USDZ") await countUsdTriangles(files);
    else expect(await validateGltf(files)).toEqual([]);
    // The USDZ is flattened before three reads it; the GLB goes in as it was written.
    const model = await readWithThree(format === "USDZ" ? [await flattenUsd(files)] : files);
    expectBounds(measureModel(model, 1).bounds, project.pose(1).bounds(), 0.1);
  },
);

// Puts many features into one scene and compares two renderings, since a mistake in any of them
// would show in the picture.
test("a GLB with textures, a skin, morphs, an animation and modifiers looks the same when imported again", async () => {
  const project = buildArm();
  const printed = named("Printed");
  printed.colorConfig.texture = await ramp("print");
  // An offset together with a repeat from the global mapping, so that the texture's place is part
  // of what must survive.
  printed.colorConfig.mapping.offsetYExp.cachedValue = 0.3;
  printed.globalMapping.repeatXExp.cachedValue = 2;
  printed.roughnessConfig.texture = await ramp("rough");
  const ball = sphere(40, 16);
  // Each target keeps one coordinate of every vertex and sets the other two to zero. The targets
  // go by x, z, y, and with their unequal weights a mixed-up order would change the shape.
  ball.morphTargets = [0, 2, 1].map((axis) => ({
    positions: ball.vertices.map((value, i) => (i % 3 === axis ? value : 0)),
  }));
  // Below a root, because a scene whose roots are animated is centred.
  const blob = addMesh(project, "Blob", {
    parent: project.get("Rig"),
    geometry: ball,
    material: printed,
    at: [-120, 0, 60],
  });
  blob.morphWeights = [0, 0.5, 0.25];
  // The weight goes from 0 to 1 over two seconds. The picture is taken at 1, between the
  // keyframes, so interpolation is covered too.
  for (const time of [0, 2])
    project.animations[0].setKeyframe(null, { plugin: blob, path: "morph_weight_0", time, value: time / 2 });
  // The inner call runs first and returns the cloner, which becomes the parent of the twist. The
  // block then hangs below both, so it is deformed and repeated.
  const twist = project.add(new Twist(), "Twist", project.add(new LinearCloner(), "Row"));
  addMesh(project, "Block", { geometry: box(60), material: printed, parent: twist });
  project.get("Row").setPosition(new Vector3(-150, 0, -140));

  const files = await write(project, FORMATS.GLB);
  expect(await validateGltf(files)).toEqual([]);
  // The light differs by direction, so wrong normals change the shading.
  const environment = await createEnvironment((u, v) => [0.7 - v / 2, 0.7 - v / 2, 0.2 + u / 2]);
  const images: TestImage[] = [];
  // The original and the imported copy are drawn on equal stages with the same camera and
  // environment; only the source of the objects differs.
  for (const scene of [project, await importFiles(files)]) {
    const stage = new TestStage(renderer, 128).lookAt([100, -600, 150]);
    await stage.setEnvironment(environment);
    for (const object of scene.pose(1).library.getAll()) stage.add(object);
    images.push(stage.render());
    await images.at(-1)?.save(`export-${images.length === 1 ? "before" : "after"}`);
  }
  // Guards against a hollow success: two blank pictures would also be equal. The scene must differ
  // from an empty stage in more than 500 of its 16384 pixels.
  const empty = new TestStage(renderer, 128).render();
  expect(countDifferences(images[0].data, empty.data, 128)).toBeGreaterThan(500);
  expect(countDifferences(images[0].data, images[1].data, 128)).toBeLessThan(10);
});

test.for(["GLB", "USDZ"] as const)(
  "a texture transform in %s shows in three as it does here",
  async (format) => {
    const material = glowing([1, 1, 1]);
    // `Object.assign` returns the slot itself, so `mapping` is the live object, and the lines
    // below change the material.
    const { mapping } = Object.assign(material.emissionConfig, { texture: await ramp("ramp", { size: 64 }) });
    mapping.offsetXExp.cachedValue = 0.1;
    mapping.offsetYExp.cachedValue = 0.3;
    mapping.repeatXExp.cachedValue = 0.5;
    mapping.repeatYExp.cachedValue = 0.5;
    mapping.rotationExp.cachedValue = format === "GLB" ? 0.2 : 0; // three turns USD textures the wrong way
    const project = new TestImport();
    addMesh(project, "Sheet", { geometry: square(100), material });
    const files = await write(project, FORMATS[format]);

    const model = await readWithThree(files);
    const [mesh] = listMeshes(model);
    const map = (mesh.material as MeshStandardMaterial).emissiveMap!;
    await expect.poll(() => (map.image as ImageBitmap | null)?.width).toBe(64);
    // Shows the texture alone. With no colour space on the map and linear output below, three
    // passes the stored values on without converting them.
    mesh.material = new MeshBasicMaterial({ map: Object.assign(map, { colorSpace: "" }) });
    const three = new WebGLRenderer();
    three.outputColorSpace = "srgb-linear";
    three.setSize(32, 32);
    // The view is 80 units wide and looks at the middle of a sheet of 100, so texture fills the
    // whole picture. `halfHeight: 40` gives the engine's stage the same view.
    three.render(model, new OrthographicCamera(-40, 40, 40, -40, -10, 10));
    const theirs = new Uint8Array(4 * 32 * 32);
    const gl = three.getContext();
    // Has to follow the render in the same task, because WebGL may clear the drawing buffer
    // afterwards.
    gl.readPixels(0, 0, 32, 32, gl.RGBA, gl.UNSIGNED_BYTE, theirs);
    three.dispose();

    // For GLB the imported copy must match as well, which checks the importer against the same
    // reference.
    for (const scene of format === "GLB" ? [project, await importFiles(files)] : [project]) {
      const stage = new TestStage(renderer, 32).lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 40 });
      for (const object of scene.library.getAll()) stage.add(object);
      expect(countDifferences(stage.render().data, theirs, 32)).toBe(0);
    }
  },
);

// Draws the sheet before the export and after an import of the written files, and allows no pixel
// to differ.
test.for(["OBJ", "binary FBX", "text FBX"] as const)("%s keeps a texture in its place", async (format) => {
  const material = named("Sheet");
  material.globalMapping.repeatXExp.cachedValue = 0.5;
  const { mapping } = Object.assign(material.colorConfig, { texture: await ramp("ramp", { size: 64 }) });
  mapping.offsetYExp.cachedValue = 0.3;
  mapping.repeatYExp.cachedValue = 0.4;
  mapping.rotationExp.cachedValue = format === "text FBX" ? 0 : 0.2; // only its importer could read a turn
  const project = new TestImport();
  addMesh(project, "Sheet", { geometry: square(100), material });
  const images: TestImage[] = [];
  for (const { meshes } of [project, await importFiles(await write(project, FORMATS[format]))]) {
    const { colorConfig, globalMapping } = materialOf(meshes[0]);
    // Moves the colour slot into the emission of a glowing material, so the picture shows where
    // the texture lies and light plays no part. The global mapping comes along because it also
    // moves the texture.
    const flat = Object.assign(glowing([1, 1, 1]), { globalMapping });
    flat.emissionConfig.copy(colorConfig);
    const stage = new TestStage(renderer, 32).lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 40 });
    stage.addMesh(geometryOf(meshes[0]), flat, meshes[0].getMatrix());
    images.push(stage.render());
  }
  await images[0].beside(images[1]).save(`${format} texture`);
  expect(countDifferences(images[0].data, images[1].data, 32)).toBe(0);
});

// Each material starts as glTF, which gives three and the engine the same input. The engine's
// picture is compared with three's after the import, and once more after an export and a second
// import.
test.for<[string, GltfMaterial]>([
  ["emission", { emissiveFactor: [0.5, 0.2, 0.05], pbrMetallicRoughness: { baseColorFactor: [0, 0, 0, 1] } }],
  [
    "an emissive texture",
    {
      emissiveFactor: [0.5, 1, 0.2],
      emissiveTexture: { index: 0 },
      pbrMetallicRoughness: { baseColorFactor: [0, 0, 0, 1] },
    },
  ],
  [
    "an unlit colour",
    {
      pbrMetallicRoughness: { baseColorFactor: [0.5, 0.2, 0.05, 1] },
      extensions: { KHR_materials_unlit: {} },
    },
  ],
  [
    "an unlit texture beside an emissive one",
    {
      pbrMetallicRoughness: { baseColorTexture: { index: 0 } },
      emissiveFactor: [1, 1, 1],
      emissiveTexture: { index: 1 },
      extensions: { KHR_materials_unlit: {} },
    },
  ],
])("%s looks as in three, and again after an export", async ([, material]) => {
  // One large triangle that covers the square from -1 to 1. Within that square, u runs from 0 to 1
  // and v from 1 at the bottom to 0 at the top.
  const gltf = new TestGltf([-1, -1, 0, 3, -1, 0, -1, 3, 0]);
  gltf.primitive.attributes.TEXCOORD_0 = gltf.add("VEC2", [0, 1, 2, 1, 0, -1]);
  gltf.primitive.material = 0;
  gltf.json.materials = [material];
  // Two sizes, so that a mix-up of the two textures changes the picture.
  const images = [await ramp("ramp", { size: 64 }), await ramp("other", { size: 8 })];
  gltf.json.images = await Promise.all(
    images.map(async (image) => ({ uri: await blobToDataUrl(image.getBlob()!) })),
  );
  // Texture 0 uses image 0 and texture 1 image 1, so the indices in the materials above refer
  // directly to this list.
  gltf.json.textures = images.map((_, source) => ({ source }));
  gltf.json.extensionsUsed = ["KHR_materials_unlit"];
  const files = [new NamedBlob(gltf.toGlb(), "sheet.glb")];

  const three = new WebGLRenderer();
  three.setSize(32, 32);
  const camera = new OrthographicCamera(-1000, 1000, 1000, -1000);
  // Has to be set before `lookAt`, which uses it to orient the camera.
  camera.up.set(0, 0, 1);
  camera.position.set(0, -500, 0);
  camera.lookAt(0, 0, 0);
  three.render(await readWithThree(files), camera);
  const theirs = new Uint8Array(4 * 32 * 32);
  const gl = three.getContext();
  gl.readPixels(0, 0, 32, 32, gl.RGBA, gl.UNSIGNED_BYTE, theirs);
  three.dispose();

  const project = await importFiles(files);
  for (const scene of [project, await importFiles(await write(project, FORMATS.GLB))]) {
    const stage = new TestStage(renderer, 32).lookAt([0, -500, 0], [0, 0, 0], { halfHeight: 1000 });
    for (const object of scene.library.getAll()) stage.add(object);
    const ours = stage.render().data;
    expect(Math.max(...ours.map((value, i) => Math.abs(value - theirs[i])))).toBeLessThan(5); // three has the exact sRGB curve
  }
});

// The arm's mesh comes first and has a skin, so its primitive must have no extension; the ball
// comes second and must have one.
test("compressed meshes are read back, and skins stay uncompressed", async () => {
  const project = buildArm();
  addMesh(project, "Ball", { geometry: sphere(50), at: [200, 0, 0] });
  const files = await write(
    project,
    new ExportGltfSettings("GLB", { ...defaultGltfOptions, compression: true }),
  );
  // Listed in the order in which the meshes were added.
  expect((await readGltfJson(files)).meshes?.map(({ primitives }) => "extensions" in primitives[0])).toEqual([
    false,
    true,
  ]);
  expect(await validateGltf(files)).toEqual([]);
  expectBounds(measureModel(await readWithThree(files)).bounds, project.bounds());
  expectBounds((await importFiles(files)).bounds(), project.bounds());
});

describe("images", () => {
  /** The image files of a glTF export with one material. */
  async function exportImages(material: MaterialPBR, policy: Partial<ExportTextureSettings> = {}) {
    // Validates each export on the way, so the tests below only have to look at the images.
    const project = new TestImport();
    addMesh(project, "Box", { material });
    const textureSettings = { ...defaultTextureSettings, ...policy };
    const files = await write(project, new ExportGltfSettings("GLTF", undefined, { textureSettings }));
    expect(await validateGltf(files)).toEqual([]);
    // The first two files of a glTF export aren't images.
    const images = files.slice(2);
    const pixels = await Promise.all(images.map(({ blob }) => getImageDataFromBlob(blob)));
    return {
      project,
      images,
      pixels,
      names: images.map(({ name }) => name),
      json: await readGltfJson(files),
    };
  }

  // JPEG has no alpha channel, so the joined image has to become a PNG. The 100 is the alpha of
  // the opacity ramp, found in the first pixel of the result.
  test("a JPEG colour is packed with its opacity as a PNG, also in an aligned package for iOS", async () => {
    const material = named("Leaf");
    material.colorConfig.texture = await ramp("leaf", { type: "image/jpeg" });
    material.opacityConfig.texture = await ramp("cut", { alpha: 100 });
    material.ambientOcclusionConfig.texture = await ramp("shade");
    material.ambientOcclusionMultiplier = 1;
    material.globalMapping.repeatXExp.cachedValue = 2;
    const { project, names, pixels, json } = await exportImages(material);
    expect([names, pixels[0].data[3]]).toEqual([["leaf&cut.png", "shade.png"], 100]);
    expect(json.meshes?.[0].primitives[0].attributes).toHaveProperty("TEXCOORD_1");

    const files = await write(project, FOR_AR["USDZ for iOS"]);
    await countUsdTriangles(files);
    const text = Object.values(await readUsdLayers(files)).join();
    expect(text).toContain("float inputs:opacity.connect = </Mat/M_0/T_0_diffuse.outputs:a>");
    expect(text).toContain("@textures/T_0.png@");
    // The package for iOS has neither the occlusion nor the second UV set that the glTF has.
    expect(text).not.toMatch(/inputs:occlusion|primvars:st1/);
  });

  // Three slots share one texture, but only emission has a filter. Two files are therefore
  // expected: the source for metalness and roughness, and a filtered copy for emission.
  test("slots share a file unless their filters differ, and an untouched file goes out as it came", async () => {
    const material = named("Wood");
    const texture = await ramp("wood grain", { type: "image/jpeg" });
    for (const slot of [material.metalnessConfig, material.roughnessConfig, material.emissionConfig])
      slot.texture = texture;
    material.emissionConfig.filters.saturation = 0;
    const { names, images, pixels } = await exportImages(material);
    // An equal size shows that the first file wasn't encoded again.
    expect([names, images[0].blob.size]).toEqual([
      ["wood_grain.jpg", "wood_grain 1.png"],
      texture.getBlob()?.size,
    ]);
    // Without saturation red, green and blue are equal, so the set of the first pixel's three
    // values has one member.
    expect(new Set(pixels[1].data.slice(0, 3)).size).toBe(1);
  });

  // Red textures turn blue while the export is under way. Blue starts at 0 in all twelve, so 255
  // in each exported image proves that the later content was used.
  test("textures that are replaced meanwhile go out as they are then", async () => {
    const [blue, project] = [(await solid(0, 0, 255, 255)).getBlob()!, new TestImport()];
    for (let i = 0; i < 12; i++) {
      const material = named("Screen");
      // The green part varies with the index, so no two textures are alike and twelve images come
      // out.
      const texture = await solid(255, i, 0, 255);
      material.emissionConfig.texture = texture;
      addMesh(project, `Box ${i}`, { material, at: [200 * i, 0, 0] });
      // It is loaded once before its file is made, and once then.
      vi.spyOn(texture, "load")
        .mockResolvedValueOnce()
        .mockImplementationOnce(() => texture.refreshBlob(blue).load());
    }
    const [, , ...images] = await write(project, FORMATS.glTF);
    const pixels = await Promise.all(images.map(({ blob }) => getImageDataFromBlob(blob)));
    expect(pixels.map(({ data }) => data[2])).toEqual(images.map(() => 255));
  });

  // The ramps are 16 pixels wide and come out at 4. The opaque one becomes a JPEG, while the one
  // with an alpha of 128 would lose its transparency that way.
  test("a size limit and a quality apply, and transparent images stay PNG", async () => {
    const material = named("Mixed");
    material.emissionConfig.texture = await ramp("opaque");
    material.ambientOcclusionConfig.texture = await ramp("sheer", { alpha: 128 });
    const { names, pixels } = await exportImages(material, { maxSize: 4, qualityLevel: 0.8 });
    expect([names, pixels.map(({ width }) => width)]).toEqual([
      ["opaque.jpg", "sheer.png"],
      [4, 4],
    ]);
  });

  test("a GIF goes out as the frame that it shows", async () => {
    const bytes: number[] = [];
    const gif = new GifWriter(bytes, 1, 1, { palette: [0xff0000, 0x0000ff] });
    // The numbers are places in the palette: the first frame is blue and the second red. Blue in
    // the result means that the first frame was taken.
    for (const color of [1, 0]) gif.addFrame(0, 0, 1, 1, [color], { delay: 10 });
    const material = named("Screen");
    material.emissionConfig.texture = new GIFTexture(
      new Blob([Uint8Array.from(bytes.slice(0, gif.end()))]),
      "clip.gif",
    );
    const { names, pixels } = await exportImages(material);
    expect([names, [...pixels[0].data]]).toEqual([["clip.png"], [0, 0, 255, 255]]);
  });
});

// Uses the export controller of a running viewer instead of the shared cache, and reads a pixel of
// the box before and after to show that the drawing wasn't disturbed.
test("a viewer exports with its own renderer's textures, and goes on drawing the same", async () => {
  const project = new TestImport();
  const material = named("Printed");
  material.colorConfig.texture = await ramp("print");
  animate(project, [[addMesh(project, "Box", { material }), "position_x", [0, 10]]]);
  project.camera.setPosition(new Vector3(0, 0, 400));
  const viewer = await TestApp.open(project);
  const { library, exportController } = viewer.app;
  // The reference pixel may only be read once the viewer has settled, or a later change might be
  // blamed on the export.
  await viewer.settle();
  const before = viewer.pixel(viewer.locate("Box"));
  const names = { author: "", project: "p1", projectUuid: "" };
  const request = {
    library,
    objects: library.getAll(),
    camera: null,
    animations: library.animations.getAll(),
  };
  const files = await exportController.export({ ...names, ...request, settings: FORMATS.GLB });
  expect((await readGltfJson(files)).images).toHaveLength(1);
  expect(viewer.pixel(viewer.locate("Box"))).toEqual(before);
});
