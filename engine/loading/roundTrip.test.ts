/*
 * Sends scenes through saving and loading, and checks that what comes back is the same. Most tests
 * build a scene with `buildEveryKind` or a small `TestProject`, pack it to a zip archive, then
 * open that as a new project or load or import it into an existing one. Results are compared as
 * bytes, as descriptions, as outlines of names and nesting, or as the values that formulas
 * evaluate to. `problems` collects what a project reported on the way, so an empty list there is
 * part of the result.
 */
import { unzipSync } from "fflate";
import { expect, it, vi } from "vitest";
import { NodeCategory } from "../api/enums";
import { Matrix4, Vector3 } from "../core/math";
import { DataSet } from "../expressions/dataSet";
import { Expression } from "../expressions/expression";
import { Variable } from "../expressions/variable";
import { Interaction } from "../interactions/model/interaction";
import { InteractionAction } from "../interactions/model/interactionAction";
import { InteractionCondition } from "../interactions/model/interactionCondition";
import { InteractionConditionGroup } from "../interactions/model/interactionConditionGroup";
import type { MaterialPBR } from "../materials/materialPbr";
import { EmptyObject } from "../scene/groups/emptyObject";
import { BoneObject } from "../scene/meshes/boneObject";
import type { BufferObject } from "../scene/meshes/bufferObject";
import { SkinJoint } from "../scene/meshes/skinJoint";
import { ExtinctSceneObjects, NodeSerializerMap } from "../serialization/nodeSerializerMap";
import { QeltImportType } from "./load/importType";
import { describeScene } from "./testing/describeScene";
import { buildEveryKind, makeMaterial, makeMesh, makeTexture } from "./testing/everyKind";
import { TestProject } from "./testing/testProject";

/**
 * Gives each archive entry as its name and, for entries under `nodes/`, its text, so that a failed
 * comparison shows a readable difference. Other entries add just their names, and so differing
 * bytes under one name go unnoticed here.
 */
const asText = (archive: Uint8Array) =>
  Object.entries(unzipSync(archive)).map(
    ([name, bytes]) => `${name}\n${name.startsWith("nodes/") ? new TextDecoder().decode(bytes) : ""}`,
  );

it("saves, loads and saves a scene of every kind to the same bytes", async () => {
  const original = buildEveryKind();
  const archive = await original.pack();
  const { nodes } = await original.save();
  const categories = new Set(nodes.map(({ category }) => category));
  const types = new Set(nodes.map(({ data }) => data.type));
  // The scene has to keep up with the registry: a serializer that is registered for a new type
  // fails the next check until `buildEveryKind` makes such an object. Extinct types are left out.
  const kinds = [...NodeSerializerMap.getInstance().map.keys()].filter(
    (type) => !(type in ExtinctSceneObjects),
  );
  expect(kinds.filter((type) => !types.has(type))).toEqual(["IMAGE_PLANE"]);
  expect(Object.values(NodeCategory).filter((category) => !categories.has(category))).toEqual([
    "light",
    "interactions",
  ]);
  // An empty report means that the save found nothing to repair, so the comparison below is of the
  // scene as it was built.
  expect(original.saver.getLastSaveHealReport()).toEqual({ removedNodeRefs: [], liveRepairs: [] });

  const loaded = await TestProject.open(archive);
  const again = await loaded.pack();
  // The text goes first because its difference can be read. The byte comparison then covers the
  // remaining entries and the zip container itself.
  expect(asText(again)).toEqual(asText(archive));
  expect(Buffer.compare(again, archive)).toBe(0);
  expect([original.problems, loaded.problems]).toEqual([[], []]);
});

it("loads what was saved, object by object", async () => {
  const original = buildEveryKind();
  const archive = await original.pack();
  // Described after packing, because a save also changes the objects: their binaries go by hashes
  // from then on.
  const saved = describeScene(original.library);
  const loaded = await TestProject.open(archive);
  expect(describeScene(loaded.library)).toEqual(saved);
  // Element 12 is the x translation of the matrix. The check after it is for identity: two meshes
  // that shared a geometry must share one again, not get equal copies.
  expect(loaded.get("Chair").getMatrix().elements[12]).toBe(14);
  expect(loaded.get<BufferObject>("Twin").getGeometry()).toBe(
    loaded.get<BufferObject>("Chair").getGeometry(),
  );
  // The camera must be the very object in the loaded scene, not a second one with the same values.
  expect(loaded.attachedCamera).toBe(loaded.get("Close-up"));
  expect(loaded.camera.getMatrix()).toEqual(original.camera.getMatrix());
});

it("keeps the size of a mesh whose positions are large integers", async () => {
  const project = new TestProject();
  const ring = project.add(makeMesh(), "Ring", project.add(new EmptyObject()));
  // The scale is about 4.88e-7, and times 16383 it gives the 0.008 expected below. Rounded to
  // seven decimals it would be 5e-7, which gives 0.00819 and fails.
  ring.setScale(new Vector3(1, 1, 1).multiplyScalar(8 / 16383 / 1000)); // 8 mm in metres
  // The mesh itself, its clone and its reloaded copy are measured after the await, so the first
  // also shows that packing leaves the scale alone.
  const sizes = [ring, ring.clone(), (await TestProject.open(await project.pack())).get("Ring")].map(
    (mesh) => mesh.getScale().x * 16383,
  );
  // Seven digits let a size differ by less than 5e-8.
  expect(sizes).toEqual(Array(3).fill(expect.closeTo(0.008, 7)));
});

it("updates a scene in place when its own archive is loaded again", async () => {
  const project = buildEveryKind();
  const { library } = project;
  // The entries are evaluated in order, and all of them before the changes below, so they hold the
  // state that loading has to restore.
  const [payload, outline, chair] = [await project.pack(), project.outline(), project.get("Chair")];
  project.add(new EmptyObject(), "Later");
  library.move(chair, null, null, null);
  chair.setName("Renamed");

  await project.load(payload);
  // The chair was moved, and may come back behind its sibling, so the pair is put in its first
  // order before comparing. All else must match, which also means that "Later" is gone and the old
  // name is back.
  expect(project.outline().replace("Twin, Chair", "Chair, Twin")).toBe(outline);
  // The existing object is updated, not replaced, so references to it stay valid.
  expect(project.get("Chair")).toBe(chair);
  expect(library.interactions.getAll().map((interaction) => interaction.getName())).toEqual([
    "On click",
    "On event",
  ]);
  expect(project.problems).toEqual([]);
});

it("imports a project twice beside a scene, under new ids", async () => {
  const source = buildEveryKind();
  const archive = await source.pack();
  const project = new TestProject();
  project.add(new EmptyObject(), "Mine");
  const data = await project.import(archive, QeltImportType.WITH_SCENE_SETTINGS);
  await project.import(archive, QeltImportType.WITHOUT_SCENE_SETTINGS);

  // A project with several roots comes in under one group, here "Every kind". Two such groups must
  // stand side by side, as the second import may not merge with the first.
  const imported = `Every kind(${source.outline()})`;
  expect(project.outline()).toBe(`Mine, ${imported}, ${imported}`);
  // The ground plane's settings are handed to the caller. The next check shows that the import
  // itself doesn't switch the plane on.
  expect(data?.groundPlane).toMatchObject({ settings: { size: 321 }, opacityTexture: { name: "shadow" } });
  expect(project.library.isGroundPlaneEnabled()).toBe(false);
  // The copy remembers the id of the object it came from.
  expect(project.get("Chair").getForkedFromId()).toBe(source.get("Chair").databaseId);
  // The result is a sound project again.
  expect((await TestProject.open(await project.pack())).outline()).toBe(project.outline());
  expect(project.problems).toEqual([]);
});

// With one root there is no group around it. Both textures are made from "oak" under different
// names, and the imported material must end up with the scene's own texture object. That is polled
// for, since the exchange may come after the import has resolved.
it("returns the only object of a project as it is, and shares the images that the scene has", async () => {
  const source = new TestProject();
  source.add(makeMesh(makeMaterial("Theirs", makeTexture("theirs", "oak"))), "Table");
  const archive = await source.pack();
  const project = new TestProject();
  const own = makeTexture("mine", "oak");
  project.add(makeMesh(makeMaterial("Mine", own)), "Shelf");
  await project.import(archive, QeltImportType.WITHOUT_SCENE_SETTINGS);
  expect(project.outline()).toBe("Shelf, Table");
  await expect
    .poll(() => (project.get("Table").getActiveMaterial() as MaterialPBR).colorConfig.texture)
    .toBe(own);
});

it.each(["place", 'GET("Stand", "position")[0]'])(
  "keeps skins where the formula %s puts their objects",
  async (formula) => {
    const source = new TestProject();
    // The variable and the stand's x are both 5, so either formula puts the figure at 5.
    source.library.variableLibrary.add(new Variable({ name: "place", input: "5" }));
    const figure = source.add(makeMesh(), "Figure");
    source.add(new EmptyObject(), "Stand").setPosition(new Vector3(5, 0, 0));
    figure.skinJoints = [new SkinJoint("Hip", source.add(new BoneObject(), "Bone"), new Matrix4())];
    figure.position.x.input = formula;
    const archive = await source.pack();

    const reopened = await TestProject.open(archive);
    const other = new TestProject();
    // The same name with another value: a formula that took up this variable on import would put
    // the figure at 100.
    other.library.variableLibrary.add(new Variable({ name: "place", input: "100" }));
    await other.import(archive, QeltImportType.WITH_SCENE_SETTINGS);
    const places = [source, reopened, other].map((project) => {
      const { position, skinJoints } = project.get<BufferObject>("Figure");
      return [position.x.value, skinJoints[0].inverseBindMatrix.elements[12]];
    });
    // One pair for each of the three projects: the x position and the x translation in the joint's
    // matrix, which have to agree.
    expect(places).toEqual(places.map(() => [5, 5]));
  },
);

it("reports the variables that a load had to rename", async () => {
  const archive = await buildEveryKind().pack();
  const project = new TestProject();
  // This variable takes the name "width", so the imported one becomes "width_1". The nested arrays
  // below stand for calls and their arguments, so exactly one signal is expected.
  project.library.variableLibrary.add(new Variable({ name: "width", input: "1" }));
  const renamed = vi.fn();
  project.library.sigRenameImportedVariables.connect(renamed);
  await project.import(archive);
  expect(renamed.mock.calls).toMatchObject([[{ changedVariableNameMap: new Map([["width", "width_1"]]) }]]);
});

it.each(Object.values(QeltImportType))(
  "keeps the formulas of a project on its own variables and data sets after import %i",
  async (importType) => {
    const build = (inputs: Record<string, string>, price: number) => {
      const project = new TestProject();
      for (const [name, input] of Object.entries(inputs))
        project.library.variableLibrary.add(new Variable({ name, input }));
      project.library.dataSetLibrary.add(new DataSet([[price]], 1, "prices"));
      return project;
    };
    // The formula gives 2 + 30 + 100 = 132 here. The target's own "size" forces a new name on the
    // imported one, and "size_1" is already taken by the source's other variable.
    const source = build({ size: "2", size_1: "30" }, 100);
    const formula = "size + size_1 + prices['A1']";
    const material = makeMaterial("Oak");
    // The same formula goes into a position, a material, a condition, an action and the
    // environment, as each place has to follow the renaming.
    source.add(makeMesh(material), "Box").position.x.input = formula;
    material.roughnessValueExp.input = formula;
    const data = { expression: new Expression({ input: formula }) };
    source.library.interactions.add(
      new Interaction("Rule", {
        conditionGroups: [
          new InteractionConditionGroup([
            new InteractionCondition("EXPRESSION", { type: "EXPRESSION", data: data.expression }),
          ]),
        ],
        actions: [
          new InteractionAction(
            "SET_VARIABLE",
            { type: "VARIABLE", data: source.library.variableLibrary.getAll()[0] },
            data,
          ),
        ],
      }),
    );
    source.library.rendererSettings.background.hdrOptions.intensityInput = formula;
    const archive = await source.pack();

    // With this project's own size and prices the formula would give 400 + 30 + 1000 = 1430.
    const project = build({ size: "400" }, 1000);
    const { hdrOptions } = project.library.rendererSettings.background;
    const ownIntensity = hdrOptions.intensity;
    await project.import(archive, importType);
    const { interactions, dataSetLibrary } = project.library;
    const box = project.get("Box");
    const { roughnessValueExp } = box.getActiveMaterial() as MaterialPBR;
    const formulas = [
      ...interactions
        .getAll()[0]
        .getExpressions()
        .filter(({ isFormula }) => isFormula),
    ];
    // The roughness is entered in percent: an input of 132 has the value 1.32.
    expect([box.getPosition().x, roughnessValueExp.value * 100]).toEqual([132, 132]);
    expect(formulas.map((expression) => expression.interpret())).toEqual([132, 132]);
    // Both data sets are called "prices", and the imported one must not replace the project's own.
    expect(dataSetLibrary.getAll()).toHaveLength(2);
    // Just this import type brings the source's environment, with its intensity of 132 percent.
    // The others leave the intensity that was read before the import.
    const bringsEnvironment = importType === QeltImportType.WITH_ADDING_TO_LIBRARY;
    expect(hdrOptions.intensity).toBe(bringsEnvironment ? 1.32 : ownIntensity);
  },
);

it("evaluates the formulas in the poses of every kind of object", async () => {
  const source = buildEveryKind();
  // Each object gets a formula that isn't 0, so a kind whose formula isn't evaluated on loading
  // would appear in the list below.
  for (const { euler } of source.library.getAllRecursive()) euler.x.input = "width * 10";
  const { library } = await TestProject.open(await source.pack());
  const unturned = library.getAllRecursive().filter(({ euler }) => euler.x.value === 0);
  expect(unturned.map(({ type }) => type)).toEqual(["HOTSPOT"]); // which always faces the viewer
});

it("cleans up once, however many objects a project replaces", async () => {
  const source = new TestProject();
  source.add(makeMesh(), "Box");
  const archive = await source.pack();
  const countSweeps = async (objectCount: number) => {
    const project = new TestProject();
    for (let i = 0; i < objectCount; i++) project.add(makeMesh(), `Old ${i}`);
    // The spy is set after the old objects are added, so it counts the sweeps of the import alone.
    const sweep = vi.spyOn(project.library.materialSweeper, "sweep");
    await project.import(archive);
    expect(project.outline()).toBe("Box");
    return sweep.mock.calls.length;
  };
  // The counts for 20 objects and for one are compared with each other, so the number of sweeps in
  // an import may change as long as it doesn't grow with the objects.
  expect(await countSweeps(20)).toBe(await countSweeps(1));
});

// Here the ids in the archive all exist in the project already, and updating them must neither add
// nodes nor change their order.
it("saves the same bytes after loading a project over itself", async () => {
  const archive = await buildEveryKind().pack();
  const project = await TestProject.open(archive);
  await project.load(archive);
  expect(asText(await project.pack())).toEqual(asText(archive));
});
