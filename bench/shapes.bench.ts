import { chromium } from "playwright";
import { findChromium } from "../scripts/chromium.mjs";
import { bundlePage } from "./bundlePage";
import type * as ShapesPage from "./pages/shapesPage";

declare const shapesPage: typeof ShapesPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const content = await bundlePage("shapesPage");
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  try {
    const page = await browser.newPage();
    await page.route("**/", (route) => route.fulfill({ contentType: "text/html", body: "" }));
    await page.route("**/assets/**", (route) =>
      route.fulfill({ path: `dist/page/zintara${new URL(route.request().url()).pathname}` }),
    );
    await page.goto("http://localhost/");
    await page.addScriptTag({ content });
    for (const measure of ["measureSvg", "measureText", "measureSplats"] as const) {
      for (const [name, value] of await page.evaluate((key) => shapesPage[key](), measure))
        report(name, value);
    }
  } finally {
    await browser.close();
  }
}
