import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Browser, Page } from "playwright";
import { expect } from "vitest";
import { ANY_PORT, connectToPage, forgetPort } from "../host/shell/chromium/testing/testPort";
import { findChromium } from "../scripts/chromium.mjs";
import type { DesktopApi } from "../shared/desktopApi";

declare global {
  var desktopApi: DesktopApi;
}

export interface StartOptions {
  /** The user's home folder; app runs that share it share their files. */
  readonly home: string;
  /** The URL of the local platform. */
  readonly platformUrl: string;
  /** Further command-line arguments, such as a deep link. */
  readonly args?: readonly string[];
  /** The host's entry script; the production build by default. */
  readonly entry?: string;
  readonly env?: NodeJS.ProcessEnv;
}

/** The app's user-data folder. */
export const userDataIn = (home: string): string => join(home, ".config/orbiden-manager");

/** The environment variables of an app run. */
export const environmentOf = ({ home, platformUrl, env }: StartOptions): NodeJS.ProcessEnv => ({
  PATH: process.env.PATH,
  HOME: home,
  TMPDIR: home,
  CHROMIUM_PATH: findChromium() ?? "",
  LOCAL_PLATFORM: platformUrl,
  ORBIDEN_HEADLESS: "1",
  ORBIDEN_OPEN_LOG: join(home, "opened"),
  ORBIDEN_TEST_PORT: ANY_PORT,
  ...env,
});

function launch(options: StartOptions): ChildProcess {
  const { entry = resolve("dist/host/main.js"), args = [] } = options;
  return spawn(process.execPath, [entry, ...args], {
    stdio: ["ignore", "pipe", "inherit"],
    env: environmentOf(options),
  });
}

/** The built app, with Playwright attached to its page. */
export class DesktopApp {
  /** The page's console errors and uncaught exceptions. */
  readonly errors: string[] = [];

  private constructor(
    private readonly process: ChildProcess,
    private readonly browser: Browser,
    readonly page: Page,
    private readonly home: string,
  ) {
    page.setDefaultTimeout(60_000);
    page.on("console", (message) => {
      // A failed request names its URL only as the location.
      if (message.type() === "error") this.errors.push(`${message.text()} (${message.location().url})`);
    });
    page.on("pageerror", (error) => this.errors.push(String(error)));
  }

  /** Resolves when the first screen shows. */
  static async start(options: StartOptions): Promise<DesktopApp> {
    const userData = userDataIn(options.home);
    forgetPort(userData);
    const process = launch(options);
    const [outcome] = await Promise.race([once(process.stdout!, "data"), once(process, "exit")]);
    expect(String(outcome)).toMatch(/^ready \d+\n$/);
    const { browser, page } = await connectToPage(userData);
    return new DesktopApp(process, browser, page, options.home);
  }

  /** Starts a second instance, as the desktop does for a deep link, and returns its exit code. */
  static async startAgain(options: StartOptions): Promise<number | null> {
    const [code] = await once(launch(options), "exit");
    return code;
  }

  /** The URLs that the app opened in the system browser. */
  get opened(): string[] {
    const log = join(this.home, "opened");
    return existsSync(log) ? readFileSync(log, "utf8").trimEnd().split("\n") : [];
  }

  async stop(): Promise<void> {
    await this.end("SIGTERM", [0, null]);
  }

  /** Kills the app without a clean shutdown. */
  async kill(): Promise<void> {
    await this.end("SIGKILL", [null, "SIGKILL"]);
  }

  private async end(signal: NodeJS.Signals, outcome: unknown[]): Promise<void> {
    if (this.process.exitCode !== null || this.process.signalCode !== null) return;
    const exited = once(this.process, "exit");
    this.process.kill(signal);
    expect(await exited).toEqual(outcome);
    await this.browser.close();
  }
}
