/*
 * Drives the message API of a viewer from the outside, by dispatching window messages as the
 * framing page would and catching what the viewer posts back. The replies are paired with their
 * requests by requestId, so a test can await each operation in turn. The checks cover who may call
 * what, how load failures are told, what an import fetches, and how views and moves behave. The
 * tests have to run inside a frame, because a load failure is posted only if the parent is another
 * window.
 */
import { afterEach, expect, it, vi } from "vitest";
import { Vector3 } from "../core/math";
import { deployment } from "../core/platform/deployment";
import { Camera } from "../scene/cameras/camera";
import { EmptyObject } from "../scene/groups/emptyObject";
import { TestApp } from "../viewer/testing/testApp";
import { API_READY_REQUEST_ID } from "./apiMessages";
import type { ApiObjectJson } from "./json/objectToJson";
import type { ApiMessage } from "./messageProtocol";

afterEach(() => vi.restoreAllMocks());

/** An empty viewer whose parent window can claim any origin. */
async function openFramed() {
  const posted: ApiMessage[] = [];
  // Entries stay after their reply, so the size of the map gives each request a fresh id: "0",
  // "1", "2" and so on.
  const pending = new Map<string | undefined, (reply: ApiMessage) => void>();
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(window.parent, "postMessage").mockImplementation((message) => {
    // The clone records the message as it was when posted, whatever happens to its data later.
    posted.push(structuredClone(message));
    pending.get(message.requestId)?.(message);
  });
  const { app } = new TestApp({ fullPage: false, attributes: { "api-id": "id" } });
  app.renderer.hybernating = true;
  await app.loadProject();
  // The promise resolves for failures too, with ok set to false, so a test must look at the reply
  // to notice one.
  const send = (method: string, data?: unknown, origin = "https://stranger.example") =>
    new Promise<ApiMessage>((resolve) => {
      const request = { qelt_uuid: "id", requestId: String(pending.size), method, ok: true, data };
      pending.set(request.requestId, resolve);
      // The server ignores messages whose source is not the parent window, so the source has to be
      // set by hand.
      dispatchEvent(new MessageEvent("message", { source: window.parent, origin, data: request }));
    });
  return { app, posted, send };
}

it("lends the visitor's account to no look-alike of a trusted origin", async () => {
  const { app, send } = await openFramed();
  const { platformDomain: platform } = deployment;
  app.parameters.settings = { domains: ["shop.example"] };
  const trusted = [location.origin, `https://www.${platform}`, "https://shop.example"];
  // Each differs from an accepted origin in one respect: no dot before the platform domain, a
  // further suffix after it, or http instead of https. The first fails because both sides are
  // compared with a leading dot.
  const lookAlikes = [`https://not${platform}`, `https://${platform}.example`, `http://www.${platform}`];
  // The listed domain must match the whole hostname, so a longer name that ends in it is refused.
  // "null" is what an opaque origin looks like; it is turned down before it could reach the URL
  // constructor, which would throw.
  for (const origin of [...trusted, ...lookAlikes, "https://myshop.example", "null"])
    expect((await send("getCurrentUser", undefined, origin)).ok, origin).toBe(trusted.includes(origin));
});

it("tells the framing page why there is no scene, whether or not it has asked", async () => {
  // Built without openFramed, which awaits a successful load.
  const viewer = new TestApp({ fullPage: false, attributes: { "api-id": "id", url: "/missing.glb" } });
  const posted: ApiMessage[] = [];
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(window.parent, "postMessage").mockImplementation((message) => void posted.push(message));
  await expect(viewer.app.loadProject()).rejects.toThrow("HTTP 404");
  const failure = { method: "isReady", ok: false, error: expect.stringContaining("HTTP 404") };
  // The array must match in length as well, so exactly one message has been posted before the page
  // asks for anything.
  expect(posted).toMatchObject([{ requestId: API_READY_REQUEST_ID, ...failure }]);
  const data = { qelt_uuid: "id", requestId: "late", method: "isReady", ok: true };
  dispatchEvent(new MessageEvent("message", { source: window.parent, origin: "https://a.example", data }));
  // The request comes after the load has failed and still gets the same error, since the server
  // keeps the rejected promise and awaits it for every "isReady". The reply is posted
  // asynchronously, hence the polling.
  await expect.poll(() => posted[1]).toMatchObject({ requestId: "late", ...failure });
});

it("imports nothing that the framing page couldn't embed or fetch itself", async () => {
  const { app, send } = await openFramed();
  const fetch = vi.spyOn(window, "fetch").mockResolvedValue(new Response("", { status: 401 }));
  await send("importFiles", { files: "/private.qelt3" });
  // Without credentials the request carries no cookies of the visitor, even though the path is on
  // the viewer's own origin.
  expect(fetch.mock.calls).toMatchObject([["/private.qelt3", { credentials: "omit" }]]);

  // The project is published, but its list of domains doesn't include the origin that send uses by
  // default.
  vi.spyOn(app, "getProjectInfo").mockResolvedValue({
    name: "Lamp",
    published: ["copy"],
    settings: { whitelistingSettings: { domains: ["shop.example"] } },
    folder: { workspace: { id: deployment.sharedLibraryWorkspaceId, name: "Library" } },
  } as never);
  await send("importProject", "lamp");
  // The count is still one from the file import, so the project was refused before anything of it
  // was fetched.
  expect(fetch).toHaveBeenCalledOnce();
  expect(console.error).toHaveBeenLastCalledWith(expect.stringContaining("not specified as a whitelisted"));
});

it("imports a project from its workspace's own domain", async () => {
  const { app, send } = await openFramed();
  const workspace = { id: "studio", uuid: "studio", customDomain: "3d.shop.example" };
  app.identityManager.workspace = workspace as never;
  vi.spyOn(app, "getProjectInfo").mockResolvedValue({ published: ["copy"], folder: { workspace } } as never);
  // A 404 will do, as only the address of the first call matters here.
  const fetch = vi.spyOn(window, "fetch").mockResolvedValue(new Response("", { status: 404 }));
  await send("importProject", "lamp");
  expect(fetch.mock.calls[0][0]).toBe(
    "https://3d.shop.example/api/qelt-resources/v1/public/shared_project/copy",
  );
});

it("posts an event once, however many clients have asked for it", async () => {
  const { app, posted, send } = await openFramed();
  for (let client = 0; client < 2; client++) await send("addEventListener", { eventType: "mouse_up" });
  // Without an event manager nothing would be emitted, and the count below would be 0 instead of
  // 1.
  app.eventManager?.sigCanvasMouseUp.emit({ clientX: 1, clientY: 2 });
  expect(posted.filter(({ method }) => method === "eventUpdated")).toHaveLength(1);
});

it("takes views in world space, also for a camera in a group", async () => {
  const { app, send } = await openFramed();
  const [group, camera] = [new EmptyObject(), new Camera()];
  // With the group at x = 500, the camera needs a local x of -500 to stand at 0 in the world.
  // Writing the requested position as a local one would leave it at 500.
  group.setPosition(new Vector3(500, 0, 0));
  group.setChild(camera);
  app.library.add(group);
  app.orbitControls.setAttachedCamera(camera);
  const viewState = {
    position: new Vector3(0, -300, 0),
    target: new Vector3(),
    upVector: new Vector3(0, 0, 1),
  };
  await send("setViewState", { viewState });
  expect((await send("getViewState")).data).toMatchObject({
    position: { x: expect.closeTo(0), y: expect.closeTo(-300) },
  });
});

it("refuses values that would ruin the view", async () => {
  const { send } = await openFramed();
  // Both ends of the range are excluded.
  for (const fov of [0, 180]) expect((await send("setFov", { fov })).error).toContain("between 0 and 180");
  expect((await send("setBackgroundSettings", { backgroundColor: "reddish" })).error).toContain("a color");
});

it("keeps the tree whole when a place contradicts itself", async () => {
  const { app, send } = await openFramed();
  const [a, b, c] = ["A", "B", "C"].map((name) => app.api.createBox({ name }).id);
  // Writes the tree on one line, with children in brackets: "A(B) C" is B inside A, followed by C.
  // The default argument reads the objects afresh on each outer call.
  const outline = (objects: readonly ApiObjectJson[] = app.api.getObjects()): string =>
    objects
      .map(({ name, children }) => (children.length > 0 ? `${name}(${outline(children)})` : name))
      .join(" ");
  // The reply is ignored, so a refused move shows only as an unchanged outline.
  const move = async (id: string, insertUnderId?: string, insertBeforeId?: string) => {
    await send("moveObjects", { objectNamesOrIds: id, insertUnderId, insertBeforeId });
    return outline();
  };
  expect(await move(a, undefined, a)).toBe("A B C");
  // B is not under A, so the two wishes conflict. The sibling decides, and C lands before B at the
  // top level.
  expect(await move(c, a, b)).toBe("A C B");
  expect(await move(b, a)).toBe("A(B) C");
  // A can't go under its own child, which would cut both off from the scene.
  expect(await move(a, b)).toBe("A(B) C");
  expect(await move(b, undefined, b)).toBe("A(B) C");
});
