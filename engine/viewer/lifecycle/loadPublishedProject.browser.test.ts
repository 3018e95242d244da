/*
 * Tests the loading of a published project up to its ready message, with the server's answers
 * replaced by a `fetch` mock. `createViewer` sets up the viewer and a log that gathers, in order,
 * the scene signal, the ready message and console errors. Tests then load directly or through
 * `loadAtOnce` and check the log or the rejection. The spies sit on shared objects such as
 * `window`, so they are restored after each test.
 */
import { afterEach, expect, it, vi } from "vitest";
import { uuidToUuidBase62 } from "../../core/uuid";
import { TestApp } from "../testing/testApp";
import { loadAtOnce } from "./loadAtOnce";

const ID = "f47ac10b-58cc-4372-a567-0e02b2c3d479";
afterEach(() => vi.restoreAllMocks());

/** A viewer of an empty project that others may copy. */
function createViewer({
  domains = [] as string[],
  autoplay = true,
  isPublished = true,
  published = ["published"],
  attributes = { model: uuidToUuidBase62(ID) } as Record<string, string>,
}) {
  const settings = {
    whitelistingSettings: { domains },
    customLoading: { enabled: true, enabledVisible: true, autoplay },
  };
  const project = { id: "published", name: "Lamp", description: "", scene: {}, nodes: [], settings };
  const realFetch = fetch;
  // The first check that matches decides the answer: no signed-in user, then the workspace, the
  // saved project and the published copy. What matches none goes to the real `fetch`.
  vi.spyOn(window, "fetch").mockImplementation(async (url, init) => {
    if (/geoip|qelt-log/.test(String(url))) return new Response("{}");
    if (String(init?.body).includes("{user")) return new Response("", { status: 401 });
    if (String(init?.body).includes("{workspace(")) return Response.json({ data: { workspace } });
    if (String(init?.body).includes("{project("))
      return Response.json({
        data: { project: { ...project, id: ID, folder: { id: "f" }, nodes: { items: [] } } },
      });
    if (!String(url).includes("/shared_project/")) return realFetch(url, init);
    return isPublished ? Response.json(project) : new Response("", { status: 404 });
  });
  const { app } = new TestApp({ skipIdentity: false, attributes });
  // The mock above reads this only when a workspace is requested, so it must be set before the
  // first such request.
  const workspace = { id: "w", name: "Studio", picture: null };
  app.getProjectInfo = async () => ({
    name: "Lamp",
    published,
    view: { access: "template" },
    settings,
    folder: { workspace },
  });
  const log: string[] = [];
  app.sigSceneLoaded.connect(() => log.push("loaded"));
  // Messages stop here instead of reaching the parent window, and only the ready message is
  // logged.
  vi.spyOn(window.parent, "postMessage").mockImplementation(
    ({ method }) => method === "isReady" && log.push("ready"),
  );
  vi.spyOn(console, "error").mockImplementation((message) => log.push(String(message)));
  return { app, log };
}

it("loads on a listed host, shows the watermark, and only then says that it is ready", async () => {
  const { app, log } = createViewer({ domains: [location.hostname] });
  const updateWatermark = vi.spyOn(app.ui, "updateWatermark");
  await app.loadProject();
  // The exact order matters: ready must not be announced before the scene signal.
  expect(log).toEqual(["loaded", "ready"]);
  expect(app.ui.element().textContent).toContain("Studio");
  const url = expect.stringMatching(/^https:\/\/www\.orbiden\.example\/project\/\?next=/);
  expect(updateWatermark).toHaveBeenCalledWith(expect.objectContaining({ url }));
  expect(app.api.isReady()).toMatchObject({
    projectName: "Lamp",
    modelId: ID,
    publishedId: "published",
    workspaceId: "w",
  });
});

it("waits for the play button", async () => {
  const { app, log } = createViewer({ autoplay: false });
  await app.loadProject();
  // `loadProject` resolves while the cover still waits for a press, so nothing has been logged
  // yet.
  expect(log).toEqual([]);
  app.ui.getLoadingScreen().startLoading();
  await expect.poll(() => log).toEqual(["loaded", "ready"]);
});

it("presses the play button for a caller that can't wait", async () => {
  const { app, log } = createViewer({ autoplay: false });
  await loadAtOnce(app);
  expect(log).toContain("loaded");
});

it("tells that caller of a failure after the press", async () => {
  const { app } = createViewer({ autoplay: false });
  // This fails after `loadProject` has resolved, so the error can reach the caller only through
  // `sigLoadFailed`.
  app.loader.progressiveLoad = () => Promise.reject(new Error("Connection lost"));
  await expect(loadAtOnce(app)).rejects.toThrow("Connection lost");
});

it("takes no dropped files into a published project", async () => {
  const { app } = createViewer({});
  await app.loadProject();
  // Replaced so that a drop that gets through is recorded, not loaded.
  const load = vi.spyOn(app, "loadExternalProject").mockResolvedValue();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(["v 0 0 0"], "point.obj"));
  app.renderer.canvas.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true }));
  expect(load).not.toHaveBeenCalled();
});

it("stays behind its cover on another host", async () => {
  const { app, log } = createViewer({ domains: ["shop.example"] });
  const reason = "This page is not on a domain where the project may be embedded.";
  // Compared with `toBe`, since the signal carries a plain string, not an `Error`.
  await expect(loadAtOnce(app)).rejects.toBe(reason);
  expect(log).toContain(
    `Failed to load whitelisted project! "${location.hostname}" is not specified as a whitelisted domain.`,
  );
  expect(log).not.toContain("loaded");
});

it("knows the user and the workspace of an upload", async () => {
  const { app } = createViewer({ attributes: { mode: "upload" } });
  app.parameters.workspace = { name: "Studio", uuid: "w", folderId: "f" };
  vi.spyOn(app.envLoader, "loadEnvs").mockResolvedValue();
  await app.loadProject();
  expect([app.getWorkspace()?.name, app.getLogger()]).toEqual(["Studio", expect.anything()]);
});

it("shows members a project that was never shared as it is saved", async () => {
  // A published copy would be answered with a 404 here, so success shows that the saved project
  // was read, with its own id as `publishedId`.
  const { app, log } = createViewer({ published: [], isPublished: false });
  await app.loadProject();
  expect(log).toEqual(["loaded", "ready"]);
  expect(app.api.isReady()).toMatchObject({ modelId: ID, publishedId: ID });
});

it("rejects a project that isn't published", async () => {
  // The project lists a published copy, but the request for it gets a 404.
  await expect(createViewer({ isPublished: false }).app.loadProject()).rejects.toThrow(
    "Project is not published.",
  );
});
