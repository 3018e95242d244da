import { createBlobFromImageData, type PixelBuffer } from "./image/pixelBuffers";

/** A picture file of the pixels: without a type, opaque ones become JPEG and others PNG. */
export async function encodePicture(pixels: PixelBuffer, type?: string): Promise<Blob> {
  const blob = await createBlobFromImageData(pixels, type);
  if (blob === null) throw new Error("The browser can't encode the picture");
  return blob;
}
