import { parseDrawing } from "./drawingCost";

/**
 * The drawing in a file; null when there is none or the file can't be read. Throws when it would take too long to draw.
 * The document it is read into runs no scripts and loads nothing.
 */
export async function readSvgFileAsSVGElement(file: Blob): Promise<SVGSVGElement | null> {
  const text = await file.text().catch(() => "");
  // Read as HTML, which forgives mistakes, and then as the browser will read it to draw it.
  const svg = new DOMParser().parseFromString(text, "text/html").querySelector("svg");
  return svg && parseDrawing(new XMLSerializer().serializeToString(svg));
}

export function createSVGBlobFromSVGElement(svg: SVGElement): Blob {
  return new Blob([new XMLSerializer().serializeToString(svg)], { type: "image/svg+xml;charset=utf-8" });
}
