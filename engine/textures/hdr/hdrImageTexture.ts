/*
 * Keeps one decoded image and derives everything else from it: bytes for the GPU, a canvas,
 * archives and exports. An archive is decoded asynchronously and comes in through showDecoded, as
 * do images that are handed over directly, and from there the canvas is invalidated and the change
 * announced. As long as `blob` is set, the file can be passed on untouched; replacing the image
 * clears it, and the archive is then written anew on request.
 */
import { debounce } from "../../core/async/debounce";
import { NamedBlob } from "../../core/files/files";
import type { Size } from "../../core/files/svgSize";
import { unifiedZipFilesPromise, zipNamedBuffersSync } from "../../core/files/zip";
import type { Vector3 } from "../../core/math";
import { HDRData } from "../../core/math/hdrData";
import { DrawnSurface } from "../drawnSurface";
import { downScaleImage, validateAndClampScale } from "../image/downscale";
import type { FilterRequest } from "../image/filters";
import { type FloatImage, redrawCanvasWithImageData } from "../image/pixelBuffers";
import { QeltTexture, TextureChangeType, TextureType } from "../qeltTexture";
import { getFilterString, isDefaultFilter } from "../settings/textureFilterSettings";
import { EXRData, flipImageEXR } from "./exr";
import { applyFilterToHDRImageData, getMaxValue } from "./hdrFilters";
import { promiseHDRData } from "./promiseHDRData";
import { saveHDR } from "./radiance";
import { convertToLDR, decodeRGBEImage, encodeRGBEImage } from "./rgbe";

/** How long the GPU's data is kept for further requests of the same frame. */
const CACHE_TIME_MS = 10;

/**
 * A high-dynamic-range image. The GPU gets it as RGBE bytes; its element shows a toned-down copy. The resolution
 * is that of its width. Its file is an archive of the image, a Radiance file once the image was changed.
 */
export class HDRImageTexture extends QeltTexture {
  readonly type = TextureType.HDR;
  /**
   * The archive the image came from, or null once an image was set directly.
   */
  private blob: Blob | null = null;
  /** Float images begin with the top row here. */
  private decoded: HDRData | EXRData | null = null;
  private readonly surface = new DrawnSurface((canvas) => this.draw(canvas));
  private readonly gpuData = new Map<string, HDRData>();
  private readonly forgetGpuData = debounce<void>(() => this.gpuData.clear(), CACHE_TIME_MS);

  constructor(
    source: Blob | HDRData | EXRData,
    name = "HDR",
    id?: string | null,
    resolution?: number,
    instanceId?: string | null,
  ) {
    super(id, name, resolution, true, instanceId);
    if (source instanceof Blob) this.startDecoding(source);
    else this.setDecoded(source);
  }

  /** Takes another archive. */
  refreshBlob(blob: Blob): void {
    this.startDecoding(blob);
    this.emitChange(TextureChangeType.BINARY);
  }

  /** Replaces the image. */
  async refreshImageData(data: HDRData | EXRData): Promise<void> {
    await this.settle();
    this.setDecoded(data);
    this.emitChange(TextureChangeType.BINARY);
  }

  /** Blends an image in, with a weight from 0 to 1. An image of another size replaces the old one. */
  async addImageData(data: HDRData, weight: number): Promise<void> {
    await this.settle();
    // After a failed load this is null or the image from before.
    const old = this.decoded;
    const isSameSize = old !== null && old.width === data.width && old.height === data.height;
    this.setDecoded(isSameSize ? blend(toFloatImage(old), data, weight) : data);
  }

  getBlob(): Blob {
    if (this.blob !== null) return this.blob;
    return zipNamedBuffersSync([[saveHDR(toHDRData(this.decoded)), this.fileName]]);
  }

  /** The archive of the image at its resolution. */
  async getRescaledBlob(): Promise<Blob> {
    // A float image at full size is still written as a Radiance file instead of being passed on.
    if (!this.isScaledDown() && this.decoded instanceof HDRData && this.blob !== null) return this.blob;
    return this.createArchive(this.getRGBEData());
  }

  async getProcessedBlob(
    filter?: FilterRequest | null,
    _overlayColor?: Readonly<Vector3> | null,
    forExport = false,
    forDownload = false,
  ): Promise<Blob> {
    await this.load();
    // Export comes before download: a toned-down image in the usual range, filtered and scaled.
    if (forExport) return QeltTexture.imageDataToBlobAsync(convertToLDR(this.getFilteredImage(filter)), true);
    if (forDownload) {
      return new Blob([saveHDR(this.getTextureData(filter))], { type: "image/vnd.radiance" });
    }
    if (filter && !isDefaultFilter(filter.settings)) return this.createArchive(this.getTextureData(filter));
    return this.isScaledDown() ? this.getRescaledBlob() : this.getBlob();
  }

  /** The width. */
  override getOriginalResolution(): number {
    return this.getOriginalSize().width;
  }

  getOriginalSize(): Size {
    return { width: this.decoded?.width ?? 0, height: this.decoded?.height ?? 0 };
  }

  getElement(): HTMLCanvasElement {
    return this.surface.element;
  }

  /** A small black image until the texture is loaded. */
  getTextureData(filter?: FilterRequest | null): HDRData {
    if (!this.isLoaded) return new HDRData(new Uint8Array(4 * 4 * 4), 4, 4);
    const isFiltered = filter && !isDefaultFilter(filter.settings);
    const filterKey = isFiltered ? `${filter.isNormal}${getFilterString(filter.settings)}` : "";
    // Holds what the result depends on, so that requests with different filters or at another
    // resolution don't share an entry.
    const key = `${this.getRevision()} ${this.resolution} ${filterKey}`;
    let data = this.gpuData.get(key);
    if (data === undefined) {
      // At full size an RGBE image is handed out itself, so callers mustn't write into it.
      data = isFiltered ? encodeRGBEImage(this.getFilteredImage(filter)) : this.getRGBEData();
      this.gpuData.set(key, data);
    }
    this.forgetGpuData();
    return data;
  }

  override updateResolution(): void {
    if (!this.isLoaded) return;
    this.surface.invalidate();
    this.textureChanged();
  }

  private get fileName(): string {
    return `${this.name}.hdr`;
  }

  private isScaledDown(): boolean {
    // A resolution of 0 or less, or one of at least the width, means the image's own size.
    return this.resolution > 0 && this.resolution < this.getOriginalResolution();
  }

  private scaleDown(image: FloatImage): FloatImage {
    if (!this.isScaledDown()) return image;
    return downScaleImage(image, validateAndClampScale(this.resolution / this.getOriginalResolution()));
  }

  /** The image at its resolution; not a copy where that is possible. */
  private getRGBEData(): HDRData {
    if (!this.isScaledDown()) return toHDRData(this.decoded);
    return encodeRGBEImage(this.scaleDown(toFloatImage(this.decoded)));
  }

  /** A filtered copy of the image at its resolution. */
  private getFilteredImage(filter?: FilterRequest | null): FloatImage {
    let image: FloatImage;
    let max: number;
    if (this.decoded instanceof HDRData) {
      const floats = decodeRGBEImage(this.decoded);
      image = this.scaleDown(floats.image);
      // Measured before scaling, unlike the maximum of float images below.
      max = floats.max;
    } else {
      const original = toFloatImage(this.decoded);
      const scaled = this.scaleDown(original);
      // The filter writes in place, so an image that wasn't scaled must be copied, or the decoded
      // original would change with it.
      image = scaled === original ? { ...original, data: original.data.slice() } : scaled;
      max = getMaxValue(image);
    }
    applyFilterToHDRImageData(image, max, filter);
    return image;
  }

  private draw(canvas: HTMLCanvasElement): void {
    if (this.decoded === null) return;
    redrawCanvasWithImageData(canvas, convertToLDR(this.scaleDown(toFloatImage(this.decoded))));
  }

  private createArchive(data: HDRData): Promise<Blob> {
    return unifiedZipFilesPromise([new NamedBlob(new Blob([saveHDR(data)]), this.fileName)]);
  }

  private startDecoding(blob: Blob): void {
    // Set before decoding starts, as decode compares it to tell whether its result is still
    // wanted.
    this.blob = blob;
    this.isLoaded = false;
    this.resetDataURI();
    this.startLoad(this.decode(blob));
  }

  private async decode(blob: Blob): Promise<void> {
    const decoded = await promiseHDRData(blob);
    // Another archive or image came while this one was being decoded. The outdated result is
    // dropped, and this load ends as the newer one does.
    if (blob !== this.blob) return this.load();
    if (decoded === null) throw new Error(`The archive of "${this.name}" holds no HDR image`);
    const bytesPerPixel = decoded instanceof EXRData ? 16 : 4;
    // Counts in units of 4 bytes: 100 by 50 pixels are 5,000 as RGBE and 20,000 as floats. Checked
    // before flipImageEXR allocates a second image.
    this.requirePixels((decoded.width * decoded.height * bytesPerPixel) / 4);
    this.showDecoded(decoded instanceof EXRData ? flipImageEXR(decoded) : decoded);
  }

  /** Waits for a pending load, whether it succeeds or fails. */
  private async settle(): Promise<void> {
    // Without the catch, a failed archive would also make the replacement of its image fail.
    await this.load().catch(() => {});
  }

  /**
   * Float images are taken as they are, so they must already begin with the top row and have four
   * channels.
   */
  private setDecoded(decoded: HDRData | EXRData): void {
    this.blob = null;
    this.resetDataURI();
    // Replaces a failed or finished load, so that load() succeeds from now on.
    this.startLoad(Promise.resolve());
    this.showDecoded(decoded);
  }

  private showDecoded(decoded: HDRData | EXRData): void {
    this.decoded = decoded;
    // Must come before updateResolution, which does nothing while the texture isn't loaded.
    this.isLoaded = true;
    this.updateResolution();
  }
}

type DecodedImage = HDRData | EXRData | null;

/** Returns the image itself, not a copy, when it is made of floats. */
function toFloatImage(decoded: DecodedImage): FloatImage {
  if (decoded instanceof HDRData) return decodeRGBEImage(decoded).image;
  if (decoded instanceof EXRData) return decoded;
  throw new Error("Invalid image type");
}

function toHDRData(decoded: DecodedImage): HDRData {
  return decoded instanceof HDRData ? decoded : encodeRGBEImage(toFloatImage(decoded));
}

/**
 * Mixes linear floats, as the colours of an RGBE pixel share an exponent and their bytes can't be
 * averaged one by one. With a weight of 0.25, an old 1 and a new 3 give 0.75 + 0.75 = 1.5. Only
 * the freshly decoded floats are written, since `old` may be the texture's own image. Both images
 * must have the same size.
 */
function blend({ data: old }: FloatImage, data: HDRData, weight: number): HDRData {
  const { image } = decodeRGBEImage(data);
  for (let i = 0; i < old.length; i++) image.data[i] = image.data[i] * weight + old[i] * (1 - weight);
  return encodeRGBEImage(image);
}
