import type { Vector3 } from "../../core/math";
import { DrawnSurface } from "../drawnSurface";
import type { FilterRequest } from "../image/filters";
import {
  createBlobFromImageData,
  getImageDataFromCanvasElement,
  type PixelBuffer,
} from "../image/pixelBuffers";
import { QeltTexture } from "../qeltTexture";
import { isDefaultFilter } from "../settings/textureFilterSettings";

/** A texture whose pixels only change with its source and its resolution. All filters apply. */
export abstract class StillTexture extends QeltTexture {
  protected readonly surface = new DrawnSurface((canvas) => this.draw(canvas));

  /** Resizes and redraws the canvas for the current resolution. */
  protected abstract draw(canvas: HTMLCanvasElement): void;

  /** The current pixels where the canvas can't hold them exactly. */
  protected getExactPixels(): PixelBuffer | null {
    return null;
  }

  getElement(): HTMLCanvasElement {
    return this.surface.element;
  }

  /** A copy of the current pixels. */
  getImageData(): PixelBuffer {
    const exact = this.getExactPixels();
    if (exact === null) return getImageDataFromCanvasElement(this.getElement());
    const { width, height, data } = exact;
    return { width, height, data: data.slice() };
  }

  getTextureData(filter?: FilterRequest | null): HTMLCanvasElement | PixelBuffer {
    if (!filter || isDefaultFilter(filter.settings)) return this.getExactPixels() ?? this.getElement();
    return QeltTexture.applyFilterToImageData(this.getImageData(), filter);
  }

  /** Opaque images become JPEG and others PNG. */
  async getProcessedBlob(
    filter?: FilterRequest | null,
    overlayColor?: Readonly<Vector3> | null,
  ): Promise<Blob> {
    return createBlobFromImageData(await this.getProcessedPixels(filter, overlayColor));
  }

  override updateResolution(): void {
    if (!this.isLoaded) return;
    this.surface.invalidate();
    this.textureChanged();
  }

  protected async getProcessedPixels(
    filter?: FilterRequest | null,
    overlayColor?: Readonly<Vector3> | null,
  ): Promise<PixelBuffer> {
    await this.load();
    return QeltTexture.applyFilterToImageData(this.getImageData(), filter, overlayColor);
  }
}
