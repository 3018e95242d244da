/*
 * Loads the drawing library and its offset extension, joins them and shares the result through one
 * promise. In a page both come through an import map and the module loader; where there is no
 * document, they are required as packages.
 */
import { deferredLibImports, deferredLibs } from "../../core/page/deferredLibs";
import { importDeferredModule, initImportMap } from "../../core/page/moduleLoader";
import { requirePackage } from "../../core/page/requirePackage";
import { getModuleLoaderUrl } from "../../core/page/scriptLoading";
import { AppContext } from "../../core/settings/appContext";

/** The vector-graphics library, whose paths can also be offset. */
export type VectorGraphics = typeof import("paper");
type PathOffset = typeof import("paperjs-offset");

let loading: Promise<VectorGraphics> | null = null;

/** Loads the library on first use. There is one attempt, whether it succeeds or fails. */
export function loadVectorGraphicsModule(): Promise<VectorGraphics> {
  // Assigned before anything is awaited, so calls made during loading get the same promise. A
  // rejected one is kept too.
  loading ??= load();
  return loading;
}

async function load(): Promise<VectorGraphics> {
  const [library, offset] =
    typeof document === "undefined"
      ? await Promise.all([
          requirePackage<VectorGraphics>("paper"),
          requirePackage<PathOffset>("paperjs-offset"),
        ])
      : await loadIntoPage();
  // Adds the offset methods to the library object itself, so it has to happen before callers
  // receive it.
  offset.extendPaperJs(library);
  return library;
}

async function loadIntoPage(): Promise<[VectorGraphics, PathOffset]> {
  const { assetsPath } = AppContext.conf;
  // The map has to be in place before the imports below, which go by name.
  await initImportMap({ imports: deferredLibImports(assetsPath), loaderUrl: getModuleLoaderUrl(assetsPath) });
  const library = await importDeferredModule<VectorGraphics>(deferredLibs.VECTOR_GRAPHICS);
  const offset = await importDeferredModule<PathOffset>(deferredLibs.VECTOR_GRAPHICS_OFFSET);
  if (library === undefined || offset === undefined) {
    throw new Error("The vector-graphics module failed to load");
  }
  return [library, offset];
}
