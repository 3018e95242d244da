import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./scripts/chromium.mjs";

process.env.TZ = "UTC";

const ignored = ["**/node_modules/**", "dist/**"];
/** How long a page may take for what a test expects of it, on a busy machine. */
const patience = { poll: { timeout: 15_000 } };

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "node",
          include: ["**/*.test.ts"],
          exclude: [...ignored, "**/*.browser.test.ts", "e2e/**"],
          setupFiles: ["./scripts/failOnConsoleError.ts"],
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        define: { global: "globalThis" },
        // Named here so that a first run doesn't reload its tests when it comes across them.
        optimizeDeps: {
          include: [
            "@tanstack/react-query",
            "dompurify",
            "lottie-web/build/player/lottie_light",
            "lottie-web/build/player/lottie_light_canvas",
            "lucide-react",
            "omggif",
            "pako",
            "poly2tri",
            "react",
            "react-dom/client",
            "react-router",
            "react/jsx-dev-runtime",
            "three",
            "three/examples/jsm/loaders/EXRLoader.js",
            "zustand",
          ],
        },
        test: {
          name: "browser",
          include: ["**/*.browser.test.{ts,tsx}"],
          exclude: ignored,
          setupFiles: ["./scripts/failOnConsoleError.ts"],
          testTimeout: 60_000,
          hookTimeout: 60_000,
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
          testTimeout: 60_000,
          hookTimeout: 120_000,
          expect: patience,
        },
      },
    ],
  },
});
