import { readFileSync } from "node:fs";
import { strFromU8, unzipSync } from "fflate";
import { chromium } from "playwright";
import { afterAll, beforeAll, expect, it } from "vitest";
import { findChromium } from "../scripts/chromium.mjs";
import type { DesktopApp } from "./desktopApp";
import { shot, signIn, TestEnvironment } from "./testEnvironment";

let env: TestEnvironment;
let app: DesktopApp;

beforeAll(async () => {
  env = await TestEnvironment.open();
  app = await env.startApp();
  await signIn(app.page, "ada");
  await app.page.getByText("Northlight Studio").waitFor();
});
afterAll(() => env.close());

const site = "https://www.orbiden.example";

it.each([
  ["p1", "ftp://a.example/x", "Refusing to download from a non-http(s) URL"],
  ["p1", "http://169.254.169.254/latest", "Refusing to download from a loopback or private host"],
  ["a/b", `${site}/x`, "Refusing a project id that is not a bare identifier"],
  ["p1", `${site}/missing`, "Download failed: 404 www.orbiden.example/missing"],
  ["p1", `${site}/refused?sig=secret`, "Download failed: 403 www.orbiden.example/refused"],
  ["p1", `${site}/broken`, "Download failed: 500 www.orbiden.example/broken"],
  ["p1", `${site}/hosted/page.css`, "Downloaded payload is not a valid .qelt3 archive (expected ZIP header)"],
])("refuses to download %s from %s", async (id, url, message) => {
  const undo = [env.platform.injectFault("/refused", 403), env.platform.injectFault("/broken", 500)];
  const outcome = await app.page.evaluate(
    ([id, url]) => desktopApi.files.downloadProject(id, url).catch((error) => String(error)),
    [id, url],
  );
  for (const restore of undo) restore();
  expect(outcome).toContain(message);
  expect(outcome).not.toContain("secret");
  expect([env.registry, env.archives]).toEqual([[], []]);
});

it("keeps every archive and the list whole when it is killed during downloads", async () => {
  const moments = [
    ["Northlight Studio", "Sound", 0],
    ["Northlight Studio", "Lighting", 10],
    ["Fjell Goods", "Kitchen and table", 30],
    ["Fjell Goods", "On the move", 80],
  ] as const;
  for (const [workspace, folder, delay] of moments) {
    await app.page.getByRole("button", { name: workspace }).click();
    await app.page.getByRole("button", { name: folder }).click();
    const buttons = app.page.getByRole("button", { name: "Download project" });
    await buttons.first().waitFor();
    await buttons.evaluateAll((all) => {
      for (const button of all) (button as HTMLButtonElement).click();
    });
    await new Promise((resolve) => setTimeout(resolve, delay));
    await app.kill();

    for (const archive of env.archives) {
      for (const [name, bytes] of Object.entries(unzipSync(readFileSync(archive)))) {
        if (/^nodes\/./.test(name)) JSON.parse(strFromU8(bytes));
      }
    }
    for (const { localFilePath } of env.registry) expect(env.archives).toContain(localFilePath);

    app = await env.startApp();
    await app.page.getByText("Northlight Studio").waitFor();
  }
});

it("opens the same page in a plain browser", async () => {
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  const page = await browser.newPage();
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  await page.goto(env.platform.url.replace("127.0.0.1", "localhost"));
  await signIn(page, "ada");
  await page.getByRole("button", { name: "Fjell Goods" }).click();
  await page.getByRole("button", { name: "Watches" }).click();
  const picture = page.getByRole("listitem").locator("img");
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  await shot(page, "plain-browser");
  await browser.close();
  expect(errors).toEqual([]);
});
