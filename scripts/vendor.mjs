import { cpSync, existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { root } from "./setup.mjs";

/** The engine's lazily loaded files, by their names below the assets folder, and the packages they come from. */
const FILES = {
  "vendor/system.min.js": "systemjs/dist/system.min.js",
  "vendor/mesh_decoder.js": "draco3d/draco_decoder_nodejs.js",
  "vendor/draco_decoder.wasm": "draco3d/draco_decoder.wasm",
  "vendor/font_parser.js": "opentype.js/dist/opentype.min.js",
  "vendor/vector_graphics.js": "paper/dist/paper-core.min.js",
  "vendor/vector_graphics_offset.js": "paperjs-offset/dist/index.umd.min.js",
  "font/Inter-Regular.woff": "@fontsource/inter/files/inter-latin-400-normal.woff",
  "font/Inter-600.woff": "@fontsource/inter/files/inter-latin-600-normal.woff",
};

/** Puts the engine's asset files beside the built page, where both the app and a plain browser find them. */
export function copyEngineAssets() {
  const target = join(root, "dist/page/zintara/assets");
  mkdirSync(target, { recursive: true });
  if (existsSync(join(root, "assets"))) cpSync(join(root, "assets"), target, { recursive: true });
  for (const [name, source] of Object.entries(FILES))
    cpSync(join(root, "node_modules", source), join(target, name));
}
