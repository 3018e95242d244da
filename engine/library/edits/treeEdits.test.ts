/*
 * Tests edits of the scene tree and of the data that hangs on it, mostly through a TestScene with
 * an undo history. Each case builds a small scene, applies an edit and compares outlines,
 * positions or references, then often undoes and redoes it. Expected positions are world ranges
 * along x, so they show whether an object stayed in place while its parent changed. The last group
 * covers geometry and materials that several objects share.
 */
import { describe, expect, it, vi } from "vitest";
import { Box3, Euler, Matrix4, Vector3 } from "../../core/math";
import { matricesEqual } from "../../core/math/mathHelpers";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { makeCube } from "../../geometry/testing/testGeometries";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { Animation } from "../../interactions/animation/animation";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { ClippingPlane } from "../../objects/clipping/clippingPlane";
import { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { Camera } from "../../scene/cameras/camera";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { PointLight } from "../../scene/lights/pointLight";
import { BoneObject } from "../../scene/meshes/boneObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { TestTexture } from "../../textures/testing/testTexture";
import { Customizer } from "../../ui/model/widgets/customizer";
import { MaterialSwitcherData } from "../../ui/model/widgets/materialSwitcherData";
import { GeometryUV1Data } from "../collections/geometryUV1Data";
import { at, group, material, mesh, names, plugin, switcher, TestScene } from "../testing/testScene";

/**
 * The extent along x in world space, rounded to four decimals so that matrix rounding errors don't
 * fail a comparison. A test mesh is one unit wide, so at x = 5 it gives 4.5 to 5.5.
 */
function getWorldRange(object: Plugin): number[] {
  const { min, max } = object.getBBox(new Box3(), object.getMatrix());
  return [min.x, max.x].map((x) => Number(x.toFixed(4)));
}

describe("tree edits", () => {
  it("adds at a place, names on request and gives bare meshes a material", () => {
    const [inner, bare] = [mesh("Box 2"), mesh("Box 2")];
    const scene = new TestScene(group("G", inner), mesh("Box 3"));
    // The object is already in the scene, inside a group, so adding it again is refused.
    expect(scene.add(inner)).toBe(false);
    scene.add(bare, scene.history, false, inner);
    // Both meshes are called Box 2 and Box 3 is taken as well, so the added one becomes Box 4. It
    // stands before the object that was passed as its place.
    expect(scene.outline()).toBe("G(Box 4 Box 2) Box 3");
    expect(scene.materials.getAll()).toContain(bare.getActiveMaterial());
    // The two bare meshes must not end up with the same material.
    expect(bare.getActiveMaterial()).not.toBe(inner.getActiveMaterial());
    scene.undo();
    expect(scene.outline()).toBe("G(Box 2) Box 3");
  });

  it("finds objects by id however they came and went, the first of twins first", () => {
    const [root, late] = [group("Root"), group("Late", mesh("Leaf"))];
    const scene = new TestScene(root);
    const [leaf] = late.children;
    // Goes past the scene's own add method, so the lookup has to notice changes made directly on a
    // group.
    root.setChild(late);
    expect(scene.getById(leaf.databaseId)).toBe(leaf);
    // Gets the leaf's id on purpose. It is added before the root, so it precedes the leaf in the
    // tree and must be the one found.
    const twin = new EmptyObject("Twin", leaf.databaseId);
    scene.add(twin, null, true, root);
    expect(scene.getById(leaf.databaseId)).toBe(twin);
    scene.remove(twin);
    expect(scene.getById(leaf.databaseId)).toBe(leaf);
    // Again done directly on the group: neither the detached child nor the leaf below it may be
    // found any more.
    root.unsetChildren([late]);
    expect([scene.getById(late.databaseId), scene.getById(leaf.databaseId), scene.contains(leaf)]).toEqual([
      null,
      null,
      false,
    ]);
    // With no lookup between adding and removing, this covers an object that no search has seen
    // yet.
    const unsought = group("Gone before any lookup");
    scene.add(unsought);
    scene.remove(unsought);
    expect(scene.getById(unsought.databaseId)).toBeNull();
  });

  it("moves without changing the place in the world, and never into itself", () => {
    const [object, target] = [at(5, mesh("A")), at(1, group("G", group("Inner")))];
    target.setScale(new Vector3(2, 2, 2));
    const scene = new TestScene(object, target);
    scene.move(object, scene.history, target.children[0]);
    // The group stands at 1 with a scale of 2, so the local position becomes (5 - 1) / 2 = 2. The
    // world range stays at 4.5 to 5.5, as it was before the move.
    expect([scene.outline(), object.getPosition().x, getWorldRange(object)]).toEqual([
      "G(A Inner)",
      2,
      [4.5, 5.5],
    ]);
    // After the first move the second child is Inner, which lies inside the group that is being
    // moved.
    expect(scene.move(target, scene.history, null, target.children[1])).toBe(false);
    scene.undo();
    // The scale is checked as well, because the move had to halve it to make up for the parent's
    // scale of 2.
    expect([scene.outline(), object.getPosition().x, object.getScale().x]).toEqual(["A G(Inner)", 5, 1]);
  });

  // The outer group is scaled and the inner one rotated, so a conversion that used the parents'
  // full matrices would put the object in the wrong place.
  it("moves lights and cameras without their parents' scale, which they ignore", () => {
    const [outer, inner] = [at(1, group("Outer")), at(7, group("Inner"))];
    outer.setScale(new Vector3(2, 2, 2));
    inner.setEuler(new Euler(0, 0, 1));
    outer.setChild(inner);
    const objects = [new PointLight(), new Camera()];
    const scene = new TestScene(outer, ...objects);
    for (const object of objects) {
      object.setPosition(new Vector3(5, 6, 7));
      const world = object.getMatrix();
      scene.move(object, scene.history, null, inner);
      expect(matricesEqual(object.getMatrix(), world)).toBe(true);
      // Makes sure that the local position was really converted. A move that did nothing would
      // pass the check of the world matrix too.
      expect(object.getPosition().x).not.toBe(5);
      // Returns the scene to its start, so the camera is tested under the same conditions as the
      // light.
      scene.undo();
      expect(matricesEqual(object.getMatrix(), world)).toBe(true);
    }
  });

  // A rotated object below a parent stretched only along x can't keep its world matrix without
  // shear. The position is still converted, 4 / 4 = 1, while the local rotation of 0.5 and the
  // scale of 1 stay as they were.
  it("keeps only the position when the new parent would shear the object", () => {
    const [object, target] = [at(4, mesh("A")), group("G")];
    object.setEuler(new Euler(0, 0, 0.5));
    target.setScale(new Vector3(4, 1, 1));
    new TestScene(object, target).move(object, null, null, target);
    expect([object.getPosition().x, object.getEuler().z, object.getScale().x]).toEqual([1, 0.5, 1]);
  });

  it("drops every reference to a removed subtree, and one undo restores them all", () => {
    const paint = material("Paint");
    paint.colorConfig.texture = new TestTexture();
    // Door and bone go into the car, while the skinned mesh stays outside. Its skin must therefore
    // be lost through the bone alone.
    const [door, bone, skinned] = [mesh("Door", paint), new BoneObject(), mesh("Skin", material("Skin"))];
    const car = group("Car", door, bone);
    skinned.skinJoints = [new SkinJoint("Bone", bone, new Matrix4())];
    const scene = new TestScene(car, skinned);
    const [panel, listed, swatches] = [
      new Customizer(),
      new Customizer(undefined, "Listed"),
      new MaterialSwitcherData(),
    ];
    panel.setChild(swatches);
    swatches.setReferenceObject(door);
    // This panel refers to the group that is removed, the swatches to an object inside it, so both
    // the root and a descendant are covered.
    listed.setObjectListParent(car);
    const [selection, animation, state] = [
      new PluginSelection("S", null, [door]),
      new Animation(),
      new TransformationState(),
    ];
    animation.setKeyframe(null, { plugin: door, path: "position_x", time: 0, value: 1 });
    state.setTarget(door);
    for (const element of [panel, listed]) scene.uiLibrary.add(element);
    scene.pluginSelections.add(selection);
    scene.animations.add(animation);
    scene.transformationStates.add(state);
    const action = scene.onClick("VISIBILITY_HIDE", plugin(door));
    scene.setSsrSelection(door);
    scene.setARSelectionById(door.databaseId);
    scene.atomicSetActive(door);
    // Counts the signal for the active object, which is deleted here only as part of its parent.
    const onActiveDeleted = vi.fn();
    scene.sigActiveLoDeleted.connect(onActiveDeleted);

    // Looks up each link anew whenever it is called, so the same list serves before the removal,
    // after it, and after undo and redo.
    const getLinks = () => ({
      widget: swatches.getReferenceObject() === door,
      panel: scene.uiLibrary.contains(listed),
      selection: selection.contains(door),
      animation: animation.contains(door),
      state: state.getTarget() === door,
      action: action.object.data === door,
      ssr: scene.getSsrSelection() === door,
      ar: scene.getARSelectionId() === door.databaseId,
      skin: skinned.skinJoints.length > 0,
      material: scene.materials.getByName("Paint") === paint,
      texture: scene.textures.getSize() > 0,
      id: scene.getActiveNodeIds().has(door.databaseId),
    });
    // Returns names instead of a single yes or no, so a failing test tells which links are wrong.
    const linksThatAre = (value: boolean) =>
      Object.entries(getLinks()).flatMap(([name, link]) => (link === value ? name : []));
    // All links must hold at first, or their absence after the removal would prove nothing.
    expect(linksThatAre(false)).toEqual([]);
    scene.remove(car, scene.history);
    expect([scene.outline(), linksThatAre(true), onActiveDeleted.mock.calls.length]).toEqual(["Skin", [], 1]);
    scene.undo();
    expect([scene.outline(), linksThatAre(false)]).toEqual(["Car(Door Bone) Skin", []]);
    expect(paint.colorConfig.texture).not.toBeNull();
    // Redo must drop the references again, not just take the objects out of the tree.
    scene.history.redo();
    expect(linksThatAre(true)).toEqual([]);
  });

  it("brings many objects back in order, with all that is listed of them, at a cost that grows with their number", () => {
    const objects = Array.from({ length: 400 }, (_, i) => {
      const paint = material(`Paint ${i}`);
      paint.colorConfig.texture = new TestTexture({ name: `Image ${i}` });
      return mesh(`Box ${i}`, paint);
    });
    const scene = new TestScene(...objects);
    const [selection, animation] = [new PluginSelection("S", null, objects), new Animation()];
    scene.pluginSelections.add(selection);
    scene.animations.add(animation);
    // Keyframes are set in reverse, so the animation lists its objects in a different order from
    // the scene. Undo must restore the order of each list, not apply the scene's to all.
    for (const object of objects.toReversed())
      animation.setKeyframe(null, { plugin: object, path: "position_x", time: 0, value: 1 });
    // The selection and the animation are wrapped to offer getAll like the libraries, so all five
    // lists can be read in the same way.
    const list = () =>
      [
        scene,
        scene.materials,
        scene.textures,
        { getAll: () => selection.getObjects() },
        { getAll: () => animation.getAllAnimatedPlugins() },
      ].map((library) => names(library.getAll()));
    const before = list();

    // Taking every second object leaves gaps throughout the lists. Appending the objects on undo
    // would thus give a wrong order.
    const removed = objects.filter((_, i) => i % 2 === 0);
    scene.removeAll(removed, scene.history);
    expect(list().map(({ length }) => length)).toEqual([200, 200, 200, 200, 200]);
    // Writes to maps and sets stand in for the running time, which would vary between machines.
    // The spies are set after the removal, so they count the undo alone.
    const writes = [vi.spyOn(Map.prototype, "set"), vi.spyOn(Set.prototype, "add")];
    scene.undo();
    const count = writes.reduce((sum, { mock }) => sum + mock.calls.length, 0);
    for (const write of writes) write.mockRestore();
    expect(list()).toEqual(before);
    // For 200 removed objects this allows fewer than 20,000 writes. Rebuilding an index of 400
    // entries for each object would take 200 * 400 = 80,000.
    expect(count / removed.length).toBeLessThan(100);
  });

  it("shows a removed variant again on undo, and hides a new one that was hidden", () => {
    const [variants, hidden] = [switcher("S", mesh("A"), mesh("B")), mesh("Hidden")];
    const scene = new TestScene(variants, hidden);
    scene.remove(variants.children[0], scene.history);
    // When the shown variant is removed, the next one takes its place, and undo must return to the
    // first instead of staying there.
    expect(variants.getActiveChild()?.name).toBe("B");
    scene.undo();
    expect(variants.getActiveChild()?.name).toBe("A");
    hidden.setVisible(false);
    scene.move(hidden, scene.history, null, variants);
    // Moving a hidden mesh into the switcher makes it the visible variant. Undo has to restore
    // both its place and its hidden state.
    expect(hidden.isVisible()).toBe(true);
    scene.undo();
    expect([scene.outline(), hidden.isVisible()]).toEqual(["S(A B) Hidden", false]);
  });

  it("shows none of the variants again when what was put among them leaves with an undo", () => {
    const [variants, lamp] = [switcher("S", mesh("A"), mesh("B")), mesh("Lamp")];
    const scene = new TestScene(variants, lamp);
    // Starts with no variant shown. Undo must come back to exactly this, and not to the first
    // child.
    variants.setActiveChildId(null);
    // Three ways to put an object among the variants: moving it, adding a new one and replacing
    // one from outside. All must behave alike.
    for (const edit of [
      () => scene.move(lamp, scene.history, null, variants),
      () => scene.add(mesh("New"), scene.history, true, null, variants),
      () => scene.replace(lamp, mesh("New"), null, variants, scene.history),
    ]) {
      edit();
      const shown = variants.getActiveChild();
      // The newcomer is third, after A and B, and is shown at once.
      expect(shown).toBe(variants.children[2]);
      scene.undo();
      expect(variants.getActiveChild()).toBeNull();
      scene.history.redo();
      expect(variants.getActiveChild()).toBe(shown);
      // Leaves the scene as it was, so the next edit starts from the same state.
      scene.undo();
    }
  });

  it("hands the references of a replaced object to the new one", () => {
    const [old, replacement] = [mesh("Old"), mesh("New")];
    const scene = new TestScene(old, mesh("Other"));
    const action = scene.onClick("VISIBILITY_HIDE", plugin(old));
    scene.replace(old, replacement, null, null, scene.history);
    // No place is given, so the new object goes to the end instead of to where the old one was.
    // The action follows it there.
    expect([scene.outline(), action.object.data === replacement]).toEqual(["Other New", true]);
    scene.undo();
    expect([scene.outline(), action.object.data === old]).toEqual(["Old Other", true]);
  });

  it("switches a mixed group on, and undo mixes it again", () => {
    const objects = [mesh("A"), mesh("B")];
    // One hidden object among visible ones makes the group mixed, so the toggle shows both. Undo
    // must hide B alone.
    objects[1].setVisible(false);
    const scene = new TestScene(...objects);
    scene.toggleObjectsVisibility(objects, scene.history);
    expect(names(scene.getVisibleObjects())).toEqual(["A", "B"]);
    scene.undo();
    expect(names(scene.getVisibleObjects())).toEqual(["A"]);
  });
});

describe("compound edits", () => {
  it("keeps a clipping plane on a target that is replaced and then baked", () => {
    const [old, box, plane] = [mesh("Old"), new PrimitiveBox(), new ClippingPlane()];
    // The plane lies in a group, so it has to be found below the top level.
    const scene = new TestScene(old, group("Cuts", plane));
    plane.settings.targetSelection = old;
    scene.replace(old, box, null, null, scene.history);
    expect(plane.getTargetSelection()).toBe(box);
    const [baked] = scene.bake([box], scene.history);
    // The target has now changed twice, from the mesh to the box and from the box to its baked
    // form. After the undo below, it is expected to be the first mesh again.
    expect(plane.getTargetSelection()).toBe(baked);
    scene.undo();
    expect(plane.getTargetSelection()).toBe(old);
  });

  it("groups and ungroups in place", () => {
    const [a, b] = [at(2, mesh("A")), at(6, mesh("B"))];
    const scene = new TestScene(at(1, group("Root", mesh("First"), a, b, mesh("Last"))));
    const created = scene.addPlugin(group("New"), scene.history, [a, b]);
    // The new group takes the place of its members between First and Last. B stays at 1 + 6 = 7 in
    // the world, hence 6.5 to 7.5.
    expect([scene.outline(), getWorldRange(b)]).toEqual(["Root(First New(A B) Last)", [6.5, 7.5]]);
    // One of the two objects contains the other here. The answer is the parent of the outer one,
    // not the new group itself.
    expect(scene.findCommonParent([created, a])?.name).toBe("Root");
    const panel = new Customizer().setObjectListParent(created);
    scene.uiLibrary.add(panel);
    // The list holds the group and one of its members, yet A is returned only once.
    expect(names(scene.ungroupObjects([created, a], scene.history))).toEqual(["A", "B"]);
    expect([scene.outline(), getWorldRange(b)]).toEqual(["Root(First A B Last)", [6.5, 7.5]]);
    // The panel listed the dissolved group. It must survive and list that group's parent instead.
    expect([scene.uiLibrary.contains(panel), panel.getObjectListParent()?.name]).toEqual([true, "Root"]);
  });

  it("merges meshes where they stand, and changes nothing without one", () => {
    const red = material("Red");
    const [a, b, empty] = [mesh("A", red), at(4, mesh("B")), group("Empty")];
    const scene = new TestScene(at(10, group("G", a, b)), empty);
    const panel = new Customizer().setObjectListParent(empty);
    scene.uiLibrary.add(panel);
    // Without a mesh the result is null, and the panel must still refer to the group, so nothing
    // may be dropped before the meshes are counted.
    expect([scene.mergeObjects([empty]), panel.getObjectListParent()?.name]).toEqual([null, "Empty"]);
    const merged = scene.mergeObjects([a, b], scene.history) as BufferObject;
    // The group stands at 10 and its meshes at 0 and 4 within it, so they reach from 9.5 to 14.5
    // in the world before and after merging.
    expect([scene.outline(), getWorldRange(merged)]).toEqual(["G(Merged Objects) Empty", [9.5, 14.5]]);
    expect(names(scene.materials.getAll())).toEqual(["Red"]);
    scene.undo();
    expect(scene.outline()).toBe("G(A B) Empty");
  });

  it("brings a merged mesh back exactly with a redo", () => {
    const room = at(2, group("Room", at(4, mesh("A"))));
    // The rotation gives coordinates that aren't round, so a redo that computed the vertices again
    // from slightly different matrices would show up in the exact comparison.
    room.setEuler(new Euler(0, 0, 2));
    const scene = new TestScene(room);
    const { geometry } = scene.mergeObjects([...room.children], scene.history) as BufferObject;
    // Copied before the undo, because the geometry itself could be changed by the steps that
    // follow.
    const { vertices } = geometry.clone() as QeltBufferGeometry;
    scene.undo();
    scene.history.redo();
    expect((geometry as QeltBufferGeometry).vertices).toEqual(vertices);
  });

  it("splits a mesh into its shells", () => {
    const geometry = new QeltBufferGeometry();
    // Two cubes that don't touch, the second 3 units along x, make one geometry with two shells.
    geometry.mergeGeometries([makeCube(), makeCube(3)]);
    const object = at(10, mesh("Name", material("Red")));
    object.setGeometry(geometry);
    const scene = new TestScene(object);
    const pieces = scene.splitObject(object, scene.history) ?? [];
    expect(scene.outline()).toBe("Name - piece Name - piece 1");
    // With the object at 10, the pieces lie around 10 and 13.
    expect(pieces.map(getWorldRange)).toEqual([
      [9.5, 10.5],
      [12.5, 13.5],
    ]);
    expect(pieces[1].getActiveMaterial()?.getName()).toBe("Red");
    // A piece consists of a single shell, so there is nothing to split and the result is null.
    expect(scene.splitObject(pieces[0])).toBeNull();
    scene.undo();
    expect(scene.outline()).toBe("Name");
  });

  it("bakes a group into plain objects that take over animations, references, UVs and the base state", () => {
    // The hidden mesh has two materials, which lets the test check that baking keeps visibility
    // and the whole material list.
    const [box, hidden] = [at(3, new PrimitiveBox()), mesh("Hidden", material("One"), material("Two"))];
    hidden.setVisible(false);
    const root = at(1, group("G", box, hidden));
    const scene = new TestScene(mesh("Before"), root, mesh("After"));
    const animation = new Animation();
    animation.setKeyframe(null, { plugin: box, path: "position_y", time: 1, value: 7 });
    scene.animations.add(animation);
    const action = scene.onClick("VISIBILITY_HIDE", plugin(box));
    scene.uv1Library.add(new GeometryUV1Data(hidden.getMaterialList()[0], hidden, "", new Float32Array(72)));
    // Recorded before the bake, so the state refers to the original objects and has to be carried
    // over to the baked ones.
    scene.generateBaseStateMap();

    // The box lies inside the root, so naming both must give one baked tree and not a second
    // result for the box.
    const [baked, ...others] = scene.bake([box, root], scene.history);
    const [bakedBox, bakedHidden] = baked.children;
    expect([scene.outline(), others.length]).toEqual(["Before G - baked(Box Hidden) After", 0]);
    expect([
      bakedBox instanceof BufferObject,
      action.object.data === bakedBox,
      bakedHidden.isVisible(),
    ]).toEqual([true, true, false]);
    expect(names(bakedHidden.getMaterialList())).toEqual(["One", "Two"]);
    expect(animation.getAllAnimatedPlugins().map((object) => object === bakedBox)).toEqual([true]);
    // The UV data is looked up by the id of the new object, so it must have been handed over.
    expect(scene.uv1Library.getUV1Data(bakedHidden.databaseId)).not.toBeNull();
    scene.resetToBaseState();
    // Element 12 of the matrix is its translation along x: the group's 1 plus the box's 3.
    expect(bakedBox.getMatrix().elements[12]).toBe(4);
    scene.undo();
    expect([scene.outline(), action.object.data === box, animation.contains(box)]).toEqual([
      "Before G(Box Hidden) After",
      true,
      true,
    ]);
  });
});

describe("linked data", () => {
  // Three meshes that share one geometry and one material, since the second and third are clones
  // of the first.
  const trio = () => {
    const first = mesh("A", material("Shared"));
    const objects = [first, first.clone(), first.clone()];
    return { objects, scene: new TestScene(...objects) };
  };

  it("leaves the shared geometry to its last holder", () => {
    const { objects, scene } = trio();
    const { geometry } = objects[0];
    // The last two stats are geometries and instances: one geometry, shown three times.
    expect(scene.getStatsForObjects().slice(3)).toEqual([1, 3]);
    scene.unlinkGeometry(objects, scene.history);
    // The first two get copies, and the third can keep the original because nobody shares it any
    // longer.
    expect(objects.map((object) => object.geometry === geometry)).toEqual([false, false, true]);
    expect(scene.containsUnlinkableGeometry(objects)).toBe(false);
    scene.undo();
    // Only one object is converted, but all three must have the new geometry, as they are linked
    // again after the undo.
    scene.bufferObjectToLineObject(objects[0]);
    expect(objects.map((object) => object.geometry instanceof StructuredGeometry)).toEqual([
      true,
      true,
      true,
    ]);
  });

  // Both counts lead to the same names. With 2, the third object wasn't chosen; with 3, it is the
  // last holder and keeps the shared material.
  it.each([2, 3])("gives %i of three holders materials of their own", (count) => {
    const { objects, scene } = trio();
    const shown = () => objects.map((object) => object.getActiveMaterial()?.getName());
    const [shared] = objects[0].getMaterialList();
    for (const object of objects)
      scene.uv1Library.add(new GeometryUV1Data(shared, object, "", new Float32Array(2)));
    // Reads the UV data both as a whole and by material, because undo has to restore the two views
    // with their order.
    const listBaked = () => [scene.uv1Library.getAll(), scene.uv1Library.getAllUV1Data(shared)];
    const baked = listBaked();
    scene.unlinkMaterial(objects.slice(0, count), scene.history);
    expect(shown()).toEqual(["Shared 1", "Shared 2", "Shared"]);
    scene.undo();
    expect([shown(), names(scene.materials.getAll())]).toEqual([["Shared", "Shared", "Shared"], ["Shared"]]);
    expect(listBaked()).toEqual(baked);
  });

  it("brings swept materials back with an undo", () => {
    const object = mesh("A", material("One"), material("Two"));
    const scene = new TestScene(object);
    scene.unlinkMaterial([object], scene.history, undefined, true);
    // The last argument makes the edit remove materials that aren't shown, so Two goes. One has a
    // single holder and therefore keeps its name.
    expect(names(scene.materials.getAll())).toEqual(["One"]);
    scene.undo();
    expect([names(object.getMaterialList()), names(scene.materials.getAll())]).toEqual([
      ["One", "Two"],
      ["One", "Two"],
    ]);
  });

  it("keeps objects in place when the pivot of their shared geometry moves", () => {
    const { objects } = trio();
    at(5, objects[1]);
    objects[0].bakePosition(null, new Vector3(2, 0, 0));
    // The pivot moves by 2 for the shared geometry, so the second object has to go from 5 to 7 to
    // stay between 4.5 and 5.5.
    expect([objects[1].getPosition().x, getWorldRange(objects[1])]).toEqual([7, [4.5, 5.5]]);
  });
});
