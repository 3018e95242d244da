import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { createCadKernelScript } from "./cadKernel.mjs";
import { readBelow } from "./serveFiles.mjs";
import { root } from "./setup.mjs";

const ASSETS = join(root, "assets");

/**
 * The engine's lazily loaded files, by their names below the assets folder, and the packages they come from.
 * @type {Record<string, string>}
 */
const FILES = {
  "vendor/system.min.js": "systemjs/dist/system.min.js",
  "vendor/mesh_decoder.js": "draco3d/draco_decoder_nodejs.js",
  "vendor/draco_decoder.wasm": "draco3d/draco_decoder.wasm",
  "vendor/mesh_encoder.js": "draco3d/draco_encoder_nodejs.js",
  "vendor/draco_encoder.wasm": "draco3d/draco_encoder.wasm",
  "vendor/font_parser.js": "opentype.js/dist/opentype.min.js",
  "vendor/vector_graphics.js": "paper/dist/paper-core.min.js",
  "vendor/vector_graphics_offset.js": "paperjs-offset/dist/index.umd.min.js",
  "vendor/cad_kernel.wasm": "occt-import-js/dist/occt-import-js.wasm",
  "vendor/cad_kernel.license.txt": "occt-import-js/dist/license.occt.txt",
  "font/Inter-Regular.woff": "@fontsource/inter/files/inter-latin-400-normal.woff",
  "font/Inter-600.woff": "@fontsource/inter/files/inter-latin-600-normal.woff",
};

/**
 * Asset files that are computed from packages.
 * @type {Record<string, () => Promise<Uint8Array>>}
 */
const GENERATED = {
  "vendor/cad_kernel.js": createCadKernelScript,
  /** The two lookup tables of area lights, as half floats. */
  "textures/ltc_mat.bin": async () => {
    const { RectAreaLightTexturesLib } = await import(
      "three/examples/jsm/lights/RectAreaLightTexturesLib.js"
    );
    const { LTC_HALF_1, LTC_HALF_2 } = RectAreaLightTexturesLib.init();
    const tables = [LTC_HALF_1, LTC_HALF_2].map(({ image }) => /** @type {Uint16Array} */ (image.data));
    return Buffer.concat(tables.map((table) => new Uint8Array(table.buffer)));
  },
};

/**
 * Returns an engine asset by its path below the assets folder, or null.
 * @param {string} name
 */
export async function readEngineAsset(name) {
  if (Object.hasOwn(GENERATED, name)) return GENERATED[name]();
  return Object.hasOwn(FILES, name)
    ? readBelow(join(root, "node_modules"), FILES[name])
    : readBelow(ASSETS, name);
}

/** Puts the engine's asset files beside the built page, where both the app and a plain browser find them. */
export async function copyEngineAssets() {
  const target = join(root, "dist/page/zintara/assets");
  cpSync(ASSETS, target, { recursive: true });
  for (const [name, source] of Object.entries(FILES))
    cpSync(join(root, "node_modules", source), join(target, name));
  for (const [name, generate] of Object.entries(GENERATED)) {
    mkdirSync(dirname(join(target, name)), { recursive: true });
    writeFileSync(join(target, name), await generate());
  }
}
