/*
 * Runs `MainWindow` in a headless Chromium to check how it recovers from a page that stops
 * responding. The test page reports its hash through the bridge on each load and then blocks its
 * own thread, so the viewer and the list before it hang in turn. The shell and its folder are
 * shared at module level and cleared away at the end.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { findChromium } from "../scripts/chromium.mjs";
import { KeepAwake } from "./keepAwake";
import { MainWindow } from "./mainWindow";
import { ChromiumShell } from "./shell/chromium/chromiumShell";
import { ChromiumWindow } from "./shell/chromium/chromiumWindow";
import { eventually } from "./shell/chromium/testing/testWindow";
import type { HostShell } from "./shell/hostShell";

// Without Playwright, which a page that hangs would hold up.

const folder = mkdtempSync(join(tmpdir(), "orbiden-recovery-"));
const file = join(folder, "index.html");
/** Reports each load, then opens a list and from it a project that hangs. */
const PAGE = `<!doctype html><script>
  desktopApi.db.remove(location.hash);
  if (location.hash === "") {
    history.pushState(null, "", "#/list");
    history.pushState(null, "", "#/viewer/p1");
  }
  onbeforeunload = () => {};
  setTimeout(() => { for (;;); }, 500);
</script>`;

const shell = new ChromiumShell({ userData: folder, chromium: findChromium() ?? "", headless: true });
afterAll(async () => {
  // The browser uses the folder as its user data, so it has to end first.
  await shell.close();
  rmSync(folder, { recursive: true, force: true });
});

test("a project that hangs is left for the screen before it, and a screen that hangs by itself isn't loaded for ever", async () => {
  writeFileSync(file, PAGE);
  const goBack = vi.spyOn(ChromiumWindow.prototype, "goBack");
  // Inherits from `shell` and replaces only `createWindow`, to set the limit for a hanging page to
  // 6 seconds.
  const impatient = Object.create(shell, {
    createWindow: {
      value: (options: Parameters<HostShell["createWindow"]>[0]) =>
        shell.createWindow({ ...options, unresponsiveAfterMs: 6000 }),
    },
  }) as HostShell;
  const log: string[] = [];
  const mainWindow = new MainWindow({
    shell: impatient,
    page: { file },
    keepAwake: new KeepAwake(shell),
    bootLog: (message) => log.push(message),
    externalUrls: { openExternalUrl: async () => {}, renew: () => {} },
  });
  await shell.app.whenReady();
  const loads: unknown[] = [];
  await mainWindow.create(async (_group, _method, [hash]) => loads.push(hash));
  const endings = () => log.filter((message) => message.startsWith("render-process-gone")).length;
  await eventually(endings).toBe(2);
  // The first load hangs on `#/viewer/p1`, so one step back loads `#/list`. That hangs too, and no
  // third load follows.
  expect(loads).toEqual(["", "#/list"]);
  expect(goBack).toHaveBeenCalledOnce();
});
