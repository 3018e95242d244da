import { createHTMLCanvasElement } from "../core/page/dom";
import { encodeCanvas, getImageElementFromBlob } from "./image/pixelBuffers";

/** The same image as a PNG, from any format that the browser can decode. */
export async function convertImageToPngBlob(blob: Blob): Promise<Blob> {
  const image = await decodeImage(blob);
  const canvas = createHTMLCanvasElement();
  if (canvas === undefined) throw new Error("Canvas is not available to convert the image.");
  canvas.width = image.width;
  canvas.height = image.height;
  const context = canvas.getContext("2d");
  if (context === null) throw new Error("Failed to get canvas context for conversion.");
  context.drawImage(image, 0, 0);
  if (image instanceof ImageBitmap) image.close();
  const png = await encodeCanvas(canvas, "image/png");
  if (png === null) throw new Error("Failed to convert image to PNG.");
  return png;
}

async function decodeImage(blob: Blob): Promise<ImageBitmap | HTMLImageElement> {
  try {
    return await createImageBitmap(blob);
  } catch {
    if (typeof document === "undefined") throw new Error("Unable to decode image in this environment.");
    return getImageElementFromBlob(blob);
  }
}
