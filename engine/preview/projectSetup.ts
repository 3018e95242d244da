import { permissionsOf } from "../../shared/permissions";
import { Permission } from "../api/enums";
import { queryField } from "../api/graphql/rootFields";
import { uuidToUuidBase62 } from "../core/uuid";
import type { App } from "../viewer/app";
import { closePopup, useAppStore } from "./appStore";
import { previewSignal } from "./previewSignal";
import { projectApi } from "./projectApi";
import { setProjectId, setProjectName, useProjectStore } from "./projectStore";

/** What the host sends for each project to show. */
export interface PreviewProjectMessage {
  /** Missing for a project that has not been saved. */
  readonly projectId?: string | null;
  readonly initialProjectName?: string;
  readonly user: { readonly uuid: string };
  readonly workspace: { readonly uuid: string };
}

const canModifyProjectShare: readonly string[] = [Permission.MANAGE_2024, Permission.OWNER];

let latestMessage: PreviewProjectMessage | undefined;

/** The project that the host has switched to last. An upload may have stored it as a new one since. */
export const getHostProjectId = () => latestMessage?.projectId;

export async function fetchPermission(userId: string, workspaceId: string) {
  const workspaces = [
    { id: [{ filter: "equal_to", value: workspaceId }] },
    { items: { permission: true } },
  ] as const;
  type User = { workspaces: { items: { permission: string }[] } };
  const [membership] = (await queryField<User>("user", [{ id: userId }, { workspaces }], undefined))
    .workspaces.items;
  if (!membership) throw new Error(`Workspace ${workspaceId} not found for user ${userId}.`);
  return { permissions: [...permissionsOf(membership.permission)], role: membership.permission };
}

/** A file that was dropped before the first message has left an error that the user can't close. */
function closeMissingUserError(): void {
  if (useAppStore.getState().popupData?.dismissible === false) closePopup();
}

/** Fills the stores for a project. Responses that arrive after a newer message are dropped. */
export async function initializeProject(message: PreviewProjectMessage): Promise<void> {
  const { projectId, user, workspace } = message;
  latestMessage = message;
  useAppStore.setState({ user, workspace });
  setProjectName(message.initialProjectName);
  setProjectId(projectId || null);
  try {
    const projectView = projectId ? await projectApi.get1Link(uuidToUuidBase62(projectId)) : null;
    if (message !== latestMessage) return;
    if (projectView) useProjectStore.setState({ projectView });
    else useAppStore.getState().app?.library.projectInfo.setPublished([]);

    const { permissions, role } = await fetchPermission(user.uuid, workspace.uuid);
    if (message !== latestMessage) return;
    useProjectStore.setState({ permissions, isShareEnabled: canModifyProjectShare.includes(role) });
    useAppStore.setState({ isLoading: false });
    closeMissingUserError();
    previewSignal.emit({ action: "initialized" });
  } catch (error) {
    console.error("Failed to initialize module: ", error);
  }
}

/** Keeps the share popup's flag with the project's record, and returns the function that ends it. */
export function watchPublished({ library: { projectInfo } }: App): () => void {
  const update = () => useProjectStore.setState({ isPublished: projectInfo.isPublished() });
  update();
  projectInfo.sigPublishedChanged.connect(update);
  return () => void projectInfo.sigPublishedChanged.disconnect(update);
}

/** Emits each share view at the moment it is stored, and returns the function that stops it. */
export function watchProjectView(): () => void {
  return useProjectStore.subscribe(({ projectView }, former) => {
    if (projectView !== former.projectView && projectView.uuid)
      previewSignal.emit({ action: "arEnabled", data: projectView });
  });
}
