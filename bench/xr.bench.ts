import { extname } from "node:path";
import { chromium } from "playwright";
import { findChromium } from "../scripts/chromium.mjs";
import { readBelow, TYPES } from "../scripts/serveFiles.mjs";
import { bundlePage } from "./bundlePage";
import type * as XrPage from "./pages/xrPage";

declare const xrPage: typeof XrPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const content = await bundlePage("xrPage");
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ["--enable-unsafe-swiftshader"],
  });
  try {
    const page = await browser.newPage({ viewport: { width: 128, height: 64 } });
    await page.route("http://localhost/**", async (route) => {
      const [, name] = route.request().url().split("/zintara/assets/");
      if (!name) return route.fulfill({ contentType: "text/html", body: "<!doctype html>" });
      const bytes = (await readBelow("assets", name)) ?? (await readBelow("dist/page/zintara/assets", name));
      return route.fulfill(
        bytes ? { contentType: TYPES[extname(name)], body: Buffer.from(bytes) } : { status: 404 },
      );
    });
    await page.goto("http://localhost/");
    await page.addScriptTag({ content });
    const { plain, stereo } = await page.evaluate(() => xrPage.timeFrames());
    const times = `${stereo.toFixed(1)} ms against ${plain.toFixed(1)} ms`;
    report(
      "script time of a stereo frame against a plain frame",
      `${(stereo / plain).toFixed(2)} (${times})`,
    );
  } finally {
    await browser.close();
  }
}
