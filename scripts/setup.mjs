import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync, statSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { findChromium } from "./chromium.mjs";

/** What a fresh clone lacks. Uses nothing but Node, since the packages may not be there yet. */
export const root = resolve(dirname(fileURLToPath(import.meta.url)), "..");

/**
 * @param {string} reason
 * @returns {never}
 */
function giveUp(reason) {
  console.error(reason);
  process.exit(1);
}

const [major, minor] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19))
  giveUp(`Orbiden Manager needs Node 20.19 or newer; this is ${process.version}.`);
try {
  accessSync(root, constants.W_OK);
} catch {
  giveUp(
    `Packages and builds go into ${root}, which can't be written to: clone the project into a folder of yours.`,
  );
}

/** @param {string} path */
const modifiedAt = (path) => (existsSync(path) ? statSync(path).mtimeMs : 0);

/**
 * @param {string} command
 * @param {string[]} args
 */
function run(command, args, options = {}) {
  return spawnSync(command, args, { cwd: root, stdio: "inherit", ...options }).status === 0;
}

export function installPackages() {
  const installed = modifiedAt(join(root, "node_modules/.package-lock.json"));
  if (installed >= modifiedAt(join(root, "package-lock.json"))) return;
  console.log("Installing packages");
  // On Windows npm is a script, which only a shell can start.
  if (!run("npm", ["ci"], { shell: process.platform === "win32" }))
    giveUp("The packages can't be installed, for the reason above. A first start needs the network.");
}

/** Returns the path of an installed Chromium, installing Debian's package when that is possible. */
export function provideChromium() {
  const found = findChromium();
  if (found) return found;
  const asRoot = process.getuid?.() === 0 ? [] : ["sudo", "-n"];
  /** @param {string[]} args */
  const apt = (...args) => {
    const [command, ...rest] = [...asRoot, "apt-get", ...args];
    return run(command, rest, {
      stdio: "ignore",
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
  };
  if (process.platform === "linux" && existsSync("/usr/bin/apt-get")) {
    console.log("Installing Chromium");
    if (apt("update")) apt("install", "-y", "--no-install-recommends", "chromium");
  }
  return (
    findChromium() ??
    giveUp("Chromium is missing: install it (Debian: apt install chromium) or set CHROMIUM_PATH to one.")
  );
}
