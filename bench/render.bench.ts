/*
 * Bundles the render page into a script, runs its three measurements in a browser with WebGL and
 * passes on the names and values that they return. Each measurement gets a page of its own, so the
 * contexts of one don't burden the next.
 */
import type * as RenderPage from "./pages/renderPage";
import { openPage, WEBGL, withBrowser } from "./support/browser";
import { bundlePage } from "./support/bundlePage";

declare const renderPage: typeof RenderPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const script = await bundlePage("renderPage");
  await withBrowser([WEBGL], async (browser) => {
    for (const measure of ["measureScriptTime", "measureFrameTime", "measureWaste"] as const) {
      const page = await openPage(browser, { script });
      // The callback runs inside the page, where renderPage is a global; the key is passed as an
      // argument because variables of this process don't exist there.
      for (const [name, value] of await page.evaluate((key) => renderPage[key](), measure))
        report(name, value);
      await page.close();
    }
  });
}
