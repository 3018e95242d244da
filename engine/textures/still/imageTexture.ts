import { encode } from "fast-png";
import { base64ToBinaryConvert } from "../../core/files/binary";
import type { Vector3 } from "../../core/math";
import type { FilterRequest } from "../image/filters";
import {
  createBlobFromImageData,
  createSourceCanvasFromImageData,
  type PixelBuffer,
} from "../image/pixelBuffers";
import { QeltTexture, TextureChangeType, TextureType } from "../qeltTexture";
import { RasterTexture } from "./rasterTexture";

const PNG = { type: "image/png" };
const JPEG = { type: "image/jpeg" };

/** A still image from a file or from pixels. */
export class ImageTexture extends RasterTexture {
  readonly type = TextureType.IMAGE;

  constructor(
    source?: Blob | PixelBuffer | null,
    name?: string,
    id?: string | null,
    resolution?: number,
    uploadToNormalMap?: boolean,
    instanceId?: string | null,
    noCleanup?: boolean,
  ) {
    super(id, name, resolution, false, instanceId, noCleanup, uploadToNormalMap);
    if (source instanceof Blob) this.refreshBlob(source);
    else if (source) this.startLoad(this.refreshImageData(source, true));
  }

  clone(): ImageTexture {
    return new ImageTexture(this.getBlob(), this.name);
  }

  /** The file or, when the texture was made from pixels, a new one in the smaller of two formats. */
  override getBlob(): Blob | null {
    if (this.blob !== null || this.source === null || !("data" in this.source)) return this.blob;
    // A canvas would lose the colour of transparent pixels.
    if (!this.hasWhiteAlpha()) return new Blob([encode({ ...this.source, channels: 4 }) as BlobPart], PNG);
    const canvas = createSourceCanvasFromImageData(this.source);
    const [png, jpeg] = [PNG, JPEG].map(
      ({ type }) => new Blob([base64ToBinaryConvert(canvas.toDataURL(type))], { type }),
    );
    return jpeg.size < png.size ? jpeg : png;
  }

  /** Always a PNG. */
  override async getProcessedBlob(
    filter?: FilterRequest | null,
    overlayColor?: Readonly<Vector3> | null,
  ): Promise<Blob> {
    return createBlobFromImageData(await this.getProcessedPixels(filter, overlayColor), "image/png");
  }

  /** The smallest file of the image at a resolution, which may be the source. A PNG never becomes a JPEG. */
  async getRescaledBlob(resolution: number, jpegQuality?: number): Promise<Blob> {
    const mayBeJpeg = this.hasWhiteAlpha() && this.blob?.type !== "image/png";
    const pixels = this.getRescaledImageData(resolution);
    return QeltTexture.imageDataToBlobAsync(pixels, mayBeJpeg, jpegQuality, this.blob);
  }

  /** Replaces the source by pixels. */
  async refreshImageData(pixels: PixelBuffer, detectAlpha = false): Promise<void> {
    if (this.blob !== null) await this.load();
    this.startLoad(Promise.resolve());
    this.resetDataURI();
    this.blob = null;
    this.source = pixels;
    this.isLoaded = true;
    this.updateResolution();
    if (detectAlpha) this.detectAlpha();
    this.emitChange(TextureChangeType.BINARY);
  }
}
