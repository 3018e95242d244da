/*
 * Turns the scene into files: a screenshot that is returned as a data URL, or an export that the
 * browser downloads. An export collects the objects of the AR selection, then goes to the splat
 * exporter or to the general one, for which `createSettings` translates the caller's few options
 * into the settings class of the format. Both operations work from the live scene, but the
 * screenshot uses clones of the camera and the renderer settings.
 */
import { blobToDataUrl } from "../../core/files/binary";
import { downloadBlob } from "../../core/files/download";
import { unifiedZipFilesPromise } from "../../core/files/zip";
import {
  defaultGltfOptions,
  defaultTextureSettings,
  defaultUSDZOptions,
  type Export3DFormats,
  ExportFbxSettings,
  ExportGltfSettings,
  ExportSettings,
  ExportUSDZSettings,
} from "../../export/exportSettings";
import type { ApiContext } from "../apiContext";

export interface FileOptions {
  readonly applyParentMatrix?: boolean;
  readonly exportOnlyUsedUVs?: boolean;
  readonly fbx?: ExportFbxSettings["formatType"];
}

const DEFAULT_SCREENSHOT_HEIGHT = 2160;

/**
 * GLTF, GLB, USDZ and FBX have settings classes of their own, and the other formats share the base
 * class. The caller's matrix and UV options go into `common` and so reach each of them, while
 * `fbx` counts only for FBX, where ASCII is the default.
 */
function createSettings(format: Export3DFormats, options?: FileOptions): ExportSettings {
  const { applyParentMatrix, exportOnlyUsedUVs, fbx } = options ?? {};
  const textureSettings = { ...defaultTextureSettings, bakeValue: format === "OBJ" || format === "USDZ" };
  const common = { textureSettings, applyParentMatrix, exportOnlyUsedUVs };
  if (format === "GLTF" || format === "GLB")
    return new ExportGltfSettings(format, { ...defaultGltfOptions, includeCamera: false }, common);
  if (format === "USDZ")
    return new ExportUSDZSettings(format, { ...defaultUSDZOptions, includeCamera: false }, common);
  return format === "FBX"
    ? new ExportFbxSettings(fbx ?? "ASCII", common)
    : new ExportSettings(format, common);
}

export const exportOperations = {
  /** Resolves with the data URL of a PNG image that has the canvas's proportions. */
  async takeScreenshot(context: ApiContext, request?: { readonly height?: number }): Promise<string> {
    const { app, lateMeshes } = context;
    if (lateMeshes) await app.whileAlive(lateMeshes); // else draws at once: the page may change the scene next
    const { renderer, orbitControls, library } = app;
    const heightPixels = request?.height ?? DEFAULT_SCREENSHOT_HEIGHT;
    // The aspect is changed on a clone, so the view on the page keeps its proportions.
    const camera = orbitControls.getCamera().cloneWithParent();
    // The width is rounded to whole pixels before it becomes an aspect again. For a canvas of 1000
    // by 700 and a height of 2160, 3085.7 becomes 3086, and the aspect is 3086 / 2160.
    camera.setAspect(
      Math.round((renderer.canvas.width * heightPixels) / renderer.canvas.height) / heightPixels,
    );
    const options = { camera, heightPixels, imageFormat: "png" };
    return blobToDataUrl(
      renderer.renderToImage({ options, settings: library.rendererSettings.clone() }).blob,
    );
  },

  /** Saves the objects that AR would show as a download of the viewer's page. */
  async exportFile(
    { app }: ApiContext,
    { exportFormat, options }: { readonly exportFormat: Export3DFormats; readonly options?: FileOptions },
  ): Promise<void> {
    const { library } = app;
    const exportController = app.getExportController();
    const projectUuid = library.projectInfo.getModelUuidAsSaved();
    // Without a shared project the uuid also serves as the project's name.
    const project = app.sharedProject?.scene.name ?? projectUuid;
    const objects = library.exporter.getExportableObjects(library.getARSelectionId());
    // Splat formats leave here, so `options`, the camera and the animations have no effect on
    // them. Finding no splats is only a warning, and the promise still resolves.
    if (exportFormat === "SPLAT" || exportFormat === "PLY") {
      const files = await exportController.exportSplats(objects, exportFormat, project);
      if (files.length === 0) console.warn("No Gaussian Splat objects found for export.");
      for (const { blob, name } of files) downloadBlob(blob, name);
      return;
    }
    const files = await exportController.export({
      library,
      objects,
      settings: createSettings(exportFormat, options),
      camera: app.orbitControls.getAttachedCamera(),
      animations: library.getAllUsedAnimations(),
      author: "Export",
      project,
      projectUuid,
    });
    // Several files become one archive named after the project's uuid, so the page starts a single
    // download. A lone file keeps its own name.
    if (files.length > 1) downloadBlob(await unifiedZipFilesPromise(files), `${projectUuid}.zip`);
    else downloadBlob(files[0].blob, files[0].name);
  },
};
