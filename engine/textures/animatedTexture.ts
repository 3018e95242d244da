import type { Vector3 } from "../core/math";
import { type FilterRequest, filterImageDataInvert } from "./image/filters";
import {
  createBlobFromImageData,
  createCanvas,
  getImageDataFromCanvasElement,
  type PixelBuffer,
  redrawCanvasWithImageData,
} from "./image/pixelBuffers";
import { createOwnedObjectUrl } from "./ownedObjectUrl";
import { QeltTexture } from "./qeltTexture";

/** A texture that shows the picture of a moment. Of a slot's filters it follows the inversion alone. */
export abstract class AnimatedTexture extends QeltTexture {
  /** The type of exported pictures; by default the one that suits them. */
  protected readonly exportType: string | undefined;
  protected canvas: HTMLCanvasElement | null = null;
  private inverted: HTMLCanvasElement | null = null;
  private invertedRevision = 0;
  private objectUrl: string | null = null;

  constructor(
    protected readonly blob: Blob,
    ...base: ConstructorParameters<typeof QeltTexture>
  ) {
    super(...base);
  }

  /** Shows the picture of a time in milliseconds; the animation repeats without end. */
  abstract changeFrame(elapsedTimeInMs: number): void;
  /** In milliseconds. */
  abstract getDuration(): number;

  /** Holds what runs by itself; the other kinds stand still between two calls. */
  pause(): void {}

  getBlob(): Blob {
    return this.blob;
  }

  /** The file or, for an export, the picture that shows. */
  async getProcessedBlob(
    filter?: FilterRequest | null,
    _overlayColor?: Readonly<Vector3> | null,
    forExport = false,
  ): Promise<Blob> {
    if (!forExport) return this.blob;
    await this.load();
    return createBlobFromImageData(this.getImageData(filter?.settings.invert), this.exportType);
  }

  /** The address of the file. */
  getObjectUrl(): string {
    this.objectUrl ??= createOwnedObjectUrl(this, this.blob);
    return this.objectUrl;
  }

  getElement(): HTMLCanvasElement {
    this.canvas ??= createCanvas();
    return this.canvas;
  }

  /** A copy of the current pixels. */
  getImageData(invert = false): PixelBuffer {
    return getImageDataFromCanvasElement(invert ? this.getInvertedElement() : this.getElement());
  }

  getTextureData(filter?: FilterRequest | null): HTMLCanvasElement {
    return filter?.settings.invert ? this.getInvertedElement() : this.getElement();
  }

  /** Gives the surface the current pixels with their colours inverted. */
  protected drawInverted(canvas: HTMLCanvasElement): void {
    const pixels = this.getImageData();
    filterImageDataInvert(pixels, "flipAll");
    redrawCanvasWithImageData(canvas, pixels);
  }

  /** Drawn only for slots that ask for it, once for each picture. */
  private getInvertedElement(): HTMLCanvasElement {
    this.inverted ??= createCanvas();
    if (this.invertedRevision !== this.getRevision()) {
      this.drawInverted(this.inverted);
      this.invertedRevision = this.getRevision();
    }
    return this.inverted;
  }
}
