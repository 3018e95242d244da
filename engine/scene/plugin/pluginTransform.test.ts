/*
 * Checks how an object's transform is changed, hidden, turned into matrices and undone, and which
 * events this emits. Each test gets a new object at the origin and a recorder that is emptied by
 * every call, so calls whose result isn't used just discard earlier events. Numbers are chosen so
 * that a stale matrix, a wrong unit or a lost turn would show in the result.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Euler, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { ExpressionVector3 } from "../../expressions/expressionVector3";
import { recordChanges, TestObject } from "../testing/testObjects";
import { RotationType, setTransformFromMatrix } from "./pluginTransform";

const QUARTER = Math.PI / 2;
const quarterAboutZ = new Quaternion().setFromEuler(new Euler(0, 0, QUARTER));

let object: TestObject;
let takeChanges: () => unknown[];

beforeEach(() => {
  object = new TestObject();
  takeChanges = recordChanges(object);
});

const T = "TRANSFORM";

describe("setters", () => {
  // Setters of a vector emit for each component that changed and then once for the whole, so (1,
  // 2, 0) gives 2 + 1 = 3 events. `changePosition` leaves out the event for the whole and passes
  // its mark on to those of the components. A scale of 1.000001 differs from 1 by less than the
  // tolerance of 0.00001 and is dropped.
  it.each<[string, (object: TestObject) => void, unknown[]]>([
    ["each changed component and the whole", (o) => o.setPosition(new Vector3(1, 2, 0)), [T, T, T]],
    ["the whole when nothing changed", (o) => o.setPosition(new Vector3()), [T]],
    ["an equal scale", (o) => o.setScale(new Vector3(1, 1, 1)), [T]],
    ["one turned angle", (o) => o.setEuler(new Euler(0, 0, 1)), [T, T]],
    ["no quaternion of an object turned by angles", (o) => o.setQuaternion(quarterAboutZ), []],
    ["an orientation as angles", (o) => o.setOrientation(quarterAboutZ), [T, T]],
    ["a formula", (o) => o.setPosition(new ExpressionVector3().set("1 + 1", "0", "0")), [T, T, T, T, T]],
    [
      "all three at once",
      (o) => o.setPositionOrientationScale(new Vector3(1, 0, 0), quarterAboutZ, new Vector3(1, 1, 2)),
      [T, T, T, T],
    ],
    [
      "marked changes",
      (o) => o.changePosition(new Vector3(1, 0, 2), true),
      [
        [T, "freeze"],
        [T, "freeze"],
      ],
    ],
    ["one component", (o) => o.setPositionComponent(5, "position_y"), [T]],
    ["no component that stays", (o) => o.setScaleComponent(1.000001, "scale_x"), []],
    ["an angle", (o) => o.setEulerComponent(1, "euler_x"), [T, T]],
  ])("emit %s", (_, change, changes) => {
    change(object);
    expect(takeChanges()).toEqual(changes);
  });

  it("turn an object through the form of its rotation type, and keep both forms in step", () => {
    object.setEuler(new Euler(0, 0, QUARTER));
    expect(object.getQuaternion().angleTo(quarterAboutZ)).toBeCloseTo(0);
    // The angle was set in radians, but its input is written in degrees.
    expect(object.getEulerExpression().z.input).toBe("90");

    object.setOrientationType(RotationType.QUATERNION);
    takeChanges();
    // From here on the object is turned by its quaternion, so both ways of setting angles are
    // without effect.
    object.setEuler(new Euler(1, 0, 0));
    object.setEulerComponent(1, "euler_x");
    object.setQuaternion(quarterAboutZ); // within the tolerance
    expect(takeChanges()).toEqual([]);
    // Given both forms, the object takes the one of its rotation type: the identity wins and the
    // angles (1, 1, 1) are ignored.
    object.setOrientation(new Quaternion(), new Euler(1, 1, 1));
    expect(object.getQuaternion()).toEqual(new Quaternion());
    expect(object.getEuler().z).toBeCloseTo(0);
  });

  it("read strings in the user's units and numbers in the engine's", () => {
    // The string means 90 degrees and ends as PI / 2, whereas the number 1 further down is kept as
    // one radian.
    object.setEulerComponent("45 * 2", "euler_z");
    expect(object.getEuler().z).toBeCloseTo(QUARTER);
    object.setEulerComponent(1, "euler_z");
    expect(object.getEuler().z).toBe(1);
    // Zero is raised to a minimum on both paths, 0.01 for a number and 0.001 for a string.
    object.setScaleComponent(0, "scale_x");
    object.setScaleComponent("0", "scale_y");
    expect(object.getScale()).toEqual(new Vector3(0.01, 0.001, 1));
  });
});

describe("matrices", () => {
  // Where the object's origin ends up in the world, which depends on its own matrix and on those
  // of all its parents.
  const worldX = (o: TestObject) => new Vector3().applyMatrix4(o.getMatrix()).x;

  it("follow every move, also of parents and to other parents", () => {
    const [root, parent, child] = [new TestObject(), new TestObject(), new TestObject()];
    root.setChild(parent);
    parent.setChild(child);
    child.setPosition(new Vector3(1, 0, 0));
    expect(worldX(child)).toBe(1);
    root.setScale(new Vector3(2, 2, 2));
    expect(worldX(child)).toBe(2);
    // The root's scale applies to the parent's offset too: (10 + 1) * 2 = 22.
    parent.setPosition(new Vector3(10, 0, 0));
    expect(worldX(child)).toBe(22);
    expect(child.getParentMatrix()).toEqual(parent.getMatrix());
    // Without a parent only the child's own position counts, so a matrix remembered from before
    // would still give 22.
    parent.unsetChildren();
    expect([worldX(child), child.getParentMatrix()]).toEqual([1, new Matrix4()]);
    root.setChild(child);
    expect(worldX(child)).toBe(2);
    // The input is written on the component itself, past the object's setters, and the matrix must
    // still follow: (2 + 3) * 2 = 10.
    child.position.x.input = "2 + 3";
    expect(worldX(child)).toBe(10);
  });

  it("are the caller's to change", () => {
    // Both results are overwritten in place; the object must read as identity afterwards.
    object.getLocalMatrix().makeTranslation(1, 1, 1);
    object.getMatrix().makeTranslation(1, 1, 1);
    expect([object.getLocalMatrix(), object.getMatrix()]).toEqual([new Matrix4(), new Matrix4()]);
  });

  it("place an object by their parts", () => {
    const matrix = new Matrix4().compose(new Vector3(1, 2, 3), quarterAboutZ, new Vector3(2, 2, 2));
    setTransformFromMatrix(object, matrix);
    // Compared with a tolerance, because taking a matrix apart and composing it again rounds.
    object.getLocalMatrix().elements.forEach((element, i) => {
      expect(element).toBeCloseTo(matrix.elements[i]);
    });
  });
});

describe("a hidden transform", () => {
  // Runs after the outer setup. The parent's offset of 100 makes the world matrix differ from the
  // local one, so the tests can tell them apart.
  beforeEach(() => {
    const parent = new TestObject();
    parent.setPosition(new Vector3(100, 0, 0));
    parent.setChild(object);
    object.setPosition(new Vector3(1, 2, 3));
    object.setEuler(new Euler(0, 0, QUARTER));
  });

  it("leaves the object where it can't be moved, until it is shown again", () => {
    const [local, world] = [object.getLocalMatrix(), object.getMatrix()];
    object.setTransformationHidden(true);
    // The world matrix is the identity as well: the parent's offset doesn't apply while the
    // transform is hidden.
    expect([object.getMatrix(), object.getLocalMatrix()]).toEqual([new Matrix4(), new Matrix4()]);
    expect(object.getHiddenLocalMatrix()).toEqual(local);
    takeChanges();

    // Every way of moving the object is tried, with numbers and with a string, and none may change
    // or emit anything.
    object.setPosition(new Vector3(9, 9, 9));
    object.setOrientation(quarterAboutZ);
    object.setPositionComponent(9, "position_x");
    object.setPositionComponent("9", "position_x");
    object.setEulerComponent(9, "euler_x");
    object.setScaleComponent(9, "scale_x");
    expect(takeChanges()).toEqual([]);
    // Hiding twice emits again but must keep the first record; otherwise the identity would be
    // stored and the world matrix below couldn't come back.
    object.setTransformationHidden(true);
    expect(takeChanges()).toEqual([T]);

    object.setTransformationHidden(false);
    expect([object.getMatrix(), object.getHiddenLocalMatrix()]).toEqual([world, null]);
  });

  it("is copied with the object", () => {
    object.setTransformationHidden(true);
    const copy = object.clone();
    expect(copy.getHiddenLocalMatrix()).toEqual(object.getHiddenLocalMatrix());
    // Showing the copy again must leave the original hidden, so each has a record of its own.
    copy.setTransformationHidden(false);
    expect(object.isTransformationHidden()).toBe(true);
  });
});

it("records an interactive transform, which is applied once more", () => {
  const undoredo = new UndoRedo();
  const start = [object.getPosition(), object.getQuaternion(), object.getEuler(), object.getScale()] as const;
  object.setPosition(new Vector3(1, 2, 3));
  // A quaternion can't tell 7 radians from 7 - 2 * PI, about 0.72, so redo restores the angle only
  // if it was recorded beside it.
  object.setEuler(new Euler(0, 0, 7)); // more than a turn
  const [end, angle] = [object.getMatrix(), object.getEuler().z];
  takeChanges();
  object.onObjectTransformEnd(...start, undoredo);
  // The transform is already in place when it is applied again, so no component differs and only
  // the event for the whole remains.
  expect(takeChanges()).toEqual([T]);
  undoredo.endBlock().undo();
  expect(object.getMatrix()).toEqual(new Matrix4());
  undoredo.redo();
  expect([object.getMatrix(), object.getEuler().z]).toEqual([end, angle]);
});
