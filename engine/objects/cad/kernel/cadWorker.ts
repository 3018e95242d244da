/*
 * Answers the CAD requests posted to a worker. A request with a file is imported and any other is
 * meshed; the result, or the text of the error, is posted back. The first request loads the
 * kernel, which later ones reuse.
 */
import { errorMessage } from "../../../../shared/errorMessage";
import type { CadFormat } from "../occtModule";
import { importShapes, type Kernel, type MeshRequest, meshShapes } from "./cadKernel";

export type CadRequest = { readonly format: CadFormat; readonly file: Uint8Array } | MeshRequest;
export type CadResponse<Result> = { readonly result: Result } | { readonly error: string };

let kernel: Kernel | undefined;

async function loadKernel(vendorUrl: string): Promise<Kernel> {
  try {
    const { default: create } = await import(/* @vite-ignore */ `${vendorUrl}cad_kernel.js`);
    const ignore = () => {}; // it logs a file's errors besides failing
    return await create({ locateFile: () => `${vendorUrl}cad_kernel.wasm`, print: ignore, printErr: ignore });
  } catch (error) {
    throw new Error(`The CAD kernel can't be loaded: ${error}`);
  }
}

/** One request at a time. */
self.onmessage = async ({
  data: { vendorUrl, request },
}: MessageEvent<{ vendorUrl: string; request: CadRequest }>) => {
  try {
    // Set only once the load succeeds, so after a failed load the next request tries again. A
    // request arriving during the load would start a second one.
    kernel ??= await loadKernel(vendorUrl);
    self.postMessage({
      result:
        "file" in request ? importShapes(kernel, request.format, request.file) : meshShapes(kernel, request),
    });
  } catch (error) {
    self.postMessage({ error: errorMessage(error) });
  }
};
