/*
 * Drives the widgets in a real browser with mouse and keyboard, and compares what they report,
 * hold and show. Most cases mount their widgets through `show`, which records the reports of the
 * first one; taking the reports also empties the record, so each check sees just what came since
 * the last. The pointer lock cases share the cooldown state of their module and therefore set it
 * before they start. The last case mounts a broad set of widgets for a screenshot and then checks
 * that disposal reaches nested ones.
 */
import { describe, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { FileData } from "../../core/files/files";
import type { Component } from "../framework/component";
import { Icon } from "../framework/icon";
import { ICON } from "../framework/iconSet";
import { createElement } from "../framework/markup";
import { FloatingUi } from "../panels/floatingUi";
import { ImageComp } from "../panels/imageComp";
import { createStage, mouse, pointOf, recordReports, saveScreenshot } from "../testing/testStage";
import { ActionTab } from "./actionTab";
import { Button } from "./button";
import { Divider } from "./divider";
import { ImagePreview } from "./imagePreview";
import { Checkbox } from "./inputs/checkbox";
import { Input } from "./inputs/input";
import { NumberField } from "./inputs/numberField";
import { NumberInput } from "./inputs/numberInput";
import { markPointerLockUnavailable, requestPointerLockSafely } from "./inputs/pointerLock";
import { createUpload } from "./inputs/upload";
import { Dropdown } from "./menus/dropdown";
import { Expandable } from "./menus/expandable";
import { PanelDropdown } from "./menus/panelDropdown";
import { Select } from "./menus/select";
import { Tab } from "./tab";
import { TextRow } from "./textRow";

/**
 * Name and label are equal, so a test can look a row up and compare its text with the same string.
 */
const rows = (...names: string[]) => names.map((name) => new TextRow({ name, label: name }));
const tabs = (...names: string[]) => names.map((name) => new Button({ name, label: name }));
/**
 * Asking for the element builds it if necessary, so this also works for widgets that were never
 * mounted.
 */
const inputOf = (component: Component) => component.element().querySelector("input")!;

function column(left: number, top: number, ...components: Component[]): HTMLElement {
  const element = createElement("div", "column", ...components);
  element.style.cssText = `position: absolute; left: ${left}px; top: ${top}px; width: 216px; gap: 8px; padding: 12px;
    border-radius: 6px; background: var(--background)`;
  return element;
}

async function show(...components: Component[]) {
  const stage = await createStage();
  stage.append(column(20, 150, ...components));
  // Only the first component is recorded; further ones serve as surroundings.
  return { stage, take: recordReports(components[0]) };
}

function paste(component: Component, text: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData("text", text);
  // A synthetic paste has no default action in the browser, so any change to the text comes from
  // the widget's own handler.
  inputOf(component).dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true }));
}

describe("fields", () => {
  it("validates text, and pastes over the selection", async () => {
    const input = new Input({
      value: "ab",
      // Null rejects the text. Here that is any text with an exclamation mark.
      validationCallback: (text) => (text.includes("!") ? null : text),
    });
    const { take } = await show(input);
    await mouse.click(input);
    await userEvent.keyboard("{End}c!");
    // The rejected "abc!" marks the input invalid, while the value stays at the last accepted
    // text.
    expect([input.getValue(), input.isInvalid()]).toEqual(["abc", true]);
    // Enter ends the edit: the blur is reported before the submit, and the rejected character
    // disappears from the text.
    await userEvent.keyboard("{Enter}");
    expect([take().slice(-2), inputOf(input).value]).toEqual([
      [
        ["blur", null],
        ["submit", "abc"],
      ],
      "abc",
    ]);
    // Selects the "b" of "abc". The pasted text loses its outer spaces and takes that place, which
    // gives "aXYc". As the input isn't being edited, the change is submitted at once.
    inputOf(input).setSelectionRange(1, 2);
    paste(input, " XY ");
    expect(take()).toEqual([
      ["change", "aXYc"],
      ["submit", "aXYc"],
    ]);
  });

  it.each([
    [{ value: 2.5 }, 2.5, "3"],
    [{ value: 0, min: 0.5, strictlyInteger: true }, 1, "1"],
    [{ value: 50, min: 5, max: 1 }, 5, "5"],
    [{ value: 150, acceptedMax: 120 }, 120, "120"],
    [{ value: -150 }, 0, "0"],
    [{ value: 150 }, 100, "100"],
    [{ value: "", placeholder: "Mixed" }, undefined, ""],
  ])("holds %j as %j and shows %j", (props, value, shown) => {
    // The first case holds 2.5 but shows "3", because no decimals are shown by default. The third
    // has its minimum above its maximum, and the minimum wins. The fourth passes the default
    // maximum of 100 and stops at the accepted one.
    const field = new NumberField(props);
    expect([field.getValue(), inputOf(field).value]).toEqual([value, shown]);
  });

  it("steps with keys and wheel, and drops typed text on Escape", async () => {
    const field = new NumberField({ value: 5 });
    const { take } = await show(field);
    await mouse.click(field, 0.3);
    // From 5, the plain step gives 6, Shift adds ten steps for 16, and Control takes off a tenth
    // for 15.9.
    await userEvent.keyboard("{ArrowUp}{Shift>}{ArrowUp}{/Shift}{Control>}{ArrowDown}{/Control}");
    // Scrolling down takes off one step, however large the distance, and leaves 14.9.
    await mouse.wheel(100);
    await expect.poll(() => field.getValue()).toBe(14.9);
    // This text holds no number, so the field turns invalid and keeps its value.
    paste(field, "abc");
    expect(field.isInvalid()).toBe(true);
    // The typed 7 is never stored. The blur that follows still submits 14.9, since the field held
    // 5 when it got the focus.
    await userEvent.keyboard("7{Escape}");
    // Reports without data appear by their action, the others by their number. The last 14.9 is
    // therefore the submit, after the blur.
    expect(take().map(([action, data]) => data ?? action)).toEqual([
      "focus",
      6,
      16,
      15.9,
      14.9,
      "blur",
      14.9,
    ]);
    // Out of focus, the held 14.9 is rounded to whole numbers for display.
    expect(inputOf(field).value).toBe("15");
  });

  it.each(["with", "without"])("drags a number %s pointer lock", async (mode) => {
    const input = new NumberInput({ label: "Size", value: [1, 2], step: 0.5 });
    await show(input);
    // A refusal at time 0 is long past, so a lock may be requested. One at infinity makes the
    // elapsed time minus infinity, which stays below the cooldown, so the drag starts without a
    // lock.
    markPointerLockUnavailable(mode === "with" ? 0 : Number.POSITIVE_INFINITY);
    const log: unknown[] = [];
    // One log for all three signals, so that their order can be checked as well.
    for (const signal of [input.sigDrag, input.sigChange, input.sigSubmit])
      signal.connect((data: unknown) => log.push(data));
    const handle = input.getItems()[1].element().querySelector("button")!;
    const { x, y } = pointOf(handle);
    await mouse.down({ x, y });
    // The lock is granted asynchronously, and the class appears once the drag is active. A
    // movement sent earlier would be lost.
    await expect.poll(() => handle.classList.contains("dragging")).toBe(true);
    // The browser measures the movement of a locked pointer from where it is, so the event is made here.
    document.dispatchEvent(new MouseEvent("mousemove", { movementY: -10 }));
    await mouse.up();
    await expect.poll(() => log.at(-1)).toBe("dragEnd");
    // Ten pixels upwards at 0.5 per pixel add 5, so the second field goes from 2 to 7 and the
    // first keeps its 1. The pair appears twice, as the change and as the submit. The lock must be
    // gone at the end.
    expect([log, document.pointerLockElement]).toEqual([["dragStart", [1, 7], [1, 7], "dragEnd"], null]);
    // The widget has two fields, so an array of three numbers is refused.
    expect(() => input.setValue([1, 2, 3])).toThrow('Can not update content of "Size"');
  });

  it("asks for no pointer lock for 1.5 s after a refusal", async () => {
    // Clears the endless cooldown that the drag without a lock has left in the module.
    markPointerLockUnavailable(0);
    const requestPointerLock = vi.fn(() => Promise.reject(new DOMException("", "SecurityError")));
    const element = Object.assign(createElement("div"), { requestPointerLock });
    // Waits for the refusal, which is noted with the time 5000 before the callback runs.
    await new Promise<void>((onDenial) => requestPointerLockSafely(element, { now: 5000, onDenial }));
    // At 6499 only 1499 ms have passed, so no request is made. At 6500 the 1500 ms are over and
    // the browser is asked again.
    expect([6499, 6500].map((now) => requestPointerLockSafely(element, { now }))).toEqual([false, true]);
    // The calls at 5000 and 6500 count; the one during the cooldown never reached the element.
    expect(requestPointerLock).toHaveBeenCalledTimes(2);
  });

  it("uploads the same file twice", async () => {
    const { uploadInput, sigChange } = createUpload({ array: ["png", "jpg"] });
    const files: FileData[] = [];
    sigChange.connect((file) => files.push(file));
    for (let i = 0; i < 2; i++) {
      const transfer = new DataTransfer();
      transfer.items.add(new File(["x"], "a.png"));
      // Assigning files from a script fires no event, so the change is dispatched by hand.
      uploadInput.files = transfer.files;
      uploadInput.dispatchEvent(new Event("change"));
    }
    // The files are processed asynchronously, so their arrival is polled.
    await expect.poll(() => files.length).toBe(2);
    // The handler empties the value after each file. Otherwise a browser would report no change
    // when the same file is chosen again.
    expect([uploadInput.accept, uploadInput.value]).toEqual([".png,.jpg", ""]);
  });
});

describe("buttons and switches", () => {
  it("reports once after a rebuild, and edits its label", async () => {
    const button = new Button({ label: "Old" });
    const { take } = await show(button);
    // The button is rebuilt before the click. A listener left over from the first build would show
    // up as a second report.
    await mouse.click(button.updateButton({ label: "New" }));
    button.setEditable(true);
    // The typed text replaces the label, and its space must not count as a click on the button.
    await userEvent.keyboard("a b{Enter}");
    const reports = take();
    // The reports for single edits are left out here; the first of them is checked on its own
    // below.
    expect(reports.filter(([action]) => action !== "edit_change")).toEqual([
      ["click_button", null],
      ["edit_submit", "a b"],
    ]);
    expect(reports[1]).toEqual(["edit_change", "a"]);
    expect(button.setEditable(false).element().textContent).toBe("a b");
    expect(() => new Button({ buttonType: "canvas" }).element()).toThrow("must have a HTMLCanvasElement");
  });

  it("toggles a check box by mouse and keyboard, unless it is disabled", async () => {
    const checkbox = new Checkbox({ label: "Grid", value: true }).setUncertain(true);
    const { take } = await show(checkbox);
    // The uncertain state hides the value, which reads as null, but leaves the box itself ticked.
    expect([checkbox.getValue(), inputOf(checkbox).checked]).toEqual([null, true]);
    await mouse.click(inputOf(checkbox));
    // The mouse has unticked the box and left the focus on it, so the space bar ticks it again.
    await userEvent.keyboard(" ");
    const onClick = vi.fn();
    // A disabled box still signals the click, under another action, but reports no new value.
    checkbox.setDisabled().sigClick.connect(({ action }) => onClick(action));
    await mouse.click(inputOf(checkbox));
    expect([take(), inputOf(checkbox).checked]).toEqual([
      [
        ["value", false],
        ["value", true],
      ],
      true,
    ]);
    expect(onClick).toHaveBeenCalledWith("disabled-click");
  });

  it("chooses tabs, but not locked ones", async () => {
    const options = tabs("a", "b", "c");
    const tab = new ActionTab({ options, allowInactiveList: true });
    const { take } = await show(tab);
    // With an inactive list allowed, nothing is chosen at first. An ordinary tab list starts with
    // its first entry.
    expect([tab.getValue(), new Tab({ options: tabs("a", "b") }).getValue()]).toEqual([null, "a"]);
    await mouse.click(options[1]);
    // A locked tab reports the attempt by its name, and the choice stays on "b".
    await mouse.click(options[2].setLocked());
    expect([take(), tab.getValue()]).toEqual([
      [
        ["selected", "b"],
        ["selectedLocked", "c"],
      ],
      "b",
    ]);
  });
});

describe("lists", () => {
  it("opens a select with its option over the button, and closes it in every way", async () => {
    const options = rows("a", "b", "c");
    const select = new Select({ options, selected: "b", fixedWidth: 80 });
    const other = new Select({ options: rows("x"), label: "Other", fixedWidth: 80 });
    const { stage, take } = await show(select, other);
    const [button, otherButton] = [select, other].map((each) => each.element().querySelector("button")!);
    // Choosing an option has to come last. It changes the selection, while the check in the loop
    // expects "b" to be the option over the button.
    for (const close of [
      () => userEvent.keyboard("{Escape}"),
      () => mouse.click(stage, 0.9),
      () => mouse.click(otherButton),
      () => mouse.click(options[2]),
    ]) {
      await mouse.click(button);
      expect([select.isOpen(), pointOf(options[1]).y]).toEqual([true, pointOf(button).y]);
      // Drops the reports of the opening, so that the check after the loop sees just the last
      // closing.
      take();
      await close();
      expect(select.isOpen()).toBe(false);
    }
    // The list closes before the choice is reported.
    expect(take()).toMatchObject([
      ["showContent", false],
      ["selected", { name: "c" }],
    ]);
    // The second select was clicked but nothing was chosen in it, so its button stays empty.
    expect([button, otherButton].map((each) => each.querySelector("label")!.textContent)).toEqual(["c", ""]);
  });

  it("starts a long list below the top margin, and scrolls to a typed letter", async () => {
    // Gives 52 rows: a, aa, b, bb and so on. The doubled names show whether typing a letter finds
    // the exact row first.
    const options = rows(...[..."abcdefghijklmnopqrstuvwxyz"].flatMap((letter) => [letter, letter + letter]));
    const select = new Select({ options, selected: "m" });
    await show(select);
    await mouse.click(select.element().querySelector("button")!);
    // Near the middle of the list, the selected row can still lie level with the select.
    expect(pointOf(select.getItemByName("m")!).y).toBe(pointOf(select).y);
    await userEvent.keyboard("c");
    expect(pointOf(select.getItemByName("c")!, 0, 0).y).toBe(48);
  });

  it("closes a drop-down by its overlay only when that is allowed", async () => {
    // The drop-down starts with closing forbidden, so the first click on the overlay must change
    // nothing.
    const dropdown = new Dropdown({ options: rows("a"), hasPopEffect: true, allowClosing: false });
    const { stage, take } = await show(dropdown);
    dropdown.showContent(true);
    await mouse.click(stage);
    expect(dropdown.isOpen()).toBe(true);
    dropdown.setAllowClosing(true);
    await mouse.click(stage);
    // Two reports in all: the click that was refused left none.
    expect(take()).toEqual([
      ["extended", true],
      ["extended", false],
    ]);

    dropdown.showContent(true);
    // A new event for each press, as an event that was cancelled once stays cancelled.
    const pressEscape = () => new KeyboardEvent("keydown", { key: "Escape", cancelable: true });
    // dispatchEvent returns false when a listener has cancelled the event. The first Escape closes
    // the drop-down and is used up; the second finds it closed and is left for others.
    const isUsed = [0, 1].map(() => !stage.getRootNode().dispatchEvent(pressEscape()));
    expect([isUsed, dropdown.isOpen()]).toEqual([[true, false], false]);
  });

  it("folds a panel, and condenses a list", async () => {
    const [row] = rows("a");
    const panel = new PanelDropdown({ button: { label: "AR" }, options: [row] });
    const list = new Expandable({ options: rows(..."abcdefg"), expandable: true });
    await show(panel, list);
    for (const isOpen of [true, false]) {
      await mouse.click(panel.getHeader());
      // The rows are in the page only while the panel is open.
      expect(row.element().isConnected).toBe(isOpen);
    }
    list.setExpandList();
    const countShown = () => list.getItems().filter((item) => item.isVisible()).length;
    // Five of the seven rows show in the condensed list, and its button brings back the rest.
    expect(countShown()).toBe(5);
    await mouse.click(list.element().querySelector("button")!);
    expect(countShown()).toBe(7);
  });

  it("hides a floating panel on a press outside it", async () => {
    const panel = new FloatingUi({ options: rows("a") });
    const stage = await createStage();
    stage.append(panel.element());
    const position = { x: -5, y: 900 };
    panel.updatePosition({ x: 600, y: 500 }, position);
    await mouse.click(panel);
    // The position object is corrected in place: x rises from -5 to 8 and y falls from 900 to 460.
    // The press inside the panel has left it open.
    expect([position, panel.isVisible()]).toEqual([{ x: 8, y: 460 }, true]);
    await mouse.click(stage);
    expect(panel.isVisible()).toBe(false);
  });
});

it("shows every widget, and disposes it", async () => {
  const stage = await createStage(980, 560);
  // Kept in a variable because it sits inside a panel below and is opened and checked later.
  const select = new Select({
    label: "Language",
    options: rows("English", "Deutsch", "Français"),
    selected: "Deutsch",
    fixedWidth: 112,
  });
  const dropdown = new Dropdown({
    options: [
      new TextRow({ label: "Copy", subLabel: "Ctrl C" }),
      new TextRow({ label: "Bake", betaFeature: true }),
      new Divider(),
      new TextRow({ label: "Export", locked: true }),
    ],
  });
  const code = new ImagePreview({ fullWidth: true, rounding: "rect" }).setQR("https://shop.invalid/", {
    margin: 0,
    width: 384,
  });
  const image = "/zintara/assets/images/svg/defaultUiImage.svg";
  const expandable = new Expandable({ options: rows(..."ABCDEFG"), expandable: true });
  const columns = [
    [
      new Button({ label: "Cancel" }).setAsSingleButton(),
      new Button({ label: "Open" }).setAsSingleButton(true, "DARK"),
      new Button({ label: "Disabled", disabled: true }).setAsSingleButton(),
      new Button({ buttonType: "icon_and_text", icon: ICON.PLUS, label: "Add" }),
      new TextRow({
        label: "Buttons",
        buttons: [
          new Button({ icon: ICON.CROSS }),
          new Button({ icon: ICON.EDIT, active: true }),
          new Button({ buttonType: "color", source: "e0322d" }),
        ],
      }).addTextureButton(),
      new Input({ placeholder: "Name" }),
      new Input({ type: "textarea", value: "Notes" }),
      new Input({ type: "number", value: 15, unit: "deg" }),
      new NumberField({ value: 2.456, decimals: 2, metric: "mm" }),
      new Checkbox({ label: "Shadows", value: true, subLabel: "Slower on phones" }),
      new Checkbox({ label: "Grid", subTitle: "(G)" }),
      new Checkbox({ label: "Mixed" }).setUncertain(true),
      new Checkbox({ label: "Locked" }).setLocked(),
    ],
    [
      new Tab({ options: tabs("Scene", "Light", "Camera") }),
      new ActionTab({ options: tabs("Top Left", "Top Right"), version: "switch" }),
      new NumberInput({ label: "Size", value: [1, 20, 30] }),
      new NumberInput({
        label: "Width",
        value: 20,
        options: rows("mm", "in"),
        selected: "mm",
        checkbox: true,
      }),
      new Select({ options: rows("Metal", "Glass"), placeholder: "Material", disableDynamicWidth: true }),
      new Select({ label: "Fit", options: rows("Cover", "Contain"), selected: "Contain" }).setInvalid(true),
      new PanelDropdown({ button: { label: "Closed" }, options: rows("a") }),
      new PanelDropdown({
        button: { label: "AR" },
        expanded: true,
        options: [
          new NumberInput({ label: "padding", value: 20 }),
          new TextRow({ label: "Row", icon: ICON.INFO_TEMP }),
          select,
        ],
      }),
    ],
    [
      expandable,
      new ImagePreview(),
      new ImagePreview({ loadingStyle: "GRADIENT", rounding: "rounded-rect" }),
      new ImageComp({ src: image, label: "Image", hoverable: false, rounding: "rounded-rect" }),
      dropdown,
    ],
    [code],
  ];
  // The columns stand 240 pixels apart, starting at 20.
  stage.append(...columns.map((components, index) => column(20 + index * 240, 20, ...components)));
  // Every sixth icon is enough for a sample that fits below the last column.
  const icons = Object.values(ICON)
    .filter((_, index) => index % 6 === 0)
    .map((icon) => new Icon({ icon }));
  Object.assign(stage.appendChild(column(740, 256, ...icons)).style, { flexFlow: "row wrap", gap: "0" });
  expandable.setExpandList();
  // The code is drawn asynchronously, and the screenshot must not catch its spinner.
  await expect.poll(() => code.element().querySelector(".spinner")?.classList.contains("-hidden")).toBe(true);
  // Both lists are opened so that the screenshot shows their contents too.
  await mouse.click(select.element().querySelector("button")!);
  dropdown.showContent(true);
  await saveScreenshot("ui-kit");
  // Disposes only the outermost widgets. The select inside the panel and the rows of both lists
  // aren't among them, so the check below proves that disposal is passed down.
  for (const component of columns.flat()) component.dispose();
  expect(
    [select, ...dropdown.getItems(), ...select.getItems()].every((component) => component.isDisposed()),
  ).toBe(true);
});
