/*
 * Has a page time plain and stereo frames with software WebGL, and reports their ratio along with
 * both times: 6 ms against 3 ms gives 2.00.
 */
import type * as XrPage from "./pages/xrPage";
import { openPage, WEBGL, withBrowser } from "./support/browser";
import { bundlePage } from "./support/bundlePage";

declare const xrPage: typeof XrPage;

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const script = await bundlePage("xrPage");
  await withBrowser([WEBGL], async (browser) => {
    // So few pixels leave the software renderer little to draw.
    const page = await openPage(browser, { script, viewport: { width: 128, height: 64 } });
    const { plain, stereo } = await page.evaluate(() => xrPage.timeFrames());
    const times = `${stereo.toFixed(1)} ms against ${plain.toFixed(1)} ms`;
    report(
      "script time of a stereo frame against a plain frame",
      `${(stereo / plain).toFixed(2)} (${times})`,
    );
  });
}
