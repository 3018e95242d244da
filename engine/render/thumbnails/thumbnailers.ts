/*
 * Builds a material and an object thumbnailer on one shared image renderer, and turns a project
 * request into a finished thumbnail. A request passes through the exported function, which
 * prepares a camera, a size, an image format and settings, then through renderObjectThumbnail to
 * the object thumbnailer's createRender.
 */
import type { RendererSettings } from "../../library/settings/rendererSettings";
import { BackgroundType } from "../../materials/environment/bgOptions";
import type { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import type { ImageRenderer } from "./imageRenderer";
import { MaterialThumbnailer } from "./materialThumbnailer";
import { type ObjectThumbnail, ObjectThumbnailer, THUMBNAIL_ASPECT } from "./objectThumbnailer";

/**
 * Heights in pixels. The shape comes from the camera's aspect, which is set separately.
 */
const PROJECT_HEIGHT = { high: 1000, normal: 285 };

/** One thumbnailer of each kind. */
export class Thumbnailers {
  readonly materialThumbnailer: MaterialThumbnailer;
  readonly objectThumbnailer: ObjectThumbnailer;

  constructor(renderer: ImageRenderer) {
    this.materialThumbnailer = new MaterialThumbnailer(renderer);
    this.objectThumbnailer = new ObjectThumbnailer(renderer);
  }

  supportsThumbnail(object: Plugin): boolean {
    return this.objectThumbnailer.supportsThumbnail(object);
  }

  renderObjectThumbnail(...request: Parameters<ObjectThumbnailer["createRender"]>): ObjectThumbnail {
    return this.objectThumbnailer.createRender(...request);
  }

  /**
   * Passes the call on to both thumbnailers, but does not itself touch the image renderer that the
   * constructor was given.
   */
  dispose(): void {
    this.materialThumbnailer.dispose();
    this.objectThumbnailer.dispose();
  }
}

export interface ProjectThumbnailRequest {
  readonly camera: Camera;
  /** The scene's. */
  readonly settings: RendererSettings;
  /** The whole scene by default. */
  readonly objects?: readonly Plugin[] | null;
  readonly highQuality?: boolean;
  /** The project is made of a selection, and so gets the default background. */
  readonly fromSelection?: boolean;
}

/** Renders the thumbnail that is saved with a project. */
export function createThumbnailRenderOptions(
  thumbnailers: Thumbnailers,
  request: ProjectThumbnailRequest,
): ObjectThumbnail {
  // The aspect is changed on a clone, so the request's camera keeps its own.
  const camera = request.camera.cloneWithParent();
  camera.setAspect(THUMBNAIL_ASPECT);
  const settings = request.settings.clone();
  // JPEG has no alpha channel, so a scene without a background needs PNG to stay transparent.
  const imageFormat = settings.background.type === BackgroundType.NONE ? "png" : "jpeg";
  if (request.fromSelection) settings.background.reset();
  const heightPixels = request.highQuality ? PROJECT_HEIGHT.high : PROJECT_HEIGHT.normal;
  return thumbnailers.renderObjectThumbnail({ camera, heightPixels, imageFormat }, request.objects, settings);
}
