import { chromium } from "playwright";
import { findChromium } from "../scripts/chromium.mjs";
import { bundlePage } from "./bundlePage";
import type * as DragPage from "./pages/dragPage";

declare const dragPage: typeof DragPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const content = await bundlePage("dragPage");
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ["--enable-unsafe-swiftshader"],
  });
  try {
    const page = await browser.newPage();
    await page.route("http://localhost/**", (route) => {
      const { pathname } = new URL(route.request().url());
      if (pathname.startsWith("/zintara/")) return route.fulfill({ path: `dist/page${pathname}` });
      return route.fulfill({ contentType: "text/html", body: "" });
    });
    await page.goto("http://localhost/");
    await page.addScriptTag({ content });
    const [many, few] = await page.evaluate(() => dragPage.timeDragSteps([10_000, 100]));
    const times = `${many.toFixed(0)} µs against ${few.toFixed(0)} µs`;
    report("drag step among 10,000 objects against 100", `${(many / few).toFixed(2)} (${times})`);
  } finally {
    await browser.close();
  }
}
