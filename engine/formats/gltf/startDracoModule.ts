/*
 * Readies the import map, imports the module's factory by name and calls it through
 * `withVendorFiles`, giving each caller the result of a fresh factory call.
 */
import { type DeferredLib, deferredLibImports } from "../../core/page/deferredLibs";
import { type ModuleFactory, withVendorFiles } from "../../core/page/moduleFactory";
import { importDeferredModule, initImportMap } from "../../core/page/moduleLoader";
import { getModuleLoaderUrl } from "../../core/page/scriptLoading";
import { AppContext } from "../../core/settings/appContext";

/** Loads and starts the mesh decoder or encoder; null when its script can't be loaded. */
export async function startDracoModule<Module>(name: DeferredLib): Promise<Module | null> {
  const { assetsPath } = AppContext.conf;
  // Awaited first, so that the map is in place when the import below resolves its name.
  await initImportMap({ imports: deferredLibImports(assetsPath), loaderUrl: getModuleLoaderUrl(assetsPath) });
  const createModule = await importDeferredModule<ModuleFactory<Module>>(name);
  return createModule ? withVendorFiles(createModule)() : null;
}
