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
  /** The user's home folder: starts that share it find each other's files. */
  readonly home: string;
  /** The address of the platform that answers for the real one. */
  readonly platformUrl: string;
  /** What else stands on the command line, such as a link of the app. */
  readonly args?: readonly string[];
  /** The built host, when it isn't the product's own. */
  readonly entry?: string;
  readonly env?: NodeJS.ProcessEnv;
}

/** Everything that the app keeps for the user. */
export const userDataIn = (home: string): string => join(home, ".config/orbiden-manager");

/** What a start of the app finds in its environment. */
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

/** The built app, running as it does for a user, with its page in reach. */
export class DesktopApp {
  /** What the page wrote to its console as errors, and what it failed on. */
  readonly errors: string[] = [];

  private constructor(
    private readonly process: ChildProcess,
    private readonly browser: Browser,
    readonly page: Page,
    private readonly home: string,
  ) {
    page.setDefaultTimeout(15_000);
    page.on("console", (message) => message.type() === "error" && this.errors.push(message.text()));
    page.on("pageerror", (error) => this.errors.push(String(error)));
  }

  /** Completes when the first screen shows. */
  static async start(options: StartOptions): Promise<DesktopApp> {
    const userData = userDataIn(options.home);
    forgetPort(userData);
    const process = launch(options);
    const [outcome] = await Promise.race([once(process.stdout!, "data"), once(process, "exit")]);
    expect(String(outcome)).toMatch(/^ready \d+\n$/);
    const { browser, page } = await connectToPage(userData);
    return new DesktopApp(process, browser, page, options.home);
  }

  /** Starts the app once more, as the desktop does for a link; answers when that start has ended. */
  static async startAgain(options: StartOptions): Promise<number | null> {
    const [code] = await once(launch(options), "exit");
    return code;
  }

  /** The addresses that the app handed to the user's own browser. */
  get opened(): string[] {
    const log = join(this.home, "opened");
    return existsSync(log) ? readFileSync(log, "utf8").trimEnd().split("\n") : [];
  }

  async stop(): Promise<void> {
    await this.end("SIGTERM", [0, null]);
  }

  /** Ends the app as a power cut would. */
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
