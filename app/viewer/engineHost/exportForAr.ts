/*
 * Exports the objects of a loaded scene to a single AR file, usdz on iOS devices and glb
 * elsewhere, and returns its blob with the format. It throws when no engine is given or the scene
 * has no objects to export.
 */
import type { App } from "../../../engine/viewer/index";
import { isIosDevice } from "../../platform/shellKind";
import { loadEngineModule } from "./startEngine";

/** The scene as it is configured, in the format of this phone's AR viewer. */
export async function exportForAR(app: App | null, options: { readonly sceneScale?: number }) {
  if (!app) throw new Error("Scene not loaded");
  const { exportArFiles, getArObjects } = await loadEngineModule();
  const { library } = app;
  const objects = getArObjects(app);
  if (objects.length === 0) throw new Error("No objects available for AR export");
  const format = isIosDevice() ? "usdz" : "glb";
  // The setting is a percentage: 50 becomes a factor of 0.5.
  const scaleFactor = library.zintaraSettings.arSettings.scaleFactor / 100;
  // A missing, NaN or infinite scale falls back to 1; zero and negative numbers pass through.
  const sceneScale = Number.isFinite(options.sceneScale) ? options.sceneScale : 1;
  const [{ blob }] = await exportArFiles(app, {
    ...{ format, objects, scaleFactor, unitScale: sceneScale, moveToCenter: true },
    purpose: "configuration",
    author: "ARExport",
    project: "ar_model",
    projectUuid: "",
  });
  console.log("[AR] export finished", {
    format,
    objects: objects.length,
    selectionId: library.getARSelectionId(),
    configurationIdentifier: library.getConfigurationIdentifier(),
    sceneScale,
    scaleFactor,
    bytes: blob.size,
  });
  return { blob, format } as const;
}
