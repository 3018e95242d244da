import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { Page } from "playwright";
import { expect } from "vitest";
import { findChromium } from "../../../../scripts/chromium.mjs";
import type { PageChannel, WindowOptions } from "../../hostShell";
import type { ShellSettings } from "../../settings";
import { ChromiumShell } from "../chromiumShell";
import type { ChromiumWindow } from "../chromiumWindow";
import { ANY_PORT, connectToPage } from "./testPort";

/** Polls with a timeout that suits a browser on a busy machine. */
export const eventually = <Value>(read: () => Value | Promise<Value>) =>
  expect.poll(read, { timeout: 20_000 });

declare global {
  var channel: PageChannel;
}

export interface TestWindow {
  readonly shell: ChromiumShell;
  readonly window: ChromiumWindow;
  /** The folder that holds `page/index.html`. */
  readonly folder: string;
  close(): Promise<void>;
}

export interface DrivenWindow extends TestWindow {
  readonly page: Page;
}

export interface TestWindowOptions {
  /** File contents by their path in the page's folder. */
  readonly files: Readonly<Record<string, string>>;
  readonly settings?: Partial<ShellSettings>;
  readonly options?: Partial<WindowOptions>;
  /** Configures the shell before the window opens. */
  prepare?(shell: ChromiumShell, folder: string): void;
}

/** Opens a real window on a small page, which reaches the shell through the global `channel`. */
export async function openTestWindow(test: TestWindowOptions): Promise<TestWindow> {
  const folder = mkdtempSync(join(tmpdir(), "orbiden-shell-"));
  for (const [path, text] of Object.entries(test.files)) {
    mkdirSync(dirname(join(folder, "page", path)), { recursive: true });
    writeFileSync(join(folder, "page", path), text);
  }
  const settings = {
    userData: join(folder, "data"),
    chromium: findChromium() ?? "",
    headless: true,
    ...test.settings,
  };
  const shell = new ChromiumShell(settings);
  test.prepare?.(shell, folder);
  await shell.app.whenReady();
  const window = shell.createWindow({
    width: 1280,
    height: 800,
    minWidth: 800,
    minHeight: 600,
    backgroundColor: "#0f1117",
    titleBar: "hidden",
    preload: (channel) => {
      globalThis.channel = channel;
    },
    onCall: async () => null,
    unresponsiveAfterMs: 60_000,
    keyCommands: [],
    mayNavigate: () => false,
    ...test.options,
  });
  await window.loadFile(join(folder, "page/index.html"));
  return {
    shell,
    window,
    folder,
    async close() {
      await shell.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** A test window with Playwright attached, which also changes how workers, frames and downloads start. */
export async function openDrivenWindow(test: TestWindowOptions): Promise<DrivenWindow> {
  const opened = await openTestWindow({ ...test, settings: { ...test.settings, testPort: ANY_PORT } });
  const { browser, page } = await connectToPage(opened.shell.app.userData);
  return { ...opened, page, close: () => browser.close().then(opened.close) };
}
