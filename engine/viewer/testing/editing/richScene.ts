/*
 * Builds a project in memory and then hands it to an editor, so that tests can change and save a
 * scene with much to lose. The builder starts from the project with every kind of object, alters
 * what is already there, and then adds a room with skinned meshes, a boolean and a switcher with
 * its widget. The exported function opens that result, makes one more change through the library,
 * and stores it before returning.
 */
import { Euler, Matrix4, Vector3 } from "../../../core/math";
import { UV_TYPE } from "../../../geometry/geometry";
import { buildEveryKind, makeMaterial, makeMesh, makeTexture } from "../../../loading/testing/everyKind";
import type { TestProject } from "../../../loading/testing/testProject";
import { BooleanOperator } from "../../../modifiers/mesh/boolean/booleanOperator";
import type { NurbsObject } from "../../../objects/cad/nurbsObject";
import { EmptyObject } from "../../../scene/groups/emptyObject";
import { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import { BoneObject } from "../../../scene/meshes/boneObject";
import type { BufferObject } from "../../../scene/meshes/bufferObject";
import { SkinJoint } from "../../../scene/meshes/skinJoint";
import { TextureConfig } from "../../../textures/settings/textureConfig";
import { ObjectSwitcherData } from "../../../ui/model/widgets/objectSwitcherData";
import { EditedProject } from "./editedProject";

/** A scene of every kind, in which much can be lost: formulas, odd angles, hidden variants, skins and shared content. */
function buildRichScene(): TestProject {
  const project = buildEveryKind();
  const { library } = project;
  const objects = library.getAllRecursive();
  // The divisors overlap on purpose of variety: object 0 gets all four changes, object 12 a
  // formula for y and a rotation, object 7 just the scale. Objects added further down keep their
  // own values, since this loop has ended by then.
  for (const [i, object] of objects.entries()) {
    if (i % 3 === 0) object.position.y.input = `width + ${i}`;
    if (i % 4 === 0) object.setEuler(new Euler(0, 0, 4));
    if (i % 5 === 0) object.euler.x.input = "width * 10";
    // Uneven along the axes and with seven decimals, so a uniform or rounded scale would differ.
    if (i % 7 === 0) object.setScale(new Vector3(1.5, 1, 0.1234567));
  }

  // A bake would add them, without being an edit.
  project.get<NurbsObject>("Bracket").getGeometryForSerializer()?.computeDefaultUvs(UV_TYPE.TEXCOORD0);

  const room = project.add(new EmptyObject(), "Room");
  room.setPosition(new Vector3(10, 20, 30));
  room.setEuler(new Euler(0.5, 0, 0));
  const figure = project.add(makeMesh(makeMaterial("Skin"), makeMaterial("Suit")), "Figure", room);
  const hip = project.add(new BoneObject(), "Bone", room);
  // The joint's name differs from its bone's, and its matrix isn't the identity, so neither can be
  // restored from a default.
  figure.skinJoints = [new SkinJoint("Hip", hip, new Matrix4().makeTranslation(1, 0, 0))];
  // Cloned after the joints are set, and added under the same name, so "Figure" doesn't identify
  // one object.
  project.add(figure.clone(), "Figure", room);

  const cut = project.add(new BooleanOperator(), "Cut", room);
  // Each operand is added first, because the operator is assigned by the ID of a child.
  for (const operation of ["Union", "Intersection", "Subtract"])
    cut.refreshChildrenOperator(project.add(makeMesh(), operation, cut).databaseId, operation);

  const variants = project.add(new ObjectSwitcher(), "Variants");
  for (const name of ["Red", "Green", "Blue"]) project.add(new EmptyObject(), name, variants);
  // The hidden child is not the one made active below, so neither state can be derived from the
  // other.
  variants.children[1].setVisible(false);
  variants.setActiveChildId(variants.children[2].databaseId);
  const widget = new ObjectSwitcherData();
  library.uiLibrary.add(widget, null, true, null, library.uiLibrary.getAll()[0]);
  widget.setReferenceObject(variants);
  for (const child of variants.children) {
    const slot = new TextureConfig();
    slot.texture = makeTexture(`swatch of ${child.getName()}`);
    // The library and the widget's slot hold the same texture object.
    library.textures.add(slot.texture);
    widget.settings.setPreviewConfig(child, slot);
  }
  return project;
}

/** The rich scene in an editor, with a mesh of polygons. */
export async function editRichScene(): Promise<EditedProject> {
  const project = await EditedProject.edit(buildRichScene());
  project.library.bufferObjectToLineObject(project.get<BufferObject>("First"));
  await project.store();
  return project;
}
