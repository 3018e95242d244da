/*
 * Bundles a page script, runs it in a browser with WebGL and compares a drag step among 10,000
 * objects with one among 100. A ratio of 1.00 means that the additional objects cost nothing.
 */
import type * as DragPage from "./pages/dragPage";
import { openPage, WEBGL, withBrowser } from "./support/browser";
import { bundlePage } from "./support/bundlePage";

/**
 * Exists only in the browser page, where the bundled script has to provide it, so it may be used
 * only inside `evaluate`.
 */
declare const dragPage: typeof DragPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const script = await bundlePage("dragPage");
  await withBrowser([WEBGL], async (browser) => {
    const page = await openPage(browser, { script });
    const [many, few] = await page.evaluate(() => dragPage.timeDragSteps([10_000, 100]));
    const times = `${many.toFixed(0)} µs against ${few.toFixed(0)} µs`;
    report("drag step among 10,000 objects against 100", `${(many / few).toFixed(2)} (${times})`);
  });
}
