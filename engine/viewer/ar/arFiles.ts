/*
 * Exports scene objects as AR model files, uploads them as one archive and checks when they can be
 * fetched. For a project, `exportToAR` runs the whole path: it chooses the objects, has
 * `exportArFiles` build the blobs, hands them to `uploadArFiles` and resolves with the path from
 * `getArFileRef`. That path may not be served yet, so waiting is a separate step:
 * `awaitUsdzResponse` repeats `isArFileServed` through `pollUntilServed`.
 */
import { sleep } from "../../../shared/sleep";
import { checkAssetExists } from "../../api/qeltFetch";
import { type StaticUnzipResult, unzipFile } from "../../api/staticApi";
import type { NamedBlob } from "../../core/files/files";
import { unifiedZipFilesPromise } from "../../core/files/zip";
import {
  AR_DATA_PATH,
  type ArExportOptions,
  type ArFormat,
  createArExportSettings,
  getArFileRef,
} from "../../export/arFormats";
import type { ExportRequest } from "../../export/model/prepareExport";
import type { Plugin } from "../../scene/plugin/plugin";
import type { App } from "../app";

const POLL_INTERVAL_MS = 500;

export interface ArExport
  extends ArExportOptions,
    Pick<ExportRequest, "objects" | "author" | "project" | "projectUuid"> {
  readonly format: ArFormat;
}

/** The objects of the scene's AR selection, or all that are visible. */
export function getArObjects({ library }: App): Plugin[] {
  return library.exporter.getExportableObjects(library.getARSelectionId());
}

/** Resolves with the files, the model first. It is named after `project`. */
export function exportArFiles(app: App, request: ArExport): Promise<NamedBlob[]> {
  // What remains after the named fields, such as `purpose` and `applyParentMatrix`, goes to the
  // settings, so a new export option passes through without a change here.
  const { format, objects, author, project, projectUuid, ...options } = request;
  const { library } = app;
  return app.exportController.export({
    ...{ library, objects, author, project, projectUuid },
    settings: createArExportSettings(format, options),
    camera: app.orbitControls.getCamera(),
    animations: library.getAllUsedAnimations(),
  });
}

export async function uploadArFiles(
  app: App,
  files: readonly NamedBlob[],
  folder: string,
): Promise<StaticUnzipResult> {
  return unzipFile(folder, await unifiedZipFilesPromise(files), "ar", false, app.domain);
}

export function isArFileServed(app: App, path: string): Promise<boolean> {
  return checkAssetExists(app.conf.origin + AR_DATA_PATH + path);
}

/** Resolves with false when the attempts are used up, and rejects when the signal aborts. */
export async function pollUntilServed(
  isServed: () => Promise<boolean>,
  attempts: number,
  signal: AbortSignal,
): Promise<boolean> {
  for (let attempt = 0; attempt < attempts; attempt++) {
    // The pause comes before the check, so even a file that is already there costs 500 ms. With
    // `attempts` at 0, nothing is checked and the result is false.
    await sleep(POLL_INTERVAL_MS);
    // The signal is read only after a pause, so an abort takes effect up to half a second late and
    // does not interrupt a check under way.
    signal.throwIfAborted();
    console.warn("Waiting for AR file to be ready");
    if (await isServed()) return true;
  }
  return false;
}

// The project's own AR files

export interface ProjectArOptions
  extends Pick<ArExportOptions, "unitScale" | "scaleFactor" | "moveToCenter"> {
  /** They keep their places in the scene. By default, all that is visible. */
  readonly exportedSet?: readonly Plugin[];
}

/** Exports and uploads one file, and resolves with its path. */
export async function exportToAR(
  app: App,
  uuid: string,
  format: ArFormat,
  options: ProjectArOptions = {},
): Promise<string> {
  const { exportedSet, ...scaling } = options;
  const author = app.identityManager.user?.name ?? "";
  const { folder, path } = getArFileRef(format, uuid);
  try {
    // A given set switches `applyParentMatrix` on. An empty array counts as given, too: only an
    // undefined set falls back to what is visible.
    const files = await exportArFiles(app, {
      ...{ ...scaling, format, author, project: uuid, projectUuid: uuid },
      purpose: "project",
      objects: exportedSet ?? app.library.exporter.getExportableObjects(),
      applyParentMatrix: exportedSet !== undefined,
    });
    // A failed upload is logged here and again by the outer catch, a failed export only there.
    // Both rethrow, so the caller still gets the rejection.
    const result = await uploadArFiles(app, files, folder).catch((error) => {
      console.error(`error in uploading custom ${format.toUpperCase()}`, error);
      throw error;
    });
    console.log("File has been uploaded: ", result);
    return path;
  } catch (error) {
    console.error(`AR ${format === "glb" ? "glB" : "USDZ"} failed`, error);
    throw error;
  }
}

export function generateGlbFromScene(
  projectUuid: string,
  app: App,
  options?: ProjectArOptions,
): Promise<string> {
  return exportToAR(app, projectUuid, "glb", options);
}

export function generateUsdzFromScene(
  projectUuid: string,
  app: App,
  options?: ProjectArOptions,
): Promise<string> {
  return exportToAR(app, projectUuid, "usdz", options);
}

/**
 * The default of 200 attempts, each after 500 ms, gives up after at least 100 seconds. When
 * `app.lifetime` aborts, the promise rejects with the reason of the abort instead of this error.
 */
export async function awaitUsdzResponse(app: App, path: string, maxRetries = 200): Promise<void> {
  if (!(await pollUntilServed(() => isArFileServed(app, path), maxRetries, app.lifetime)))
    throw new Error(`AR file not available after upload: ${path}`);
}
