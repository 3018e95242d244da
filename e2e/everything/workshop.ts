/*
 * Builds `workshopPage.ts` with Vite into a folder of the test's home and opens it in Chromium,
 * signed in with a sample account. The page's requests below "/workshop/" are answered from that
 * folder, while its other requests go to the platform. Tests run the module's functions through
 * `call` and read what went wrong from `errors`, which keeps filling while the context is open.
 */
import { extname, join } from "node:path";
import { chromium } from "playwright";
import { build } from "vite";
import { SAMPLE_PASSWORD } from "../../localPlatform/sample/accounts";
import { findChromium } from "../../scripts/chromium.mjs";
import { readBelow, TYPES } from "../../scripts/serveFiles.mjs";
import type { TestEnvironment } from "../testEnvironment";
import type * as workshopPage from "./workshopPage";

const PAGE = `<!doctype html><html data-content-host="/~cloudfront"><link rel="icon" href="data:,">`;

type Calls = typeof workshopPage;
export type Workshop = Awaited<ReturnType<typeof openWorkshop>>;

/** A signed-in browser in which the functions of `workshopPage.ts` run. It serves the files of `folder` as "/workshop/". */
export async function openWorkshop({ home, platform }: TestEnvironment) {
  const folder = join(home, "workshop");
  // Strict entry signatures keep the module's exports, which `call` looks up by name, and the file
  // name without a hash is the one that `call` imports.
  await build({
    configFile: false,
    root: import.meta.dirname,
    base: "/workshop/",
    publicDir: false,
    logLevel: "error",
    define: { global: "globalThis" },
    build: {
      outDir: folder,
      minify: false,
      rollupOptions: {
        input: join(import.meta.dirname, "workshopPage.ts"),
        preserveEntrySignatures: "strict",
        output: { entryFileNames: "[name].js" },
      },
    },
  });
  const args = ["--use-angle=swiftshader", "--enable-unsafe-swiftshader"];
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined, args });
  const context = await browser.newContext({ baseURL: platform.url.replace("127.0.0.1", "localhost") });
  const errors: string[] = [];
  context.setDefaultTimeout(60_000);
  context.on("console", (message) => {
    // Binaries and AR files are asked for first, and uploaded when they are missing.
    const isMissingUpload =
      message.text().includes("404") && /~cloudfront|\/ar\/data\//.test(message.location().url);
    if (message.type() === "error" && !isMissingUpload)
      errors.push(`${message.text()} ${message.location().url}`);
  });
  context.on("weberror", (error) => errors.push(String(error.error())));
  // The context's own requests share their cookies with its pages, so the page that is opened
  // below is signed in from its first request.
  await context.request.post("/api/auth/native/email/login", {
    data: { email: "ada@orbiden.example", password: SAMPLE_PASSWORD },
  });

  const page = await context.newPage();
  await page.route("/workshop/**", async (route) => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname.slice("/workshop/".length));
    if (!name) return route.fulfill({ contentType: "text/html", body: PAGE });
    const body = await readBelow(folder, name);
    return route.fulfill(body ? { contentType: TYPES[extname(name)], body } : { status: 404 });
  });
  await page.goto("/workshop/");

  return {
    context,
    folder,
    errors,
    // The arguments travel as JSON text inside the script: `call("readExport", "/a.zip")`
    // evaluates `calls.readExport(...["/a.zip"])`. What JSON can't hold, such as a function,
    // doesn't arrive.
    call: <Name extends keyof Calls>(name: Name, ...values: Parameters<Calls[Name]>) =>
      page.evaluate(
        `import("/workshop/workshopPage.js").then((calls) => calls.${name}(...${JSON.stringify(values)}))`,
      ) as ReturnType<Calls[Name]>,
    close: () => browser.close(),
  };
}
