import { AppContext } from "../settings/appContext";

/** What the generated script of a WebAssembly module takes to find its other files. */
export interface ModuleOptions {
  locateFile?(name: string): string;
  /** The folder of the module's files, with a slash at its end. */
  scriptDirectory?: string;
  /** What the module's threads run. */
  mainScriptUrlOrBlob?: string;
}

export type ModuleFactory<Module> = (options?: ModuleOptions) => Module | Promise<Module>;

/**
 * Wraps the factory of a WebAssembly module so that it finds its files in the vendor folder, unless the caller says where
 * they are. `workerScript` is the file that a module with threads starts them with.
 */
export function withVendorFiles<Module>(
  factory: ModuleFactory<Module>,
  workerScript?: string,
): ModuleFactory<Module> {
  const wrapped: ModuleFactory<Module> = (options = {}) => {
    const folder = options.scriptDirectory ?? `${AppContext.conf.assetsPath}/vendor/`;
    // A worker can't resolve a URL against the page.
    const workerUrl = workerScript && (options.mainScriptUrlOrBlob ?? resolveInPage(folder + workerScript));
    const locateFile = (name: string) =>
      workerUrl && /\.worker\.m?js$/.test(name) ? workerUrl : folder + name;
    return factory({ locateFile, ...(workerUrl && { mainScriptUrlOrBlob: workerUrl }), ...options });
  };
  return Object.assign(wrapped, factory);
}

function resolveInPage(url: string): string {
  return typeof location === "undefined" ? url : new URL(url, location.href).href;
}
