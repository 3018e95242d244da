/*
 * Finds a Chromium-based browser by looking for known program names in the folders of PATH, then
 * at fixed install locations.
 */
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "microsoft-edge"];
const FIXED = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
];

/** The installed Chromium: `CHROMIUM_PATH` when set, else the first one found; null when there is none. */
export function findChromium() {
  const set = process.env.CHROMIUM_PATH;
  // Returned without a look at the disk, unlike the paths below.
  if (set) return set;
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean);
  // The order of PATH counts before the order of names.
  const found = folders.flatMap((folder) => NAMES.map((name) => join(folder, name))).concat(FIXED);
  return found.find((path) => existsSync(path)) ?? null;
}
