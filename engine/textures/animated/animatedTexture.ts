import type { Vector3 } from "../../core/math";
import { DrawnSurface } from "../drawnSurface";
import { type FilterRequest, filterImageDataInvert, type InvertMode } from "../image/filters";
import {
  createBlobFromImageData,
  createCanvas,
  getImageDataFromCanvasElement,
  type PixelBuffer,
  redrawCanvasWithImageData,
} from "../image/pixelBuffers";
import { createOwnedObjectUrl } from "../ownedObjectUrl";
import { QeltTexture } from "../qeltTexture";

/** A texture that shows one frame of an animation. Of a slot's filters it only applies the inversion. */
export abstract class AnimatedTexture extends QeltTexture {
  /** The type of exported images; by default the one that suits them. */
  protected readonly exportType: string | undefined;
  protected canvas: HTMLCanvasElement | null = null;
  // Drawn only for slots that request them, once for each frame.
  private readonly invertedColors = new DrawnSurface((canvas) => this.drawInverted(canvas, "flipAll"));
  private readonly invertedNormals = new DrawnSurface((canvas) => this.drawInverted(canvas, "flipY"));
  private objectUrl: string | null = null;

  constructor(
    protected readonly blob: Blob,
    ...base: ConstructorParameters<typeof QeltTexture>
  ) {
    super(...base);
  }

  /** Shows the frame at a time in milliseconds; the animation loops. */
  abstract changeFrame(elapsedTimeInMs: number): void;
  /** In milliseconds. */
  abstract getDuration(): number;

  /** Pauses self-running playback; the other kinds only advance when they are called. */
  pause(): void {}

  getBlob(): Blob {
    return this.blob;
  }

  /** The file or, for an export, the current frame. */
  async getProcessedBlob(
    filter?: FilterRequest | null,
    _overlayColor?: Readonly<Vector3> | null,
    forExport = false,
  ): Promise<Blob> {
    if (!forExport) return this.blob;
    await this.load();
    return createBlobFromImageData(
      getImageDataFromCanvasElement(this.getTextureData(filter)),
      this.exportType,
    );
  }

  /** The URL of the file. */
  getObjectUrl(): string {
    this.objectUrl ??= createOwnedObjectUrl(this, this.blob);
    return this.objectUrl;
  }

  getElement(): HTMLCanvasElement {
    this.canvas ??= createCanvas();
    return this.canvas;
  }

  /** A copy of the current pixels. */
  getImageData(): PixelBuffer {
    return getImageDataFromCanvasElement(this.getElement());
  }

  getTextureData(filter?: FilterRequest | null): HTMLCanvasElement {
    if (!filter?.settings.invert) return this.getElement();
    return (filter.isNormal ? this.invertedNormals : this.invertedColors).element;
  }

  override textureChanged(): void {
    this.invertedColors.invalidate();
    this.invertedNormals.invalidate();
    super.textureChanged();
  }

  /** Gives the surface the current pixels, inverted. */
  protected drawInverted(canvas: HTMLCanvasElement, mode: InvertMode): void {
    const pixels = this.getImageData();
    filterImageDataInvert(pixels, mode);
    redrawCanvasWithImageData(canvas, pixels);
  }
}
