/*
 * Builds `viewerPage.ts`, serves it with the engine's assets from a local server, and runs its
 * functions in Chromium on request. `open` prepares build and server once. `call` starts a browser
 * if there is none, races the function against a time limit and ends the browser on any failure,
 * so that the next call begins with a fresh page. `close` comes last, since it stops the server as
 * well.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, join } from "node:path";
import { type Browser, chromium, type Page } from "playwright";
import { build } from "vite";
import { findChromium } from "../../scripts/chromium.mjs";
import { readBelow, TYPES } from "../../scripts/serveFiles.mjs";
import { readEngineAsset } from "../../scripts/vendor.mjs";
import type * as viewerPage from "./viewerPage";

/**
 * Only the types are imported, so the page's code never runs in Node.
 */
type Calls = typeof viewerPage;

/** A browser in which the functions of `viewerPage.ts` run. One that hangs or crashes is ended, and the next call starts another. */
export class EndablePage {
  /** Uncaught errors of the page since the last call. */
  readonly errors: string[] = [];
  /**
   * Null until a call needs a browser, and again after `end`.
   */
  private browser: Browser | null = null;
  private page: Page | null = null;

  private constructor(
    private readonly origin: string,
    /** What the page may fetch as "/files/<name>". */
    readonly files: Map<string, Uint8Array>,
    private readonly closeServer: () => void,
  ) {}

  /** Builds the page into the folder. */
  static async open(folder: string): Promise<EndablePage> {
    // The strict signatures keep the entry's exports, which `call` looks up by name, and the file
    // name without a hash is the one it imports.
    await build({
      configFile: false,
      root: import.meta.dirname,
      publicDir: false,
      logLevel: "error",
      define: { global: "globalThis" },
      worker: { format: "es" },
      build: {
        outDir: folder,
        emptyOutDir: true,
        minify: false,
        rollupOptions: {
          input: join(import.meta.dirname, "viewerPage.ts"),
          preserveEntrySignatures: "strict",
          output: { entryFileNames: "[name].js" },
        },
      },
    });
    // The instance gets this same map, so files added after opening are served too.
    const files = new Map<string, Uint8Array>();
    const server = createServer(async (request, response) => {
      const path = decodeURIComponent(new URL(request.url ?? "", "http://localhost").pathname.slice(1));
      // "files/lamp.glb" gives the area "files" and the name "lamp.glb". A path outside both areas
      // is looked for in the build folder.
      const [, area, name] = /^(files|zintara\/assets)\/(.*)/.exec(path) ?? [];
      const body =
        path === ""
          ? '<!doctype html><link rel="icon" href="data:,">'
          : area === "files"
            ? files.get(name)
            : await (area ? readEngineAsset(name) : readBelow(folder, path));
      const type = path === "" ? "text/html" : (TYPES[extname(path)] ?? "application/octet-stream");
      response.writeHead(body ? 200 : 404, { "content-type": type }).end(body);
    });
    // Port 0 lets the system choose a free one, which is known only once the server listens.
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    const { port } = server.address() as AddressInfo;
    return new EndablePage(`http://127.0.0.1:${port}/`, files, () => server.close());
  }

  /** Rejects when the function does, when the page crashes, and when the time is up. */
  async call<Name extends keyof Calls>(
    timeoutMs: number,
    name: Name,
    ...values: Parameters<Calls[Name]>
  ): Promise<Awaited<ReturnType<Calls[Name]>>> {
    // Awaited before the timer is set, so starting the browser doesn't use up the time limit.
    const page = await this.getPage();
    // Emptied in place, since the page's listener keeps adding to this array. Errors raised while
    // the page loaded are dropped as well.
    this.errors.length = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // The values travel as JSON, so larger binary data has to go through `files`. The browser
    // keeps an imported module, so its state lasts between calls until the page is ended.
    const work = page.evaluate(
      `import("/viewerPage.js").then((calls) => calls.${name}(...${JSON.stringify(values)}))`,
    );
    try {
      const timeout = new Promise<never>((_, reject) => {
        const hang = new Error(`The page has not answered for ${timeoutMs / 1000} s`);
        timer = setTimeout(reject, timeoutMs, hang);
      });
      return (await Promise.race([work, timeout])) as Awaited<ReturnType<Calls[Name]>>;
    } catch (error) {
      // After a timeout the work is still pending and rejects when the browser ends. That later
      // error is dropped, and the first one is thrown.
      work.catch(() => {});
      await this.end();
      throw error;
    } finally {
      clearTimeout(timer);
    }
  }

  /** Ends the browser, which a page that hangs wouldn't let close. */
  async end(): Promise<void> {
    const { browser } = this;
    // Cleared before the wait, so a call made meanwhile starts a new browser instead of using the
    // closing one.
    this.browser = this.page = null;
    await browser?.close();
  }

  async close(): Promise<void> {
    await this.end();
    this.closeServer();
  }

  private async getPage(): Promise<Page> {
    if (this.page) return this.page;
    const args = ["--use-angle=swiftshader", "--enable-unsafe-swiftshader"];
    this.browser = await chromium.launch({ executablePath: findChromium() ?? undefined, args });
    this.page = await this.browser.newPage();
    this.page.on("pageerror", (error) => this.errors.push(error.stack ?? String(error)));
    await this.page.goto(this.origin);
    return this.page;
  }
}
