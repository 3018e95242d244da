/*
 * Draws one square picture per material and keeps it until the material's revision or the
 * environment changes, or it gets too old. A request loads the textures, polls until drawing is
 * possible, then looks in the cache and renders on a miss. Requests may come before init, since
 * they wait for the objects and the environment that it stores.
 */
import { sleep } from "../../../shared/sleep";
import { Color, Matrix4, Vector3 } from "../../core/math";
import { Signal } from "../../core/signal";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { RenderImageOptions } from "../../library/settings/renderImageOptions";
import type { HDRImage } from "../../materials/environment/hdrImage";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import { RenderScene } from "../scene/renderScene";
import type { ImageRenderer, RenderedImage } from "./imageRenderer";

export interface MaterialThumbnail extends RenderedImage {
  readonly format: string;
}

export interface ThumbnailView {
  /** The side of the image, in pixels. */
  readonly resolution: number;
  readonly cameraPosition: Vector3;
  readonly targetPosition: Vector3;
}

interface CacheEntry {
  readonly revision: number;
  readonly lastAccessTime: number;
  readonly thumbnail: MaterialThumbnail;
}

/**
 * Both the age limit and the interval between sweeps, so a picture goes five to ten minutes after
 * it was rendered. A cache hit doesn't renew its time.
 */
const EXPIRY_MS = 5 * 60 * 1000;
const POLL_MS = 100;
const MAX_POLLS = 200;
const FORMAT = "jpeg";
const UP = new Vector3(0, 0, 1);

/** Renders swatches: a material on the preview objects, under the scene's environment. */
export class MaterialThumbnailer {
  readonly sigInit = new Signal();
  private readonly settings = new RendererSettings();
  private readonly camera = new Camera();
  private resolution = 100;
  private objects: readonly Plugin[] | null = null;
  private isDisposed = false;
  /** By the materials' database ids. */
  private readonly cache = new Map<string, CacheEntry>();
  private readonly expiryTimer = setInterval(() => this.deleteExpired(), EXPIRY_MS);

  constructor(private readonly renderer: ImageRenderer) {
    const { background } = this.settings;
    background.backgroundColor = new Color(0xc5c6d1);
    background.hdrOptions.intensity = 1.5;
    background.hdrOptions.shadow.extent = new Vector3(1247, 1247, 2494);
    this.camera.setPerspectiveFOV(35);
    this.camera.setAspect(1);
  }

  init(view: ThumbnailView, hdrImage: HDRImage, objects: readonly Plugin[]): void {
    const { hdrOptions } = this.settings.background;
    this.resolution = view.resolution;
    this.camera.setView(view.cameraPosition, view.targetPosition, UP);
    // Compared before the new image is stored. Repeating init with the same environment keeps the
    // pictures.
    if (hdrImage !== hdrOptions.hdrImage) this.cache.clear();
    hdrOptions.hdrImage = hdrImage;
    this.objects = [...objects];
    this.sigInit.emit();
  }

  /**
   * Waits for the scene's first picture. Then for `init`, the material's textures, the environment and the graphics
   * context: what is drawn without them would stay cached.
   */
  async createRender(material: MaterialInterface): Promise<MaterialThumbnail> {
    // A texture that fails to load doesn't reject the swatch.
    await Promise.allSettled(material.getTextures().map((texture) => texture.load()));
    const objects = await this.waitForObjects();
    // Nothing is awaited from here on, so when two requests wait for the same revision, the first
    // to resume fills the cache and the second finds its picture. Reading the revision after the
    // wait ties it to the state that is drawn.
    const { databaseId, revision } = material;
    const cached = this.cache.get(databaseId);
    if (cached?.revision === revision) return cached.thumbnail;
    const thumbnail = { ...this.render(material, objects), format: FORMAT };
    this.cache.set(databaseId, { revision, lastAccessTime: Date.now(), thumbnail });
    return thumbnail;
  }

  deleteCachedMaterial(materialId: string): void {
    this.cache.delete(materialId);
  }

  dispose(): void {
    clearInterval(this.expiryTimer);
    this.settings.background.dispose();
    this.isDisposed = true; // waiting requests must not reach a disposed renderer
    this.cache.clear();
  }

  private async waitForObjects(): Promise<readonly Plugin[]> {
    const { hdrOptions } = this.settings.background;
    // This wait has no limit and doesn't count towards the polls below. Disposal ends it too, or
    // the request could stay pending for good.
    while (this.renderer.isStarting && !this.isDisposed) await sleep(POLL_MS);
    for (let polls = 0; ; polls++) {
      if (this.objects && hdrOptions.hdrImage?.isLoaded()) {
        await this.renderer.cacheCubemap(hdrOptions.hdrImage);
        // While the cubemap was being cached, the thumbnailer may have been disposed or the
        // context lost. A lost context leads to another poll.
        if (this.isDisposed) throw new Error("The material thumbnailer has been disposed");
        if (!this.renderer.isContextLost) return this.objects;
      }
      // The first check comes at once and 200 sleeps of 100 ms follow, so the last check is made
      // after about 20 seconds.
      if (polls === MAX_POLLS) {
        throw new Error(
          "Maximum wait time (20s) for material thumbnail exceeded (thumbnailer not initialized)",
        );
      }
      await sleep(POLL_MS);
    }
  }

  private render(material: MaterialInterface, objects: readonly Plugin[]): RenderedImage {
    // The baked textures are cleared on a clone, so that the caller's material keeps them.
    const clone = material.clone();
    // These were baked for another shape.
    if (clone instanceof MaterialPBR)
      clone.ambientOcclusionConfig.texture = clone.lightmapConfig.texture = null;
    const renderScene = new RenderScene();
    renderScene.init({ renderModeActive: true });
    for (const object of objects) {
      object.setActiveMaterial(null, clone);
      object.collectRenderTasks(renderScene, new Matrix4(), null);
    }
    const options = new RenderImageOptions(this.camera, this.resolution, FORMAT);
    const image = this.renderer.renderToImage({
      options,
      thumbnail: true,
      renderScene,
      settings: this.settings,
    });
    // The picture is finished by now. Until then the collected tasks still need the clone.
    clone.dispose();
    return image;
  }

  private deleteExpired(): void {
    for (const [id, { lastAccessTime }] of this.cache)
      if (Date.now() - lastAccessTime > EXPIRY_MS) this.cache.delete(id);
  }
}
