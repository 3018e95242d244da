import { Box3 } from "../../core/math";
import { sceneObjects } from "../../core/sceneObjects";
import type { ImportSource } from "../../embed/operations/importOperations";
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
  await app.whileAlive(
    Promise.all([assetManager.initializeAssets(), parameters.mode === "upload" && app.envLoader.loadEnvs()]),
  );
  await app.sceneManager.initializeScene();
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
  try {
    await app.api.importFiles({ files: request.files, deferInteractionsOnLoad: true });
    if (request.moveSceneToCenterOnZ)
      moveSceneToCenterOnZ(library.objects.filter((object) => !formerObjects.has(object)));
    await waitForImages(app, request.textureTimeoutMs);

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
    renderer.requestRender();
    if (!app.destroyed) renderer.startRenderLoop();
  }
}

/** The scene is shown without those that fail. */
async function waitForImages(app: App, timeoutMs: number | undefined): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise((resolve) => {
    if (timeoutMs !== undefined) timer = setTimeout(resolve, timeoutMs);
  });
  const images = Promise.all([
    app.sceneManager.cacheBackground().catch((error) => console.warn("The environment did not load:", error)),
    app.library.textures.awaitTextureLoad(),
    waitForOutlines(app.library.getAllRecursive()),
  ]);
  await app.whileAlive(Promise.race([images, timeout])).finally(() => clearTimeout(timer));
}

/** Texts and drawings have no meshes, and so no bounds, until their files are parsed. They report their own failures. */
function waitForOutlines(objects: readonly Plugin[]): Promise<unknown> {
  const outlined = objects.filter(
    ({ type }) => type === sceneObjects.TEXT3D || type === sceneObjects.SVG_OBJECT,
  );
  return Promise.allSettled(
    outlined.filter((object) => object.isEffectivelyVisible()).map((object) => object.waitTillReady()),
  );
}

/** Takes top-level objects. */
function moveSceneToCenterOnZ(objects: readonly Plugin[]): void {
  const box = new Box3();
  for (const object of objects) box.union(object.getBBox(new Box3(), object.getMatrix()));
  if (box.isEmpty()) return;
  for (const object of objects) {
    const position = object.getPosition();
    object.setPosition(position.setZ(position.z + Math.abs(box.min.z)));
    object.bakePosition(null);
  }
}
