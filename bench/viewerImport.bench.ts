import { chromium } from "playwright";
import { findChromium } from "../scripts/chromium.mjs";
import { bundlePage } from "./bundlePage";
import type * as ImportPage from "./pages/importPage";

declare const importPage: typeof ImportPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const content = await bundlePage("importPage");
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ["--js-flags=--expose-gc"],
  });
  try {
    const page = await browser.newPage();
    await page.route("http://localhost/", (route) => route.fulfill({ contentType: "text/html", body: "" }));
    await page.goto("http://localhost/");
    await page.addScriptTag({ content });
    for (const [name, value] of await page.evaluate(() => importPage.measureImports())) report(name, value);
  } finally {
    await browser.close();
  }
}
