/*
 * Mounts a complete overlay in a shadow root and checks it through the DOM, with real clicks and
 * screenshots, in a viewport of 640 by 400 pixels. The setup builds a new host, animation layer
 * and ZintaraUi for each test. Actions of the loading screen and states of the overlay land in the
 * same reports list, so comparing the whole list also shows that nothing else was reported. Tests
 * that need a fake clock switch it on for the steps that set timers; screenshots and polls run on
 * the real one.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AppContext } from "../../core/settings/appContext";
import { InteractionPromptSettings } from "../../library/settings/viewerSettings";
import { readTestFile } from "../../textures/testing/testFile";
import { installContextLostHandler } from "./contextLostNotice";
import { createInteractionPromptElement, type PromptOptions } from "./interactionPromptOptions";
import { createLoadingScreenOptions } from "./loadingScreenOptions";
import { LottieLoader } from "./lottieLoader";
import { ZintaraUi } from "./zintaraUi";

const IMAGE_URL = "/zintara/assets/textures/default_image.png";
const ENABLED = { enabled: true, enabledVisible: true };

let host: HTMLElement;
let ui: ZintaraUi;
let reports: unknown[];

beforeEach(async () => {
  await page.viewport(640, 400);
  // Has to come before the overlay, whose constructor reads assetsPath from AppContext.conf.
  new AppContext({ origin: "", assetsPath: "/zintara/assets" });
  host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = "position: fixed; inset: 0; background: linear-gradient(#dfe3ea, #8d96a6)";
  const documentRoot = host.attachShadow({ mode: "open" });
  const lottieWrapper = new LottieLoader();
  // The root element must be in place before render, which looks it up by id and attaches nothing
  // if it is missing.
  documentRoot.append(lottieWrapper.element(), Object.assign(document.createElement("div"), { id: "root" }));
  ui = new ZintaraUi({ documentRoot, rootId: "root", lottieWrapper }).render();
  ui.getDockedWrapper().setCanvas(Object.assign(document.createElement("canvas"), { id: "mainCanvas" }));
  reports = [];
  ui.getLoadingScreen().connect(({ action }) => reports.push(action));
  ui.connect((state) => reports.push(state));
});

afterEach(() => {
  // A test may end with the fake clock still running, as the one for the debug message does.
  vi.useRealTimers();
  vi.restoreAllMocks();
  ui.dispose();
  host.remove();
});

/**
 * The cast hides that a selector without a match gives null, which several tests check for.
 */
const find = (selector: string) => host.shadowRoot?.querySelector(selector) as HTMLElement;
/**
 * With visibilityProperty, an element under "visibility: hidden" counts as not shown too; by
 * default only its rendering would matter. A missing element is not shown either.
 */
const isShown = (selector: string) => find(selector)?.checkVisibility({ visibilityProperty: true }) ?? false;
const shot = (name: string) => page.screenshot({ path: `../../../e2e/shots/overlay-${name}.png` });
const animationFile = async () => ({
  file: await readTestFile("moving.json"),
  name: "moving",
  extension: "json",
});

it("covers the canvas and starts at once, also with its own settings switched off", async () => {
  const stored = { enabled: false, displayPlaceholder: true, backgroundColor: "ff0000" };
  const options = await createLoadingScreenOptions(stored, null, IMAGE_URL);
  expect(options).toEqual({ placeholderPath: IMAGE_URL, placeholderBlur: true, imgPath: "default" });
  ui.initLoadingScreen(options);
  // The action is there without a click, right after the call. With autoplay off, the next test
  // finds the list empty at this point.
  expect(reports).toEqual(["play"]);
  expect([".spinner", ".placeholder-blur", ".FloatingUI-wrapper"].map(isShown)).toEqual([true, true, false]);
  await shot("loading");

  ui.removeLoding();
  expect(isShown(".FloatingUI-wrapper")).toBe(true);
  await expect.poll(() => isShown(".cover")).toBe(false);
  // Nothing may go on animating under a cover that is hidden.
  expect(host.shadowRoot?.getAnimations().filter(({ playState }) => playState === "running")).toEqual([]);
});

it.each(["image", "animation"])("waits for a play button that is an %s", async (kind) => {
  // The colour is accepted with spaces around it and without a hash sign: f3, ef and e6 are 243,
  // 239 and 230.
  const stored = { ...ENABLED, autoplay: false, backgroundColor: " f3efe6 ", imageSize: 48 };
  const animation = await animationFile();
  ui.initLoadingScreen(
    await createLoadingScreenOptions(stored, animation, null, kind === "image" ? null : animation),
  );
  expect(getComputedStyle(find(".cover")).backgroundColor).toBe("rgb(243, 239, 230)");
  expect(reports).toEqual([]);
  await shot(`play-${kind}`);

  await userEvent.click(find(".playButton"));
  expect(reports).toEqual(["play"]);
  expect(isShown(".playButton")).toBe(false);
  // Polled because the player is loaded asynchronously after the click. The stored imageSize of 48
  // becomes the width of the drawing.
  await expect.poll(() => find("#lottie_loading svg")?.getBoundingClientRect().width).toBe(48);
  ui.removeLoding();
  await expect.poll(() => find("#lottie_loading svg")).toBeNull(); // a player that is still starting goes a moment later
});

it("shows the watermark and the prompt", async () => {
  ui.updateWatermark();
  expect(find(".watermark")).toBeNull();
  ui.updateWatermark({
    url: "https://example.com/",
    previewImage: IMAGE_URL,
    title: "Lounge chair",
    subtitle: "Atelier Nord",
  });

  const settings = Object.assign(new InteractionPromptSettings(), ENABLED, { animated: false });
  const options = (await createInteractionPromptElement(settings)) as PromptOptions;
  vi.useFakeTimers();
  ui.initInteractionPrompt(options);
  ui.removeInteractionPrompt();
  ui.initInteractionPrompt(options); // the next scene's prompt outlives the removal of the first
  // Runs whatever the first removal may have left on the clock, so that a late cleanup would show
  // up in the next check.
  vi.advanceTimersByTime(2000);
  vi.useRealTimers();
  // A prompt of 32 pixels centred in a height of 400 starts at 184.
  expect(find(".touch_animation").getBoundingClientRect()).toMatchObject({ width: 32, top: (400 - 32) / 2 });

  await userEvent.click(find(".watermark"));
  expect(reports).toEqual([{ action: "brandingTriggered", data: "https://example.com/" }]);
  // Waits until all animations are over, so that the screenshot shows a settled state.
  await expect.poll(() => host.shadowRoot?.getAnimations().length).toBe(0);
  await shot("watermark");

  settings.image = await animationFile();
  ui.initInteractionPrompt((await createInteractionPromptElement(settings)) as PromptOptions);
  await expect.poll(() => find(".touch_animation svg")?.getBoundingClientRect().width).toBe(32);
  ui.removeInteractionPrompt();
  // Not polled: the drawing has to be gone as soon as the removal returns.
  expect(find(".touch_animation svg")).toBeNull();
});

it("opens a link after a confirmation, unless it is a script", async () => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  // Both links are confirmed and both popups close, but only the first link may reach window.open.
  for (const link of ["https://example.com/", "javascript:alert(1)"]) {
    ui.fallbackModalUI.showPopup({ type: "OPEN_LINK", url: new URL(link) });
    await shot("confirmation");
    await userEvent.click(find(".btn-action"));
    expect(isShown(".info_popup")).toBe(false);
  }
  expect(open.mock.calls.map(([url]) => String(url))).toEqual(["https://example.com/"]);

  ui.fallbackModalUI.showPopup({ type: "UPLOAD_IMAGE", processFileCb: async () => undefined });
  // textContent joins the message and the labels of the two buttons without spaces.
  expect(find(".info_popup").textContent).toBe("You are about to upload an imageCancelUpload");
  await userEvent.click(host, { position: { x: 5, y: 5 } });
  expect(isShown(".info_popup")).toBe(false);
});

it("closes a debug message two seconds after the first of a series", () => {
  // Must precede showPopup, so that the timer it sets belongs to the fake clock.
  vi.useFakeTimers();
  const message = ui.debuggPopup.element().querySelector("label");
  ui.debuggPopup.showPopup("First");
  vi.advanceTimersByTime(1000);
  // Comes at 1000 ms and doesn't restart the countdown, so the popup closes at 2000 ms. The tags
  // have to appear as plain text.
  ui.debuggPopup.showPopup("<b>Second</b>");
  expect([message?.textContent, message?.checkVisibility()]).toEqual(["<b>Second</b>", true]);
  vi.advanceTimersByTime(1000);
  expect(message?.checkVisibility()).toBe(false);
});

// Versions 127 and 128 lie on either side of the limit; the Linux row shows that a high version
// alone is not enough.
it.each([
  ["Macintosh", 128, true],
  ["Macintosh", 127, false],
  ["X11; Linux", 130, false],
])("on %s with Chrome %d, a lost context shows a notice: %s", async (system, version, isExpected) => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue(`Mozilla/5.0 (${system}) Chrome/${version}.0.0.0`);
  // Lets anything that the installation schedules within 50 ms run before the event is sent.
  vi.useFakeTimers();
  const uninstall = installContextLostHandler(ui.element());
  vi.advanceTimersByTime(50);
  vi.useRealTimers();
  ui.canvas?.dispatchEvent(new Event("webglcontextlost"));
  expect(isShown(".notice")).toBe(isExpected);
  if (isExpected) {
    await shot("context-lost");
    await userEvent.click(find(".notice button"));
    expect(find(".notice")).toBeNull();
  }
  uninstall();
});
