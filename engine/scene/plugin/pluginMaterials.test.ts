/*
 * Checks how an object's material list, its active material and a temporarily shown one react to
 * edits and to undo. Lists are written as short texts: `makeObject` builds an object from one and
 * `describeMaterials` turns it back, so that a case compares strings. The remaining cases cover
 * temporary lists, copies, containers and highlight colours. The materials are shared between the
 * cases, the objects are not.
 */
import { describe, expect, it } from "vitest";
import { Vector4 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { recordChanges, TestObject } from "../testing/testObjects";
import type { ListAction } from "./pluginMaterials";

/**
 * Names each material after its letter, so that `describeMaterials` can print the letter again.
 */
const MATERIALS = Object.fromEntries(
  [..."ABCTX"].map((name) => {
    const material = new MaterialFlatColor();
    material.setName(name);
    return [name, material];
  }),
);
const { A, B, C, T, X } = MATERIALS;

/** An object with the materials of a text such as "A B* C", of which the marked one is active. */
function makeObject(list: string): TestObject {
  const object = new TestObject();
  // Added as copies, the materials go to the end and keep the order of the text. As new ones they
  // would go to the front, and "A B" would become "B A".
  for (const name of list.match(/\w/g) ?? []) object.addMaterialToList(null, MATERIALS[name], true);
  // The pattern finds the letter before the asterisk, B in "A B* C". Without one it asks for A,
  // which "apply" ignores if the list is empty.
  object.setActiveMaterial(null, MATERIALS[list.match(/\w(?=\*)/)?.[0] ?? "A"], "apply");
  return object;
}

/** The list as `makeObject` reads it and, in parentheses, a temporary material that shows. */
function describeMaterials(object: TestObject): string {
  // With `false` a temporary material is left out, so the two results differ while one shows.
  const active = object.getActiveMaterial(false);
  const shown = object.getActiveMaterial();
  const list = object
    .getMaterialList()
    .map((material) => material.getName() + (material === active ? "*" : ""));
  return [...list, ...(shown === active ? [] : [`(${shown?.getName()})`])].join(" ");
}

describe("edits of the list", () => {
  const activate = (listAction: ListAction) => (object: TestObject, undoredo: UndoRedo) =>
    object.setActiveMaterial(undoredo, C, listAction);

  // The columns are the name, the list before, the edit, the list after and the number of changes.
  // In "replace by the active one", A is already listed and active: activating B, removing A and
  // putting A in the place of C make three changes.
  it.each<[string, string, (object: TestObject, undoredo: UndoRedo) => void, string, number]>([
    ["replace the active material", "A* B", activate("replace"), "C* B", 1],
    ["insert a new one in front", "A* B", activate("insert"), "C* A B", 2],
    ["show one for a while", "A* B", activate("temporal"), "A* B (C)", 1],
    ["apply only what is listed", "A* B", activate("apply"), "A* B", 0],
    ["activate what is listed, whatever the action", "A* B C", activate("replace"), "A B C*", 1],
    ["start an empty list", "", activate("replace"), "C*", 2],
    ["append copies", "A* B", (o, u) => o.addMaterialToList(u, C, true, false), "A* B C", 1],
    ["insert before another", "A* B", (o, u) => o.addMaterialToList(u, C, false, true, B), "A C* B", 2],
    ["remove the active one", "A* B C", (o, u) => o.removeMaterialFromList(u, A), "B* C", 2],
    ["remove the active last one", "A B C*", (o, u) => o.removeMaterialFromList(u, C), "A* B", 2],
    ["keep the only one", "A*", (o, u) => o.removeMaterialFromList(u, A), "A*", 0],
    ["replace by a listed one", "A* B", (o, u) => o.replaceMaterialInList(u, B, A), "B*", 2],
    ["replace by the active one", "A* B C", (o, u) => o.replaceMaterialInList(u, A, C), "B* A", 3],
    [
      "leave the list when nothing is replaced",
      "A* B",
      (o, u) => o.replaceMaterialInList(u, B, X),
      "A* B",
      0,
    ],
  ])("%s", (_, before, edit, after, changes) => {
    const object = makeObject(before);
    const undoredo = new UndoRedo();
    const takeChanges = recordChanges(object);
    edit(object, undoredo);
    expect(describeMaterials(object)).toBe(after);
    // Counts the changes as well, so an edit that emits one too many fails even if its list is
    // right.
    expect(takeChanges()).toEqual(new Array(changes).fill("MATERIAL"));
    // A block is undone as a whole, so one undo has to take back all the steps of the edit.
    undoredo.endBlock().undo();
    expect(describeMaterials(object)).toBe(before);
  });
});

it("ends the showing of temporary materials with their list", () => {
  const object = makeObject("A* B");
  object.setTemporaryMaterialList([T]);
  // T is in the temporary list but not in the object's own, so it shows while A stays the active
  // listed material.
  object.setStateField("active_material_id", T.getDatabaseId());
  expect(describeMaterials(object)).toBe("A* B (T)");
  object.clearTemporaryMaterials();
  expect(describeMaterials(object)).toBe("A* B");
});

it("copies an object's materials, with the temporary one in place of the last", () => {
  const object = makeObject("A B* C");
  expect(describeMaterials(object.clone())).toBe("A B* C");
  object.setActiveMaterial(null, T, "temporal");
  // B was active, yet it is C, the last one, that makes way. In the copy T is an ordinary listed
  // material, hence the asterisk and no parentheses.
  expect(describeMaterials(object.clone())).toBe("A B T*");
});

it("gathers the materials that show on a container", () => {
  const group = new (class extends TestObject {
    /**
     * A container gathers from its children; other objects return their own list.
     */
    override canHaveChildren(): boolean {
      return true;
    }
  })();
  const [first, second] = [makeObject("A B"), makeObject("B C")];
  group.setChild(first);
  group.setChild(second);
  second.setVisible(false);
  // B is in both lists but comes once. Without the hidden child C drops out, while B stays because
  // the visible child has it too.
  expect(group.getAllMaterialsRecursive()).toEqual([A, B, C]);
  expect(group.getAllMaterialsRecursive(true)).toEqual([A, B]);
});

it("highlights a subtree with copies of one colour, which is no change", () => {
  const [parent, child] = [new TestObject(), new TestObject()];
  parent.setChild(child);
  const takeChanges = recordChanges(parent);
  const color = new Vector4(1, 0, 0, 0.5);
  parent.setHighlightColorRecursively(color);
  parent.setHighlightStrokeColorRecursively(color);
  // Changed after the calls, to show that the objects hold copies.
  color.x = 0;
  expect([child.getHighlightColor(), child.getHighlightStrokeColor()]).toEqual([
    new Vector4(1, 0, 0, 0.5),
    new Vector4(1, 0, 0, 0.5),
  ]);
  parent.setHighlightColorRecursively(null);
  // The record started before the colours were set, so it covers both setting and clearing them.
  expect([child.getHighlightColor(), takeChanges()]).toEqual([null, []]);
});
