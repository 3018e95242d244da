import { existsSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { installPackages, root } from "./setup.mjs";
import { copyEngineAssets } from "./vendor.mjs";

const SOURCES = [
  "app",
  "host",
  "shared",
  "engine",
  "localPlatform",
  "assets",
  "scripts",
  "package-lock.json",
  "vite.config.ts",
  "vite.host.config.ts",
];
const OUTPUT = join(root, "dist");
const STAMP = join(OUTPUT, "built");

/**
 * @param {string} path
 * @returns {number}
 */
function newest(path) {
  const { mtimeMs } = statSync(path);
  if (!statSync(path).isDirectory()) return mtimeMs;
  return readdirSync(path).reduce((latest, name) => Math.max(latest, newest(join(path, name))), mtimeMs);
}

/** Builds the page and the Node processes into `dist/`, when anything changed since the last build. */
export async function build() {
  const sources = SOURCES.map((name) => join(root, name)).filter(existsSync);
  if (existsSync(STAMP) && statSync(STAMP).mtimeMs > Math.max(...sources.map(newest))) return;
  process.chdir(root); // the desktop starts the app's links from anywhere
  const vite = await import("vite");
  rmSync(OUTPUT, { recursive: true, force: true }); // both builds write there, so neither can empty it
  const configs = ["vite.config.ts", "vite.host.config.ts"];
  const rollupOptions = { checks: { bundlerTimings: false } }; // a slow machine is no reason for a warning
  await Promise.all(
    configs.map((name) =>
      vite.build({ configFile: join(root, name), logLevel: "warn", build: { rollupOptions } }),
    ),
  );
  await copyEngineAssets();
  writeFileSync(STAMP, "");
}

if (process.argv[1] === import.meta.filename) {
  installPackages();
  await build();
}
