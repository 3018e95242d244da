/*
 * Brings files or published projects into the running scene. Files are first turned into blobs,
 * with URLs fetched, while a project must pass several checks before it is fetched and loaded.
 * Both ways do their loading inside `app.runImport` and end in `reinitializeAfterImport`, which
 * sets up the configurator and customizers again. The waiting is tied to `sceneLifetime`, so an
 * import doesn't outlive the scene it was started for.
 */
import { fetchAnswer, receiveBytes } from "../../api/qeltFetch";
import { fetchProject } from "../../api/requests/projectQueries";
import type { ProjectSharingInfo } from "../../api/requests/projectSharingInfo";
import { isAbort, untilAborted } from "../../core/async/abort";
import { deployment } from "../../core/platform/deployment";
import { ImportManager } from "../../import/importManager";
import { processProjectUUIDs, UUIDProcessing } from "../../loading/archive/processProjectUUIDs";
import { QeltImportType } from "../../loading/load/importType";
import type { SceneLoadedData } from "../../loading/load/projectNodeLoader";
import type { App } from "../../viewer/app";
import { isEmbeddingAllowed } from "../../viewer/lifecycle/isEmbeddingAllowed";
import type { ApiContext } from "../apiContext";

/** Strings are URLs. */
export type ImportSource = string | Blob | FileList | readonly (string | Blob)[];

export interface ImportFilesRequest {
  readonly files: ImportSource;
  readonly importType?: QeltImportType;
  /** The caller runs the on-load interactions later. */
  readonly deferInteractionsOnLoad?: boolean;
}

export const importOperations = {
  async importFiles(
    { app }: ApiContext,
    { files, importType, deferInteractionsOnLoad }: ImportFilesRequest,
  ): Promise<void> {
    const { sceneLifetime } = app;
    // The blobs are complete before `runImport` begins, so a failed download rejects without
    // having touched the scene.
    const blobs = await untilAborted(toBlobs(app, files), sceneLifetime);
    await app.runImport(() =>
      new ImportManager(app.loader, app.library).import(blobs, importType, sceneLifetime),
    );
    reinitializeAfterImport(app, deferInteractionsOnLoad === true);
  },

  /** Imports a published project. It logs refusals and failures, and never rejects. */
  async importProject(
    { app }: ApiContext,
    projectId: string,
    importType: QeltImportType = QeltImportType.WITHOUT_SCENE_SETTINGS,
  ): Promise<void> {
    const { sceneLifetime } = app;
    try {
      const info = await untilAborted(app.getProjectInfo(projectId), sceneLifetime);
      // Only the first published id is used, and it is this id that gets fetched below, not the
      // `projectId` of the caller.
      const publishedId = info.published?.[0];
      if (!publishedId) return console.warn("Can't import a project that has not been shared");
      const refusal = findRefusal(app, info);
      if (refusal) return console.warn(refusal);
      if (!isEmbeddingAllowed(info.settings?.whitelistingSettings?.domains ?? [])) return;

      const request = { projectId: publishedId, ownerId: app.parameters.ownerId, sharedProject: true };
      const project = await untilAborted(fetchProject(request, app.identityManager.cloud), sceneLifetime);
      // Has to run before the load, which reads the same `project` object.
      processProjectUUIDs(project, UUIDProcessing.RECREATE_IMPORT);
      const options = { keepLibraryItem: true, signal: sceneLifetime };
      const parts = await app.runImport(async () => {
        const result = await app.loader.progressiveLoad(importType, project.rootNodes[0], project, options);
        // The scene can end while the project loads. Throwing here keeps the loaded data from
        // being initialized in a scene that is gone.
        sceneLifetime.throwIfAborted();
        const sceneData = result as SceneLoadedData | undefined; // the root is a project node
        app.loader.initSceneLoadedData(sceneData);
        return sceneData;
      });
      // Without loaded data there is nothing to set up again.
      if (parts) reinitializeAfterImport(app, false);
    } catch (error) {
      // An abort is the expected outcome when the scene ends, so it isn't reported as an error.
      if (!isAbort(error)) console.error("Error importing project:", error);
    }
  },

  clearScene({ app }: ApiContext): void {
    app.clearScene();
  },
};

/**
 * Returns the reason for a refusal, or null if there is none. The project must belong to the
 * viewer's workspace or to the shared library's; a viewer without a workspace can thus import only
 * from the shared library. A private project is accepted only if the viewer's own link is private
 * too.
 */
function findRefusal(app: App, { folder, view }: ProjectSharingInfo): string | null {
  const { id } = folder.workspace;
  if (id !== app.getWorkspace()?.uuid && id !== deployment.sharedLibraryWorkspaceId) {
    return "Can't import a project from another workspace";
  }
  return view?.access === "private" && app.getLink()?.access !== "private"
    ? "Can't import a project marked as private"
    : null;
}

/** The blobs of a list's URLs come last and have no names, so they can only be ZIP archives. */
async function toBlobs(app: App, files: ImportSource): Promise<Blob[]> {
  if (typeof files === "string") {
    const blob = await fetchBlob(app, files);
    // The page's address as base makes relative URLs work, and `pathname` leaves out the query:
    // "/models/chair.glb?v=2" gives the file name "chair.glb".
    const { pathname } = new URL(files, location.href);
    return [new File([blob], pathname.slice(pathname.lastIndexOf("/") + 1), { type: blob.type })];
  }
  // A lone blob is wrapped in an array, so the code below handles lists only.
  const entries: (string | Blob)[] =
    files instanceof FileList || Array.isArray(files) ? [...files] : [files as Blob];
  // The downloads run side by side and keep the order of their URLs. One that fails makes the
  // whole import fail.
  const fetched = await Promise.all(
    entries.flatMap((entry) => (typeof entry === "string" ? fetchBlob(app, entry) : [])),
  );
  return [...entries.filter((entry) => typeof entry !== "string"), ...fetched];
}

/** The page that frames a viewer chooses the URL and can read the scene, so it doesn't get the visitor's cookies. */
async function fetchBlob(app: App, url: string): Promise<Blob> {
  const credentials = app.isInIframe() ? "omit" : "same-origin";
  const response = await fetchAnswer(url, { credentials, signal: app.sceneLifetime });
  if (!response.ok) throw new Error(`Failed to fetch ${url}: HTTP ${response.status}`);
  // Without a content type header the blob's type is empty.
  return new Blob([await receiveBytes(response)], { type: response.headers.get("content-type") ?? "" });
}

/**
 * The customizers start in the background and aren't awaited, so the on-load interactions may run
 * before they have finished. The skip flag leaves out those interactions only; the loading display
 * is removed and a render requested in either case.
 */
function reinitializeAfterImport(app: App, skipInteractionsOnLoad: boolean): void {
  app.sceneManager.prepareConfigurator();
  app.runInBackground(app.sceneManager.startCustomizers());
  if (!skipInteractionsOnLoad) app.interactionsController.applyInteractionsOnLoad();
  app.ui.removeLoding();
  app.renderer.requestRender();
}
