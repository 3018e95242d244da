/**
 * The drawing in a file; null when there is none or the file can't be read.
 * The document it is read into runs no scripts and loads nothing.
 */
export async function readSvgFileAsSVGElement(file: Blob): Promise<SVGSVGElement | null> {
  const text = await file.text().catch(() => "");
  return new DOMParser().parseFromString(text, "text/html").querySelector("svg");
}

export function createSVGBlobFromSVGElement(svg: SVGElement): Blob {
  return new Blob([new XMLSerializer().serializeToString(svg)], { type: "image/svg+xml;charset=utf-8" });
}
