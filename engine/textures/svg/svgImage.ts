import { blobToDataUrl } from "../../core/files/binary";
import { createSVGBlobFromSVGElement } from "../../core/files/svgFile";
import type { Size } from "../../core/files/svgSize";
import { loadImageFromUrl } from "../image/pixelBuffers";
import { queueDecoding } from "../still/decodeQueue";

/** Many times what a large drawing takes on a slow device. */
const TIME_LIMIT = 5000;

/** The image has a data URL, because an SVG from another URL can taint the canvas. */
export async function loadSvgImage(svg: SVGSVGElement, name: string): Promise<HTMLImageElement> {
  return loadImageFromUrl(await blobToDataUrl(createSVGBlobFromSVGElement(svg)), name);
}

/**
 * Throws when a drawing takes too long to draw at a size. A canvas or the page would be stuck meanwhile, but a bitmap is
 * drawn off the main thread. It can't be used in their place: its pixels differ, and those of some drawings can't be read.
 */
export async function checkDrawingTime(
  svg: SVGSVGElement,
  { width, height }: Size,
  name: string,
): Promise<void> {
  const copy = svg.cloneNode(true) as SVGSVGElement;
  if (!copy.hasAttribute("viewBox")) {
    const image = await loadSvgImage(svg, name);
    copy.setAttribute("viewBox", `0 0 ${image.naturalWidth} ${image.naturalHeight}`);
  }
  copy.setAttribute("width", `${width}`);
  copy.setAttribute("height", `${height}`);
  const image = await loadSvgImage(copy, name);
  await queueDecoding(async () => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const timeout = new Promise<never>((_, reject) => {
      const error = new Error(
        `The drawing "${name}" takes too long to draw. Make it simpler, and try again.`,
      );
      timer = setTimeout(() => reject(error), TIME_LIMIT);
    });
    const bitmap = createImageBitmap(image).finally(() => clearTimeout(timer));
    (await Promise.race([bitmap, timeout])).close();
  });
}
