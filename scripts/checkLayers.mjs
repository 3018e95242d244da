import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { root } from "./setup.mjs";

/**
 * Checks that value imports only point where a folder may look. Type imports may point anywhere: they are
 * gone when the code runs.
 */

/** Which rooms a room may use besides itself. */
const ROOMS = {
  shared: [],
  host: ["shared"],
  app: ["shared", "engine"],
  engine: ["shared"],
  localPlatform: ["shared"],
};

/** The folders of the page that may load the engine; everything else starts without it. */
const ENGINE_USERS = ["app/viewer/", "app/ar/"];

/** The engine from the ground up: a folder uses the ones before it. Folders on one line are one level. */
const ENGINE = [
  ["core"],
  ["expressions"],
  ["geometry"],
  ["textures"],
  ["materials"],
  ["scene"],
  ["objects", "modifiers"],
  ["ui/model"],
  ["interactions"],
  ["library"],
  ["serialization"],
  ["api", "loading", "import", "export"],
  ["shaders", "render"],
  ["ui", "gizmos", "embed", "viewer", "preview"],
];

const IMPORT =
  /^\s*(?:import|export)\s+(?!type\b)(?:[^'";]*?\sfrom\s+)?["'](\.[^"']+)["']|\bimport\(\s*["'](\.[^"']+)["']\s*\)/gm;
/** Tests, and the files named `test...` that serve them, may use everything. */
const TEST = /(\.test\.tsx?|^test[A-Z]\w*\.tsx?)$/;

function* sources(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* sources(path);
    else if (/\.tsx?$/.test(entry.name) && !TEST.test(entry.name)) yield path;
  }
}

function engineLevel(path) {
  const inside = path.slice("engine/".length);
  let best = -1;
  let length = 0;
  ENGINE.forEach((folders, level) => {
    for (const folder of folders) {
      if (inside.startsWith(`${folder}/`) && folder.length > length) {
        best = level;
        length = folder.length;
      }
    }
  });
  return best;
}

function fault(from, to) {
  const [fromRoom] = from.split("/");
  const [toRoom] = to.split("/");
  if (fromRoom !== toRoom) {
    if (!ROOMS[fromRoom].includes(toRoom)) return `${fromRoom}/ may not use ${toRoom}/`;
    if (toRoom === "engine" && !ENGINE_USERS.some((folder) => from.startsWith(folder)))
      return `only ${ENGINE_USERS.join(" and ")} may load the engine`;
    return null;
  }
  if (fromRoom !== "engine") return null;
  const [fromLevel, toLevel] = [engineLevel(from), engineLevel(to)];
  if (fromLevel < 0) return "this engine folder has no place in the order of scripts/checkLayers.mjs";
  return toLevel > fromLevel ? "this points up; use a type import, a callback or a registry" : null;
}

let faults = 0;
for (const room of Object.keys(ROOMS)) {
  for (const path of sources(join(root, room))) {
    const from = relative(root, path).replaceAll("\\", "/");
    for (const match of readFileSync(path, "utf8").matchAll(IMPORT)) {
      const to = relative(root, resolve(dirname(path), match[1] ?? match[2])).replaceAll("\\", "/");
      const message = to.includes("/") ? fault(from, to) : null;
      if (message) {
        faults++;
        console.error(`${from} imports ${to}: ${message}`);
      }
    }
  }
}
if (faults > 0) process.exit(1);
