/*
 * Checks what the kinds of interface elements have in common: children, names, visibility,
 * settings, the scene group they are listed under, the object they refer to, and copies. Most
 * tests attach a recorder to an element, act on it and compare the exact list of changes, so a
 * missing, extra or reordered one fails. Each call of a recorder takes what came since its last
 * call, so it matters where the calls stand. A change without data shows as its bare type, one
 * with data as a pair.
 */
import { expect, it, vi } from "vitest";
import { UndoRedo } from "../../core/undoRedo";
import { Variable } from "../../expressions/variable";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { TestObject } from "../../scene/testing/testObjects";
import { recordElementChanges as recordChanges } from "./testing/testElements";
import type { UserInterface } from "./userInterface";
import { ButtonData, ButtonDataSettings } from "./widgets/buttonData";
import { ColorData } from "./widgets/colorData";
import { ContainerData } from "./widgets/containerData";
import { Customizer } from "./widgets/customizer";
import { CustomizerSettings } from "./widgets/customizerSettings";
import { DividerData } from "./widgets/dividerData";
import { EmbedData } from "./widgets/embedData";
import { ImageData } from "./widgets/imageData";
import { InputFieldData } from "./widgets/inputFieldData";
import { MaterialSwitcherData } from "./widgets/materialSwitcherData";
import { ObjectSwitcherData } from "./widgets/objectSwitcherData";
import { SliderData } from "./widgets/sliderData";
import { TextData } from "./widgets/textData";

it("knows what each kind of element can hold", () => {
  const elements: UserInterface[] = [
    new Customizer(),
    new ContainerData(),
    new TextData(),
    new ImageData(),
    new DividerData(),
    new ButtonData(),
    new SliderData(),
    new InputFieldData(),
    new EmbedData(),
    new ColorData(),
    new ObjectSwitcherData(),
    new MaterialSwitcherData(),
  ];
  // Puts type, name and abilities into one line, so that the expected values read as a table. A
  // missing ability gives false and is filtered out.
  const describe = (element: UserInterface) => {
    const abilities = [
      element.canHaveChildren() && "children",
      element.canHaveReferenceObject() && "reference",
      element.canHaveFont() && "font",
      element.getExpressions().length > 0 && "expression",
    ];
    return [element.getType(), element.getName(), ...abilities.filter(Boolean)].join(" ");
  };
  expect(elements.map(describe)).toEqual([
    "CUSTOMIZER Floating UI children",
    "CONTAINER Container children",
    "TEXT Text font expression",
    "IMAGE Image",
    "DIVIDER Divider",
    "BUTTON Button font expression",
    "SLIDER Slider reference",
    "INPUT_FILED Input reference font",
    "EMBED Embed",
    "COLOR_PANEL Color reference",
    "OBJECT_SWITCHER_DATA Variants reference font",
    "MATERIAL_SWITCHER_DATA Materials reference font",
  ]);

  for (const element of elements) {
    // Elements start visible, so a clone that lost the flag would go unnoticed if the original
    // weren't hidden first.
    element.setVisible(false);
    const clone = element.clone();
    expect([clone.constructor, clone.isVisible(), clone.getName()]).toEqual([
      element.constructor,
      false,
      element.getName(),
    ]);
    expect(clone.databaseId).not.toBe(element.databaseId);
    expect(clone.instanceId).not.toBe(element.instanceId);
    // The recorder listens to the original while the clone's settings emit, which shows that the
    // two aren't wired together.
    const takeChanges = recordChanges(element);
    clone.settings.sigChange.emit(clone.settings);
    expect([takeChanges(), clone.settings === element.settings]).toEqual([[], false]);
  }
  // An explicit null as instance id is kept and not replaced by a new id.
  const text = new TextData(undefined, "Name", "database id", null);
  expect([text.getName(), text.databaseId, text.instanceId]).toEqual(["Name", "database id", null]);
});

it("keeps its children in order, and emits for each", () => {
  const panel = new Customizer();
  const [a, b, c] = [new TextData(), new ContainerData(), new SliderData()];
  const takeChanges = recordChanges(panel);
  panel.setChild(a);
  // Setting the same child again changes nothing. The next call puts b before a, and a sibling
  // that isn't in the panel puts c at the end: [a], [b, a], [b, a, c].
  panel.setChild(a);
  panel.setChild(b, a);
  panel.setChild(c, new TextData());
  expect(takeChanges()).toEqual([a, b, c].map((child) => ["SET_CHILD", child]));
  expect(panel.getChildren()).toEqual([b, a, c]);
  const inner = new TextData();
  b.setChild(inner);
  // Depth first, with each parent ahead of its own children.
  expect(panel.getChildrenRecursive()).toEqual([b, inner, a, c]);
  expect([panel.getChildByType("TEXT"), panel.getChildByType(["SLIDER", "CONTAINER"])]).toEqual([
    [a],
    [b, c],
  ]);
  expect([inner.getRootParent(), panel.getRootParent()]).toEqual([panel, panel]);
  // The inner text belongs to b and not to the panel, so it is skipped without an event and keeps
  // its parent. The events follow the order of this list, not that of the children.
  panel.unsetChildren([c, inner, b]);
  expect(takeChanges()).toEqual([
    ["UNSET_CHILD", c],
    ["UNSET_CHILD", b],
  ]);
  expect([panel.getChildren(), c.getParent(), inner.getParent()]).toEqual([[a], null, b]);
  panel.setChild(c);
  // The panel gets its own list back. If that were the live array, removing a while walking it
  // would skip c.
  panel.unsetChildren(panel.getChildren());
  expect(panel.getChildren()).toEqual([]);
});

it("emits real changes, and offers its properties to states and expressions", () => {
  const element = new TextData();
  const takeChanges = recordChanges(element);
  // The first three calls set what a new text already has, and the last names a field that leaves
  // the element unchanged, so none may emit.
  element.setName("Text");
  element.setVisible(true);
  element.setExpanded(true);
  element.setStateField("position_x", 3);
  expect(takeChanges()).toEqual([]);
  element.setName("Price");
  element.setExpanded(false);
  element.setStateField("visibility", false);
  expect(takeChanges()).toEqual(["NAME", "EXPAND", "VISIBILITY"]);
  expect(element.getCurrentStatePairs()).toEqual([["visibility", false]]);
  expect(element.getCurrentStatePairs(true)).toEqual([]);
  expect([element.getStateField("visibility"), element.getStateField("name")]).toEqual([false, null]);
  // The values come in the order of derivationKeys: the new name, then 0 for the element that is
  // now hidden.
  expect(element.derivationKeys.map((key) => element.deriveValueForExpression(key))).toEqual(["Price", 0]);
  expect(() => element.deriveValueForExpression("width")).toThrow("Unknown property on 'User Interface'");
});

it("follows one settings object", () => {
  const button = new ButtonData();
  const { settings } = button;
  const takeChanges = recordChanges(button);
  button.settings = null;
  // Without settings, getSettings still returns an object that can be read and written, but a
  // change to it doesn't reach the button.
  button.getSettings().borderRadius = 1;
  expect([takeChanges(), button.getSettings().getType()]).toEqual([[], "GET__DATA_TRANSFER"]);
  const other = new ButtonDataSettings();
  button.settings = other;
  // This is the first settings object, which the button has given up, so only the arrival of the
  // new one is recorded.
  settings.borderRadius = 9;
  expect(takeChanges()).toEqual([["SETTINGS", "instance"]]);
  other.borderRadius = 9;
  expect([takeChanges(), button.settings]).toEqual([["SETTINGS"], other]);
});

it("is listed under a group of the scene with all that it holds", () => {
  const [group, other] = [new TestObject(), new TestObject()];
  const panel = new Customizer();
  const container = new ContainerData();
  const text = new TextData();
  panel.setChild(container);
  container.setChild(text);
  const takeChanges = recordChanges(panel);
  const takeInnerChanges = recordChanges(text);
  const undoredo = new UndoRedo();
  panel.setObjectListParent(group);
  // The group is the same as before, so there is neither a command to undo nor an event.
  panel.setObjectListParent(group, undoredo);
  expect(undoredo.commands).toEqual([]);
  panel.setObjectListParent(other, undoredo);
  expect([text, container, panel].map((element) => element.getObjectListParent())).toEqual([
    other,
    other,
    other,
  ]);
  undoredo.undo();
  expect([text, container, panel].map((element) => element.getObjectListParent())).toEqual([
    group,
    group,
    group,
  ]);
  // The undo emits like any other change. The elements inside follow the panel to its new group
  // without an event of their own.
  expect(takeChanges()).toEqual([group, other, group].map((data) => ["SET_OBJECT_LIST_PARENT", data]));
  expect(takeInnerChanges()).toEqual([]);

  expect(text.isEffectivelyVisible()).toBe(true);
  const above = new TestObject();
  above.setChild(group);
  // Hides one link of the chain at a time, from the group above down to the text itself, and shows
  // it again so that the next link is tested alone.
  for (const owner of [above, group, panel, container, text]) {
    owner.setVisible(false);
    expect(text.isEffectivelyVisible()).toBe(false);
    owner.setVisible(true);
  }
  const switcher = new ObjectSwitcher();
  above.unsetChildren([group]);
  switcher.setChild(other);
  switcher.setChild(group);
  // The switcher shows other, its first child, so the text is hidden although the test has left
  // all its owners visible.
  expect(text.isEffectivelyVisible()).toBe(false);
  switcher.setActiveChildId(group.getDatabaseId());
  expect(text.isEffectivelyVisible()).toBe(true);
  // Once the panel is detached, the hidden group no longer counts.
  panel.setObjectListParent(null);
  group.setVisible(false);
  expect(text.isEffectivelyVisible()).toBe(true);
});

it("refers to an object, with undo", () => {
  const [price, size] = ["price", "size"].map((name) => new Variable({ name, input: "1" }));
  const slider = new SliderData();
  const takeChanges = recordChanges(slider);
  const undoredo = new UndoRedo();
  expect([slider.setReferenceObject(price), slider.setReferenceObject(price, undoredo)]).toEqual([
    true,
    false,
  ]);
  expect(slider.setReferenceObject(size, undoredo)).toBe(true);
  // The slider follows only the object it refers to at the moment. Renaming size emits here, but
  // renaming price doesn't until the undo brings it back, and after the reference is cleared it is
  // silent again. That gives two plain "SETTINGS" among four changes of reference.
  size.setName("width");
  price.setName("cost");
  undoredo.undo();
  price.setName("price");
  slider.setReferenceObject(null);
  price.setName("cost");
  expect(takeChanges()).toEqual([
    ["OBJECT_REFERENCE", { old: null, new: price }],
    ["OBJECT_REFERENCE", { old: price, new: size }],
    "SETTINGS",
    ["OBJECT_REFERENCE", { old: size, new: price }],
    "SETTINGS",
    ["OBJECT_REFERENCE", { old: price, new: null }],
  ]);

  const logged = vi.spyOn(console, "error").mockReturnValue();
  // A kind that can't refer to objects logs an error and returns false; it doesn't throw.
  expect(new TextData().setReferenceObject(price)).toBe(false);
  expect(logged).toHaveBeenCalledWith(
    "UI of type 'TextData' cannot have a reference object! To change it set 'canHaveReferenceObject' to return 'true'",
  );
});

it("is copied with its children, which keep their references only right below a panel", () => {
  const variable = new Variable({ name: "price", input: "1" });
  const panel = new Customizer(undefined, "Panel");
  const [container, direct, nested] = [new ContainerData(), new SliderData(), new SliderData()];
  panel.setChild(direct);
  panel.setChild(container);
  container.setChild(nested);
  for (const slider of [direct, nested]) slider.setReferenceObject(variable);
  const clone = panel.clone();
  const [clonedDirect, clonedContainer] = clone.getChildren();
  const [clonedNested] = clonedContainer.getChildren();
  expect([clonedDirect, clonedNested].map((slider) => slider.getReferenceObject())).toEqual([variable, null]);
  // The copy equals the panel although its nested slider has lost the reference, so that loss
  // doesn't count in the comparison.
  expect([clone.getName(), clone.equals(panel), clonedDirect.getParent()]).toEqual(["Panel", true, clone]);
  clone.unsetChildren([clonedDirect]);
  expect([clone.equals(panel), panel.getChildren().length, new TextData().equals(direct)]).toEqual([
    false,
    2,
    false,
  ]);
  const takeChanges = recordChanges(clone);
  clone.copy(container);
  // The copy sets one child and ends with a change whose type is null.
  expect(takeChanges()).toEqual([["SET_CHILD", clone.getChildren()[0]], null]);
});

it("asks for a new name when a panel gets the settings of the other type", () => {
  const settings = new CustomizerSettings("DOCKED");
  const names = ["Floating UI 2", "Floating UI, once Docked UI", "Docked UI", "Shop"];
  const changes = names.map((name) => {
    const panel = new Customizer(undefined, name);
    const takeChanges = recordChanges(panel);
    // All four panels take their settings from one object. The write to type below must change
    // only the panel's own settings, or the later panels would no longer receive "DOCKED".
    panel.setSettings(settings);
    panel.settings.type = "FLOATING";
    return takeChanges();
  });
  const [asked, silent] = [
    ["NAME_REQUEST", "SETTINGS", "SETTINGS"],
    ["SETTINGS", "SETTINGS"],
  ];
  // A name that starts with "Floating UI" no longer fits a docked panel, whatever follows it, so a
  // new one is requested before the settings change. "Docked UI" fits and "Shop" is the user's
  // own. Going back to "FLOATING" through the field brings no request, even for the panel named
  // "Docked UI".
  expect(changes).toEqual([asked, asked, silent, silent]);
});
