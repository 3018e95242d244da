/*
 * Opens one sample project again and again, first in the desktop app and last in a separate
 * Chromium, and checks what the viewer shows when all goes well, offline, with a damaged or
 * missing download and after a lost graphics context. The tests share one environment, app and
 * viewer driver and depend on file order: the second test makes the download that later ones open
 * or spoil. A test that spoils the archive puts its bytes back. Screenshots tell a drawn scene
 * from an empty one by the share of pixels that differ from the background.
 */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { chromium } from "playwright";
import { afterAll, beforeAll, expect, it } from "vitest";
import { WORKSPACES } from "../localPlatform/sample/workspaces";
import { findChromium } from "../scripts/chromium.mjs";
import type { DesktopApp } from "./desktopApp";
import { shot, signIn, TestEnvironment } from "./testEnvironment";
import { BoxProject, without } from "./testProjects";
import { ViewerDriver } from "./viewerDriver";

const [workspace] = WORKSPACES;
/**
 * Takes the second folder. It needs two projects or more: the first is downloaded, and the second
 * stays without a download for the offline test.
 */
const [, folder] = workspace.folders;
const [sample] = folder.projects;
const folderPath = `/workspace/${workspace.id}/folder/${folder.id}`;

let env: TestEnvironment;
let app: DesktopApp;
let viewer: ViewerDriver;

beforeAll(async () => {
  env = await TestEnvironment.open();
  app = await env.startApp();
  await signIn(app.page, "ada");
  await app.page.getByText(workspace.name).waitFor();
  viewer = await ViewerDriver.attach(app.page);
});
afterAll(() => env.close());

/**
 * A share from 0 to 1, so the limit of 0.01 used below means one percent of the pixels. It is
 * polled, because the first frames may still be empty.
 */
const coverage = async () => (await viewer.measure()).coverage;
/** Takes the page's console errors, which would otherwise fail the file. */
const takeErrors = () => app.errors.splice(0).join("\n");

// Has to run first, since any project opened earlier in this page would already have brought the
// engine's scripts in.
it("loads none of the engine before a project is opened", async () => {
  const urls = await app.page.evaluate(() =>
    performance.getEntriesByType("resource").map(({ name }) => name),
  );
  // The path of each script's URL is read as a file on disk.
  const scripts = urls
    .filter((url) => url.endsWith(".js"))
    .map((url) => readFileSync(new URL(url).pathname, "utf8"));
  // Without this check an empty list would let the next one pass, as some() is false for no
  // elements.
  expect(scripts).not.toEqual([]);
  expect(scripts.some((script) => script.includes("sigChange"))).toBe(false);
});

it("opens a project from the platform, and keeps its scene through a download and a narrow window", async () => {
  await viewer.goTo(folderPath);
  await viewer.button(sample.name).click();
  // A handle stays bound to this very element, whereas a locator would also find a canvas that had
  // taken its place. The check of isConnected below relies on that.
  const canvas = await viewer.scene.locator("#mainCanvas").elementHandle();
  await expect.poll(coverage).toBeGreaterThan(0.01);
  await shot(app.page, "viewer");
  await viewer.button("Download project").click();
  // The download must be complete here, as the following tests work on its archive.
  await viewer.button("Already downloaded").waitFor();
  for (const width of [900, 1280]) {
    await app.page.setViewportSize({ width, height: 800 });
    // The sample has a panel below the product for the first width, and one beside it for the second.
    const panel = viewer.scene.locator("qelt-customizer-popup:visible");
    // Layout follows the resize with a delay, hence the poll. At 900 the panel spans the whole
    // window; at 1280 it is a column of 248.
    await expect.poll(async () => (await panel.boundingBox())?.width).toBe(width === 900 ? 900 : 248);
  }
  expect(await canvas?.evaluate((element) => element.isConnected)).toBe(true);
  await viewer.back();
  expect(app.page.url()).toContain(folderPath);
});

it("replaces a broken download with a fresh copy while online", async () => {
  const [archive] = env.archives;
  const whole = readFileSync(archive);
  // Keeps the first half, rounded down: of 1001 bytes, 500 stay.
  writeFileSync(archive, whole.subarray(0, whole.length >> 1));
  await viewer.openDownload(sample.name);
  await viewer.scene.waitFor();
  // Shows that the cut archive really was tried and failed before the scene appeared, and empties
  // the list.
  expect(takeErrors()).toContain("native viewer load error");
  // Restores the known bytes, whatever the viewer has left in the archive's place.
  writeFileSync(archive, whole);
  await viewer.back();
});

it("doesn't take a reload for a crash of the project", async () => {
  await viewer.openDownload(sample.name);
  await viewer.scene.waitFor();
  await app.page.reload();
  await viewer.scene.waitFor();
  // Joins all stored values, so the check needs no key. A count of 2 would mean that the reload
  // was taken for a second failed start.
  const attempts = await app.page.evaluate(() => Object.values(localStorage).join());
  expect(attempts).not.toContain('"count":2');
  expect(await app.page.getByText("stopped responding").count()).toBe(0);
  await viewer.back();
});

it("says after an update that the former version is still on show", async () => {
  // Gives every registered download a version id that differs from the platform's, which makes it
  // look outdated. The reload lets the app start with the changed registry.
  env.registry = env.registry.map((download) => ({ ...download, sharedProjectId: "former" }));
  await app.page.reload();
  await viewer.goTo(folderPath);
  await viewer.button(sample.name).click();
  await viewer.button("Update download").click();
  await app.page.getByText("Open the project again to see the new version.").waitFor();
  await shot(app.page, "viewer-updated");
  await viewer.button("Already downloaded").waitFor();
  await viewer.back();
});

it("opens the download without a network, and says what is wrong with a broken or missing one", async () => {
  // Comes before the restart, so that the new app never has a network.
  env.platform.setOnline(false);
  await app.stop();
  app = await env.startApp();
  // The restarted app has a new page, and the old driver is bound to the former one.
  viewer = await ViewerDriver.attach(app.page);
  // Thumbnails as data URLs carry their own bytes and thus show without a network.
  await app.page.locator('li img[src^="data:image/jpeg"][data-loaded]').waitFor();
  await app.page.getByRole("link", { name: "Browse" }).click();
  await app.page.getByRole("heading", { name: /^You are offline/ }).waitFor();
  await viewer.goTo(`/viewer/${folder.projects[1].id}`);
  await app.page.getByText("You are offline and this project has not been downloaded.").waitFor();
  await shot(app.page, "viewer-offline");
  await viewer.button("Go Back").click();

  const [archive] = env.archives;
  const whole = readFileSync(archive);
  // From here the file changes between clicks on Retry, in turn no archive, no file, an archive
  // without its scene node and the whole one. Each try must therefore read the disk again.
  writeFileSync(archive, "no archive");
  await viewer.openDownload(sample.name);
  await app.page.getByText(/There is something wrong with your file/).waitFor();
  await shot(app.page, "viewer-broken");
  rmSync(archive);
  await viewer.button("Retry").click();
  await app.page.getByText(`Local project file missing: ${sample.id}.qelt3`).waitFor();
  writeFileSync(archive, await new BoxProject().pack(without("project")));
  await viewer.button("Retry").click();
  await app.page.getByText(/Loader could not find the scene node/).waitFor();
  writeFileSync(archive, whole);
  await viewer.button("Retry").click();
  await viewer.scene.waitFor();
  await expect.poll(coverage).toBeGreaterThan(0.01);
  // Drops the errors that the broken files caused on purpose.
  takeErrors();
  env.platform.setOnline(true);
});

// Begins with the scene that the test before left open.
it("offers a new start when the WebGL context is lost", async () => {
  await viewer.loseContext();
  await app.page.getByText("The graphics device stopped drawing this scene.").waitFor();
  await shot(app.page, "viewer-context-lost");
  await viewer.button("Retry").click();
  await viewer.scene.waitFor();
  await expect.poll(coverage).toBeGreaterThan(0.01);
  await viewer.back();
});

it("shows the project's share page in a plain browser", async () => {
  const args = ["--enable-unsafe-swiftshader"];
  // A null from the search becomes undefined, which makes Playwright use its own browser.
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined, args });
  const context = await browser.newContext();
  const page = await context.newPage();
  // The same server under another host name, which for the browser is another origin with separate
  // storage.
  await page.goto(env.platform.url.replace("127.0.0.1", "localhost"));
  await signIn(page, "ada");
  await page.getByText(workspace.name).waitFor();
  viewer = await ViewerDriver.attach(page);
  // The page is already loaded and goTo only changes the hash, so the app itself can still answer.
  await context.setOffline(true);
  await viewer.goTo(`/viewer/${sample.id}`);
  const screen = page.locator("[data-qelt-viewer-root]");
  await screen.getByText("You are offline and this project has not been downloaded.").waitFor();
  await context.setOffline(false);
  await page.getByText(sample.name).waitFor();
  // Collected only from here on, since the offline part above may log failed requests.
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  page.on("console", (message) => message.type() === "error" && errors.push(message.text()));
  await viewer.goTo(folderPath);
  await viewer.button(sample.name).click();
  const frame = page.frameLocator("#qelt-viewer-iframe");
  await frame.locator("body[data-scene-shown]").waitFor();
  await expect.poll(coverage).toBeGreaterThan(0.01);
  await shot(page, "viewer-plain-browser");
  const tab = await context.newPage();
  await tab.goto(page.url());
  await tab.getByText(sample.name).waitFor();
  await tab.frameLocator("#qelt-viewer-iframe").locator("body").waitFor();
  await tab.close();
  // The canvas is inside the iframe here, where the driver's default, the page, would not find it.
  await viewer.loseContext(frame);
  await frame.getByRole("link", { name: "Retry" }).waitFor();
  await viewer.back();
  await browser.close();
  expect(errors).toEqual([]);
});
