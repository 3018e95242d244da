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

/** The app page. It is served from the host's page server, so every reference in it is relative. */
export default defineConfig({
  root: "app",
  base: "./",
  publicDir: "public",
  plugins: [react(), stylesAfterCover, serveFiles("/zintara/assets", readEngineAsset)],
  define: { global: "globalThis" }, // the triangulation library knows only Node's name
  build: {
    outDir: "../dist/page",
    emptyOutDir: true,
    target: "es2022",
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
  },
});
