/*
 * Builds components, changes them through their public methods and checks the text, classes,
 * values and reports that result. show() puts them on a stage first, so the setters have to update
 * elements that exist already, while find() and shownText() read the outcome back from the page.
 * recordReports() is called before the clicks whose reports matter, and the function it returns
 * hands over what was gathered, as pairs of action and data. Related results are compared as one
 * array, so a failure shows them together.
 */
import { describe, expect, it, vi } from "vitest";
import type { QeltContainer } from "../elements/qeltContainer";
import { Component } from "../framework/component";
import { DETACH_STRATEGY } from "../framework/constants";
import { Container } from "../framework/container";
import { ICON } from "../framework/iconSet";
import { createElement } from "../framework/markup";
import { generateDefaultSpinner } from "../framework/spinner";
import { FloatingUi } from "../panels/floatingUi";
import { SystemUIsWrapper } from "../panels/systemUisWrapper";
import { WebComp } from "../panels/webComp";
import { createStage, recordReports } from "../testing/testStage";
import { Button } from "./button";
import { CheckerboardImage } from "./checkerboardImage";
import { ImagePreview } from "./imagePreview";
import { Checkbox } from "./inputs/checkbox";
import { NumberInput } from "./inputs/numberInput";
import { Dropdown } from "./menus/dropdown";
import { Select } from "./menus/select";
import { Tab } from "./tab";
import { TextRow } from "./textRow";

// What owners change on components that are on the page already.

const rows = (...names: string[]) =>
  names.map((name) => new TextRow({ name, databaseId: name, label: name }));
const buttons = (...names: string[]) => names.map((name) => new Button({ name, label: name }));
// biome-ignore lint/performance/useDomNodeTextContent: hidden rows must not count.
const shownText = (component: Component) => component.element().innerText.replace(/\s/g, "");
/**
 * Gives null when nothing matches. With `?.`, a missing node then appears as undefined in the
 * comparison instead of throwing.
 */
const find = <Node extends HTMLElement>(component: Component, selector: string) =>
  component.element().querySelector<Node>(selector);

/**
 * Returns the first component alone, with its own type, so that a test can go on chaining its
 * methods. The others are just put beside it on the page.
 */
async function show<Shown extends Component>(component: Shown, ...others: Component[]): Promise<Shown> {
  (await createStage()).append(createElement("div", "", component, ...others));
  return component;
}

describe("the framework", () => {
  it("writes to the element of a component, and keeps the id for the next one", async () => {
    const component = (await show(new Component())).setHTMLElementId("panel").toggleActive().setMaxHeight();
    // The duration of a minute keeps the animation running until it is counted in the next step.
    component.addAnimation({ opacity: [0, 1] }, 60_000);
    // Without an argument, setMaxHeight() is expected to give 500 / 16 = 31.25rem.
    expect([component.getAnimations().length, component.element().style.maxHeight]).toEqual([
      1,
      `${500 / 16}rem`,
    ]);

    const onScroll = vi.fn();
    component.addEventListener("scroll", onScroll).removeEvenetListener("scroll");
    // The array is complete before the loop starts, so both elements are checked after
    // element(true) has run. Both must have the id and the active class, and neither may still
    // call the removed listener.
    for (const element of [component.element(), component.element(true)]) {
      element.dispatchEvent(new Event("scroll"));
      expect([element.id, element.className]).toEqual([component.getHTMLElementId(), "-active"]);
    }
    // setPreventDispose(true) has to come first: it makes the dispose() after it leave the
    // component alone, hence the expected false.
    component.setPreventDispose(true).dispose();
    expect([onScroll.mock.calls, component.isDisposed()]).toEqual([[], false]);
  });

  it("filters, moves and removes the items of a container", async () => {
    const [a, b, c, d] = rows("a", "b", "c", "d");
    const list = await show(new Container({ options: [a, b, c] }).addCssToItems("cell"));
    // The class is taken off the list's setting before `d` is added. `a` keeps the class it was
    // given, and `d` doesn't get it.
    list.removeCssFromItems("cell").add(d);
    expect([a, d].map((item) => item.containsClass("cell"))).toEqual([true, false]);
    // Of a, b, c and d, slice(2) keeps the last two. The others drop out of the text because
    // innerText leaves out what isn't rendered.
    expect(shownText(list.filter((items) => items.slice(2)))).toBe("cd");
    // With the filter gone the order is abcd again; moving `a` behind `c` makes it bcad.
    expect(shownText(list.clearFilter().insertAfter(a, c))).toBe("bcad");

    list.removeByDatabaseId("b");
    // This method takes the id of the component, not the database id used just above. Once b and c
    // are gone, "ad" is left.
    list.removeByElementId(c.getComponentId());
    expect([
      shownText(list),
      b.isDisposed(),
      list.hasItemWithDatabaseId("b"),
      list.hasItemWithDatabaseId(a),
    ]).toEqual(["ad", true, false, true]);
  });

  it("reports the choice of a header's select", async () => {
    const options = rows("a", "b");
    const list = await show(
      new Container({ header: { label: "Sort", selectComponent: new Select({ options }) } }),
    );
    const take = recordReports(list.headerComp!);
    // click() also works on an element that is out of sight, so the select needn't be opened
    // first.
    options[1].element().click();
    expect([take(), (list.headerComp!.getIconSelect() as Select).getValue()]).toEqual([
      [["header", "b"]],
      "b",
    ]);
  });

  it("finds system panels by type, and the slotted nodes of a custom element", async () => {
    // Only this panel is given the type, so the single `true` below proves both that one panel was
    // found and that it is the right one.
    const marker = Object.assign(new FloatingUi(), { floatingUiType: "HOTSPOT" as const });
    const panels = new SystemUIsWrapper<FloatingUi>({ options: [new FloatingUi(), marker] });
    expect(panels.getOfType("HOTSPOT").map((panel) => panel === marker)).toEqual([true]);

    const child = createElement("p");
    const host = await show(new WebComp({ type: "CONTAINER", slots: [child] }));
    const element = host.element() as QeltContainer;
    const cleanup = vi.fn();
    element.disconnectOldSlots(cleanup);
    // The second call must find nothing left to hand over. The expected calls [[[child]]]
    // therefore read as one call with one argument, a list that holds the child.
    element.disconnectOldSlots(cleanup);
    expect([host.createMarkup(), cleanup.mock.calls]).toEqual([
      `<${element.localName}></${element.localName}>`,
      [[[child]]],
    ]);
  });
});

describe("the kit", () => {
  it("changes the buttons of a row, which go on reporting", async () => {
    const row = await show(new TextRow({ label: "Row", preButtons: buttons("old") }));
    const take = recordReports(row);
    // The row was made with preButtons alone, so there is no container for the other buttons until
    // addTextureButton() needs one.
    expect(row.getButtons()).toBeUndefined();
    row.replacePreButtons(buttons("new")).addTextureButton();
    for (const button of [...row.getPreButtons()!, ...row.getButtons()!]) button.element().click();
    // A click on a button may lead to other reports of the row as well, so just the "button" ones
    // are compared.
    expect(take().filter(([action]) => action === "button")).toEqual([
      ["button", "new"],
      ["button", "textureButton"],
    ]);

    row.updateTextureButton("icon").setTextureButtonActive(true);
    expect(find(row, ".texture-button.-active i")?.className).toBe(ICON.PLUS);
    // The reset brings the checkerboard back as the button's image. With the front buttons
    // cleared, the row's label is the only text left.
    row.resetTextureButton().clearPreButtons();
    expect([find<HTMLImageElement>(row, "img")?.src, shownText(row)]).toEqual([CheckerboardImage, "Row"]);
  });

  it("changes the texts and fields of rows, buttons and check boxes", async () => {
    const row = new TextRow({ label: "Zoom", subLabel: "Z", input: { value: 1 } });
    const button = new Button({ label: "Name" });
    const checkbox = new Checkbox({ label: "Snap" });
    await show(row, button, checkbox);
    row.setSublabel("F").setInputValue(7).setDraggable(true);
    // The sub-label follows the header, which gives "ZoomF". The 7 isn't in that text, because
    // innerText doesn't include the value of an input.
    expect([shownText(row), find<HTMLInputElement>(row, "input")?.value, row.element().draggable]).toEqual([
      "ZoomF",
      "7",
      true,
    ]);
    expect(shownText(row.setVisibleSubLabel(false))).toBe("Zoom");

    // The button is editable by the time its label changes, so the new label has to turn up as the
    // value of its input.
    button.setEditable(true).updateButton({ label: "Other", alt: "Rename" });
    expect([button.isEditable(), button.getAlt(), find<HTMLInputElement>(button, "input")?.value]).toEqual([
      true,
      "Rename",
      "Other",
    ]);

    checkbox.setSubLabel("to grid").setDisabledCheckbox();
    // A disabled input ignores click(), so the value has to stay false.
    find(checkbox, "input")?.click();
    expect([checkbox.getSubLabel()?.element().isConnected, checkbox.getValue()]).toEqual([true, false]);
  });

  it("edits the options of a drop-down, which stays open for its click target", async () => {
    const [opener, other] = buttons("open", "other");
    const [a, b, c] = rows("a", "b", "c");
    const dropdown = await show(
      new Dropdown({ options: [a, c], selected: "c", allowInactiveList: true }),
      opener,
      other,
    );
    // The options start as a and c. Adding b before c and removing a leaves "bc"; if b were
    // appended instead, the text would be "cb".
    dropdown.addOption(b, c).removeOptions("a").setClickTarget(opener).showContent(true);
    opener.element().click();
    expect([dropdown.isOpen(), shownText(dropdown), dropdown.getValue()]).toEqual([true, "bc", "c"]);
    // Closes the list and drops the choice too, so the value goes from "c" to null.
    dropdown.unhighlight();
    expect([dropdown.isOpen(), dropdown.getValue()]).toEqual([false, null]);

    const cache = new Map();
    // The options b and c are still in the list at this point, which accounts for the two entries
    // in the cache.
    dropdown.setSigRestoreCache(cache).clearOptions(DETACH_STRATEGY.EXPERIMENTAL__SIG_RESTORE);
    expect([dropdown.optionsLength(), cache.size]).toEqual([0, 2]);
  });

  it("marks and disables a select, and replaces the tabs of a strip", async () => {
    const side = new Button({ icon: ICON.PLUS });
    const select = new Select({ options: rows("a"), buttons: [side], editable: true });
    const strip = new Tab({ options: buttons("x") });
    await show(select, strip);
    select.setFirstButtonIcon(ICON.MINUS).invalidateEdit(true).setAllButtonsVisible(false);
    expect([side.getIcon(), side.element().checkVisibility(), find(select, "input")?.className]).toEqual([
      ICON.MINUS,
      false,
      "-warning",
    ]);
    // The select has to be disabled before the click, which must then fail to open it.
    find(select.setEditable(false).setDisabledSelect(true), ".select_button")?.click();
    expect(select.isOpen()).toBe(false);

    strip.setItems(buttons("y", "z"), "z");
    // A width of 10px without wrapping makes the tabs overflow. If they fitted, the browser would
    // hold scrollLeft at 0 and the 3 set below would be lost.
    find(strip, "ul")!.style.cssText = "display: block; width: 10px; overflow: auto; white-space: nowrap";
    expect([shownText(strip), strip.getValue(), strip.setScrollLeft(3).getScrollLeft()]).toEqual([
      "yz",
      "z",
      3,
    ]);
  });

  it("sets the controls beside the fields of a number input", async () => {
    const button = new Button({ icon: ICON.PLUS });
    const input = await show(
      new NumberInput({
        value: 1,
        checkbox: true,
        options: rows("mm", "inch"),
        toggleBtns: buttons("on", "off"),
        button,
      }),
    );
    // The spy has to be in place before setButtonTooltip() runs. It shows that the plain string
    // "Less" arrives at the button as an object with a `text`.
    const addTooltip = vi.spyOn(button, "addTooltip");
    input.setActiveTab("off").setSelectValue("inch").setButtonIcon(ICON.MINUS).setButtonVisible(false);
    input.setButtonTooltip("Less").setCheckboxValue(false);
    expect([input.getActiveTab(), input.getSelectValue(), input.getCheckboxValue()]).toEqual([
      "off",
      "inch",
      false,
    ]);
    // The closed select shows just the chosen option, so "mm" must be missing from its text.
    expect([shownText(input.getSelect()!), input.getOptionlist().element().checkVisibility()]).toEqual([
      "inch",
      false,
    ]);
    expect([button.getIcon(), button.isVisible(), addTooltip.mock.calls]).toEqual([
      ICON.MINUS,
      false,
      [[{ text: "Less" }]],
    ]);
  });

  it("shows an SVG in place of an image, which its owner can observe", async () => {
    const preview = await show(new ImagePreview({ src: CheckerboardImage }));
    const [image, svg] = [find(preview, "img"), generateDefaultSpinner()];
    // An IntersectionObserver reports once soon after it starts to observe, whether or not the
    // target is in view, so the promise settles without any scrolling.
    const observed = await new Promise((resolve) =>
      preview.observeImage(
        new IntersectionObserver(([{ target }], observer) => {
          preview.unobserveImage(observer);
          resolve(target);
        }),
      ),
    );
    preview.setSvg(svg);
    expect([observed, image?.checkVisibility(), svg.checkVisibility()]).toEqual([image, false, true]);
  });
});
