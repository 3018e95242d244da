import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** The app page. It is served from the host's page server, so every reference in it is relative. */
export default defineConfig({
  root: "app",
  base: "./",
  publicDir: "public",
  plugins: [react()],
  build: {
    outDir: "../dist/page",
    emptyOutDir: true,
    target: "es2022",
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
  },
});
