/*
 * Checks how a mesh object picks its materials, poses its skin and stores morph weights.
 * MeshObject is abstract, so the tests go through a BufferObject around a square, made anew before
 * each test. The user settings aren't held by that object: they are read through AppContext, so
 * making a new context changes the line colour for objects that exist already. Reading the joints
 * through the object matters in the skin tests, since that read lets the rest pose catch up with
 * the transform.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { matricesEqual } from "../../core/math/mathHelpers";
import { AppContext } from "../../core/settings/appContext";
import { UndoRedo } from "../../core/undoRedo";
import { makeSquare } from "../../geometry/testing/testGeometries";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import type { MaterialLine } from "../../materials/materialLine";
import { recordChanges } from "../testing/testObjects";
import { BoneObject } from "./boneObject";
import { BufferObject } from "./bufferObject";
import { SkinJoint } from "./skinJoint";
import { getNextViewType, ViewType } from "./viewType";

let object: BufferObject;

beforeEach(() => {
  object = new BufferObject(makeSquare());
});

describe("view types", () => {
  const material = new MaterialFlatColor();

  beforeEach(() => {
    new AppContext({ origin: "", assetsPath: "" }, 1, {
      getItem: (key) => key === "line_color" && "#ff0000",
    });
    // The fallback when getRenderingMaterial is given no material.
    object.addMaterialToList(null, material);
  });

  it.each<[name: keyof typeof ViewType, faces: string, edges: boolean, box: boolean]>([
    ["BOXED", "none", false, true],
    ["WIRED", "none", true, false],
    ["SHADED", "shaded", true, false],
    ["TEXTURED", "own", false, false],
    ["BAKE_PREVIEW", "own", false, false],
  ])("%s choose what is drawn with which material", (name, faces, edges, box) => {
    object.setViewType(ViewType[name]);
    const other = new MaterialFlatColor();
    // In each pair the first result is without a material and the second with `other` passed in.
    // SHADED ignores what is passed, while the view types after it prefer that to the object's
    // own.
    const expected = {
      none: [null, null],
      shaded: [object.shadedMaterial, object.shadedMaterial],
      own: [material, other],
    };
    expect([object.getRenderingMaterial(), object.getRenderingMaterial(false, other)]).toEqual(
      expected[faces as keyof typeof expected],
    );
    expect([object.getEdgeMaterial() !== null, object.getBBoxEdgeMaterial() !== null]).toEqual([edges, box]);
    expect(object.isBakePreviewEnabled()).toBe(name === "BAKE_PREVIEW");
  });

  it("emit when they change", () => {
    const takeChanges = recordChanges(object);
    // A new object is TEXTURED already, so this call returns early and only the next one emits.
    object.setViewType(ViewType.TEXTURED);
    object.setViewType(ViewType.WIRED);
    expect(takeChanges()).toEqual(["RENDERING_TYPE"]);
  });

  it("draw lines in the user's colour", () => {
    object.setViewType(ViewType.WIRED);
    const line = object.getEdgeMaterial() as MaterialLine;
    expect(line.colorValue).toEqual(new Vector3(1, 0, 0));
    new AppContext({ origin: "", assetsPath: "" }, 1, { getItem: () => undefined });
    expect(new BufferObject().getEdgeMaterial()).toBeNull();
    // Each call that returns the shared line material also recolours it, so this one has to come
    // before the colour is read. Without a string as setting it turns black.
    expect(object.getEdgeMaterial()).toBe(line);
    expect(line.colorValue).toEqual(new Vector3(0, 0, 0));
  });

  it("draw see-through copies, which last until the material changes", () => {
    // The copy gets the lower of the opacity and 0.2, so 0.5 becomes 0.2 and 0.1 stays. The second
    // round sees 0.1 only because the new opacity changed the revision, which replaces the cached
    // copy.
    const opacities = [0.5, 0.1].map((opacity) => {
      material.opacityExp.setCachedValue(opacity);
      return [object.getRenderingMaterial(true)?.opacity, material.opacity];
    });
    expect(opacities).toEqual([
      [0.2, 0.5],
      [0.1, 0.1],
    ]);
    const copy = object.getRenderingMaterial(true);
    expect(object.getRenderingMaterial(true)).toBe(copy);
    material.doubleSided = !material.doubleSided;
    expect(object.getRenderingMaterial(true)).not.toBe(copy);
    object.setViewType(ViewType.BOXED);
    // The box ignores see-through drawing: it gets the line material itself, at full opacity.
    expect([object.getRenderingMaterial(true), object.getBBoxEdgeMaterial()?.opacity]).toEqual([null, 1]);
  });

  it("follow each other, without the box while a mesh is edited", () => {
    // Five steps from 4 come round in both modes. In edit mode the step from 1 would land on 0, so
    // it goes on to 4.
    const walk = (isEditMode: boolean) => {
      const types: ViewType[] = [ViewType.BAKE_PREVIEW];
      for (let i = 0; i < 5; i++) types.push(getNextViewType(types[i], isEditMode));
      return types;
    };
    expect(walk(false)).toEqual([4, 3, 2, 1, 0, 4]);
    expect(walk(true)).toEqual([4, 3, 2, 1, 4, 3]);
    expect(getNextViewType(ViewType.BOXED, true)).toBe(ViewType.BAKE_PREVIEW);
  });
});

describe("a skin", () => {
  let bone: BoneObject;
  let joint: SkinJoint;

  beforeEach(() => {
    bone = new BoneObject();
    bone.setPosition(new Vector3(0, 1, 0));
    // Taken at rest, so the bone's matrix times this inverse is the identity and the skin starts
    // undeformed.
    joint = new SkinJoint("joint", bone, bone.getMatrixInverse());
    object.skinJoints = [joint];
  });

  const getSkinMatrix = () => object.getJointMatrices()?.[0] as Matrix4;

  it("follows the bones and, in its rest pose, the object", () => {
    expect(new BufferObject().getJointMatrices()).toBeNull();
    const point = (matrix = getSkinMatrix()) => new Vector3(1, 1, 0).applyMatrix4(matrix);
    expect(point()).toEqual(new Vector3(1, 1, 0));

    // A quarter turn about the bone at (0, 1, 0): the point lies at (1, 0, 0) from it, which turns
    // to (0, 1, 0) and ends at (0, 2, 0).
    bone.setOrientation(new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), Math.PI / 2));
    expect(point().distanceTo(new Vector3(0, 2, 0))).toBeCloseTo(0);
    const scene = new Matrix4().makeTranslation(0, 0, 5);
    expect(point(object.getJointMatrices(scene)?.[0]).z).toBe(5);
    bone.setOrientation(new Quaternion());

    object.setPosition(new Vector3(3, 0, 0));
    object.setScale(new Vector3(2, 2, 2));
    // One read catches up with both changes: (1, 1, 0) doubled and moved by 3 along x is (5, 2,
    // 0).
    expect(point().distanceTo(new Vector3(5, 2, 0))).toBeCloseTo(0);
    object.changeWithoutSkin(() => object.setPosition(new Vector3(9, 9, 9)));
    expect(point().distanceTo(new Vector3(5, 2, 0))).toBeCloseTo(0);
  });

  // None of these moves has to tell the skin, as the joints compare the local matrix when they are
  // read. The moves are functions because the object and the bone don't exist yet when the table
  // is built.
  it.each<[string, move: () => void, expected: number[]]>([
    ["a state field", () => object.setStateField("position_x", 3), [4, 1, 0]],
    ["a formula", () => object.position.setComponent(1, "2 * 3"), [1, 7, 0]],
    ["a copied transform", () => object.copyTransformation(bone), [1, 2, 0]],
  ])("goes along when the object is moved by %s, and comes back with it", (_, move, expected) => {
    const start = new BoneObject();
    const getPoint = () => new Vector3(1, 1, 0).applyMatrix4(getSkinMatrix()).toArray();
    move();
    expect(getPoint()).toEqual(expected);
    object.copyTransformation(start);
    expect(getPoint()).toEqual([1, 1, 0]);
  });

  it.each<[string, (undoredo: UndoRedo) => void]>([
    ["position", (undoredo) => object.bakePosition(undoredo, new Vector3(1, 0, 0))],
    ["orientation", (undoredo) => object.bakeOrientation(undoredo)],
    ["scale", (undoredo) => object.bakeScale(undoredo)],
  ])("stays where it is when the pivot's %s is baked, and when that is undone", (_, bake) => {
    object.setPosition(new Vector3(1, 2, 3));
    object.setOrientation(new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), 1));
    object.setScale(new Vector3(2, 2, 2));
    const getCorner = () => {
      const { vertices } = object.geometry as ReturnType<typeof makeSquare>;
      return new Vector3().fromArray(vertices, 3).applyMatrix4(getSkinMatrix());
    };
    // The corner comes first on purpose: reading it moves the rest pose to the new transform, and
    // only then is the matrix worth keeping. It is cloned because it is changed in place.
    const [corner, inverseBindMatrix] = [getCorner(), joint.inverseBindMatrix.clone()];
    const undoredo = new UndoRedo();
    bake(undoredo);
    // Shows that the bake did reach the joint; an unmoved corner alone would also fit a bake that
    // did nothing.
    expect(matricesEqual(joint.inverseBindMatrix, inverseBindMatrix)).toBe(false);
    expect(getCorner().distanceTo(corner)).toBeCloseTo(0);
    undoredo.endBlock().undo();
    expect(matricesEqual(joint.inverseBindMatrix, inverseBindMatrix)).toBe(true);
    expect(getCorner().distanceTo(corner)).toBeCloseTo(0);
  });

  it("is copied with joints of its own to the same bones", () => {
    const [copy] = object.clone().skinJoints;
    expect(copy).toEqual(joint);
    expect([copy === joint, copy.joint === bone]).toEqual([false, true]);
    // The original keeps its offset of -1 along y, so it would equal the copy only if they shared
    // the matrix.
    copy.inverseBindMatrix.identity();
    expect(joint.inverseBindMatrix).not.toEqual(copy.inverseBindMatrix);
  });

  it("isn't posed when a joint has lost its bone", () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    object.skinJoints = [joint, new SkinJoint("lost", null, new Matrix4())];
    // One lost bone gives up the whole pose, though the first joint is intact.
    expect(object.getJointMatrices()).toBeNull();
    expect(error).toHaveBeenCalledWith("joint doesn't have reference to object or matrix");
  });
});

it("has a state field for each morph weight", () => {
  const takeChanges = recordChanges(object);
  // Fills indices 0 to 2 with zeros first, so that the array has no holes. Reading index 7 below
  // gives 0 without making it longer.
  object.setStateField("morph_weight_3", 0.5);
  expect(object.morphWeights).toEqual([0, 0, 0, 0.5]);
  expect(["morph_weight_3", "morph_weight_7"].map((key) => object.getStateField(key))).toEqual([0.5, 0]);
  expect(object.getCurrentStatePairs(true).slice(-2)).toEqual([
    ["morph_weight_2", 0],
    ["morph_weight_3", 0.5],
  ]);
  // Setting a weight emits nothing, unlike the visibility, which goes to the base class.
  expect(takeChanges()).toEqual([]);
  object.setStateField("visibility", false);
  expect([object.getStateField("visibility"), takeChanges()]).toEqual([false, ["VISIBILITY"]]);
});
