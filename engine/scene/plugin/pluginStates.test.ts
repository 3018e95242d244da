/*
 * Checks how an object keeps its states, how it reads and writes fields by key, and what it
 * answers to expressions. Every test starts from a fresh object whose box runs from the origin to
 * (1, 2, 3). `recordChanges` hands out a function that returns the changes emitted since its last
 * call, so one test can check several steps in turn. The last group works on bare `State` objects
 * and needs no object at all.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Euler, Quaternion, Vector3 } from "../../core/math";
import { recordChanges, TestObject } from "../testing/testObjects";
import { RotationType } from "./pluginTransform";
import { State } from "./state";

let object: TestObject;

beforeEach(() => {
  object = new TestObject("Name", [new Vector3(), new Vector3(1, 2, 3)]);
});

describe("states of an object", () => {
  it("begin with a snapshot, and are numbered by how many there are", () => {
    const takeChanges = recordChanges(object);
    // The first call adds two states, and the base is listed and emitted before the one that was
    // asked for.
    const first = object.addState(false);
    const [base] = object.getStates();
    expect(takeChanges()).toEqual([
      ["STATE", base],
      ["STATE", first],
    ]);
    expect([base, first].map((state) => [state.getName(), state.isLocked(), state.signature()])).toEqual([
      ["Base State", true, object.databaseId],
      ["State 1", false, object.databaseId],
    ]);
    expect([object.getActiveState(), object.getBaseState(), first.getAll().size]).toEqual([base, base, 0]);
    expect(object.addState(false).getName()).toBe("State 2");
    // Three states shrink to two, so the next number is 2 again: numbers follow the length of the
    // list and names can repeat.
    object.removeState(first);
    expect(object.addState(false).getName()).toBe("State 2");
  });

  it("emit a change of the active state", () => {
    const state = object.addState(false);
    const takeChanges = recordChanges(object);
    object.setActiveState(state.getDatabaseId());
    // The second call finds the state already active and returns before emitting, which leaves a
    // single change for both calls.
    object.setActiveState(state.getDatabaseId());
    expect([takeChanges(), object.getActiveState()]).toEqual([["STATE"], state]);
    // An id that matches no state leaves the object without an active one, and that counts as a
    // change too.
    object.setActiveState("unknown");
    expect([takeChanges(), object.hasActiveState()]).toEqual([["STATE"], false]);
  });

  it("hold the fields of the rotation type and, outside of animations, all others", () => {
    const getKeys = (isAnimationMode: boolean) => [
      ...object.getCurrentState(isAnimationMode).getAll().keys(),
    ];
    const eulerKeys = getKeys(false);
    // Nine vector components plus visibility and material make 11; animation mode drops the last
    // two.
    expect([eulerKeys.length, getKeys(true)]).toEqual([11, eulerKeys.slice(0, 9)]);
    expect(eulerKeys.slice(6)).toEqual(["euler_x", "euler_y", "euler_z", "visibility", "active_material_id"]);
    object.setOrientationType(RotationType.QUATERNION);
    // After three position and three scale keys, a single quaternion stands in for the three
    // angles.
    expect(getKeys(true).slice(6)).toEqual(["quaternion"]);
  });
});

describe("state fields", () => {
  // A zero scale is raised to 0.01, and PI reads back as the input "180" because inputs show
  // angles in degrees. The quaternion isn't taken because the object is turned by angles. An id
  // that matches no material and a key that is no field both leave the object as it was.
  it.each([
    ["position_x", 5, 5, "5"],
    ["position_y", "2 * 3", 6, "2 * 3"],
    ["scale_y", 0, 0.01, "0.01"],
    ["euler_z", Math.PI, Math.PI, "180"],
    ["visibility", false, false, false],
    ["quaternion", new Quaternion(1, 0, 0, 0), new Quaternion(), new Quaternion()],
    ["active_material_id", "unknown", "", ""],
    ["unknown", 1, null, null],
  ])("read what was written to %s as value and as input", (key, written, value, input) => {
    object.setStateField(key, written);
    expect([object.getStateField(key, true), object.getStateField(key, false)]).toEqual([value, input]);
  });

  it("bring back a snapshot of inputs", () => {
    object.position.set("1 + 1", "2", "3");
    // Inputs are taken, not values, so `position_x` gives "1 + 1" and the formula survives the
    // round trip.
    const fields = [...object.getCurrentState(false).getAll().keys()].map(
      (key) => [key, object.getStateField(key, false)] as const,
    );
    object.setPosition(new Vector3());
    object.setEuler(new Euler(1, 1, 1));
    for (const [key, value] of fields) object.setStateField(key, value);
    expect([object.position.x.input, object.getPosition()]).toEqual(["1 + 1", new Vector3(2, 2, 3)]);
    // Only the angles were written back; the quaternion has followed them.
    expect(object.getQuaternion()).toEqual(new Quaternion());
  });
});

it("returns expressions", () => {
  object.setEuler(new Euler(Math.PI / 2, 0, 0));
  // The doubled width shows in `size`, 1 * 2 = 2, while `bounding_box` keeps the unscaled corners.
  object.setScale(new Vector3(2, 1, 1));
  expect(
    Object.fromEntries(object.derivationKeys.map((key) => [key, object.deriveValueForExpression(key)])),
  ).toEqual({
    name: "Name",
    position: [0, 0, 0],
    rotation: [90, 0, 0],
    scale: [2, 1, 1],
    size: [2, 2, 3],
    bounding_box: [
      [0, 0, 0],
      [1, 2, 3],
    ],
    index: -1,
  });
  // A plain object inherits `toString`, so looking the key up without checking the object's own
  // keys would find a function.
  expect(() => object.deriveValueForExpression("toString")).toThrow("Unknown property on '3D Object'");
  const parent = new TestObject();
  for (const child of [new TestObject(), new TestObject(), object]) parent.setChild(child);
  expect(object.deriveValueForExpression("index")).toBe(2);
});

describe("a state", () => {
  it("reports the fields that another one has with another value", () => {
    const state = new State([
      ["a", 1],
      ["b", true],
      ["c", 0],
      ["d", null],
      ["e", new Vector3(1, 2, 3)],
    ]);
    const other = new State([
      ["a", 2],
      ["c", "0"],
      ["d", null],
      ["e", new Vector3(1, 2, 3)],
    ]);
    // "b" is left out because the other state lacks it, "c" differs by type alone, "d" counts
    // because null never equals null, and "e" is equal by its components.
    expect(state.getDiffKeys(other)).toEqual(["a", "c", "d"]);
  });

  it("is cloned as a new one without an owner", () => {
    const state = new State([["position", new Vector3(1, 2, 3)]]).setName("Name").setLocked(true);
    state.sign("owner");
    expect(() => state.sign("other")).toThrow("This state has already been signed!");
    const clone = state.clone();
    // Changing the clone's vector in place must not reach the original, which therefore can't
    // share it.
    (clone.get("position") as Vector3).x = 9;
    expect(state.getCopy("position")).toEqual(new Vector3(1, 2, 3));
    expect([clone.getName(), clone.isLocked(), clone.signature()]).toEqual(["Current", false, null]);
    expect(clone.getDatabaseId()).not.toBe(state.getDatabaseId());
    // With `override` false, the field that exists keeps its vector, and only the missing one is
    // added.
    clone.set("position", 1, false);
    clone.set("other", 2, false);
    expect([clone.get("position"), clone.get("other")]).toEqual([new Vector3(9, 2, 3), 2]);
  });
});
