/*
 * Checks which members a `PluginSelection` holds after each kind of change, and which events it
 * emits on the way. Each test gets a new selection of `a` and `b`, but the three meshes are made
 * once and shared, so what a test does to a mesh stays for those after it.
 */
import { beforeEach, expect, it } from "vitest";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { EmptyObject } from "../groups/emptyObject";
import { BufferObject } from "../meshes/bufferObject";
import { recordChanges } from "../testing/testObjects";
import { PluginSelection } from "./pluginSelection";

const [a, b, c] = [1, 2, 3].map(() => new BufferObject());
let selection: PluginSelection;

beforeEach(() => {
  // The second `a` is a duplicate, which the set of members drops.
  selection = new PluginSelection("Name", "id", [a, b, a], "instance");
});

it("is made with a name, ids and members", () => {
  expect([selection.getName(), selection.databaseId, selection.instanceId]).toEqual([
    "Name",
    "id",
    "instance",
  ]);
  expect(selection.getObjects()).toEqual([a, b]);
  expect([new PluginSelection().getName(), new PluginSelection().getObjects()]).toEqual(["Selection 1", []]);
});

// The last column lists the emitted types: one for a whole batch, none when the members or the
// name stay as they were. A replacement goes to the end, so `c` in place of `a` gives `b`, `c`.
it.each<[string, () => void, BufferObject[], changes: string[]]>([
  ["the same name", () => selection.setName("Name"), [a, b], []],
  ["another name", () => selection.setName("New"), [a, b], ["NAME"]],
  ["an object", () => selection.addObject(c), [a, b, c], ["OBJECT"]],
  ["a member", () => selection.addObject(a), [a, b], []],
  ["objects and members", () => selection.addObjects([a, null, c]), [a, b, c], ["OBJECT"]],
  ["no objects", () => selection.addObjects([null, b]), [a, b], []],
  ["the end of a member", () => selection.removeObject(a), [b], ["OBJECT"]],
  ["the end of members and others", () => selection.removeObjects([c, b, null]), [a], ["OBJECT"]],
  ["the end of no member", () => selection.removeObjects([c]), [a, b], []],
  ["an object in place of a member", () => selection.replaceObject(a, c), [b, c], ["OBJECT"]],
  ["a member in place of another", () => selection.replaceObject(a, b), [a, b], []],
  ["an object in place of no member", () => selection.replaceObject(c, new BufferObject()), [a, b], []],
])("emits %s", (_, change, members, changes) => {
  // Recording starts here, so the making of the selection can't add to the list.
  const takeChanges = recordChanges(selection);
  change();
  expect([selection.getObjects(), takeChanges()]).toEqual([members, changes]);
});

it("knows what belongs to it", () => {
  const group = new EmptyObject();
  const child = new BufferObject();
  group.setChild(child);
  selection.addObject(group);
  expect([selection.contains(child), selection.containsRecursively(child)]).toEqual([false, true]);
  expect([selection.containsRecursively(group), selection.containsRecursively(c)]).toEqual([true, false]);
  // The order doesn't count, only the number and the members.
  expect(selection.equalsInPluginContent([group, b, a])).toBe(true);
  expect(selection.equalsInPluginContent([group, b])).toBe(false);

  const shared = new MaterialFlatColor();
  // One mesh is a member, the other is below a member; the material they share must be listed
  // once.
  for (const mesh of [a, child]) mesh.addMaterialToList(null, shared);
  expect(selection.getAllMaterialsRecursive()).toEqual([shared]);
  expect(() => selection.deriveValueForExpression("name")).toThrow("Method not implemented.");
});
