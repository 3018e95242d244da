import { readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { build } from "./build.mjs";
import { installPackages, provideChromium, root } from "./setup.mjs";

/** Runs the benchmarks, or those whose names contain an argument; each prints lines of `name: value`. */
installPackages();
process.env.CHROMIUM_PATH = provideChromium();
await build();
setFlagsFromString("--expose-gc");
globalThis.gc = runInNewContext("gc"); // the flag came too late for this context

const { build: bundle } = await import("vite");
const wanted = process.argv.slice(2);
const names = readdirSync(join(root, "bench"))
  .filter((name) => name.endsWith(".bench.ts"))
  .map((name) => name.slice(0, -".bench.ts".length))
  .filter((name) => wanted.length === 0 || wanted.some((part) => name.includes(part)));

// Bundled like the product: code run through a module loader would be measured with the loader's costs.
await bundle({
  configFile: false,
  root,
  publicDir: false,
  logLevel: "warn",
  build: {
    ssr: true,
    target: "node20",
    outDir: join(root, ".cache/bench"),
    rollupOptions: {
      input: Object.fromEntries(names.map((name) => [name, join(root, `bench/${name}.bench.ts`)])),
    },
  },
});

for (const name of names) {
  /** @type {{ run(report: (measure: string, value: string) => void): Promise<void> }} */
  const { run } = await import(pathToFileURL(join(root, `.cache/bench/${name}.js`)).href);
  await run((measure, value) => console.log(`${measure}: ${value}`));
}
process.exit(0);
