/** How often the module loader's script is tried before the fallbacks. */
export const LOADER_SCRIPT_ATTEMPTS = 3;

const ABSOLUTE_URL = /^(?:https?:\/\/|blob:)/i;

export function getModuleLoaderUrl(assetsPath: string): string {
  return `${assetsPath}/vendor/system.min.js`;
}

/** Resolves a URL against the page's origin, not its path; what can't be resolved stays as it is. */
export function toAbsoluteUrl(url: string): string {
  const origin = globalThis.location?.origin;
  return ABSOLUTE_URL.test(url) || !origin || !URL.canParse(url, origin) ? url : new URL(url, origin).href;
}

export function loadScriptElement(url: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement("script");
    script.async = false;
    script.onload = () => resolve();
    script.onerror = () => reject(new Error(`Failed to load module loader from ${url}`));
    script.src = url;
    document.head.appendChild(script);
  });
}
