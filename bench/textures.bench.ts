/*
 * Compares the engine's image filters with the browser's canvas filter on the same gradient. The
 * engine's code is bundled into a script for the page, `measureFilters` runs inside that page, and
 * the ratio of the two best times is reported, where more than 1 means that the engine takes
 * longer.
 */
import { build, type Rolldown } from "vite";
import type * as Filters from "../engine/textures/image/filters";
import { openPage, withBrowser } from "./support/browser";

/** The engine's filters as one script, which leaves them in the global `filters`. */
async function bundleFilters(): Promise<string> {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: "warn",
    build: {
      write: false,
      lib: { entry: "engine/textures/image/filters.ts", formats: ["iife"], name: "filters" },
    },
  })) as Rolldown.RolldownOutput[];
  return output[0].code;
}

declare const filters: typeof Filters;

/** The best times in milliseconds of the engine's and the browser's filters, which take turns. Runs in a page. */
function measureFilters(): [ours: number, theirs: number] {
  // Everything the function needs is declared inside it or global in the page, since Playwright
  // sends its source text and the constants of this module don't go along.
  const size = 4096;
  const settings = { saturation: 0.5, hue: 1, brightness: 1.2, contrast: 0.8, invert: true };
  // The same five values in the same order as in `settings`, so a change to one needs the same
  // change in the other.
  const cssFilter = "saturate(0.5) hue-rotate(1rad) brightness(1.2) contrast(0.8) invert(1)";
  const createSurface = () => {
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = size;
    const context = canvas.getContext("2d", { willReadFrequently: true });
    if (context === null) throw new Error("no drawing surface");
    return context;
  };
  const source = createSurface();
  const gradient = source.createLinearGradient(0, 0, size, size);
  ["red", "yellow", "lime", "aqua", "blue", "white"].forEach((color, i) => {
    // Six colours lie at 0, 0.2, 0.4, 0.6, 0.8 and 1.
    gradient.addColorStop(i / 5, color);
  });
  source.fillStyle = gradient;
  source.fillRect(0, 0, size, size);
  const target = createSurface();

  const time = (filter: () => void) => {
    const start = performance.now();
    filter();
    target.getImageData(0, 0, 1, 1); // surfaces draw when they are read
    return performance.now() - start;
  };
  const best: [number, number] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < 8; round++) {
    const ours = time(() => {
      // Fresh pixels in every round, because the filter works on the array it is given and a
      // second pass would start from filtered ones. Reading and writing them back counts towards
      // the engine's time.
      const pixels = source.getImageData(0, 0, size, size);
      filters.filterImageData(pixels, { settings, isNormal: false });
      target.putImageData(pixels, 0, 0);
    });
    const theirs = time(() => {
      // The filter stays set on the target, but `putImageData` ignores it, so the engine's next
      // round isn't affected.
      target.filter = cssFilter;
      target.drawImage(source.canvas, 0, 0);
    });
    best[0] = Math.min(best[0], ours);
    best[1] = Math.min(best[1], theirs);
  }
  return best;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  await withBrowser([], async (browser) => {
    const page = await openPage(browser, { script: await bundleFilters() });
    const [ours, theirs] = await page.evaluate(measureFilters);
    report("all filters on a 4096 x 4096 image, against the browser's", (ours / theirs).toFixed(2));
  });
}
