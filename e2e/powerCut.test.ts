/*
 * Imitates a power cut in the desktop app: the app is killed, and the browser's local storage is
 * put back to an older copy while the rest of the home folder stays as it is. The test checks that
 * downloads and the signed-in user outlast this, even when the copy knows another user or none.
 */
import { cpSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type DesktopApp, userDataIn } from "./desktopApp";
import { signIn, TestEnvironment } from "./testEnvironment";

let env: TestEnvironment;
let app: DesktopApp;
/** What the browser keeps for the page, and writes several seconds late. */
let pageStorage: string;

beforeAll(async () => {
  env = await TestEnvironment.open();
  pageStorage = join(userDataIn(env.home), "chromium/Default/Local Storage");
  app = await env.startApp();
});
afterAll(() => env.close());

const arrive = () => app.page.getByText("Northlight Studio").waitFor();

async function copyPageStorage(name: string): Promise<void> {
  // Stopped first, so that the storage isn't copied while the app writes to it. The restart
  // replaces `app`, which is why helpers read the variable anew.
  await app.stop();
  cpSync(pageStorage, join(env.home, name), { recursive: true });
  app = await env.startApp();
}

/** Kills the app, and loses what the browser has stored since the copy. */
async function cutPower(copy: string): Promise<void> {
  await app.kill();
  // Copying onto the existing folder would leave newer files in place.
  rmSync(pageStorage, { recursive: true });
  cpSync(join(env.home, copy), pageStorage, { recursive: true });
}

it("keeps a new user's downloads, and opens them without a network, after a power cut", async () => {
  await copyPageStorage("nobody");
  await signIn(app.page, "edda");
  await arrive();
  await copyPageStorage("edda");
  await app.page.locator("[aria-haspopup=menu]").click();
  await app.page.getByText("Sign Out", { exact: true }).click();
  await app.page.getByRole("alertdialog").getByRole("button", { name: "Sign out" }).click();
  await signIn(app.page, "ada");
  await app.page.getByRole("button", { name: "Northlight Studio" }).click();
  await app.page.getByRole("button", { name: "Lighting" }).click();
  await app.page.getByRole("button", { name: "Download project" }).first().click();
  await expect.poll(() => env.registry.length, { timeout: 60_000 }).toBe(1);
  const [{ name }] = env.registry;

  await cutPower("edda");
  app = await env.startApp();
  await arrive();
  expect([env.registry.length, env.archives.length]).toEqual([1, 1]);

  // This copy is older than any sign-in and the platform is offline, so the project and the user's
  // name have to come from what the app itself has stored.
  await cutPower("nobody");
  env.platform.setOnline(false);
  app = await env.startApp();
  await app.page.getByText(name).waitFor();
  await app.page.getByText("Ada Lind").waitFor();
});
