/*
 * Checks how an object that holds a mesh reports changes, projects UVs, draws, bakes and measures
 * itself. Each test starts from a fresh square with a recorder of its changes attached. Several
 * tests compare by identity rather than by value, because sharing or reusing a geometry or matrix
 * is itself the behaviour they check.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Box3, Matrix4, Vector3 } from "../../core/math";
import { sceneObjects } from "../../core/model/sceneObjects";
import { UV_TYPE } from "../../geometry/geometry";
import { TextureGeometry } from "../../geometry/polygonMesh/textureGeometry";
import { makeCube, makeSquare } from "../../geometry/testing/testGeometries";
import { makeCubeMesh } from "../../geometry/testing/testMeshes";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { recordChanges, TestObject, TestSettings } from "../testing/testObjects";
import { collectTasks } from "../testing/testRenderScene";
import type { UV0Projection } from "../uvProjection/uv0Projection";
import { BoneObject } from "./boneObject";
import { BufferObject } from "./bufferObject";
import { SkinJoint } from "./skinJoint";

const PLANE: UV0Projection = { type: "plane", align: "z" };

let object: BufferObject;
let takeChanges: () => unknown[];

beforeEach(() => {
  object = new BufferObject(makeSquare());
  // Each call returns the changes since the call before and empties the record, so the order of
  // the calls matters in the tests below.
  takeChanges = recordChanges(object);
});

describe("the geometry", () => {
  it("emits a change when it is replaced or modified", () => {
    const former = object.geometry;
    // Setting the geometry that is already there counts as no change.
    object.setGeometry(former);
    expect(takeChanges()).toEqual([]);
    const geometry = makeCube();
    object.setGeometry(geometry);
    expect(takeChanges()).toEqual(["GEOMETRY"]);
    // The object must stop listening to a geometry it has given up, or edits to that one would
    // still be reported here.
    former.markTransformed();
    expect(takeChanges()).toEqual([]);
    geometry.markTransformed();
    expect(takeChanges()).toEqual(["GEOMETRY"]);
  });

  it("has a first UV set", () => {
    expect(object.geometry.hasUVs(UV_TYPE.TEXCOORD0)).toBe(true);
    expect(new BufferObject().isEmpty()).toBe(true);
    const mesh = makeCubeMesh();
    // Only the second UV set is added here. The first must exist once the object holds the mesh,
    // even if it is empty.
    mesh.atomicAddTextureGeometry(UV_TYPE.TEXCOORD1, new TextureGeometry());
    object.setGeometry(mesh);
    expect(mesh.getTextureGeometry(UV_TYPE.TEXCOORD0)?.isEmpty()).toBe(true);
  });

  it("is shared by clones until they are unlinked", () => {
    const clone = object.clone();
    expect(clone.geometry).toBe(object.geometry);
    clone.unlinkGeometry();
    expect(clone.geometry).not.toBe(object.geometry);
    // Unlinking gives the clone a geometry of its own; the object it was cloned from keeps its
    // geometry and reports nothing.
    expect(takeChanges()).toEqual([]);
  });

  // The columns after the name are the threshold, whether only to store it, whether the mesh has
  // vertex indices, and the expected changes. The threshold reads back as 30 in all three cases,
  // even where the mesh is left alone.
  it.each<[string, number, boolean, boolean, unknown[]]>([
    ["smooths it", 30, false, true, ["GEOMETRY"]],
    ["is only kept when that is asked", 30, true, true, []],
    ["does nothing to loose triangles", 30, false, false, []],
  ])("a smooth threshold %s", (_, value, setValueOnly, hasIndices, changes) => {
    if (!hasIndices) (object.geometry as QeltBufferGeometry).vertexIndices = null;
    object.setSmoothThreshold(value, setValueOnly);
    expect([object.getSmoothThreshold(), takeChanges()]).toEqual([30, changes]);
  });
});

describe("a projection", () => {
  it("is written to a copy, which lasts until mesh or projection change", () => {
    expect(object.getGeometryWithUvs()).toBe(object.geometry);
    expect(object.setUV0Projection(PLANE)).toBe(true);
    expect(takeChanges()).toEqual(["TEXTURE_PROJECTION"]);
    const copies = [object.getGeometryWithUvs()];
    // Each call fetches the geometry again and compares it with the one fetched before, so a call
    // also sets the base for the next.
    const isNew = () => {
      copies.push(object.getGeometryWithUvs());
      return copies.at(-1) !== copies.at(-2);
    };
    // The projected geometry is not the original, and a second request returns the same copy.
    expect([copies[0] === object.geometry, isNew()]).toEqual([false, false]);
    object.geometry.markTransformed();
    expect(isNew()).toBe(true);
    // Setting the projection it already has returns false and must not cost a new copy.
    expect([object.setUV0Projection(object.getUV0Projection()), isNew()]).toEqual([false, false]);
    const moved = {
      position: new Vector3(1, 0, 0),
      orientation: object.getQuaternion(),
      scale: new Vector3(2, 2, 2),
    };
    // The alignment is unchanged, so the transform alone has to count as a different projection.
    expect([object.setUV0Projection({ ...PLANE, transform: moved }), isNew()]).toEqual([true, true]);

    // This object has already answered without a projection. Copying one in must discard that
    // answer, or the plain geometry would be returned again.
    const other = new BufferObject(object.geometry);
    other.getGeometryWithUvs();
    other.copy(object);
    expect(other.getGeometryWithUvs()).not.toBe(other.geometry);
    // The && also checks the return value: if the removal reported no change, false would be
    // compared with the geometry and fail.
    expect(object.setUV0Projection(null) && object.getGeometryWithUvs()).toBe(object.geometry);
  });

  it("is not drawn on a mesh that is being edited, through whatever object", () => {
    object.setUV0Projection(PLANE);
    // The clone shares the geometry, so editing through it must show the plain mesh as well; the
    // unrelated object must leave the projection in place.
    const [linked, other] = [object.clone(), new BufferObject()];
    const isPlain = (activeObject: BufferObject) =>
      collectTasks(object, { activeObject })[0].geometry === object.geometry;
    expect([isPlain(object), isPlain(linked), isPlain(other)]).toEqual([true, true, false]);
  });
});

describe("drawing", () => {
  // Asks for vertices to be shown. Loose triangles ignore this, while polygon meshes follow it.
  const xray = { xray: true, vertices: true };

  it("places triangles, with the joints or those of the caller", () => {
    const bone = new BoneObject();
    bone.setPosition(new Vector3(0, 0, 2));
    object.setPosition(new Vector3(1, 0, 0));
    object.skinJoints = [new SkinJoint("joint", bone, new Matrix4())];
    object.morphWeights.push(1);
    // Each offset has an axis of its own, so the result shows which ones were applied. The
    // object's 1 in x and the parent's 5 in y make the world matrix; the scene's 1 and the bone's
    // 2 in z make 3 in the joint matrix.
    const parentMatrix = new Matrix4().makeTranslation(0, 5, 0);
    const sceneTransform = new Matrix4().makeTranslation(0, 0, 1);
    const [task] = collectTasks(object, { ...xray, sceneTransform }, null, parentMatrix);
    expect(task).toMatchObject({
      worldMatrix: new Matrix4().makeTranslation(1, 5, 0),
      geometryInstanceId: object.databaseId,
      objectID: object.databaseId,
      ...{ vertices: false, subdivisions: 0, displayEdgeTopologyInfo: false, active: false, ssr: true },
      jointMatrices: [new Matrix4().makeTranslation(0, 0, 3)],
    });
    expect(task.morphWeights).toBe(object.morphWeights);
    object.setVisible(false);
    expect(collectTasks(object)).toEqual([]);
  });

  it("reuses its matrix from frame to frame, but not below another parent", () => {
    const getMatrix = () => collectTasks(object)[0].worldMatrix;
    const before = getMatrix();
    expect(getMatrix()).toBe(before);
    object.setPosition(new Vector3(1, 0, 0));
    // The move is written into the same matrix object rather than into a new one.
    expect(getMatrix()).toBe(before);
    const [{ worldMatrix }] = collectTasks(object, null, null, new Matrix4().makeTranslation(0, 2, 0));
    // Elements 12 and 13 are the x and y of the translation. The first matrix must still read 1, 0
    // after the object is drawn below a parent at y = 2; were it reused there, the earlier mesh
    // would move too.
    expect([before, worldMatrix].map((matrix) => matrix.elements.slice(12, 14))).toEqual([
      [1, 0],
      [1, 2],
    ]);
  });

  it("shows polygons as they are edited, subdivided by a modifier above", () => {
    object.setGeometry(makeCubeMesh());
    // The type marks this parent as a subdivision surface, and its level of 2 must arrive as the
    // task's subdivisions.
    const modifier = new (class extends TestObject {
      override type: string = sceneObjects.SUBDIVISION_SURFACE;
      override canBeTurnedOff(): boolean {
        return true;
      }
    })("Subdivide", [], Object.assign(new TestSettings(), { level: 2 }));
    modifier.setChild(object);
    expect(collectTasks(object, xray)[0]).toMatchObject({
      ...{
        vertices: true,
        subdivisions: 2,
        displayEdgeTopologyInfo: true,
        jointMatrices: null,
        morphWeights: null,
      },
    });
    // A modifier that is turned off stays in the tree but no longer subdivides what is below it.
    modifier.setTurnedOn(false);
    expect(collectTasks(object, {})[0]).toMatchObject({ vertices: false, subdivisions: 0 });
  });
});

it("bakes into one node, with the skin and a geometry of its own when asked", () => {
  const bones = [new BoneObject(), new BoneObject()];
  object.skinJoints = bones.map((bone) => new SkinJoint("joint", bone, new Matrix4()));
  const [node, ...others] = object.getBakedGeometries({});
  expect([others, node.vGeometry, node.getGeometryInstanceId()]).toEqual([
    [],
    object.geometry,
    object.databaseId,
  ]);
  // The ids and the inverse bind matrices follow the order of the skin joints, so one index serves
  // both lists.
  expect(node.jointIDs).toEqual(bones.map(({ databaseId }) => databaseId));
  expect(node.jointInverseBindMatrices?.[1]).toBe(object.skinJoints[1].inverseBindMatrix);
  // Without this option the node refers to the object's own geometry, so a caller that changes the
  // mesh would change the object.
  expect(object.getBakedGeometries({ enforceClone: true })[0].vGeometry).not.toBe(object.geometry);
  // The hidden transformation is handed on as a matrix, here the identity, and is null when the
  // bake ignores it.
  object.setTransformationHidden(true);
  expect(object.getBakedGeometries({})[0].hiddenMatrix).toEqual(new Matrix4());
  expect(object.getBakedGeometries({ ignoreHiddenTransformation: true })[0].hiddenMatrix).toBeNull();
});

describe("the box", () => {
  it("is that of the mesh under a matrix", () => {
    // An object without a mesh counts as a point at its origin, not as an empty box, whose limits
    // would be infinite.
    expect(new BufferObject().getBBox(new Box3())).toEqual(new Box3(new Vector3(), new Vector3()));
    object.setGeometry(makeCube());
    const box = object.getBBox(new Box3(), new Matrix4().makeTranslation(5, 0, 0));
    expect(box).toEqual(new Box3(new Vector3(4.5, -0.5, -0.5), new Vector3(5.5, 0.5, 0.5)));
  });

  it("is that of the pose, in the space of the object", () => {
    const bone = new BoneObject();
    const geometry = object.geometry as QeltBufferGeometry;
    object.setPosition(new Vector3(10, 0, 0));
    // The object's matrix is read after the move, so the inverse bind matrix shifts by 10 in x.
    object.skinJoints = [new SkinJoint("joint", bone, object.getMatrix())];
    bone.setPosition(new Vector3(0, 3, 0));
    // Skin joints alone do not pose the mesh; the geometry also needs joint indices and weights,
    // which follow below.
    expect(object.getBBox(new Box3()).max).toEqual(new Vector3(1, 1, 0));
    geometry.joints = new Uint16Array(24);
    // The first weight of each four is 1 and all joint indices are 0, so the vertices follow the
    // one bone fully. Corner (1, 1, 0) goes to (11, 4, 0) in the world, and taking off the
    // object's 10 in x leaves (1, 4, 0).
    geometry.jointWeights = Float32Array.from({ length: 24 }, (_, i) => (i % 4 === 0 ? 1 : 0));
    expect([object.isUsingJoints(), object.getBBox(new Box3()).max]).toEqual([true, new Vector3(1, 4, 0)]);
  });
});

it("moves the mesh and what is pinned to it when its pivot is baked", () => {
  const comment = {
    id: "id",
    user: null,
    created: 0,
    nr: 1,
    clickedPosition: new Vector3(1, 1, 0),
    targetOrientation: null,
    msgs: [],
  };
  object.addComment(comment as unknown as Parameters<BufferObject["addComment"]>[0]);
  // The pivot goes to -1 in x, so the mesh and the comment shift by +1 relative to it: corner and
  // comment both go from (1, 1, 0) to (2, 1, 0).
  object.bakePosition(null, new Vector3(-1, 0, 0));
  expect(object.geometry.getBBox().max).toEqual(new Vector3(2, 1, 0));
  expect(object.getComment("id")?.clickedPosition).toEqual(new Vector3(2, 1, 0));
});
