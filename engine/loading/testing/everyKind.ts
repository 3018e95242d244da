/*
 * Fills a test project with a scene that touches as many kinds of stored data as it can. The main
 * function builds the objects, materials and widgets by hand, since the later steps refer to them,
 * and passes them on to the helpers for interactions, settings, shapes and modifiers. Types that
 * nobody has added by then are filled in from the serializer registry, so that step has to follow
 * the others. At the end the state is brought to what a freshly loaded scene would show.
 */
import { zipSync } from "fflate";
import { Matrix4, Vector3 } from "../../core/math";
import { QeltEvent } from "../../core/model/qeltEvent";
import { getUuidV4String } from "../../core/uuid";
import { DataSet } from "../../expressions/dataSet";
import { Expression } from "../../expressions/expression";
import { Variable } from "../../expressions/variable";
import { makeCube, makeSquare } from "../../geometry/testing/testGeometries";
import { Animation } from "../../interactions/animation/animation";
import { Interaction } from "../../interactions/model/interaction";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { InteractionCondition } from "../../interactions/model/interactionCondition";
import { InteractionConditionGroup } from "../../interactions/model/interactionConditionGroup";
import { InteractionGroup } from "../../interactions/model/interactionGroup";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { GeometryUV1Data } from "../../library/collections/geometryUV1Data";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { HDRImage } from "../../materials/environment/hdrImage";
import { MaterialPBR } from "../../materials/materialPbr";
import { Hotspot } from "../../objects/hotspot/hotspot";
import { Camera } from "../../scene/cameras/camera";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { BoneObject } from "../../scene/meshes/boneObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { NodeSerializerMap } from "../../serialization/nodeSerializerMap";
import { Sound } from "../../textures/sound";
import { ImageTexture } from "../../textures/still/imageTexture";
import { QeltFont } from "../../ui/model/qeltFont";
import type { UserInterface } from "../../ui/model/userInterface";
import { Customizer } from "../../ui/model/widgets/customizer";
import { MaterialSwitcherData } from "../../ui/model/widgets/materialSwitcherData";
import { ObjectSwitcherData } from "../../ui/model/widgets/objectSwitcherData";
import { SliderData } from "../../ui/model/widgets/sliderData";
import { TextData } from "../../ui/model/widgets/textData";
import { addDeformersAndCloners } from "./deformersAndCloners";
import { addMeshModifiers } from "./meshModifiers";
import { addShapeKinds } from "./shapeKinds";
import { TestProject } from "./testProject";

/** An image that is never decoded. */
export function makeTexture(name: string, content = name): ImageTexture {
  return new ImageTexture(new Blob([new Uint8Array([0x89, 0x50, 0x4e, 0x47]), content]), name);
}

export function makeMaterial(name: string, texture?: ImageTexture): MaterialPBR {
  const material = new MaterialPBR();
  material.setName(name);
  if (texture) material.colorConfig.texture = texture;
  return material;
}

/** A cube that shows the last of the materials. */
export function makeMesh(...materials: MaterialPBR[]): BufferObject {
  const mesh = new BufferObject(makeCube());
  for (const material of materials) mesh.addMaterialToList(null, material, true);
  // Without materials the mesh keeps what its constructor gave it.
  if (materials.length > 0) mesh.setActiveMaterial(null, materials[materials.length - 1]);
  return mesh;
}

/** A scene with a node of every category and an object of every registered type, tied together in every way. */
export function buildEveryKind(): TestProject {
  const project = new TestProject();
  const { library } = project;
  library.projectInfo.setProjectInfo("Every kind", ["test"], "All there is");
  project.camera.setPosition(new Vector3(100, -200, 50));

  // Comes to 7, so the chair's "width * 2" below stands for 14 and the "width + 1" of the variable
  // action for 8.
  const width = new Variable({ name: "width", input: "4 + 3" });
  library.variableLibrary.add(width);
  // The cells mix a number written as text, a string with quotes inside, a boolean and a negative
  // fraction.
  library.dataSetLibrary.add(
    new DataSet(
      [
        ["12", 'a "b"'],
        [true, -0.5],
      ],
      2,
      "prices",
    ),
  );

  const wood = makeMaterial("Wood", makeTexture("wood"));
  const paint = makeMaterial("Paint");
  // The same bytes as the wood texture, but in another object and under another name.
  paint.roughnessConfig.texture = makeTexture("same as wood", "wood");
  const group = project.add(new EmptyObject(), "Group");
  const chair = project.add(makeMesh(paint, wood), "Chair", group);
  chair.position.getAllComponents()[0].input = "width * 2";
  // Cloned once the chair has its materials and its formula. The scale, visibility and joints that
  // follow are set on the twin alone.
  const twin = project.add(chair.clone(), "Twin", group);
  twin.setScale(new Vector3(1, 2, 3));
  twin.setVisible(false);
  const switcher = project.add(new ObjectSwitcher(), "Switcher");
  project.add(new BufferObject(makeSquare()), "First", switcher);
  // The second child is the active one, so falling back to the first child would show up as a
  // difference.
  switcher.setActiveChildId(project.add(new EmptyObject(), "Second", switcher).databaseId);
  // The bone is added to the project in the same step, so the joint refers to an object that is
  // part of the scene.
  twin.skinJoints = [
    new SkinJoint("Hip", project.add(new BoneObject(), "Bone"), new Matrix4().makeTranslation(1, 2, 3)),
  ];
  const hotspot = new Hotspot();
  // Uses the very texture object of the wood material, so one texture has two users of different
  // kinds.
  Object.assign(hotspot.settings, { texture: wood.colorConfig.texture, activeHoverSize: true, fade: 0.25 });
  project.add(hotspot);
  project.attachedCamera = project.add(new Camera(), "Close-up");
  // The twin comes before the chair, the reverse of their order in the group.
  const selection = new PluginSelection("Seats", null, [twin, chair]);
  library.pluginSelections.add(selection);
  // 72 numbers are 36 pairs, as many as the corners of a cube's 12 triangles.
  library.uv1Library.add(new GeometryUV1Data(wood, chair, "", new Float32Array(72).fill(0.25)));

  const panel = new Customizer();
  const widgets = [new ObjectSwitcherData(), new MaterialSwitcherData(), new SliderData()];
  const label = new TextData();
  label.settings.font = new QeltFont(new Blob(["glyphs"]), "Serif", "bold");
  library.uiLibrary.add(panel);
  library.uiLibrary.add(label, null, true, null, panel);
  // Widgets and their targets are matched by position: the object switcher gets the switcher, the
  // material switcher the chair and the slider the variable. Both lists must keep the same order.
  for (const [i, widget] of widgets.entries()) {
    library.uiLibrary.add(widget, null, true, null, panel);
    widget.setReferenceObject([switcher, chair, width][i]);
  }

  addInteractions(project, { chair, selection, panel, width });
  addSettings(project, selection);
  addShapeKinds(project, wood, selection);
  addDeformersAndCloners(project, () => makeMesh(paint));
  addMeshModifiers(project, () => makeMesh(paint));
  // Looks at which types the scene already has, so it must run after everything else that adds
  // objects or widgets.
  addRemainingTypes(project, panel);
  panel.setObjectListParent(group);
  // Scenes open with their groups collapsed, whatever was saved.
  for (const object of [project.camera, ...library.getAllRecursive()]) object.setExpanded(false);
  // A new material's colour is a rounded one until its input has been read.
  for (const material of library.materials.getAll())
    for (const expression of material.getExpressions()) expression.interpret();
  return project;
}

/**
 * Makes one library item of each kind that actions can point to, then two interactions that use
 * them. Between them, the triggers, conditions and actions refer to objects, selections, widgets,
 * events, sounds, animations, variables, materials, states and another interaction.
 */
function addInteractions(
  { library }: TestProject,
  {
    chair,
    selection,
    panel,
    width,
  }: { chair: Plugin; selection: PluginSelection; panel: UserInterface; width: Variable },
): void {
  const animation = new Animation("Slide");
  // Two keyframes, with value 0 at time 0 and value 10 at time 2.
  for (const time of [0, 2])
    animation.setKeyframe(null, { plugin: chair, path: "position_z", time, value: time * 5 });
  const sound = new Sound("Click", new Blob(["sound"]));
  const event = new QeltEvent("opened");
  const state = new TransformationState("Raised");
  const folder = new InteractionGroup("Folder");
  // No object wears this material. Apart from the library, only the material action below refers
  // to it.
  const spare = makeMaterial("Only in an action");
  library.animations.add(animation);
  library.soundLibrary.add(sound);
  library.qeltEventLibrary.add(event);
  library.transformationStates.add(state);
  library.interactions.addGroup(folder);
  library.materials.add(spare, null, true);

  // Lays the given data over the defaults of the new action, so keys that aren't given keep their
  // default.
  const action = (type: InteractionAction["type"], object: InteractionAction["object"], data = {}) => {
    const made = new InteractionAction(type, object);
    made.additionalData = { ...made.additionalData, ...data };
    return made;
  };
  const onChair = { type: "PLUGIN", data: chair } as const;
  const formula = new Expression({ input: "width + 1" });
  formula.interpret();
  // Built before the first interaction, whose last action needs it as a target, but added after
  // it. In library order that action therefore points forward, to an interaction that comes later.
  const second = new Interaction("On event", {
    triggers: [new InteractionTrigger("ON_EVENT", { type: "EVENT", data: event })],
    actions: [action("VISIBILITY_TOGGLE", { type: "UI", data: panel })],
  });
  const first = new Interaction("On click", {
    group: folder,
    triggers: [new InteractionTrigger("ON_CLICK", { type: "PLUGIN_SELECTION", data: selection })],
    conditionGroups: [
      new InteractionConditionGroup([
        new InteractionCondition("VISIBILITY_SHOWN", onChair),
        new InteractionCondition("BREAKPOINT_WIDTH", null, { operator: "GREATER_THAN", size: 10 }),
      ]),
    ],
    actions: [
      action("ANIMATION_PLAY", { type: "ANIMATION", data: animation }),
      action("SOUND_PLAY", { type: "SOUND", data: sound }),
      action("SEND_EVENT", { type: "EVENT", data: event }),
      action("TRANSFORMATION_STATE", onChair, {
        transformation: { type: "TRANSFORMATION_STATE", data: state },
      }),
      action("MATERIAL_SWITCHER_SPECIFIED", onChair, { material: { type: "MATERIAL", data: spare } }),
      action("SET_VARIABLE", { type: "VARIABLE", data: width }, { expression: formula }),
      action("INTERACTION_DISABLE", { type: "INTERACTION", data: second }),
    ],
  });
  library.interactions.add(first);
  library.interactions.add(second);
}

/**
 * Changes settings of the scene as a whole, mostly to unusual values such as a ground size of 321,
 * so that a default can't be mistaken for them.
 */
function addSettings({ library }: TestProject, selection: PluginSelection): void {
  const { background, postprocessOptions } = library.rendererSettings;
  const [backdrop, shadow] = [makeTexture("backdrop"), makeTexture("shadow")];
  library.textures.add(backdrop);
  background.type = BackgroundType.IMAGE;
  background.imageOptions.image = backdrop;
  // A tiny but complete image inside a zip: the header gives one row of two pixels, and the eight
  // letters after it are their data at four bytes each.
  const hdr = zipSync({
    "sky.hdr": new TextEncoder().encode("#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 2\nzzzzzzzz"),
  });
  background.hdrOptions.hdrImage = new HDRImage(new Blob([hdr as BlobPart]), "sky");
  background.hdrOptions.name = "sky";
  postprocessOptions.bloom.enabled = true;
  library.toggleGroundPlane(true);
  // Spreads the current settings first, so only the three named ones change.
  library.setGroundPlaneSettings({
    ...library.getGroundPlaneSettings(),
    size: 321,
    whitePoint: 0.75,
    baked: true,
  });
  library.setGroundPlaneOpacityTexture(shadow);
  library.textures.add(shadow);
  library.setSsrOnlySelection(true);
  library.setSsrSelection(selection);
  // This setting holds the id of the selection, while the reflection setting above takes the
  // selection itself.
  library.zintaraSettings.arSettings.exportedSelectionId = selection.databaseId;
  library.previewControlsSettings.enabledVisible = false;
  library.previewControlsSettings.mouseFollow.delaySeconds = 3;
}

/** Retired types are read into other kinds, and have no object of their own. */
function addRemainingTypes({ library }: TestProject, panel: UserInterface): void {
  // Collects types from both the scene and the interface, since the registry covers both.
  const present = new Set(
    [...library.getAllRecursive(), ...library.uiLibrary.getAllRecursive()].map(({ type }) => type),
  );
  for (const [type, serializer] of NodeSerializerMap.getInstance().map) {
    const item = serializer.makeInstance(getUuidV4String(), serializer.makeSettingsInstance());
    // The instance has to be made before this test, because only its own type shows whether the
    // serializer still stands for the registered one. An added item has the type of its registry
    // entry, so the set needn't grow during the loop.
    if (present.has(type) || item.getType() !== type) continue;
    // Scene objects go to the top level and everything else into the panel.
    if (item instanceof Plugin) library.add(item, null);
    else library.uiLibrary.add(item, null, true, null, panel);
  }
}
