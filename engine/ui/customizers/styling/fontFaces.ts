import { createElement } from "../../framework/markup";
import type { QeltFont } from "../../model/qeltFont";
import { parseFontWeight, toCssString } from "./cssValues";

const STYLE_ID = "qelt-font-faces";

/** Font faces only work in the document, so all viewers of a page share one style element. */
const fontsByViewer = new Map<object, readonly QeltFont[]>();

function toFontFace(font: QeltFont): string {
  const { weight, style } = parseFontWeight(font.getWeight());
  const source = `url(${toCssString(font.getUrl())}) format("woff")`;
  return `@font-face { font-family: ${toCssString(font.getName())}; src: ${source}; font-weight: ${weight}; font-style: ${style}; }`;
}

/** Declares the fonts that one viewer uses. An empty set withdraws them. */
export function setCssFontFaces(viewer: object, fonts: ReadonlySet<QeltFont>): void {
  const declared = fontsByViewer.get(viewer) ?? [];
  if (declared.length === fonts.size && declared.every((font) => fonts.has(font))) return;
  if (fonts.size > 0) fontsByViewer.set(viewer, [...fonts]);
  else fontsByViewer.delete(viewer);

  const sheet = document.getElementById(STYLE_ID) ?? Object.assign(createElement("style"), { id: STYLE_ID });
  sheet.textContent = [...new Set([...fontsByViewer.values()].flat())].map(toFontFace).join("\n");
  if (fontsByViewer.size === 0) sheet.remove();
  else if (!sheet.isConnected) document.head.prepend(sheet);
}
