import { type Browser, chromium, type Page, type ViewportSize } from "playwright";
import { findChromium } from "../../scripts/chromium.mjs";

const ORIGIN = "http://localhost";
const ASSETS = "/assets/";

interface PageOptions {
  /** A result of `bundlePage`. */
  readonly script?: string;
  /** What the page may fetch besides the engine's assets, by path. */
  readonly files?: ReadonlyMap<string, string | Buffer>;
  readonly viewport?: ViewportSize;
}

/** Lets WebGL run in software on a machine without a graphics card. */
export const WEBGL = "--enable-unsafe-swiftshader";

/** Runs the work in a new Chromium, started with the given switches. */
export async function withBrowser<T>(args: string[], work: (browser: Browser) => Promise<T>): Promise<T> {
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined, args });
  return work(browser).finally(() => browser.close());
}

/** Opens an empty page that finds the engine's assets in the last build. */
export async function openPage(browser: Browser, { script, files, viewport }: PageOptions): Promise<Page> {
  const page = await browser.newPage({ viewport });
  await page.route(`${ORIGIN}/**`, (route) => {
    const { pathname } = new URL(route.request().url());
    const body = files?.get(pathname);
    if (body === undefined && pathname.includes(ASSETS))
      return route.fulfill({ path: `dist/page/zintara${pathname.slice(pathname.indexOf(ASSETS))}` });
    const contentType = pathname.endsWith(".js") ? "text/javascript" : "text/html";
    return route.fulfill({ contentType, body: body ?? "<!doctype html>" });
  });
  await page.goto(ORIGIN);
  if (script) await page.addScriptTag({ content: script });
  return page;
}
