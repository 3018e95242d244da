/*
 * Splits the tests into four projects by file name and folder: plain Node tests, engine tests,
 * tests inside headless Chromium, and end-to-end tests. The include and exclude patterns work as a
 * pair, so that a file runs in one project only. The browser project also starts a server with its
 * own plugins, which hands the pages engine assets and sample files. The end-to-end project comes
 * in a later group than the others, so its heavy runs don't compete with them.
 */
import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./scripts/chromium.mjs";
import { readBelow, serveFiles } from "./scripts/serveFiles.mjs";
import { readEngineAsset } from "./scripts/vendor.mjs";

// Set while the config loads, before the test processes start and inherit it, so that local dates
// come out the same on every machine.
process.env.TZ = "UTC";

/**
 * An `exclude` replaces Vitest's default list, so node_modules has to be named again.
 */
const ignored = ["**/node_modules/**", "dist/**"];
/** How long a test waits for what it expects, on a busy machine. */
const patience = { poll: { timeout: 30_000 } };
/**
 * The server reads below this folder, and `define` gives the tests the same path. `define` inserts
 * its value as code, hence JSON.stringify for the quotes; the fallback keeps that from receiving
 * undefined.
 */
const sampleFiles = process.env.SAMPLE_FILES ?? "";

const nodeIgnored = [...ignored, "**/*.browser.test.ts", "e2e/**"];
/**
 * Shared by the node and engine projects. The test timeout is four times the 30 seconds of a poll,
 * so a poll that fails can report what it saw before the test itself is cut off. A plain `expect`
 * still checks once.
 */
const nodeTests = {
  setupFiles: ["./scripts/failOnConsoleError.ts"],
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: patience,
};

/**
 * The projects inherit nothing from one another, so shared options are spread or repeated in each.
 * With `isolate: false`, engine test files in one worker see the same module instances: state that
 * one file leaves changed reaches the next, so each must clean up after itself.
 */
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...nodeTests,
          name: "node",
          include: ["**/*.test.ts"],
          exclude: [...nodeIgnored, "engine/**"],
        },
      },
      // The engine's tests share their modules, which take longer to load than the tests take to run.
      {
        test: {
          ...nodeTests,
          name: "engine",
          include: ["engine/**/*.test.ts"],
          exclude: nodeIgnored,
          isolate: false,
        },
      },
      {
        plugins: [
          serveFiles("/zintara/assets", readEngineAsset),
          serveFiles("/sample-files", (name) => (sampleFiles ? readBelow(sampleFiles, name) : null)),
        ],
        define: { global: "globalThis", "import.meta.env.SAMPLE_FILES": JSON.stringify(sampleFiles) },
        // Named here so that a first run doesn't reload its tests when it comes across them.
        optimizeDeps: {
          exclude: ["manifold-3d", "tinyusdz"], // they find their WebAssembly files beside themselves
          include: [
            "@tanstack/react-query",
            "dompurify",
            "@noble/hashes/legacy.js",
            "@noble/hashes/sha2.js",
            "fast-png",
            "fflate",
            "fuse.js",
            "lottie-web/build/player/lottie_light",
            "lottie-web/build/player/lottie_light_canvas",
            "lucide-react",
            "omggif",
            "pako",
            "poly2tri",
            "qrcode",
            "react",
            "react-dom/client",
            "react-router",
            "react/jsx-dev-runtime",
            "three",
            "three/examples/jsm/loaders/DRACOLoader.js",
            "three/examples/jsm/loaders/EXRLoader.js",
            "three/examples/jsm/loaders/SVGLoader.js",
            "three/examples/jsm/loaders/FBXLoader.js",
            "three/examples/jsm/loaders/ColladaLoader.js",
            "three/examples/jsm/loaders/MTLLoader.js",
            "three/examples/jsm/loaders/OBJLoader.js",
            "three/examples/jsm/loaders/STLLoader.js",
            "three/examples/jsm/loaders/USDLoader.js",
            "gltf-validator",
            "pixelmatch",
            "meshoptimizer/simplifier",
            "iwer",
            "jsqr",
            "three/examples/jsm/loaders/GLTFLoader.js",
            "zustand",
            "zustand/middleware",
            "zustand/react/shallow",
          ],
        },
        test: {
          name: "browser",
          include: ["**/*.browser.test.{ts,tsx}"],
          exclude: ignored,
          setupFiles: ["./scripts/failOnConsoleError.ts"],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          expect: patience,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium() ?? undefined,
                args: [
                  "--autoplay-policy=no-user-gesture-required",
                  "--use-angle=swiftshader",
                  "--enable-unsafe-swiftshader",
                ],
              },
            }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      {
        test: {
          name: "e2e",
          include: ["e2e/**/*.test.ts"],
          exclude: ignored,
          css: true, // the platform's pages are shown
          maxWorkers: 4, // each runs the app, whose WebGL may take several cores
          sequence: { groupOrder: 1 },
          testTimeout: 240_000,
          hookTimeout: 120_000,
          expect: patience,
        },
      },
    ],
  },
});
