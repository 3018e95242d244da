/*
 * Checks the desktop bridge against a fake host that has only the members these tests reach. The
 * mocks are shared and not reset in this file, so the order of the tests matters: the check that
 * nothing was cancelled comes before the test that aborts.
 */
import { expect, it, vi } from "vitest";
import type { DesktopApi } from "../../shared/desktopApi";
import { desktopBridge } from "./desktopBridge";

const openSystemBrowser = vi.fn();
const fetchProjectBuffer = vi.fn(async () => new TextEncoder().encode("archive"));
const cancelProjectBuffer = vi.fn();
const platform = desktopBridge({
  platform: "linux",
  auth: { openSystemBrowser },
  files: { fetchProjectBuffer, cancelProjectBuffer },
  db: {},
} as unknown as DesktopApi);

// The third path ends in a slash and has no dot, so the name falls back to the id plus ".qelt3",
// as with no path at all.
it.each([
  ["C:\\Users\\Ada\\projects\\p1.qelt3", "p1.qelt3"],
  ["/home/ada/projects/p1.glb", "p1.glb"],
  ["/home/ada/projects/", "p1.qelt3"],
  [undefined, "p1.qelt3"],
])("lets the viewer read %s", async (storedPath, fileName) => {
  expect(await platform.files.getLocalViewerUrl("p1", storedPath)).toBe(`local-qelt3://projects/${fileName}`);
});

it("keeps an archive for viewing in a blob", async () => {
  const viewer = new AbortController();
  const url = await platform.files.downloadProjectForViewing("https://a.example/x", viewer.signal);
  expect(await (await fetch(url)).text()).toBe("archive");
  URL.revokeObjectURL(url);
  viewer.abort();
  expect(cancelProjectBuffer).not.toHaveBeenCalled();
});

it("stops the download for a viewer that closes", async () => {
  const viewer = new AbortController();
  // The pending download rejects only when the host's cancel function is called, which proves that
  // the abort signal reaches the host.
  fetchProjectBuffer.mockImplementationOnce(
    () =>
      new Promise((_, reject) =>
        cancelProjectBuffer.mockImplementationOnce(() => reject(new Error("aborted"))),
      ),
  );
  const download = platform.files.downloadProjectForViewing("https://a.example/x", viewer.signal);
  viewer.abort();
  await expect(download).rejects.toThrow("aborted");
});

it("signs in with the system's browser", async () => {
  await platform.auth.launchLogin({ target: { kind: "sso" } });
  await platform.auth.launchLogin();
  await platform.auth.closeLogin();
  expect(openSystemBrowser.mock.calls).toEqual([[{ kind: "sso" }], [undefined]]);
});
