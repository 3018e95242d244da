import { defineConfig } from "vite";

/** The Node processes: the host and the local platform. Packages stay outside and load from node_modules. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: "dist",
    emptyOutDir: false,
    target: "node20",
    rollupOptions: {
      input: { "host/main": "host/main.ts", "localPlatform/main": "localPlatform/main.ts" },
      output: { entryFileNames: "[name].js", chunkFileNames: "chunks/[name]-[hash].js" },
    },
  },
});
