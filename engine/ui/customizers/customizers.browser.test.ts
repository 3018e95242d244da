import fontUrl from "@fontsource/inter/files/inter-latin-600-normal.woff?url";
import { beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ViewCameraType } from "../../core/enums";
import { Vector3 } from "../../core/math";
import { STATE_USER_INTERFACE_FIELDS } from "../../core/model/stateFields";
import { Interaction } from "../../interactions/model/interaction";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import type { ObjectReference } from "../../interactions/model/objectReference";
import { ref } from "../../interactions/testing/testParts";
import { TextureLibrary } from "../../library/collections/textureLibrary";
import { SceneLibrary } from "../../library/sceneLibrary";
import { TestProject } from "../../loading/testing/testProject";
import { MaterialPBR } from "../../materials/materialPbr";
import type { Hotspot } from "../../objects/hotspot/hotspot";
import { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { createEnvironment } from "../../render/testing/testRenderer";
import type { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { Selection } from "../../scene/selection/selection";
import { createTextureFromFile } from "../../textures/createTextureFromFile";
import { readTestFile } from "../../textures/testing/testFile";
import type { App } from "../../viewer/app";
import { TestApp } from "../../viewer/testing/testApp";
import { TestInput } from "../../viewer/testing/testInput";
import { QeltFont } from "../model/qeltFont";
import type { UserInterface } from "../model/userInterface";
import type { ButtonData } from "../model/widgets/buttonData";
import { Customizer } from "../model/widgets/customizer";
import { EmbedData } from "../model/widgets/embedData";
import type { ImageData } from "../model/widgets/imageData";
import type { ObjectSwitcherData } from "../model/widgets/objectSwitcherData";
import type { TextData } from "../model/widgets/textData";
import { fillShowroom } from "./testing/showroom";

let archive: File;
let viewer: TestApp;
let app: App;
let host: HTMLElement;

beforeAll(async () => {
  await Promise.all(SceneLibrary.getDefaultDataPromises("/zintara/assets"));
  const project = new TestProject();
  fillShowroom(project.library);
  project.camera.setView(new Vector3(260, -520, 260), new Vector3(0, 0, 100), new Vector3(0, 0, 1));
  project.library.rendererSettings.background.hdrOptions.hdrImage = await createEnvironment((u, v) => {
    const light = v < 0.35 && u < 0.4 ? 4 : 1.1 - v;
    return [light, light, light];
  });
  project.library.rendererSettings.background.hdrOptions.intensity = 1;
  archive = new File([await project.pack()], "showroom.qelt3");
  project.library.clearLibraryData();
});

async function open(): Promise<void> {
  await page.viewport(900, 680);
  viewer = await TestApp.open(archive);
  ({ app, host } = viewer);
  host.style.cssText = "position: fixed; inset: 0";
  await expect.poll(() => app.renderer.canvas.width).toBe(900 - 248);
  await expect.poll(() => find("finish", "img[src]")).toBeTruthy();
}

const element = <Kind extends UserInterface>(name: string) => app.library.uiLibrary.getByName(name) as Kind;
const object = <Kind = Hotspot>(name: string) => app.library.getByName(name) as Kind;
const variable = (name: string) => app.library.variableLibrary.getByName(name);

/** The DOM node of a widget, or the first of its inner nodes that matches. */
function find<Node extends HTMLElement = HTMLElement>(name: string, selector?: string): Node {
  const widget = host.shadowRoot?.querySelector(`[uuid^="${element(name).databaseId}"]`);
  if (!selector) return widget as Node;
  return (widget?.querySelector(selector) ?? widget?.shadowRoot?.querySelector(selector)) as Node;
}

const marker = (name: string) => host.shadowRoot?.querySelector(`[aria-label="${name}"]`) as HTMLElement;
const markerImage = (name: string) => marker(name).shadowRoot?.lastElementChild as HTMLElement;
const isShown = (node: Element) => node.checkVisibility({ visibilityProperty: true });
const shot = (name: string) => page.screenshot({ path: `../../../e2e/shots/customizers-${name}.png` });

function centre(node: Element): number[] {
  const { x, y, width, height } = node.getBoundingClientRect();
  return [x + width / 2, y + height / 2];
}

async function clickAt([x, y]: number[]): Promise<void> {
  await viewer.input.move({ x, y });
  await viewer.input.click({ x, y });
}

const click = (node: Element) => clickAt(centre(node));

/** Resolves once neither the canvas nor a panel has been drawn for a while. */
async function rest(): Promise<void> {
  await viewer.settle();
  let changes = 1;
  const count = () => changes++;
  const observer = new MutationObserver(count);
  observer.observe(app.ui.element(), { subtree: true, attributes: true, childList: true });
  app.renderer.sigPreRender.connect(count);
  const isQuiet = () => {
    const seen = changes;
    changes = 0;
    return seen === 0;
  };
  await expect.poll(isQuiet, { interval: 600 }).toBe(true);
  observer.disconnect();
  app.renderer.sigPreRender.disconnect(count);
}

it("docks and floats the panels of a project, wide and narrow", async () => {
  await open();
  const corner = () => {
    const { left, bottom } = find("floating").getBoundingClientRect();
    return [left, window.innerHeight - bottom];
  };
  await expect.poll(corner).toEqual([16, 16]);
  expect(getComputedStyle(find("button", "button")).letterSpacing).toBe("2px");
  expect(isShown(find("card"))).toBe(false);
  await rest();
  await shot("wide");

  await page.viewport(390, 760);
  Object.assign(element<Customizer>("docked").settings, {
    position: "BOTTOM",
    heightType: "FIXED",
    height: 300,
  });
  await expect.poll(() => app.renderer.canvas.clientHeight).toBe(460);
  await expect.poll(corner).toEqual([16, 316]);
  await rest();
  await shot("narrow");

  // What doesn't fit can be scrolled to.
  const isInside = (name: string) => {
    find(name).scrollIntoView();
    const { top, bottom } = find(name).getBoundingClientRect();
    return top >= 0 && bottom <= window.innerHeight;
  };
  expect(["hex", "title"].map(isInside)).toEqual([true, true]);
  await page.viewport(700, 320);
  element<Customizer>("docked").settings.type = "FLOATING";
  element<Customizer>("docked").settings.position = "RIGHT_BOTTOM";
  element<Customizer>("docked").settings.alignElements = "CENTER";
  await expect
    .poll(() => find("docked").getBoundingClientRect())
    .toMatchObject({ top: 16, bottom: 304, right: 684 });
  expect(["hex", "title"].map(isInside)).toEqual([true, true]);
  await rest();
  await shot("low");
});

it("lets a panel's custom CSS go by the viewer's size instead of the page's, also in XR", async () => {
  await open();
  element<Customizer>("floating").settings.customCss =
    "@container not (width > 700px) { :host { display: none !important; } }";
  const isLaidOut = () => find("floating").checkVisibility();
  await app.customizersController.renderAllCustomizers();
  expect(isLaidOut()).toBe(true); // though the canvas is narrower
  host.style.width = "600px";
  expect(isLaidOut()).toBe(false);

  const { webxrUI } = app.ui;
  webxrUI.setInXR(true);
  webxrUI.webxrOverlay.append(app.ui.getPopupWrapper().element());
  expect(isLaidOut()).toBe(false);
  host.style.width = "900px";
  expect(isLaidOut()).toBe(true);
});

it("switches materials and variants, and hides the switchers of hidden parts", async () => {
  await open();
  await click(find("finish", '[title="Ink"]'));
  expect(object("Pedestal").getActiveMaterial()?.getName()).toBe("Ink");
  await expect.poll(() => find("finish", ".qelt-swatch_display-name").textContent).toBe("Ink");

  expect(find("coneFinish")).toBeNull();
  await click(find("shape", "button"));
  await shot("list");
  await click(find("shape", "li:nth-child(2)"));
  expect(object<ObjectSwitcher>("Top").getActiveChild()?.getName()).toBe("Cone");
  await expect.poll(() => find("coneFinish", "button")?.textContent.trim()).toBe("Chalk");

  object("Top").setVisible(false);
  await expect.poll(() => find("coneFinish")).toBeNull();
});

it("keeps variables and their widgets in step, and then comes to rest", async () => {
  await open();
  const text = (name: string) => find(name, "span").textContent;
  expect(find("slider", ".qelt-slider").ariaLabel).toBe("slider");
  expect(find("finish", ".qelt-swatch").ariaLabel).toBe("finish");
  await click(find("slider", ".qelt-slider"));
  expect(object("Top").getPosition().z).toBe(140);
  await expect
    .poll(() => [text("readout"), find<HTMLInputElement>("number", "input").value])
    .toEqual(["Lift: 40 mm", "40"]);

  // The first digit lies below the field's range, and must still stay.
  await click(find("number", "input"));
  await userEvent.keyboard("{Control>}a{/Control}6");
  await expect.poll(() => text("readout")).toBe("Lift: 6 mm");
  await userEvent.keyboard("5{Enter}");
  await expect.poll(() => text("readout")).toBe("Lift: 65 mm");

  await click(find("name", "input"));
  await userEvent.keyboard('{Control>}a{/Control}6" <b>');
  await expect.poll(() => text("title")).toBe('6" <b> pedestal');
  find("name", "input").blur();
  Object.assign(variable("label") ?? {}, { input: '""' });
  await expect.poll(() => find<HTMLInputElement>("name", "input").value).toBe("");

  await click(find("picker", ".qelt-color-picker_hue-slider"));
  expect(variable("tint")?.input).toMatch(/^HSB\(1[78]\d, 72, 88\)$/);
  await expect.poll(() => find<HTMLInputElement>("hex", "input").value).toMatch(/^#3F[DE].[DE].$/);
  await rest();
  await shot("variables");
});

const terms = (length: number) => "Terms and conditions. ".repeat(length / 22 + 1).slice(0, length);

it("keeps the rest of a long text that someone adds a letter to", async () => {
  await open();
  const label = variable("label")!;
  label.input = `"${terms(90_000)}"`;
  await expect.poll(() => find<HTMLInputElement>("name", "input").value.length).toBe(90_000);
  find("name", "input").focus();
  await userEvent.keyboard("{End}!");
  expect(label.value === `${terms(90_000)}!`).toBe(true);
});

it("leaves the line breaks and the formula of a text alone when its field is only visited", async () => {
  await open();
  const label = variable("label")!;
  const field = find<HTMLInputElement>("name", "input");
  for (const [input, shown] of [
    ['"Two\nlines"', "Twolines"],
    ['IF(lift > 30, "High", "Low")', "Low"],
  ]) {
    label.input = input;
    await expect.poll(() => field.value).toBe(shown);
    field.focus();
    field.blur();
    expect(label.input).toBe(input);
  }
});

it("keeps what is chosen with a slider or a colour picker while a field has the focus", async () => {
  await open();
  const [label, lift, tint] = [variable("label")!, variable("lift")!, variable("tint")!];
  const formula = 'IF(lift > 30, "High", "Low")';
  label.input = formula;
  const field = find<HTMLInputElement>("name", "input");
  await expect.poll(() => field.value).toBe("Low");
  await click(field);
  await click(find("slider", ".qelt-slider"));
  expect([lift.input, label.input]).toEqual(["40", formula]);
  await expect.poll(() => field.value).toBe("High");

  await click(find("number", "input"));
  await userEvent.keyboard("{Control>}a{/Control}65");
  expect(lift.input).toBe("65");
  await click(find("slider", ".qelt-slider"));
  expect(lift.input).toBe("40");

  await click(find("hex", "input"));
  const [x, y] = centre(find("picker", ".qelt-color-picker_hue-slider"));
  await viewer.input.touch([{ x, y }]);
  find("hex", "input").blur();
  expect(tint.input).toMatch(/^HSB\(1[78]\d, /);
});

it("shows long texts whole, except for those that are too many together, and stores no part of one", async () => {
  await open();
  const lengths = () =>
    [find("title", "span"), find("button", "button")].map((node) => node.textContent?.length);
  element<TextData>("title").settings.expressionInput = terms(300_000);
  await expect.poll(lengths).toEqual([300_000, 7]);
  element<ButtonData>("button").settings.expressionInput = terms(300_000);
  await expect.poll(lengths).toEqual([300_000, 501]);
  element("docked").setVisible(false);
  await expect.poll(lengths).toEqual([501, 300_000]);
  element("docked").setVisible(true);
  element<ButtonData>("button").settings.expressionInput = "Details";
  await expect.poll(lengths).toEqual([300_000, 7]);

  const label = variable("label")!;
  const field = find<HTMLInputElement>("name", "input");
  field.focus();
  await userEvent.keyboard("s{Enter}");
  label.input = `"${terms(600_000)}"`;
  await expect.poll(() => field.value.length).toBe(501);
  field.focus();
  await userEvent.keyboard("b{Control>}z{/Control}{Enter}");
  expect(field.value).toHaveLength(501);
  expect(label.value).toHaveLength(600_000);
  label.input = '"Atelier"';
  await expect.poll(() => field.value).toBe("Atelier");
  field.focus();
  await userEvent.keyboard("{End}s");
  expect(label.value).toBe("Ateliers");
});

it("moves hotspots with the camera, fades the covered ones, and opens panels at them", async () => {
  await open();
  const projected = (name: string) =>
    app.renderer.viewport.getCanvasCSSCoordinatesFromWorldPosition(object(name).getPosition()).toArray();
  const opacities = () => ["Front", "Back"].map((name) => getComputedStyle(marker(name)).opacity);
  await expect.poll(opacities).toEqual(["1", "0.4"]);
  expect(markerImage("Front").getAttribute("width")).toBe("32");
  expect(centre(markerImage("Front"))).toEqual(projected("Front"));
  const box = (node: Element) => node.getBoundingClientRect().toJSON();
  expect(box(marker("Front"))).toEqual(box(markerImage("Front")));

  const announced = app.ui.getPopupWrapper().element().querySelector("[role=status]");
  const isAnnounced = expect.poll(() => announced?.textContent).toBe("Solid oak");
  await Promise.all([isAnnounced, click(markerImage("Front"))]);
  const cardOffset = () => {
    const { left, top } = find("card").getBoundingClientRect();
    const [x, y] = projected("Front");
    return isShown(find("card")) && [left - x, top - y];
  };
  await expect.poll(cardOffset).toEqual([20, 20]);
  await rest();
  await shot("hotspot");
  // A panel that one can't see doesn't push it away.
  const floating = element<Customizer>("floating").settings;
  Object.assign(floating, { position: "CENTER", width: 500, height: 500 });
  await expect.poll(cardOffset).not.toEqual([20, 20]);
  floating.backgroundOpacity = 0;
  app.renderer.requestRender();
  await expect.poll(cardOffset).toEqual([20, 20]);
  await expect.poll(() => announced?.textContent, { timeout: 5000 }).toBe(""); // the card itself has it
  Object.assign(floating, { position: "LEFT_BOTTOM", backgroundOpacity: 1 });

  const before = projected("Front");
  const look = (...[eye, target]: [eye: Vector3, target: Vector3]) => {
    const camera = app.orbitControls.getCamera().clone();
    camera.setView(eye, target, new Vector3(0, 0, 1));
    app.initCameraForViewControls(camera, ViewCameraType.DEFAULT);
    app.renderer.requestRender();
  };
  for (const target of [new Vector3(900, -520, 260), new Vector3(260, -900, 260)]) {
    look(new Vector3(260, -520, 260), target);
    await expect.poll(cardOffset).toBe(false);
  }
  // Beside the view, as during a flight to its close-up, it stays at the edge.
  look(new Vector3(260, -520, 260), new Vector3(360, -420, 260));
  await expect.poll(cardOffset).toBeTruthy();
  expect(find("card").offsetLeft).toBe(0);
  look(new Vector3(260, -520, 260), new Vector3(260, -900, 260));
  await expect.poll(cardOffset).toBe(false);
  // Opened from elsewhere while the marker is behind the camera, a card shows all the same.
  const relativeTo: ObjectReference = { type: "PLUGIN", data: object("Front") };
  app.library.interactions.sigUiActionRequest.emit({
    object: element("card"),
    key: STATE_USER_INTERFACE_FIELDS.VISIBILITY,
    value: true,
    relativeTo,
    autoHide: true,
  });
  await expect.poll(cardOffset).toBeTruthy();
  look(new Vector3(260, 520, 260), new Vector3(0, 0, 100));
  await expect.poll(opacities).toEqual(["0.4", "1"]);
  expect(projected("Front")).not.toEqual(before);
  expect(centre(markerImage("Front"))).toEqual(projected("Front"));
  expect(cardOffset()).toEqual([20, 20]);

  await clickAt([500, 40]);
  await expect.poll(cardOffset).toBe(false);
  expect(element("card").isVisible()).toBe(false);

  await click(find("button", "button"));
  await viewer.input.hover({ x: 300, y: 100 });
  const corner = () => [find("card").offsetLeft, find("card").offsetTop];
  await expect.poll(corner).toEqual([320, 120]);
});

/** A hidden panel that opens at clicks on a hotspot and closes at clicks elsewhere. */
function addCard(hotspot: string): Customizer {
  const card = new Customizer();
  card.setVisible(false);
  app.library.uiLibrary.add(card);
  const action = new InteractionAction("VISIBILITY_SHOW", ref("UI", card));
  action.additionalData = { autoHide: true };
  const triggers = [new InteractionTrigger("ON_CLICK", ref("PLUGIN", object(hotspot)))];
  app.library.interactions.add(new Interaction("Open", { triggers, actions: [action] }));
  return card;
}

function pressByMouse(name: string): void {
  for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"])
    markerImage(name).dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true }));
}

function pressByKey(name: string): void {
  marker(name).dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, composed: true }));
}

it.each([
  ["clicked", pressByMouse],
  ["pressed by key", pressByKey],
])("shows only the last card when hotspots are %s faster than frames are drawn", async (_, press) => {
  await open();
  const cards = [element<Customizer>("card"), addCard("Back")];
  const opened = () => cards.map((card) => card.isVisible());
  for (const name of ["Front", "Back"]) press(name);
  await viewer.settle();
  expect(opened()).toEqual([false, true]);
  for (const name of ["Front", "Front"]) press(name);
  await viewer.settle();
  expect(opened()).toEqual([true, false]);
  const pressEscape = () =>
    document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }));
  document.addEventListener("keydown", (event) => event.preventDefault(), { once: true }); // as an open list does
  pressEscape();
  expect(opened()).toEqual([true, false]);
  pressEscape();
  expect(opened()).toEqual([false, false]);
});

it("closes a card that was still being built when the user clicked elsewhere", async () => {
  await open();
  const texture = await createTextureFromFile(await readTestFile("quadrants.png", "image/png"));
  let finishLoading = () => {};
  const loaded = new Promise<void>((resolve) => {
    finishLoading = resolve;
  });
  vi.spyOn(texture!, "load").mockReturnValue(loaded);
  app.library.textures.add(texture);
  const card = addCard("Back");
  for (const name of ["Back", "Front"]) {
    app.interactionsController.applyInteractionsOnClick(object(name));
    await viewer.settle();
  }
  finishLoading();
  await Promise.all(app.customizersController.renderAllCustomizers());
  const popup = app.customizersController.getFuiController().getPopupById(card.databaseId);
  expect(popup?.isVisible()).toBe(false);
});

it("plays animated images, keeps a project's SVG to itself, and leaves nothing behind", async () => {
  await open();
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="32" onload="window.ran = true">
    <title>Layer 1</title><style>* { display: block; color: rgb(1, 2, 3) }</style><rect width="64" height="32" fill="teal"/></svg>`;
  const load = async (file: File) => {
    const texture = await createTextureFromFile(file);
    app.library.textures.add(texture);
    return texture;
  };
  Object.assign(object("Front").settings, { activeCustomDimensions: true, customWidth: 40 });
  object("Front").settings.texture = await load(new File([svg], "tag.svg", { type: "image/svg+xml" }));
  object("Back").settings.texture = await load(await readTestFile("moving.json", "application/json"));
  element<ImageData>("image").settings.texture = await load(await readTestFile("moving.gif", "image/gif"));

  await expect.poll(() => markerImage("Front").getAttribute("height")).toBe("20");
  expect(markerImage("Front").querySelector("title")).toBeNull(); // it would show as a tooltip
  await expect.poll(() => markerImage("Back").querySelector("svg")).toBeTruthy();
  await expect.poll(() => find("image", "canvas")).toBeTruthy();
  expect(getComputedStyle(app.renderer.canvas).color).not.toBe("rgb(1, 2, 3)");
  expect(window).not.toHaveProperty("ran");
  expect(TextureLibrary.cashedAnimatedTextures.size).toBe(2);
  await shot("animated");

  app.release();
  expect(TextureLibrary.cashedAnimatedTextures.size).toBe(0);
  expect(host.shadowRoot?.childElementCount).toBe(0);
  expect(document.getElementById("qelt-font-faces")).toBeNull();
});

it("tells screen readers what is chosen, and from which list", async () => {
  await open();
  const chosen = () =>
    ["finish", "shape"].map((name) =>
      [...find(name).children]
        .filter((option) => option.ariaSelected === "true")
        .map((option) => option.role),
    );
  expect(chosen()).toEqual([["option"], ["option"]]);
  await expect.element(page.getByRole("listbox", { name: "finish" })).toBeVisible();
  await expect.element(page.getByRole("combobox", { name: "shape" })).toHaveTextContent("Ball");
  await page.getByRole("option", { name: "Ink" }).click();
  await expect.element(page.getByRole("option", { name: "Ink", selected: true })).toBeVisible();
  expect(page.getByRole("option", { name: "Moss", selected: true }).elements()).toEqual([]);
});

it("marks and names a choice only while all its objects share it", async () => {
  await open();
  const pedestal = object<Plugin>("Pedestal");
  const plinth = new PrimitiveBox();
  plinth.setName("Plinth");
  app.library.add(plinth);
  for (const material of pedestal.getMaterialList()) plinth.addMaterialToList(null, material);
  const both = new PluginSelection("Both", null, [pedestal, plinth]);
  app.library.pluginSelections.add(both);
  for (const name of ["finish", "coneFinish"]) element(name).setReferenceObject(both);
  const getMarked = (name: string) => [...find(name).children].filter((each) => each.ariaSelected === "true");
  const shown = () => [
    getMarked("finish").map((swatch) => (swatch as HTMLElement).title),
    getMarked("coneFinish").map((option) => option.textContent),
    find("coneFinish", ".qelt-select_button-text").textContent,
  ];
  const choose = (...state: [object: string, material: string][]) =>
    app.api.setConfigurationState({
      state: state.map(([object, active_material]) => ({ object, active_material })),
    });
  const expectShown = (...names: string[]) => expect.poll(shown).toEqual([names, names, names.join()]);

  choose(["Pedestal", "Ink"], ["Plinth", "Ink"]);
  await expectShown("Ink");
  choose(["Plinth", "Sand"]);
  await expectShown();
  choose(["Pedestal", "Sand"]);
  await expectShown("Sand");
  // One that an interaction has given them isn't among the options.
  const gilt = new MaterialPBR();
  app.library.materials.add(gilt);
  for (const each of both.getObjects()) each.setActiveMaterial(null, gilt, "temporal");
  await expectShown();
});

it("keeps the fonts of an element to itself, and its styles from looking at the page around it", async () => {
  const createFont = async () => new QeltFont(await (await fetch(fontUrl)).blob(), "Arial", "regular");
  const openWithFont = async (fullPage: boolean) => {
    viewer = await TestApp.open(archive, { fullPage });
    ({ app, host } = viewer);
    host.style.cssText = "position: fixed; inset: 0";
    const text = element<TextData>("title");
    text.settings.font = await createFont();
    element<ButtonData>("button").settings.classList = ["wide"];
    element<Customizer>("floating").settings.customCss = `.wide > button { letter-spacing: 2px; }
      @media all { .wide { font: bold 20px Arial, serif } button { font-family: inherit } }
      :host { --own: 'Arial', serif } button::after { font-family: var(--own) }
      :host-cont\\65xt([data-user]) { background: url(https://a.test/) }`;
    await expect.poll(() => find("title")?.style.fontFamily).toContain("Arial");
    const getCss = () =>
      find("button").shadowRoot?.adoptedStyleSheets.flatMap((sheet) =>
        Array.from(sheet.cssRules, ({ cssText }) => cssText),
      );
    await expect.poll(() => getCss()?.join()).toContain("Arial");
    await document.fonts.ready;
    const families = [...document.fonts].map(({ family }) => family.replaceAll('"', ""));
    const { fontFamily } = find("title").style;
    const shown = { family: fontFamily, isOurs: families.includes(fontFamily.replaceAll('"', "")) };
    const style = `${getCss()}`;
    const button = getComputedStyle(find("button")).fontFamily;
    expect(getComputedStyle(find("button", "button"), "::after").fontFamily).toBe(button);
    const result = {
      families,
      shown,
      sees: /:host-cont/.test(style),
      button,
      hasSpacing: style.includes("2px"),
    };
    app.release();
    return result;
  };
  const own = await openWithFont(true);
  expect(own).toMatchObject({ shown: { family: "Arial", isOurs: true }, sees: true, button: "Arial, serif" });
  const inPage = await openWithFont(false);
  expect(inPage.shown).toEqual({ family: expect.stringMatching(/^"?qelt\d+-Arial"?$/), isOurs: true });
  expect(inPage.families.filter((family) => ["Arial", "Inter"].includes(family))).toEqual([]);
  expect(inPage.button).toBe(
    `${inPage.shown.family}, Arial, ${inPage.shown.family.replace("Arial", "serif")}, serif`,
  );
  expect(inPage).toMatchObject({ sees: false, hasSpacing: true });
});

it("shows the styles of a project inside another page as on its own, but none that depend on the page", async () => {
  const font = await (await fetch(fontUrl)).blob();
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="32"><style>.a { font-family: Brand }</style>
    <text class="a">a</text><text font-family="Brand">b</text><text style="font: 12px Brand">c</text></svg>`;
  const texture = await createTextureFromFile(new File([svg], "tag.svg", { type: "image/svg+xml" }));
  const lookout = ":host-context(html) { z-index: 9 }";
  const read = async (fullPage: boolean) => {
    viewer = await TestApp.open(archive, { fullPage });
    ({ app, host } = viewer);
    element<TextData>("title").settings.font = new QeltFont(font, "Brand", "regular");
    object("Front").settings.texture = texture;
    const embed = new EmbedData(undefined, "embed");
    Object.assign(embed.settings, {
      type: "code",
      code: `<div style="--size: 12px; font: 600 var(--size)/1.2 Brand">Text</div>`,
    });
    element("floating").setChild(embed);
    Object.assign(element<ButtonData>("button").settings, {
      classList: ["wide"],
      borderColorEnabled: true,
      borderHoverEnabled: true,
      borderHoverColor: `#f00;} ${lookout} a {color: #f00`,
      borderThickness: 3,
    });
    element<Customizer>("floating").settings.customCss =
      `.wide { --gap: 3px; margin: var(--gap); margin-left: 4px }
      .wide > button { --name: "Brand"; --size: 20px; font: var(--size) var(--name) }
      @media all { .wide { right: 3px; &:is(:\\68ost-context(html)) { z-index: 9 } } } .wide { top: 1px; left: 2px }
      @scope (:host-context(html)) { :scope { order: 5`;
    await expect.poll(() => getComputedStyle(find("button")).top).toBe("1px");
    await expect.poll(() => markerImage("Front").children.length).toBe(4);
    await expect.poll(() => find("title").style.fontFamily).toContain("Brand");
    const family = find("title").style.fontFamily;
    const named = [
      find("button", "button"),
      find("embed", "slot div"),
      ...markerImage("Front").querySelectorAll("text"),
    ];
    const { margin, right, order, zIndex } = getComputedStyle(find("button"));
    const result = {
      margin,
      right,
      order,
      zIndex,
      border: getComputedStyle(find("button", "button"), "::after").borderWidth,
      hasFont: named.map((node) => getComputedStyle(node).fontFamily.startsWith(family)),
    };
    app.release();
    return result;
  };
  const own = await read(true);
  expect(own).toMatchObject({
    margin: "3px 3px 3px 4px",
    right: "3px",
    order: "5",
    zIndex: "9",
    border: "3px",
    hasFont: Array(5).fill(true),
  });
  expect(await read(false)).toEqual({ ...own, order: "0", zIndex: "auto" });
});

it("paints the option that the arrow keys have reached like one under the pointer, also after a rebuild", async () => {
  await open();
  const list = element<ObjectSwitcherData>("shape");
  list.settings.backgroundHoverEnabled = true;
  list.settings.backgroundHover = "#ff0000";
  const options = () => [...find("shape").querySelectorAll<HTMLElement>(".qelt-select_list-item")];
  const marked = () =>
    options().map((option) => getComputedStyle(option).backgroundColor === "rgb(255, 0, 0)");
  find("shape", "button").focus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(marked).toEqual(options().map((_, i) => i === 0));
  await userEvent.keyboard("{ArrowDown}");
  await expect.poll(marked).toEqual(options().map((_, i) => i === 1));

  await Promise.all(app.customizersController.renderAllCustomizers());
  expect(marked()).toEqual(options().map((_, i) => i === 1));

  await new TestInput(options()[0]).hover({ x: 5, y: 5 });
  expect(marked()).toEqual(options().map((_, i) => i === 0));
  await new TestInput(options()[0]).hover({ x: -40, y: 5 });
  expect(marked()).toEqual(options().map((_, i) => i === 0)); // Enter still chooses it
});

it("gives a panel no hover colours on a tap, but those of a mouse that comes next, also when it is rebuilt", async () => {
  const noMatch = Object.assign(new EventTarget(), { matches: false }) as MediaQueryList;
  const media = vi.spyOn(window, "matchMedia").mockReturnValue(noMatch);
  onTestFinished(() => media.mockRestore());
  await open();
  const { settings } = element<ButtonData>("button");
  settings.backgroundHoverEnabled = true;
  settings.backgroundHover = "#ff0000";
  const button = find("button", "button");
  const plain = button.style.background;
  // What browsers report of a tap. They leave the mouse out when a slow machine makes it a long press.
  button.dispatchEvent(
    new PointerEvent("pointerdown", { pointerType: "touch", bubbles: true, composed: true }),
  );
  button.dispatchEvent(new MouseEvent("mouseenter"));
  expect(button.style.background).toBe(plain);

  for (const at of [-20, 5]) await new TestInput(button).hover({ x: at, y: at });
  expect(button.style.background).toBe("rgb(255, 0, 0)");
  await Promise.all(app.customizersController.renderAllCustomizers());
  expect(button.style.background).toBe("rgb(255, 0, 0)");
});

it("shows only the selected panel in edit mode", async () => {
  await open();
  const shown = () => ["docked", "floating", "card"].filter((name) => isShown(find(name)));
  const { customizersController: controller } = app;
  controller.setOperationMode("EDIT");
  expect(shown()).toEqual([]);

  const selection = new Selection();
  selection.addUserInterfaces([element("docked")]);
  controller.onSelectionChange(selection);
  await expect.poll(() => find("coneFinish")).toBeTruthy();
  expect(shown()).toEqual(["docked"]);
  await click(find("slider", ".qelt-slider"));
  expect(variable("lift")?.value).toBe(20);

  controller.setOperationMode("VIEW");
  await expect.poll(shown).toEqual(["docked", "floating"]);

  const { databaseId } = element("floating");
  controller.highlightComponent(databaseId, element("button").databaseId);
  const popup = controller.getFloatingCustomizerWrapper().getItemByDatabaseId(databaseId)?.element();
  await expect.poll(() => popup?.shadowRoot?.querySelector(".-selectionRect")?.checkVisibility()).toBe(true);
});

it("drops the panels and markers of a scene that was cleared", async () => {
  await open();
  app.api.clearScene();
  expect(host.shadowRoot?.querySelectorAll("qelt-customizer-popup, .hotspots")).toHaveLength(0);
});

it("renders the panels although a texture never settles", async () => {
  await open();
  const texture = await createTextureFromFile(await readTestFile("quadrants.png", "image/png"));
  vi.spyOn(texture!, "load").mockReturnValue(new Promise(() => {}));
  app.library.textures.add(texture);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const rendered = Promise.all(app.customizersController.renderAllCustomizers());
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(await rendered).not.toEqual([]);
});
