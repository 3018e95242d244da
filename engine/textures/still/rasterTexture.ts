import { NamedBlob } from "../../core/files/files";
import { getImageBlobMimeType } from "../../core/files/fileTypes";
import type { Size } from "../../core/files/svgSize";
import { downScaleImageData, validateAndClampScale } from "../image/downscale";
import {
  getImageDataFromCanvasElement,
  getImageDataFromImageElement,
  getReadableContext,
  loadImageFromNamedBlob,
  type PixelBuffer,
  redrawCanvasWithImageData,
} from "../image/pixelBuffers";
import { AlphaType, QeltTexture, TextureChangeType } from "../qeltTexture";
import { queueDecoding } from "./decodeQueue";
import { StillTexture } from "./stillTexture";

function isPixelBuffer(source: HTMLImageElement | PixelBuffer): source is PixelBuffer {
  return "data" in source;
}

/** A texture made from an image file or, for some kinds, from pixels. It is never drawn larger than its source. */
export abstract class RasterTexture extends StillTexture {
  /** The file as it came; none when the source is a pixel buffer. */
  protected blob: Blob | null = null;
  /** The decoded source. It outlives a file that can't be decoded. */
  protected source: HTMLImageElement | PixelBuffer | null = null;
  /** The decoded file while its pixels are read for the first time. */
  private bitmap: ImageBitmap | null = null;
  /** The current pixels of an image that isn't opaque: a canvas would lose the colour of transparent ones. */
  private exactPixels: PixelBuffer | null = null;

  getBlob(): Blob | null {
    return this.blob;
  }

  getOriginalSize(): Size {
    if (this.source === null) return { width: 0, height: 0 };
    return isPixelBuffer(this.source)
      ? { width: this.source.width, height: this.source.height }
      : { width: this.source.naturalWidth, height: this.source.naturalHeight };
  }

  /** The source with its longer side at the resolution, but not enlarged. */
  getRescaledImageData(resolution: number): PixelBuffer {
    const scale = validateAndClampScale(resolution / this.getOriginalResolution());
    return downScaleImageData(this.getSourcePixels(), scale);
  }

  /** From then on the canvas counts, if it is drawn: somebody has changed it. */
  override textureChanged(): void {
    this.exactPixels = null;
    super.textureChanged();
  }

  /** Takes another file. Until that is decoded, and also if it can't be, the old pixels stay. */
  refreshBlob(blob: Blob): this {
    this.resetDataURI();
    this.blob = blob;
    this.startLoad(this.decode(blob));
    this.emitChange(TextureChangeType.BINARY);
    return this;
  }

  protected override getExactPixels(): PixelBuffer | null {
    if (this.exactPixels === null && this.source !== null && !this.surface.isDrawn && !this.hasWhiteAlpha())
      this.exactPixels = this.isScaledDown()
        ? this.getRescaledImageData(this.resolution)
        : this.getSourcePixels();
    return this.exactPixels;
  }

  protected draw(canvas: HTMLCanvasElement): void {
    const exact = this.getExactPixels();
    if (exact !== null) {
      redrawCanvasWithImageData(canvas, exact);
    } else if (this.isScaledDown()) {
      redrawCanvasWithImageData(canvas, this.getRescaledImageData(this.resolution));
    } else if (this.source !== null && isPixelBuffer(this.source)) {
      redrawCanvasWithImageData(canvas, this.source);
    } else if (this.source !== null) {
      canvas.width = this.source.naturalWidth;
      canvas.height = this.source.naturalHeight;
      getReadableContext(canvas).drawImage(this.bitmap ?? this.source, 0, 0);
    }
  }

  /** Checks the source, because scaling leaves partly covered pixels at the edges. */
  protected detectAlpha(): void {
    const isDrawnWhole = !this.isScaledDown() && this.source !== null && !isPixelBuffer(this.source);
    // The canvas shows as well whether a file is opaque, as most are, and doesn't wait for the GPU.
    const pixels = isDrawnWhole ? getImageDataFromCanvasElement(this.getElement()) : this.getSourcePixels();
    this.setAlphaType(QeltTexture.detectAlphaTypeFromImageData(pixels));
    if (!this.hasWhiteAlpha()) this.surface.release();
  }

  private isScaledDown(): boolean {
    return this.resolution > 0 && this.resolution < this.getOriginalResolution();
  }

  private getSourcePixels(): PixelBuffer {
    if (this.source === null) throw new Error(`The texture "${this.name}" has no image yet`);
    return isPixelBuffer(this.source) ? this.source : getImageDataFromImageElement(this.source, this.bitmap);
  }

  private async decode(blob: Blob): Promise<void> {
    await queueDecoding(async () => {
      const image = await loadImageFromNamedBlob(new NamedBlob(blob, this.name));
      const { naturalWidth, naturalHeight } = image;
      const scale = this.resolution > 0 ? this.resolution / Math.max(naturalWidth, naturalHeight) : 1;
      this.requirePixels(naturalWidth * naturalHeight * Math.min(scale, 1) ** 2);
      const isJpeg = (await getImageBlobMimeType(blob)) === "image/jpeg";
      // Unlike an image element, a bitmap is decoded off the main thread.
      const bitmap = await createImageBitmap(blob, { premultiplyAlpha: "none" }).catch(() => null);
      try {
        if (blob === this.blob) this.show(image, bitmap, isJpeg);
      } finally {
        this.bitmap = null;
        bitmap?.close();
      }
    });
    if (blob !== this.blob) await this.load();
  }

  private show(image: HTMLImageElement, bitmap: ImageBitmap | null, isJpeg: boolean): void {
    this.source = image;
    this.bitmap = bitmap;
    this.isLoaded = true;
    this.updateResolution();
    if (isJpeg) this.setAlphaType(AlphaType.WHITE);
    else this.detectAlpha();
    this.getTextureData(); // read or drawn while the bitmap is there
  }
}
