import { errorMessage } from "../../../shared/errorMessage";
import { sleep } from "../../../shared/sleep";
import { type DeferredLib, deferredLibs, type ImportMap } from "./deferredLibs";
import { LOADER_SCRIPT_ATTEMPTS, loadScriptElement, toAbsoluteUrl } from "./scriptLoading";

const RETRY_DELAY_MS = 50;
const IMPORT_MAP_TYPE = "systemjs-importmap";

/** The page's module loader, which its script puts there. */
interface ModuleLoader {
  import(name: string): Promise<{ default: unknown }>;
  addImportMap(map: { imports: ImportMap }): void;
}

function findLoader(): ModuleLoader | null {
  const { System } = globalThis as { System?: Partial<ModuleLoader> };
  const isComplete = typeof System?.import === "function" && typeof System.addImportMap === "function";
  return isComplete ? (System as ModuleLoader) : null;
}

/** Runs the loader's source in place, where its script can't be loaded from a URL. */
export async function injectModuleLoaderSource(source: string): Promise<void> {
  const script = document.createElement("script");
  script.text = source;
  document.head.appendChild(script);
  if (findLoader() === null) throw new Error("Module loader source injected but the loader is incomplete");
}

async function fetchLoaderSource(url: string): Promise<string> {
  const response = await fetch(url, { credentials: "omit", mode: "cors", cache: "force-cache" });
  if (!response.ok) throw new Error(`Module loader fetch failed ${response.status} for ${url}`);
  return response.text();
}

/** Obtains the loader through a script element, then from its source in two ways. Returns its absolute URL. */
export async function loadModuleLoader(loaderUrl: string): Promise<string> {
  const url = toAbsoluteUrl(loaderUrl);
  const failures: string[] = [];
  for (let attempt = 1; attempt <= LOADER_SCRIPT_ATTEMPTS; attempt++) {
    try {
      await loadScriptElement(url);
      return url;
    } catch (error) {
      failures.push(`script#${attempt}: ${errorMessage(error)}`);
      if (attempt < LOADER_SCRIPT_ATTEMPTS) await sleep(RETRY_DELAY_MS * attempt);
    }
  }
  try {
    const source = await fetchLoaderSource(url);
    const blobUrl = URL.createObjectURL(new Blob([source], { type: "text/javascript" }));
    try {
      await loadScriptElement(blobUrl);
    } catch (error) {
      failures.push(`fetch+blob: ${errorMessage(error)}`);
      await injectModuleLoaderSource(source);
    } finally {
      URL.revokeObjectURL(blobUrl);
    }
    return url;
  } catch (error) {
    failures.push(`fetch: ${errorMessage(error)}`);
    throw new Error(`Failed to load module loader from ${url} (${failures.join("; ")})`);
  }
}

export interface LoaderSetup {
  readonly imports: ImportMap;
  readonly loaderUrl: string;
}

/** Cached for the page's life; cleared after a failure, so that the next call retries. */
let systemReady: Promise<void> | null = null;

/** Makes the module loader available with its import map. Only the first map takes effect. */
export function initImportMap(setup: LoaderSetup): Promise<void> {
  systemReady ??= setUpLoader(setup).catch((error) => {
    console.error("Failed to init module loader:", error);
    systemReady = null;
    throw error;
  });
  return systemReady;
}

async function setUpLoader({ imports, loaderUrl }: LoaderSetup): Promise<void> {
  if (findLoader() === null) await loadModuleLoader(loaderUrl);
  if (document.querySelector(`script[type="${IMPORT_MAP_TYPE}"]`) !== null) return;
  const element = document.createElement("script");
  element.type = IMPORT_MAP_TYPE;
  element.text = JSON.stringify({ imports });
  document.head.appendChild(element);
  // The loader reads such elements only once, which may have been before.
  findLoader()?.addImportMap({ imports });
}

/** Libraries that look for another one in the page when they start. */
const PREREQUISITES: Partial<Record<string, DeferredLib>> = {
  [deferredLibs.VECTOR_GRAPHICS_OFFSET]: deferredLibs.VECTOR_GRAPHICS,
};

/** The default export of a module; nothing when it can't be imported, which is only logged. */
export async function importDeferredModule<T = unknown>(moduleName: string): Promise<T | undefined> {
  if (findLoader() === null) await systemReady;
  const loader = findLoader();
  if (loader === null) throw new Error("Module loader failed to import/initialize");
  try {
    const prerequisite = PREREQUISITES[moduleName];
    if (prerequisite) await loader.import(prerequisite);
    const { default: library } = await loader.import(moduleName);
    console.log(`Loaded module ${moduleName} via module loader`, library);
    return library as T;
  } catch (error) {
    console.error(`Error while importing module ${moduleName}:`, error);
    return undefined;
  }
}
