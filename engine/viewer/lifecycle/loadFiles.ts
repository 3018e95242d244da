import { waitAtMost } from "../../core/async/waitAtMost";
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { Box3, Matrix4 } from "../../core/math";
import type { ImportSource } from "../../embed/operations/importOperations";
import type { Geometry } from "../../geometry/geometry";
import { MaterialPBR } from "../../materials/materialPbr";
import { waitForMeshes } from "../../objects/waitForMeshes";
import { RenderDataPBR } from "../../render/frame/renderData";
import { isTextured, setMaterialTextures } from "../../render/resources/materialTextures";
import { BoneObject } from "../../scene/meshes/boneObject";
import type { MeshTask } from "../../scene/meshTask";
import { NullRenderScene } from "../../scene/nullRenderScene";
import type { Plugin } from "../../scene/plugin/plugin";
import type { App } from "../app";

export interface ExternalProjectRequest {
  readonly files: ImportSource;
  /** Raises the imported objects by the height of their lowest point, so that none lies under the ground. */
  readonly moveSceneToCenterOnZ?: boolean;
  readonly fitToView?: boolean;
  /** Of the fit. */
  readonly preventAnimation?: boolean;
  /** After this time, the scene is shown without the textures that are still loading. */
  readonly textureTimeoutMs?: number;
}

export async function loadEmptyScene(app: App): Promise<void> {
  const { assetManager, parameters } = app;
  assetManager.initDefaultScene(parameters.mode);
  // The empty scene shows none of the default images: what is loaded next does.
  await app.whileAlive(
    Promise.all([
      assetManager.initializeAssets(),
      parameters.mode === "upload" && app.envLoader.loadEnvs(),
      app.sceneManager.initializeScene().then(() => app.renderer.glRenderer?.warmUp()),
    ]),
  );
  app.sigSceneLoaded.emit();
  if (parameters.url) await app.loadExternalProject({ files: parameters.url });
  app.api.isReady();
}

export async function loadExternalProject(app: App, request: ExternalProjectRequest): Promise<void> {
  const { library, renderer } = app;
  app.lifetime.throwIfAborted();
  app.assetManager.initDefaultScene(app.parameters.mode);
  const formerObjects = new Set(library.objects);
  // Frames of a half-loaded scene would compile shaders and upload textures that the whole one doesn't use.
  if (formerObjects.size === 0) renderer.loop.stop();
  // The GPU filters the environment while the rest is read. `waitForEnvironment` reports a failure.
  const stopFiltering = app.connections.connect(library.rendererSettings.background.sigChange, () =>
    // Once all of its settings are there: each of them would start the work anew.
    queueMicrotask(() => app.sceneManager.cacheBackground().catch(() => {})),
  );
  try {
    await app.api.importFiles({ files: request.files, deferInteractionsOnLoad: true });
    const imported = library.objects.filter((object) => !formerObjects.has(object));
    await Promise.all([
      waitForEnvironment(app, request.textureTimeoutMs),
      waitForContent(app, request.textureTimeoutMs)
        .then(() => uploadTextures(app))
        .then(() => uploadMeshes(app)),
    ]);
    if (request.moveSceneToCenterOnZ) moveSceneToCenterOnZ(app, imported);

    library.textures.textureAnimator.canPlay();
    app.isLoadingLocked = false;
    app.sigSceneLoaded.emit();
    app.ui.removeLoding();
    if (request.fitToView) {
      renderer.autoResize();
      app.orbitControls.setAspect(renderer.getCanvasAspect());
      app.api.fitToView({ preventAnimation: request.preventAnimation });
    }
  } finally {
    stopFiltering();
    renderer.requestRender();
    if (!app.destroyed) renderer.startRenderLoop();
  }
}

/** The scene is shown without what fails. */
async function waitForEnvironment(app: App, timeoutMs: number | undefined): Promise<void> {
  const caching = app.sceneManager
    .cacheBackground()
    .catch((error) => console.warn("The environment did not load:", error));
  await waitAtMost(app.whileAlive(caching), timeoutMs);
}

async function waitForContent(app: App, timeoutMs: number | undefined): Promise<void> {
  const content = Promise.all([
    app.library.textures.awaitTextureLoad(),
    waitForMeshes(app.library.getAllRecursive().filter((object) => object.isEffectivelyVisible())),
  ]);
  await waitAtMost(app.whileAlive(content), timeoutMs);
}

/** Does it ahead of the first frame, which would upload them all at once. */
async function uploadTextures({ library, renderer, lifetime }: App): Promise<void> {
  if (renderer.hybernating) return;
  const objects = library.getVisibleObjectsRecursive();
  for (const material of new Set(objects.map((object) => object.getActiveMaterial()))) {
    const cache = renderer.getTextureCache(); // none while the context is lost
    if (cache && material instanceof MaterialPBR) setMaterialTextures(new RenderDataPBR(), material, cache);
    await yieldWhenBusy();
    lifetime.throwIfAborted();
  }
}

/** The drawn meshes, and whether a material with textures needs their tangents. */
class SurfaceList extends NullRenderScene {
  readonly meshes = new Map<Geometry, boolean>();

  override addMeshTask({ geometry, facesMaterial }: Readonly<MeshTask>): void {
    if (!facesMaterial || this.meshes.get(geometry)) return;
    this.meshes.set(geometry, facesMaterial instanceof MaterialPBR && isTextured(facesMaterial));
  }
}

/** Polygon meshes are also converted for it. */
async function uploadMeshes({ library, renderer, lifetime }: App): Promise<void> {
  if (renderer.hybernating) return;
  const surfaces = new SurfaceList({ renderModeActive: true });
  for (const object of library.objects) object.collectRenderTasks(surfaces, new Matrix4(), null);
  for (const [geometry, needsTangents] of surfaces.meshes) {
    renderer.getGeometryCache()?.getGeometryBuffer(geometry, needsTangents);
    await yieldWhenBusy();
    lifetime.throwIfAborted();
  }
}

/** Takes top-level objects. */
function moveSceneToCenterOnZ({ library }: App, objects: readonly Plugin[]): void {
  const box = new Box3();
  // A bone measures none of what hangs below it.
  for (const object of objects.flatMap((object) => object.getChildrenAndThisRecursive()))
    if (!(object instanceof BoneObject)) box.union(object.getBBox(new Box3(), object.getMatrix()));
  if (box.isEmpty()) return;
  const isAnimated = (object: Plugin) =>
    library.animations.getAll().some((animation) => animation.contains(object));
  for (const object of objects) {
    const position = object.getPosition();
    object.setPosition(position.setZ(position.z + Math.abs(box.min.z)));
    // The keys of its parts count from where the pivot is.
    if (!object.children.some(isAnimated)) object.bakePosition(null);
  }
}
