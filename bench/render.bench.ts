import { chromium } from "playwright";
import { findChromium } from "../scripts/chromium.mjs";
import { bundlePage } from "./bundlePage";
import type * as RenderPage from "./pages/renderPage";

declare const renderPage: typeof RenderPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const content = await bundlePage("renderPage");
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ["--enable-unsafe-swiftshader"],
  });
  try {
    for (const measure of ["measureScriptTime", "measureFrameTime", "measureWaste"] as const) {
      const page = await browser.newPage();
      await page.route("**/", (route) => route.fulfill({ contentType: "text/html", body: "" }));
      await page.route("**/ltc_mat.bin", (route) =>
        route.fulfill({ path: "dist/page/zintara/assets/textures/ltc_mat.bin" }),
      );
      await page.goto("http://localhost/");
      await page.addScriptTag({ content });
      for (const [name, value] of await page.evaluate((key) => renderPage[key](), measure))
        report(name, value);
      await page.close();
    }
  } finally {
    await browser.close();
  }
}
