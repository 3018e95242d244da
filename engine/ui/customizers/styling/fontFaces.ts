import { createElement } from "../../framework/markup";
import type { QeltFont } from "../../model/qeltFont";
import { parseFontWeight, toCssString } from "./cssValues";

const STYLE_ID = "qelt-font-faces";

/** Font faces only work in the document, so all viewers of a page share one style element. */
const facesByViewer = new Map<PanelFonts, readonly string[]>();

/** The fonts of one viewer's panels. */
export class PanelFonts {
  /** Every font that was applied so far. */
  private readonly used = new Set<QeltFont>();

  /** The prefix of their names keeps them from the texts of the page around the viewer. */
  constructor(readonly prefix: string) {}

  /** Returns the family as a CSS value. */
  use(font: QeltFont): string {
    this.used.add(font);
    return this.getFamily(font);
  }

  declare(): void {
    const declared = facesByViewer.get(this)?.length ?? 0;
    if (declared === this.used.size) return;
    if (this.used.size > 0)
      facesByViewer.set(
        this,
        Array.from(this.used, (font) => this.toFontFace(font)),
      );
    else facesByViewer.delete(this);

    const sheet =
      document.getElementById(STYLE_ID) ?? Object.assign(createElement("style"), { id: STYLE_ID });
    sheet.textContent = [...new Set([...facesByViewer.values()].flat())].join("\n");
    if (facesByViewer.size === 0) sheet.remove();
    else if (!sheet.isConnected) document.head.prepend(sheet);
  }

  dispose(): void {
    this.used.clear();
    this.declare();
  }

  private getFamily(font: QeltFont): string {
    return toCssString(this.prefix + font.getName());
  }

  private toFontFace(font: QeltFont): string {
    const { weight, style } = parseFontWeight(font.getWeight());
    const source = `url(${toCssString(font.getUrl())}) format("woff")`;
    return `@font-face { font-family: ${this.getFamily(font)}; src: ${source}; font-weight: ${weight}; font-style: ${style}; }`;
  }
}
