import { chromium, type Page } from "playwright";
import { findChromium } from "../scripts/chromium.mjs";
import { bundlePage } from "./bundlePage";
import type * as ViewerPage from "./pages/viewerPage";

declare const viewerPage: typeof ViewerPage;

const ROUNDS = 3;

/** The bytes of objects and array buffers that survive garbage collection. */
async function weigh(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  for (let i = 0; i < 3; i++) await session.send("HeapProfiler.collectGarbage");
  const { usedSize, backingStorageSize } = await session.send("Runtime.getHeapUsage");
  return usedSize + backingStorageSize;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const content = await bundlePage("viewerPage");
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ["--enable-unsafe-swiftshader"],
  });
  const files = new Map<string, Buffer>();

  async function inNewPage<T>(work: (page: Page) => Promise<T>): Promise<T> {
    const page = await browser.newPage();
    await page.route("http://localhost/**", (route) => {
      const { pathname } = new URL(route.request().url());
      if (pathname.startsWith("/zintara/")) return route.fulfill({ path: `dist/page${pathname}` });
      return route.fulfill({ contentType: "text/html", body: files.get(pathname) ?? "" });
    });
    await page.goto("http://localhost/");
    await page.addScriptTag({ content });
    return work(page).finally(() => page.close());
  }

  try {
    const made = await inNewPage((page) => page.evaluate(() => viewerPage.makeFiles()));
    for (const [extension, base64] of Object.entries(made))
      files.set(`/scene.${extension}`, Buffer.from(base64, "base64"));

    let ours = { time: Number.POSITIVE_INFINITY, steps: [] as string[] };
    let three = Number.POSITIVE_INFINITY;
    for (let round = 0; round < ROUNDS; round++) {
      const steps: string[] = [];
      const time = await inNewPage((page) => {
        page.on("console", (message) => {
          const [, step, ms] = /^\[viewer:timing\] (.*) \{stepMs: (\d+)/.exec(message.text()) ?? [];
          if (step) steps.push(`${step} ${ms} ms`);
        });
        return page.evaluate(() => viewerPage.timeOurs());
      });
      if (time < ours.time) ours = { time, steps };
      three = Math.min(three, await inNewPage((page) => page.evaluate(() => viewerPage.timeThree())));
    }
    const times = `${ours.time.toFixed(0)} ms against ${three.toFixed(0)} ms`;
    report("open to first picture against three", `${(ours.time / three).toFixed(2)} (${times})`);
    report("steps of opening", ours.steps.join("; "));

    const frames = await inNewPage((page) => page.evaluate(() => viewerPage.countFramesAtRest(10)));
    report("frames in ten seconds at rest", String(frames));

    await inNewPage(async (page) => {
      await page.evaluate(() => viewerPage.openAndClose(2));
      const before = await weigh(page);
      await page.evaluate(() => viewerPage.openAndClose(18));
      report("memory after 20 projects against after 2", ((await weigh(page)) / before).toFixed(2));
    });
  } finally {
    await browser.close();
  }
}
