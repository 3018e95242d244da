/*
 * Follows a model through the web preview: it is dropped on the page, saved, renamed and shared,
 * then opened by a visitor and downloaded in the desktop app. The tests run in order and share
 * `env`, `browser`, `page` and `link`. The first one saves "Chair.v2", a later one renames it to
 * "Stool", and the app then looks for it under that name. Tests that need another user or device
 * open a page in a context of their own, which leaves the sign-in of `page` alone.
 */
import { type Browser, type BrowserContextOptions, devices, type Page, type Request } from "playwright";
import { afterAll, beforeAll, expect, it } from "vitest";
import { SAMPLE_PASSWORD } from "../localPlatform/sample/accounts";
import { WORKSPACES } from "../localPlatform/sample/workspaces";
import { PRODUCTION_ORIGIN } from "../shared/auth/urls";
import { uuidToShortId } from "../shared/shortId";
import { launchWithNamedHosts } from "./namedHosts";
import { shot, signIn, TestEnvironment } from "./testEnvironment";
import { ViewerDriver } from "./viewerDriver";

const [workspace] = WORKSPACES;
/** The model is saved in another folder than the one that is offered first. */
const folder = workspace.folders[1];
const viewport = { width: 640, height: 400 };

let env: TestEnvironment;
let browser: Browser;
let page: Page;
let link: string;

const launch = () => launchWithNamedHosts(env.platform.url);

/**
 * Each page gets a new context, with cookies and storage of its own. The options come last, so a
 * caller can replace the base URL or the viewport.
 */
const newPage = async (options: BrowserContextOptions = {}) =>
  (await browser.newContext({ baseURL: PRODUCTION_ORIGIN, viewport, ...options })).newPage();

/** In a tab of its own. */
async function signInTo(page: Page, name: string): Promise<void> {
  // The tab shares its cookies with the given page, which stays where it is and isn't told of the
  // new session.
  const tab = await page.context().newPage();
  await tab.goto("/login-email/");
  await tab.getByLabel("Email").fill(`${name}@orbiden.example`);
  await tab.getByLabel("Password").fill(SAMPLE_PASSWORD);
  await tab.getByRole("button", { name: "Sign in" }).click();
  await tab.getByRole("heading", { name: "Hello" }).waitFor();
  await tab.close();
}
const button = (name: string) => page.getByRole("button", { name, exact: true });

/** An orange tetrahedron. */
function buildGlb(): number[] {
  const corners = [
    [0, 1, 0],
    [-0.6, 0, 0.4],
    [0.6, 0, 0.4],
    [0, 0, -0.6],
  ];
  // Four triangles with three corners each make 12 positions. At three floats of four bytes that
  // is 144 bytes, without an index buffer.
  const positions = Buffer.from(
    new Float32Array([0, 1, 2, 0, 2, 3, 0, 3, 1, 1, 3, 2].flatMap((i) => corners[i])).buffer,
  );
  // The count and the limits of the accessor have to match the corners above: y runs from 0 to 1,
  // z from -0.6 to 0.4. The image is named but not packed, which makes the page report "paint.jpg"
  // as missing.
  const json = JSON.stringify({
    asset: { version: "2.0" },
    scenes: [{ nodes: [0] }],
    nodes: [{ name: "Seat", mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    materials: [
      {
        name: "Orange paint",
        pbrMetallicRoughness: {
          baseColorFactor: [0.9, 0.25, 0.05, 1],
          baseColorTexture: { index: 0 },
          metallicFactor: 0,
        },
      },
    ],
    textures: [{ source: 0 }],
    images: [{ uri: "paint.jpg" }],
    accessors: [
      {
        bufferView: 0,
        componentType: 5126,
        count: 12,
        type: "VEC3",
        min: [-0.6, 0, -0.6],
        max: [0.6, 1, 0.4],
      },
    ],
    bufferViews: [{ buffer: 0, byteLength: positions.length }],
    buffers: [{ byteLength: positions.length }],
  });
  const words = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);
  // A chunk's length must be a multiple of four, so spaces fill up the JSON: 613 characters become
  // 616, and 616 stay 616. The text is plain ASCII, so characters and bytes count the same.
  const text = Buffer.from(json.padEnd((json.length + 3) & ~3));
  const chunks = Buffer.concat([
    words(text.length, 0x4e4f534a),
    text,
    words(positions.length, 0x4e4942),
    positions,
  ]);
  // The total length includes the file's header of 12 bytes; the headers of the chunks are already
  // in `chunks`. The result is a plain list of numbers, since it has to be passed into the page.
  return [...words(0x46546c67, 2, 12 + chunks.length), ...chunks];
}

/** Drops a file in the middle of the page, or moves it there. Returns who would then take it. */
const drop = (name: string, type = "drop") =>
  page.evaluate(
    ({ name, type, bytes }) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File([new Uint8Array(bytes)], name));
      // Without a real drag, it couldn't be changed.
      Object.defineProperty(dataTransfer, "dropEffect", { value: "copy", writable: true });
      const middle = [innerWidth / 2, innerHeight / 2] as const;
      const element = document.elementFromPoint(...middle)!;
      // For a point over a shadow tree, the document returns only its host, so the element inside
      // is looked up there.
      const target = element.shadowRoot?.elementFromPoint(...middle) ?? element;
      const options = { dataTransfer, cancelable: true, bubbles: true, composed: true };
      // `dispatchEvent` returns true when no listener has cancelled the event, and then the
      // browser would handle the file itself.
      if (target.dispatchEvent(new DragEvent(type, options))) return "browser";
      // The page has cancelled the event. It takes the file if it left the effect at "copy", and
      // refuses it if it set another one.
      return dataTransfer.dropEffect === "copy" ? "page" : "nobody";
    },
    { name, type, bytes: buildGlb() },
  );

/**
 * Replaces the shared `page`. The clipboard permissions let a later test read the link that the
 * page copies.
 */
async function openPage(options?: BrowserContextOptions): Promise<void> {
  page = await newPage({ permissions: ["clipboard-read", "clipboard-write"], ...options });
  page.setDefaultTimeout(60_000);
  await signInTo(page, "ada");
}

beforeAll(async () => {
  env = await TestEnvironment.open();
  browser = await launch();
  await openPage();
});
afterAll(async () => {
  await browser.close();
  await env.close();
});

it("reports a failed save, and saves the model once when it is dropped again", async () => {
  await page.goto(`/preview/?folder=${WORKSPACES[1].folders[0].id}`);
  // A handle stays with this very element, where a locator would search again. The click below
  // therefore works only if choosing a folder leaves the element in the page.
  const browse = await page.getByText("Select click to browse").elementHandle();
  await page.getByLabel("Save to the folder").selectOption(folder.name);
  // The wait has to start before the click, or the event could be missed.
  await Promise.all([page.waitForEvent("filechooser"), browse?.click()]);
  expect(await page.locator("#destination option:checked").textContent()).toBe(folder.name);
  await shot(page, "preview-upload");
  expect(await drop("Chair.dae", "dragenter")).toBe("page"); // or the browser opens a file that is dropped quickly
  await drop("Chair.dae"); // accepted, but the engine has no reader for it
  await page.getByText("Try this file in Kavrel").waitFor();
  await button("Cancel").click();
  // Uploads are refused with 403 until `repair` is called.
  const repair = env.platform.injectFault("/upload/", 403);
  // The name has a second dot and an extension in capitals. Just the extension is dropped, so the
  // project is called "Chair.v2".
  await drop("Chair.v2.GLB");
  await page.getByText("Your role in this workspace doesn't allow saving projects.").waitFor();
  await shot(page, "preview-failed");
  await page.keyboard.press("Escape");
  await page.keyboard.press("Enter");
  await page.getByText("Drop files here").waitFor();

  repair();
  await drop("Chair.v2.GLB");
  expect(await drop("Stool.glb")).toBe("nobody"); // while the first is being read
  await page.getByText("paint.jpg").waitFor(); // which the model refers to
  await shot(page, "preview-missing-file");
  await button("Close").click();
  await button("Chair.v2").waitFor();
  // Once a model is open, the page takes no further files.
  expect(await drop("Stool.glb", "dragover")).toBe("nobody");
  expect(await page.getByLabel("Save to the folder").isVisible()).toBe(false);
  // Asks the platform for the names of the models and materials in the library. The pattern below
  // takes "Orange paint" with any ending, so a numbered second copy would show up in the list and
  // fail the comparison.
  const names: string[] = await page.evaluate(async () => {
    const query = "{ allNodes(filters: { category: { values: [model, material] } }) { name } }";
    const headers = { "Content-Type": "application/json" };
    const request = { method: "POST", headers, body: JSON.stringify({ query }) };
    const { data } = await (await fetch("/api/qelt-resources/v1/graphql", request)).json();
    return data.allNodes.map(({ name }: { name: string }) => name);
  });
  // What the first try had left in the library would make the second one number its names.
  expect(names.filter((name) => /^(Seat$|Orange paint)/.test(name)).sort()).toEqual(["Orange paint", "Seat"]);
});

it("says that the device has no WebGL", async () => {
  // The sign-in is copied to a separate context, so that the changed `getContext` doesn't reach
  // the shared page.
  const plain = await newPage({ storageState: await page.context().storageState() });
  // Runs before the page's own scripts, which therefore never get a drawing context.
  await plain.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  await plain.goto("/preview/");
  await plain.getByText("3D graphics (WebGL) are not available on this device.").waitFor();
  await plain.close();
});

it("follows the user who has signed in on another page", async () => {
  const shared = await newPage();
  await signInTo(shared, "ada");
  await shared.goto("/dashboard/");
  await shared.getByRole("link", { name: "Kelda kettle" }).click();
  await shared.getByRole("button", { name: "Share" }).click();
  const getUser = () => shared.locator("html").getAttribute("data-user");
  const focus = () => shared.evaluate(() => window.dispatchEvent(new Event("focus")));
  const ada = await getUser();

  const isChange = (request: Request) => request.postData()?.includes("mutation") ?? false;
  // The promise's function runs at once, so `endChange` already resolves `ended` when the route is
  // set up.
  let endChange = () => {};
  const ended = new Promise<void>((resolve) => {
    endChange = resolve;
  });
  // Mutations are held back until `endChange` is called and then fail, while queries go through.
  // This keeps a change pending for as long as the test needs it.
  await shared.route(/graphql/, async (route) => {
    if (!isChange(route.request())) return route.continue();
    await ended;
    await route.abort();
  });
  const change = shared.waitForRequest(isChange);
  await shared.getByLabel("Who has access").selectOption("private");
  await change;
  await signInTo(shared, "edda");
  // The focus makes the page ask the platform again, and it gets an answer while the change is
  // still pending. It must not switch users yet, as a reload would cut the change off.
  await Promise.all([shared.waitForResponse(/graphql/), focus()]);
  expect(await getUser()).toBe(ada);
  // When the change has ended, even by failing, the page reloads for the new user.
  await Promise.all([shared.waitForEvent("load"), endChange()]);
  expect(await getUser()).not.toBe(ada);

  await signInTo(shared, "ada");
  // With no change pending, the focus alone is enough for a reload.
  await Promise.all([shared.waitForEvent("load"), focus()]);
  expect(await getUser()).toBe(ada);
  await shared.close();
});

it("leads back to a model that isn't shared yet", async () => {
  await button("Exit preview").click();
  await page.getByRole("link", { name: "Chair.v2" }).click();
  await button("Chair.v2").waitFor();
  await shot(page, "preview-unshared");
  await button("Chair.v2").click();
  // The second click of the double click must not take the focus from the name field that the
  // first one opens.
  await page.getByRole("menuitem", { name: "Rename" }).dblclick();
  expect(await page.locator("#project-name:focus").count()).toBe(1);
  await page.keyboard.press("Escape");

  await button("Chair.v2").click();
  const fullScreen = page.getByRole("menuitem", { name: "Full screen (new tab)" });
  // The listener for the new tab is set up before the click that opens it.
  const [tab] = await Promise.all([page.context().waitForEvent("page"), fullScreen.click()]);
  await tab.locator("[data-scene-shown=true]").waitFor({ timeout: 60_000 });
  await shot(tab, "preview-unshared-full-screen");
  await tab.close();
});

it("shows visitors in AR what the link shows, whatever the owner has chosen since", async () => {
  const owner = await newPage();
  let visits = 0;
  // Counts the page views that are logged. The test expects exactly one, although the owner visits
  // the dashboard and works in several dialogs.
  owner.on("request", (request) => request.url().includes("/log/pv/") && visits++);
  await signInTo(owner, "ada");
  await owner.goto("/dashboard/");
  await owner.getByRole("link", { name: "Kelda kettle" }).click();
  // The owner looks at the copper variant while sharing. The AR file must still hold the steel
  // one, which the link shows.
  await owner.getByTitle("Copper").filter({ visible: true }).first().click({ timeout: 60_000 });
  await owner.getByRole("button", { name: "Share" }).dblclick(); // the second click must not close the dialog
  await owner.getByRole("switch").click();
  await owner.getByRole("switch", { checked: true }).waitFor({ timeout: 60_000 });
  const id = new URL(owner.url()).searchParams.get("project");
  const { materials } = await owner.evaluate(async (url) => {
    const file = await (await fetch(url)).arrayBuffer();
    // In a GLB file the first chunk starts after the header of 12 bytes. Its length stands at byte
    // 12 and its type at 16, so the JSON begins at byte 20.
    const [size] = new Uint32Array(file, 12, 1);
    return JSON.parse(new TextDecoder().decode(new Uint8Array(file, 20, size)));
  }, `/ar/data/${id}/android/${id}.glb`);
  const names = materials.map(({ name }: { name: string }) => name);
  expect(names).toContain("Steel");
  expect(names).not.toContain("Copper");
  expect(visits).toBe(1);
  // A click in the corner, outside the dialog, closes it.
  await owner.mouse.click(9, 9);
  await owner.getByRole("dialog").waitFor({ state: "detached" });
  await owner.close();
});

it("shows a phone's visitor the same choices again after AR", async () => {
  const { id } = WORKSPACES[0].folders[0].projects[0];
  const phone = await newPage({ ...devices["Pixel 5"], deviceScaleFactor: 1 });
  await phone.goto(`/p/${uuidToShortId(id)}`);
  const plainUrl = phone.url();
  const rust = phone.getByTitle("Rust").filter({ visible: true });
  // Matches the "Rust" choice only while it is marked as active, so waiting for it checks the
  // selection.
  const chosen = rust.and(phone.locator(".-qelt-active"));
  const ar = phone.getByRole("button", { name: "AR button" });
  await rust.click();
  await chosen.waitFor();
  // Here AR opens as a page of its own. Coming back has to restore the choice that was made
  // before.
  await ar.click();
  await phone.waitForURL(/viewer-ar/);
  await phone.goBack();
  await chosen.waitFor();

  await phone.evaluate(() => {
    window.open = () => null; // some phones show AR over the page
  });
  // The address after the return holds the rust choice, and it is compared with later ones below.
  const rustUrl = phone.url();
  await phone.getByTitle("Moss").filter({ visible: true }).click();
  await phone.waitForURL(plainUrl); // it would lead others to the former choice
  await ar.click();
  // Opening AR puts the current choices in the address. Moss must give another address than rust,
  // and choosing rust again must lead to exactly the former one.
  await phone.waitForURL((url) => url.searchParams.has("config"));
  expect(phone.url()).not.toBe(rustUrl);
  await rust.click();
  await ar.click();
  await phone.waitForURL(rustUrl);
  await phone.close();
});

it("renames and shares it by keyboard, with AR, for a visitor without an account", async () => {
  await button("Chair.v2").press("Enter");
  await page.locator("[role=menuitem]:focus").waitFor();
  await shot(page, "preview-menu");
  await page.keyboard.press("Enter");
  const nameField = page.getByLabel("Edit project name");
  // An empty name isn't accepted: the field goes back to the old one.
  await nameField.fill("");
  await nameField.press("Enter");
  await expect.poll(() => nameField.inputValue()).toBe("Chair.v2");
  await page.locator("#project-name:focus").waitFor();
  // Typed into whatever has the focus, hence the wait above. The line break submits the name, and
  // the spaces around it are dropped.
  await page.keyboard.type(" Stool \n");
  await button("Stool").waitFor();

  await button("Share").press("Enter");
  const context = page.context();
  const cookies = await context.cookies();
  // Without its cookies the page acts as if the session had expired. Putting the same cookies back
  // stands for signing in on another page, after which sharing works without a reload.
  await context.clearCookies();
  await button("Share project").press("Enter");
  await page.getByText("Your session has expired. Sign in on another page").waitFor();
  await context.addCookies(cookies);
  await button("Share project").press("Enter");
  await button("Copy project link").waitFor();
  await page.getByRole("switch").press("Space");
  await page.getByRole("switch", { checked: true }).waitFor();
  await button("Copy project link").waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
  await shot(page, "preview-share");
  await button("Copy project link").press("Enter");
  await button("Link copied!").waitFor();
  link = await page.evaluate(() => navigator.clipboard.readText());
  // In a narrow window the close button moves to the left edge of the field, which the equal x
  // positions show.
  await page.setViewportSize({ width: 320, height: 460 });
  const [field, close] = [page.getByRole("combobox"), button("Close")];
  expect((await close.boundingBox())?.x).toBe((await field.boundingBox())?.x);
  await shot(page, "preview-narrow");
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await button("AR button").waitFor();
  await page.reload();
  await button("Stool").waitFor();
  // The owner's session and cache go with the browser, so the visitor starts with neither.
  await browser.close();

  browser = await launch();
  const visitor = await newPage({ viewport: { width: 320, height: 240 } });
  // Set up before the page is opened, because the view may be logged before the scene is shown.
  const pageView = visitor.waitForResponse(/\/log\/pv\/unloged\//, { timeout: 60_000 });
  // Holds back the viewer's script to see what a visitor gets on a slow connection. Finishing the
  // animation brings up the late message without waiting for its real time. After `continue` the
  // page has to load as usual and drop both the waiting state and the message.
  await visitor.route(/share\.js/, async (route) => {
    await shot(visitor, "preview-visitor-waiting");
    await visitor.locator("#problem").evaluate((problem) => problem.getAnimations()[0].finish());
    await visitor.getByText("This takes longer than usual.").waitFor();
    await shot(visitor, "preview-visitor-late");
    await route.continue();
  });
  await visitor.goto(link.replace("www", "app")); // where the app's own links lead
  expect((await pageView).ok()).toBe(true);
  await visitor.locator("[data-scene-shown=true]").waitFor({ timeout: 60_000 });
  expect(await visitor.locator(".waiting, #problem:not([hidden])").count()).toBe(0);
  expect(await visitor.title()).toContain("Stool");
  await shot(visitor, "preview-visitor");
  await visitor.close();
});

it("shows up in the app, which downloads it and opens it offline", async () => {
  const app = await env.startApp();
  await signIn(app.page, "ada");
  await app.page.getByText(workspace.name).waitFor();
  const viewer = await ViewerDriver.attach(app.page);
  await viewer.goTo(`/workspace/${workspace.id}/folder/${folder.id}`);
  // The button is searched within the list item of "Stool", since other projects may offer a
  // download too.
  await app.page
    .getByRole("listitem")
    .filter({ hasText: "Stool" })
    .getByRole("button", { name: /download/i })
    .click();
  await expect.poll(() => env.registry.length).toBe(1);
  expect(env.registry[0].thumbnailImage).toMatch(/^data:image\//);
  // From here on the model has to come from the download. The platform stays offline until the
  // next test turns it on again.
  env.platform.setOnline(false);
  await viewer.openDownload("Stool");
  await viewer.scene.waitFor({ timeout: 60_000 });
  await expect.poll(async () => (await viewer.measure()).coverage).toBeGreaterThan(0.01);
  await shot(app.page, "preview-offline");
});

it("saves a model again whose files the platform has lost since the browser has seen them", async () => {
  const upload = async () => {
    await page.goto("/preview/");
    await page.getByText("Select click to browse").waitFor();
    await drop("Lamp.glb");
    await button("Close").click(); // of the missing texture
    await button("Lamp").waitFor();
  };
  env.platform.setOnline(true);
  // The former `page` went with the browser that was closed, so a new one is opened here.
  await openPage({ baseURL: env.platform.url.replace("127.0.0.1", "localhost") }); // as a plain browser on this machine
  await upload();
  await page.reload();
  await button("Lamp").waitFor();
  // The platform forgets the uploaded files and the session, while the browser context keeps what
  // it has stored. The second upload of the same model must therefore send the files again instead
  // of relying on the first.
  env.platform.reset();
  await signInTo(page, "ada");
  await upload();
});
