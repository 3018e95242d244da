import { checkNamespaces, parseDrawing } from "./drawingCost";

const KNOWN_PREFIXES = ["xml", "xmlns", "xlink"];
const XMLNS = "http://www.w3.org/2000/xmlns/";
const XLINK = "http://www.w3.org/1999/xlink";

/**
 * The drawing in a file; null when there is none or the file can't be read. Throws when it would take too long to draw.
 * The document it is read into runs no scripts and loads nothing.
 */
export async function readSvgFileAsSVGElement(file: Blob): Promise<SVGSVGElement | null> {
  const text = removePrefixOfElements(await file.text().catch(() => ""));
  // Read as HTML, which forgives mistakes, and then as the browser will read it to draw it.
  const svg = new DOMParser().parseFromString(text, "text/html").querySelector("svg");
  if (svg === null) return null;
  conformToXml(svg);
  return parseDrawing(new XMLSerializer().serializeToString(svg));
}

/** XML may name a drawing's elements with the prefix of their namespace, as in `<svg:svg>`, which HTML doesn't know. */
function removePrefixOfElements(text: string): string {
  const [, prefix] = /<([\w-]+):svg[\s>]/.exec(text) ?? [];
  return prefix ? text.replace(new RegExp(`(</?)${prefix}:`, "g"), "$1") : text;
}

/**
 * HTML allows any comment, and prefixes that aren't declared, as in `inkscape:label`. It knows the prefix of links
 * whatever its declaration says, which is often an entity that only XML would resolve.
 */
function conformToXml(svg: SVGSVGElement): void {
  const walker = svg.ownerDocument.createTreeWalker(svg, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_COMMENT);
  const comments: Comment[] = [];
  const prefixes = new Set<string>();
  for (let node: Node | null = svg; node !== null; node = walker.nextNode()) {
    if (node instanceof Comment) comments.push(node);
    if (!(node instanceof Element)) continue;
    node.removeAttribute("xmlns:xlink");
    for (const name of [node.localName, ...node.getAttributeNames()]) {
      const [first, second] = name.split(":");
      const prefix = first === "xmlns" ? second : first;
      if (second && !KNOWN_PREFIXES.includes(prefix)) prefixes.add(prefix);
    }
  }
  checkNamespaces(prefixes);
  svg.setAttributeNS(XMLNS, "xmlns:xlink", XLINK);
  for (const prefix of prefixes)
    if (!svg.hasAttribute(`xmlns:${prefix}`)) svg.setAttribute(`xmlns:${prefix}`, `urn:${prefix}`);
  for (const comment of comments) comment.remove();
}

export function createSVGBlobFromSVGElement(svg: SVGElement): Blob {
  return new Blob([new XMLSerializer().serializeToString(svg)], { type: "image/svg+xml;charset=utf-8" });
}
