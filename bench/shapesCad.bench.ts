/*
 * Builds the CAD page as ES modules in memory, serves them to a browser page by path and imports
 * the entry there. The page does the measuring, and the total time and the longest gap come back
 * to be reported.
 */
import { build, type Rolldown } from "vite";
import type * as CadPage from "./pages/cadPage";
import { openPage, withBrowser } from "./support/browser";

export async function run(report: (name: string, value: string) => void): Promise<void> {
  // Modules rather than one script, since the kernel's worker is a file of its own.
  const [{ output }] = (await build({
    configFile: false,
    logLevel: "error",
    define: { global: "globalThis" },
    worker: { format: "es" },
    build: { write: false, lib: { entry: "bench/pages/cadPage.ts", formats: ["es"] } },
  })) as Rolldown.RolldownOutput[];
  // The keys begin with a slash because `openPage` looks requests up by pathname. Chunks carry
  // their text in `code`, assets in `source`.
  const files = new Map(
    output.map((file) => [`/${file.fileName}`, Buffer.from(file.type === "chunk" ? file.code : file.source)]),
  );
  await withBrowser([], async (browser) => {
    const page = await openPage(browser, { files });
    const { total, longestGap } = await page.evaluate(
      async (url) => ((await import(/* @vite-ignore */ url)) as typeof CadPage).measureMeshing(),
      `/${output[0].fileName}`,
    );
    report("read and mesh a CAD assembly", `${total.toFixed(0)} ms`);
    report("longest gap between frames while a CAD file is meshed", `${longestGap.toFixed(0)} ms`);
  });
}
