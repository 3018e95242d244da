import { waitAtMost } from "../../core/async/waitAtMost";
import { blobToDataUrl } from "../../core/files/binary";
import { createSVGBlobFromSVGElement } from "../../core/files/svgFile";
import type { Size } from "../../core/files/svgSize";
import { loadImageFromUrl } from "../image/pixelBuffers";
import { queueDecoding } from "../still/decodeQueue";

/** Many times what a large drawing takes on a slow device. */
const TIME_LIMIT_MS = 5000;

/** The image has a data URL, because an SVG from another URL can taint the canvas. */
export async function loadSvgImage(svg: SVGSVGElement, name: string): Promise<HTMLImageElement> {
  return loadImageFromUrl(await blobToDataUrl(createSVGBlobFromSVGElement(svg)), name);
}

/**
 * Throws when a drawing, given with its image, takes too long to draw at a size. A canvas or the page would be stuck
 * meanwhile, but a bitmap is drawn off the main thread. It can't be used in their place: its pixels differ, and those of
 * some drawings can't be read.
 */
export async function checkDrawingTime(
  svg: SVGSVGElement,
  original: HTMLImageElement,
  { width, height }: Size,
  name: string,
): Promise<void> {
  const copy = svg.cloneNode(true) as SVGSVGElement;
  if (!copy.hasAttribute("viewBox"))
    copy.setAttribute("viewBox", `0 0 ${original.naturalWidth} ${original.naturalHeight}`);
  copy.setAttribute("width", `${width}`);
  copy.setAttribute("height", `${height}`);
  const image = await loadSvgImage(copy, name);
  let isDrawn = false;
  const draw = async () => {
    (await createImageBitmap(image)).close();
    isDrawn = true;
  };
  await queueDecoding(() => waitAtMost(draw(), TIME_LIMIT_MS));
  if (!isDrawn)
    throw new Error(`The drawing "${name}" takes too long to draw. Make it simpler, and try again.`);
}
