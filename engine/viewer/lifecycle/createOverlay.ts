/*
 * Builds the viewer's DOM in a document or shadow root: the loader, a root div, the rendered UI
 * and, inside the UI's docked wrapper, the canvas. The appended elements, the UI and the
 * context-lost handler each hand their undoing to `connections`, so clearing those takes the
 * overlay down again.
 */
import type { Listeners } from "../../core/listeners";
import { deployment } from "../../core/platform/deployment";
import { installContextLostHandler } from "../../ui/overlay/contextLostNotice";
import { LottieLoader } from "../../ui/overlay/lottieLoader";
import { ZintaraUi } from "../../ui/overlay/zintaraUi";
import type { AppOptions } from "../app";

const ROOT_ID = "root";

/** Puts the canvas, and all that is shown around and above it, into the document root. */
export function createOverlay(
  documentRoot: Document | ShadowRoot,
  options: AppOptions,
  connections: Listeners,
  fontPrefix: string,
): ZintaraUi {
  const append = (parent: ParentNode, element: Element) => {
    parent.append(element);
    connections.add(() => element.remove());
  };
  if (location.hostname.endsWith(`.${deployment.platformDomain}`)) {
    append(
      document.head,
      Object.assign(document.createElement("link"), { rel: "shortcut icon", href: deployment.faviconUrl }),
    );
  }

  // A document can hold only one root element, so what is shown goes into its body, while a shadow
  // root takes the elements directly.
  const parent = documentRoot instanceof ShadowRoot ? documentRoot : documentRoot.body;
  const lottieWrapper = new LottieLoader();
  append(parent, lottieWrapper.element());
  append(parent, Object.assign(document.createElement("div"), { id: ROOT_ID }));
  const ui = new ZintaraUi({
    documentRoot,
    rootId: ROOT_ID,
    lottieWrapper,
    iconsSpriteUrl: options.iconsSpriteUrl,
    fontPrefix,
  }).render();
  connections.add(() => ui.dispose());

  const canvas = Object.assign(document.createElement("canvas"), {
    id: "mainCanvas",
    className: "active",
    width: 1102,
    height: 872,
  });
  // A canvas takes no keyboard focus by default; an embedded one stays out of the tab order.
  if (!options.embedded) canvas.tabIndex = 0;
  ui.getDockedWrapper().setCanvas(canvas);
  connections.add(installContextLostHandler(ui.element()));
  return ui;
}
