/*
 * Runs the editor operations on small scenes and checks their results through the public methods.
 * Where undo matters, a test passes a `read` function and an edit to `expectEdit`, which compares
 * the state before, after and once undone. Such edits must record into `scene.history`, since that
 * is what `scene.undo` is expected to reverse. The clipboard and material tests check results
 * directly instead.
 */
import { expect, it } from "vitest";
import { Matrix4 } from "../../core/math";
import { bufferGeometryToStructured } from "../../geometry/conversions";
import { makeCube } from "../../geometry/testing/testGeometries";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { Animation } from "../../interactions/animation/animation";
import { AnimationSelection } from "../../interactions/animation/animationSelection";
import { collectKeyframeIds } from "../../interactions/animation/keyframesMap";
import { buildEveryKind } from "../../loading/testing/everyKind";
import { TestProject } from "../../loading/testing/testProject";
import { Bend } from "../../modifiers/deformers/bend";
import { BooleanOperator } from "../../modifiers/mesh/boolean/booleanOperator";
import { ClippingPlane } from "../../objects/clipping/clippingPlane";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import { ViewType } from "../../scene/meshes/viewType";
import type { PluginSelection } from "../../scene/selection/pluginSelection";
import { Customizer } from "../../ui/model/widgets/customizer";
import { GeometryUV1Data } from "../collections/geometryUV1Data";
import { group, material, mesh, names, select, TestScene } from "../testing/testScene";

/** Expects what an edit leads to, and that undoing it restores what there was before. */
function expectEdit<State>(scene: TestScene, read: () => State, edit: () => void, expected: State): void {
  // `read` has to return a fresh snapshot on each call, as the first one is compared again after
  // the undo.
  const before = read();
  // Guards against a test that would pass although its edit does nothing.
  expect(before).not.toEqual(expected);
  edit();
  expect(read()).toEqual(expected);
  // A single undo has to reverse the whole callback, even one that makes four edits.
  scene.undo();
  expect(read()).toEqual(before);
}

it("unlinks a shared geometry, material and settings", () => {
  const oak = material("Oak");
  const [left, right, plane] = [mesh("Left", oak), mesh("Right", oak), new ClippingPlane()];
  // Links the two meshes through one geometry. The planes are linked below, by building the second
  // from the first one's settings.
  right.setGeometry(left.geometry);
  const scene = new TestScene(left, right, plane, new ClippingPlane(plane.settings));
  const read = () => ({
    linked: names(scene.getLosWithLinkedGeometry([right])),
    counts: [scene.createSharedGeometriesMap().size, scene.createSharedMaterialsMap([left, right]).size],
    planes: scene.createSharedSettingsMap().get(plane.settings)?.size,
    unlinkable: [
      scene.isUnlinkableMaterial(oak),
      scene.containsUnlinkableMaterial([right]),
      scene.containsUnlinkableSettings([plane]),
    ],
  });
  // Two meshes on one geometry and one material give maps with a single entry each, while the
  // shared settings have two holders.
  expect(read()).toEqual({
    linked: ["Right", "Left"],
    counts: [1, 1],
    planes: 2,
    unlinkable: [true, true, true],
  });
  // Only one holder of each pair is unlinked. The other keeps the original, so the geometry and
  // material counts go from 1 to 2 and the settings are left with one plane.
  const unlink = () =>
    scene.unlink([right, plane], scene.history, { geometry: true, material: {}, settings: {} });
  expectEdit(scene, read, unlink, {
    linked: ["Right"],
    counts: [2, 2],
    planes: 1,
    unlinkable: [false, false, false],
  });
});

// Both meshes have a UV set for the same material, but only the one passed to `duplicateMaterial`
// may get a set for the copy.
it("duplicates a material with the second UV set of the object that gets it", () => {
  const oak = material("Oak");
  const objects = [mesh("Left", oak), mesh("Right", oak)];
  const scene = new TestScene(...objects);
  for (const object of objects)
    scene.uv1Library.add(new GeometryUV1Data(oak, object, "", Float32Array.of(0, 1)));
  const copy = scene.duplicateMaterial(objects[1], null, oak);
  // Lists the owners of UV sets, first for the original material and then for the copy.
  const getOwners = () =>
    [oak, copy].map((one) => names(scene.uv1Library.getAllUV1Data(one).map((data) => data.originalPlugin)));
  expect([scene.materials.contains(copy), getOwners()]).toEqual([true, [["Left", "Right"], ["Right"]]]);
  // Removing the sets of the original must not take those of the copy along.
  scene.uv1Library.removeUV1s(oak);
  expect(getOwners()).toEqual([[], ["Right"]]);
});

it("toggles how objects and elements are shown in an editor", () => {
  const [box, panel] = [mesh("Box"), new Customizer()];
  const scene = new TestScene(box);
  const { history, uiLibrary } = scene;
  uiLibrary.add(panel);
  const read = () => [
    box.isExpanded(),
    panel.isExpanded(),
    box.isTransformationHidden(),
    box.getCurrentViewType(),
  ];
  // The panel lives in the UI library, so it is toggled there, but into the same history as the
  // box.
  const toggle = () => {
    scene.toggleObjectsExpanded([box], history);
    uiLibrary.toggleObjectsExpanded([panel], history);
    scene.toggleHideTransformation([box], history);
    scene.toggleObjectsViewType([box], history, ViewType.WIRED);
  };
  // The negated values are computed before `expectEdit` runs the edit, so they refer to the
  // initial state.
  expectEdit(scene, read, toggle, [!box.isExpanded(), !panel.isExpanded(), true, ViewType.WIRED]);
});

// The bone is referred to in three ways at once, and each has its own operation to release it.
it("takes an object out of skins, clipping planes and the AR selection", () => {
  const [arm, bone, plane] = [mesh("Arm"), group("Bone"), new ClippingPlane()];
  const scene = new TestScene(arm, bone, plane);
  arm.skinJoints = [new SkinJoint("Bone", bone, new Matrix4())];
  plane.settings.targetSelection = bone;
  scene.zintaraSettings.arSettings.exportedSelectionId = bone.databaseId;
  const read = () => [
    arm.skinJoints.length,
    plane.getTargetSelection()?.getName(),
    scene.getARSelection()?.getName(),
  ];
  const takeOut = () => {
    scene.removeBoneReferenceFromObjects(bone, scene.history);
    scene.replaceAllClippingPlaneSelections(bone, arm, scene.history);
    scene.removePluginFromARSelection(bone, scene.history);
  };
  // The skin is left without joints, the plane now targets the arm, and the AR selection finds no
  // object.
  expectEdit(scene, read, takeOut, [0, "Arm", undefined]);
});

it("leaves a clipping plane whose target is removed with nothing to cut, also after a save", async () => {
  const [arm, plane] = [mesh("Arm"), new ClippingPlane()];
  const scene = new TestScene(arm, plane);
  plane.settings.targetSelection = arm;
  // The count shows that the plane ends up with a selection of its own instead of the removed
  // object.
  const read = () => [plane.getTargetSelection() === arm, scene.pluginSelections.getAll().length];
  expectEdit(scene, read, () => scene.remove(arm, scene.history), [false, 1]);

  // Repeats the removal in a project that is packed and opened again, where the target must come
  // back as an empty selection. No undo is needed, hence the null recorder.
  const project = buildEveryKind();
  project.get<ClippingPlane>("Cut").settings.targetSelection = project.get("Bracket");
  project.library.remove(project.get("Bracket"), null);
  const target = (await TestProject.open(await project.pack()))
    .get<ClippingPlane>("Cut")
    .getTargetSelection();
  expect([...(target as PluginSelection).getObjects()]).toEqual([]);
});

it("turns a polygon mesh into triangles", () => {
  const box = mesh("Box");
  box.setGeometry(bufferGeometryToStructured(makeCube()));
  const scene = new TestScene(box);
  const isTriangles = () => box.geometry instanceof QeltBufferGeometry;
  // Here the state is a single boolean: false for polygons, true once converted, and false again
  // after the undo.
  expectEdit(scene, isTriangles, () => scene.lineObjectToBufferObject(box, scene.history), true);
});

// The check is on the originals, not the clones: copying must not switch them back on.
it("leaves a modifier turned off that is copied", () => {
  const [bend, cut] = [new Bend(), new BooleanOperator()];
  const scene = new TestScene(bend, cut);
  for (const object of [bend, cut]) object.setTurnedOn(false);
  scene.copyObjectSelection(select(bend, cut));
  expect([bend.isTurnedOn(), cut.isTurnedOn()]).toEqual([false, false]);
});

it("copies keyframes, by themselves or with their objects", () => {
  const [door, wheel, open] = [mesh("Door"), mesh("Wheel"), new Animation("Open")];
  const car = group("Car", door);
  const scene = new TestScene(car, wheel);
  open.setKeyframe(null, { plugin: door, path: "position_z", time: 2, value: 8 });
  scene.animations.add(open);
  // The car has no keyframes itself but contains the door, which has one. The wheel has none, so
  // its empty copy is filtered out.
  expect([car, wheel].map((object) => scene.copyAnimationsByObjects(select(object)).length)).toEqual([1, 0]);

  const keys = new AnimationSelection();
  keys.animation = open;
  // An animation without chosen keyframes copies nothing, so there is no timestamp and the buffer
  // is still unset.
  expect([scene.copyAnimationSelection(keys), scene.getPasteKeyframesData()]).toEqual(["", null]);
  // Picks the keyframes of the door by id, after which the same selection can be copied.
  keys.keyframes = collectKeyframeIds(open.getKeyframes(), [door]);
  expect(scene.copyAnimationSelection(keys)).not.toBe("");
  expect(names(scene.getPasteKeyframesData()?.animationKeyframes?.keys() ?? [])).toEqual(["Door"]);
});
