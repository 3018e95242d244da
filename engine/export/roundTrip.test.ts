/*
 * Exports scenes, reads the files back and compares materials, lights, cameras, skins and poses
 * with what went in. Files are read both by the program's own import and by three's loaders, so
 * that an error shared by import and export can't hide. For whole scenes, `readGlb` and `show`
 * reduce either side to the same flat list of numbers, which lets one expected list check a source
 * file, its import, a reopened project and a new export.
 */
import { Matrix4, type Object3D, type Light as ThreeLight, Vector3 } from "three";
import { GLTFLoader } from "three/examples/jsm/loaders/GLTFLoader.js";
import { expect, test } from "vitest";
import { type Box3, Euler, Quaternion } from "../core/math";
import { TestGltf } from "../import/testing/testGltf";
import { geometryOf, materialOf, TestImport } from "../import/testing/testImport";
import { makeTexture } from "../loading/testing/everyKind";
import { MaterialFlatColor } from "../materials/materialFlatColor";
import type { MaterialPBR } from "../materials/materialPbr";
import { box, pbr } from "../render/testing/testModels";
import { Camera } from "../scene/cameras/camera";
import { EmptyObject } from "../scene/groups/emptyObject";
import { Light } from "../scene/lights/light";
import { PointLight } from "../scene/lights/pointLight";
import { SpotLight } from "../scene/lights/spotLight";
import { ExportUSDZSettings } from "./exportSettings";
import { measureModel, readWithThree } from "./testing/independentReaders";
import { exportScene, FORMATS, readGltfJson } from "./testing/testExport";
import { addMesh, animate, buildArm, named } from "./testing/testScenes";

/**
 * A quaternion in the order x, y, z, w. The cosine of half its angle is 0.7071, so it turns by 90°
 * about x.
 */
const HALF_TURN = [Math.SQRT1_2, 0, 0, Math.SQRT1_2];

/** Two roots, of which the second scales a spotlight, a lamp that moves, and a character whose second joint has a mesh. */
function createModel(): TestGltf {
  const gltf = new TestGltf();
  const { json, primitive } = gltf;
  // Joints and weights have a row of four for each of three vertices: the first vertex follows
  // joint 0 and the other two joint 1, all with full weight.
  const skinned = {
    attributes: {
      ...primitive.attributes,
      JOINTS_0: gltf.add("VEC4", Uint8Array.of(0, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0)),
      WEIGHTS_0: gltf.add("VEC4", [1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0]),
    },
    material: 0,
  };
  json.materials = [{ pbrMetallicRoughness: {} }];
  json.accessors[0] = { ...json.accessors[0], min: [0, 0, 0], max: [1, 2, 3] };
  json.meshes = [{ primitives: [skinned] }, { primitives: [{ ...primitive, material: 0 }] }];
  // Halves the skin before the joints enlarge it. Under Stage, which scales by 2, and Hip, which
  // scales by 3, it ends at 2 · 3 · 0.5 = 3 times its stored size.
  const bind = new Matrix4().makeScale(0.5, 0.5, 0.5);
  json.skins = [
    { joints: [4, 5], inverseBindMatrices: gltf.add("MAT4", [...bind.elements, ...bind.elements]) },
  ];
  const lights = [
    { type: "spot", color: [1, 0.5, 0.25], intensity: 3, spot: { innerConeAngle: 0.2, outerConeAngle: 0.5 } },
    { type: "point", intensity: 2, range: 4 },
  ];
  json.extensionsUsed = ["KHR_lights_punctual"];
  json.extensions = { KHR_lights_punctual: { lights } };
  // `light` is an index into `lights`: 0 is the spotlight, 1 the point light.
  const shine = (light: number) => ({ extensions: { KHR_lights_punctual: { light } } });
  // Children, the joints of the skin and the animations below refer to nodes by their place in
  // this list, so a node put in between shifts all of these numbers.
  json.nodes = [
    { name: "Floor", mesh: 1, translation: [0, -1, 0] },
    { name: "Stage", scale: [2, 2, 2], translation: [0, 1, 0], rotation: HALF_TURN, children: [2, 3, 4, 6] },
    { name: "Spot", translation: [1, 2, 3], rotation: HALF_TURN, ...shine(0) },
    { name: "Lamp", translation: [4, 0, 0], ...shine(1) },
    { name: "Hip", scale: [3, 3, 3], children: [5] },
    { name: "Hand", translation: [0, 1, 0], mesh: 1 },
    { name: "Body", mesh: 0, skin: 0, translation: [9, 9, 9] },
  ];
  json.scenes = [{ nodes: [0, 1] }];
  // Keys at times 0 and 2 take the lamp from (4, 0, 0) to (0, 6, 0), inside the scaled and turned
  // Stage.
  gltf.animate(3, "translation", [0, 2], [4, 0, 0, 0, 6, 0]);
  gltf.animate(5, "translation", [0, 2], [0, 1, 0, 0, 5, 0]);
  gltf.animate(6, "translation", [0, 2], [9, 9, 9, 0, 0, 0]); // which a skin ignores
  return gltf;
}

/** Metres, with z up. */
type Shown = readonly number[];

/**
 * The list has the lower corner at 0 to 2, the upper at 3 to 5, and then ten numbers for each
 * light: position, direction, colour and intensity. Lights are sorted by intensity, because the
 * sides may list them in different orders; lights of equal intensity would keep the order of their
 * reader.
 */
function flatten(
  bounds: Box3,
  lights: readonly { matrix: Matrix4; color: number[]; intensity: number }[],
): Shown {
  // Lights shine along their own -z. transformDirection also normalizes, so the scale of a group
  // doesn't show in the direction.
  return [
    ...bounds.min,
    ...bounds.max,
    ...lights
      .toSorted((a, b) => a.intensity - b.intensity)
      .flatMap(({ matrix, color, intensity }) => [
        ...new Vector3().setFromMatrixPosition(matrix),
        ...new Vector3(0, 0, -1).transformDirection(matrix),
        ...color,
        intensity,
      ]),
  ];
}

/**
 * Takes y to z: (0, 1, 0) becomes (0, 0, 1).
 */
const Z_UP = new Matrix4().makeRotationX(Math.PI / 2);

/**
 * Also returns the scene itself, for checks of objects that the flat list leaves out, such as
 * cameras.
 */
async function readGlb(file: Blob): Promise<{ scene: Object3D; show(time: number): Shown }> {
  const { scene, animations } = await new GLTFLoader().parseAsync(await file.arrayBuffer(), "");
  const show = (time: number) => {
    // Comes before the lights are read, as it applies the animations and updates the world
    // matrices. GLTFLoader returns the clips beside the scene, while measureModel looks for them
    // on it.
    const { bounds } = measureModel(Object.assign(scene, { animations }), time);
    const lights = scene.getObjectsByProperty("isLight", true) as ThreeLight[];
    return flatten(
      bounds.applyMatrix4(Z_UP),
      lights.map(({ matrixWorld, color, intensity }) => ({
        matrix: matrixWorld.clone().premultiply(Z_UP),
        color: color.toArray(),
        intensity,
      })),
    );
  };
  return { scene, show };
}

/**
 * Millimetres to metres.
 */
const METRES = new Matrix4().makeScale(0.001, 0.001, 0.001);

function show(project: TestImport, time: number): Shown {
  // The project is posed first, so that the lights below are read at the same time as the bounds.
  const bounds = project.pose(time).bounds().applyMatrix4(METRES);
  const lights = project.library.getAllRecursive().filter((object) => object instanceof Light);
  // The project holds display colours and the file linear ones, so they are raised to 2.2 for the
  // comparison: 0.5 becomes about 0.218.
  return flatten(
    bounds,
    lights.map((light) => ({
      matrix: light.getMatrix().premultiply(METRES),
      color: light
        .getColor()
        .toArray()
        .map((value) => value ** 2.2),
      intensity: light.settings.intensity,
    })),
  );
}

test("the colours of a material are linear in a file", async () => {
  const gltf = new TestGltf();
  const attenuationColor = [0.2, 0.4, 0.6];
  const source = {
    name: "Glass",
    emissiveFactor: [0.5, 0.25, 1],
    extensions: {
      KHR_materials_transmission: { transmissionFactor: 1 },
      KHR_materials_volume: { thicknessFactor: 0.01, attenuationDistance: 1, attenuationColor },
    },
  };
  gltf.json.materials = [source];
  gltf.primitive.material = 0;
  const project = await TestImport.of(gltf.toGlb());
  const { emissionColor, refractAbsorptionColor } = materialOf(project.meshes[0]);
  const shown = [emissionColor, refractAbsorptionColor].map((color) => color.toArray());
  // Checks the import by itself, before the export, as wrong conversions in both directions would
  // cancel out in the file. A linear 0.25 is held as about 0.53, which to the power of 2.2 is 0.25
  // again.
  expect(shown.flat().map((value) => value ** 2.2)).toEqual(
    [...source.emissiveFactor, ...attenuationColor].map((value) => expect.closeTo(value, 2)),
  );
  const { materials } = await readGltfJson(await exportScene(project, FORMATS.GLB));
  const { emissiveFactor, pbrMetallicRoughness, extensions } = materials![0];
  // The source gives no base colour, so white has to come out.
  expect([emissiveFactor, pbrMetallicRoughness?.baseColorFactor]).toEqual([
    source.emissiveFactor.map((value) => expect.closeTo(value, 2)),
    [1, 1, 1, 1],
  ]);
  expect(extensions?.KHR_materials_volume?.attenuationColor).toEqual(
    attenuationColor.map((value) => expect.closeTo(value, 2)),
  );
});

test.for(["GLB", "binary FBX", "text FBX"] as const)(
  "the values of a material come back from %s",
  async (format) => {
    const project = new TestImport();
    const paint = pbr({ color: [0.8, 0.4, 0.2], opacity: 0.5, metalness: 0.3, roughness: 0.7 });
    addMesh(project, "Box", { material: named("Paint", paint) });
    const files = await exportScene(project, FORMATS[format]);
    // All files of the export are handed over together, whatever their number.
    const { meshes } = await TestImport.of(...files.map(({ name, blob }) => new File([blob], name)));
    const getValues = (material: MaterialPBR) => [
      ...material.baseColor,
      material.opacity,
      material.metalnessValue,
      material.roughnessValue,
    ];
    // Three decimals, so each value may be off by less than 0.0005.
    expect(getValues(materialOf(meshes[0]))).toEqual(
      getValues(paint).map((value) => expect.closeTo(value, 3)),
    );
  },
);

test("a flat colour that one sees through does so in GLB", async () => {
  const project = new TestImport();
  const material = new MaterialFlatColor(new Vector3(1, 0, 0), 0.5);
  addMesh(project, "Box", { material });
  const [{ name, blob }] = await exportScene(project, FORMATS.GLB);
  expect(materialOf((await TestImport.of(new File([blob], name))).meshes[0]).opacity).toBe(0.5);
});

test("a dim emission texture doesn't make a material glow white in binary FBX, which has no such images", async () => {
  const project = new TestImport();
  const material = named("Screen");
  material.emissionConfig.texture = makeTexture("pixels");
  material.emissionConfig.colorValue = new Vector3(0.4, 0.2, 0);
  material.emissionMultiplier = 1;
  addMesh(project, "Box", { material });
  // Replaces the drawing of images: whatever channels are asked for, the result is an empty blob.
  const cache = { saveChannels: async () => new Blob() };
  const [{ name, blob }] = await exportScene(project, FORMATS["binary FBX"], { cache });
  const { meshes } = await TestImport.of(new File([blob], name));
  // The colour that multiplies the texture has to come back by itself, not white.
  expect(materialOf(meshes[0]).emissionColor.toArray()).toEqual([0.4, 0.2, 0]);
});

test("a light that is animated in a scaled group moves as far in a file", async () => {
  const project = new TestImport();
  const group = project.add(new EmptyObject());
  group.setScale(new Vector3(5, 5, 5));
  addMesh(project, "Box", { parent: group });
  const lamp = project.add(new PointLight(), "Lamp", group);
  animate(project, [[lamp, "position_x", [100, 300]]]);
  const exported = await readGlb((await exportScene(project, FORMATS.GLB))[0].blob);
  // Index 6 is the x of the only light, behind the six numbers of the bounds. The group's scale of
  // 5 must not enter: 100 millimetres are 0.1 at time 0, and halfway to 300 it is 0.1 + 0.2 · 0.5
  // = 0.2.
  for (const time of [0, 0.5]) expect(exported.show(time)[6]).toBeCloseTo(0.1 + 0.2 * time);
});

test.for([
  ["OBJ", FORMATS.OBJ],
  ["STL", FORMATS.STL],
  ["AR files", new ExportUSDZSettings("USDZ", { destinationAR: "IOS", useOnlyExportableMaterials: true })],
] as const)(
  "%s without animations have skins, morph targets and meshes on bones in their pose",
  async ([, settings]) => {
    const project = buildArm();
    // The hat hangs on a joint without being skinned, and below gets a morph target at half
    // weight, so the file has to account for both.
    const hat = addMesh(project, "Hat", { parent: project.get("Elbow"), geometry: box(40), at: [0, 0, 150] });
    const { vertices } = geometryOf(hat);
    geometryOf(hat).morphTargets = [{ positions: vertices.map((value) => 2 * value) }];
    hat.morphWeights = [0.5];
    // Poses the project at time 2 before the export, which gets no animations and so has to write
    // this pose. The model is then measured without a time.
    const expected = project.pose(2).bounds();
    const { bounds } = measureModel(
      await readWithThree(await exportScene(project, settings, { animations: [] })),
    );
    expect([...bounds.min, ...bounds.max]).toEqual(
      [...expected.min, ...expected.max].map((value) => expect.closeTo(value, 1)),
    );
  },
);

test("lights of skewed and mirrored groups stay as they are through files", async () => {
  const project = new TestImport();
  const outer = project.add(new EmptyObject());
  // An uneven scale above a turned group skews what is inside, and the negative z mirrors it.
  outer.setScale(new Vector3(1, 3, -0.5));
  const inner = project.add(new EmptyObject(), "Turned", outer);
  inner.setOrientation(new Quaternion().setFromEuler(new Euler(1, 0.7, 0.4)));
  addMesh(project, "Box", { parent: inner });
  const spot = project.add(new SpotLight(), "Spot", inner);
  spot.setOrientation(new Quaternion().setFromEuler(new Euler(0.5, 0.3, 0)));
  spot.settings.intensity = 5;
  animate(project, [[project.add(new PointLight(), "Lamp", inner), "position_x", [100, 300]]]);
  // The second round exports what the first imported, while the expected values still come from
  // `project`, so a small change in each round would add up and show.
  let copy = project;
  for (const round of [1, 2]) {
    const [{ blob }] = await exportScene(copy, FORMATS.GLB);
    const exported = await readGlb(blob);
    copy = await TestImport.of(new File([blob], "lights.glb"));
    for (const time of [0, 0.5]) {
      const expected = show(project, time).map((value) => expect.closeTo(value, 4));
      expect(exported.show(time), `exported, round ${round}`).toEqual(expected);
      expect(show(copy, time), `imported, round ${round}`).toEqual(expected);
    }
  }
});

test("lights, cameras and skins below scaled groups survive import, save, reopening and export", async () => {
  const file = createModel().toGlb();
  const model = await readGlb(file);
  const imported = await TestImport.of(file);
  const reopened = new TestImport();
  // Saves the imported project and opens it in a fresh one, so that only what was saved can reach
  // the export.
  await reopened.load(await imported.pack());
  const camera = reopened.add(new Camera(), "View", reopened.get("Stage"));
  camera.setPosition(new Vector3(10, 20, 30));
  const exported = await readGlb((await exportScene(reopened, FORMATS.GLB, { camera }))[0].blob);
  // 1.9 stays short of the last key at 2, where three's repeating clips start again from 0.
  for (const time of [0, 0.5, 1.9]) {
    const expected = model.show(time).map((value) => expect.closeTo(value, 4));
    expect(show(imported, time), `imported, at ${time}`).toEqual(expected);
    expect(show(reopened, time), `reopened, at ${time}`).toEqual(expected);
    expect(exported.show(time), `exported, at ${time}`).toEqual(expected);
  }
  const [view] = exported.scene.getObjectsByProperty("isCamera", true);
  // METRES shrinks the axes along with the position. Scaling by 1000 afterwards acts on the axes
  // alone, so an axis of length 1 stays 1 while a position of 10 becomes 0.01.
  const place = camera
    .getMatrix()
    .premultiply(METRES)
    .scale(new Vector3(1000, 1000, 1000));
  expect(view.matrixWorld.clone().premultiply(Z_UP).elements).toEqual(
    place.elements.map((value) => expect.closeTo(value, 4)),
  );
});
