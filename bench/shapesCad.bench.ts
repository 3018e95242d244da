import { chromium } from "playwright";
import { build, type Rolldown } from "vite";
import { findChromium } from "../scripts/chromium.mjs";
import type * as CadPage from "./pages/cadPage";

export async function run(report: (name: string, value: string) => void): Promise<void> {
  // Modules rather than one script, since the kernel's worker is a file of its own.
  const [{ output }] = (await build({
    configFile: false,
    logLevel: "error",
    define: { global: "globalThis" },
    worker: { format: "es" },
    build: { write: false, lib: { entry: "bench/pages/cadPage.ts", formats: ["es"] } },
  })) as Rolldown.RolldownOutput[];
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  try {
    const page = await browser.newPage();
    await page.route("http://localhost/**", (route) => {
      const { pathname } = new URL(route.request().url());
      if (pathname.startsWith("/zintara/")) return route.fulfill({ path: `dist/page${pathname}` });
      const file = output.find(({ fileName }) => `/${fileName}` === pathname);
      if (!file) return route.fulfill({ contentType: "text/html", body: "" });
      const body = Buffer.from(file.type === "chunk" ? file.code : file.source);
      return route.fulfill({ contentType: "text/javascript", body });
    });
    await page.goto("http://localhost/");
    const { total, longestGap } = await page.evaluate(
      async (url) => ((await import(/* @vite-ignore */ url)) as typeof CadPage).measureMeshing(),
      `/${output[0].fileName}`,
    );
    report("read and mesh a CAD assembly", `${total.toFixed(0)} ms`);
    report("longest gap between frames while a CAD file is meshed", `${longestGap.toFixed(0)} ms`);
  } finally {
    await browser.close();
  }
}
