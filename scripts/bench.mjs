import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { build } from "./build.mjs";
import { installPackages, provideChromium, root } from "./setup.mjs";

/** Runs the benchmarks, or those whose names contain an argument; each prints lines of `name: value`. */
installPackages();
process.env.CHROMIUM_PATH = provideChromium();
await build();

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

// One process each, so that no figure depends on the heap and the compiled code that another benchmark left behind.
for (const name of names) {
  const args = ["--expose-gc", join(root, "scripts/runBenchmark.mjs"), join(root, `.cache/bench/${name}.js`)];
  if (spawnSync(process.execPath, args, { stdio: "inherit" }).status !== 0) process.exitCode = 1;
}
