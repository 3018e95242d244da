import { spawnSync } from "node:child_process";
import { existsSync, statSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { findChromium } from "./chromium.mjs";

/** What a fresh clone lacks. Uses nothing but Node, since the packages may not be there yet. */
export const root = resolve(dirname(fileURLToPath(import.meta.url)), "..");

const modifiedAt = (path) => (existsSync(path) ? statSync(path).mtimeMs : 0);

function run(command, args, options = {}) {
  return spawnSync(command, args, { cwd: root, stdio: "inherit", ...options }).status === 0;
}

export function installPackages() {
  const installed = modifiedAt(join(root, "node_modules/.package-lock.json"));
  if (installed >= modifiedAt(join(root, "package-lock.json"))) return;
  console.log("Installing packages");
  // On Windows npm is a script, which only a shell can start.
  if (!run("npm", ["ci"], { shell: process.platform === "win32" })) process.exit(1);
}

/** Answers the path of an installed Chromium, installing Debian's package when that is possible. */
export function provideChromium() {
  const found = findChromium();
  if (found) return found;
  const asRoot = process.getuid?.() === 0 ? [] : ["sudo", "-n"];
  const apt = (...args) => {
    const [command, ...rest] = [...asRoot, "apt-get", ...args];
    return run(command, rest, {
      stdio: "ignore",
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
  };
  if (process.platform === "linux" && existsSync("/usr/bin/apt-get")) {
    console.log("Installing Chromium");
    if (apt("update") && apt("install", "-y", "--no-install-recommends", "chromium")) return findChromium();
  }
  console.error(
    "Chromium is missing: install it (Debian: apt install chromium) or set CHROMIUM_PATH to one.",
  );
  process.exit(1);
}
