import { WebAssemblyModuleHolder } from "../../../core/page/wasmModules";

export const WebAssemblyModuleSimplify = new WebAssemblyModuleHolder(() =>
  import("./simplifyMesh").then(({ createModule }) => createModule()),
);
