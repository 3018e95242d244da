import { readSvgFileAsSVGElement } from "../../core/files/svgFile";
import { sanitizeSvg } from "./sanitizeSvg";

/** The drawing of a file, with a view box around all of it when it has none. */
export async function createValidSVGElement(file: Blob): Promise<SVGSVGElement> {
  const svg = await readSvgFileAsSVGElement(file);
  if (svg === null) {
    throw new Error("SVG element failed to load. It may be corrupted or not present at all.");
  }
  const viewBox = svg.viewBox.baseVal;
  if (viewBox.width !== 0 && viewBox.height !== 0) return svg;
  const { x, y, width, height } = measureDrawing(svg);
  if (width === 0 || height === 0) {
    throw new Error(
      "Unable to load SVG because it doesn't contain proper size. Try another app to regenerate your file.",
    );
  }
  svg.setAttribute("viewBox", `${x} ${y} ${width} ${height}`);
  return svg;
}

/** The bounds of an SVG. The browser only computes them for elements in the document. */
function measureDrawing(svg: SVGSVGElement): DOMRect {
  const host = document.createElement("div");
  host.style.cssText = "position: absolute; visibility: hidden";
  const copy = sanitizeSvg(svg);
  host.attachShadow({ mode: "open" }).append(copy);
  document.body.append(host);
  try {
    return copy.getBBox();
  } finally {
    host.remove();
  }
}
