import { randomUUID } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import type { Page } from "playwright";
import { expect } from "vitest";
import { SAMPLE_PASSWORD } from "../localPlatform/sample/accounts";
import { type LocalPlatform, startPlatform } from "../localPlatform/server";
import type { DownloadedProject } from "../shared/downloadedProject";
import { DesktopApp, userDataIn } from "./desktopApp";

/** A local platform and a home folder for one test file. */
export class TestEnvironment {
  private readonly apps = new Set<DesktopApp>();

  private constructor(
    readonly platform: LocalPlatform,
    readonly home: string,
  ) {}

  static async open(): Promise<TestEnvironment> {
    const home = mkdtempSync(join(tmpdir(), "orbiden-e2e-"));
    const options = { port: 0, dataFolder: join(home, "platform"), pageFolder: resolve("dist/page") };
    return new TestEnvironment(await startPlatform(options), home);
  }

  async startApp(...args: string[]): Promise<DesktopApp> {
    const app = await DesktopApp.start({ home: this.home, platformUrl: this.platform.url, args });
    this.apps.add(app);
    return app;
  }

  startAgain(...args: string[]): Promise<number | null> {
    return DesktopApp.startAgain({ home: this.home, platformUrl: this.platform.url, args });
  }

  /** The registry as stored on disk. */
  get registry(): DownloadedProject[] {
    return existsSync(this.registryFile) ? JSON.parse(readFileSync(this.registryFile, "utf8")) : [];
  }

  /** The app reads it again when its page is loaded. */
  set registry(downloads: readonly DownloadedProject[]) {
    writeFileSync(this.registryFile, JSON.stringify(downloads));
  }

  private get registryFile(): string {
    return join(userDataIn(this.home), "projects.json");
  }

  /** Adds a download that the platform doesn't know; the app lists it from its next start. */
  addDownload(name: string, archive: Uint8Array, uuid: string = randomUUID()): string {
    const localFilePath = join(userDataIn(this.home), "projects", `${uuid}.qelt3`);
    mkdirSync(dirname(localFilePath), { recursive: true });
    writeFileSync(localFilePath, archive);
    this.registry = [...this.registry, { uuid, name, localFilePath }];
    return localFilePath;
  }

  /** The paths of the completed archives. */
  get archives(): string[] {
    const folder = join(userDataIn(this.home), "projects");
    return readdirSync(folder)
      .filter((name) => name.endsWith(".qelt3"))
      .map((name) => join(folder, name));
  }

  /** Fails when a page of the app has reported an error. */
  async close(): Promise<void> {
    await Promise.allSettled([...this.apps].map((app) => app.stop()));
    await this.platform.close();
    rmSync(this.home, { recursive: true, force: true });
    expect([...this.apps].flatMap(({ errors }) => errors)).toEqual([]);
  }
}

/** Signs in by e-mail from the first screen. */
export async function signIn(page: Page, name: string): Promise<void> {
  await page.getByRole("button", { name: "Use email" }).click();
  await page.getByLabel("Email").fill(`${name}@orbiden.example`);
  await page.getByLabel("Password").fill(SAMPLE_PASSWORD);
  await page.getByRole("button", { name: "Sign in", exact: true }).click();
}

/** Saves a screenshot for manual review. */
export async function shot(page: Page, name: string): Promise<void> {
  const folder = resolve("e2e/shots");
  mkdirSync(folder, { recursive: true });
  await page.screenshot({ path: join(folder, `${name}.png`), animations: "disabled" });
}
