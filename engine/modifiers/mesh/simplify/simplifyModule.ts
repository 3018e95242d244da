/*
 * Puts the simplifier behind a dynamic import, which resolves once its library is ready.
 */
import { WebAssemblyModuleHolder } from "../../../core/page/wasmModules";

export const WebAssemblyModuleSimplify = new WebAssemblyModuleHolder(() =>
  import("./simplifyMesh").then(({ createSimplifyModule }) => createSimplifyModule()),
);
