import { Listeners } from "../../core/listeners";
import { getChromeMajorVersion, isMacOSPlatform } from "../../core/page/device";
import { showNotice } from "./notice";

const FIRST_AFFECTED_CHROME = 128;
const SEARCH_INTERVAL_MS = 50;
const MESSAGE =
  "Google Chrome is currently experiencing issues. Please use Safari as an alternative until the problem is resolved.";

/**
 * Recent versions of Chrome on macOS lose WebGL contexts through a fault of their own. There, each loss of the canvas
 * inside the element shows a notice. Returns the function that uninstalls it.
 */
export function installContextLostHandler(element: HTMLElement): () => void {
  const listeners = new Listeners();
  if (isMacOSPlatform() && (getChromeMajorVersion() ?? 0) >= FIRST_AFFECTED_CHROME) {
    const search = setInterval(() => {
      const canvas = element.querySelector("canvas");
      if (!canvas) return;
      clearInterval(search);
      listeners.on(canvas, "webglcontextlost", () => listeners.add(showNotice(element, MESSAGE)));
    }, SEARCH_INTERVAL_MS);
    listeners.add(() => clearInterval(search));
  }
  return () => listeners.removeAll();
}
