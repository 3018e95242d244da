/*
 * Takes a picture of the given objects, or of the whole scene when there are none. The objects
 * file their tasks into a render scene that is reused between calls, the camera moves in front of
 * the first object unless the caller brings one, and the image renderer draws the result with
 * settings of the thumbnailer's own.
 */
import { Box3, Sphere, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { RenderImageOptions } from "../../library/settings/renderImageOptions";
import { Camera } from "../../scene/cameras/camera";
import { Light } from "../../scene/lights/light";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { ViewType } from "../../scene/meshes/viewType";
import type { Plugin } from "../../scene/plugin/plugin";
import { RenderScene } from "../scene/renderScene";
import type { ImageRenderer } from "./imageRenderer";

export interface ObjectThumbnail {
  readonly blob: Blob;
  readonly imageFormat: string;
}

export const THUMBNAIL_ASPECT = 4 / 3;
const FIELD_OF_VIEW = 25;
const DEFAULT_HEIGHT = 330;
const CLIP_NEAR = 1;
const CLIP_FAR = 20_000;
const UP = new Vector3(0, 0, 1);

/** Renders some objects from the front, or the whole scene. */
export class ObjectThumbnailer {
  private readonly settings = new RendererSettings();
  private readonly camera = new Camera();
  private readonly renderScene = new RenderScene();

  constructor(private readonly renderer: ImageRenderer) {
    this.settings.background.hdrOptions.shadow.casting = false;
    this.camera.setPerspectiveFOV(FIELD_OF_VIEW);
    this.camera.setAspect(THUMBNAIL_ASPECT);
  }

  /**
   * One visible object or descendant that isn't a light is enough.
   */
  supportsThumbnail(object: Plugin): boolean {
    return (
      object.findChildAndThis((child) => child.isEffectivelyVisible() && !(child instanceof Light)) !== null
    );
  }

  /** Without a camera, the first object is framed. Settings also apply to later thumbnails. */
  createRender(
    overrides: Partial<RenderImageOptions> = {},
    objects: readonly Plugin[] | null = null,
    settings: RendererSettings | null = null,
  ): ObjectThumbnail {
    const { renderScene } = this;
    const options = new RenderImageOptions(
      overrides.camera ?? this.camera,
      overrides.heightPixels ?? DEFAULT_HEIGHT,
      overrides.imageFormat,
    );
    if (settings) this.settings.copy(settings);
    // Drops the tasks of the last thumbnail, so it must come before collecting.
    renderScene.init({ renderModeActive: true });
    for (const object of objects ?? []) this.collectTextured(object);
    // A caller's camera stays as it is. The own one is aimed anew, at the origin if no mesh was
    // collected, for instance because the object is hidden.
    if (options.camera === this.camera)
      this.frame(renderScene.renderMeshTasks.length > 0 ? objects?.[0] : undefined);
    const { blob } = this.renderer.renderToImage({
      options,
      thumbnail: true,
      renderScene: objects && renderScene,
      settings: this.settings,
    });
    return { blob, imageFormat: options.imageFormat };
  }

  dispose(): void {
    this.settings.background.dispose();
  }

  private collectTextured(object: Plugin): void {
    // View types are noted first and put back after collecting, because the tasks depend on the
    // type set at that moment. A wired mesh is drawn textured but stays wired in the scene.
    const viewTypes = new Map<BufferObject, ViewType>();
    object.forEachChildAndThis((child) => {
      if (child instanceof BufferObject) viewTypes.set(child, child.getCurrentViewType());
    });
    for (const mesh of viewTypes.keys()) mesh.setViewType(ViewType.TEXTURED);
    object.collectRenderTasks(this.renderScene, object.getParentMatrix(), null);
    for (const [mesh, viewType] of viewTypes) mesh.setViewType(viewType);
  }

  private frame(object: Plugin | undefined): void {
    const box = object?.getBBox(new Box3(), object.getMatrix()) ?? new Box3();
    const { center, radius } = box.getBoundingSphere(new Sphere());
    // Half the view angle spans the radius at this distance: a cube with sides of 20 has a radius
    // of 17.32 and is seen from 78.13. An empty box counts as radius 1.
    const distance = (radius > 0 ? radius : 1) / Math.tan(toRad(FIELD_OF_VIEW / 2));
    this.camera.setView(center.clone().setY(center.y - distance), center, UP);
    // Beyond a distance of 10,000 the far plane moves out, so that the back of a large object
    // isn't cut off.
    this.camera.setClipPlanes(CLIP_NEAR, Math.max(CLIP_FAR, 2 * distance));
  }
}
