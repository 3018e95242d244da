/*
 * Bundles the sample maker with Vite, then runs it in Chromium pages whose localhost requests are
 * answered from disk, with no server listening. Three workers drain one shared list of names; each
 * name gets a page of its own, and the data URLs it returns are decoded into files. Packages must
 * be installed before Vite and Playwright are imported, and the bundle must be complete before a
 * page asks for it.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { extname, join } from "node:path";
import { readBelow, TYPES } from "./serveFiles.mjs";
import { installPackages, provideChromium, root } from "./setup.mjs";
import { readEngineAsset } from "./vendor.mjs";

/** Saves the sample projects, or those whose names contain an argument, and draws their cards for the local platform. */
installPackages();
const [{ build }, { chromium }] = await Promise.all([import("vite"), import("playwright")]);

const OUTPUT = join(root, "localPlatform/sample");
const BUNDLE = join(root, ".cache/samples");
const ASSETS_PATH = "/zintara/assets/";
const SAVED_AT = "2026-05-11T08:30:00Z";
const wanted = process.argv.slice(2);
const names = readdirSync(join(root, "sampleProjects/projects"))
  .map((file) => file.replace(/\.ts$/, ""))
  .filter((name) => wanted.length === 0 || wanted.some((part) => name.includes(part)));
if (names.length === 0) throw new Error(`No sample project is named like ${wanted.join(" or ")}`);

// Strict entry signatures keep the export of makeSample, which the pages import by name; an app
// build would otherwise drop it.
await build({
  configFile: false,
  root,
  publicDir: false,
  logLevel: "error",
  define: { global: "globalThis" },
  build: {
    outDir: BUNDLE,
    minify: false,
    rollupOptions: {
      input: join(root, "sampleProjects/makeSample.ts"),
      preserveEntrySignatures: "strict",
      output: { entryFileNames: "[name].js" },
    },
  },
});
const browser = await chromium.launch({
  executablePath: provideChromium(),
  args: ["--use-angle=swiftshader", "--enable-unsafe-swiftshader"],
});

/**
 * Makes the ids of a page repeatable, so that an unchanged project keeps its bytes.
 * @param {string} name
 */
function seedRandomValues(name) {
  // Playwright sends this function to the page as source, so it can use nothing from the module
  // around it. The name "a" gives the seed 1 * 31 + 97 = 128.
  let state = [...name].reduce((sum, character) => Math.imul(sum, 31) + character.charCodeAt(0), 1);
  const next = () => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return state >>> 0;
  };
  Object.assign(crypto, {
    getRandomValues: (/** @type {Uint8Array} */ array) => {
      // A byte array keeps the low eight bits of each 32-bit value.
      array.set(array.map(next));
      return array;
    },
  });
}

/**
 * @param {string} path
 * @param {string} dataUrl
 */
function write(path, dataUrl) {
  const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(",") + 1), "base64");
  writeFileSync(join(OUTPUT, path), bytes);
  console.log(`${path}: ${Math.round(bytes.length / 1024)} kB`);
}

/** @param {import("playwright").Route} route */
async function serve(route) {
  const { pathname } = new URL(route.request().url());
  // An empty document suffices: it gives the page an origin from which to import the bundle.
  if (pathname === "/") return route.fulfill({ contentType: "text/html", body: "<!doctype html>" });
  const bytes = await (pathname.startsWith(ASSETS_PATH)
    ? readEngineAsset(pathname.slice(ASSETS_PATH.length))
    : readBelow(BUNDLE, pathname));
  if (!bytes) return route.fulfill({ status: 404 });
  return route.fulfill({ contentType: TYPES[extname(pathname)], body: Buffer.from(bytes) });
}

/** @param {string} name */
async function make(name) {
  const page = await browser.newPage();
  /** @param {unknown} problem */
  const report = (problem) => {
    console.error(`${name}: ${problem}`);
    // Sets the exit code without exiting, so the remaining samples are still made.
    process.exitCode = 1;
  };
  page.on("pageerror", (error) => report(error.stack));
  page.on("console", (message) => message.type() === "error" && report(message.text()));
  // The seed, clock and route must be in place before navigation, or the page could start without
  // them.
  await page.addInitScript(seedRandomValues, name);
  await page.clock.setFixedTime(SAVED_AT);
  await page.route("http://localhost/**", serve);
  await page.goto("http://localhost/");
  try {
    const { archive, card } = await page.evaluate(
      `import("/makeSample.js").then((module) => module.makeSample("${name}"))`,
    );
    write(`projects/${name}.qelt3`, archive);
    write(`images/${name}.jpg`, card);
  } catch (error) {
    report(error);
  }
  await page.close();
}

mkdirSync(join(OUTPUT, "projects"), { recursive: true });
const work = async () => {
  // Taking a name is synchronous, so no two workers get the same one.
  for (let name = names.shift(); name; name = names.shift()) await make(name);
};
await Promise.all([work(), work(), work()]);
await browser.close();
