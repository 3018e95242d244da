import { createHTMLCanvasElement } from "../core/page/dom";
import { encodeCanvas, getImageElementFromBlob } from "./image/pixelBuffers";

/** The same image as a PNG, from any format that the browser can decode. */
export async function convertImageToPngBlob(blob: Blob): Promise<Blob> {
  const image = await decodeImage(blob);
  const canvas = createHTMLCanvasElement();
  if (canvas === undefined) throw new Error("Canvas is not available to convert the image.");
  canvas.width = image.width;
  canvas.height = image.height;
  // Drawing the image would lose the colour of transparent pixels.
  const context = canvas.getContext("bitmaprenderer");
  if (context === null) throw new Error("Failed to get canvas context for conversion.");
  context.transferFromImageBitmap(image);
  const png = await encodeCanvas(canvas, "image/png");
  if (png === null) throw new Error("Failed to convert image to PNG.");
  return png;
}

async function decodeImage(blob: Blob): Promise<ImageBitmap> {
  const options = { premultiplyAlpha: "none" } as const;
  try {
    return await createImageBitmap(blob, options);
  } catch {
    if (typeof document === "undefined") throw new Error("Unable to decode image in this environment.");
    return createImageBitmap(await getImageElementFromBlob(blob), options);
  }
}
