/*
 * Presses the AR button of a real viewer against an imitation of the platform's AR area that lives
 * in memory. `open` prepares a scene that needs files of its own, answers the AR requests, and
 * returns what a test needs to press the button and inspect the overlay. Desktop tests then read
 * the QR code back, while phone tests watch what `window.open` is given. Work goes on after a
 * press, so most results are polled for.
 */
import jsQR from "jsqr";
import { afterEach, expect, it, vi } from "vitest";
import { resourceViewToOldView } from "../../api/records/shareView";
import type { NamedBlob } from "../../core/files/files";
import { unifiedUnzipFile } from "../../core/files/zip";
import { countUsdTriangles } from "../../export/testing/independentReaders";
import { readGltfJson, validateGltf } from "../../export/testing/testExport";
import { generateGlbFromScene } from "../ar/arFiles";
import { TestApp } from "../testing/testApp";
import { TestScene } from "../testing/testScene";

afterEach(() => vi.restoreAllMocks());

function shareWithAr(enabled: boolean) {
  // German is why the popups are matched by German words below; the scaling and scale return in
  // the link as `allowScaling=1&scale=1`.
  const ar = { enabled, enabledVisible: enabled, scaling: true, sceneScale: 1, language: "de" } as const;
  return resourceViewToOldView({ ar }, "m");
}

/** A shared project whose visitor has hidden the red cube, and the platform's AR area. */
async function open(userAgent = navigator.userAgent) {
  const viewer = await TestApp.open(new TestScene(), { width: 96, height: 72 });
  const { app } = viewer;
  app.halt();
  Object.assign(app.parameters, { model: "m", published: "p", link: shareWithAr(true) });
  app.sigSceneLoaded.emit();
  // This must follow the signal, at which the viewer notes the linked configuration. A scene still
  // in that configuration would need no files, and nothing would be uploaded.
  viewer.get("Red").setVisible(false);

  const platform = { files: new Map<string, NamedBlob>(), calls: [] as string[], isBroken: false };
  const realFetch = fetch;
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue(userAgent);
  vi.stubGlobal("XMLHttpRequest", undefined); // or uploads would pass by `fetch`
  vi.spyOn(window, "fetch").mockImplementation(async (input, init) => {
    const url = String(input);
    // Other requests, such as those for blob URLs, go to the real `fetch`.
    if (!/\/ar\/(?:data|unzip)/.test(url)) return realFetch(input, init);
    const filePath = init?.body instanceof FormData ? init.body.get("filePath") : null;
    // Uploads are logged by their target folder, as "POST /m/ios", and lookups by their URL.
    platform.calls.push(`${init?.method} ${filePath ?? url}`);
    // A request without a form is a lookup. It is answered even while the platform is broken,
    // which makes just the uploads fail.
    if (!(init?.body instanceof FormData))
      return new Response(null, { status: platform.files.has(url) ? 200 : 404 });
    if (platform.isBroken) return new Response(null, { status: 503 });
    // Uploads arrive zipped. Each file is stored under the URL that later lookups ask for: folder
    // `/m/ios` and file `p_1.usdz` give `/ar/data/m/ios/p_1.usdz`.
    for (const file of await unifiedUnzipFile(init.body.get("upload") as Blob))
      platform.files.set(`/ar/data${filePath}/${file.name}`, file);
    return Response.json({ filePath });
  });
  const overlay = app.ui.arUI.element();
  const press = (selector = ".ar_button-elem") => overlay.querySelector<HTMLElement>(selector)?.click();
  return { app, viewer, platform, overlay, press, hash: app.library.getConfigurationIdentifier() };
}

const getPopup = (overlay: HTMLElement) =>
  [...overlay.querySelectorAll(".ar_popup")].find((popup) => popup.checkVisibility());

/** Null while the spinner shows. */
function scan(overlay: HTMLElement): string | null {
  const image = overlay.querySelector(".qr_image img") as HTMLImageElement;
  // Without the option, `checkVisibility` would ignore `visibility: hidden`.
  if (!image.checkVisibility({ visibilityProperty: true })) return null;
  // Leaves a white margin of 24 pixels on each side, since a QR code needs a quiet zone to be
  // found.
  const size = image.naturalWidth + 48;
  const context = new OffscreenCanvas(size, size).getContext("2d") as OffscreenCanvasRenderingContext2D;
  context.fillStyle = "white";
  context.fillRect(0, 0, size, size);
  context.drawImage(image, 24, 24);
  return jsQR(context.getImageData(0, 0, size, size).data, size, size)?.data ?? null;
}

it("uploads a configuration once, after a failed try, and shows its link as a QR code", async () => {
  const { app, platform, overlay, press, hash } = await open();
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  const countFailures = () =>
    errors.mock.calls.filter(([text]) => text === "An error occured while uploading the AR file").length;
  platform.isBroken = true;
  press();
  // One failure for each of the two files that a desktop makes.
  await expect.poll(countFailures).toBe(2);
  // The USDZ is looked up first, and the check stops at the first file that is missing.
  expect([scan(overlay), platform.calls[0]]).toEqual([null, `HEAD /ar/data/m/ios/p_${hash}.usdz`]);
  await expect.poll(() => getPopup(overlay)?.textContent).toMatch(/nicht vorbereitet.*Schließen/);
  getPopup(overlay)?.querySelector("button")?.click();
  expect(getPopup(overlay)).toBeUndefined();

  platform.isBroken = false;
  press();
  const link = `${location.origin}/viewer-ar/v1/?published=p&identifier=${hash}&model=m&allowScaling=1&scale=1&domain=ar&lang=de`;
  await expect.poll(() => scan(overlay)).toBe(link);
  const [glb, usdz] = [`android/p_${hash}.glb`, `ios/p_${hash}.usdz`].map((path) => [
    platform.files.get(`/ar/data/m/${path}`) as NamedBlob,
  ]);
  expect(await validateGltf(glb)).toEqual([]);
  // Just the green cube is exported, as the red one is hidden: one mesh, and six faces of two
  // triangles make 12.
  expect((await readGltfJson(glb)).meshes).toHaveLength(1);
  expect(await countUsdTriangles(usdz)).toBe(12);

  press(".qr_popup button");
  platform.calls.length = 0;
  app.library.interactions.sigARSessionRequest.emit();
  await expect.poll(() => scan(overlay)).toBe(link);
  // Both files are found at the first look, so nothing is exported or uploaded again.
  expect(platform.calls.map((call) => call.split(" ")[0])).toEqual(["HEAD", "HEAD"]);

  expect(await generateGlbFromScene("m", app)).toBe("/m/android/m.glb");
  expect(platform.files.has("/ar/data/m/android/m.glb")).toBe(true);
});

it("offers AR while the project is shared with it", async () => {
  const { app, overlay, press, hash } = await open();
  const isOffered = () => overlay.querySelector(".ar_button-elem")?.checkVisibility();
  press();
  await expect.poll(() => scan(overlay)).toContain(`identifier=${hash}&`);
  // An equal link leaves the open popup alone, whereas switching AR off closes it and makes the
  // session request go unanswered.
  app.setLink(shareWithAr(true)); // as it was
  expect(getPopup(overlay)).toBeDefined();
  app.setLink(shareWithAr(false));
  app.library.interactions.sigARSessionRequest.emit();
  expect([getPopup(overlay), isOffered()]).toEqual([undefined, false]);
  // Sharing again brings back the button, but not the popup that was open before.
  app.setLink(shareWithAr(true));
  expect([getPopup(overlay), isOffered()]).toEqual([undefined, true]);
  press();
  await expect.poll(() => scan(overlay)).toContain(`identifier=${hash}&`);
});

it("waits for the scene with an AR button that the project gets while it loads", async () => {
  // Not `TestApp.open`, which would load the project before the link could be set.
  const { app } = new TestApp();
  const isOffered = () => app.ui.arUI.element().checkVisibility();
  app.setLink(shareWithAr(true));
  expect(isOffered()).toBe(false);
  await app.loadProject();
  expect(isOffered()).toBe(true);
});

it("names the files after a configuration that changed while it looked for them", async () => {
  const { app, viewer, platform, overlay, press, hash } = await open();
  press();
  // The press is still waiting for its first lookup here. When that returns, the identifier no
  // longer matches, so the request starts over before it exports anything.
  viewer.get("Red").setVisible(true);
  viewer.get("Green").setVisible(false);
  const changed = app.library.getConfigurationIdentifier();
  expect(changed).not.toBe(hash);
  await expect.poll(() => scan(overlay)).toContain(`identifier=${changed}&`);
  expect([...platform.files.values()].map(({ name }) => name).sort()).toEqual([
    `p_${changed}.glb`,
    `p_${changed}.usdz`,
  ]);
});

it("tells a phone's user of a failed export, and opens AR on the next try", async () => {
  const { app, overlay, press } = await open("iPhone");
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Rejects one export only; the second press runs the real one.
  vi.spyOn(app.exportController, "export").mockRejectedValueOnce(new Error("Out of memory"));
  const opened = vi.spyOn(window, "open").mockReturnValue(null);
  press();
  await expect.poll(() => getPopup(overlay)?.textContent).toContain("noch einmal");
  expect([opened.mock.calls, overlay.querySelector(".ar_button-elem.-invisible")]).toEqual([[], null]);
  press();
  await expect.poll(() => opened.mock.calls[0]?.[0]).toMatch(/^blob:/);
  expect(getPopup(overlay)).toBeUndefined();

  const url = String(opened.mock.calls[0][0]);
  expect((await (await fetch(url)).blob()).type).toBe("model/vnd.usdz+zip");
  // Destroying the viewer aborts the running request, which revokes the URL lent to the phone.
  app.destroy();
  await expect(fetch(url)).rejects.toThrow();
});

it("keeps a phone without AR at its notice", async () => {
  const { app, viewer, overlay, press } = await open("Android");
  const opened = vi.spyOn(window, "open").mockReturnValue(null);
  // Brings the scene back to its linked configuration, so the press needs no export and the notice
  // can be checked at once.
  viewer.get("Red").setVisible(true);
  app.ui.setArUnsupported(true);
  press();
  expect([getPopup(overlay)?.textContent, opened.mock.calls]).toEqual([
    expect.stringContaining("ARCore"),
    [],
  ]);
});

it.each([
  ["iPhone", "ios", /^blob:/],
  ["Android", "android", /viewer-ar\/v1\/\?published=p&identifier=/],
])(
  "makes only the file of an %s, and opens it",
  async (userAgent, folder, url) => {
    const { platform, overlay, press } = await open(userAgent);
    const opened = vi.spyOn(window, "open").mockReturnValue(null);
    press();
    await expect.poll(() => opened.mock.calls[0]?.[0]).toMatch(url);
    // Polled separately, because an iPhone opens its local file without waiting for the upload.
    await expect
      .poll(() => platform.calls.filter((call) => call.startsWith("POST")))
      .toEqual([`POST /m/${folder}`]);
    expect(overlay.classList.contains("frozen")).toBe(false);
  },
  60_000,
);
