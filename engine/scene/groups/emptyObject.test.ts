/*
 * Checks a group in its two modes: passing its children through untouched, and drawing projected
 * copies of their geometry once it has a UV projection. Most tests change the mesh, the group or
 * the projection, draw again, and read one corner's UV or the revision of the drawn geometry to
 * see whether a copy was made anew. The remaining ones cover the face budget that limits copies,
 * the removal of empty groups, and the mark that a group shows while the scene is edited. The
 * group and its mesh are rebuilt before each test, since copies and queued children persist
 * between draws.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { SCENE_LIMITS, SceneBudget } from "../../core/limits/sceneBudget";
import { Box3, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { AppContext } from "../../core/settings/appContext";
import { UV_TYPE } from "../../geometry/geometry";
import { makeCube, makeSquare } from "../../geometry/testing/testGeometries";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { BoneObject } from "../meshes/boneObject";
import { BufferObject } from "../meshes/bufferObject";
import { SkinJoint } from "../meshes/skinJoint";
import { ViewType } from "../meshes/viewType";
import type { MeshTask } from "../meshTask";
import type { Plugin } from "../plugin/plugin";
import { PluginSelection } from "../selection/pluginSelection";
import { recordChanges } from "../testing/testObjects";
import { collectTasks } from "../testing/testRenderScene";
import type { UV0Projection } from "../uvProjection/uv0Projection";
import { EmptyObject } from "./emptyObject";
import { EmptyObjectSettings, EmptyObjectType } from "./emptyObjectSettings";
import { ObjectSwitcher } from "./objectSwitcher";

let group: EmptyObject;
let mesh: BufferObject;

beforeEach(() => {
  group = new EmptyObject();
  mesh = new BufferObject(makeSquare());
  // The offset makes placement visible in the results: the square's far corner lies at (2, 1, 0)
  // in the group, not at (1, 1, 0).
  mesh.setPosition(new Vector3(1, 0, 0));
  group.setChild(mesh);
});

const getGeometry = ({ geometry }: MeshTask) => geometry as QeltBufferGeometry;

/** The UVs of the corner (1, 1, 0) of a square. */
function getCornerUV(geometry: QeltBufferGeometry): number[] {
  // There are two numbers per vertex, so indices 4 and 5 belong to the third one. Geometry without
  // UVs gives an empty list.
  return [...(geometry.uvs.get(UV_TYPE.TEXCOORD0) ?? [])].slice(4, 6);
}

function makePlane(unwrappingAndPacking = {}): UV0Projection {
  // The plane is 4 units wide about the origin, so a coordinate c maps to c / 4 + 0.5. The tests
  // below rely on this.
  const transform = { position: new Vector3(), orientation: new Quaternion(), scale: new Vector3(4, 4, 1) };
  return { type: "plane", align: "z", transform, unwrappingAndPacking };
}

describe("a group without projection", () => {
  it("draws, lists and measures its children", () => {
    group.setPosition(new Vector3(0, 5, 0));
    const [task] = collectTasks(group, null, null, new Matrix4().makeTranslation(0, 0, 3));
    expect([task.geometry, task.worldMatrix]).toEqual([
      mesh.geometry,
      new Matrix4().makeTranslation(1, 5, 3),
    ]);
    const ids = new Set<string>();
    group.collectGeometryInstanceIds(ids);
    expect([...ids]).toEqual([mesh.databaseId]);
    // The group's own y = 5 is not included: without a matrix, the box is in the space of the
    // group.
    expect(group.getBBox(new Box3())).toEqual(new Box3(new Vector3(1, 0, 0), new Vector3(2, 1, 0)));
  });

  it("bakes into a node above its children", () => {
    group.setPosition(new Vector3(0, 5, 0));
    const [root] = group.getBakedGeometries({});
    expect(root.getGeometryInstanceId()).toBe(group.databaseId + group.databaseId);
    expect([root.vGeometry, root.matrix]).toEqual([null, group.getLocalMatrix()]);
    expect(root.children.map(({ originalLo, parent }) => [originalLo, parent])).toEqual([[mesh, root]]);
  });

  it("hands on which objects show reflections", () => {
    const other = new BufferObject(makeSquare());
    const inner = new EmptyObject();
    inner.setChild(other);
    group.setChild(inner);
    const getReflections = (...members: Plugin[]) =>
      collectTasks(group, null, new PluginSelection("SSR", null, members)).map(({ ssr }) => ssr);
    // Passing through and projecting take different paths to the reflection flag, and both have to
    // give the same answers.
    for (const projection of [null, makePlane()]) {
      group.setUV0Projection(projection);
      expect(getReflections(group)).toEqual([true, true]);
      // Selecting the inner group covers the mesh below it, but not its sibling.
      expect(getReflections(inner)).toEqual([false, true]);
      expect(getReflections(other)).toEqual([false, true]);
      expect(getReflections()).toEqual([false, false]);
    }
  });
});

describe("a projection", () => {
  beforeEach(() => {
    group.setUV0Projection(makePlane());
  });

  it("spans the children and leaves their own geometry alone", () => {
    const own = getCornerUV(mesh.geometry as QeltBufferGeometry);
    // The corner is at (2, 1): 2 / 4 + 0.5 = 1 and 1 / 4 + 0.5 = 0.75.
    expect(getCornerUV(getGeometry(collectTasks(group)[0]))).toEqual([1, 0.75]);
    mesh.setPosition(new Vector3());
    // With the mesh back at the origin the corner's x is 1, so u = 1 / 4 + 0.5 = 0.75.
    expect(getCornerUV(getGeometry(collectTasks(group)[0]))).toEqual([0.75, 0.75]);
    expect(getCornerUV(mesh.geometry as QeltBufferGeometry)).toEqual(own);
    // This moves the plane and not the mesh: u = (1 - 1) / 4 + 0.5 = 0.5. No child is queued by
    // it, so the copies have to be marked stale directly.
    group.applyMatrixOnUvProjection(new Matrix4().makeTranslation(1, 0, 0));
    expect(getCornerUV(getGeometry(collectTasks(group)[0]))).toEqual([0.5, 0.75]);
  });

  it("is drawn with the look of the group", () => {
    const material = new MaterialFlatColor();
    mesh.addMaterialToList(null, material);
    const [task] = collectTasks(group, { deepSelect: true, activeObject: group });
    expect(task).toMatchObject({
      geometryInstanceId: mesh.databaseId,
      objectID: mesh.databaseId,
      active: true,
    });
    expect(task.facesMaterial).toBe(material);
    new AppContext({ origin: "", assetsPath: "" });
    group.setViewType(ViewType.BOXED);
    // The view type is read from the group, which hosts the drawing of its copies. Boxed, the task
    // carries the group's id and no longer the material of the mesh.
    expect(collectTasks(group)[0]).toMatchObject({ objectID: group.databaseId, facesMaterial: null });
  });

  it("runs only over what has changed", () => {
    const other = new BufferObject(makeSquare());
    group.setChild(other);
    const takeChanges = recordChanges(group);
    const flip = { internalPackingFlip: true };
    const projected = [
      ["TEXTURE_PROJECTION", flip],
      ["GEOMETRY", flip],
    ];
    const getRevisions = () => collectTasks(group).map((task) => getGeometry(task).getRevision());
    const before = getRevisions();
    expect(takeChanges()).toEqual(projected);
    // A child that is taken again keeps its copy as long as geometry, revision, id and matrix are
    // equal, so further draws neither raise a revision nor emit changes.
    expect([getRevisions(), getRevisions(), takeChanges()]).toEqual([before, before, []]);

    other.setPosition(new Vector3(0, 1, 0));
    const after = getRevisions();
    // Only the copy of the moved mesh is projected again; its neighbour keeps its revision.
    expect([after[0] === before[0], after[1] > before[1], takeChanges()]).toEqual([true, true, projected]);
    // The placement stays the same here, so the geometry's revision is what makes the copy stale.
    other.geometry.markTransformed();
    expect([getRevisions()[1] > after[1], takeChanges()]).toEqual([true, projected]);
  });

  it("leaves out a child while it is hidden", () => {
    collectTasks(group);
    mesh.setVisible(false);
    // A hidden child bakes to no leaves, which replaces its former copies by an empty list.
    expect(collectTasks(group)).toEqual([]);
    mesh.setVisible(true);
    expect(collectTasks(group).map(getGeometry).map(getCornerUV)).toEqual([[1, 0.75]]);
    expect(group.getBakedGeometries({ ignoreVisibility: true })[0].children).toHaveLength(1);
    // Removing the child has to drop its leaves and copies too, or they would still be drawn.
    group.unsetChildren([mesh]);
    expect(collectTasks(group)).toEqual([]);
  });

  it("can be changed out of sight", () => {
    const root = new EmptyObject();
    root.setChild(group);
    collectTasks(root);
    // The second draw makes sure that the one-time seeding is spent. The last draw then depends on
    // the queue that had to wait while the root was hidden.
    collectTasks(root);
    root.setVisible(false);
    mesh.setPosition(new Vector3());
    group.setUV0Projection({ ...makePlane(), transform: null });
    root.setVisible(true);
    // Without a transform the result fits a plane of one unit: 1 / 1 + 0.5 = 1.5. The mesh's
    // former place at x = 1 would give u = 2.5.
    expect(collectTasks(root).map(getGeometry).map(getCornerUV)).toEqual([[1.5, 1.5]]);
  });

  it("gives every bake the same copies, with the skin", () => {
    const bone = new BoneObject();
    mesh.skinJoints = [new SkinJoint("joint", bone, new Matrix4())];
    const bake = (enforceClone: boolean) => group.getBakedGeometries({ enforceClone })[0].children[0];
    const bakes = [false, false, true].map(bake);
    for (const { jointIDs, vGeometry } of bakes) {
      // The joints have to survive the cloning of the bake tree, or the skinned mesh would lose
      // its link to the bone.
      expect(jointIDs).toEqual([bone.databaseId]);
      expect(getCornerUV(vGeometry as QeltBufferGeometry)).toEqual([1, 0.75]);
    }
    // Without `enforceClone`, bakes share the group's own copies, so a caller that wants to alter
    // the geometry has to ask for a clone.
    expect(bakes[1].vGeometry).toBe(bakes[0].vGeometry);
    // Clearing the enforced clone must not reach the copy that the group draws.
    bakes[2].vGeometry?.clear();
    expect(getCornerUV(getGeometry(collectTasks(group)[0]))).toEqual([1, 0.75]);
  });

  it("stays when it was packed, also on clones", () => {
    vi.spyOn(console, "log").mockImplementation(() => {}); // packing logs its result
    group.setUV0Projection({ ...makePlane({ requestedUpdate: true }), type: "packed" });
    const draw = (object: Plugin) => getCornerUV(getGeometry(collectTasks(object)[0]));
    const packed = draw(group);
    expect(packed).not.toEqual(getCornerUV(mesh.geometry as QeltBufferGeometry));
    // A plane projection would give other UVs after this move; the packed layout has to stay.
    mesh.setPosition(new Vector3());
    expect([draw(group), draw(group), draw(group.clone())]).toEqual([packed, packed, packed]);
  });

  it("is packed although a child has a projection of its own", () => {
    vi.spyOn(console, "log").mockImplementation(() => {});
    mesh.setUV0Projection(makePlane());
    group.setUV0Projection({ ...makePlane({ requestedUpdate: true }), type: "packed" });
    const drawn = getCornerUV(getGeometry(collectTasks(group)[0]));
    // The comparison is with the UVs from the mesh's own projection, which the packed layout of
    // the group has to replace.
    expect(drawn).not.toEqual(getCornerUV(mesh.getGeometryWithUvs() as QeltBufferGeometry));
  });
});

it("leaves meshes as they are that the scene has no room to copy for a projection", () => {
  const [budget, others] = [new SceneBudget("copied faces"), {}];
  // Another holder takes up the whole limit, so there is no room for even one copied face.
  budget.hold(others, SCENE_LIMITS["copied faces"]);
  const getUVs = (object: Plugin) => collectTasks(object).map(getGeometry).map(getCornerUV);
  const own = getUVs(mesh);
  for (const object of [mesh, group]) {
    object.copiedFaces = budget;
    object.setUV0Projection(makePlane());
    // The projection is set but can't be applied: the object draws its own UVs and still bakes to
    // one tree.
    expect([getUVs(object), object.getBakedGeometries({}).length]).toEqual([own, 1]);
    budget.release(others);
    // Free room alone changes nothing for a group that was crowded out. It tries again when its
    // projection changes, so the projection is taken off and set anew.
    object.setUV0Projection(null);
    object.setUV0Projection(makePlane());
    expect(getUVs(object)).not.toEqual(own);
    object.setUV0Projection(null);
    // The full limit can be claimed only if removing the projection gave back the faces that the
    // object held.
    expect(budget.claim(others, SCENE_LIMITS["copied faces"])).toBe(SCENE_LIMITS["copied faces"]);
    // Fills the budget again, so that the group starts under the same conditions as the mesh.
    budget.hold(others, SCENE_LIMITS["copied faces"]);
  }
});

it("removes groups without content, inner ones first", () => {
  const [outer, inner, full] = [new EmptyObject("outer"), new EmptyObject("inner"), new EmptyObject("full")];
  const switcher = new ObjectSwitcher();
  switcher.setChild(new EmptyObject());
  outer.setChild(inner);
  full.setChild(new BufferObject(makeCube()));
  for (const child of [outer, full, switcher]) group.setChild(child);
  // The outer group becomes empty only once the inner one is gone, so the inner one comes first.
  expect(group.removeEmptyChildObjects()).toEqual([inner, outer]);
  expect(group.getChildren()).toEqual([mesh, full, switcher]);
  // The switcher is of another type, so it is neither removed nor searched, and its empty group
  // stays.
  expect(switcher.getChildren()).toHaveLength(1);
});

describe("the mark of a group", () => {
  // The edge array has two entries for each edge.
  const edges = (geometry: QeltBufferGeometry) => geometry.getEdgeArray().length / 2;

  it("is drawn while the scene is edited", () => {
    const marked = new EmptyObject("Axes", null, new EmptyObjectSettings(EmptyObjectType.AXES));
    marked.setPosition(new Vector3(1, 0, 0));
    // Empty options leave `renderModeActive` unset, which lets the mark be drawn.
    const [task] = collectTasks(marked, {});
    expect(task).toMatchObject({
      geometryInstanceId: "",
      facesMaterial: null,
      objectID: marked.databaseId,
      ssr: true,
    });
    // The mark spans one unit about its centre and is scaled by the default size of 100: -50 to
    // 50, moved by 1 along x.
    expect(getGeometry(task).getBoundaryBox(new Box3(), task.worldMatrix)).toEqual(
      new Box3(new Vector3(-49, -50, -50), new Vector3(51, 50, 50)),
    );
    expect([collectTasks(marked), collectTasks(new EmptyObject(), {})]).toEqual([[], []]);
    marked.settings.visualType = EmptyObjectType.BOX;
    expect(edges(getGeometry(collectTasks(marked, {})[0]))).toBe(12);
  });

  it("follows the settings, which emit what differs", () => {
    const takeChanges = recordChanges(group);
    const emitted: string[] = [];
    const { settings } = group;
    settings.sigChange.connect(({ type }) => emitted.push(type));
    settings.visualType = EmptyObjectType.AXES;
    settings.visualType = EmptyObjectType.AXES;
    // An unknown type is ignored and emits nothing, like the repeated one before it.
    settings.visualType = "SPHERE" as EmptyObjectType;
    expect([settings.visualType, settings.visualData]).toEqual(["AXES", { size: 100 }]);
    settings.visualData = { size: 100 };
    settings.visualData = { size: 5 };
    // Null brings back the default size, which differs from 5 and so counts as a change.
    settings.visualData = null;
    expect(settings.visualData).toEqual({ size: 100 });
    settings.copy(settings.clone());
    settings.copy(new EmptyObjectSettings(EmptyObjectType.AXES, { size: 7 }));
    // Four of the calls changed something: the first type, the size 5, the return to 100, and the
    // copy with size 7. Copying equal settings emits nothing.
    expect([settings.visualData, emitted]).toEqual([{ size: 7 }, ["VISUAL_TYPE", "DATA", "DATA", "DEFAULT"]]);
    expect(takeChanges()).toEqual(["SETTINGS", "SETTINGS", "SETTINGS", "SETTINGS"]);
    expect(group.clone().settings.visualType).toBe("GROUP");
  });
});
