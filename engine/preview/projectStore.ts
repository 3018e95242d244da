/*
 * Keeps the open project's identity, share state and the user's permissions in one zustand store.
 * Name and id go through the setters, which supply the default name and derive the link, while
 * other modules write the remaining fields with `setState`.
 */
import { create } from "zustand";
import { devtools } from "zustand/middleware";
import type { PermissionType } from "../../shared/permissions";
import { resourceViewToOldView, type ShareView } from "../api/records/shareView";
import { isValidUuid4, uuidToUuidBase62 } from "../core/uuid";

const DEFAULT_NAME = "Project name";

export interface ProjectStoreState {
  projectName: string;
  /** Null until the project is saved. */
  projectId: string | null;
  projectUrl: string | null;
  /** Its `uuid` says which project it belongs to. */
  projectView: ShareView;
  isPublished: boolean;
  permissions: readonly PermissionType[];
  /** Whether the user's role may change how the project is shared. */
  isShareEnabled: boolean;
}

const createState = (): ProjectStoreState => ({
  projectName: DEFAULT_NAME,
  projectId: null,
  projectUrl: "",
  projectView: resourceViewToOldView({ restricted: true, ar: { enabled: false } }, ""),
  isPublished: true,
  permissions: [],
  isShareEnabled: false,
});

export const useProjectStore = create<ProjectStoreState>()(devtools(createState, { name: "project-store" }));

/**
 * Null for a missing id or one that isn't a version 4 UUID. The leading slash replaces the page's
 * own path, so from `/a/b` the link is still `/p/` plus the base-62 id.
 */
export function getProjectUrl(projectId: string | null): string | null {
  return projectId && isValidUuid4(projectId)
    ? new URL(`/p/${uuidToUuidBase62(projectId)}`, location.origin).href
    : null;
}

/**
 * An empty name falls back to the default too, because of `||`.
 */
export function setProjectName(name?: string): void {
  useProjectStore.setState({ projectName: name || DEFAULT_NAME });
}

/**
 * Sets id and link in one update, so subscribers never see them disagree. `projectView` stays as
 * it was until another is stored.
 */
export function setProjectId(projectId: string | null): void {
  useProjectStore.setState({ projectId, projectUrl: getProjectUrl(projectId) });
}
