import type { BinaryData } from "../../core/files/binary";
import { createHDRZip } from "../../core/files/zip";
import type { HDRData } from "../../core/math/hdrData";
import { Signal } from "../../core/signal";
import { getUuidV4String } from "../../core/uuid";
import type { EXRData } from "../../textures/hdr/exr";
import { HDRFilterSettings } from "../../textures/hdr/hdrFilterSettings";
import { getProcessedRGBEData } from "../../textures/hdr/hdrFilters";
import { promiseHDRData } from "../../textures/hdr/promiseHDRData";
import { saveHDR } from "../../textures/hdr/radiance";
import { ORIGINAL_SIZE } from "../../textures/qeltTexture";

const DEFAULT_NAME = "HDR";

/**
 * The image of an environment, from an archive that holds one HDR or EXR file. It is decoded once, from the start;
 * resolution and filters then make the processed pixels out of the original ones.
 */
export class HDRImage {
  readonly sigChange = new Signal();
  readonly filters = new HDRFilterSettings();
  private readonly archive: Blob;
  private readonly databaseId: string;
  private readonly name: string;
  private readonly loading: Promise<void>;
  private original: HDRData | EXRData | null = null;
  private processed: HDRData | null = null;
  private pResolution: number;
  private revision = 0;
  private isReady = false;

  /** Bytes are unpacked at once. Those of a blob come with a later turn of the page, which may be busy. */
  constructor(
    archive: BinaryData,
    name?: string | null,
    databaseId?: string | null,
    resolution?: number | null,
  ) {
    this.archive = archive instanceof Blob ? archive : new Blob([archive], { type: "application/zip" });
    this.name = name || DEFAULT_NAME;
    this.databaseId = databaseId || getUuidV4String();
    this.pResolution = resolution || ORIGINAL_SIZE;
    this.filters.sigChange.connect(this.updateFilters, this);
    this.loading = this.decode(archive);
    this.loading.catch(() => {}); // callers that await the image get the error
  }

  getDatabaseId(): string {
    return this.databaseId;
  }

  getName(): string {
    return this.name;
  }

  /** Counts how often the pixels have been processed. */
  getRevision(): number {
    return this.revision;
  }

  isLoaded(): boolean {
    return this.isReady;
  }

  load(): Promise<void> {
    return this.loading;
  }

  /** Waits for the image and resolves with its current pixels. */
  async loadProcessed(): Promise<HDRData | null> {
    if (!this.isReady) await this.loading;
    return this.processed;
  }

  /** Shows the pixels of another image, for want of readable ones of its own. It is still stored as it came. */
  borrowPixels(other: HDRImage): void {
    this.original = other.original;
    this.updateProcessedData();
    this.isReady = true;
    this.sigChange.emit();
  }

  updateProcessedData(): void {
    this.processed = getProcessedRGBEData(this.original, false, this.pResolution, this.filters);
    this.revision++;
  }

  getOriginalHDROrEXRData(): HDRData | EXRData | null {
    return this.original;
  }

  /** Not to be changed: these can be the original pixels. */
  getProcessedHDRData(): HDRData | null {
    return this.processed;
  }

  getBlob(): Blob {
    return this.archive;
  }

  /** The image at its resolution, but without filters, as a Radiance file. */
  getRescaledHDRBlob(): Blob | null {
    const data = getProcessedRGBEData(this.original, true, this.pResolution);
    return data === null ? null : new Blob([saveHDR(data)], { type: "image/vnd.radiance" });
  }

  /** An archive of that file. */
  async getRescaledBlob(): Promise<Blob | null> {
    const file = this.getRescaledHDRBlob();
    return file === null ? null : createHDRZip({ file, name: this.name, extension: "hdr" });
  }

  /** The width; 0 until the image is decoded. */
  getOriginalResolution(): number {
    return this.original?.width ?? 0;
  }

  /** No limit. */
  getMaxResolution(): number {
    return -1;
  }

  /** The width of the processed pixels, which are never enlarged; -1 for that of the image. */
  get resolution(): number {
    return this.pResolution;
  }

  set resolution(resolution: number) {
    if (resolution === this.pResolution) return;
    this.pResolution = resolution;
    if (this.isReady) this.updateProcessedData();
    this.sigChange.emit();
  }

  private async decode(archive: BinaryData): Promise<void> {
    const data = await promiseHDRData(archive);
    if (data === null) throw new Error("The archive holds no HDR image");
    this.original = data;
    this.updateProcessedData();
    this.isReady = true;
  }

  private updateFilters(): void {
    this.updateProcessedData();
    this.sigChange.emit();
  }
}
