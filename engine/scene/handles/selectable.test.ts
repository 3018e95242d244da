/*
 * Tests the transforms of a handle and of a target, the variant that can only slide along one
 * axis. Listeners to sigTransform are to hear of each real change once and of repeated values not
 * at all, so several tests count emissions around a few setter calls. Others check how position,
 * rotation and scale are stored, combined with the parent and restored by undo.
 */
import { describe, expect, it } from "vitest";
import { Euler, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { TestObject } from "../testing/testObjects";
import { PluginTarget } from "./pluginTarget";
import { Selectable } from "./selectable";

/** How often the handle has emitted a transform change since the last call. */
function countTransforms(handle: Selectable): () => number {
  let count = 0;
  handle.sigTransform.connect(() => count++);
  // Reading also resets the counter, so each phase of a test is counted on its own.
  return () => {
    const counted = count;
    count = 0;
    return counted;
  };
}

const QUARTER_TURN = new Quaternion().setFromEuler(new Euler(0, 0, Math.PI / 2));

describe("a handle", () => {
  it.each<[string, (handle: Selectable) => void]>([
    ["position", (handle) => handle.setPosition(new Vector3(0, 5, 0))],
    ["orientation", (handle) => handle.setOrientation(QUARTER_TURN)],
    ["angles", (handle) => handle.setEuler(new Euler(0, 1, 0))],
    ["scale", (handle) => handle.setScale(new Vector3(2, 2, 2))],
  ])("emits a new %s once, however often it is set", (_, set) => {
    const handle = new Selectable();
    const takeCount = countTransforms(handle);
    set(handle);
    // Apart from the orientation, each call passes a newly built object, so the repetition has to
    // be recognised by its components, not by identity.
    set(handle);
    expect(takeCount()).toBe(1);
  });

  it("keeps both forms of its rotation in step", () => {
    const handle = new Selectable();
    handle.setQuaternion(QUARTER_TURN);
    expect(handle.getEuler().z).toBeCloseTo(Math.PI / 2);
    const takeCount = countTransforms(handle);
    // The angles were derived from the quaternion, so writing them back must not count as a
    // change.
    handle.setEuler(handle.getEuler());
    expect(takeCount()).toBe(0);
    handle.setEuler(new Euler());
    expect(handle.getQuaternion()).toEqual(new Quaternion());
  });

  it("rounds the components of its scale", () => {
    const handle = new Selectable();
    // Six decimals are kept, so 0.1234567 becomes 0.123457.
    handle.setScale(new Vector3(0.1234567, 1, 1));
    expect(handle.getScale()).toEqual(new Vector3(0.123457, 1, 1));
  });

  it("moves with its parent", () => {
    const parent = new TestObject();
    parent.setPosition(new Vector3(10, 0, 0));
    const handle = new Selectable();
    handle.setParentObject(parent);
    handle.setPosition(new Vector3(0, 5, 0));
    // The matrix includes the parent: its 10 along x joins the handle's own 5 along y.
    expect(handle.getMatrix()).toEqual(new Matrix4().makeTranslation(10, 5, 0));
  });

  it("makes the end of a transform a step that can be undone", () => {
    const handle = new Selectable();
    const undoredo = new UndoRedo();
    const end = new Vector3(5, 0, 0);
    // The end pose has to be in place first, because the call that ends the transform receives
    // only the start pose: origin, no rotation, scale 1.
    handle.setPosition(end);
    handle.setQuaternion(QUARTER_TURN);
    let ends = 0;
    handle.sigTransformEnd.connect(() => ends++);
    const takeCount = countTransforms(handle);

    handle.onObjectTransformEnd(new Vector3(), new Quaternion(), new Euler(), new Vector3(1, 1, 1), undoredo);
    // Closes the step, so that the single undo below takes back position and rotation together.
    undoredo.endBlock();
    expect([takeCount(), handle.getPosition()]).toEqual([1, end]);
    undoredo.undo();
    // Both parts are restored with one emission, not one for each part.
    expect([takeCount(), handle.getPosition(), handle.getQuaternion()]).toEqual([
      1,
      new Vector3(),
      new Quaternion(),
    ]);
    undoredo.redo();
    // The end signal stays at 1, since undo and redo emit transform changes but don't end a
    // transform again.
    expect([takeCount(), handle.getPosition(), ends]).toEqual([1, end, 1]);
  });

  it("shows the material that it was given last", () => {
    const handle = new Selectable();
    const materials = [new MaterialFlatColor(), new MaterialFlatColor()];
    for (const material of materials) handle.setActiveMaterial(material);
    expect(handle.getActiveMaterial()).toBe(materials[1]);
    expect(handle.getMaterialList()).toEqual(materials);
  });
});

describe("a target", () => {
  const makeTarget = () => new PluginTarget(new TestObject());

  it("lies on the negative z axis of its parent, at least 1 away once it is set", () => {
    const target = makeTarget();
    // The minimum distance applies only when a distance is set, so a new target still lies in the
    // origin.
    expect([target.getDistance(), target.getPosition()]).toEqual([0, new Vector3()]);
    // The stored z is -max(1, distance): 0.5, 0 and -5 all give -1, and 200 gives -200.
    for (const [distance, expected] of [
      [0.5, 1],
      [0, 1],
      [-5, 1],
      [200, 200],
    ]) {
      target.setDistance(distance);
      expect(target.getDistance()).toBe(expected);
    }
    // The vector (3, 4, 0) has length 5 and its direction is dropped, so z becomes -5.
    target.setPosition(new Vector3(3, 4, 0));
    expect(target.getPosition()).toEqual(new Vector3(0, 0, -5));
    expect(target.getPositionExpression().toVector3()).toEqual(new Vector3(0, 0, -5));
  });

  it("emits real moves only, and can't be rotated, scaled or reparented", () => {
    const target = makeTarget();
    const parent = target.getParentObject();
    // Moves the target before counting starts, which makes the same call below a repetition.
    target.setDistance(5);
    const takeCount = countTransforms(target);
    target.setDistance(5);
    target.setOrientation(QUARTER_TURN);
    target.setQuaternion(QUARTER_TURN);
    target.setEuler(new Euler(1, 0, 0));
    target.setScale(new Vector3(2, 2, 2));
    target.setParentObject(new TestObject());
    expect(takeCount()).toBe(0);
    // A pure translation shows that the rotations and the scale left no trace, beyond emitting
    // nothing.
    expect(target.getLocalMatrix()).toEqual(new Matrix4().makeTranslation(0, 0, -5));
    expect(target.getParentObject()).toBe(parent);
  });
});
