import { Listeners } from "../../core/listeners";
import { getChromeMajorVersion, isMacOSPlatform } from "../../core/page/device";
import { Container } from "../framework/container";
import { Button } from "../kit/button";
import { TextRow } from "../kit/textRow";

const FIRST_AFFECTED_CHROME = 128;
const SEARCH_INTERVAL_MS = 50;
const MESSAGE =
  "Google Chrome is currently experiencing issues. Please use Safari as an alternative until the problem is resolved.";

/** Appends the notice and returns the function that removes it. */
function showNotice(parent: HTMLElement): () => void {
  const button = new Button({ label: "Ok" });
  button.setAsSingleButton();
  const notice = new Container({
    css: ["popup", "context_lost"],
    options: [new TextRow({ label: MESSAGE }), button],
  });
  const remove = () => {
    notice.getElement()?.remove();
    notice.dispose();
  };
  button.sigClick.connect(remove);
  parent.append(notice.element());
  return remove;
}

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
      listeners.on(canvas, "webglcontextlost", () => listeners.add(showNotice(element)));
    }, SEARCH_INTERVAL_MS);
    listeners.add(() => clearInterval(search));
  }
  return () => listeners.removeAll();
}
