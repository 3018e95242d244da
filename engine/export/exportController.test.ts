/*
 * Tests the exporters from the outside: a test builds a small scene, exports it and then looks at
 * the text or JSON of the files, or imports them again and compares the result with the scene. The
 * scene lives in `project`, which is new for each test and which the helpers read when they are
 * called, so a test may also replace it. Scenes are in millimetres with z up, while glTF and USDZ
 * come out in metres with y up, which explains many of the expected numbers.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { Box3, Quaternion, Vector3 } from "../core/math";
import { TestGltf } from "../import/testing/testGltf";
import { file, TestImport } from "../import/testing/testImport";
import type { MaterialPBR } from "../materials/materialPbr";
import { GaussianSplatObject } from "../objects/splats/gaussianSplatObject";
import { allocateSplats } from "../objects/splats/splatData";
import { createTestFont } from "../objects/text/testing/testFont";
import { Text3D } from "../objects/text/text3D";
import { box, pbr } from "../render/testing/testModels";
import { EmptyObject } from "../scene/groups/emptyObject";
import { DirectionalLight } from "../scene/lights/directionalLight";
import { RectangleLight } from "../scene/lights/rectangleLight";
import { SpotLight } from "../scene/lights/spotLight";
import { BoneObject } from "../scene/meshes/boneObject";
import { BufferObject } from "../scene/meshes/bufferObject";
import { ExportController } from "./exportController";
import {
  defaultGltfOptions,
  type ExportGltfOptions,
  ExportGltfSettings,
  ExportSettings,
  ExportUSDZSettings,
} from "./exportSettings";
import { convertMaterialToExportData } from "./model/convertMaterial";
import { ExportHeaderData } from "./model/exportData";
import { processObjects } from "./model/processObjects";
import { ExporterStl } from "./stl/exporterStl";
import {
  bytesOf,
  exportScene,
  FORMATS,
  readGltfJson,
  readUsdLayers,
  validateGltf,
} from "./testing/testExport";
import { addMesh, animate, buildArm, named } from "./testing/testScenes";
import { sizeCheck } from "./usdz/exporterUsdz";

/**
 * Four digits accept a difference below 0.00005, fine enough to tell a scale of 0.001 from -0.001.
 */
const near = (...values: number[]) => values.map((value) => expect.closeTo(value, 4));
const glb = (options: Partial<ExportGltfOptions>) =>
  new ExportGltfSettings("GLB", { ...defaultGltfOptions, ...options });

let project: TestImport;
beforeEach(() => {
  // The warnings are silenced by a spy, which the test of the size limit also questions.
  project = new TestImport();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

/**
 * Both arguments may be left out. Going through this helper also runs the validator, which must
 * return an empty list, so each caller tests that as well.
 */
async function exportGltf(...args: [settings?: ExportSettings, request?: Parameters<typeof exportScene>[2]]) {
  const files = await exportScene(project, args[0] ?? FORMATS.GLB, args[1]);
  expect(await validateGltf(files)).toEqual([]);
  return readGltfJson(files);
}

/**
 * Reads only the first file, which is enough for formats that put everything into one.
 */
const exportText = async (settings: ExportSettings) => (await exportScene(project, settings))[0].blob.text();

test.each(["GLB", "OBJ", "binary FBX"] as const)("%s keeps every colour to the step", async (format) => {
  // Three steps go into each colour, so 86 boxes cover all 256. The last box would need 256 and
  // 257, which are capped at 255.
  for (let step = 0; step < 256; step += 3) {
    const color = [step, step + 1, step + 2].map((value) => Math.min(value, 255) / 255) as [
      number,
      number,
      number,
    ];
    addMesh(project, `Box ${step}`, { material: named(`Color ${step}`, pbr({ color })) });
  }
  const files = await exportScene(project, FORMATS[format]);
  const imported = await TestImport.of(...files.map(({ name, blob }) => file(name, blob)));
  const getColors = ({ meshes }: TestImport) =>
    meshes.map((mesh) => (mesh.getActiveMaterial() as MaterialPBR).baseColorInput);
  // The comparison has no tolerance: a format that writes too few digits fails here.
  expect(getColors(imported)).toEqual(getColors(project));
});

describe("glTF", () => {
  test("needs a material", async () => {
    await expect(exportScene(project, FORMATS.GLB, { objects: [new BufferObject(box(10))] })).rejects.toThrow(
      "There are no materials in the scene",
    );
  });

  test("shares geometry, but for AR unlinks, unmirrors and renames, without touching the scene's material", async () => {
    const shared = { geometry: box(10), material: named("Cube") };
    addMesh(project, "Cube", shared);
    addMesh(project, "Cube", shared).setScale(new Vector3(-1, 1, 1));
    const plain = await exportGltf();
    // The two meshes refer to the same three accessors. For AR, below, each has its own, which
    // makes six.
    expect([plain.meshes?.length, plain.accessors?.length, plain.materials?.length]).toEqual([2, 3, 1]);
    expect([plain.extensionsUsed, plain.extensionsRequired]).toEqual([["KHR_texture_transform"], undefined]);

    const { nodes = [], materials = [], accessors } = await exportGltf(glb({ destinationAR: "ANDROID" }));
    // Nodes and materials are listed together, because for AR a name may not occur twice even
    // across the two kinds.
    expect([...nodes, ...materials].map(({ name }) => name)).toEqual(["Cube", "Cube1", "Cube0", "Cube2"]);
    // The second cube was mirrored by a scale of -1 and now has a positive one. The material in
    // the scene must still be called "Cube".
    expect([nodes[1].scale, accessors?.length, shared.material.getName()]).toEqual([
      near(0.001, 0.001, 0.001),
      6,
      "Cube",
    ]);
  });

  test("puts animated objects under a centring group", async () => {
    animate(project, [[addMesh(project, "Box", { at: [20, 30, 50] }), "position_x", [20, 40]]]);
    const { nodes, animations } = await exportGltf();
    // The box's centre (20, 30, 50) is (0.02, 0.05, -0.03) in the file. The group takes back x and
    // z but not the height, as the box, 100 high, already stands on the ground.
    expect(nodes).toMatchObject([
      { name: "Group", translation: near(-0.02, 0, 0.03), children: [1] },
      { name: "Box" },
    ]);
    // The animation moves node 1, the box, and not the group, so the centring doesn't disturb its
    // keys.
    expect(animations).toMatchObject([
      { name: "Move", channels: [{ target: { node: 1, path: "translation" } }] },
    ]);
  });

  test("places an object by parents that aren't exported, at the scale of the settings", async () => {
    const parent = project.add(new EmptyObject());
    parent.setPosition(new Vector3(0, 0, 100));
    const settings = new ExportGltfSettings("GLB", undefined, {
      applyParentMatrix: true,
      unitScale: 10,
      scaleFactor: 0.5,
    });
    const { nodes } = await exportGltf(settings, { objects: [addMesh(project, "Box", { parent })] });
    // The parent's height of 100 becomes 100 × 0.001 × 10 × 0.5 = 0.5 along y, and the scale 0.001
    // × 10 × 0.5 = 0.005.
    expect(nodes).toMatchObject([{ translation: near(0, 0.5, 0), scale: near(0.005, 0.005, 0.005) }]);
  });

  test("moves an object as in the scene, also without its parents", async () => {
    const parent = project.add(new EmptyObject());
    // A turned and enlarged parent makes the test strict: 100 along the box's own x is 200 in the
    // scene, in a direction one radian off the x axis.
    parent.setOrientation(new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), 1));
    parent.setScale(new Vector3(2, 2, 2));
    const mesh = addMesh(project, "Box", { parent });
    animate(project, [[mesh, "position_x", [-100, 0, 100]]]);
    const settings = new ExportGltfSettings("GLB", undefined, { applyParentMatrix: true });
    const [{ blob }] = await exportScene(project, settings, { objects: [mesh] });
    const copy = await TestImport.of(file("a.glb", blob));
    // Measures each place from the one at time 1, so a constant shift, such as that of centring,
    // doesn't count. Rounding absorbs the small errors of the way out and back.
    const getPath = (scene: TestImport) => {
      const places = [0, 1, 2].map((time) => scene.pose(time).bounds().getCenter(new Vector3()));
      return places.map((place) => place.sub(places[1]).toArray().map(Math.round));
    };
    expect(getPath(copy)).toEqual(getPath(project));
  });

  test("writes the camera, punctual lights and, on request, the others", async () => {
    addMesh(project, "Box");
    Object.assign(project.add(new SpotLight()).settings, {
      coneWidthDegreesOuter: 45,
      coneWidthDegreesInner: 30,
    });
    project.add(new DirectionalLight());
    project.add(new RectangleLight());
    const { camera } = project;
    camera.setOrientation(new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), Math.PI / 2));
    const { extensions, nodes = [] } = await exportGltf(FORMATS.GLB, { camera });
    const [spot, sun] = extensions?.KHR_lights_punctual?.lights ?? [];
    // The inner angle comes first, and both are now in radians: 30° is 0.5236, 45° is 0.7854. The
    // fourth node is the camera; the rectangle light has none.
    expect([Object.values(spot.spot ?? {}), sun.range, nodes.length]).toEqual([
      near(0.5236, 0.7854),
      undefined,
      4,
    ]);
    // The quarter turn about x cancels the change from z up to y up, so no rotation is left. Signs
    // are dropped since a quaternion and its negative are the same rotation, and the camera isn't
    // scaled to metres as meshes are.
    expect([nodes[3].scale, nodes[3].rotation?.map(Math.abs)]).toEqual([near(1, 1, 1), near(0, 0, 0, 1)]);

    // The additional lights use an extension that is listed as used but not as required, so a
    // viewer that doesn't know it can still open the file. The camera is passed but switched off
    // by the option.
    const all = await exportGltf(glb({ additionalLights: true, includeCamera: false }), { camera });
    expect([all.extensionsUsed, all.extensionsRequired, all.cameras]).toEqual([
      ["KHR_texture_transform", "KHR_lights_punctual", "QELT_lights"],
      undefined,
      undefined,
    ]);
  });

  test("writes glass and clear coat", async () => {
    addMesh(project, "Box", { material: pbr({ refract: 1, clearcoat: 2, thicknessValue: 20 }) });
    // A thickness of 20 becomes 0.02 metres, and a clear coat of 2 is capped at 1, the most that
    // glTF allows.
    expect((await exportGltf()).materials?.[0].extensions).toMatchObject({
      KHR_materials_transmission: { transmissionFactor: 1 },
      KHR_materials_ior: { ior: 1.333 },
      KHR_materials_volume: { thicknessFactor: 0.02, attenuationDistance: 0.01 },
      KHR_materials_clearcoat: { clearcoatFactor: 1 },
    });
  });

  test("leaves out a skin whose bones aren't exported, but keeps its pose", async () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    const arm = buildArm().pose(2);
    project = arm;
    // Only the mesh is exported. Without its bones nothing in the file could bend it, so the pose
    // must be in the vertices themselves.
    const { skins, meshes, accessors } = await exportGltf(FORMATS.GLB, { objects: [project.get("Arm")] });
    expect(skins).toBeUndefined();
    const { min, max } = accessors![meshes![0].primitives[0].attributes.POSITION!];
    const bounds = arm.bounds();
    // The accessor's corners match the scene's without a conversion, so the vertices stay in
    // millimetres and the node does the scaling.
    const corners = [...bounds.min, ...bounds.max].map((value) => expect.closeTo(value, 2));
    expect([min, max].flat()).toEqual(corners);
    expect(error.mock.calls).toEqual([["Error: Skin joint not found."]]);
  });
});

describe("USDZ", () => {
  // The names vary the length of the first header. The second has more bytes than characters in
  // UTF-8; the third, with ".usda", has 34 bytes and fills 64 together with the 30 fixed ones, so
  // it needs no padding.
  test.for(["p1", "Stühle 日本", "x".repeat(29)])("aligns the entries of the package %s", async (name) => {
    // Three sizes make three geometries, which with the main layer give the four entries expected
    // below.
    for (const size of [1, 22, 333]) addMesh(project, "Box", { geometry: box(size) });
    const [usdz] = await exportScene(project, new ExportUSDZSettings("USDZ", { destinationAR: "IOS" }), {
      project: name,
    });
    const view = new DataView((await bytesOf(usdz)).buffer);
    const starts: number[] = [];
    // Walks the ZIP entries: 30 fixed bytes, a name and an extra field with their lengths at 26
    // and 28, then the data with its size at 18. The loop ends at the first record that isn't a
    // local file header.
    for (let at = 0; view.getUint32(at, true) === 0x04034b50; ) {
      starts.push(at + 30 + view.getUint16(at + 26, true) + view.getUint16(at + 28, true));
      at = starts[starts.length - 1] + view.getUint32(at + 18, true);
    }
    // USDZ demands that the data of each file starts at a multiple of 64 bytes.
    expect(starts.map((start) => start % 64)).toEqual([0, 0, 0, 0]);
    expect([usdz.name, Object.keys(await readUsdLayers([usdz]))[0]]).toEqual([
      `${name}.usdz`,
      `${name}.usda`,
    ]);
  });

  test("plays a ping-pong animation there and back, with shared geometry and safe names", async () => {
    const geometry = box(10);
    // Three keys last two seconds. There and back makes four, which is 400 at the 100 time codes
    // per second that the file uses.
    const animation = animate(project, [
      [addMesh(project, "3D Box", { geometry }), "position_y", [0, 1000, 3000]],
    ]);
    animation.playbackType = "PINGPONG";
    addMesh(project, "Twin", { geometry, at: [0, 0, 500] });
    const layers = await readUsdLayers(
      await exportScene(project, FORMATS.USDZ, { project: "日本", camera: project.camera }),
    );
    // Both objects share one geometry layer, and the main layer has a plain name in place of the
    // project's.
    expect(Object.keys(layers)).toEqual(["Model.usda", "geom/G_0.usda"]);
    // Moving 1000 along y becomes -1 along z, and the way back repeats the keys in reverse. "3D
    // Box" gets a letter in front and loses its blank, since a USD name can't start with a digit
    // or contain blanks.
    for (const text of [
      "endTimeCode = 400",
      'def Xform "a3DBox_0"',
      "translate.timeSamples = {0: (0,0,0),100: (0,0,-1),200: (0,0,-3),300: (0,0,-1),400: (0,0,0),}",
      "(0,0.5,0,1))",
      "float verticalAperture = 0.03600000",
    ])
      expect(layers["Model.usda"].replace(/[\n\t]/g, "")).toContain(text);
    // The longer timeline belongs to the file alone; the scene's animation must be as it was.
    expect([animation.end, animation.playbackType]).toEqual([2, "PINGPONG"]);
  });

  test.each(["a box", "a character in its pose"])("centres %s on request", async (content) => {
    if (content === "a box") addMesh(project, "Box", { geometry: box(2000), at: [5000, 7000, 1000] });
    else project = buildArm().pose(2);
    const settings = new ExportUSDZSettings("USDZ", { destinationAR: "IOS", moveToCenter: true });
    const layers = await readUsdLayers(await exportScene(project, settings, { animations: [] }));
    // Reads the numbers from the geometry layer, so the shift must be in the points. If the
    // pattern finds nothing, the box stays empty and the comparison below fails.
    const points = /points = \[(.*)\]/.exec(layers["geom/G_0.usda"])?.[1].match(/[^(),]+/g) ?? [];
    const { min, max } = new Box3().setFromArray(points.map(Number));
    const scene = project.bounds();
    // Centred means that the smallest and the largest value cancel out. That holds for x and z
    // only; the height is kept, here from 0 to 2 metres for the box.
    expect([min.x + max.x, min.z + max.z, min.y, max.y]).toEqual(
      near(0, 0, scene.min.z / 1000, scene.max.z / 1000),
    );
  });

  test("has a size limit for AR", () => {
    // A megabyte is a million bytes here. Above the limit the check throws; 60 million bytes
    // exceed only the recommended size and lead to a warning.
    expect(() => sizeCheck(95_500_000)).toThrow("The model size is too large 95.5MB (the limit is 95MB).");
    sizeCheck(60_000_000);
    expect(console.warn).toHaveBeenCalledWith("The model size is too large 60MB (recomended size is 55MB).");
  });

  test("fakes refraction for iOS", () => {
    const convert = (look: Parameters<typeof pbr>[0]) =>
      convertMaterialToExportData(pbr(look), new Map(), "IOS");
    // The colour changes even without refraction, from 0.4 to 0.4098, while the material stays
    // opaque.
    expect(convert({ color: [0.4, 0.4, 0.4] })).toMatchObject({
      color: near(0.4098, 0.4098, 0.4098),
      opacity: 1,
    });
    // The opacity comes to about 0.078. `near` returns matchers, which are taken apart here to
    // serve as expected fields.
    const [metallicFactor, opacity] = near(0.99, 1 - 0.95 * 0.99 ** 3);
    // Transmission is switched off, so the glass effect rests on blending and a nearly full
    // metalness.
    expect(convert({ refract: 1 })).toMatchObject({
      metallicFactor,
      opacity,
      transmissionFactor: 0,
      alphaMode: "BLEND",
    });
  });
});

test("glass is see-through in a format without refraction, and keeps its colour and metalness", async () => {
  const glass = pbr({ refract: 1, color: [0.9, 1, 1], metalness: 0.2 });
  addMesh(project, "Pane", { material: named("Glass", glass) });
  const [, mtl] = await exportScene(project, FORMATS.OBJ);
  // The red of 0.9 is held in 256 steps: 229.5 rounds to 230, and 230 / 255 is 0.902. The opacity
  // is compared by its first digits only.
  expect(await mtl.blob.text()).toMatch(/^Kd 0\.902 1\.000 1\.000\nd 0\.1/m);
  const layers = await readUsdLayers(await exportScene(project, new ExportUSDZSettings("USDZ")));
  // Without iOS as the destination, the metalness of 0.2 must not be replaced by the high one of
  // the test above.
  expect(Object.values(layers).join()).toMatch(/inputs:metallic = 0\.2/);
});

test("OBJ keeps quads, counts on from mesh to mesh and makes material names unique", async () => {
  // Two separate materials. Each is named once more when its mesh is in the scene, so that the
  // exporter really meets the same name twice.
  for (const name of ["Back", "Front Door"])
    addMesh(project, name, { material: named("Metal") })
      .getActiveMaterial()
      ?.setName("Metal");
  const [obj, mtl] = await exportScene(project, FORMATS.OBJ);
  const text = await obj.blob.text();
  expect(text).toMatch(/^# Orbiden OBJ Export units=mm\nmtllib p1.mtl\no 000_Back\n/);
  expect(text).toContain("o 001_Front_Door\ng Front_Door\nusemtl Metal 1\n");
  // The seventh face is the first of the second box. The first box used 8 corners and 24 normals,
  // so counting goes on at 9 and 25, and the four pairs show a quad.
  expect(text.match(/^f .*/gm)?.[6]).toMatch(/^f ((9|1[0-2])\/\/2[5-8] ){4}$/);
  expect(await mtl.blob.text()).toContain("newmtl Metal 1\nKd 1.000 1.000 1.000\nd 1.000\n");
});

// Small models get more decimals: six, four and then three. The sizes 9 and 10 lie on the two
// sides of a step.
test.for([
  [0.03, "v -0.015000 -0.015000 -0.015000"],
  [9, "v -4.5000 -4.5000 -4.5000"],
  [10, "v -5.000 -5.000 -5.000"],
] as const)("OBJ keeps the shape of a box of %d mm", async ([size, corner]) => {
  addMesh(project, "Box", { geometry: box(size) });
  const [obj] = await exportScene(project, FORMATS.OBJ);
  expect(await obj.blob.text()).toContain(`\n${corner}\n`);
});

test.for(["glTF", "OBJ", "DAE", "text FBX"] as const)(
  "%s survives names that are paths or syntax",
  async (format) => {
    // Empty, ending in a backslash, equal but for a blank, and full of quotes, brackets and
    // characters that XML or UTF-8 can't hold.
    const names = ["", "a\\", "A", "A ", '"<&>{;}\n\0\uffff\ud800'];
    for (const name of names) addMesh(project, name).getActiveMaterial()?.setName(name);
    const files = await exportScene(project, FORMATS[format], { project: "../a\\b" });
    // The slash and the backslash of the project's name become underscores, so a file name can't
    // lead to another folder.
    for (const { name } of files) expect(name).toMatch(/^\.\._a_b\.\w+$/);
    // U+FFFD is what half a surrogate pair turns into when text is encoded, so its absence shows
    // that the name was cleaned before. A backslash at the end of an OBJ line would join it to the
    // next.
    expect(await files[0].blob.text()).not.toMatch(/[\0\uffff\ufffd]|\\ud800|^(g|usemtl) .*\\$/m);
    if (format === "DAE") return;
    const { meshes } = await TestImport.of(...files.map(({ name, blob }) => file(name, blob)));
    // As many materials as names: "A" and "A " must not become one on the way.
    expect(new Set(meshes.map((mesh) => mesh.getActiveMaterial())).size).toBe(names.length);
  },
);

test("an imported curve keeps its tangents, also where keys are filled in", async () => {
  const gltf = new TestGltf();
  gltf.json.scenes = [{ nodes: [1] }];
  gltf.json.nodes.push({ children: [0] });
  // Each key has an arriving tangent, a value and a leaving one. The fives sit before the first
  // key and after the last, where a curve has no use for them, so they must not show in the
  // motion.
  gltf.animate(
    0,
    "translation",
    [0, 2],
    [5, 5, 5, 0, 0, 0, 8, 0, 0, 0, 3, 0, 1, 0, 0, 5, 5, 5],
    "CUBICSPLINE",
  );
  // These keys lie at other times than those of the translation, so a common timeline needs keys
  // that the curve doesn't have, such as at 1.
  gltf.animate(0, "scale", [0, 1, 3], [1, 1, 1, 2, 2, 2, 1, 1, 1]);
  const source = await TestImport.of(gltf.toGlb());
  const copy = await TestImport.of(file("a.glb", (await exportScene(source, FORMATS.GLB))[0].blob));
  // Times between the keys, because at the keys themselves a lost tangent wouldn't show.
  for (const time of [0.5, 1.5, 2.5]) expect(copy.pose(time).points()).toEqual(source.pose(time).points());
});

test("STL is binary, or text on request", async () => {
  // An empty scene still gives the 80 bytes of header and 4 bytes for the count of triangles.
  expect(await bytesOf((await exportScene(project, FORMATS.STL))[0])).toHaveLength(84);
  addMesh(project, "Box");
  const text = await exportText(FORMATS.STL);
  // The count follows the header with its lowest byte first: 12 triangles, two for each side of
  // the box.
  expect([text.slice(0, 29), text.slice(80, 84)]).toEqual(["Orbiden STL Export UNITS=mm \0", "\x0c\0\0\0"]);

  const objects = processObjects(project.library.uv1Library, project.meshes, {});
  // Built by hand because this part calls the exporter directly, to ask for text and then to
  // change the header.
  const data = {
    header: new ExportHeaderData("", "p1", ""),
    objects,
    materials: [],
    textures: new Map(),
    animations: [],
  };
  const [{ blob }] = new ExporterStl({ ascii: true }).export(data);
  expect(await blob.text()).toContain("vertex -5.000000e+1");
  expect((await TestImport.of(file("a.stl", blob))).points()).toEqual(project.points());
  // A unit's name of 60 characters, together with the rest of the line, doesn't fit into the 80
  // bytes of the header.
  data.header.unitNameShort = "m".repeat(60);
  expect(() => new ExporterStl().export(data)).toThrow("Stl header is too long.");
});

test.for(["binary FBX", "text FBX"] as const)(
  "%s holds what hangs on a turned bone, odd names and bare meshes",
  async (format) => {
    const parent = project.add(new BoneObject(), 'Shelf "A"');
    parent.setOrientation(new Quaternion(1, 2, 3, 4).normalize());
    addMesh(project, "Two\nlines", { parent, at: [100, 0, 0] }).setScale(new Vector3(1, 2, 3));
    // The mesh "Two\nlines" isn't listed: the export must find it through its parent. The second
    // object is a bare mesh outside the project.
    const objects = [parent, new BufferObject(box(10))];
    const [{ blob }] = await exportScene(project, FORMATS[format], { objects, camera: project.camera });
    // Added only after the export, so that the expected points include it too.
    project.add(objects[1]);
    const imported = await TestImport.of(file("a.fbx", blob));
    // As sets of text, so neither the order of the points nor how often one occurs matters.
    const toSet = (scene: TestImport) => new Set(scene.points().map(String));
    expect(toSet(imported)).toEqual(toSet(project));
    // Without a layer that names them, strict readers drop the normals.
    expect(await blob.text()).toMatch(
      /Layer\W[\s\S]*LayerElementNormal[\s\S]*TypedIndex|LayerI[\s\S]*TypedIndex/,
    );
  },
);

test("COLLADA has unique, valid ids and one geometry for its instances", async () => {
  const geometry = box(10);
  for (const name of ["Door 2", "Door 2", "Door_2", "<A&B>"]) addMesh(project, name, { geometry });
  const text = await exportText(FORMATS.DAE);
  const ids = Array.from(text.matchAll(/<(?:node|geometry) id="(.*?)"/g), ([, id]) => id);
  // The geometry comes first, once for four meshes. The ids stay unique though three of the names
  // are equal once cleaned.
  expect(ids).toEqual(["__GEOM_", "__NODE_Door_2", "__NODE_Door_3", "__NODE_Door__2", "__NODE__A_B_"]);
  // Only the id is cleaned; the name keeps its characters, escaped.
  expect(text).toContain('name="&lt;A&amp;B&gt;"');
});

test.for(["PLY", "SPLAT"] as const)("splats come back from %s where they were", async (format) => {
  await expect(exportScene(project, new ExportSettings(format))).rejects.toMatchObject({
    name: "Export Error",
  });
  const splats = allocateSplats(1);
  splats.positions.set([1, 2, 3]);
  splats.rotations.set([1, 0, 0, 0]);
  splats.colors.set([10, 20, 30, 40]);
  const cloud = project.add(new GaussianSplatObject("Cloud"), "Cloud", project.add(new EmptyObject()));
  cloud.setSplatData(splats);
  // The cloud itself is moved, which the splat data doesn't contain, so the export must carry the
  // offset over.
  cloud.setPosition(new Vector3(100, 0, 0));
  const [{ name, blob }] = await new ExportController(() => undefined).exportSplats(
    project.library.getAll(),
    format,
    "p1",
  );
  const read = (await TestImport.of(file(name, blob))).library.getAll()[0] as GaussianSplatObject;
  const { positions = [], colors } = read.getSplatData() ?? {};
  expect([name, colors]).toEqual([`p1.${format.toLowerCase()}`, splats.colors]);
  // Applies the matrix of the object that was read, so it doesn't matter whether the offset of 100
  // is in the points or in the object.
  expect(new Vector3().fromArray(positions).applyMatrix4(read.getMatrix()).toArray()).toEqual(
    near(101, 2, 3),
  );
});

test("an export waits for the meshes that are still being built", async () => {
  const text = project.add(new Text3D(undefined, "Hi"));
  text.setActiveMaterial(null, pbr());
  const font = createTestFont();
  const parsed = await font.getPromiseFont();
  // Delays the font by 50 ms. It was parsed before the replacement, and the replacement comes
  // before the text gets the font, so the text can only see the slow one.
  font.getPromiseFont = () => new Promise((resolve) => setTimeout(resolve, 50, parsed));
  text.settings.font = font;
  const { meshes } = await readGltfJson(await exportScene(project, FORMATS.GLB));
  // Both meshes need the font, so they are in the file only if the export waited for it.
  expect(meshes).toHaveLength(2);
});
