/*
 * Builds a small shop from groups, variants, a bone and meshes, and checks what it draws and
 * stores through edits, undo, state restoring, copying and export. `beforeEach` makes the whole
 * tree anew, so a test may change it freely. The tests see the scene through two summaries: `draw`
 * gives one corner of each mesh that shows, and `getStates` the stored state of the whole tree,
 * hidden variants included. Undo and restoring are checked by taking both before a change and
 * comparing them afterwards.
 */
import { beforeEach, expect, it } from "vitest";
import { Euler, Quaternion, Vector3 } from "../core/math";
import { Command, UndoRedo } from "../core/undoRedo";
import { UV_TYPE } from "../geometry/geometry";
import { makeSquare } from "../geometry/testing/testGeometries";
import type { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { MaterialFlatColor } from "../materials/materialFlatColor";
import { EmptyObject } from "./groups/emptyObject";
import { ObjectSwitcher } from "./groups/objectSwitcher";
import { BoneObject } from "./meshes/boneObject";
import { BufferObject } from "./meshes/bufferObject";
import { SkinJoint } from "./meshes/skinJoint";
import type { ExportMeshData } from "./plugin/exportObjectData";
import type { Plugin } from "./plugin/plugin";
import { collectTasks } from "./testing/testRenderScene";

// A shop, put together as a loader does it: objects and their children first, then what refers to other objects.
//
//   Shop
//     Chairs       variants, turned by 90 degrees
//       Stool
//       Bench      the active one
//         Seat
//         Back
//     Pole         a bone
//     Flags        a group with a projection of 4 x 4
//       Flag       a mesh that the pole moves

const QUARTER = new Quaternion().setFromEuler(new Euler(0, 0, Math.PI / 2));

let shop: EmptyObject;
let chairs: ObjectSwitcher;
let pole: BoneObject;
let flags: EmptyObject;
/**
 * Taking them from an empty array declares five variables of one type; they are undefined until
 * `beforeEach` fills them.
 */
let [stool, bench, seat, back, flag]: Plugin[] = [];

function makeMesh(name: string, x: number, y: number): BufferObject {
  const mesh = new BufferObject(makeSquare());
  mesh.setName(name);
  mesh.setPosition(new Vector3(x, y, 0));
  // Two finishes, of which the plain one is active, so that a test can switch or remove a material
  // and see it in the names.
  for (const finish of ["plain", "fine"]) {
    const material = new MaterialFlatColor();
    material.setName(`${name}, ${finish}`);
    mesh.addMaterialToList(null, material, true, finish === "plain");
  }
  return mesh;
}

/** A mesh of which all corners follow the first joint. */
function makeCloth(name: string, x: number, y: number): BufferObject {
  const cloth = makeMesh(name, x, y);
  const mesh = cloth.getGeometry() as QeltBufferGeometry;
  mesh.joints = new Uint16Array(24);
  // Each corner has four joint slots, so 24 values serve the six corners of two triangles. Weight
  // 1 in the first slot and 0 in the others leave joint 0 alone in charge.
  mesh.jointWeights = Float32Array.from({ length: 24 }, (_, i) => (i % 4 === 0 ? 1 : 0));
  return cloth;
}

beforeEach(() => {
  [shop, bench, flags] = ["Shop", "Bench", "Flags"].map((name) => new EmptyObject(name));
  [chairs, pole] = [new ObjectSwitcher("Chairs"), new BoneObject("Pole")];
  // Kept under its own type, since `flag` is declared as a `Plugin` and the skin joints are set
  // further down.
  const cloth = makeCloth("Flag", 1, 0);
  [stool, seat, back, flag] = [
    makeMesh("Stool", 0, 0),
    makeMesh("Seat", 0, 0),
    makeMesh("Back", 0, 1),
    cloth,
  ];
  for (const child of [chairs, pole, flags]) shop.setChild(child);
  for (const child of [stool, bench]) chairs.setChild(child);
  for (const child of [seat, back]) bench.setChild(child);
  flags.setChild(flag);
  chairs.setPosition(new Vector3(10, 0, 0));
  chairs.setEuler(new Euler(0, 0, Math.PI / 2));
  pole.setPosition(new Vector3(1, 0, 0));
  const transform = { position: new Vector3(), orientation: new Quaternion(), scale: new Vector3(4, 4, 1) };
  flags.setUV0Projection({ type: "plane", align: "z", transform });

  // Must come after the pole and the flag are placed: the matrix holds the flag's place as seen
  // from the pole. At rest the pole's matrix cancels its inverse, and the flag stays where its own
  // matrix puts it; a later turn of the pole carries it along.
  cloth.skinJoints = [new SkinJoint("", pole, pole.getMatrixInverse().multiply(flag.getMatrix()))];
  chairs.setActiveChildId(bench.databaseId);
});

/** For each mesh that shows, by its material: where its corner (1, 1) is in the world, and on the texture. */
function draw(scene: Plugin = shop): Record<string, number[]> {
  // The names of the materials are the keys, so equally named ones would leave a single entry;
  // `makeMesh` therefore puts the mesh's name in front.
  const tasks = collectTasks(scene).map(
    ({ geometry, worldMatrix: matrix, jointMatrices, facesMaterial: faces }) => {
      const mesh = geometry as QeltBufferGeometry;
      const place = jointMatrices ? mesh.getJointMatrix(jointMatrices, 2) : matrix;
      // Corner 2 starts at 2 * 3 = 6 in the positions and at 2 * 2 = 4 in the UVs.
      const { x, y } = new Vector3().fromArray(mesh.vertices, 6).applyMatrix4(place);
      const uv = mesh.uvs.get(UV_TYPE.TEXCOORD0)?.slice(4, 6) ?? [];
      // Rounding hides the tiny errors of the quarter turns, and adding 0 makes 0 of -0, which
      // `toEqual` tells apart.
      return [faces?.getName(), [x, y, ...uv].map((n) => Math.round(n * 1e4) / 1e4 + 0)];
    },
  );
  return Object.fromEntries(tasks);
}

const getStates = () =>
  shop
    .getChildrenAndThisRecursive()
    .map((object) => [
      object.getName(),
      object.getCurrentStatePairs(false),
      object.getMaterialList().map((material) => material.getName()),
    ]);

it("shows the active variant, and a skinned mesh with the projection of its group", () => {
  // The turn of the variants takes (x, y) to (-y, x) before the shift by 10: the seat's corner (1,
  // 1) comes to (9, 1), and the back's, (1, 2) with its offset, to (8, 1). The flag's corner is at
  // (2, 1) in its group, where the projection gives 2 / 4 + 0.5 = 1 and 1 / 4 + 0.5 = 0.75.
  expect(draw()).toEqual({
    "Seat, plain": [9, 1, 1, 1],
    "Back, plain": [8, 1, 1, 1],
    "Flag, plain": [2, 1, 1, 0.75],
  });
  pole.setOrientation(QUARTER);
  // Seen from the pole at (1, 0), the corner is at (1, 1); the turn takes it to (-1, 1), which is
  // (0, 1) in the world. The texture doesn't slide with the pose.
  expect(draw()["Flag, plain"]).toEqual([0, 1, 1, 0.75]);
});

// `isSeen` tells whether the edit alters the picture. Baking a pivot changes the stored state but
// must leave each corner where it was.
it.each<[string, isSeen: boolean, (undoredo: UndoRedo) => void]>([
  [
    "the pivot of the projected group",
    false,
    (undoredo) => flags.bakePosition(undoredo, new Vector3(3, 3, 0)),
  ],
  ["the pivot of the skinned mesh", false, (undoredo) => flag.bakePosition(undoredo, new Vector3())],
  ["the turned pivot of the variants", false, (undoredo) => chairs.bakeOrientation(undoredo)],
  [
    "the pose",
    true,
    (undoredo) => {
      // Read before the turn, because the end of the transform needs the old values to make a step
      // that can be undone.
      const start = [pole.getPosition(), pole.getQuaternion(), pole.getEuler(), pole.getScale()] as const;
      pole.setOrientation(QUARTER);
      pole.onObjectTransformEnd(...start, undoredo);
    },
  ],
  ["a removed material", true, (undoredo) => seat.removeMaterialFromList(undoredo, seat.getActiveMaterial())],
  ["a new material", true, (undoredo) => flag.setActiveMaterial(undoredo, new MaterialFlatColor())],
  [
    "the variant",
    true,
    (undoredo) => {
      const choose = ({ databaseId }: Plugin) => chairs.setActiveChildId(databaseId);
      const [execute, unexecute] = [() => choose(stool), () => choose(bench)];
      undoredo.do(new Command(chairs, execute, [], unexecute));
    },
  ],
])("undoes and redoes an edit of %s", (_, isSeen, edit) => {
  const record = () => [draw(), getStates()];
  const before = record();
  const undoredo = new UndoRedo();
  edit(undoredo);
  const after = record();
  // Without this, an edit that did nothing would pass the rest of the test.
  expect(after[1]).not.toEqual(before[1]);
  if (isSeen) expect(after[0]).not.toEqual(before[0]);
  else expect(after[0]).toEqual(before[0]);
  // A single undo has to take back the whole edit, and a single redo has to bring it back.
  undoredo.endBlock().undo();
  expect(record()).toEqual(before);
  undoredo.redo();
  expect(record()).toEqual(after);
});

it("comes back from a map of its state fields", () => {
  const [drawn, states] = [draw(), getStates()];
  const fields = shop
    .getChildrenAndThisRecursive()
    .flatMap((object) =>
      object
        .getCurrentStatePairs(false)
        .map(([key]) => [object, key, object.getStateField(key, false)] as const),
    );
  chairs.setActiveChildId(stool.databaseId);
  chairs.setEuler(new Euler(1, 2, 3));
  flags.setScale(new Vector3(2, 2, 2));
  pole.setPosition(new Vector3(5, 5, 5));
  flag.setVisible(false);
  back.setActiveMaterial(null, back.getMaterialList()[1]);
  // Proves that the changes took hold before the fields are written back: the bench and its parts
  // gave way to the stool, and the flag is hidden.
  expect(Object.keys(draw())).toEqual(["Stool, plain"]);
  for (const [object, key, value] of fields) object.setStateField(key, value);
  expect([draw(), getStates()]).toEqual([drawn, states]);
});

it("is copied, with a skeleton of its own", () => {
  const copy = shop.clone();
  const copies = new Map<Plugin, Plugin>();
  shop.fillCopyMap(copy, copies);
  // The joints of the copied flag still refer to the original pole, so each is led to the copy
  // through the map.
  for (const joint of (copies.get(flag) as BufferObject).skinJoints) {
    joint.joint = copies.get(joint.joint as Plugin) ?? null;
  }
  // The copied bench has an id of its own, by which the copied switcher must choose it.
  (copies.get(chairs) as ObjectSwitcher).setActiveChildId(copies.get(bench)?.databaseId ?? null);
  const drawn = draw();
  expect(draw(copy)).toEqual(drawn);
  copies.get(pole)?.setOrientation(QUARTER);
  expect(draw(copy)["Flag, plain"]).toEqual([0, 1, 1, 0.75]);
  // Had the two scenes a joint in common, turning the copied pole would move the original flag as
  // well.
  expect(draw()).toEqual(drawn);
});

it("is exported as a tree of what shows, with the skeleton", () => {
  // The second round shows that an export leaves nothing behind that changes the next one.
  for (let round = 0; round < 2; round++) {
    const records = shop.getExportObjects({ getUV1Data: () => null });
    // `parent` is an index into the records; that of the root finds no record, hence undefined.
    // The stool is missing because it isn't the active variant.
    expect(records.map(({ name, parent }) => [name, records[parent]?.name])).toEqual([
      ["Shop", undefined],
      ["Chairs", "Shop"],
      ["Bench", "Chairs"],
      ["Seat", "Bench"],
      ["Back", "Bench"],
      ["Pole", "Shop"],
      ["Flags", "Shop"],
      ["Flag", "Flags"],
    ]);
    expect((records[7] as ExportMeshData).jointIDs).toEqual([pole.databaseId]);
  }
});
