/*
 * Tests the elements in a real browser, with real layout and input. The helpers build widgets, put
 * them into a popup on a stage and gather the reports that the popup passes on. A test then acts
 * with mouse, keys or touch and compares what take() returns, which covers only the time since the
 * last call. What is drawn is read from the shadow roots through part() and from computed styles.
 * Many expected numbers follow from the sizes that the helpers set.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { AppContext } from "../../core/settings/appContext";
import { createElement } from "../framework/markup";
import { markPointerLockUnavailable } from "../kit/inputs/pointerLock";
import { DockedUIsWrapper } from "../panels/dockedUisWrapper";
import { type SlotList, WebComp, type WebCompAttributes } from "../panels/webComp";
import { WebCompPopup } from "../panels/webCompPopup";
import { createStage, mouse, pointOf, saveScreenshot, swipe } from "../testing/testStage";
import { QeltCustomCssEvent, type WebCompChange } from "./events";
import { createStyleSheet } from "./isolateStyles";
import type { WebCompType } from "./vocabulary";

/**
 * Computed styles give these colours as rgb: #dedede is 222, 222, 222 and #6100ff is 97, 0, 255.
 */
const BORDER = {
  border_color: "#dedede",
  border_hover_color: "#b0b0b0",
  border_active_color: "#6100ff",
  border_thickness: 1,
  border_radius: 4,
};

/** A widget that is laid out as the customizer runtime does it. Its id is its type. */
function widget(
  type: WebCompType,
  webCompAttributes: WebCompAttributes = {},
  slots: SlotList = [],
  height = "",
): WebComp {
  // The two choices take their options through a slot named "option"; the others use the default
  // slot.
  const slotName = type === "SELECT" || type === "SWATCH" ? "option" : "";
  const comp = new WebComp({ type, databaseId: type, webCompAttributes, slots, slotName });
  Object.assign(comp.style, { padding: "8px 16px", width: "100%", height });
  return comp;
}

/**
 * Each option has its text as its uuid too, so a reported uuid reads like the label.
 */
function listOptions(...names: string[]): HTMLElement[] {
  return names.map((name) => {
    const option = createElement("li", "", name);
    option.setAttribute("uuid", name);
    return option;
  });
}

/**
 * The colour serves as uuid and as background, so no image has to load.
 */
function swatchOptions(...colors: string[]): HTMLElement[] {
  return colors.map((color) => {
    const option = createElement("div", "qelt-swatch_wrapper");
    option.setAttribute("uuid", color);
    option.style.background = color;
    return option;
  });
}

function createPopup(databaseId: string, widgets: WebComp[], left = 20, top = 20): WebCompPopup {
  const popup = new WebCompPopup({ databaseId, slots: widgets }).setCustomizerId(databaseId);
  Object.assign(popup.style, { left: `${left}px`, top: `${top}px`, width: "232px", padding: "8px 0" });
  return popup;
}

/** Shows the widgets in a panel. `take` returns its reports since the last call, but those of hovering. */
async function show(...widgets: WebComp[]) {
  const stage = await createStage();
  const popup = createPopup("panel", widgets);
  stage.append(popup.element());
  const changes: WebCompChange[] = [];
  popup.connectTo<WebCompChange>((change) => changes.push(change), "change");
  // splice() empties the list for all widgets. Reports of the others are dropped by the same call,
  // so a test that needs those of two widgets has to act and take for one after the other.
  const take = (self = widgets[0].getDatabaseId()) =>
    changes
      .splice(0)
      .filter((change) => change.self === self && !change.type.startsWith("MOUSE"))
      .map(({ type, data }) => [type, data]);
  return { stage, popup, changes, take };
}

/**
 * The cast hides that a part can be missing. Some tests use this and expect null.
 */
function part<Part extends Element = HTMLElement>(comp: WebComp, selector: string): Part {
  return comp.element().shadowRoot!.querySelector(selector) as Part;
}

/**
 * The CSS travels as JSON in an event on the document, together with the id of the popup that it
 * is for.
 */
function sendCss(target: string, css: string): void {
  document.dispatchEvent(
    new CustomEvent(QeltCustomCssEvent, { bubbles: true, detail: { target, data: JSON.stringify(css) } }),
  );
}

describe("popup", () => {
  it("relays a click and then reports its own, and keeps the press from the canvas", async () => {
    const button = widget("BUTTON", { text: "Buy", href: "x" });
    const { stage, changes } = await show(button);
    // A second popup on the stage must not show up in what the first one reports.
    stage.append(createPopup("other", [], 300).element());
    const onPress = vi.fn();
    // A listener on the parent tells whether a press gets through the popup.
    stage.addEventListener("pointerdown", onPress);
    await mouse.click(button);
    const ofType = (wanted: string) => changes.filter(({ type }) => type === wanted);
    // The widget comes first, with its `href` as data, and then the popup without any. The match
    // also fixes the number of clicks at two.
    expect(ofType("CLICK")).toMatchObject([
      { self: "BUTTON", data: "x", customizerId: "panel" },
      { self: "panel", data: undefined, customizerId: "panel" },
    ]);
    // One click can move the mouse several times, so just the last pair counts. The coordinates
    // come with the popup's own report, not with the relayed one.
    expect(
      ofType("MOUSE_MOVE")
        .slice(-2)
        .map(({ self, mouseCoordinates }) => [self, !!mouseCoordinates]),
    ).toEqual([
      ["BUTTON", false],
      ["panel", true],
    ]);
    expect(onPress).not.toHaveBeenCalled();
    button.setAttribute("text", "Sell");
    // An attribute is taken into the data and then removed from the element, so `text` isn't left
    // on it.
    expect(button.element().getAttributeNames().sort()).toEqual(["style", "uuid"]);
  });

  it("passes each new custom CSS down through containers, and runs nothing of a project", async () => {
    // Parsed as markup, this would end a style element and add an image with a script; as text it
    // is harmless to show.
    const attack = '</style><img src="x:" onerror="window.attacked = true">';
    const text = widget("TEXT", { value: attack });
    await show(widget("CONTAINER", BORDER, [text]));
    // The second round shows that new CSS takes the place of the former.
    for (const color of ["rgb(255, 0, 0)", "rgb(0, 0, 255)"]) {
      sendCss("panel", `span { color: ${color} } ${attack}`);
      // Sent last, so it would win if the id were not respected.
      sendCss("other", "span { color: green }");
      expect(getComputedStyle(part(text, "span")).color).toBe(color);
    }
    expect([part(text, "span").textContent, part(text, "img")]).toEqual([attack, null]);
    // Other tests use the id "panel" as well, so its CSS is emptied at the end.
    sendCss("panel", "");
  });

  it("takes in deeply nested custom CSS at once", () => {
    const start = performance.now();
    // The 2000 blocks are nested and never closed. A parser that read the rest again at each level
    // would need time that grows with the square of the depth.
    createStyleSheet("@media all { :host-context(a) {} ".repeat(2000), "own-");
    expect(performance.now() - start).toBeLessThan(2000);
  });

  it("outlines the named children until it is hidden", async () => {
    const text = widget("TEXT", { value: "A" });
    const { popup } = await show(widget("DIVIDER"), widget("CONTAINER", {}, [text]));
    // "TEX" is just a part of the id "TEXT", yet it selects the text, even inside the container.
    popup.setAttribute("selectedchild", "TEX");
    // The text grows after it was outlined, so "update" has to measure it again.
    text.style.height = "60px";
    popup.setAttribute("selectedchild", "update");
    const [mark, box] = [part(popup, ".-selectionRect"), text.element()].map((node) =>
      node.getBoundingClientRect(),
    );
    // The outline lies one pixel outside on each side, so a height of 60 gives 62.
    expect([mark.x, mark.y, mark.width, mark.height]).toEqual([box.x - 1, box.y - 1, box.width + 2, 62]);
    popup.setVisible(false);
    expect(part(popup, "#selection_rect-wrapper").style.display).toBe("none");
  });

  it("reorders its children without touching those that stay", async () => {
    const [text, input, divider] = [widget("TEXT"), widget("INPUT"), widget("DIVIDER")];
    const { popup } = await show(text, input, divider);
    // A node that is taken out and put back loses the focus, so the focus shows whether the input
    // was moved.
    part(input, "input").focus();
    // The null is skipped, and the text, no longer listed, leaves the popup. The next call brings
    // it back.
    popup.setChildren([input, null, divider]);
    expect(input.element().shadowRoot!.activeElement).not.toBeNull();
    popup.setChildren([divider, text, input]);
    expect([...popup.element().children]).toEqual([divider, text, input].map((comp) => comp.element()));
  });

  it("docks beside the canvas, and floats inside it", async () => {
    const wrapper = new DockedUIsWrapper().setCanvas(createElement("canvas"));
    (await createStage()).append(wrapper.element());
    const popup = createPopup("panel", [], 0, 0);
    // A popup has one place at a time, so docking it on the left takes it from the top.
    wrapper.add(popup, "TOP").add(popup, "LEFT");
    // The remaining 368 px and the popup's width of 232 px make 600.
    expect([wrapper.contains(popup, "TOP"), wrapper.getCanvas()!.parentElement!.clientWidth]).toEqual([
      false,
      368,
    ]);
    wrapper.remove(popup);
    const position = { x: -20, y: 700 };
    // The position object is itself changed: x goes from -20 up to 0, and y from 700 down to 500,
    // which is 600 less 100.
    popup.updatePosition({ x: 400, y: 600 }, position, { x: 500, y: 100 });
    expect([position, popup.getPoisition().y, popup.element().style.position]).toEqual([
      { x: 0, y: 500 },
      500,
      "",
    ]);
  });
});

describe("choices", () => {
  it("marks and reports the clicked swatch, also after a move in the page", async () => {
    const options = swatchOptions("red", "blue");
    const swatch = widget(
      "SWATCH",
      { selected: "red", display_name: "Red", show_display_name: "", ...BORDER },
      options,
    );
    const { stage, popup, take } = await show(swatch);
    // Appending the popup again takes it out of the page and back in. The options must then be
    // bound once more, but not twice, or one click would give two reports.
    stage.append(popup.element());
    await mouse.click(options[1]);
    // This click lands on the row beside the two options and must not be reported.
    await mouse.click(swatch, 0.9);
    expect(take()).toEqual([["SELECT", "blue"]]);
    // Red was active at first, so its plain frame shows that the mark has moved on to blue.
    const frames = options.map((option) => getComputedStyle(option, "::after").borderTopColor);
    expect(frames).toEqual(["rgb(222, 222, 222)", "rgb(97, 0, 255)"]);
    expect(part(swatch, "span").textContent).toBe("");
  });

  it("opens, chooses and closes a select inside a shadow root", async () => {
    const options = listOptions("a", "b");
    const select = widget("SELECT", { selected: "a" }, options, "40px");
    const { stage, take } = await show(select);
    // A closed list hides its options with `visibility`, so one option's computed style tells the
    // state.
    const isOpen = () => getComputedStyle(options[0]).visibility === "visible";
    await mouse.click(select);
    expect(isOpen()).toBe(true);
    await mouse.click(options[1]);
    expect([isOpen(), take(), part(select, "span").textContent]).toEqual([false, [["SELECT", "b"]], "b"]);
    await userEvent.keyboard("{Tab}");
    // Tab has moved the focus on, so the button needs it back before Enter can open the list.
    part(select, "button").focus();
    await userEvent.keyboard("{Enter}");
    expect(isOpen()).toBe(true);
    // The stage lies outside the select, so the window listener has to close the list.
    await mouse.click(stage);
    expect(isOpen()).toBe(false);
  });

  it("moves through an open list with the arrow keys, picks with Enter and leaves with Escape", async () => {
    const options = listOptions("a", "b", "c");
    const select = widget("SELECT", { selected: "a" }, options, "40px");
    const { take } = await show(select);
    const isOpen = () => getComputedStyle(options[0]).visibility === "visible";
    // Enter opens the list on "a". Two steps down lead to "c", a third finds no further option and
    // changes nothing, and one step up marks "b". None of this is reported yet.
    await userEvent.keyboard("{Tab}{Enter}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}");
    expect([isOpen(), take(), options[1].matches(":focus")]).toEqual([true, [], true]);
    await userEvent.keyboard("{Enter}");
    expect([isOpen(), take()]).toEqual([false, [["SELECT", "b"]]]);

    // The list opens on "b", now the active option, and the arrow marks "c". The mouse then takes
    // the mark to "a", and no second option may keep it.
    await userEvent.keyboard("{Enter}{ArrowDown}");
    await mouse.move(pointOf(options[0]));
    const marked = options.filter(
      (option) => getComputedStyle(option).backgroundColor !== "rgba(0, 0, 0, 0)",
    );
    expect([isOpen(), marked]).toEqual([true, [options[0]]]);
    // Listens before the key is pressed. The event must still reach the window, but flagged as
    // used, so that other code can tell that Escape has closed something.
    const isKeyUsed = new Promise((resolve) =>
      window.addEventListener("keydown", (event) => resolve(event.defaultPrevented), { once: true }),
    );
    await userEvent.keyboard("{Escape}");
    expect([isOpen(), take(), await isKeyUsed]).toEqual([false, [], true]);
  });

  it("reports the options that the pointer enters and leaves, not the one with the focus", async () => {
    const options = listOptions("a", "b");
    const select = widget("SELECT", { selected: "a" }, options, "40px");
    const { stage, changes } = await show(select);
    // Moves the pointer away first, so that the list doesn't open beneath it and report an option
    // by itself.
    await mouse.move(pointOf(stage));
    await userEvent.keyboard("{Tab}{Enter}{ArrowDown}");
    // The arrow has given "b" the focus, which is not the same as a pointer that enters it.
    expect(changes.filter(({ self, type }) => self !== "panel" && type.startsWith("MOUSE"))).toEqual([]);
    await mouse.move(pointOf(options[1]));
    await mouse.move(pointOf(stage));
    // Both `mouseleave` and `mouseout` report that an option is left, so just the first and the
    // last type are compared.
    const types = changes.filter(({ data }) => data === "b").map(({ type }) => type);
    expect([types[0], types.at(-1)]).toEqual(["MOUSE_ENTER", "MOUSE_LEAVE"]);
  });

  // The button's top is at 100, and the list is 5 × 24 high.
  it.each([
    ["over the button", "c", 0, 400, 52],
    ["at the top of the area", "e", 40, 400, 40],
    ["at the bottom of the area", "a", 0, 160, 40],
    ["at the top of a short area", "a", 20, 110, 20],
  ])("places the list %s", async (_, selected, canvasoffset, canvasheight, top) => {
    // In an area of 160 px, 60 remain below the button's top, so the list of 120 moves up by 60
    // and starts at 40. An area of 110 is shorter than the list, which then starts at the area's
    // own top, 20.
    const select = widget(
      "SELECT",
      { selected, canvasoffset, canvasheight },
      listOptions(..."abcde"),
      "40px",
    );
    const { popup } = await show(select);
    // The popup and the widget add a padding of 8 px each, which brings the button's top to 100.
    popup.style.top = "84px";
    await mouse.click(select);
    expect(part(select, "ul").getBoundingClientRect().top).toBe(top);
  });
});

describe("slider", () => {
  it("snaps while the mouse drags it, anywhere in the window", async () => {
    const slider = widget("SLIDER", { progress: 0, step: 0.25, knot_size: 20, track_height: 50 });
    const { take } = await show(slider);
    // 0.55 of the width is snapped to 0.5, as the step is 0.25.
    await mouse.down(pointOf(slider, 0.55));
    // Far to the right of the panel, so the progress is held at 1.
    await mouse.move({ x: 500, y: 400 });
    await mouse.up();
    // The button is up again, so this move must not report anything.
    await mouse.move(pointOf(slider, 0.2));
    expect(take()).toEqual([
      ["VALUE", 0.5],
      ["FOCUS", 0.5],
      ["VALUE", 1],
      ["BLUR", 1],
    ]);
    const [knot, track] = ["knot", "track"].map((name) =>
      part(slider, `.qelt-slider_${name}`).getBoundingClientRect(),
    );
    // At 1 the knot ends flush with the track, whose 50 px are cut to the knot's 20.
    expect([knot.right, track.height]).toEqual([track.right, 20]);
  });

  it("follows a finger, and moves freely without a step", async () => {
    // A step of 0 turns the snapping off.
    const slider = widget("SLIDER", { step: 0 });
    const { take } = await show(slider);
    await swipe(pointOf(slider, 0.2), pointOf(slider, 0.5));
    // Touch moves can arrive a little later than the swipe ends, so the test waits. A finger at
    // the middle may also come out just below 0.5, hence 0.49.
    await expect
      .poll(() => part(slider, ".qelt-slider").style.getPropertyValue("--progress"))
      .toMatch(/^0\.(5|49)/);
    expect(take().at(-1)).toEqual(["BLUR", expect.closeTo(0.5)]);
  });
});

it("reaches every control with Tab and moves it with the arrow keys", async () => {
  const { changes } = await show(
    widget("SWATCH", { selected: "red" }, swatchOptions("red", "blue")),
    widget("SELECT", { selected: "b" }, listOptions("a", "b")),
    widget("SLIDER", { step: 0.25, progress: 0.5 }),
    widget("COLOR_PICKER", {}, [], "132px"),
  );
  // The swatch goes from red to blue, and the second arrow finds no further option. The closed
  // select goes from "b" to "a" at once. The slider goes from 0.5 to 0.25, and Shift with an arrow
  // brings it to 1.
  await userEvent.keyboard(
    "{Tab}{ArrowRight}{ArrowRight}{Tab}{ArrowUp}{Tab}{ArrowLeft}{Shift>}{ArrowUp}{/Shift}",
  );
  // The palette and the hue slider are separate Tab stops of one picker, and each arrow moves its
  // value by 2.
  await userEvent.keyboard("{Tab}{ArrowUp}{Tab}{ArrowRight}");
  const reported = changes
    .filter(({ type }) => type === "SELECT" || type === "VALUE")
    .map(({ data }) => data);
  expect(reported).toMatchObject(["blue", "a", 0.25, 1, { brightness: 2 }, { hue: 2 }]);
});

it("draws in high contrast what it otherwise draws with backgrounds alone", async () => {
  const setForcedColors = async (value: "active" | "none") => {
    // A page can't switch this media feature itself, so the browser is told to through its
    // debugging protocol.
    await cdp().send("Emulation.setEmulatedMedia", { features: [{ name: "forced-colors", value }] });
  };
  const options = listOptions("a", "b");
  const widgets = [
    widget("SLIDER", { step: 0.25 }),
    widget("COLOR_PICKER", {}, [], "132px"),
    widget("SELECT", { selected: "a" }, options),
  ];
  await show(...widgets);
  // Registered before the switch, so that later tests get normal colours back even if this one
  // fails.
  onTestFinished(() => setForcedColors("none"));
  await setForcedColors("active");

  async function countColors(element: Element): Promise<number> {
    // The screenshot is decoded and drawn to a canvas, because only there can its pixels be read.
    const base64 = await page.screenshot({ element, save: false });
    const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));
    const image = await createImageBitmap(new Blob([bytes]));
    const context = new OffscreenCanvas(image.width, image.height).getContext("2d")!;
    context.drawImage(image, 0, 0);
    const { data } = context.getImageData(0, 0, image.width, image.height);
    // Four bytes of a pixel are read as one number, so the size of the set is the number of
    // different colours.
    return new Set(new Uint32Array(data.buffer)).size;
  }
  // Two colours are enough to see the track, while palette and hue slider must keep their
  // gradients and so need many.
  expect(await countColors(part(widgets[0], ".qelt-slider_track"))).toBeGreaterThan(1);
  expect(await countColors(part(widgets[1], ".qelt-color-picker_palette"))).toBeGreaterThan(1000);
  expect(await countColors(part(widgets[1], ".qelt-color-picker_hue-slider"))).toBeGreaterThan(100);
  await userEvent.click(widgets[2].element());
  await userEvent.keyboard("{ArrowDown}");
  // Forced colours replace backgrounds, so the marked option needs an outline to stand out.
  expect(getComputedStyle(options[1]).outlineStyle).toBe("solid");
});

it("moves sliders by pages and to their ends", async () => {
  const { take } = await show(
    widget("SLIDER", { step: 0.0625, progress: 0.5 }),
    widget("COLOR_PICKER", {}, [], "132px"),
  );
  // A page leads from 0.5 to 0.625, two steps of 0.0625, and the two downward ones back over 0.5
  // to 0.375.
  await userEvent.keyboard("{Tab}{PageUp}{PageDown}{PageDown}{End}{Home}");
  expect(take()).toEqual([0.625, 0.5, 0.375, 1, 0].map((progress) => ["VALUE", progress]));
  // The first Tab reaches the palette, the second the hue slider. There a page is 36 degrees, a
  // tenth of the whole.
  await userEvent.keyboard("{Tab}{Tab}{End}{PageDown}{Home}{PageUp}");
  expect(take("COLOR_PICKER")).toMatchObject([360, 324, 0, 36].map((hue) => ["VALUE", { hue }]));
});

describe("input", () => {
  it.each([
    [7, true, 0, 5, "5"],
    [7.5, true, 0, 5, "10"],
    [12, true, 0, 5, "10"],
    [4, true, 1, 2, "5"],
    [120, false, 0, 5, "120"],
    [0.3, true, 0, 0.1, "0.3"],
    [7, true, 2, -1, "2"],
    [7, false, 2, -1, ""],
  ])("shows %d (range %s from %d, step %d) as %j", async (value, use_range, min, step_count, shown) => {
    // The maximum is 10 in every row but binds only with a range, so 120 stays 120 without one. A
    // step of -1 counts as 0, which shows the lower limit or an empty field.
    const input = widget("INPUT", { type: "number", use_range, min, max: 10, step_count, value });
    await show(input);
    expect(part<HTMLInputElement>(input, "input").value).toBe(shown);
  });

  it("reports each key as text and the snapped number at the end, and keeps the keys to itself", async () => {
    const input = widget("INPUT", { type: "number", step_count: 5, value: 0 }, [], "40px");
    const { stage, take } = await show(input);
    const onKey = vi.fn();
    stage.addEventListener("keydown", onKey);
    await mouse.click(input);
    // Drops what the setup and the click have reported.
    take();
    await userEvent.keyboard("{Backspace}12{Enter}");
    const values = take().map(([, data]) => data);
    // Backspace empties the field, then each digit reports the text so far. Enter leaves the
    // field, and 12 in steps of 5 becomes the number 10. Leaving may report more than once, so
    // just the last value is compared.
    expect([values.slice(0, 3), values.at(-1), onKey.mock.calls.length]).toEqual([["", "1", "12"], 10, 0]);
    // A field that turns into a colour becomes a text field and loses its drag icon.
    input.setAttribute("type", "color");
    expect([part<HTMLInputElement>(input, "input").type, part(input, ".dragIcon")]).toEqual(["text", null]);
  });

  it("keeps the focus while Enter confirms a composed word, and writes right to left what is read so", async () => {
    const input = widget("INPUT", { value: "שלום" }, [], "40px");
    await show(input);
    const field = part<HTMLInputElement>(input, "input");
    await expect.poll(() => getComputedStyle(field).direction).toBe("rtl");
    field.focus();
    // The event is made by hand, since `isComposing` has to be set for a key that belongs to a
    // composition.
    const press = (isComposing: boolean) =>
      field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing }));
    press(true);
    expect(field.matches(":focus")).toBe(true);
    press(false);
    expect(field.matches(":focus")).toBe(false);
  });

  it("stays at its limit until a drag has come back", async () => {
    const input = widget("INPUT", { type: "number", use_range: true, min: 0, max: 10, value: 5 }, [], "40px");
    const { take } = await show(input);
    markPointerLockUnavailable(Number.POSITIVE_INFINITY);
    const { x, y } = pointOf(part(input, ".dragIcon"));
    await mouse.down({ x, y });
    // The drag counts from its start at 5, one per pixel. 30 and 10 pixels up both pass the limit
    // and give 10, and 2 pixels up give 7. Counting from the limit instead would give another
    // number on the way back.
    for (const dy of [-30, -10, -2]) await mouse.move({ x, y: y + dy });
    await mouse.up();
    // The second 7 is the report at the end of the drag, sent because the value differs from the 5
    // at its start.
    expect(take().map(([, data]) => data)).toEqual(["10", "10", "7", "7"]);
    expect(document.querySelector(".icon-drag-vertical")).toBeNull();
  });
});

describe("colour picker", () => {
  it("picks with the mouse, and keeps red at the right end", async () => {
    const picker = widget("COLOR_PICKER", { hue: 210, saturation: 10, brightness: 10 }, [], "132px");
    const { take } = await show(picker);
    const [palette, knot] = [
      part(picker, ".qelt-color-picker_palette"),
      part(picker, ".qelt-color-picker_hue-slider-knot"),
    ];
    // Attributes are drawn after a short delay, so the test waits for the hue before it clicks.
    await expect.poll(() => palette.style.backgroundColor).toBe("rgb(0, 128, 255)");
    await mouse.click(palette, 0.5, 0.2);
    // A brightness of 80 makes the strongest channel 204, a saturation of 50 makes the weakest
    // half of that, and a hue of 210 puts green midway, at 153.
    const color = { hue: 210, saturation: 50, brightness: 80, rgb: [102, 153, 204] };
    // The press and the release each read the point, so the same colour is reported twice.
    expect(take()).toEqual([
      ["VALUE", color],
      ["FOCUS", undefined],
      ["VALUE", color],
      ["BLUR", undefined],
      ["CLICK", undefined],
    ]);
    // So close to the right end, the pointer is past the last place of the knot's middle, which
    // gives a hue of 360.
    await mouse.click(knot.parentElement!, 0.99);
    const { left } = knot.style;
    // A hue of 0 is the same red as 360, so the knot must stay. The saturation changes along with
    // it so that the test can see when the update has been drawn.
    picker.setWebCompAttributes({ hue: 0, saturation: 100 });
    await expect.poll(() => part(picker, ".qelt-color-picker_palette-pointer").style.left).toBe("100%");
    expect([take()[0][1], knot.style.left]).toMatchObject([{ hue: 360 }, left]);
  });

  it("takes the end of a touch from the lifted finger", async () => {
    const picker = widget("COLOR_PICKER");
    const { take } = await show(picker);
    // The finger is lifted to the right of the palette and above it, which is held at its top
    // right corner. The hue is still 0, so the colour is pure red.
    await swipe(pointOf(picker), { x: 400, y: 5 });
    expect(take().slice(-2)).toMatchObject([
      ["VALUE", { saturation: 100, brightness: 100, rgb: [255, 0, 0] }],
      ["BLUR", undefined],
    ]);
  });
});

describe("embed window", () => {
  it.each([
    [{ url: "https://shop.invalid/" }, "https://shop.invalid/"],
    [{ url: "javascript:parent.attacked=1" }, null],
    [
      { url: "https://shop.invalid/", code: '<iframe src="https://video.invalid/"></iframe>' },
      "https://video.invalid/",
    ],
    [{ code: '<iframe src="/index.html" srcdoc="<p>" onload="attacked=1"></iframe>' }, null],
  ])("loads %j as %j", async (attributes, source) => {
    await createStage();
    // The widget is never added to the page, so its frame loads nothing.
    const frame = part(widget("EMBED_WINDOW", attributes), "iframe");
    // An address inside the code wins over `url`. A script address or a relative one gives no
    // source, and the frame's own content and handlers are not taken over.
    expect([frame.getAttribute("src"), frame.hasAttribute("srcdoc"), frame.onload]).toEqual([
      source,
      false,
      null,
    ]);
  });

  it("is covered in the editor", async () => {
    await createStage();
    // Created for its effect alone: with this context the embedded page gets an image over it.
    new AppContext({ origin: "", assetsPath: "/kavrel/assets" });
    const image = part(
      widget("EMBED_WINDOW", { code: '<iframe width="30" style="height: 20px"></iframe>' }),
      "iframe + img",
    );
    // The image takes its size from the frame in the code, whether that is written as an attribute
    // or as a style.
    expect([image.getAttribute("width"), image.getAttribute("height")]).toEqual(["30", "20px"]);
  });
});

it("lays out a text in several scripts without line breaks, too, in a time that its length explains", async () => {
  const text = widget("TEXT");
  await show(text);
  const layOut = (value: string) => {
    const start = performance.now();
    text.setAttribute("value", value);
    // Reading the rectangle forces the layout, so the measured time includes it. The height shows
    // that the text was really wrapped.
    expect(text.element().getBoundingClientRect().height).toBeGreaterThan(10_000);
    return performance.now() - start;
  };
  // Both texts have the same words and differ in their line breaks. The one with breaks serves as
  // the measure, so the test doesn't depend on the speed of the machine.
  const line = "Όροι Terms ".repeat(20);
  const broken = layOut(`${line}\n`.repeat(500));
  expect(layOut(line.repeat(500))).toBeLessThan(20 * broken);
});

it("aligns the lines of a long text like those of a short one", async () => {
  const text = widget("TEXT");
  text.style.textAlign = "right";
  await show(text);
  const placeFirstWord = (words: number) => {
    text.setAttribute("value", "Terms ".repeat(words));
    // Covers the five letters of the first word, to find where the first line begins.
    const word = new Range();
    word.setStart(part(text, "span").firstChild!, 0);
    word.setEnd(part(text, "span").firstChild!, 5);
    return word.getBoundingClientRect().toJSON();
  };
  // Both texts fill more than one line, so their first lines hold the same words and must start at
  // the same place.
  expect(placeFirstWord(2000)).toEqual(placeFirstWord(100));
});

it("fits every element into its panel", async () => {
  const stage = await createStage(780, 520);
  const text = (value: string, role: string) => widget("TEXT", { value }).addClass(`text-${role}`);
  const select = widget(
    "SELECT",
    { selected: "Walnut", ...BORDER },
    listOptions("Oak", "Walnut", "Ash, stained black and lacquered twice over"),
    "40px",
  );
  const image = widget(
    "IMAGE",
    { src: "/zintara/assets/images/svg/defaultUiImage.svg", ...BORDER },
    [],
    "140px",
  );
  const buttons = ["light", "dark"].map((type) =>
    widget("BUTTON", { text: type === "dark" ? "Add to cart" : "Reset", type }),
  );
  // The row's container has a padding already, so the buttons give up theirs.
  for (const button of buttons) button.style.padding = "0";
  const row = widget("CONTAINER", {}, buttons);
  row.style.gap = "8px";
  const swatches = swatchOptions("#b5482f", "#d9a441", "#3f6b57", "#2f4a78", "#2a2a2e", "#ece6da");
  const popups = [
    [
      text("Lounge chair", "title"),
      text("Choose a fabric and a wood for the frame.", "paragraph"),
      widget("DIVIDER", {}, [], "17px"),
      widget(
        "SWATCH",
        { selected: "#3f6b57", display_name: "Forest wool", show_display_name: "true", ...BORDER },
        swatches,
      ),
      widget("SELECT", { selected: "Oak", ...BORDER }, listOptions("Oak"), "40px"),
      text("Seat height", "label"),
      widget("SLIDER", { progress: 0.6, step: 0.01 }),
      widget("INPUT", { type: "number", value: 42, ...BORDER }, [], "40px"),
      widget("INPUT", { type: "text", value: "Engraving", ...BORDER }),
      row,
    ],
    [
      image,
      widget("COLOR_PICKER", { hue: 210, saturation: 60, brightness: 80 }, [], "132px"),
      widget("EMBED_WINDOW", { code: "<div>Embedded content</div>", ...BORDER }, [], "80px"),
      widget("BUTTON", { text: "Outlined", ...BORDER }, [], "48px"),
    ],
    [
      text("Frame", "subtitle"),
      select,
      widget("SLIDER", { progress: 0.3, step: 0.1, knot_size: 18, track_height: 6 }),
      text("Outlined", "label"),
    ],
  ].map((widgets, index) =>
    createPopup(`panel${index}`, widgets, 20 + index * 252).setWebCompAttributes(BORDER),
  );
  // Stands below the third panel, which begins at the same 20 + 2 × 252 = 524.
  const empty = createPopup("empty", [], 524, 240).addClass("empty");
  const updates: unknown[] = [];
  // Connected before the panels enter the page, so that no early report is missed.
  popups[1].connectTo<WebCompChange>(({ type, self }) => type === "UPDATE" && updates.push(self));
  stage.append(...[...popups, empty].map((popup) => popup.element()));
  // A child wider than its panel would make the scroll width exceed 232.
  expect(popups.map((popup) => popup.element().scrollWidth)).toEqual([232, 232, 232]);
  // Waits until the image has reported, so that the screenshot shows it. Nothing else in this
  // panel may report UPDATE.
  await expect.poll(() => updates).toEqual(["IMAGE"]);
  await mouse.click(select);
  // Just below the button, so that the screenshot shows the open list with an option marked by the
  // mouse.
  await mouse.move(pointOf(select, 0.5, 1.1));
  await saveScreenshot("ui-elements");
});
