import type { HDRImage } from "../../../materials/environment/hdrImage";
import type { WebGLContext } from "../../gl/webglContext";
import { AgingCache, type CacheEntry } from "../agingCache";
import { type EnvironmentCubemap, EnvironmentFilter } from "./environmentFilter";

const CUBEMAP_UNUSED_FRAME_LIMIT = 50;

interface CubemapCacheEntry extends CacheEntry {
  /** Null until the image has been filtered. */
  cubemap: EnvironmentCubemap | null;
  filtering?: Promise<void>;
}

/** The filtered cube maps of HDR images. Any change of an image drops its entry, and the next request filters anew. */
export class CubemapCache {
  /** A lower bound for the roughness of the sharpest level, on top of each image's own. The host sets it for all viewers. */
  static minRoughness = 0;

  private readonly entries = new AgingCache<string, CubemapCacheEntry>(CUBEMAP_UNUSED_FRAME_LIMIT);
  private readonly filter: EnvironmentFilter;

  constructor(
    private readonly webGL: WebGLContext,
    private readonly requestRender: () => void,
  ) {
    this.filter = new EnvironmentFilter(webGL);
  }

  warmUp(): void {
    this.filter.warmUp();
  }

  /** Null while the image loads; the first request starts the filtering. */
  getCubemap(image: HDRImage): EnvironmentCubemap | null {
    const entry = this.entries.get(image.getDatabaseId());
    if (entry === undefined) {
      this.cacheCubemap(image, false).catch(() => {}); // the image reports its failure to those who load it
      return null;
    }
    entry.unusedCounter = Math.min(entry.unusedCounter, 0);
    return entry.cubemap;
  }

  /** Resolves when the image has been filtered, also when an earlier call has started that. */
  async cacheCubemap(image: HDRImage, doNotDelete: boolean): Promise<void> {
    const id = image.getDatabaseId();
    const existing = this.entries.get(id);
    if (existing) return existing.filtering;
    const remove = () => this.entries.delete(id);
    const entry: CubemapCacheEntry = {
      cubemap: null,
      unusedCounter: doNotDelete ? Number.NEGATIVE_INFINITY : 0,
      dispose: () => {
        image.sigChange.disconnect(remove, this);
        this.webGL.gl.deleteTexture(entry.cubemap?.diffuse ?? null);
        this.webGL.gl.deleteTexture(entry.cubemap?.specular ?? null);
      },
    };
    this.entries.set(id, entry);
    image.sigChange.connect(remove, this);
    entry.filtering = this.fill(entry, image);
    return entry.filtering;
  }

  private async fill(entry: CubemapCacheEntry, image: HDRImage): Promise<void> {
    const pixels = await image.loadProcessed();
    if (pixels === null || this.entries.get(image.getDatabaseId()) !== entry) return;
    const minRoughness = Math.max(CubemapCache.minRoughness, image.filters.filteringMinRoughness);
    entry.cubemap = this.filter.filter(pixels, minRoughness);
    this.requestRender();
  }

  updateUnusedCounters(): void {
    this.entries.age();
  }

  getUsedMemory(): number {
    return this.entries.sum(({ cubemap }) => cubemap?.sizeInBytes ?? 0);
  }

  releaseResources(): void {
    this.entries.clear();
  }

  dispose(): void {
    this.releaseResources();
    this.filter.dispose();
  }
}
