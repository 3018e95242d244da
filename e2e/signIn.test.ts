import { type Browser, chromium, type Page } from "playwright";
import { afterAll, beforeAll, expect, it } from "vitest";
import { SAMPLE_PASSWORD } from "../localPlatform/sample/accounts";
import { findChromium } from "../scripts/chromium.mjs";
import { GRAPHQL_PATH } from "../shared/auth/urls";
import type { DesktopApp } from "./desktopApp";
import { shot, signIn, TestEnvironment } from "./testEnvironment";

let env: TestEnvironment;
let app: DesktopApp;
/** The user's own browser, which knows nothing of the app. */
let browser: Browser;

beforeAll(async () => {
  env = await TestEnvironment.open();
  const ignoreDefaultArgs = ["--disable-back-forward-cache"]; // users' browsers keep the pages that they leave
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined, ignoreDefaultArgs });
  app = await env.startApp();
});
afterAll(async () => {
  await browser.close();
  await env.close();
});

const button = (name: string | RegExp) => app.page.getByRole("button", { name });
const arrive = () => app.page.getByText("Northlight Studio").waitFor();

/** Signs in on a page of the website, which then redirects to its `next` URL. */
async function signInOnWebsite(website: Page, name: string): Promise<void> {
  await website.getByLabel("Email").fill(`${name}@orbiden.example`);
  await website.getByLabel("Password").fill(SAMPLE_PASSWORD);
  await website.getByRole("button", { name: "Sign in" }).click();
}

async function signOut(): Promise<void> {
  await app.page.locator("[aria-haspopup=menu]").click();
  await app.page.getByText("Sign Out", { exact: true }).click();
  await app.page.getByRole("alertdialog").getByRole("button", { name: "Sign out" }).click();
  await app.page.getByText("Welcome to Orbiden").waitFor();
}

it("signs in by e-mail and out again", async () => {
  await shot(app.page, "sign-in");
  await signIn(app.page, "ada");
  await arrive();
  await signOut();
});

it("ends running downloads at sign-out", async () => {
  await signIn(app.page, "ada");
  await button("Northlight Studio").click();
  await button("Lighting").click();
  const restore = env.platform.injectFault("/shared_project/", "hang");
  await button("Download project").first().click();
  const url = "https://public.orbiden.example/shared_project/any";
  const download = app.page.evaluate((url) => desktopApi.files.downloadProject("p1", url).catch(String), url);
  await signOut();
  expect(await download).toMatch(/aborted/);
  restore();

  await signIn(app.page, "ada");
  await button("Northlight Studio").click();
  await button("Lighting").click();
  await button("Download project").first().waitFor();
  expect([await button("Downloading…").count(), env.registry, env.archives]).toEqual([0, [], []]);
  await signOut();
});

it("signs in on the website and receives the deep link through a second instance", async () => {
  await button("Use single sign-on").click();
  await app.page.getByText("Complete this in the browser, then return here.").waitFor();
  await shot(app.page, "sign-in-waiting");
  await expect.poll(() => app.opened.length).toBe(1);

  const website = await browser.newPage();
  const link = new Promise<string>((found) => {
    website.on("request", (request) => request.url().startsWith("orbiden-manager:") && found(request.url()));
  });
  await website.goto(app.opened[0]);
  await shot(website, "website-sign-in");
  await signInOnWebsite(website, "sven");

  expect(await env.startAgain(await link)).toBe(0);
  await arrive();
  await signOut();
});

it("says why a sign-in failed when the deep link starts the app", async () => {
  await app.stop();
  app = await env.startApp("orbiden-manager://auth/callback?error=consent_required");
  await app.page
    .getByText("You have to accept the terms of use and the privacy policy to continue.")
    .waitFor();
});

/** What each account has to do before it gets in. */
const gates: Record<string, () => Promise<void>> = {
  nils: async () => {
    await app.page.getByText("One more step").waitFor();
    for (const box of await app.page.getByRole("checkbox").all()) await box.check();
    await button("Accept and continue").click();
  },
  olga: async () => {
    await app.page.getByText("Review our updated policies").waitFor();
    await app.page.getByRole("checkbox").check();
    await button("Accept and continue").click();
  },
  pia: async () => {
    await app.page.getByText("Complete your profile").waitFor();
    await app.page.getByLabel("What kind of work do you do?").selectOption("Research");
    await button("Save and continue").click();
  },
  vera: async () => {
    await app.page.getByText("Verify your email").waitFor();
    const inbox = await browser.newPage();
    await inbox.goto(`${env.platform.url}/letters/`);
    await inbox
      .getByRole("link", { name: /confirm|verify/i })
      .first()
      .click();
    await button("I've verified my email").click();
  },
  hugo: async () => {
    const before = app.opened.length;
    await button("Continue on orbiden.example").click();
    await expect.poll(() => app.opened.length).toBe(before + 1);
    const website = await browser.newPage();
    await website.goto(app.opened[before]);
    await signInOnWebsite(website, "ada");
    await website.getByText("All done").waitFor();
    await shot(website, "gate-done");
    await website.getByRole("link", { name: "Use another account" }).click();
    await signInOnWebsite(website, "hugo");
    await website.getByLabel("Country").selectOption("Norway");
    await website.getByRole("button", { name: "Save and continue" }).click();
    await website.getByText("All done").waitFor();
    await button("I've finished").click();
  },
};

it.each(Object.keys(gates))("holds %s at a gate until it is passed", async (name) => {
  await signIn(app.page, name);
  await button("Sign in with a different account").waitFor();
  await shot(app.page, `gate-${name}`);
  await gates[name]();
  await arrive();
  await signOut();
});

it("goes back in the browser to the current list of projects, and after a sign-out to none", async () => {
  const page = await browser.newPage({ baseURL: env.platform.url.replace("127.0.0.1", "localhost") });
  // Playwright's own `goBack` misses pages that are restored. The call must return before the page goes.
  const goBack = () => page.evaluate(() => void setTimeout(() => history.back()));
  await page.goto("/dashboard/");
  await page.getByLabel("Email").fill("ada@orbiden.example");
  await page.getByLabel("Password").fill("wrong");
  await page.getByRole("button", { name: "Sign in" }).click();
  await page.getByText("That password isn't right.").waitFor();
  await page.getByRole("link", { name: "Privacy Policy" }).click();
  await page.waitForURL("**/privacy-policy/");
  await goBack();
  await page.waitForURL("**/login/?next=*");
  await signInOnWebsite(page, "ada");
  const project = page.locator("h2:text('Saved') + ul a");
  const id = new URL((await project.getAttribute("href"))!, page.url()).searchParams.get("project");
  await page.getByRole("link", { name: "Privacy Policy" }).click();
  await page.waitForURL("**/privacy-policy/");
  const query = `mutation { updateProject(id: "${id}", name: "Renamed") { id } }`;
  await page.request.post(GRAPHQL_PATH, { data: { query } });
  await goBack();
  await page.getByRole("link", { name: "Renamed" }).waitFor();

  await page.getByRole("link", { name: "Open in the browser" }).click();
  await page.getByText("Northlight Studio").waitFor();
  await page.goto("/dashboard/");
  await page.getByRole("button", { name: "Sign out" }).click();
  await page.waitForURL("**/login/");
  await goBack();
  await page.waitForURL("**/login/?next=*");
  await goBack();
  await page.getByText("Welcome to Orbiden").waitFor();
  await page.close();
});
