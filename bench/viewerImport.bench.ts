/*
 * Opens the import page in a browser and reports each pair of name and value that its measurements
 * return.
 */
import type * as ImportPage from "./pages/importPage";
import { openPage, withBrowser } from "./support/browser";
import { bundlePage } from "./support/bundlePage";

declare const importPage: typeof ImportPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const script = await bundlePage("importPage");
  // The switch gives scripts in the page a global `gc` function.
  await withBrowser(["--js-flags=--expose-gc"], async (browser) => {
    const page = await openPage(browser, { script });
    for (const [name, value] of await page.evaluate(() => importPage.measureImports())) report(name, value);
  });
}
