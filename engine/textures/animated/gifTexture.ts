import { type Frame, GifReader } from "omggif";
import { yieldToPage } from "../../core/async/yieldToPage";
import { ensureSuffix } from "../../core/files/fileNames";
import type { Size } from "../../core/files/svgSize";
import { FILE_LIMITS, FileBudget } from "../../core/limits/fileBudget";
import type { Vector3 } from "../../core/math";
import type { FilterRequest } from "../image/filters";
import { convertImageDataToNormalMap } from "../image/normalMap";
import { createCanvas, createEmptyImageData, getReadableContext } from "../image/pixelBuffers";
import { QeltTexture, TextureType } from "../qeltTexture";
import { AnimatedTexture } from "./animatedTexture";

/** GIF disposal methods: what happens to a frame before the next one is drawn. */
const DISPOSE_TO_BACKGROUND = 2;
const DISPOSE_TO_PREVIOUS = 3;

interface GifFrame extends Pick<Frame, "x" | "y" | "width" | "height" | "disposal"> {
  /** In milliseconds. */
  readonly duration: number;
  /** The frame's own pixels, decoded when it is first shown. Kept as long as there is room for those of all frames. */
  surface: HTMLCanvasElement | null;
}

/** How many pixels are drawn before the page gets its turn: as many as the largest frame may have. */
const PIXELS_PER_TURN = 4096 ** 2;

/** An animated image, composited frame by frame on a canvas of its full size. */
export class GIFTexture extends AnimatedTexture {
  readonly type = TextureType.GIF;
  protected override readonly exportType = "image/png";
  private reader: GifReader | null = null;
  private frames: GifFrame[] = [];
  private duration = 0;
  private currentFrame = 0;
  private targetFrame = 0;
  private isSeeking = false;
  private keepsSurfaces = true;
  private clearsNext = false;

  /** For a normal map, frames that aren't one already are turned into one. */
  constructor(blob: Blob, name = "", id?: string | null, instanceId?: string | null, toNormalMap = false) {
    const fullName = toNormalMap ? ensureSuffix(name, "_normal") : name;
    super(blob, id, fullName, undefined, false, instanceId, undefined, toNormalMap);
    this.startLoad(this.decode());
  }

  clone(): GIFTexture {
    return new GIFTexture(this.blob);
  }

  /** The file or, for the export of an inverted image, the frame that shows. */
  override async getProcessedBlob(
    filter?: FilterRequest | null,
    overlayColor?: Readonly<Vector3> | null,
    forExport = false,
  ): Promise<Blob> {
    if (!filter?.settings.invert) return this.blob;
    return super.getProcessedBlob(filter, overlayColor, forExport).catch(() => this.blob);
  }

  getOriginalSize(): Size {
    return { width: this.reader?.width ?? 0, height: this.reader?.height ?? 0 };
  }

  getDuration(): number {
    return this.duration;
  }

  /** Seeking backwards draws all frames up to the end and again from the start. */
  changeFrame(elapsedTimeInMs: number): void {
    const target = this.findFrame(elapsedTimeInMs % this.duration);
    if (target === -1) return;
    this.targetFrame = target;
    if (!this.isSeeking && target !== this.currentFrame) this.seek();
  }

  /** Draws the frames up to the target, in several turns when they are large. */
  private seek(): void {
    const { width, height } = this.getOriginalSize();
    let left = Math.ceil(PIXELS_PER_TURN / (width * height));
    while (this.currentFrame !== this.targetFrame && left-- > 0) this.drawNextFrame();
    this.isSeeking = this.currentFrame !== this.targetFrame;
    if (this.isSeeking) yieldToPage().then(() => this.seek());
    else this.textureChanged();
  }

  /** -1 when no frame has a duration. */
  private findFrame(time: number): number {
    let end = 0;
    return this.frames.findIndex(({ duration }) => {
      end += duration;
      return end > time;
    });
  }

  private async decode(): Promise<void> {
    const reader = new GifReader(new Uint8Array(await this.blob.arrayBuffer()));
    if (reader.width * reader.height > PIXELS_PER_TURN) {
      throw new Error(`The animated image "${this.name}" is too large`);
    }
    const budget = new FileBudget(`The animated image "${this.name}"`);
    budget.spend("elements", reader.numFrames());
    this.reader = reader;
    this.frames = Array.from({ length: reader.numFrames() }, (_, i) => {
      const { x, y, width, height, delay, disposal } = reader.frameInfo(i);
      budget.check("pixels", width * height); // frames may be larger than the image
      return { x, y, width, height, disposal, duration: delay * 10, surface: null };
    });
    this.duration = this.frames.reduce((sum, frame) => sum + frame.duration, 0);
    const screenPixels = reader.width * reader.height;
    this.requirePixels(screenPixels);
    const framePixels = this.frames.reduce((sum, { width, height }) => sum + width * height, 0);
    this.keepsSurfaces = framePixels <= FILE_LIMITS.pixels && this.claimPixels(screenPixels + framePixels);
    Object.assign(this.getElement(), this.getOriginalSize());

    const revision = this.getRevision();
    this.currentFrame = this.frames.length - 1;
    this.changeFrame(0);
    if (this.getRevision() === revision) {
      this.drawNextFrame();
      this.textureChanged();
    }
    this.setAlphaType(QeltTexture.detectAlphaTypeFromImageData(this.getImageData()));
    this.isLoaded = true;
  }

  private drawNextFrame(): void {
    this.currentFrame = (this.currentFrame + 1) % this.frames.length;
    const frame = this.frames[this.currentFrame];
    const surface = frame.surface ?? this.decodeFrame(this.currentFrame);
    if (this.keepsSurfaces) frame.surface = surface;
    const canvas = this.getElement();
    const context = getReadableContext(canvas);
    if (this.clearsNext) context.clearRect(0, 0, canvas.width, canvas.height);
    this.clearsNext = frame.disposal === DISPOSE_TO_BACKGROUND || frame.disposal === DISPOSE_TO_PREVIOUS;
    context.drawImage(surface, frame.x, frame.y);
  }

  private decodeFrame(index: number): HTMLCanvasElement {
    const { x, y, width, height } = this.frames[index];
    const screen = this.getOriginalSize();
    let pixels = createEmptyImageData(screen.width, screen.height);
    this.reader?.decodeAndBlitFrameRGBA(index, pixels.data);
    if (this.isNormalMap()) pixels = convertImageDataToNormalMap(pixels);
    // The size comes from the file, and an empty canvas can't be drawn.
    const surface = createCanvas(Math.min(width, screen.width) || 1, Math.min(height, screen.height) || 1);
    getReadableContext(surface).putImageData(new ImageData(pixels.data, screen.width, screen.height), -x, -y);
    return surface;
  }
}
