import { readdirSync, readFileSync } from "node:fs";
import { join, posix } from "node:path";
import { root } from "./setup.mjs";

/**
 * Checks that value imports only point where a folder may look. Type imports may point anywhere: they are
 * gone when the code runs.
 */

/**
 * What each top-level folder may use besides itself.
 * @type {Record<string, string[]>}
 */
const FOLDERS = {
  shared: [],
  host: ["shared"],
  app: ["shared", "engine"],
  engine: ["shared"],
  localPlatform: ["shared"],
};

/** What of the page may load the engine; everything else starts without it. */
const ENGINE_USERS = ["app/viewer/engineHost/startEngine.ts", "app/ar/", "app/webPages/"];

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
  ["formats"],
  ["api", "loading", "import", "export"],
  ["shaders", "render"],
  ["ui", "gizmos", "embed", "viewer", "preview"],
];

/**
 * Packages that are imported in one place only, which prepares them for everyone else.
 * @type {Record<string, string>}
 */
const WRAPPED_PACKAGES = { three: "engine/core/math/index.ts" };

const VALUE_IMPORT =
  /^\s*(?:import|export)\s+(?!type\b)(?:[^'";]*?\sfrom\s+)?["']([^"']+)["']|\bimport\(\s*["']([^"']+)["']\s*\)/gm;
/** Tests and the contents of `testing/` folders may use everything, and no product code may use them. */
const TEST_CODE = /\.test(\.tsx?)?$|(^|\/)testing(\/|$)/;

/** @param {string} folder */
function listSources(folder) {
  return readdirSync(join(root, folder), { recursive: true, encoding: "utf8" })
    .map((name) => `${folder}/${name.replaceAll("\\", "/")}`)
    .filter((path) => /\.tsx?$/.test(path) && !TEST_CODE.test(path));
}

/** @param {string} path */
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

/**
 * Returns why a file may not import a module, or null.
 * @param {string} from
 * @param {string} specifier
 */
function findFault(from, specifier) {
  if (!specifier.startsWith(".")) {
    const wrapper = WRAPPED_PACKAGES[specifier];
    return wrapper && wrapper !== from ? `import it through ${wrapper}` : null;
  }
  const to = posix.join(posix.dirname(from), specifier);
  if (TEST_CODE.test(to)) return "product code may not use test code";
  if (!to.includes("/")) return null;
  const [fromFolder] = from.split("/");
  const [toFolder] = to.split("/");
  if (fromFolder !== toFolder) {
    if (!FOLDERS[fromFolder].includes(toFolder)) return `${fromFolder}/ may not use ${toFolder}/`;
    if (toFolder === "engine" && !ENGINE_USERS.some((folder) => from.startsWith(folder)))
      return `only ${ENGINE_USERS.join(", ")} may load the engine`;
    return null;
  }
  if (fromFolder !== "engine") return null;
  const [fromLevel, toLevel] = [engineLevel(from), engineLevel(to)];
  if (fromLevel < 0) return "this engine folder has no place in the order of scripts/checkLayers.mjs";
  return toLevel > fromLevel ? "this points up; use a type import, a callback or a registry" : null;
}

for (const from of Object.keys(FOLDERS).flatMap(listSources)) {
  for (const match of readFileSync(join(root, from), "utf8").matchAll(VALUE_IMPORT)) {
    const specifier = match[1] ?? match[2];
    const fault = findFault(from, specifier);
    if (fault === null) continue;
    console.error(`${from} imports ${specifier}: ${fault}`);
    process.exitCode = 1;
  }
}
