/*
 * Pins down what a scene object promises to code that edits it: which changes it emits and how
 * often, how settings are shared, how the tree is edited and walked, what a hit selects and what a
 * copy keeps. Before each test a fresh object is made and a recorder attached to it. Tests act on
 * the object and then drain the recorder, so an expectation covers only what was emitted since the
 * previous drain. Tests about trees and selection build chains of their own.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { SettingsType } from "../../core/enums";
import { EXPRESSION_ENTITY_TYPE, getEntityType } from "../../expressions/expressionEntity";
import { recordChanges, TestObject, TestSettings } from "../testing/testObjects";
import type { PluginChange } from "./plugin";

let object: TestObject;
/**
 * Returns the changes since its last call and forgets them. Plain types come as strings, those
 * with data as pairs.
 */
let takeChanges: () => unknown[];

beforeEach(() => {
  object = new TestObject();
  takeChanges = recordChanges(object);
});

/** A chain of objects, each the only child of the one before. */
function makeChain(...names: string[]): TestObject[] {
  const chain = names.map((name) => new TestObject(name));
  chain.forEach((parent, i) => {
    if (i + 1 < chain.length) parent.setChild(chain[i + 1]);
  });
  return chain;
}

describe("flags", () => {
  it.each<[string, (object: TestObject) => void, unknown[]]>([
    ["a name", (o) => o.setName("New"), ["NAME"]],
    ["visibility", (o) => o.setVisible(false), ["VISIBILITY"]],
    ["the lock", (o) => o.setLocked(), ["LOCKED"]],
    ["expansion", (o) => o.setExpanded(false), ["EXPAND"]],
    ["being on, which only some kinds can change", (o) => o.setTurnedOn(false), []],
  ])("emits %s once, however often it is set", (_, set, changes) => {
    // The second call finds the value already set and returns before emitting. For being on, both
    // calls stop earlier, because `canBeTurnedOff()` is false here.
    set(object);
    set(object);
    expect(takeChanges()).toEqual(changes);
  });

  it("hides an object with its parents", () => {
    const [root, parent, child] = makeChain("root", "parent", "child");
    expect(child.isEffectivelyVisible()).toBe(true);
    root.setVisible(false);
    // Only the root's own flag changed. The others are hidden because `isEffectivelyVisible` asks
    // parent after parent.
    expect([parent, child].map((o) => o.isEffectivelyVisible())).toEqual([false, false]);
  });
});

describe("settings", () => {
  it("are installed when the object is made", () => {
    const settings = new TestSettings(5);
    const withSettings = new (class extends TestObject {
      override onSettingsNewInstance(installed: TestSettings): void {
        expect(installed).toBe(settings);
      }
    })("Object", [], settings);
    // One assertion sits in the hook, which runs inside the constructor. Without this count, the
    // test would still pass if the hook were never called.
    expect.assertions(2);
    expect(withSettings.hasSettings()).toBe(true);
  });

  it("are shared until they are unlinked", () => {
    const other = new TestObject();
    const takeOther = recordChanges(other);
    const settings = new TestSettings(1);
    object.linkSettings(settings);
    other.settings = settings;
    // `linkSettings` goes through the setter, which emits "instance", and then emits once more.
    // The plain assignment below emits only the first.
    expect(takeChanges()).toEqual([["SETTINGS", "instance"], "SETTINGS"]);
    expect(takeOther()).toEqual([["SETTINGS", "instance"]]);

    // Copies the content into the shared instance instead of replacing it, so both objects hear of
    // it.
    other.setSettings(new TestSettings(2));
    expect([takeChanges(), takeOther()]).toEqual([["SETTINGS"], ["SETTINGS"]]);
    settings.sigChange.emit({ data: "binary" });
    expect([takeChanges(), takeOther()]).toEqual([["SETTINGS_BINARY"], ["SETTINGS_BINARY"]]);

    object.unlinkSettings();
    expect(object.settings?.value).toBe(2);
    expect(object.settings?.id).not.toBe(settings.id);
    // Drops the "instance" change that unlinking has just emitted, so the empty list below speaks
    // only of the other object's edit.
    takeChanges();
    other.setSettings(new TestSettings(3));
    expect([takeChanges(), object.settings?.value]).toEqual([[], 2]);
  });

  it("are handed out as copies", () => {
    expect(object.getSettings()).toBeNull();
    object.settings = new TestSettings(1);
    const copy = object.getSettings() as TestSettings;
    expect(copy.getType()).toBe(SettingsType.GET__DATA_TRANSFER);
    copy.value = 7;
    expect(object.settings?.value).toBe(1);
    object.setSettings(copy);
    expect(object.settings?.value).toBe(7);
  });
});

describe("tree", () => {
  it("inserts children before others, and emits additions and removals", () => {
    const [a, b, c] = ["a", "b", "c"].map((name) => new TestObject(name));
    const below: [string, unknown][] = [];
    object.sigChildChange.connect(({ self, type }) => below.push([self.getName(), type]));
    object.setChild(a);
    object.setChild(b, a);
    // An unknown reference object means appending: b goes before a, then c at the end.
    object.setChild(c, new TestObject("stranger"));
    expect(object.getChildren()).toEqual([b, a, c]);
    object.setChild(a, b); // is a child already
    expect(takeChanges()).toEqual(["DEFAULT", "DEFAULT", "DEFAULT"]);

    object.unsetChildren([b, new TestObject("stranger")]);
    expect([object.getChildren(), b.getParent(), takeChanges()]).toEqual([[a, c], null, ["DEFAULT"]]);
    b.setName("unheard");
    // `getChildren` returns the live array, so the list passed in is the one being emptied; both a
    // and c must still be reported.
    object.unsetChildren(object.getChildren());
    object.unsetChildren();
    // One change per call, even for the second, which has no children left to remove.
    expect(takeChanges()).toEqual(["DEFAULT", "DEFAULT"]);
    // The renaming of b is missing, since b was detached by then. The stranger is reported
    // although it was no child.
    expect(below.map(([name]) => name).join(" ")).toBe("a b c b stranger a c");
    expect(below.every(([, type]) => type === null)).toBe(true);
  });

  it("carries changes up to every ancestor, once", () => {
    const chain = makeChain("root", "parent", "child", "leaf");
    const emitted: PluginChange[][] = chain.map((o) => {
      const changes: PluginChange[] = [];
      o.sigChildChange.connect((change) => changes.push(change));
      return changes;
    });
    chain[2].setName("renamed");
    // `self` stays the renamed object at each level. That object has no entry of its own, because
    // its `sigChildChange` carries only changes from below.
    expect(emitted.map((changes) => changes.map(({ self }) => self))).toEqual([
      [chain[2]],
      [chain[2]],
      [],
      [],
    ]);
  });

  it("is walked from an object down and up", () => {
    const [root, parent, child] = makeChain("root", "parent", "child");
    const sibling = new TestObject("sibling");
    root.setChild(sibling);
    expect(root.getChildrenAndThisRecursive()).toEqual([root, parent, child, sibling]);
    expect(root.getChildrenRecursive()).toEqual([parent, child, sibling]);
    expect(child.getRootParent()).toBe(root);
    expect(child.findParentAndThis(() => true)).toBe(child);
    expect(child.findParent((o) => o.getName() === "root")).toBe(root);
    // The search starts at the parent, so even a predicate that accepts everything finds nothing
    // above a root.
    expect(root.findParent(() => true)).toBeNull();
    expect(root.getChildByName("sibling")).toBe(sibling);
  });
});

it("reports the object that a hit may select", () => {
  const [h, g, m] = makeChain("H", "G", "M");
  const select = (...selectableObjects: TestObject[]) => ({ selectableObjects: new Set(selectableObjects) });
  expect(m.getSelectID(select(g), m)).toBe(g.databaseId);
  // With nothing selectable, the result is the root.
  expect(m.getSelectID(select(), m)).toBe(h.databaseId);
  expect(g.getSelectID(select(g, m), m)).toBe(g.databaseId);
  // G is not selectable but the hit object is, so M is reported rather than an ancestor.
  expect(g.getSelectID(select(m), m)).toBe(m.databaseId);
  expect(g.getSelectID({ ...select(g), deepSelect: true }, m)).toBe(m.databaseId);
  expect(g.getSelectID(null, m)).toBe(g.databaseId);
});

describe("copying", () => {
  it("takes over children, transform and flags, but no settings, states and comments", () => {
    const source = new TestObject("Source");
    source.settings = new TestSettings(1);
    source.setChild(new TestObject("Child"));
    source.position.set("2 * 3", "1", "0");
    source.setLocked();
    source.setExpanded(false);
    source.addState(false);
    const copy = source.clone();
    expect([copy.getName(), copy.isLocked(), copy.isExpanded()]).toEqual(["Source", true, true]);
    expect([copy.settings, copy.hasStates()]).toEqual([null, false]);
    // The input survives as text, not as its result 6, so the copy can still be edited as an
    // expression.
    expect(copy.position.x.input).toBe("2 * 3");
    expect(copy.getPosition()).toEqual(source.getPosition());
    expect(copy.databaseId).not.toBe(source.databaseId);
    const [child] = copy.getChildren();
    expect([child.getName(), child.getParent()]).toEqual(["Child", copy]);
    expect(child).not.toBe(source.getChildren()[0]);
  });

  it("maps the originals to their copies as far as both have children", () => {
    const [root, child] = makeChain("root", "child", "grandchild");
    const copy = root.clone();
    // Removes the grandchild's copy, so the original grandchild has no counterpart and must stay
    // out of the map.
    copy.getChildren()[0].unsetChildren();
    const map = new Map();
    root.fillCopyMap(copy, map);
    expect([...map]).toEqual([
      [root, copy],
      [child, copy.getChildren()[0]],
    ]);
  });
});

it("is a 3D object to expressions", () => {
  expect(getEntityType(object)).toBe(EXPRESSION_ENTITY_TYPE.OBJECT_3D);
  expect(object.getExpressions()).toEqual([]); // asking creates no vector
  const context = { id: "context" };
  expect(object.setContext(context).scale.z.context).toBe(context);
  // `setContext` reads position, Euler angles and scale through their getters, which create the
  // vectors: three with three components each.
  expect(object.getExpressions()).toHaveLength(9);
});
