/*
 * Drives real browser pages that embed the viewer in a frame or an element, and checks what
 * visitors see and what the page's client gets back. One site serves the whole run, while nearly
 * every test opens a page of its own in the shared variable, from which the remote client takes
 * its target. A test must therefore assign the page before it calls the client. Callbacks given to
 * evaluate run in the browser and can't see the test's variables, so values go in as arguments and
 * come back as results. The last group puts shop forms around the viewer and checks that choices
 * travel both ways without echoes.
 */
import { readFileSync } from "node:fs";
import type { Page } from "playwright";
import { afterAll, afterEach, beforeAll, describe, expect, expectTypeOf, it } from "vitest";
import type { ApiMessage } from "../../engine/embed/messageProtocol";
import { SAMPLE_PROJECTS } from "../../localPlatform/sample/storedSamples";
import { uuidToShortId } from "../../shared/shortId";
import { launchWithNamedHosts } from "../namedHosts";
import {
  closePage,
  ELEMENT,
  FRAME,
  type HostGlobals,
  type HostSite,
  LAMP,
  remoteClient,
  startHostSite,
} from "./hostSite";
import { ShopScene } from "./shopScene";

/**
 * These globals exist only in the embedding page. Use them inside evaluate callbacks or in types;
 * reading them in the test process would throw.
 */
declare const viewer: HostGlobals["viewer"];
declare const QeltModelApi: HostGlobals["QeltModelApi"];

let site: HostSite;
let page: Page;
/**
 * Takes a function because the page is still unassigned here and changes from test to test.
 */
const api = remoteClient(() => page);
beforeAll(async () => {
  site = await startHostSite();
});
// The page is undefined until a test has opened one, for instance when the type test runs alone.
afterEach(() => page && closePage(page));
afterAll(() => site.close());

const DOCUMENTATION = readFileSync("docs/embedding.md", "utf8");
/**
 * Takes the first html block of the documentation. The s flag lets the dot cross line ends, and
 * the lazy group stops at the first closing fence.
 */
const [, EXAMPLE = ""] = /```html\n(.*?)```/s.exec(DOCUMENTATION) ?? [];

it.each([
  ["a frame", "127.0.0.1"],
  ["an element", "localhost"],
])("runs the example of the documentation in %s, on a page from %s", async (kind, host) => {
  const element = /`(<qelt-model .*?)`/.exec(DOCUMENTATION)?.[1] ?? "";
  // Only the frame's tag is swapped for the documented element; the script and everything else in
  // the example run as published.
  const example = EXAMPLE.replace(/<iframe.*?<\/iframe>/, (frame) => (kind === "a frame" ? frame : element));
  page = await site.visit(`${example}<style>#viewer { width: 48px; height: 36px }</style>`);
  // In the first case the host is replaced by itself. In the second the same server is opened as
  // localhost, which the browser treats as another origin.
  await page.goto(site.url.replace("127.0.0.1", host));
  await page.getByText(LAMP.name).waitFor({ timeout: 90_000 });
  // Dispatches the event directly, without Playwright's checks that the button is visible and can
  // be reached.
  await page.getByRole("button").dispatchEvent("click");
  await page.getByText("Added a Red Ball").waitFor();
});

it("shows projects on a shop's own site, which serves a copy of the script, in a frame and in an element", async () => {
  const [, policy = ""] = /```\n(script-src .*?)```/s.exec(DOCUMENTATION) ?? [];
  // The documented sources are tested, not a copy of them. "$&" puts the matched script-src back,
  // and the two sources added after it admit the shop's own /embed.js and the inline module.
  // Whatever else the policy does not name falls under default-src 'none'.
  const sources = `default-src 'none'; frame-src *; ${policy.replace("script-src", "$& 'self' 'unsafe-inline'")}`;
  // Module exports are not global, so they are assigned to the window, where the evaluate callback
  // below finds QeltModelApi.
  const script = `<meta http-equiv="Content-Security-Policy" content="${sources}">
<script type="module">import * as embed from "/embed.js"; Object.assign(window, embed);</script>`;
  // Both viewers stand on one page and need different ids, so the element's is changed from
  // "viewer" to "element".
  const markup =
    FRAME.replace("PLATFORM", "https://app.orbiden.example") + ELEMENT.replace("viewer", "element");
  const shops = new Map([["shop.example", (script + markup).replaceAll("PROJECT", LAMP.shortId)]]);
  // This browser belongs to the test alone, which closes it at the end.
  const browser = await launchWithNamedHosts(site.platformUrl, shops);
  page = await browser.newPage();
  const log: string[] = [];
  // Attached before the navigation, because the browser reports blocked sources while the page
  // loads.
  page.on("console", (message) => log.push(message.text()));
  await page.goto("https://shop.example/");
  const found = await page.evaluate(async ({ folderId, name }) => {
    const viewers = [new QeltModelApi("viewer"), new QeltModelApi("element")];
    await Promise.all(viewers.map((client) => client.init()));
    const names = viewers.map((client) => client.projectInfo?.projectName);
    return [...names, await viewers[0].getProjectUUID(folderId, name)];
  }, LAMP);
  // The frame and the element both report the project's name, and getProjectUUID answers with the
  // short id.
  expect(found).toEqual([LAMP.name, LAMP.name, LAMP.shortId]);
  expect(log.filter((text) => text.includes("Content Security Policy"))).toEqual([]);
  await browser.close();
});

// The compiler does the checking here: expectTypeOf has no effect when the test runs.
it("types the client's calls like the viewer's operations", () => {
  type Client = typeof viewer;
  expectTypeOf<Client["setFov"]>().toEqualTypeOf<(fov: number) => Promise<void>>();
  expectTypeOf<Client["getRayFromCoordinate"]>().parameters.toEqualTypeOf<[number, number]>();
  // A single name is a full argument list for selectObjects, but not for setPosition. That also
  // refuses a position without z, as the last of these three lines shows.
  expectTypeOf<["Red"]>().toExtend<Parameters<Client["selectObjects"]>>();
  expectTypeOf<["Red"]>().not.toExtend<Parameters<Client["setPosition"]>>();
  expectTypeOf<["Red", { x: 1; y: 2 }]>().not.toExtend<Parameters<Client["setPosition"]>>();
  expectTypeOf<Client["getObjects"]>().returns.resolves.items.toHaveProperty("children");
});

it("explains why it can't find a viewer", async () => {
  page = await site.open(
    '<div id="box"></div><img src="a"><img src="a"><iframe id="bad" src="/p/short"></iframe><iframe id="empty"></iframe>',
  );
  // Each client catches its own failure, so Promise.all collects all five messages in order
  // instead of rejecting with the first. The id "a" belongs to no element, but two images share it
  // as their src.
  const errors = await page.evaluate(() =>
    Promise.all(
      ["none", "box", "a", "bad", "empty"].map((id) =>
        new QeltModelApi(id).init().catch(({ message }) => message),
      ),
    ),
  );
  expect(errors).toEqual([
    'Element with id or src "none" does not exist',
    'Element with id or src "box" is not a Orbiden model',
    `We can't initialize with [src="a"] if there is more than one element with the same src, use id`,
    "Invalid base 62 Uuid",
    "The viewer's frame has no src.",
  ]);
  // This page's client was never initialized, and its call resolves to undefined rather than
  // rejecting.
  expect(await api.getObjects()).toBeUndefined();
});

it.each([
  ["a frame", FRAME],
  ["an element", ELEMENT],
])("says why the project of %s can't be shown", async (_, markup) => {
  page = await site.open(markup);
  // The route is set once the page is already open, so only the reload meets the 404. The reload
  // also discards the page's globals, which is why the client is loaded again.
  await page.route("**/shared_project/*", (route) => route.fulfill({ status: 404 }));
  await page.reload();
  await site.loadClient(page);
  await expect(api.init()).rejects.toThrow("Project is not published.");
  // Content in a frame needs a frame locator, whereas a plain locator looks into an element's open
  // shadow root.
  const shown = markup === FRAME ? page.frameLocator("#viewer") : page.locator("#viewer");
  await shown.getByText("This project could not be opened.").waitFor();
  await shown.getByRole("link", { name: markup === FRAME ? "Retry" : "Open in a new tab" }).waitFor();
});

it("leads from the frame of a private project to a tab where members can see it", async () => {
  // Takes the first restricted sample; without one the destructuring throws and the test fails
  // here.
  const [{ id }] = SAMPLE_PROJECTS.filter(({ view }) => view.restricted);
  page = await site.visit(EXAMPLE.replace("PROJECT", uuidToShortId(id)));
  await page.getByRole("status").getByText("Project is not published.").waitFor();
  const frame = page.frameLocator("#viewer");
  await frame.getByRole("heading", { name: "This project isn't open to everyone" }).waitFor();
  // Counting does not wait, so this is only meaningful after the heading above has appeared.
  expect(await frame.getByRole("link", { name: "Retry" }).count()).toBe(0);
  const link = frame.getByRole("link", { name: "Open in a new tab" });
  // The wait for the popup starts before the click, or the tab could open unnoticed.
  const [tab] = await Promise.all([page.waitForEvent("popup"), link.dispatchEvent("click")]);
  await tab.getByRole("link", { name: "Sign in" }).waitFor();
  await tab.close();
});

it.each([
  ["a frame", FRAME],
  ["an element", ELEMENT],
])("says that the device of %s has no WebGL", async (_, markup) => {
  page = await site.open(markup);
  // An init script takes effect with the next navigation, in frames too, hence the reload. A null
  // context is how a browser says that it can't provide one.
  await page.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  await page.reload();
  await site.loadClient(page);
  await expect(api.init()).rejects.toThrow("3D graphics (WebGL) are not available on this device.");
});

it("says why an element shows nothing on a page that refuses markup from strings", async () => {
  // Under this directive, assigning a plain string to a markup sink such as innerHTML throws an
  // error that names TrustedHTML. The test expects that error both from init and on show in the
  // element.
  const policy = "require-trusted-types-for 'script'";
  page = await site.visit(`<meta http-equiv="Content-Security-Policy" content="${policy}">${ELEMENT}`);
  await site.loadClient(page);
  await expect(api.init()).rejects.toThrow("TrustedHTML");
  await page.locator("#viewer").getByRole("alert").getByText("TrustedHTML").waitFor();
});

it("rests on a device without WebGL when no page frames it", async () => {
  // The empty page is only there to take the init script before the project is opened as a
  // top-level page.
  page = await site.visit("");
  await page.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  await page.goto(`${site.platformUrl}/p/${LAMP.shortId}`);
  await page.getByText("3D graphics (WebGL) are not available on this device.").waitFor();
  // A page without a parent is its own, and would answer itself for ever.
  const messages = await page.evaluate(async () => {
    const received: unknown[] = [];
    addEventListener("message", ({ data }) => received.push(data));
    for (const data of ["first", "last"]) {
      // Waits until each message has arrived, yielding between looks. An answer to "first" would
      // have time to show up before "last" and would then be an extra entry in the list.
      postMessage(data);
      while (!received.includes(data)) await new Promise((resolve) => setTimeout(resolve));
    }
    return received;
  });
  expect(messages).toEqual(["first", "last"]);
});

it("turns a ring in an element from the start, and replaces it by the cover's without a jump", async () => {
  page = await site.open("<style>:root { --muted: 210 40% 96% } qelt-model { width: 20px }</style>");
  const outcome = await page.evaluate(async (model) => {
    const element = document.createElement("qelt-model");
    element.setAttribute("model", model);
    document.body.append(element);
    const owners = new Set<string>();
    const looks = new Set<string>();
    // Looks once per frame until the cover fades. Sets keep the order of first insertion, so the
    // result tells who showed a ring and in which order.
    while (!element.shadowRoot?.querySelector(".cover.-hidden_opacity")) {
      const rings = [...(element.shadowRoot?.querySelectorAll(".spinner") ?? [])];
      const shown = rings.filter((ring) => ring.checkVisibility());
      // Two rings visible at once would be recorded as "element,cover", and a frame without any as
      // an empty entry. Either would break the expected list.
      owners.add(shown.map((ring) => (ring.closest(".cover") ? "cover" : "element")).join());
      for (const ring of shown) {
        const { x, y, width, height } = ring.getBoundingClientRect();
        // The start time fixes the phase of the turning: two rings that share it stand at the same
        // angle at any moment.
        const starts = ring.getAnimations().map(({ startTime }) => startTime);
        const { stroke } = getComputedStyle(ring.children[0]);
        looks.add([Math.round(x + width / 2), Math.round(y + height / 2), stroke, ...starts].join());
      }
      await new Promise(requestAnimationFrame);
    }
    return [[...owners], [...looks]];
  }, LAMP.shortId);
  // A single look means that centre, colour and phase stayed the same across the change of rings.
  // The x of 18 fits a ring centred in an element 20 pixels wide that starts 8 pixels from the
  // left.
  expect(outcome).toEqual([["element", "cover"], ["18,208,rgb(112, 112, 112),0"]]);
});

it("stops waiting for an element that has left the page", async () => {
  page = await site.open(ELEMENT);
  await page.route("**/shared_project/*", () => {}); // never answered
  await page.reload();
  await site.loadClient(page);
  // Deliberately not awaited: the project never arrives, so the call is still pending when the
  // element is removed.
  const initialized = api.init();
  await page.evaluate(() => document.getElementById("viewer")?.remove());
  await expect(initialized).rejects.toThrow("The viewer's element is not in the page.");
});

it("shows another project in the same element when its model changes, with the page's listeners", async () => {
  page = await site.open(ELEMENT);
  await api.init();
  // This box belongs to the first project. The empty object list further down shows that it did
  // not carry over to the second.
  await api.createBox({ name: "Box" });
  const other = SAMPLE_PROJECTS.find(({ id, view }) => id !== LAMP.id && !view.restricted);
  const shortId = uuidToShortId(other?.id ?? "");
  const outcome = await page.evaluate(async (model) => {
    const received: unknown[] = [];
    // Registered while the first project is shown, and never again, so the event awaited below
    // proves that the listener survived the change of model.
    await viewer.addEventListener("configurator_state_change", () => received.push("change"));
    const element = document.getElementById("viewer");
    // An invalid model is set and replaced at once. Its failure must not spoil the loading of the
    // valid one that follows.
    element?.setAttribute("model", "short");
    element?.setAttribute("model", model);
    await viewer.init();
    const objects = await viewer.getObjects();
    await viewer.createBox({ name: "Box" });
    for (const name of ["Oak", "Ash"]) await viewer.addOrEditMaterial("Box", { name });
    await viewer.setConfigurationState([{ object: "Box", active_material: "Oak" }]);
    // Polls without a limit of its own: if the event never comes, the test's timeout ends it.
    while (received.length === 0) await new Promise((resolve) => setTimeout(resolve, 50));
    return {
      objects,
      model: viewer.projectInfo?.modelIdBase62,
      canvases: element?.shadowRoot?.querySelectorAll("canvas").length,
    };
  }, shortId);
  // One canvas means that the former viewer was removed from the element and not merely covered.
  expect(outcome).toEqual({ objects: [], model: shortId, canvases: 1 });
});

it.each(["before", "after"])(
  "follows a frame to the project that Back restores, shown %s the page listens",
  async (order) => {
    page = await site.open(FRAME);
    const other = SAMPLE_PROJECTS.find(({ id, view }) => id !== LAMP.id && !view.restricted);
    const shortId = uuidToShortId(other?.id ?? "");
    /** Uses a new client, while the frame's former viewer may still answer. */
    const show = (project: string) =>
      page.evaluate(async (src) => {
        Object.assign(document.getElementById("viewer") ?? {}, { src });
        const client = new QeltModelApi("viewer");
        await client.init();
        return client.projectInfo?.modelIdBase62;
      }, `${site.platformUrl}/p/${project}`);
    // Moves the frame away from the project that the page's markup names, so that the two differ
    // when Back restores the page.
    expect(await show(shortId)).toBe(shortId);

    await page.goto("about:blank");
    // Returns as soon as the navigation is committed, without waiting for the page to load.
    // Otherwise the frame could already be finished in both cases.
    await page.goBack({ waitUntil: "commit" });
    // In the "before" case the scene is complete when the client arrives, so the client can't
    // count on hearing about the loading. In the other case nothing is waited for.
    if (order === "before") await page.frameLocator("#viewer").locator("[data-scene-shown]").waitFor();
    await site.loadClient(page);
    await api.init();
    expect([await page.evaluate(() => viewer.projectInfo?.modelIdBase62), await api.getObjects()]).toEqual([
      shortId,
      [],
    ]);
    // Switches there and back, with a new client each time, to show that answers from the former
    // viewer are not taken for the new one's.
    for (const project of [LAMP.shortId, shortId]) expect(await show(project)).toBe(project);
  },
);

it("gives an id to a frame whose URL has none", async () => {
  page = await site.open('<iframe id="viewer" src="PLATFORM/empty" width="48" height="36"></iframe>');
  const body = '<body><script type="module" src="/share.js"></script>';
  // Answers only a URL that already carries an apiId, so the frame gets its content only after the
  // client has added one.
  await page.route("**/empty?apiId=*", (route) => route.fulfill({ contentType: "text/html", body }));
  await api.init();
  expect(await page.getAttribute("#viewer", "src")).toMatch(/\?apiId=\d+-\d+-\d+-\d+$/);
  expect(await api.getFov()).toBe(35);
});

it.each([
  ["frames", FRAME],
  ["elements", ELEMENT],
])("keeps two %s of one project apart", async (_, markup) => {
  // Changes only the quoted id; both copies keep the same project.
  page = await site.open(markup + markup.replace('"viewer"', '"other"'));
  const outcome = await page.evaluate(async () => {
    const clients = [viewer, new QeltModelApi("other")];
    const events = [0, 0];
    await Promise.all(clients.map((client) => client.init()));
    let onChange = () => {};
    // The executor runs at once, so onChange already resolves the promise when the listeners are
    // added.
    const changed = new Promise<void>((resolve) => {
      onChange = resolve;
    });
    for (const [i, client] of clients.entries())
      await client.addEventListener("configurator_state_change", () => {
        events[i]++;
        onChange();
      });
    await viewer.createBox({ name: "Box", position: { x: 0, y: 0, z: 1e5 } });
    for (const name of ["Oak", "Ash"]) await viewer.addOrEditMaterial("Box", { name });
    await viewer.setConfigurationState([{ object: "Box", active_material: "Oak" }]);
    await changed; // the event follows with the next frame
    const objects = await Promise.all(clients.map(async (client) => (await client.getObjects()).length));
    return { events, objects };
  });
  // Both viewers show the same project, yet the box and the event reach only the client whose
  // viewer was changed.
  expect(outcome).toEqual({ events: [1, 0], objects: [1, 0] });
});

it("serves only well-formed requests of the parent, and the account only to a whitelisted page", async () => {
  page = await site.open(`${FRAME}<iframe id="stranger"></iframe>`, { domains: ["127.0.0.1"] });
  await api.init();
  const { replies, detached } = await page.evaluate(async (qelt_uuid) => {
    const replies: ApiMessage[] = [];
    // The raw requests share one id, which keeps their replies apart from those to the client's
    // own calls.
    addEventListener("message", ({ data }) => data.requestId === "raw" && replies.push(data));
    const request = { qelt_uuid, requestId: "raw", method: "createBox", ok: true };
    // These four must get no reply at all: two are no request objects, one is not marked ok, and
    // one names another project.
    const ignored = [null, "createBox", { ...request, ok: false }, { ...request, qelt_uuid: "other" }];
    // These are well formed and get an error each. The names inherited from Object.prototype must
    // not pass for operations, the number 7 is reported as an empty name, and setFov lacks its
    // data.
    const refused = ["copyLink", "constructor", "__proto__", 7, "setFov"].map((method) => ({
      ...request,
      method,
    }));
    for (const message of [...ignored, ...refused]) frames[0].postMessage(message, "*");
    // Runs in the second frame, so that the message's source is that frame and not the parent. The
    // request is otherwise valid, and would create a box if the source were not checked.
    Reflect.get(frames[1], "eval")(`parent.frames[0].postMessage(${JSON.stringify(request)}, "*")`);
    const image = new ArrayBuffer(4);
    await viewer.addTexture({ image, width: 1, height: 1 });
    // A transferred buffer is detached and has length 0 on the sending side; a copied one would
    // still have 4 bytes.
    return { replies, detached: image.byteLength === 0 };
  }, LAMP.id);
  // An unexpected success would show up as true among the messages.
  expect(replies.map(({ ok, error }) => ok || error)).toEqual([
    'Error processing event "copyLink": Event "copyLink" is not supposed to be sent to Zintara API.',
    'Error processing event "constructor": There is no such operation.',
    'Error processing event "__proto__": There is no such operation.',
    'Error processing event "": There is no such operation.',
    'Error processing event "setFov": Invalid request: data must be an object.',
  ]);
  // The empty list shows that neither the ignored createBox requests nor the one from the other
  // frame had an effect.
  expect([detached, await api.getObjects(), await api.getCurrentUser()]).toEqual([true, [], undefined]);
  expect(await api.getProjectState(await api.saveProjectState())).toEqual(await api.getProjectState());
});

describe("a shop", () => {
  const select = (id: string, ...keys: string[]) =>
    `<select id="${id}">${keys.map((key) => `<option>${key}</option>`).join("")}</select>`;
  // Both radio buttons are marked checked and share a name, so the browser keeps the last one:
  // Stool at the start.
  const radio = (key: string) => `<input type="radio" name="model" id="${key}" value="${key}" checked>`;
  // One label refers to its button by id and the other wraps it, so both ways of labelling are
  // covered.
  const PILLS = `${radio("Chair")}<label for="Chair">Chair</label><label>${radio("Stool")}Stool</label>`;
  const WOOD = select("wood", "Ash", "Oak");
  // Two options with the same values, so a value alone does not tell which of them is meant.
  const METALS = select("legs", "Steel", "Brass") + select("frame", "Steel", "Brass");

  /** The active variant and its material. */
  async function getShown(): Promise<string> {
    const state: Partial<Record<string, unknown>>[] = (await api.getConfigurationState()).map((record) => ({
      ...record,
    }));
    // Goes from the variant to the object it shows, then to that object's own record. With Model
    // showing Stool, and Stool having Ash, the result is "Stool in Ash".
    const variant = state.find((record) => record.variant)?.active_object;
    return `${variant} in ${state.find(({ object }) => object === variant)?.active_material}`;
  }

  async function openShop(markup: string): Promise<void> {
    page = await site.open(`<div>${FRAME}</div>${markup}`);
    await api.init();
    await api.importFiles(site.serve("shop.qelt3", await new ShopScene().pack()));
    // The cubes get the values that the legs and frame options offer, so that choosing Brass has
    // something to change.
    for (const cube of ["Red", "Green"]) {
      await api.addOrEditMaterial(cube, { name: "Steel" });
      await api.addOrEditMaterial(cube, { name: "Brass" }, false);
    }
  }

  const configure = () =>
    api.setConfigurationState([
      { variant: "Model", active_object: "Stool" },
      { object: "Stool", active_material: "Ash" },
      { object: "Chair", active_material: "Oak" }, // not shown, so not the shop's concern
    ]);
  const getChosen = (...ids: string[]) => Promise.all(ids.map((id) => page.inputValue(`#${id}`)));

  /** The cubes are no variants. What they show must not change the other option that has the same values. */
  async function chooseFrame(): Promise<void> {
    await page.selectOption("#frame", "Brass");
    // The choice reaches the viewer asynchronously, so the state is polled until the red cube has
    // the new material.
    await expect
      .poll(async () => JSON.stringify(await api.getConfigurationState()))
      .toMatch(/"Red","active_material":"Brass"/);
  }

  it("with a Webflow form follows the viewer, and the viewer follows it", async () => {
    const form = `<form class="w-commerce-commerceaddtocartform">${select("model", "Stool", "Chair")}${WOOD}${METALS}</form>`;
    await openShop(`<h1 id="product">${LAMP.name}</h1>${form}`);
    await api.setWebflowEcommerce(LAMP.folderId, "product", { separator: "/" });
    // With "/" as the separator, the form's option Ash has selected the material Ash/Matte.
    // Setting up the shop applied the form's initial choices.
    expect(await getShown()).toBe("Stool in Ash/Matte");
    await page.selectOption("#model", "Chair");
    await page.selectOption("#wood", "Oak");
    await expect.poll(getShown).toBe("Chair in Oak/Matte");
    // From here on each change event on the page leaves one hr behind, which makes the events
    // countable.
    await page.evaluate(() =>
      document.addEventListener("change", () => document.body.append(document.createElement("hr"))),
    );
    await chooseFrame();
    // Ten round trips to the viewer give a repeated choice time to appear before the count.
    for (let i = 0; i < 10; i++) await api.getConfigurationState();
    expect(await page.locator("hr").count()).toBe(1); // the shop repeats no choice of its own
    await configure();
    await expect.poll(() => getChosen("model", "wood")).toEqual(["Stool", "Ash"]);
    // The cubes show Brass because of the frame option, and legs must not take that over although
    // it offers Brass too.
    expect(await getChosen("legs", "frame")).toEqual(["Steel", "Brass"]);
    // The viewer was set to plain Ash. Had the form sent its updated choice back, this would be
    // Ash/Matte again.
    expect(await getShown()).toBe("Stool in Ash");
  });

  it("with Shopify pickers does so too, also after the theme has replaced them", async () => {
    await openShop(
      `<main><variant-selects><fieldset>${PILLS}</fieldset>${WOOD}${METALS}</variant-selects></main>`,
    );
    await api.setShopify(LAMP.folderId, LAMP.name, "/");
    expect(await getShown()).toBe("Stool in Ash/Matte");
    // Cloning does not copy event listeners, so the choices below work only if the shop's link
    // does not depend on the original pickers.
    await page.locator("main").evaluate((main) => main.replaceChildren(main.children[0].cloneNode(true)));
    await page.check("#Chair");
    await page.selectOption("#wood", "Oak");
    await expect.poll(getShown).toBe("Chair in Oak/Matte");
    await chooseFrame();
    await configure();
    await expect.poll(() => page.isChecked("#Stool")).toBe(true);
    expect(await getChosen("wood", "legs", "frame")).toEqual(["Ash", "Steel", "Brass"]);
    expect(await getShown()).toBe("Stool in Ash");
  });

  it.each([
    ["a frame of another project", FRAME.replace("PROJECT", "none")],
    ["an empty frame", '<iframe id="viewer"></iframe>'],
    ["a blank frame", '<iframe id="viewer" src="about:blank"></iframe>'],
  ])("loads the product's project into %s, and drops that of a product without one", async (_, frame) => {
    // The three cases differ in what the client finds at first: the address of another project, no
    // src at all, or a blank page.
    page = await site.open(`<div id="container">${frame}</div>`);
    await api.setShopify(LAMP.folderId, LAMP.name);
    expect(await page.getAttribute("#viewer", "src")).toBe(`${site.platformUrl}/p/${LAMP.shortId}`);
    await api.setShopify(LAMP.folderId, "Gift card");
    // A product without a project takes the element around the frame away too, not just the frame.
    expect(await page.locator("#container").count()).toBe(0);
  });

  it("keeps the page around a frame without a container", async () => {
    // Here the frame lies directly beside the shop's own content, so removing its parent would
    // take the heading with it.
    page = await site.open(`<h1>Shop</h1>${FRAME}`);
    await api.setShopify(LAMP.folderId, "Gift card");
    expect(await page.locator("h1").count()).toBe(1);
    expect(await page.locator("#viewer").count()).toBe(0);
  });
});
