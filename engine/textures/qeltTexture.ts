import {
  getFileNameFromPath,
  removeExtension,
  removeProblematicCharsForUrlsAndUris,
} from "../core/files/fileNames";
import type { Size } from "../core/files/svgSize";
import { SCENE_LIMITS, type SceneBudget } from "../core/limits/sceneBudget";
import type { Vector3 } from "../core/math";
import type { HDRData } from "../core/math/hdrData";
import { LibraryObject } from "../core/model/libraryObject";
import { Signal } from "../core/signal";
import { EXPRESSION_ENTITY_TYPE } from "../expressions/expressionEntity";
import { getScaledLength } from "./image/downscale";
import { type FilterRequest, filterImageData, filterImageDataMultiply } from "./image/filters";
import {
  encodePixels,
  getImageDataFromCanvasElement,
  imageDataHasWhiteAlpha,
  type PixelBuffer,
} from "./image/pixelBuffers";

/** The kinds of textures, as projects store them. */
export const TextureType = {
  SVG: "SVG",
  IMAGE: "IMAGE",
  HDR: "HDR",
  LOTTIE: "LOTTIE",
  GIF: "GIF",
  MP4: "MP4",
  LINEAR_GRADIENT: "LINEAR_GRADIENT",
  RADIAL_GRADIENT: "RADIAL_GRADIENT",
  FIGMA_FRAME: "FIGMA_FRAME",
} as const;
export type TextureType = (typeof TextureType)[keyof typeof TextureType];

export const TextureChangeType = {
  /** The pixels; the revision has grown already. */
  FRAME: 0,
  ADD: 1,
  REMOVE: 2,
  /** The source that the pixels come from. */
  BINARY: 3,
  /** The resolution or what else the kind draws its pixels by. */
  SETTINGS: 4,
  /** Something that leaves the pixels alone. */
  OTHER: 5,
} as const;
export type TextureChangeType = (typeof TextureChangeType)[keyof typeof TextureChangeType];

export const AlphaType = {
  /** Not detected yet. */
  UNKNOWN: 0,
  /** Every pixel is fully opaque. */
  WHITE: 1,
  GRAY_SCALE: 2,
} as const;
export type AlphaType = (typeof AlphaType)[keyof typeof AlphaType];

export interface TextureChange {
  readonly self: QeltTexture;
  readonly type: TextureChangeType;
}

/** The resolution that stands for the source's own size. */
export const ORIGINAL_SIZE = -1;

const DEFAULT_NAME = "Texture";

function toTextureName(path: string): string {
  const fileName = removeExtension(getFileNameFromPath(path));
  return removeProblematicCharsForUrlsAndUris(fileName) || DEFAULT_NAME;
}

/** An image of a scene, still or moving. Material slots and others refer to it; the texture library owns it. */
export abstract class QeltTexture extends LibraryObject<TextureChange> {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.TEXTURE;

  abstract readonly type: TextureType;
  readonly derivationKeys: readonly string[] = [];
  readonly name: string;
  /** Notifies the holders of derived resources that the texture has left its library. */
  readonly sigDisposeTexture = new Signal();
  /** Keeps the texture in the scene when nothing refers to it. */
  noCleanup: boolean | undefined;
  protected storedResolution: number;
  protected isLoaded = false;
  private pendingLoad = Promise.resolve();
  private alpha: AlphaType;
  private revision = 1;
  private readonly forNormalMap: boolean;
  private dataUri: string | null = null;
  private pixelBudget: SceneBudget | null = null;
  private pixelCount = 0;

  /** Takes the name of a file or a path to one. */
  constructor(
    databaseId?: string | null,
    name = "",
    resolution?: number,
    whiteAlpha = false,
    instanceId?: string | null,
    noCleanup?: boolean,
    toNormalMap = false,
  ) {
    super(databaseId, instanceId);
    this.name = toTextureName(name);
    this.storedResolution = resolution || ORIGINAL_SIZE;
    this.alpha = whiteAlpha ? AlphaType.WHITE : AlphaType.UNKNOWN;
    this.noCleanup = noCleanup;
    this.forNormalMap = toNormalMap;
  }

  /** The source as projects store it. */
  abstract getBlob(): Blob | null;
  /** The texture as a file, with the filter and the colour that a slot gives it. */
  abstract getProcessedBlob(
    filter?: FilterRequest | null,
    overlayColor?: Readonly<Vector3> | null,
    forExport?: boolean,
  ): Promise<Blob>;
  abstract getOriginalSize(): Size;
  /** What holds the current pixels. */
  abstract getElement(): HTMLCanvasElement;
  /** What the GPU takes. */
  abstract getTextureData(filter?: FilterRequest | null): HTMLCanvasElement | PixelBuffer | HDRData;

  /** Whether the filters of a slot apply. */
  canHaveFilters(): boolean {
    return true;
  }

  /** The largest resolution to offer; -1 for no limit. */
  getMaxResolution(): number {
    return -1;
  }

  getOriginalResolution(): number {
    const { width, height } = this.getOriginalSize();
    return Math.max(width, height);
  }

  /** Redraws the pixels from the source, for kinds that follow the resolution. */
  updateResolution(): void {}

  /** Whether the source is decoded. */
  isReady(): boolean {
    return this.isLoaded;
  }

  /** Shares the pixels of a scene from now on. Those that it has already stay. */
  joinBudget(pixels: SceneBudget): void {
    this.pixelBudget?.release(this);
    this.pixelBudget = pixels;
    pixels.hold(this, this.pixelCount);
  }

  /** Waits for the source to be decoded. */
  load(): Promise<void> {
    return this.pendingLoad;
  }

  getType(): TextureType {
    return this.type;
  }

  getRevision(): number {
    return this.revision;
  }

  /** Whether the texture was imported as a normal map. */
  isNormalMap(): boolean {
    return this.forNormalMap;
  }

  getName(): string {
    return this.name;
  }

  /** Textures keep the name of their file. */
  setName(_name: string): void {}

  /** Also true as long as nothing is known. */
  hasWhiteAlpha(): boolean {
    return this.alpha !== AlphaType.GRAY_SCALE;
  }

  setAlphaType(alphaType: AlphaType): void {
    this.alpha = alphaType;
  }

  /** The pixels of the longer side; -1 for the source's own size. */
  get resolution(): number {
    return this.storedResolution;
  }

  set resolution(value: number) {
    if (value === this.storedResolution) return;
    this.resetDataURI();
    this.storedResolution = value;
    this.updateResolution();
    this.emitChange(TextureChangeType.SETTINGS);
  }

  resetDataURI(): void {
    this.dataUri = null;
  }

  /** The current pixels as a data URL. */
  async getDataUri(): Promise<string> {
    if (this.dataUri !== null) return this.dataUri;
    await this.load();
    this.dataUri = this.hasWhiteAlpha()
      ? this.getElement().toDataURL("image/jpeg", 1)
      : this.getElement().toDataURL("image/png");
    return this.dataUri;
  }

  getRescaledResolution(): Size {
    const { width, height } = this.getOriginalSize();
    if (!(this.resolution > 0)) return { width, height };
    const scale = this.resolution / this.getOriginalResolution();
    return { width: getScaledLength(width, scale), height: getScaledLength(height, scale) };
  }

  /** As `getTextureData`, with a canvas read into pixels. */
  getTextureImageData(filter?: FilterRequest | null): PixelBuffer | HDRData {
    const data = this.getTextureData(filter);
    return "getContext" in data ? getImageDataFromCanvasElement(data) : data;
  }

  textureChanged(): void {
    this.revision++;
    this.emitChange(TextureChangeType.FRAME);
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  /** Call before the pixels are made. Returns whether the scene has room for so many, as it has for those that are replaced. */
  protected claimPixels(count: number): boolean {
    if (this.pixelBudget && this.pixelBudget.claim(this, count) < count && count > this.pixelCount) {
      this.pixelBudget.claim(this, this.pixelCount);
      return false;
    }
    this.pixelCount = count;
    return true;
  }

  /** As `claimPixels`, but throws where there is no room. */
  protected requirePixels(count: number): void {
    if (this.claimPixels(count)) return;
    const limit = SCENE_LIMITS.pixels.toLocaleString("en");
    throw new Error(
      `"${this.name}" is left out, because the images of the scene have more than ${limit} pixels.`,
    );
  }

  protected startLoad(load: Promise<void>): void {
    this.pendingLoad = load;
    load.catch(() => {}); // callers that await the texture get the error
  }

  protected emitChange(type: TextureChangeType): void {
    this.sigChange.emit({ self: this, type });
  }

  static detectAlphaTypeFromImageData(pixels: PixelBuffer): AlphaType {
    return imageDataHasWhiteAlpha(pixels) ? AlphaType.WHITE : AlphaType.GRAY_SCALE;
  }

  /** Changes the pixels in place. */
  static applyFilterToImageData(
    pixels: PixelBuffer,
    filter?: FilterRequest | null,
    overlayColor?: Readonly<Vector3> | null,
  ): PixelBuffer {
    if (filter) filterImageData(pixels, filter);
    if (overlayColor) filterImageDataMultiply(pixels, [overlayColor.x, overlayColor.y, overlayColor.z]);
    return pixels;
  }

  /** The smallest of the candidate, a PNG and, for opaque images, a JPEG. */
  static async imageDataToBlobAsync(
    pixels: PixelBuffer,
    whiteAlpha: boolean,
    jpegQuality?: number,
    candidate: Blob | null = null,
  ): Promise<Blob> {
    const encodings = await Promise.all([
      encodePixels(pixels, "image/png"),
      whiteAlpha ? encodePixels(pixels, "image/jpeg", jpegQuality) : null,
    ]);
    let smallest = candidate;
    for (const blob of encodings) {
      if (blob !== null && (smallest === null || blob.size < smallest.size)) smallest = blob;
    }
    if (smallest === null) throw new Error("The browser can't encode the image");
    return smallest;
  }
}
