/*
 * Exercises the toolkit in a browser page, with real layout and pointer input: how a component
 * builds and disposes itself, how a container orders and selects its items, and how
 * WindowListeners hands page events to the right viewer. Tests that need a place in the page get a
 * stage from createStage and append the component's element to it. The WindowListeners registry is
 * shared by the whole page, so whatever a test registers there is removed through onTestFinished.
 * The last test inspects the rules of the installed style sheet.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { installStyles } from "../installStyles";
import { createStage, mouse, pointOf } from "../testing/testStage";
import { Component } from "./component";
import { DETACH_STRATEGY } from "./constants";
import { Container } from "./container";
import { DraggableIcon } from "./icon";
import { ICON } from "./iconSet";
import { Label } from "./label";
import { createElement } from "./markup";
import { WindowListeners } from "./windowListeners";

/**
 * Makes one label per character. Name and text are the same, so an order can be checked on the
 * items and on the rendered text alike.
 */
const createLabels = (names: string) => [...names].map((name) => new Label({ name, label: name }));
const namesOf = (items: Iterable<Component>) => [...items].map(({ name }) => name).join("");

describe("Component", () => {
  it("writes its records onto every element it builds", () => {
    const component = new Component({ css: ["a", "b"], visible: false, disabled: true, HTMLElementId: "id" });
    component.setAttribute("data-n", 1);
    component.style.left = "3px";
    component.element();
    // The class goes onto the current element alone. The forced rebuild below starts from the
    // component's records, so "lost" must be missing from the result.
    component.addClassToElement("lost").setVisibilityMode("OPACITY");
    const { className, id, dataset, style } = component.element(true);
    expect([className, id, dataset.n, style.left]).toEqual([
      "-hidden_opacity -disabled a b",
      "id",
      "1",
      "3px",
    ]);
    // Replacing the list drops a, b and -disabled, while the hidden class stays because the
    // component is still invisible.
    expect(component.repleaceClassList("c").element().className).toBe("c -hidden_opacity");
    // A locked component ignores the request to become active.
    expect(component.setLocked().setActive(true).isActive()).toBe(false);
  });

  it("disposes its parts once, but not the protected ones, also when a part holds its owner", () => {
    const [owner, part, kept] = [new Component(), new Component(), new Component({ preventDispose: true })];
    const onDispose = vi.spyOn(part, "onDispose");
    // Plain properties are enough for dispose() to find the parts. The next line closes a cycle
    // from part back to owner, which would recurse without end if dispose() did not notice that it
    // is already running.
    Object.assign(owner, { part, kept, node: createElement("i") });
    Object.assign(part, { owner });
    owner.dispose();
    owner.dispose();
    expect([onDispose.mock.calls.length, kept.isDisposed(), Reflect.get(owner, "node")]).toEqual([
      1,
      false,
      null,
    ]);
  });

  it("distinguishes a drag from a click", async () => {
    const icon = new DraggableIcon({ icon: ICON.PLUS });
    (await createStage()).append(icon.element());
    const log: string[] = [];
    icon.sigDragStart.connect(() => log.push("start"));
    icon.sigDragging.connect(() => log.push(`drag ${icon.containsClass("-drag")}`));
    icon.sigDragEnd.connect(() => log.push(`end ${icon.containsClass("-drag")}`));
    icon.sigMouseUp.connect(() => log.push("up"));
    await mouse.click(icon);
    await mouse.down(pointOf(icon));
    await mouse.move({ x: 200, y: 200 });
    await mouse.up();
    // The click gives "start" and "up" without a drag. The second press moves before its release,
    // so it ends with "end" in place of "up", and the -drag class is already gone when sigDragEnd
    // fires.
    expect(log).toEqual(["start", "up", "start", "drag true", "end false"]);
  });

  it("shows its tooltip on hover, as text and inside the viewport", async () => {
    const label = new Label({ label: "Help" }).addTooltip({ text: "<b>Some</b> words of help" });
    // In the bottom right corner a tooltip below the label would leave the viewport on both axes,
    // so both corrections have to act.
    Object.assign(label.style, { position: "absolute", right: "0", bottom: "0" });
    (await createStage()).append(label.element());
    await mouse.move(pointOf(label));
    const getTooltip = () => document.querySelector(".tooltip.-showContent");
    await expect.poll(() => getTooltip()?.textContent).toBe("<b>Some</b> words of help");
    const { right, bottom } = getTooltip()!.getBoundingClientRect();
    // The tooltip keeps a gap of 8 pixels, so these edges belong to a viewport of 600 by 500: 600
    // - 8 = 592 and 500 - 8 = 492.
    expect([right, bottom].map(Math.round)).toEqual([592, 492]);
    await mouse.move({ x: 5, y: 5 });
    expect(getTooltip()).toBeNull();
  });
});

describe("Container", () => {
  it("keeps its order and limits, and finds nested items", () => {
    const [a, b, c, x, y] = createLabels("abcxy");
    const list = new Container<Component>({ options: [a, null, b, c] }).setItemLimits({ max: 4, min: 4 });
    const element = list.element();
    // The second argument is the item to insert before, so x lands between a and b. That makes
    // four items, the maximum, and y is turned away.
    list.add(x, b).add(y);
    expect([namesOf(list.getItems()), element.textContent]).toEqual(["axbc", "axbc"]);
    // The results are null for an item that isn't in the list, true for a removal and false for a
    // refusal. With a minimum of 4, a may still leave a list of four, but b may not leave the
    // remaining three.
    expect([list.remove(y), list.remove(a), list.remove(b), a.isDisposed()]).toEqual([
      null,
      true,
      false,
      true,
    ]);
    // An unknown name falls back to the first item, which is x since a was removed.
    expect(list.setActiveItem("unknown").getActiveItem()).toBe(x);
    expect(list.add(new Container({ options: [y] })).getItemByName("y")).toBe(y);
    // A full detach also disposes what lies deeper: y belongs to the nested container, not to the
    // list itself.
    list.update({}, DETACH_STRATEGY.FULL_DETACH);
    expect([list.size(), y.isDisposed()]).toEqual([0, true]);
  });

  it("selects with Ctrl and Shift", async () => {
    const items = createLabels("abcde");
    const list = new Container({ options: items, changeable: true, multiSelectType: "ADVANCED" });
    (await createStage()).append(list.element());
    list.setAttribute("tabindex", 0);
    const reported: Component[] = [];
    list.sigSelect.connect((item) => reported.push(item));
    // Each row gives the clicked index, the key held and the selection afterwards. A Shift range
    // runs from the item clicked last: after c, Shift on b selects bc and drops a; after b, Shift
    // on e selects bcde. Ctrl toggles one item, so d leaves again.
    for (const [index, key, active] of [
      [0, "", "a"],
      [2, "Control", "ac"],
      [1, "Shift", "bc"],
      [4, "Shift", "bcde"],
      [3, "Control", "bce"],
    ] as const) {
      const modifiers = { ctrlKey: key === "Control", shiftKey: key === "Shift" };
      items[index].element().dispatchEvent(new MouseEvent("click", modifiers));
      expect(namesOf(list.getActiveItems())).toBe(active);
    }
    // Plain and Ctrl clicks are reported, even the one that deselects d. The two Shift clicks are
    // not.
    expect(namesOf(reported)).toBe("acd");
  });

  // Takes the first three strategies, so the cases depend on the order in which DETACH_STRATEGY
  // declares them.
  it.each(Object.values(DETACH_STRATEGY).slice(0, 3))(
    "reports a click once after refills with %s",
    (strategy) => {
      const [item] = createLabels("a");
      const list = new Container({ options: [item], changeable: true });
      const [onSelect, onLateClick] = [vi.fn(), vi.fn()];
      list.element();
      list.update({ options: [item] }, strategy);
      // Connected between two refills, so that the second one shows whether a strategy keeps
      // signals added meanwhile. RESTORE_SIGNALS drops this callback and the others keep it. The
      // container's own connection must never pile up, hence one selection in each case.
      item.sigClick.connect(onLateClick);
      list.update({ options: [item] }, strategy).sigSelect.connect(onSelect);
      item.element().click();
      expect([onSelect.mock.calls.length, onLateClick.mock.calls.length]).toEqual([
        1,
        strategy === "RESTORE_SIGNALS" ? 0 : 1,
      ]);
    },
  );
});

describe("WindowListeners", () => {
  const registry = WindowListeners.instance;

  /** A component in a viewer of its own, which was built before it got there. */
  async function listen(name: string, callback: (event: Event) => void) {
    const component = new Component();
    component.element();
    onTestFinished(registry.on(name, component, callback));
    const stage = await createStage();
    stage.append(component.element());
    return stage;
  }

  it("drops the click that ends a drag, and survives a failing callback", async () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    onTestFinished(() => warn.mockRestore());
    const onClick = vi.fn();
    const stage = await listen("click", onClick);
    const component = new Component();
    stage.append(component.element());
    // The registry listens in the DOM only for names that somebody registered, and it tracks drags
    // while serving those callbacks. Without these two empty ones it would not notice the drag.
    for (const name of ["mousedown", "mousemove"]) onTestFinished(registry.on(name, component, () => {}));
    const fail = () => {
      throw new Error("Broken");
    };
    onTestFinished(registry.on("click", component, fail));
    await mouse.down({ x: 10, y: 10 });
    await mouse.move({ x: 50, y: 50 });
    await mouse.up();
    await mouse.click(stage);
    // The move with the button held marks a drag, so the click after its release reaches nobody.
    // The next press clears the mark, and that click reaches both callbacks: one call counted, one
    // error reported as a warning.
    expect([onClick.mock.calls.length, warn.mock.calls.length]).toEqual([1, 1]);
  });

  it("serves each viewer, whichever others come and go", async () => {
    const [inFirst, inSecond] = [vi.fn(), vi.fn()];
    const first = await listen("click", inFirst);
    const second = await listen("click", inSecond);
    first.click();
    expect([inFirst.mock.calls.length, inSecond.mock.calls.length]).toEqual([1, 0]);
    const third = document.createElement("div").attachShadow({ mode: "open" });
    // Adds a root and removes it at once, which must leave the listeners of the other viewers in
    // place.
    registry.addRoot(third)();
    second.click();
    // The body lies outside both viewers, so this click must not raise either count.
    document.body.click();
    expect([inFirst.mock.calls.length, inSecond.mock.calls.length]).toEqual([1, 1]);
  });
});

it("styles nothing outside the viewer, even when installed on the document", () => {
  const sheet = installStyles(document, { spriteUrl: "sprite.svg" });
  onTestFinished(() => sheet.remove());
  const selectors = [...sheet.sheet!.cssRules]
    .filter((rule) => rule instanceof CSSStyleRule)
    .map((rule) => rule.selectorText);
  // Keeps the next check from passing on an empty list. The sprite alone has 372 names.
  expect(selectors.length).toBeGreaterThan(372);
  expect(selectors.filter((selector) => !selector.startsWith(":where(.zintara)"))).toEqual([]);
});
