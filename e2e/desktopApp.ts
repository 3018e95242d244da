import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright";
import { expect } from "vitest";
import { findChromium } from "../scripts/chromium.mjs";

export interface StartOptions {
  /** The user's home folder: starts that share it find each other's files. */
  readonly home: string;
  /** The address of the platform that answers for the real one. */
  readonly platformUrl: string;
  /** What else stands on the command line, such as a link of the app. */
  readonly args?: readonly string[];
}

/** Everything that the app keeps for the user. */
export const userDataIn = (home: string): string => join(home, ".config/orbiden-manager");

function launch({ home, platformUrl, args = [] }: StartOptions): ChildProcess {
  return spawn(process.execPath, [resolve("dist/host/main.js"), ...args], {
    stdio: ["ignore", "pipe", "inherit"],
    env: {
      PATH: process.env.PATH,
      HOME: home,
      TMPDIR: home,
      CHROMIUM_PATH: findChromium() ?? "",
      LOCAL_PLATFORM: platformUrl,
      ORBIDEN_HEADLESS: "1",
      ORBIDEN_OPEN_LOG: join(home, "opened"),
      ORBIDEN_TEST_PORT: "0", // any free one, which the browser then notes in a file
    },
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
    const portFile = join(userDataIn(options.home), "chromium/DevToolsActivePort");
    rmSync(portFile, { force: true }); // that of the last start
    const process = launch(options);
    const [outcome] = await Promise.race([once(process.stdout!, "data"), once(process, "exit")]);
    expect(String(outcome)).toMatch(/^ready \d+\n$/);
    const [port] = readFileSync(portFile, "utf8").split("\n");
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    return new DesktopApp(process, browser, browser.contexts()[0].pages()[0], options.home);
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
    await this.end("SIGTERM");
  }

  /** Ends the app as a power cut would. */
  async kill(): Promise<void> {
    await this.end("SIGKILL");
  }

  private async end(signal: NodeJS.Signals): Promise<void> {
    if (this.process.exitCode !== null || this.process.signalCode !== null) return;
    const exited = once(this.process, "exit");
    this.process.kill(signal);
    await exited;
    await this.browser.close();
  }
}
