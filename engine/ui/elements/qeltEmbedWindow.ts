import { AppContext } from "../../core/settings/appContext";
import { createElement } from "../framework/markup";
import { toFrameUrl } from "../model/frameUrl";
import { sanitizeEmbedCode } from "../model/widgets/embedData";
import { isolateTree } from "./isolateStyles";
import { CONTENT_BOX_FRAME, QeltTargetedWebComponent } from "./qeltWebComponent";
import { getObservedAttributes, WebCompType } from "./vocabulary";

/** Whether the engine runs inside the editing application. */
function isKavrel(): boolean {
  return AppContext.conf.assetsPath.startsWith("/kavrel/");
}

/** Only web URLs load: any other, a relative one included, would run with the rights of the page. */
function setSource(frame: Element, url: string | null | undefined): void {
  const source = toFrameUrl(url ?? "");
  if (source) frame.setAttribute("src", source);
  else frame.removeAttribute("src");
}

function parseCode(code: string, fontPrefix?: string): DocumentFragment {
  const { content } = Object.assign(createElement("template"), { innerHTML: sanitizeEmbedCode(code) });
  for (const frame of content.querySelectorAll("[src]")) setSource(frame, frame.getAttribute("src"));
  isolateTree(content, fontPrefix);
  return content;
}

function createFrame(url: string | undefined): HTMLIFrameElement {
  const frame = Object.assign(createElement("iframe"), { width: "100%", height: "100%" });
  setSource(frame, url);
  return frame;
}

/** Shows an outside page, given by its `url` or by embed `code`. */
export class QeltEmbedWindow extends QeltTargetedWebComponent {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["font_prefix", "url", "code"]);
  }

  private readonly content = this.getPart("slot");

  constructor() {
    super(WebCompType.EMBED_WINDOW, ".qelt-embed");
    this.initialData = { ...this.data, font_prefix: "", url: "", code: "" };
  }

  update(): void {
    this.updateEmbed();
  }

  /** Loads the embedded page anew. */
  updateEmbed(): void {
    const { code, url, font_prefix } = this.data;
    this.content.replaceChildren(code ? parseCode(code, font_prefix) : createFrame(url));
    if (isKavrel()) this.addPlaceholder();
  }

  override getCustomStyles(): string {
    return super.getCustomStyles() + CONTENT_BOX_FRAME;
  }

  /** Covers the page in the editor, where clicks select the widget. */
  private addPlaceholder(): void {
    const frame = this.content.querySelector("iframe");
    const image = createElement("img");
    image.src = `${AppContext.conf.assetsPath}/images/svg/embed-placeholder.svg`;
    image.alt = "placeholder for embed";
    image.style.cssText = frame?.style.cssText ?? "";
    for (const side of ["width", "height"] as const) {
      image.setAttribute(side, frame ? frame.getAttribute(side) || frame.style[side] : "100%");
    }
    if (frame) frame.after(image);
    else this.content.append(image);
  }
}
