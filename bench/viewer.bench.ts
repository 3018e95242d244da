/*
 * Measures the viewer as a whole in a browser with software WebGL: opening a scene against three,
 * frames drawn at rest, and memory after repeated opening and closing. A first page makes the
 * scene files, which are then served to the pages after it. Each later measurement gets a page of
 * its own, so none inherits another's heap.
 */
import type { Browser, Page } from "playwright";
import type * as ViewerPage from "./pages/viewerPage";
import { openPage, WEBGL, withBrowser } from "./support/browser";
import { bundlePage } from "./support/bundlePage";

declare const viewerPage: typeof ViewerPage;

type Report = (name: string, value: string) => void;

const ROUNDS = 3;

/** The bytes of objects and array buffers that survive garbage collection. */
async function weigh(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Collects several times, as one pass can leave objects that only become free through it.
  for (let i = 0; i < 3; i++) await session.send("HeapProfiler.collectGarbage");
  const { usedSize, backingStorageSize } = await session.send("Runtime.getHeapUsage");
  // Array buffers live outside the heap that `usedSize` counts, so their bytes are added.
  return usedSize + backingStorageSize;
}

async function measure(browser: Browser, report: Report): Promise<void> {
  const script = await bundlePage("viewerPage");
  const files = new Map<string, Buffer>();

  // All pages share the one `files` map, so what is put into it later reaches the pages opened
  // after that. The page is closed even if the work fails.
  async function inNewPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
    const page = await openPage(browser, { script, files });
    return work(page).finally(() => page.close());
  }

  const made = await inNewPage((page) => page.evaluate(() => viewerPage.makeFiles()));
  // The bytes come out of the page as base64 text and are decoded for serving.
  for (const [extension, base64] of Object.entries(made))
    files.set(`/scene.${extension}`, Buffer.from(base64, "base64"));

  let ours = { time: Number.POSITIVE_INFINITY, steps: [] as string[] };
  let three = Number.POSITIVE_INFINITY;
  for (let round = 0; round < ROUNDS; round++) {
    const steps: string[] = [];
    const time = await inNewPage((page) => {
      page.on("console", (message) => {
        // A message that starts with "[viewer:timing] parse {stepMs: 12" becomes "parse 12 ms".
        // Other messages don't match, and the empty array leaves `step` undefined.
        const [, step, ms] = /^\[viewer:timing\] (.*) \{stepMs: (\d+)/.exec(message.text()) ?? [];
        if (step) steps.push(`${step} ${ms} ms`);
      });
      return page.evaluate(() => viewerPage.timeOurs());
    });
    // The steps are kept together with their time, so those reported belong to the fastest round.
    if (time < ours.time) ours = { time, steps };
    three = Math.min(three, await inNewPage((page) => page.evaluate(() => viewerPage.timeThree())));
  }
  const times = `${ours.time.toFixed(0)} ms against ${three.toFixed(0)} ms`;
  report("open to first picture against three", `${(ours.time / three).toFixed(2)} (${times})`);
  report("steps of opening", ours.steps.join("; "));

  const frames = await inNewPage((page) => page.evaluate(() => viewerPage.countFramesAtRest(10)));
  report("frames in ten seconds at rest", String(frames));

  await inNewPage(async (page) => {
    const weighAfter = async (more: number) => {
      await page.evaluate((count) => viewerPage.openAndClose(count), more);
      return weigh(page);
    };
    // The counts add up in one page: 2, then 8 more make 10, then 10 more make 20, and the 80
    // below make 100. The order of these calls therefore matters.
    const [after2, after10, after20] = [await weighAfter(2), await weighAfter(8), await weighAfter(10)];
    report("memory after 20 projects against after 2", (after20 / after2).toFixed(2));
    report("memory after 100 viewers against after 10", ((await weighAfter(80)) / after10).toFixed(2));
  });
}

export const run = (report: Report) => withBrowser([WEBGL], (browser) => measure(browser, report));
