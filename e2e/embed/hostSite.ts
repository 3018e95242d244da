import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { chromium, type Page } from "playwright";
import type { QeltModelApi } from "../../engine/embed/host/qeltModelApi";
import { WORKSPACES } from "../../localPlatform/sample/workspaces";
import { startPlatform } from "../../localPlatform/server";
import { findChromium } from "../../scripts/chromium.mjs";
import { uuidToShortId } from "../../shared/shortId";

const isLamp = ({ name }: { name: string }) => name === "Solveig table lamp";
const folder = WORKSPACES.flatMap(({ folders }) => folders).find(({ projects }) => projects.some(isLamp));
const lamp = folder?.projects.find(isLamp);
if (!folder || !lamp) throw new Error("The sample lamp is missing");

/** The published project that host pages embed. */
export const LAMP = { ...lamp, shortId: uuidToShortId(lamp.id), folderId: folder.id };

export const FRAME =
  '<iframe id="viewer" src="PLATFORM/p/PROJECT" width="96" height="72" frameborder="0"></iframe>';
export const ELEMENT =
  '<qelt-model id="viewer" model="PROJECT" style="width: 96px; height: 72px"></qelt-model>';

/** What the scripts of tests find on a host page. */
export interface HostGlobals {
  readonly QeltModelApi: typeof QeltModelApi;
  /** The client of the element "viewer", not yet initialised. */
  readonly viewer: QeltModelApi;
}

export type HostSite = Awaited<ReturnType<typeof startHostSite>>;

/** The platform, a site of another origin, and a browser that visits the site. */
export async function startHostSite() {
  const dataFolder = mkdtempSync(join(tmpdir(), "orbiden-embed-"));
  const platform = await startPlatform({ port: 0, dataFolder, pageFolder: resolve("dist/page") });
  const files = new Map<string | undefined, string | Uint8Array>();
  const server = createServer(({ url }, response) => {
    const headers = { "Content-Type": url === "/" ? "text/html" : "", "Access-Control-Allow-Origin": "*" };
    response.writeHead(files.has(url) ? 200 : 404, headers).end(files.get(url));
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ["--use-angle=swiftshader", "--enable-unsafe-swiftshader"],
  });

  /** Gives the page its `HostGlobals`. */
  async function loadClient(page: Page): Promise<void> {
    await page.evaluate(`import("${platform.url}/embed.js").then(({ QeltModelApi }) => {
      Object.assign(window, { QeltModelApi, viewer: new QeltModelApi("viewer") });
    })`);
  }

  /** Opens markup as it stands, but for the words PLATFORM and PROJECT. */
  async function visit(markup: string, prepare?: (page: Page) => Promise<unknown>): Promise<Page> {
    files.set(
      "/",
      `<!doctype html>${markup.replaceAll("PLATFORM", platform.url).replaceAll("PROJECT", LAMP.shortId)}`,
    );
    const page = await browser.newPage({ viewport: { width: 400, height: 300 } });
    await prepare?.(page);
    await page.goto(url);
    return page;
  }

  return {
    url,
    platformUrl: platform.url,
    visit,
    loadClient,

    /** Returns the file's URL. */
    serve(name: string, bytes: Uint8Array): string {
      files.set(`/${name}`, bytes);
      return `${url}/${name}`;
    },

    /** A page with `HostGlobals`, on which the lamp is an empty project without an environment: quick to draw. */
    async open(markup: string, { domains = [] as string[] } = {}): Promise<Page> {
      const page = await visit(markup, async (page) => {
        const project = { id: "published", name: LAMP.name, description: "", scene: {}, nodes: [] };
        await page.route("**/shared_project/*", (route) => route.fulfill({ json: project }));
        await page.route(`${platform.url}/**/graphql`, async (route) => {
          const response = await route.fetch();
          const json = await response.json();
          if (json.data?.project) json.data.project.settings = { whitelistingSettings: { domains } };
          await route.fulfill({ response, json });
        });
      });
      await loadClient(page);
      return page;
    },

    async close(): Promise<void> {
      await browser.close();
      server.closeAllConnections();
      server.close();
      await platform.close();
      rmSync(dataFolder, { recursive: true });
    },
  };
}

/** A request that a route is still passing on would fail in its handler once the page is gone. */
export async function closePage(page: Page): Promise<void> {
  if (page.isClosed()) return;
  await page.unrouteAll({ behavior: "ignoreErrors" });
  await page.close();
}

/** The page's client, for calls whose arguments are plain data. Failures become errors of the same message. */
export function remoteClient(getPage: () => Page): QeltModelApi {
  const call = async (method: string, values: unknown[]) => {
    const { result, error } = await getPage().evaluate(
      async ({ method, values }) => {
        try {
          return { result: await Reflect.get(window, "viewer")[method](...values) };
        } catch (failure) {
          return { error: failure instanceof Error ? failure.message : String(failure) };
        }
      },
      { method, values },
    );
    if (error) throw new Error(error);
    return result;
  };
  return new Proxy({} as QeltModelApi, {
    get:
      (_, method: string) =>
      (...values: unknown[]) =>
        call(method, values),
  });
}
