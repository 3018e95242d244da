/*
 * Drives the AR pages of a test platform in Chromium. The XR page runs with an emulated headset,
 * through links that can't be opened and through one whole session; the other tests follow a
 * project's AR button as a phone would. One environment and one browser serve all tests, while
 * each test opens and closes a page of its own.
 */
import { readFileSync } from "node:fs";
import { type Browser, chromium, type Page } from "playwright";
import { afterAll, beforeAll, expect, it } from "vitest";
import { SAMPLE_PROJECTS } from "../localPlatform/sample/storedSamples";
import { findChromium } from "../scripts/chromium.mjs";
import { uuidToShortId } from "../shared/shortId";
import { shot, TestEnvironment } from "./testEnvironment";

/**
 * Shorter than the 60 seconds that each query case gets, so a wait that fails can still say what
 * it waited for.
 */
const WAIT = { timeout: 45_000 };
/**
 * The emulator's library, followed by lines that create a headset and install it as the page's
 * WebXR. The device stays on `window`, where a test can reach it to end the session.
 */
const EMULATOR = `${readFileSync("node_modules/iwer/build/iwer.min.js", "utf8")};
  window.device = new IWER.XRDevice(IWER.metaQuest3);
  device.installRuntime({ forceInstall: true });`;

let environment: TestEnvironment;
let browser: Browser;
beforeAll(async () => {
  environment = await TestEnvironment.open();
  browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ["--enable-unsafe-swiftshader"],
  });
});
afterAll(async () => {
  await browser.close();
  await environment.close();
});

/** As the phone's plugin serves it: on one origin with the project and its configuration. */
async function open(query: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 280, height: 320 } });
  // The script and the routes have to be in place before `goto`, since the page looks for XR and
  // fetches its files while it loads.
  await page.addInitScript(EMULATOR);
  await page.route("**/lamp.qelt3", (route) =>
    route.fulfill({ path: "localPlatform/sample/projects/tableLamp.qelt3" }),
  );
  await page.route("**/config.json", (route) => route.fulfill({ json: { projectStates: [] } }));
  await page.goto(`${environment.platform.url}/ar.html?${query}`);
  return page;
}

/**
 * Polls, because the status changes while the page works, and looks for a part of the text only.
 */
const expectStatus = (page: Page, text: string) =>
  expect.poll(() => page.locator("#ar-status").innerText(), WAIT).toContain(text);

// The second address starts with a slash like a path, but its two slashes make it name another
// host.
it.each([
  ["", "This XR link is missing its project reference."],
  ["qeltProject=//other.example/a.qelt3", "This XR link does not point at a project from the app."],
  ["qeltProject=/missing.qelt3", "Could not open this project"],
  ["qeltDiag=1", "immersive-ar supported: true"],
])(
  "explains the query '%s', and offers the way back",
  async (query, text) => {
    const page = await open(query);
    await expectStatus(page, text);
    expect(await page.getByRole("button", { name: "Back to app" }).isVisible()).toBe(true);
    await page.close();
  },
  60_000,
);

it("turns XR on for a project, starts a session with one tap, and returns to the app after it", async () => {
  const page = await open("qeltProject=/lamp.qelt3&qeltConfig=/config.json&qeltEnableXr=1");
  const lines: string[] = [];
  page.on("console", (message) => lines.push(message.text()));
  await expectStatus(page, "Ready for XR");
  expect(lines.join()).toContain("[AR] applied scene configuration");
  await shot(page, "ar-page");
  await page.locator("#ar-start").click(WAIT);
  // The status gives way once the session runs, and only then is the exit button looked for.
  await page.locator("#ar-status").waitFor({ state: "hidden", ...WAIT });
  expect(await page.locator("#xrDomOverlayRoot [aria-label='Exit XR']").count()).toBe(1);
  // Passed as a string because `device` exists in the page only. Ending the session this way
  // stands for leaving XR on the headset.
  await page.evaluate("device.activeSession.end()");
  await expectStatus(page, "Could not reopen the app automatically.");
  await page.close();
});

it("gives a phone the model of a project that has no AR files yet, from the bare AR button", async () => {
  // Takes the first sample with AR enabled. If there were none, the empty id would lead to no
  // project and the waits below would fail.
  const id = SAMPLE_PROJECTS.find(({ view }) => view.ar?.enabled)?.id ?? "";
  const page = await browser.newPage({ viewport: { width: 280, height: 520 }, userAgent: "Android" });
  await page.goto(`${environment.platform.url}/p/${uuidToShortId(id)}?ar_only=1`);
  await page.getByRole("button", { name: "AR button" }).click(WAIT);
  await page.waitForURL(`**/viewer-ar/v1/?model=${id}&*`, WAIT);
  await page.locator("body[data-state=ready]").waitFor(WAIT);
  await shot(page, "ar-files");
  // Waits for the download before clicking, as the event could otherwise pass unnoticed.
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    page.getByText("Download the model").click(WAIT),
  ]);
  const file = readFileSync(await download.path());
  // A binary glTF file starts with the four letters "glTF". Latin-1 turns each byte into one
  // character, so four bytes can be compared as text.
  expect([file.toString("latin1", 0, 4), file.includes("Frame")]).toEqual(["glTF", true]);
  await page.close();
});

it("shows an iPhone the AR page in the frame of a project, also with nothing to show", async () => {
  const id = SAMPLE_PROJECTS.find(({ view }) => view.ar?.enabled)?.id ?? "";
  const page = await browser.newPage({ viewport: { width: 280, height: 520 }, userAgent: "iPhone" });
  const { url } = environment.platform;
  await page.setContent(`<iframe src="${url}/p/${uuidToShortId(id)}?ar_only=1" height="480"></iframe>`);
  const frame = page.frameLocator("iframe");
  await frame.getByRole("button", { name: "AR button" }).click(WAIT);
  await frame.getByText("View in your room").waitFor(WAIT);
  // A frame locator finds its iframe anew each time it is used, so `frame` now means this second
  // one, whose address names no model.
  await page.setContent(`<iframe src="${url}/viewer-ar/v1/"></iframe>`);
  await frame.getByText("Nothing to show in AR").waitFor(WAIT);
  await page.close();
});
