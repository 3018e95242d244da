/*
 * Checks that edits to a project survive being stored and reopened, and that undo and redo restore
 * its state exactly. Most tests build a `TestProject`, turn it into an `EditedProject`, edit that,
 * and call `store`; then they look at the names `store` returns or at what `reopen` loads. Objects
 * are looked up by name after `edit` and again after `reopen`, so the checks concern the loaded
 * project and not the source. The later tests start from a shared rich scene and compare
 * descriptions of the whole project before and after an edit.
 */
import { expect, it, vi } from "vitest";
import { Box3, Matrix4, Vector3 } from "../core/math";
import { Expression } from "../expressions/expression";
import { Variable } from "../expressions/variable";
import type { StructuredGeometry } from "../geometry/polygonMesh/structuredGeometry";
import { Animation } from "../interactions/animation/animation";
import { Interaction } from "../interactions/model/interaction";
import { InteractionAction } from "../interactions/model/interactionAction";
import { makeMesh } from "../loading/testing/everyKind";
import { TestProject } from "../loading/testing/testProject";
import { SVGObject } from "../objects/svg/svgObject";
import { SVGShapes } from "../objects/svg/svgShapes";
import { Text3D } from "../objects/text/text3D";
import { Camera } from "../scene/cameras/camera";
import { EmptyObject } from "../scene/groups/emptyObject";
import { SpotLight } from "../scene/lights/spotLight";
import { BoneObject } from "../scene/meshes/boneObject";
import type { BufferObject } from "../scene/meshes/bufferObject";
import { SkinJoint } from "../scene/meshes/skinJoint";
import type { QeltTexture } from "../textures/qeltTexture";
import { EditedProject, listDifferences } from "./testing/editing/editedProject";
import { editRichScene } from "./testing/editing/richScene";

it("saves the formulas that follow a renamed variable", async () => {
  const source = new TestProject();
  const width = new Variable({ name: "width", input: "2" });
  source.library.variableLibrary.add(width);
  source.library.variableLibrary.add(new Variable({ name: "double", input: "width * 2" }));
  const text = source.add(new Text3D(), "Text");
  // The escaped dollar sign keeps `${width}` as literal text for the engine to evaluate;
  // unescaped, the template would insert the `Variable` object here.
  text.settings.expressionInput = `\${width} cm`;
  const data = { expression: new Expression({ input: "width + 1" }) };
  const action = new InteractionAction("SET_VARIABLE", { type: "VARIABLE", data: width }, data);
  source.library.interactions.add(new Interaction("Grow", { actions: [action] }));

  const project = await EditedProject.edit(source);
  // Only the variable is touched. The formula of another variable, the text and the data of the
  // action must all take the new name by themselves, and be stored with it.
  project.library.variableLibrary.getByName("width")?.setName("size");
  await project.store();
  const reopened = await project.reopen();
  const { library } = reopened;
  expect([
    library.variableLibrary.getByName("double")?.input,
    reopened.get<Text3D>("Text").settings.expressionInput,
    library.interactions.getAll()[0].getActions()[0].additionalData.expression?.input,
  ]).toEqual(["size * 2", `\${size} cm`, "size + 1"]);
});

it("saves every kind of edit of a camera and a light", async () => {
  const source = new TestProject();
  source.add(new Camera(), "Camera");
  source.add(new SpotLight(), "Lamp");
  const project = await EditedProject.edit(source);
  const camera = project.get<Camera>("Camera");
  const [blur, limits, turntable] = [
    camera.getDepthOfFieldSettings(),
    camera.getPreviewControlsSettings(),
    camera.getPreviewTurntableSettings(),
  ];
  // These change the very objects that the getters returned, before any setter runs. The setters
  // below get the same objects back, and each call must still count as an edit of the camera.
  Object.assign(blur, { size: 3 });
  Object.assign(limits.orbitLimits, { upLimit: 5 });
  Object.assign(turntable, { enabled: true });
  const edits = [
    () => camera.setClipPlanes(3, 300),
    () => camera.setOrthographicSize(7),
    () => camera.setDepthOfFieldSettings(blur),
    () => camera.setPreviewControlsSettings(limits),
    () => camera.setPreviewTurntableSettings(turntable),
    () => camera.setTargetDistance(7),
  ];
  // Stores after every single edit. With one store at the end, a single noticed edit would put
  // "Camera" in the list and hide the others that went unnoticed.
  for (const edit of edits) {
    edit();
    expect(await project.store()).toContain("Camera");
  }
  // The distance is set on the target point and not on the light, yet the light must be listed as
  // changed.
  project.get<SpotLight>("Lamp").getTargetPoint().setDistance(7);
  expect(await project.store()).toContain("Lamp");
});

it("saves the smoothing of a text, and the sharpness of a drawing with all that show it", async () => {
  const source = new TestProject();
  source.add(new Text3D(), "Text");
  const drawing = source.add(new SVGObject(), "Drawing");
  drawing.settings.data = new SVGShapes(new Blob(["<svg/>"]), "Drawing");
  const project = await EditedProject.edit(source);
  const shown = project.get<SVGObject>("Drawing");
  project.add(shown.clone(), "Twin");
  // "Twin" stays as `clone` made it, while "Likeness" gets settings of its own, so the change of
  // the drawing's data below has to reach both kinds of copy.
  project.add(shown.clone(), "Likeness").unlinkSettings();
  // Flushes the added clones. Otherwise their names could turn up in the later results just
  // because they are new.
  await project.store();
  project.get<Text3D>("Text").setSmoothThreshold(7);
  expect(await project.store()).toContain("Text");
  // The fallback object only satisfies the type: if `data` were null, the resolution would land on
  // a throwaway object and the drawing would stay as it was.
  Object.assign(shown.settings.data ?? {}, { textureResolution: 512 });
  expect(await project.store()).toEqual(expect.arrayContaining(["Drawing", "Twin", "Likeness"]));
});

it("saves and shows moved vertices", async () => {
  const source = new TestProject();
  source.add(makeMesh(), "Box");
  const project = await EditedProject.edit(source);
  const box = project.get<BufferObject>("Box");
  project.do((undoredo) => project.library.bufferObjectToLineObject(box, undoredo));
  await project.store();
  // Read after the conversion and the store, so the vertex comes from the geometry that the box
  // holds by then.
  const mesh = box.getGeometry() as StructuredGeometry;
  const [vertex] = mesh.verticesSet;
  const changes = vi.fn();
  // Connected only now, so that the conversion above cannot supply the "GEOMETRY" change that the
  // test waits for.
  project.changes.sigLibraryObjectChange.connect(({ type }) => changes(type));
  project.do((undoredo) => mesh.positionVertices(undoredo, [{ vertex, position: new Vector3(0, 0, 9) }]));
  expect(changes).toHaveBeenCalledWith("GEOMETRY");
  await project.store();
  // The moved vertex is the highest point of the box, so the top of the bounding box shows whether
  // its position was stored.
  expect((await project.reopen()).get("Box").getBBox(new Box3()).max.z).toBe(9);
});

it("saves a skin that comes back with its bone", async () => {
  const source = new TestProject();
  const figure = source.add(makeMesh(), "Figure");
  figure.skinJoints = [new SkinJoint("Hip", source.add(new BoneObject(), "Bone"), new Matrix4())];
  const project = await EditedProject.edit(source);
  project.get("Figure").setPosition(new Vector3(1, 2, 3));
  project.do((undoredo) => project.library.remove(project.get("Bone"), undoredo));
  // Stores the state without the bone first. The store after the undo then has to bring back both
  // the bone and the joint that refers to it, instead of finding nothing to save.
  await project.store();
  project.history.undo();
  await project.store();
  expect((await project.reopen()).get<BufferObject>("Figure").skinJoints).toHaveLength(1);
});

it("saves animations without keys, which actions may play", async () => {
  const source = new TestProject();
  const { animations, interactions } = source.library;
  const [empty, slide] = [new Animation("Empty"), new Animation("Slide")];
  // The only key of "Slide" belongs to the box, so removing the box below leaves this animation
  // without keys, as "Empty" has been from the start.
  slide.setKeyframe(null, {
    plugin: source.add(makeMesh(), "Box"),
    path: "position_z",
    time: 1,
    value: 5,
  });
  // The callback also adds each animation to the library, which keeps actions and library in the
  // same order. The comparison of the two lists at the end depends on that.
  const actions = [empty, slide].map((data) => {
    animations.add(data);
    return new InteractionAction("ANIMATION_PLAY", { type: "ANIMATION", data });
  });
  interactions.add(new Interaction("Play", { actions }));
  const project = await EditedProject.edit(source);
  project.do((undoredo) => project.library.remove(project.get("Box"), undoredo));
  await project.store();
  const reopened = await project.reopen();
  const played = reopened.library.interactions
    .getAll()[0]
    .getActions()
    .map(({ object }) => object.data);
  expect(played).toEqual(reopened.library.animations.getAll());
  expect(reopened.problems).toEqual([]);
});

it("keeps deleted variants out of a project, although a widget has images for them", async () => {
  const project = await editRichScene();
  const switcher = project.get("Variants");
  const before = project.outline();
  project.do((undoredo) => project.library.remove(switcher, undoredo));
  await project.store();
  // Compares with the edited project as it is now, not with `before`, because the variants are
  // gone from both.
  expect((await project.reopen()).outline()).toBe(project.outline());
  // The undo comes after the store, so saving must not cost the history what it needs to bring the
  // variants back.
  project.history.undo();
  expect(project.outline()).toBe(before);
});

// Each row holds a name for the title and an edit. Several edits take the first item of a library,
// so the rich scene must contain at least one of each kind, in use in the way the name says.
it.each<[string, (project: EditedProject) => unknown]>([
  [
    "a panel that an action hides",
    ({ library, history }) => library.uiLibrary.remove(library.uiLibrary.getAll()[0], history),
  ],
  [
    "an animation that an action plays",
    ({ library, history }) => library.animations.remove(library.animations.getAll()[0], history),
  ],
  [
    "an event that a trigger waits for",
    ({ library, history }) => library.qeltEventLibrary.remove(library.qeltEventLibrary.getAll()[0], history),
  ],
  [
    "a variable in formulas",
    ({ library, history }) => library.variableLibrary.remove(library.variableLibrary.getAll()[0], history),
  ],
  [
    "a selection that a trigger watches",
    ({ library, history }) => library.pluginSelections.remove(library.pluginSelections.getAll()[0], history),
  ],
  [
    "a texture in use",
    ({ library, history }) => library.textures.remove(library.textures.getAll()[0], history),
  ],
  ["an operand of a boolean", (project) => project.library.remove(project.get("Union"), project.history)],
  [
    "the pivot of a shared mesh",
    (project) => project.get("Chair").bakePosition(project.history, new Vector3(1, 2, 3)),
  ],
  [
    "a material with a second UV set",
    (project) => project.library.unlinkMaterial([project.get("Chair")], project.history),
  ],
  [
    "the group of a hidden variant",
    (project) => project.library.addPlugin(new EmptyObject(), project.history, [project.get("Green")]),
  ],
  [
    "the group of a turned object with formulas",
    (project) => project.library.addPlugin(new EmptyObject(), project.history, [project.get("Group")]),
  ],
])("gives back %s", async (_, edit) => {
  const project = await editRichScene();
  const before = await project.describe();
  // The edits pass the project's history on themselves, so this callback needs no argument.
  project.do(() => edit(project));
  const after = await project.describe();
  // An edit that changed nothing would pass the undo check below without proving anything, so a
  // difference is required first.
  expect(listDifferences(before, after)).not.toEqual([]);
  project.history.undo();
  expect(listDifferences(before, await project.describe())).toEqual([]);
  project.history.redo();
  // Redo must lead to the state described right after the edit, not merely to one that differs
  // from `before`.
  expect(listDifferences(after, await project.describe())).toEqual([]);
});

it("keeps the images of swatches that show as a list, but not in view", async () => {
  const { library } = await editRichScene();
  // The count is taken before the cleanup, so a swatch image dropped along with unused materials
  // would lower it.
  const count = library.textures.getSize();
  library.deleteUnusedMaterials();
  expect(library.textures.getSize()).toBe(count);
  const isInList = (texture: QeltTexture) => texture.getName().startsWith("swatch of");
  // The same three images count as used in general but not when the argument is true, which is the
  // difference between showing in a list and being in view.
  expect(library.getAllUsedTextures().filter(isInList)).toHaveLength(3);
  expect(library.getAllUsedTextures(true).filter(isInList)).toEqual([]);
});
