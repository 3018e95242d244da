/*
 * Puts off importing the decal cutter until it is requested.
 */
import { WebAssemblyModuleHolder } from "../../../core/page/wasmModules";

export const WebAssemblyModuleDecals = new WebAssemblyModuleHolder(() => import("./generateDecal"));
