/*
 * Takes the desktop app through browsing, searching, downloading, updating, starting offline and
 * removing, with screenshots along the way. The tests form one story and depend on their order:
 * they share an environment and an app signed in once, and each begins with the view and the
 * downloads that the one before it left. `restart` swaps the app but keeps the environment, so
 * stored data outlives it.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { connectAs } from "../engine/api/testing/platformClient";
import { SAMPLE_PROJECTS } from "../localPlatform/sample/storedSamples";
import { GRAPHQL_PATH, PRODUCTION_ORIGIN } from "../shared/auth/urls";
import type { DesktopApp } from "./desktopApp";
import { shot, signIn, TestEnvironment } from "./testEnvironment";

let env: TestEnvironment;
let app: DesktopApp;

beforeAll(async () => {
  env = await TestEnvironment.open();
  app = await env.startApp();
  await signIn(app.page, "ada");
});
afterAll(() => env.close());

/**
 * These are functions because `restart` puts another app with another page into `app`, and a
 * locator made earlier would still belong to the old page.
 */
const button = (name: string | RegExp) => app.page.getByRole("button", { name });
const link = (name: string | RegExp) => app.page.getByRole("link", { name });
/** The card that shows a project. */
const card = (name: string) => app.page.getByRole("listitem").filter({ hasText: name });

/** Makes the project's link show an older publication again. */
async function publishAnew(name: string): Promise<void> {
  // `toReversed` below copies the list, so the shared sample keeps its order: publications a, b
  // are sent as b, a.
  const { id, published } = SAMPLE_PROJECTS.find((project) => project.name === name)!;
  const query =
    "mutation ($id: UUID!, $published: [String!]) { updateProject(id: $id, published: $published) { id } }";
  const send = await connectAs(env.platform.url, "ada");
  const { errors } = await (
    await send(PRODUCTION_ORIGIN + GRAPHQL_PATH, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ query, variables: { id, published: published.toReversed() } }),
    })
  ).json();
  // GraphQL reports failures in the body, so a successful response alone wouldn't show that the
  // change was made.
  expect(errors).toBeUndefined();
}

async function restart(): Promise<void> {
  await app.stop();
  app = await env.startApp();
}

it("draws no title bar under the system's, and reserves the scrollbar's width", async () => {
  const layout = await app.page.getByRole("main").evaluate((main: HTMLElement) => {
    const width = main.clientWidth;
    // An element twice as high as the window forces `main` to scroll. If the scrollbar's space
    // weren't reserved, `clientWidth` would shrink and `shift` would exceed 0. The element is
    // removed again for the tests that follow.
    main.append(Object.assign(document.createElement("div"), { style: "height: 200vh" }));
    const shift = width - main.clientWidth;
    main.lastChild?.remove();
    // A page height of 0 means that the document itself has nothing to scroll.
    return { top: main.offsetTop, shift, pageHeight: document.documentElement.scrollHeight - innerHeight };
  });
  expect(layout).toEqual({ top: 0, shift: 0, pageHeight: 0 });
});

it("navigates from the workspaces to a folder's projects", async () => {
  const countPages = () => app.page.evaluate(() => history.length);
  const before = await countPages();
  await button("Northlight Studio").dblclick();
  await shot(app.page, "folders");
  // The double click may add one entry only, or going back would first lead to the same view.
  expect(await countPages()).toBe(before + 1);
  await button("Lighting").click();
  await app.page.getByText("Solveig table lamp").waitFor();
  await shot(app.page, "projects");
  expect(await app.page.locator("a[href^='#']").count()).toBe(0); // the browser would show the install path on hover
});

it("finds projects of a whole workspace", async () => {
  // The test before ended inside a folder, and this link leads back up to its workspace.
  await link("Northlight Studio").click();
  await app.page.getByPlaceholder("Search in this workspace").fill("leather");
  await app.page.getByText("Aria headphones").waitFor();
  await shot(app.page, "search");
  await app.page.getByPlaceholder("Search in this workspace").fill("nothing like it");
  await app.page.getByText("No matching projects.").waitFor();
  await shot(app.page, "search-empty");
  await button("Clear search").click();
  // Opens the folder in which the next test expects its project.
  await button("Sound").click();
});

it("downloads a project, offers its update and applies it", async () => {
  await card("Sonde speaker").getByRole("button", { name: "Download project" }).click();
  // Without `exact`, any longer text containing the word would match too.
  await card("Sonde speaker").getByText("Downloaded", { exact: true }).waitFor();
  // Remembers the entry as it was before the update, to compare its ids below.
  const [before] = env.registry;
  expect(env.archives).toEqual([before.localFilePath]);

  await publishAnew("Sonde speaker");
  await restart();
  await link("Downloads").click();
  await button("Update download").waitFor();
  await shot(app.page, "downloads-update");
  await button("Update download").click();
  // Once the registry names another shared project, the new publication has replaced the old one.
  await expect.poll(() => env.registry[0].sharedProjectId).not.toBe(before.sharedProjectId);
  // The pattern leaves the ending open, so the wait lasts until no button whose label contains
  // "Updat" remains.
  await button(/Updat/).waitFor({ state: "detached" });
  // The update keeps the entry's own id and adds no second entry.
  expect(env.registry.map(({ uuid }) => uuid)).toEqual([before.uuid]);
});

it("lists and opens what is downloaded when it starts without a network", async () => {
  await shot(app.page, "downloads");
  // Goes offline before the restart, so that the app has no network from its first moment.
  env.platform.setOnline(false);
  await restart();
  await app.page.getByText("Sonde speaker").waitFor();
  await shot(app.page, "offline-downloads");
  await link("Browse").click();
  await app.page
    .getByText("You are offline and workspaces, folders, and projects cannot be loaded.")
    .waitFor();
  await shot(app.page, "offline-browse");
  // Later tests need the network again. The workspaces must then appear without a click.
  env.platform.setOnline(true);
  await app.page.getByText("Northlight Studio").waitFor();
});

it("removes a download after asking", async () => {
  await link("Downloads").click();
  await button("Remove download").click();
  await shot(app.page, "remove");
  // Searches within the dialog, because the name "Remove" would also match the "Remove download"
  // button behind it.
  await app.page.getByRole("alertdialog").getByRole("button", { name: "Remove" }).click();
  await app.page.getByText("No downloaded projects yet").waitFor();
  // Both the entry and its archive have to go. Polling allows for the files changing later than
  // the view.
  await expect.poll(() => [env.registry, env.archives]).toEqual([[], []]);
  await shot(app.page, "downloads-empty");
});

it("fits a narrow window", async () => {
  const { page } = app;
  // The size isn't set back, so a test added after this one would run in the narrow window.
  await page.setViewportSize({ width: 420, height: 800 });
  await shot(page, "narrow-menu");
  await link("Browse").click();
  await button("Fjell Goods").click();
  await button("Kitchen and table").click();
  await app.page.getByText("Kelda kettle").waitFor();
  await shot(page, "narrow-projects");
  await button("Go back").click();
  await app.page.getByText("On the move").waitFor();
  await shot(page, "narrow-folders");
});
