import { queryField } from "../api/graphql/rootFields";
import type { ShareView } from "../api/records/shareView";
import { uuidToUuidBase62 } from "../core/uuid";
import { runExclusively, setPopupOpen, setSavingStatus, useAppStore } from "./appStore";
import { projectApi } from "./projectApi";
import { getHostProjectId } from "./projectSetup";
import { setProjectName, useProjectStore } from "./projectStore";
import { findSaveFailure } from "./saveFailure";

export type ViewChange = Partial<Omit<ShareView, "ar">> & { readonly ar?: Partial<ShareView["ar"]> };
export type ViewUpdateResult = { success: true; data: ShareView } | { success: false; message: string };

const SIGNED_OUT_MESSAGE = "Your session has expired. Sign in on another page, then try again.";

/** What the user can do about a failed change. */
export const describeFailure = (error: unknown, otherwise: string): string =>
  findSaveFailure(error) === "signedOut" ? SIGNED_OUT_MESSAGE : otherwise;

const isShown = (projectId: string) => useProjectStore.getState().projectId === projectId;

/** An upload that runs stores the scene as a new project, which then gets the name. */
export async function updateProjectName(name: string): Promise<void> {
  const { projectId, projectName } = useProjectStore.getState();
  if (name === projectName || !projectId) return;
  const hostProjectId = getHostProjectId();
  await runExclusively(() => {
    const shownId = useProjectStore.getState().projectId ?? projectId;
    return rename(getHostProjectId() === hostProjectId ? shownId : projectId, name);
  });
}

async function rename(projectId: string, name: string): Promise<void> {
  setSavingStatus("IN_PROGRESS");
  try {
    const renamed = await projectApi.renameProject(projectId, name);
    if (isShown(projectId)) {
      setProjectName(renamed.name);
      useAppStore.getState().app?.library.projectInfo.setName(renamed.name); // for the next save
    }
    setSavingStatus("SUCCESS");
  } catch (error) {
    console.error(error);
    setSavingStatus("ERROR");
    if (findSaveFailure(error) === "signedOut")
      setPopupOpen("error", { title: "Error renaming project", message: SIGNED_OUT_MESSAGE });
  }
}

/** The ids of the project's snapshots, the latest first. Others may have added to them since the page was opened. */
export async function fetchPublished(id: string): Promise<readonly string[]> {
  type Project = { published?: readonly string[] | null };
  return (await queryField<Project>("project", [{ id }, { published: true }], undefined)).published ?? [];
}

/** Somebody else, or the same user on another page, may have shared the project since, or changed its view. */
export async function refreshSharing(): Promise<void> {
  const { projectId, projectView: former } = useProjectStore.getState();
  if (!projectId) return;
  try {
    const [projectView, published] = await Promise.all([
      projectApi.get1Link(uuidToUuidBase62(projectId)),
      fetchPublished(projectId),
    ]);
    if (useProjectStore.getState().projectView !== former || !isShown(projectId)) return;
    // Only the flag: what the viewer shows isn't the copy that somebody else has published.
    useProjectStore.setState({ projectView, ...(published.length > 0 && { isPublished: true }) });
  } catch (error) {
    console.error(error);
  }
}

/** The platform replaces a view whole, so the change goes into the one that it has now: others may have changed it. */
export async function writeProjectView(projectId: string, change: ViewChange): Promise<ShareView> {
  const id = uuidToUuidBase62(projectId);
  const view = await projectApi.get1Link(id);
  return projectApi.update1Link(id, { ...view, ...change, ar: { ...view.ar, ...change.ar } });
}

export async function updateProjectView(change: ViewChange): Promise<ViewUpdateResult> {
  const { isShareEnabled, projectId } = useProjectStore.getState();
  if (!isShareEnabled || !projectId) {
    console.log("Sharing is not enabled", { isShareEnabled, projectId });
    return { success: false, message: "Sharing is not enabled" };
  }
  return runExclusively(() => changeView(projectId, change));
}

async function changeView(projectId: string, change: ViewChange): Promise<ViewUpdateResult> {
  setSavingStatus("SHARE_IN_PROGRESS");
  try {
    const projectView = await writeProjectView(projectId, change);
    if (isShown(projectId)) useProjectStore.setState({ projectView });
    setSavingStatus("SUCCESS");
    return { success: true, data: projectView };
  } catch (error) {
    console.error(error);
    setSavingStatus("ERROR");
    return { success: false, message: describeFailure(error, "Failed to update project settings") };
  }
}
