import { Access, VIEW_SAVE_STRATEGY } from "../api/enums";
import { mutateField } from "../api/graphql/rootFields";
import { fields } from "../api/graphql/selections";
import { getWorkspaceFolders } from "../api/requests/workspaceQueries";
import type { LibraryObject } from "../core/model/libraryObject";
import { uuidToUuidBase62 } from "../core/uuid";
import { ITEM_KIND_NAMES, ITEM_KINDS } from "../library/itemKinds";
import type { StoredItem } from "../loading/storedItem";
import { EmptySaveAllSpec } from "../loading/tracking/saveSpec";
import { createThumbnailRenderOptions, Thumbnailers } from "../render/thumbnails/thumbnailers";
import { FileStatisticsTracker } from "../serialization/data/fileStatisticsTracker";
import { populateInstanceIDs } from "../serialization/nodeRecord";
import type { App } from "../viewer/app";
import { isBusy, setMode, setSavingStatus, useAppStore } from "./appStore";
import { projectApi } from "./projectApi";
import { setProjectId, setProjectName, useProjectStore } from "./projectStore";
import { fetchPublished, writeProjectView } from "./projectUpdates";

export interface SaveOptions {
  /** Publishes a snapshot of the project, in place of saving the project itself. */
  readonly isSubset?: boolean;
  readonly viewSaveStrategy?: VIEW_SAVE_STRATEGY;
}

function renderThumbnail({ renderer, library, orbitControls }: App) {
  const thumbnailers = new Thumbnailers(renderer);
  try {
    const request = {
      camera: orbitControls.getCamera(),
      settings: library.rendererSettings,
      highQuality: true,
    };
    return createThumbnailRenderOptions(thumbnailers, request);
  } finally {
    thumbnailers.dispose();
  }
}

const listStoredItems = ({ library }: App): StoredItem[] => [
  ...library.getAllRecursive(),
  ...ITEM_KIND_NAMES.flatMap((kind): StoredItem[] => ITEM_KINDS[kind].getUsed(library)),
];

/** Other items have an instance id from the start. */
const isLibraryObject = (item: StoredItem): item is StoredItem & LibraryObject => "setInstanceId" in item;

async function buildPayload(app: App, workspaceId: string, isSubset: boolean) {
  const { library } = app;
  const thumbnail = renderThumbnail(app);
  if (isSubset) populateInstanceIDs(listStoredItems(app).filter(isLibraryObject));
  const configuration = library.getConfigurationIdentifier();
  const payload = await app.getNodesToSave({
    tracker: new FileStatisticsTracker(),
    defaultCamera: app.orbitControls.getCamera(),
    subset: isSubset,
    publish: isSubset,
    saveSpec: EmptySaveAllSpec,
    projectInfo: library.projectInfo,
    authorId: workspaceId,
    thumbnail,
    name: library.projectInfo.getName(),
  });
  if (!payload) throw new Error("The save was aborted");
  // The user may have chosen other things while the nodes were written.
  const isCurrent = library.getConfigurationIdentifier() === configuration;
  return { nodesToSave: payload, configuration: isCurrent ? configuration : null };
}

async function findHomeFolder(workspaceId: string): Promise<string | undefined> {
  return (await getWorkspaceFolders(workspaceId)).find(({ isHomeFolder }) => isHomeFolder)?.id;
}

/** Makes the project's link show the snapshot. Resolves with the ids of all its snapshots. */
async function publish(projectId: string, snapshotId: string): Promise<readonly string[]> {
  await writeProjectView(projectId, { access: Access.VIEWONLY });
  const published = [snapshotId, ...(await fetchPublished(projectId))];
  await mutateField("updateProject", [{ id: projectId, published }, fields("id createdAt")], undefined);
  return published;
}

async function save(app: App, workspaceId: string, options: SaveOptions): Promise<string> {
  const { isSubset = false, viewSaveStrategy = VIEW_SAVE_STRATEGY.CREATE_PUBLIC } = options;
  const { projectInfo } = app.library;
  const { projectId } = useProjectStore.getState();
  if (isSubset && !projectId) throw new Error("A project is saved before it is shared");
  const { nodesToSave, configuration } = await buildPayload(app, workspaceId, isSubset);
  projectInfo.setProjectFolder(useAppStore.getState().folderId || (await findHomeFolder(workspaceId)));
  const savedId = await projectApi.saveProject({
    projectId: nodesToSave.rootNodes[0],
    folderId: projectInfo.getProjectFolder(),
    qeltVersion: projectInfo.getQeltVersion(),
    nodesToSave,
    originalProjectId: projectId ?? undefined,
    forkedFromId: projectInfo.getForkedFromProjectID(),
    viewSaveStrategy,
  });

  const targetId = isSubset && projectId ? projectId : savedId;
  let published: readonly string[] = [];
  if (isSubset) {
    published = await publish(targetId, savedId);
    app.linkedConfiguration = configuration;
  }
  if (projectId !== savedId) {
    const projectView = await projectApi.get1Link(uuidToUuidBase62(targetId));
    if (useProjectStore.getState().projectId !== projectId) return savedId; // the host has switched to another project
    setProjectId(targetId);
    useProjectStore.setState({ projectView });
    projectInfo.setPublished(published);
    setProjectName(projectInfo.getName());
    projectInfo.setModelUuidToSave(targetId);
    setMode("preview");
  }
  return savedId;
}

/**
 * Puts the project into the folder that the app store names, or else into the workspace's home folder, even if it lies in
 * another one, and gives it a new public view unless `viewSaveStrategy` says otherwise. Resolves with the id of what was
 * stored, or with undefined when the save was skipped. Failures also go to the host.
 */
export async function saveScene(options: SaveOptions = {}): Promise<string | undefined> {
  const { app, user, workspace, savingStatus, onClientError } = useAppStore.getState();
  const { projectId } = useProjectStore.getState();
  if (isBusy(savingStatus) || !user || !workspace || !app) {
    console.debug("Project cannot be saved, skipping...");
    return undefined;
  }
  setSavingStatus("IN_PROGRESS");
  try {
    const id = await save(app, workspace.uuid, options);
    setSavingStatus("SUCCESS");
    return id;
  } catch (error) {
    console.warn(error);
    setSavingStatus("ERROR");
    const isSubset = options.isSubset ?? false;
    onClientError?.(error, {
      feature: "project_save",
      phase: isSubset ? "share" : "save",
      projectId,
      isSubset,
    });
    throw error;
  }
}

/** For callers that would take a skipped save for a success. */
export async function saveSceneOrFail(options?: SaveOptions): Promise<void> {
  if ((await saveScene(options)) === undefined) throw new Error("The save was skipped");
}
