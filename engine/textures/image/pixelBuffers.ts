import { parseDrawing } from "../../core/files/drawingCost";
import { NamedBlob } from "../../core/files/files";
import { createSVGBlobFromSVGElement } from "../../core/files/svgFile";
import { FileBudget } from "../../core/limits/fileBudget";
import { createHTMLCanvasElement, createHTMLImageElement } from "../../core/page/dom";

/**
 * RGBA pixels with straight alpha, the top row first. A number written into the data is clamped to a byte and
 * rounded, halves to even. The page's own `ImageData` is one.
 */
export interface PixelBuffer {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8ClampedArray<ArrayBuffer>;
}

/** As `PixelBuffer`, with values that are neither clamped nor rounded. */
export interface FloatImage {
  readonly width: number;
  readonly height: number;
  readonly data: Float32Array;
}

/** Transparent black. */
export function createEmptyImageData(width: number, height: number): PixelBuffer {
  return { width, height, data: new Uint8ClampedArray(width * height * 4) };
}

/** Whether every pixel is fully opaque. */
export function imageDataHasWhiteAlpha({ data }: PixelBuffer): boolean {
  for (let i = 3; i < data.length; i += 4) {
    if (data[i] !== 255) return false;
  }
  return true;
}

export async function blobHasWhiteAlpha(blob: Blob): Promise<boolean> {
  return imageDataHasWhiteAlpha(await getImageDataFromBlob(blob));
}

// Canvases

/** The longest side of a canvas whose size a file declares: a few bytes could otherwise ask for gigabytes. */
export const MAX_DRAWN_SIDE = 8192;

export function createCanvas(width = 0, height = 0): HTMLCanvasElement {
  const canvas = createHTMLCanvasElement();
  if (canvas === undefined) throw new Error("Images can't be drawn without a page");
  canvas.width = width;
  canvas.height = height;
  return canvas;
}

/** The context of a canvas whose pixels are often read back. It has to be the first one requested from the canvas. */
export function getReadableContext(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (context === null) throw new Error("The browser offers no canvas to draw images on");
  return context;
}

/** Gives the canvas the size and the pixels of the buffer. */
export function redrawCanvasWithImageData(
  canvas: HTMLCanvasElement,
  { width, height, data }: PixelBuffer,
): void {
  canvas.width = width;
  canvas.height = height;
  getReadableContext(canvas).putImageData(new ImageData(data, width, height), 0, 0);
}

export function createSourceCanvasFromImageData(buffer: PixelBuffer): HTMLCanvasElement {
  const canvas = createCanvas();
  redrawCanvasWithImageData(canvas, buffer);
  return canvas;
}

export function createCanvasFromImage(image: HTMLImageElement): HTMLCanvasElement {
  const canvas = createCanvas(image.naturalWidth, image.naturalHeight);
  getReadableContext(canvas).drawImage(image, 0, 0);
  return canvas;
}

/** A copy of the canvas's pixels. Canvases don't keep the colour of transparent pixels. */
export function getImageDataFromCanvasElement(canvas: HTMLCanvasElement): PixelBuffer {
  return getReadableContext(canvas).getImageData(0, 0, canvas.width, canvas.height);
}

// Decoding

export function loadImageFromUrl(url: string, name = ""): Promise<HTMLImageElement> {
  const image = createHTMLImageElement();
  if (image === undefined) return Promise.reject(new Error("Images can't be decoded without a page"));
  return new Promise((resolve, reject) => {
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error(`Invalid image "${name}". Please try to repair this image file.`));
    image.src = url;
  });
}

export async function loadImageFromNamedBlob({ blob, name }: NamedBlob): Promise<HTMLImageElement> {
  const isDrawing = blob.type.startsWith("image/svg");
  const file = isDrawing ? createSVGBlobFromSVGElement(parseDrawing(await blob.text())) : blob;
  const url = URL.createObjectURL(file);
  try {
    const image = await loadImageFromUrl(url, name);
    // The browser knows the size before it decodes the pixels.
    new FileBudget(`The image "${name}"`).spend("pixels", image.naturalWidth * image.naturalHeight);
    return image;
  } finally {
    URL.revokeObjectURL(url);
  }
}

export function getImageElementFromBlob(blob: Blob): Promise<HTMLImageElement> {
  return loadImageFromNamedBlob(new NamedBlob(blob));
}

export async function getImageDataFromBlob(blob: Blob): Promise<PixelBuffer> {
  return getImageDataFromImageElement(await getImageElementFromBlob(blob));
}

/** The shared WebGL context that reads images; it is kept for the page's life. */
let utilityGLcontext: WebGLRenderingContext | null = null;

function getUtilityContext(): WebGLRenderingContext {
  // A page that opens too many contexts loses its oldest ones.
  if (utilityGLcontext === null || utilityGLcontext.isContextLost()) {
    utilityGLcontext = createCanvas().getContext("webgl");
    if (utilityGLcontext === null) throw new Error("The browser offers no WebGL context to read images with");
  }
  return utilityGLcontext;
}

/** A bitmap of the same image, with straight alpha, saves decoding it again. */
export function getImageDataFromImageElement(
  image: HTMLImageElement,
  bitmap?: ImageBitmap | null,
): PixelBuffer {
  const { naturalWidth: width, naturalHeight: height } = image;
  const gl = getUtilityContext();
  return Math.max(width, height) > gl.getParameter(gl.MAX_TEXTURE_SIZE)
    ? getImageDataFromCanvasElement(createCanvasFromImage(image))
    : createImageDataFromElement(bitmap ?? image, width, height);
}

/** Reads through the GPU, because canvases lose the colour of transparent pixels. */
export function createImageDataFromElement(
  image: HTMLImageElement | HTMLCanvasElement | ImageBitmap,
  width: number,
  height: number,
): PixelBuffer {
  const gl = getUtilityContext();
  const buffer = createEmptyImageData(width, height);
  const texture = gl.createTexture();
  const framebuffer = gl.createFramebuffer();
  gl.activeTexture(gl.TEXTURE0);
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
  try {
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, image);
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(buffer.data.buffer));
  } finally {
    gl.deleteTexture(texture);
    gl.deleteFramebuffer(framebuffer);
  }
  return buffer;
}

// Encoding

/** The encoded canvas; null when the browser can't encode it. */
export function encodeCanvas(
  canvas: HTMLCanvasElement,
  type: string,
  quality?: number,
): Promise<Blob | null> {
  return new Promise((resolve) => canvas.toBlob(resolve, type, quality));
}

/** As `encodeCanvas`, for pixels. A bitmap keeps the colour of transparent ones, which drawing on a canvas loses. */
export async function encodePixels(
  { width, height, data }: PixelBuffer,
  type: string,
  quality?: number,
): Promise<Blob | null> {
  const pixels = new ImageData(data, width, height);
  const bitmap = await createImageBitmap(pixels, { premultiplyAlpha: "none" });
  const canvas = createCanvas(width, height);
  canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(bitmap);
  return encodeCanvas(canvas, type, quality);
}

/** Without a type, opaque images become JPEG and others PNG. */
export async function createBlobFromImageData(
  buffer: PixelBuffer,
  type?: string,
  quality?: number,
): Promise<Blob> {
  type ??= imageDataHasWhiteAlpha(buffer) ? "image/jpeg" : "image/png";
  const blob = await encodePixels(buffer, type, quality);
  if (blob === null) throw new Error("The browser can't encode the image");
  return blob;
}

/** Encodes an image anew, by default in the format it has. */
export async function reencodeImageBlob(
  source: NamedBlob,
  quality: number,
  type?: string,
): Promise<Blob | null> {
  const canvas = createCanvasFromImage(await loadImageFromNamedBlob(source));
  return encodeCanvas(canvas, type ?? source.blob.type, quality);
}
