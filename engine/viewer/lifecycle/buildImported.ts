import { buildMeshes } from "../../objects/buildMeshes";
import type { Plugin } from "../../scene/plugin/plugin";
import type { App } from "../app";

/** Several imports may run at once, and each answers for its own objects. */
const claimed = new WeakSet<Plugin>();

/**
 * Builds the meshes of the top-level objects that an import has added. No frame is drawn meanwhile: it would build them
 * all at once. Takes the objects out again when they are too much.
 */
export async function buildImported(app: App, formerObjects: ReadonlySet<Plugin>): Promise<void> {
  const { library, renderer, sceneLifetime } = app;
  const imported = library.objects.filter((object) => !formerObjects.has(object) && !claimed.has(object));
  for (const object of imported) claimed.add(object);
  const { isRunning } = renderer.loop;
  renderer.loop.stop();
  try {
    const objects = imported.flatMap((object) => object.getChildrenAndThisRecursive());
    await buildMeshes(objects, sceneLifetime);
  } catch (error) {
    library.removeAll(imported);
    throw error;
  } finally {
    if (isRunning && !app.destroyed) renderer.startRenderLoop();
  }
}
