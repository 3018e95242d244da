/*
 * Tests the embedding side of the viewer in a real browser. The first group checks how parameters
 * are read from the page's address or from an element's attributes. The others drive a whole
 * viewer through its API: loading, messages to the parent, events, saved states, clearing during
 * imports, and screenshots. Network and parent window are replaced by spies where a test needs
 * them.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { uuidToShortId } from "../../shared/shortId";
import { QeltEvent } from "../core/model/qeltEvent";
import { uuidToUuidBase62 } from "../core/uuid";
import { Variable } from "../expressions/variable";
import { InteractionAction } from "../interactions/model/interactionAction";
import { ref } from "../interactions/testing/testParts";
import { BooleanOperator } from "../modifiers/mesh/boolean/booleanOperator";
import { meshAt, wrap } from "../modifiers/testing/testModifiers";
import { box, glowing } from "../render/testing/testModels";
import { TestApp, toArchive } from "../viewer/testing/testApp";
import { colorName, TestScene } from "../viewer/testing/testScene";
import { findObjects } from "./lookups";
import { QeltSearchParams } from "./qeltSearchParams";

const ID = "f47ac10b-58cc-4372-a567-0e02b2c3d479";
/** Its short id lacks a digit. */
const SMALL = `00${ID.slice(2)}`;
/**
 * The tests rewrite the address of the page they run in. Without putting it back, a later test
 * would read the path of an earlier one.
 */
const pageUrl = location.href;
afterEach(() => {
  history.replaceState(null, "", pageUrl);
  vi.restoreAllMocks();
});

describe("the embed parameters", () => {
  const workspace = { id: "w", name: "Studio", picture: null };
  const settings = { whitelistingSettings: { domains: ["shop.example"] } };
  // Stands for the server's answer about a project. Of the published ids, the first one is
  // expected to be used.
  const info = {
    name: "Lamp",
    published: ["p2", "p1"],
    view: { access: "template" },
    settings,
    folder: { workspace },
  } as const;
  // The address has to be in place before the parameters are read, as they take it from the page.
  async function read(url: string, getInfo = async () => info) {
    history.replaceState(null, "", url);
    const parameters = new QeltSearchParams(getInfo, document);
    await parameters.getParamsFromURL();
    return parameters;
  }

  it("come from the query, and the project from the path", async () => {
    // The values cover the conversions: an empty string stays, "TRUE" counts as true in spite of
    // its case, and "0012" remains a string, since a number would lose its zeros.
    const flags = await read("/?model=&mode=upload&unsupported=TRUE&ar_only=false&config=0012&other=1");
    expect(flags).toMatchObject({
      model: "",
      mode: "upload",
      unsupported: true,
      ar_only: false,
      config: "0012",
    });
    // The project in the path wins over the `model` of the query.
    expect(await read(`/p/${uuidToUuidBase62(ID)}/x?model=other`)).toMatchObject({
      ...{ model: ID, published: "p2", ownerId: "w", settings: { domains: ["shop.example"] } },
      ...{ link: { access: "template" }, workspace: { uuid: "w", name: "Studio" } },
    });
    // The leading zeros of the id are lost in its short form and have to be filled in again.
    expect(await read(`/p/${uuidToShortId(SMALL)}`)).toMatchObject({ model: SMALL });
    await expect(read("/p/short")).rejects.toThrow("Invalid base 62 Uuid");
  });

  // The page's path looks like that of a project but holds no valid id. Reading it would fail as
  // "/p/short" does, so the result shows that only the attribute was used.
  it.each([ID, SMALL])("of an element don't depend on the path of its page (%s)", async (id) => {
    history.replaceState(null, "", "/p/red-shoes");
    const element = document.createElement("div");
    element.setAttribute("model", uuidToShortId(id));
    const parameters = new QeltSearchParams(
      async () => info,
      element.attachShadow({ mode: "open" }),
      element,
    );
    await parameters.getParamsFromURL();
    expect(parameters.model).toBe(id);
  });

  // The query tries to supply `settings` while the request for the real ones fails. The list has
  // to end up empty instead of coming from the address, and the model's id serves as the published
  // one.
  it("never take the allow list from the page", async () => {
    // Keeps the expected failure out of the test's output.
    vi.spyOn(console, "error").mockImplementation(() => {});
    const parameters = await read(`/?model=${ID}&settings=x`, () => Promise.reject(new Error("offline")));
    expect(parameters).toMatchObject({ published: ID, settings: { domains: [] } });
  });
});

// The steps build on each other: the project loaded first is the one that later gets events, is
// saved, restored and cleared.
it("reports that it is ready, imports URLs, and exchanges events and configurations with the scene", async () => {
  const scene = new TestScene();
  const [ping, pong] = [new QeltEvent("label"), new QeltEvent("labels")];
  for (const event of [ping, pong]) scene.library.qeltEventLibrary.add(event);
  scene.library.variableLibrary.add(new Variable({ name: "label", input: "0" }));
  const hide = new InteractionAction("VISIBILITY_HIDE", ref("PLUGIN", scene.red));
  // One incoming event causes both an outgoing event and a hidden object, so a single dispatch
  // tests both directions.
  scene.on("ON_EVENT", ref("EVENT", ping), new InteractionAction("SEND_EVENT", ref("EVENT", pong)), hide);
  const archive = await toArchive(scene);
  // Kept before the spy is installed; calling `fetch` inside the replacement would call the
  // replacement again.
  const realFetch = fetch;
  const request = vi.spyOn(window, "fetch").mockImplementation(async (url, init) => {
    // The address is compared with its query, so a loader that dropped "?v=1" would get the 404.
    if (String(url).startsWith("/files/"))
      return url === "/files/a.qelt3?v=1" ? new Response(archive) : new Response("", { status: 404 });
    return realFetch(url, init);
  });
  const post = vi.spyOn(window.parent, "postMessage").mockImplementation(() => {});

  const viewer = new TestApp({ attributes: { "api-id": "mine", url: "/files/a.qelt3?v=1" } });
  await viewer.app.loadProject();
  const { api, library } = viewer.app;
  // The match also fixes the number and order of the messages: the current format first, then the
  // older one.
  expect(post.mock.calls.map(([message]) => message)).toMatchObject([
    { qelt_uuid: "mine", requestId: "qelt-api-ready", method: "isReady", ok: true },
    { qelt_uuid: "mine", method: "postViewData", response: { status: "success" } },
  ]);
  await expect(api.importFiles({ files: "/files/missing.glb" })).rejects.toThrow("HTTP 404");
  // One missing name fails the whole lookup, although "Red" exists.
  expect(() => findObjects(library, ["Red", "Blue"])).toThrow("Object Blue not found.");
  expect(() => api.dispatchEvent({ eventType: "mouse_click" })).toThrow(
    'Not possible to dispatch internal Orbiden event "mouse_click".',
  );

  const heard: unknown[] = [];
  // A second listener for the same event takes the place of the first, so "replaced" must not be
  // heard.
  api.addEventListener({ eventType: "labels", callback: () => heard.push("replaced") });
  api.addEventListener({ eventType: "labels", callback: (value: unknown) => heard.push(value) });
  // Holds both kinds of quotes, a backtick and a literal ${1}. Each would change or break the text
  // if it were pasted into an expression unescaped.
  const text = `6" pipe' & \${1} \``;
  api.dispatchEvent({ eventType: "label", value: text });
  await viewer.settle();
  expect([heard, viewer.get("Red").isVisible()]).toEqual([[text], false]);

  // Saved while "Red" is hidden. Showing it afterwards makes sure that the state, and not the
  // former visibility, hides it again.
  const state = await api.getProjectState();
  viewer.get("Red").setVisible(true);
  await api.loadProjectState({ stateIdOrState: state });
  expect(viewer.get("Red").isVisible()).toBe(false);
  api.clearScene();
  expect(library.objects).toEqual([]);

  // What a page has asked for before it clears the scene doesn't come after it.
  const outdated = [api.importFiles({ files: archive }), api.importFiles({ files: "/files/a.qelt3?v=1" })];
  // The expectations are attached before the scene is cleared, so the rejections never go
  // unhandled.
  const abandoned = outdated.map((work) => expect(work).rejects.toThrow("The scene was cleared."));
  api.clearScene();
  // The last request for a file belongs to the second outdated import, whose download has to be
  // aborted.
  const download = request.mock.calls.findLast(([url]) => String(url).startsWith("/files/"));
  expect(download?.[1]?.signal?.aborted).toBe(true);
  await api.importFiles({ files: new File(["v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3"], "sheet.obj") });
  await Promise.all(abandoned);
  // Just the sheet is there: the cleared imports added nothing, and clearing didn't block a new
  // one.
  expect(library.objects.map(({ name }) => name)).toEqual(["sheet"]);
});

// A picture 30 high of a view of 160 x 120 is 30 * 160 / 120 = 40 wide. With a side of zero that
// ratio can't be computed from the current size, yet the picture has to keep it.
it.each([
  [160, 120, 40],
  [0, 120, 40],
  [160, 0, 40],
])("takes a picture of a viewer that was hidden by a size of %i x %i", async (width, height, expected) => {
  const viewer = await TestApp.open(new TestScene());
  viewer.host.style.width = `${width}px`;
  viewer.host.style.height = `${height}px`;
  // Called directly, so that the new size has been handled before the picture is taken.
  viewer.app.renderer.autoResize();
  const image = new Image();
  image.src = await viewer.app.api.takeScreenshot({ height: 30 });
  await image.decode();
  expect([image.width, image.height]).toEqual([expected, 30]);
});

it("takes a picture at once, unless meshes of the first scene are still on their way", async () => {
  const { app } = new TestApp();
  const cube = meshAt(box(100), [0, 0, -200]);
  cube.setActiveMaterial(null, glowing([1, 0, 0]));
  const boolean = wrap(new BooleanOperator(), [cube]);
  app.sigSceneLoaded.connect(() => app.library.add(boolean)); // its module hasn't been loaded yet
  await app.loadProject();
  // Returns the color in the middle: row 15 of 30, at half the width.
  const takePicture = async () => {
    const image = new Image();
    image.src = await app.api.takeScreenshot({ height: 30 });
    await image.decode();
    const context = new OffscreenCanvas(image.width, image.height).getContext("2d");
    context?.drawImage(image, 0, 0);
    return colorName([...(context?.getImageData(image.width / 2, 15, 1, 1).data ?? [])]);
  };
  // Red proves that the picture waited for the boolean's mesh.
  expect(await takePicture()).toBe("red");
  // The wait is over by now, and a second call must not start another. If it did, the picture
  // below would be drawn after the object is hidden and come out grey. Taken at once, it still
  // shows red, and only the next one is grey.
  app.api.isReady();
  const picture = takePicture();
  boolean.setVisible(false);
  expect([await picture, await takePicture()]).toEqual(["red", expect.stringMatching("grey")]);
});
