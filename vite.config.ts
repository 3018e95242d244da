import { resolve } from "node:path";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { serveFiles } from "./scripts/serveFiles.mjs";
import { readEngineAsset } from "./scripts/vendor.mjs";

/**
 * Loads the page's styles after its static cover, which brings its own: the cover shows while they are on
 * their way.
 */
const stylesAfterCover: Plugin = {
  name: "styles-after-cover",
  transformIndexHtml: {
    order: "post",
    handler: (html) => {
      const styles = /\s*<link rel="stylesheet"[^>]*>/g;
      return html.replace(styles, "").replace(/\s*<\/body>/, `${html.match(styles)?.join("") ?? ""}$&`);
    },
  },
};

/** The window's content policy allows no inline script, so the one that prepares hot reloading becomes a module. */
const refreshWithoutInlineScript: Plugin = {
  name: "refresh-without-inline-script",
  apply: "serve",
  transformIndexHtml: (html) =>
    html.replace(
      /<script type="module">[^<]*injectIntoGlobalHook[^<]*/,
      '<script type="module" src="/@id/@vitejs/plugin-react/preamble">',
    ),
};

/** The window sees the page under another port and forwards no sockets, so hot reloading needs to know this one. */
const DEV_PORT = 5173;

/** The app page. It is served from the host's page server, so every reference in it is relative. */
export default defineConfig({
  root: "app",
  base: "./",
  publicDir: "public",
  plugins: [
    react(),
    refreshWithoutInlineScript,
    stylesAfterCover,
    serveFiles("/zintara/assets", readEngineAsset),
  ],
  define: { global: "globalThis" }, // the triangulation library knows only Node's name
  optimizeDeps: { exclude: ["manifold-3d"] }, // it finds its WebAssembly file beside itself
  server: { port: DEV_PORT, strictPort: true, hmr: { clientPort: DEV_PORT } },
  build: {
    outDir: "../dist/page",
    emptyOutDir: true,
    target: "es2022",
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000, // the engine, which loads from disk when a project opens
    rollupOptions: {
      external: [
        "node:module", // the boolean library imports it only when it runs in Node
        /^\/zintara\/assets\//, // the engine's assets are served beside the page
      ],
      input: {
        index: resolve("app/index.html"),
        ar: resolve("app/ar.html"),
        arFiles: resolve("app/webPages/arFilesPage.ts"),
        share: resolve("app/webPages/sharePage.ts"),
        preview: resolve("app/webPages/previewPage.ts"),
        embed: resolve("engine/embed/host/index.ts"),
      },
      preserveEntrySignatures: "exports-only",
      // The platform's share page and the pages that embed it name their scripts, so those have no hash.
      output: { entryFileNames: ({ name }) => (name === "index" ? "assets/[name]-[hash].js" : "[name].js") },
    },
  },
});
