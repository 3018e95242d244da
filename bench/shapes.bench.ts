/*
 * Bundles the shapes page, opens it in a browser and runs its three measurements one after
 * another, reporting the pairs of name and value that each returns.
 */
import type * as ShapesPage from "./pages/shapesPage";
import { openPage, withBrowser } from "./support/browser";
import { bundlePage } from "./support/bundlePage";

declare const shapesPage: typeof ShapesPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const script = await bundlePage("shapesPage");
  await withBrowser([], async (browser) => {
    const page = await openPage(browser, { script });
    for (const measure of ["measureSvg", "measureText", "measureSplats"] as const) {
      // The key is passed as an argument because a function evaluated in the page can't see this
      // loop's variables.
      for (const [name, value] of await page.evaluate((key) => shapesPage[key](), measure))
        report(name, value);
    }
  });
}
