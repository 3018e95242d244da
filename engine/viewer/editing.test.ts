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
import { Text3D } from "../objects/text/text3D";
import { Camera } from "../scene/cameras/camera";
import { SpotLight } from "../scene/lights/spotLight";
import { BoneObject } from "../scene/meshes/boneObject";
import type { BufferObject } from "../scene/meshes/bufferObject";
import { SkinJoint } from "../scene/meshes/skinJoint";
import { EditedProject } from "./testing/editing/editedProject";

it("saves the formulas that follow a renamed variable", async () => {
  const source = new TestProject();
  const width = new Variable({ name: "width", input: "2" });
  source.library.variableLibrary.add(width);
  source.library.variableLibrary.add(new Variable({ name: "double", input: "width * 2" }));
  const text = source.add(new Text3D(), "Text");
  text.settings.expressionInput = `\${width} cm`;
  const data = { expression: new Expression({ input: "width + 1" }) };
  const action = new InteractionAction("SET_VARIABLE", { type: "VARIABLE", data: width }, data);
  source.library.interactions.add(new Interaction("Grow", { actions: [action] }));

  const project = await EditedProject.edit(source);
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
  for (const edit of edits) {
    edit();
    expect(await project.store()).toContain("Camera");
  }
  project.get<SpotLight>("Lamp").getTargetPoint().setDistance(7);
  expect(await project.store()).toContain("Lamp");
});

it("saves and shows moved vertices", async () => {
  const source = new TestProject();
  source.add(makeMesh(), "Box");
  const project = await EditedProject.edit(source);
  const box = project.get<BufferObject>("Box");
  project.do((undoredo) => project.library.bufferObjectToLineObject(box, undoredo));
  await project.store();
  const mesh = box.getGeometry() as StructuredGeometry;
  const [vertex] = mesh.verticesSet;
  const changes = vi.fn();
  project.changes.sigLibraryObjectChange.connect(({ type }) => changes(type));
  project.do((undoredo) => mesh.positionVertices(undoredo, [{ vertex, position: new Vector3(0, 0, 9) }]));
  expect(changes).toHaveBeenCalledWith("GEOMETRY");
  await project.store();
  expect((await project.reopen()).get("Box").getBBox(new Box3()).max.z).toBe(9);
});

it("saves a skin that comes back with its bone", async () => {
  const source = new TestProject();
  const figure = source.add(makeMesh(), "Figure");
  figure.skinJoints = [new SkinJoint("Hip", source.add(new BoneObject(), "Bone"), new Matrix4())];
  const project = await EditedProject.edit(source);
  project.get("Figure").setPosition(new Vector3(1, 2, 3));
  project.do((undoredo) => project.library.remove(project.get("Bone"), undoredo));
  await project.store();
  project.history.undo();
  await project.store();
  expect((await project.reopen()).get<BufferObject>("Figure").skinJoints).toHaveLength(1);
});

it("saves animations without keys, which actions may play", async () => {
  const source = new TestProject();
  const { animations, interactions } = source.library;
  const [empty, slide] = [new Animation("Empty"), new Animation("Slide")];
  slide.setKeyframe(null, {
    plugin: source.add(makeMesh(), "Box"),
    path: "position_z",
    time: 1,
    value: 5,
  });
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
