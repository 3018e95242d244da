import { Box3 } from "../../core/math";
import { sceneObjects } from "../../core/sceneObjects";
import type { ImportSource } from "../../embed/operations/importOperations";
import { NurbsObject } from "../../objects/cad/nurbsObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { App } from "../app";

/** The kinds whose meshes need a file parsed or a module loaded. */
const BUILT_LATER: ReadonlySet<string> = new Set([
  sceneObjects.TEXT3D,
  sceneObjects.SVG_OBJECT,
  sceneObjects.BOOLEAN_OPERATOR,
]);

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
    const imported = library.objects.filter((object) => !formerObjects.has(object));
    await waitForContent(app, request.textureTimeoutMs);
    if (request.moveSceneToCenterOnZ) moveSceneToCenterOnZ(imported);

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

/** The scene is shown without the images and meshes that fail. */
async function waitForContent(app: App, timeoutMs: number | undefined): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise((resolve) => {
    if (timeoutMs !== undefined) timer = setTimeout(resolve, timeoutMs);
  });
  const content = Promise.all([
    app.sceneManager.cacheBackground().catch((error) => console.warn("The environment did not load:", error)),
    app.library.textures.awaitTextureLoad(),
    waitForMeshes(app.library.getAllRecursive()),
  ]);
  await app.whileAlive(Promise.race([content, timeout])).finally(() => clearTimeout(timer));
}

/** Until their meshes are there, objects have no bounds. They report their own failures. */
function waitForMeshes(objects: readonly Plugin[]): Promise<unknown> {
  const waitForMesh = async (object: Plugin) => {
    if (object instanceof NurbsObject) await object.waitForFirstMesh();
    else if (BUILT_LATER.has(object.type)) await object.waitTillReady();
  };
  return Promise.allSettled(objects.filter((object) => object.isEffectivelyVisible()).map(waitForMesh));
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
