/*
 * Checks that an object's pivot can move while its content stays where it is in the world, and
 * that undo brings the exact transforms back. `describeTransforms` takes the snapshots that are
 * compared before a bake and after its undo, and `expectMatrix` compares world matrices with a
 * tolerance. Further cases cover pivots that stay, the UV projection, the default pivot, the pivot
 * of a new object and the measured size.
 */
import { describe, expect, it, vi } from "vitest";
import { Euler, type Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { SpotLight } from "../lights/spotLight";
import { recordChanges, TestObject } from "../testing/testObjects";
import { ProjectionAxis, ProjectionType } from "../uvProjection/uv0Projection";
import type { Plugin } from "./plugin";
import { RotationType } from "./pluginTransform";

const quarterAboutZ = new Quaternion().setFromEuler(new Euler(0, 0, Math.PI / 2));

/** An object whose box spans the two corners. */
function makeBox(min: [number, number, number], max: [number, number, number]): TestObject {
  return new TestObject("Box", [new Vector3(...min), new Vector3(...max)]);
}

function expectMatrix(actual: Matrix4, expected: Matrix4): void {
  actual.elements.forEach((element, i) => {
    // Inverting, multiplying and decomposing matrices leaves small rounding errors, so exact
    // equality would be too strict.
    expect(element).toBeCloseTo(expected.elements[i], 9);
  });
}

/** All there is to the transforms of an object and its children. */
const describeTransforms = (object: Plugin) =>
  object
    .getChildrenAndThisRecursive()
    .map(({ position, euler, scale, quaternion, uv0Projection }) => [
      ...[position, euler, scale].map((vector) =>
        vector.containers.map(({ input, value }) => [input, value]),
      ),
      quaternion.toArray(),
      uv0Projection?.transform,
    ]);

describe("pivot bakes", () => {
  // Position, rotation and scale all differ from their defaults, so that a bake which applies them
  // in the wrong order shows up in the children's world matrices.
  function makeGroup(): TestObject {
    const group = new TestObject("Group");
    group.setPosition(new Vector3(10, 0, 0));
    group.setOrientationType(RotationType.QUATERNION);
    group.setQuaternion(quarterAboutZ);
    group.setScale(new Vector3(2, 2, 2));
    const child = makeBox([0, 0, 0], [1, 1, 1]);
    child.setPosition(new Vector3(1, 2, 3));
    group.setChild(child);
    // The group's scale doesn't count for a light, so a bake has to place it separately from the
    // box.
    const light = new SpotLight();
    light.setPosition(new Vector3(4, 5, 6));
    group.setChild(light);
    return group;
  }

  // The expected values are what the bake reports for objects that share the geometry. For the
  // position, (10, 0, 0) - (4, 6, 8) is (6, -6, -8); turned back by a quarter it is (-6, -6, -8),
  // halved by the scale (-3, -3, -4), and its opposite is (3, 3, 4).
  it.each<[string, (group: TestObject, undoredo: UndoRedo | null) => void, [Vector3, Quaternion, Vector3]]>([
    [
      "position",
      (group, undoredo) => group.bakePosition(undoredo, new Vector3(4, 6, 8)),
      [new Vector3(3, 3, 4), new Quaternion(), new Vector3(1, 1, 1)],
    ],
    [
      "orientation",
      (group, undoredo) => group.bakeOrientation(undoredo),
      [new Vector3(), quarterAboutZ.clone().conjugate(), new Vector3(1, 1, 1)],
    ],
    [
      "scale",
      (group, undoredo) => group.bakeScale(undoredo),
      [new Vector3(), new Quaternion(), new Vector3(0.5, 0.5, 0.5)],
    ],
  ])("of the %s move nothing in the world, and can be undone", (_, bake, [translation, rotation, scale]) => {
    // Runs once with a recorder and once without, as a bake has to give the same result either
    // way.
    for (const undoredo of [new UndoRedo(), null]) {
      const group = makeGroup();
      const before = describeTransforms(group);
      const worlds = group.getChildren().map((child) => child.getMatrix());
      const expectStill = () =>
        group.getChildren().forEach((child, i) => {
          expectMatrix(child.getMatrix(), worlds[i]);
        });
      const takeChanges = recordChanges(group);
      bake(group, undoredo);
      expectStill();
      // A bake may be preceded by other changes; its own comes last and carries the data.
      const [type, data] = takeChanges().at(-1) as [string, Record<string, Vector3 | Quaternion>];
      expect(type).toBe("BAKE_TRANSFORMATION");
      expect((data.translation as Vector3).distanceTo(translation)).toBeCloseTo(0);
      expect((data.rotation as Quaternion).angleTo(rotation)).toBeCloseTo(0);
      expect(data.scale).toEqual(scale);
      if (undoredo === null) continue;
      undoredo.endBlock().undo();
      expect(describeTransforms(group)).toEqual(before);
      undoredo.redo();
      expectStill();
    }
  });

  it("give back formulas, turns and sheared children when they are undone", () => {
    const consoleError = vi.spyOn(console, "error").mockImplementation(() => {});
    const group = new TestObject("Group");
    // The snapshot holds the inputs as well as the values, so "1 / 3" has to come back as a
    // formula and not as a rounded number.
    group.position.set("1 + 1", "1 / 3", "0");
    // More than a full turn of about 6.28. A quaternion can't tell 8 from about 1.72, so undo has
    // to restore the Euler angle itself.
    group.setEuler(new Euler(0, 0, 8));
    group.setScale(new Vector3(2, 1, 1));
    group.setUV0Projection({
      type: ProjectionType.Plane,
      align: ProjectionAxis.z,
      transform: { position: new Vector3(1, 2, 3), orientation: quarterAboutZ, scale: new Vector3(1, 2, 3) },
    });
    const child = makeBox([0, 0, 0], [1, 1, 1]);
    child.position.set("2 * 3", "0", "0");
    // A turned child below a non-uniform scale would need a shear, which its transform can't hold,
    // so the inverse matrix alone couldn't bring it back.
    child.setEuler(new Euler(0, 0, 1));
    group.setChild(child);
    const before = describeTransforms(group);
    const undoredo = new UndoRedo();
    group.bakeOrientation(undoredo);
    group.bakeScale(undoredo);
    group.bakePosition(undoredo);
    // Makes sure that the bakes changed something, as the comparison after the undo would
    // otherwise prove nothing.
    expect(describeTransforms(group)).not.toEqual(before);
    undoredo.endBlock().undo();
    expect(describeTransforms(group)).toEqual(before);
    expect(consoleError).toHaveBeenCalledWith(
      "Applying non-uniform scale on rotated object. The results will be unexpected.",
    );
  });

  it("leave the pivot of an empty object, and that of a hidden transform", () => {
    const object = new TestObject();
    object.setPosition(new Vector3(1, 2, 3));
    // The default pivot of an empty box is the object's own origin, which its local matrix takes
    // to (1, 2, 3), where the object already is.
    object.bakePosition(null);
    expect(object.getPosition()).toEqual(new Vector3(1, 2, 3));

    const group = makeGroup();
    group.setTransformationHidden(true);
    // A hidden transform ends the bake before the content is touched, so the child keeps its
    // position.
    group.bakePosition(null, new Vector3(5, 5, 5));
    expect(group.getChildren()[0].getPosition()).toEqual(new Vector3(1, 2, 3));
  });

  it("carry the UV projection along", () => {
    const object = new TestObject();
    const transform = {
      position: new Vector3(1, 1, 1),
      orientation: new Quaternion(),
      scale: new Vector3(2, 2, 2),
    };
    object.setUV0Projection({ type: ProjectionType.Box, align: ProjectionAxis.z, transform });
    const copy = object.clone();
    // The pivot goes from 0 to -1 along x, so the content shifts by +1 and the projection goes
    // from (1, 1, 1) to (2, 1, 1).
    copy.bakePosition(null, new Vector3(-1, 0, 0));
    expect(copy.getUV0Projection()?.transform).toEqual({ ...transform, position: new Vector3(2, 1, 1) });
    // The original must not follow its copy.
    expect(object.getUV0Projection()?.transform).toEqual(transform);
  });
});

it("puts the default pivot on the box", () => {
  const object = makeBox([0, -1, 2], [4, 1, 6]);
  object.setPosition(new Vector3(10, 0, 0));
  // The box's centre is (2, 0, 4), and the object's position adds 10 to x. Only z depends on the
  // preset: 6, 4 or 2.
  expect(
    (["top", "center", "bottom"] as const).map((preset) => object.getDefaultPivotPosition(preset)),
  ).toEqual([new Vector3(12, 0, 6), new Vector3(12, 0, 4), new Vector3(12, 0, 2)]);
});

it("puts a new object's pivot under its children", () => {
  const group = new TestObject("Group");
  group.setChild(makeBox([0, 0, 1], [1, 2, 3]));
  const second = makeBox([0, 0, 0], [1, 2, 2]);
  second.setPosition(new Vector3(3, 0, 1));
  group.setChild(second);
  group.init(null);
  // The second box spans (3, 0, 1) to (4, 2, 3) in the group, so both together span (0, 0, 1) to
  // (4, 2, 3). The middle of the bottom is (2, 1, 1), and (3, 0, 1) minus that gives the second
  // child's new position.
  expect(group.getPosition()).toEqual(new Vector3(2, 1, 1));
  expect(second.getPosition()).toEqual(new Vector3(1, -1, 0));
});

it("measures an object along its own axes, in world units", () => {
  const [parent, box] = [new TestObject(), makeBox([0, 0, 0], [1, 1, 1])];
  // The parent doubles x, so the unit box measures 2 there. An object without a box measures zero.
  parent.setScale(new Vector3(2, 1, 1));
  parent.setChild(box);
  expect([box.getLocalSize(), new TestObject().getLocalSize()]).toEqual([
    new Vector3(2, 1, 1),
    new Vector3(),
  ]);
});
