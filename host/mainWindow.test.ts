/*
 * Runs the window logic against a fake shell: `system` holds the state of the pretended desktop,
 * and `sent` records what the page is told. The clock is fake too, so retries for full screen
 * happen only as far as a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { KeepAwake } from "./keepAwake";
import { MainWindow } from "./mainWindow";
import { Events } from "./shell/events";
import type { HostShell, ShellWindow, ShellWindowEvents } from "./shell/hostShell";

/** A fake window whose system may refuse full screen. */
function fakeShell() {
  const events = new Events<ShellWindowEvents>();
  const sent: unknown[] = [];
  const system = { isFullScreen: false, isWilling: true, attempts: 0, blockers: new Set<number>() };
  const window: Partial<ShellWindow> = {
    on: events.on.bind(events),
    send: (event, value) => sent.push([event, value]),
    loadFile: async () => {},
    isDestroyed: () => false,
    isFullScreen: () => system.isFullScreen,
    setFullScreen(enabled) {
      system.attempts++;
      // A refusal is silent, with no error and no event, so a caller learns of it only from
      // `isFullScreen`. The attempt is counted before.
      if (!system.isWilling || enabled === system.isFullScreen) return;
      system.isFullScreen = enabled;
      events.emit(enabled ? "enterFullScreen" : "leaveFullScreen");
      events.emit("resize");
    },
  };
  const shell = {
    createWindow: () => window,
    // The new id is also the new size: with an empty set it adds 1 and returns 1.
    startDisplaySleepBlocker: () => system.blockers.add(system.blockers.size + 1).size,
    stopDisplaySleepBlocker: (id: number) => system.blockers.delete(id),
  } as unknown as HostShell;
  return { shell, window: window as ShellWindow, events, system, sent };
}

const openWindow = async (shell: HostShell): Promise<MainWindow> => {
  const options = {
    bootLog: () => {},
    externalUrls: { openExternalUrl: async () => {}, renew: () => {} },
    keepAwake: new KeepAwake(shell),
  };
  const mainWindow = new MainWindow({ shell, page: { file: "/app/a b/index.html" }, ...options });
  await mainWindow.create(async () => null);
  return mainWindow;
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("reports entering full screen when the viewer requested it, and leaving it always", async () => {
  const { shell, window, system, sent } = fakeShell();
  const mainWindow = await openWindow(shell);
  // Nobody asked for this through `requestFullScreen`, so the page isn't told; leaving is reported
  // regardless.
  window.setFullScreen(true);
  expect(sent).toEqual([]);
  window.setFullScreen(false);
  expect(sent.splice(0)).toContainEqual(["fullscreenChanged", false]);

  const request = mainWindow.requestFullScreen(true);
  await vi.advanceTimersByTimeAsync(120);
  await request;
  expect(sent.splice(0)).toEqual([
    ["fullscreenChanged", true],
    ["fullscreenChanged", true],
  ]);

  // Set directly, so that no event is emitted and `sent` stays empty for the refused request.
  system.isFullScreen = false;
  system.isWilling = false;
  system.attempts = 0;
  const refused = mainWindow.requestFullScreen(true);
  // Long enough for the request to give up: it resolves after 19 attempts and tells the page
  // `false`.
  await vi.advanceTimersByTimeAsync(2300);
  await refused;
  expect(system.attempts).toBe(19);
  expect(sent).toEqual([["fullscreenChanged", false]]);

  // This request is still retrying when the next one asks to leave. If it went on, it would enter
  // full screen as soon as the system is willing.
  const overtaken = mainWindow.requestFullScreen(true);
  await vi.advanceTimersByTimeAsync(130);
  const left = mainWindow.requestFullScreen(false);
  system.isWilling = true;
  await vi.advanceTimersByTimeAsync(2300);
  await Promise.all([overtaken, left]);
  expect(system.isFullScreen).toBe(false);
});

test("the display stays awake until the page releases it or reloads", async () => {
  const { shell, system, events } = fakeShell();
  const keepAwake = new KeepAwake(shell);
  keepAwake.set(true);
  // A repeated request must not start a second blocker, which a single release would leave behind.
  keepAwake.set(true);
  expect(system.blockers.size).toBe(1);
  keepAwake.set(false);
  expect(system.blockers.size).toBe(0);

  const mainWindow = new MainWindow({
    shell,
    page: { devServerUrl: "" },
    keepAwake,
    bootLog: () => {},
    externalUrls: { openExternalUrl: async () => {}, renew: () => {} },
  });
  // The fake window has no `loadUrl`, so this rejects. The listeners are attached before that,
  // synchronously, and they are all this test needs.
  mainWindow.create(async () => null).catch(() => {});
  keepAwake.set(true);
  // Stands for a reload: the page that asked for the display is gone and can't release it.
  events.emit("startLoading");
  expect(system.blockers.size).toBe(0);
});

test("only the app page itself is shown in the window", async () => {
  const mainWindow = await openWindow(fakeShell().shell);
  // Query and fragment don't count for a file, but the path and the protocol do: the web address
  // with the same path is refused, as is text that is no URL.
  const cases: [url: string, isPage: boolean][] = [
    ["file:///app/a%20b/index.html", true],
    ["file:///app/a%20b/index.html?x#/downloads", true],
    ["file:///app/a%20b/other.html", false],
    ["https://www.orbiden.example/app/a%20b/index.html", false],
    ["nonsense", false],
  ];
  for (const [url, isPage] of cases) expect(mainWindow.isAppShellUrl(url), url).toBe(isPage);
});
