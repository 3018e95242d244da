/*
 * Opens projects built for the purpose from the downloads list and checks how the viewer deals
 * with their content: mouse control, links, sound, damaged parts, dropped files, attempts to run
 * script, and what stays in memory after leaving. All of them are packed and registered before the
 * app starts, and the tests find them by name. One app, page and driver serve all the tests, so
 * the one that stops the app comes last. Sounds are counted through a replaced AudioContext, which
 * lasts only until the page reloads.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { uuidToShortId } from "../shared/shortId";
import type { DesktopApp } from "./desktopApp";
import { shot, signIn, TestEnvironment } from "./testEnvironment";
import { BoxProject, HOSTILE_LINKS, packDamagedProjects, packHostileProject } from "./testProjects";
import { ViewerDriver } from "./viewerDriver";

/**
 * These exist in the page, not in the test's process. Only var declarations become properties of
 * globalThis for the type checker.
 */
declare global {
  var breach: unknown;
  var audioContexts: AudioContext[];
}

/**
 * The ids are fixed because projects that link to each other must know them before they are
 * packed.
 */
const PING_ID = "b47ac10b-58cc-4372-a567-0e02b2c3d479";
const PONG_ID = "c47ac10b-58cc-4372-a567-0e02b2c3d479";
const LINKING_ID = "a47ac10b-58cc-4372-a567-0e02b2c3d479";
const HUMMING_ID = "f47ac10b-58cc-4372-a567-0e02b2c3d479";
const shareUrl = (shortId: string) => `https://app.orbiden.example/p/${shortId}`;

let env: TestEnvironment;
let app: DesktopApp;
let viewer: ViewerDriver;

beforeAll(async () => {
  env = await TestEnvironment.open();
  // Next leads to another download, Lost to an id that no project here has, and Here back to the
  // linking project itself, with a query added.
  const links = {
    Shop: "https://shop.test/box",
    Next: shareUrl(uuidToShortId(HUMMING_ID)),
    Lost: shareUrl("z".repeat(23)),
    Here: `${shareUrl(uuidToShortId(LINKING_ID))}?config=1`,
  };
  env.addDownload("Linking", await new BoxProject().withLinks(links).withShareButton().pack(), LINKING_ID);
  env.addDownload("Humming", await new BoxProject().withEndlessSound().pack(), HUMMING_ID);
  // Ping and Pong each open the other as soon as they load, which makes a ring.
  const leadTo = (id: string) => new BoxProject().withLinkOnLoad(shareUrl(uuidToShortId(id))).pack();
  env.addDownload("Ping", await leadTo(PONG_ID), PING_ID);
  env.addDownload("Pong", await leadTo(PING_ID), PONG_ID);
  env.addDownload("Hostile", await packHostileProject());
  for (const [name, archive] of await packDamagedProjects()) env.addDownload(name, archive);
  app = await env.startApp();
  await signIn(app.page, "ada");
  await app.page.getByText("Northlight Studio").waitFor();
  viewer = await ViewerDriver.attach(app.page);
  // Must happen before a project opens, as contexts made earlier would be missing from the list.
  await app.page.evaluate(() => {
    globalThis.audioContexts = [];
    // The extends clause is evaluated before the assignment, so the subclass builds on the
    // browser's own AudioContext and not on itself.
    globalThis.AudioContext = class extends AudioContext {
      constructor() {
        super();
        audioContexts.push(this);
      }
    };
  });
});
afterAll(() => env.close());

/**
 * Contexts that are suspended or closed stay in the list but don't count as sounding.
 */
const countSounding = () =>
  app.page.evaluate(() => audioContexts.filter(({ state }) => state === "running").length);
const damageNotice = () => app.page.getByText("Parts of the project could not be loaded.");
const press = (label: string) => viewer.scene.getByText(label, { exact: true }).click();

it("zooms, pans and orbits under the mouse", async () => {
  await viewer.openDownload("Humming");
  await viewer.scene.waitFor();
  const before = await viewer.measure();
  // The wheel acts at the pointer, which must be over the canvas first.
  await app.page.mouse.move(400, 200);
  await app.page.mouse.wheel(0, -300);
  // Asks for five percent more than before: from a coverage of 0.10 it has to pass 0.105.
  await expect.poll(async () => (await viewer.measure()).coverage).toBeGreaterThan(before.coverage * 1.05);
  await viewer.drag(400, "right");
  // The centre is a share of the width, so a box at 0.50 must move beyond 0.55.
  await expect.poll(async () => (await viewer.measure()).centre).toBeGreaterThan(before.centre + 0.05);
  // Half a turn around the point that the box was moved away from takes it to the other side.
  await viewer.drag(300, "left");
  await expect.poll(async () => (await viewer.measure()).centre).toBeLessThan(before.centre + 0.02);
  await viewer.back();
});

it("follows links to the web and to other projects, and falls silent on leaving", async () => {
  await viewer.openDownload("Linking");
  // Starts to listen before the click, because the message could otherwise come before anyone
  // waits for it.
  const copied = app.page.waitForEvent("console", (message) => message.text().startsWith("link copied"));
  await press("Share");
  expect((await copied).text()).toBe(`link copied ${shareUrl(uuidToShortId(LINKING_ID))}`);
  await press("Shop");
  // Comparing the whole list also shows that Share opened nothing.
  await expect.poll(() => app.opened).toEqual(["https://shop.test/box"]);
  await press("Lost");
  await app.page.getByText("That linked project could not be opened.").waitFor();
  await shot(app.page, "viewer-notice");
  await viewer.button("Dismiss").click();
  // Brings the notice back after it was dismissed, so that the next step can show that following a
  // working link removes it without a click.
  await press("Lost");
  await viewer.button("Dismiss").waitFor();
  await press("Here");
  await viewer.button("Dismiss").waitFor({ state: "detached" });

  const historyLength = () => app.page.evaluate(() => history.length);
  const before = await historyLength();
  await press("Next");
  await app.page.getByRole("heading", { name: "Humming" }).waitFor();
  await expect.poll(countSounding).toBe(1);
  // The linked project takes over the history entry of the first one. That is why going back leads
  // to the downloads and not to the linking project.
  expect(await historyLength()).toBe(before);
  await viewer.back();
  expect(app.page.url()).toMatch(/#\/downloads$/);
  await expect.poll(countSounding).toBe(0);
});

// Ping leads to Pong, whose own link would lead back to Ping. The address must still be Pong's
// after its scene shows and a screenshot has been taken.
it("lets two projects that open each other on loading do so once", async () => {
  await viewer.openDownload("Ping");
  await app.page.getByRole("heading", { name: "Pong" }).waitFor();
  await viewer.scene.waitFor();
  await viewer.measure(); // some frames later
  expect(app.page.url()).toContain(PONG_ID);
  await viewer.back();
});

it.each(["Lost material", "Garbled mesh", "Garbled texture", "Garbled environment"])(
  "shows what is left of a damaged project, and says so: %s",
  async (name) => {
    await viewer.openDownload(name);
    await viewer.scene.waitFor();
    await damageNotice().waitFor();
    await viewer.back();
    app.errors.length = 0; // the engine logs what it can't read
  },
);

it("says why a dropped model can't be loaded, and keeps the scene", async () => {
  // Forgets that the engine has started before, so that this opening counts as the first and the
  // sign checked below has something to differ from.
  await app.page.evaluate(() => localStorage.removeItem("qelt-viewer-engine-started"));
  await viewer.openDownload("Undamaged");
  const canvas = viewer.scene.locator("#mainCanvas");
  await canvas.waitFor();
  // The counterpart of the damaged projects: a whole one gives no notice. The count doesn't wait,
  // so it comes after the canvas is there.
  expect(await damageNotice().count()).toBe(0);
  // A DataTransfer exists only in the browser, so it is made there and passed on to the event as a
  // handle.
  const dataTransfer = await app.page.evaluateHandle(() => {
    const transfer = new DataTransfer();
    transfer.items.add(new File(["garbage"], "chair.glb"));
    return transfer;
  });
  await canvas.dispatchEvent("drop", { dataTransfer });
  await app.page.getByText("Not a real .glb file.").waitFor();
  // The fading sign is still that of the file, not of the viewer's first start.
  await app.page.locator("[data-over=true]", { hasText: "Loading 3D scene…" }).waitFor({ state: "attached" });
  await expect.poll(async () => (await viewer.measure()).coverage).toBeGreaterThan(0.01);
  await viewer.back();
  app.errors.length = 0;
});

it("keeps nothing of projects that were left, loaded or not", async () => {
  // Leaves as soon as the console names the given step, which can be long before a scene shows.
  const visit = async (leaveAt: string): Promise<void> => {
    const reached = app.page.waitForEvent("console", (message) => message.text().includes(leaveAt));
    await viewer.openDownload("Humming");
    await reached;
    await viewer.goTo("/downloads");
  };
  // One full visit comes before the first weighing, so that what the engine loads once and keeps
  // is part of the baseline and not taken for a leak.
  await visit("revealing");
  await viewer.scene.waitFor({ state: "detached" });
  const before = await viewer.weigh();
  for (const step of [
    "scene file ready",
    "app constructed",
    "empty scene ready",
    "project imported",
    "revealing",
  ]) {
    await visit(step);
  }
  await expect.poll(countSounding).toBe(0);
  // Contexts may be released a little after leaving. Each poll collects garbage again before it
  // counts.
  await expect.poll(async () => (await viewer.weigh()).contexts).toBe(0);
  const after = await viewer.weigh();
  expect(after.listeners).toBeLessThanOrEqual(before.listeners);
  // Leaves room for caches and noise: 50 MB before allows just under 60 MB after five more visits.
  expect(after.bytes).toBeLessThan(before.bytes * 1.2);
});

it("runs no script of a project and opens none of its other links", async () => {
  // The content policy would stop a script, but the engine also runs on pages that have none.
  await (await app.page.context().newCDPSession(app.page)).send("Page.setBypassCSP", { enabled: true });
  // The bypass applies to documents loaded after it was set, hence the reload, and going to the
  // start page first keeps a project from opening with it.
  await viewer.goTo("/");
  await app.page.reload();
  await app.page.getByText("Northlight Studio").waitFor();
  const opened = app.opened;
  await viewer.openDownload("Hostile");
  for (const label of Object.keys(HOSTILE_LINKS)) await press(label);
  // Finding the tag as readable text shows that it was inserted as text and not parsed as markup.
  await viewer.scene.getByText("<img src=x").first().waitFor();
  await shot(app.page, "viewer-hostile");
  expect(await viewer.scene.locator("script, [onerror], [onload], [srcdoc], img[src=x]").count()).toBe(0);
  expect(await app.page.evaluate(() => globalThis.breach)).toBeUndefined();
  expect(app.opened).toEqual(opened);
  await viewer.back();
});

// Leaves the app stopped, so no test that needs it can follow.
it("quits cleanly while a project loads", async () => {
  const reached = app.page.waitForEvent("console", (message) => message.text().includes("app constructed"));
  await viewer.openDownload("Humming");
  await reached;
  await app.stop();
});
