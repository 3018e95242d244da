/*
 * Loads the signed-in user's workspaces, folders and published projects over GraphQL and caches
 * them with TanStack Query. The user's id is part of each key, so accounts don't share cached
 * lists. The workspace search has no request of its own: it loads the folders, then each folder's
 * projects through the same query as useProjects, and filters them here.
 */
import { queryOptions, useQueries, useQuery } from "@tanstack/react-query";
import { sortFoldersForDisplay, sortWorkspacesForDisplay } from "../../../shared/displayOrder";
import { member } from "../../lib/member";
import { ForbiddenError, responseError } from "../../lib/responseError";
import { useOnlineStatus } from "../../platform/connection";
import type { GraphqlRequest } from "../../platform/platformBridge";
import { usePlatform } from "../../platform/usePlatform";
import { useAuthStore } from "../../session/authStore";
import { fetchFolderProjects, isPublishedProject, mapApiProjectToProject } from "./folderProjects";
import { matchesProjectSearch } from "./projectSearch";

export interface Workspace {
  readonly id: string;
  readonly name: string;
  /** A URL, or a path on the platform's origin. */
  readonly picture?: string | null;
  readonly ordering?: number | null;
}

export type Folder = Omit<Workspace, "picture">;

/** A published project as the lists show it. */
export interface ProjectListItem {
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  readonly keywords?: readonly string[];
  readonly thumbnail?: string;
  readonly sharedUrl?: string;
  /** The latest published version. */
  readonly sharedProjectId?: string;
  /** The version of the editor that saved the project. */
  readonly sharedVersion?: string;
  /**
   * The literal type demands a published version, which queryFn ensures by filtering before it
   * maps.
   */
  readonly hasSharedVersion: true;
  readonly arEnabled?: boolean;
  readonly arAllowScaling?: boolean;
  readonly arSceneScale?: number;
  readonly arButtonImage?: string;
  readonly arButtonWidth?: number;
  /** The folder that a search found it in. */
  readonly folderId?: string;
}

const WORKSPACES_QUERY = "{ user { workspaces { items { id name picture ordering } } } }";
const FOLDERS_QUERY =
  "query ($workspaceId: UUID!) { workspace(id: $workspaceId) { folders { items { id name ordering } } } }";

/** The value at a path of a response. Throws if it is missing. */
function requirePart(response: unknown, ...path: string[]): unknown {
  // GraphQL can report a failure inside an ordinary response, so a null part becomes an error
  // built from the whole response.
  const value = member(response, ...path);
  if (value === undefined || value === null) throw responseError(response);
  return value;
}

/**
 * The count is 0 at the first failure, so a query runs at most twice. A refusal of access ends it
 * at once.
 */
const retry = (failures: number, error: Error) => failures < 1 && !(error instanceof ForbiddenError);

/** Lists are cached per user and fetched only while the platform is reachable. */
function useAsker() {
  const { graphql } = usePlatform().api;
  const isOnline = useOnlineStatus();
  const userId = useAuthStore(({ user }) => user?.id ?? "");
  // Signed out, the id is "", which blocks requests just as being offline does. A disabled query
  // still returns what the cache holds.
  return { graphql, userId, mayAsk: isOnline && userId !== "" };
}

export function useWorkspaces() {
  const { graphql, userId, mayAsk } = useAsker();
  return useQuery({
    queryKey: ["workspaces", userId],
    async queryFn() {
      const workspaces = requirePart(await graphql(WORKSPACES_QUERY), "data", "user", "workspaces");
      // The "workspaces" part must exist, but missing items count as an empty list. For folders,
      // missing items are an error.
      return sortWorkspacesForDisplay((member(workspaces, "items") ?? []) as Workspace[]);
    },
    enabled: mayAsk,
  });
}

export function useFolders(workspaceId: string) {
  const { graphql, userId, mayAsk } = useAsker();
  return useQuery({
    queryKey: ["folders", userId, workspaceId],
    async queryFn() {
      const response = await graphql(FOLDERS_QUERY, { workspaceId });
      return sortFoldersForDisplay(
        requirePart(response, "data", "workspace", "folders", "items") as Folder[],
      );
    },
    enabled: mayAsk && workspaceId !== "",
    retry,
  });
}

/**
 * Shared by useProjects and the search. The same key means that a folder loaded by one is in the
 * cache for the other. Whether to fetch is left to the caller.
 */
const projectsQuery = (graphql: GraphqlRequest, userId: string, folderId: string) =>
  queryOptions({
    queryKey: ["projects", userId, folderId],
    async queryFn(): Promise<ProjectListItem[]> {
      const projects = await fetchFolderProjects(graphql, folderId);
      return projects.filter(isPublishedProject).map(mapApiProjectToProject);
    },
    retry,
  });

export function useProjects(folderId: string) {
  const { graphql, userId, mayAsk } = useAsker();
  return useQuery({ ...projectsQuery(graphql, userId, folderId), enabled: mayAsk && folderId !== "" });
}

/** Looks for projects in all folders of a workspace. */
export function useWorkspaceProjectSearch({
  workspaceId,
  query,
}: {
  readonly workspaceId: string;
  readonly query: string;
}) {
  const { graphql, userId, mayAsk } = useAsker();
  const isSearching = query.trim() !== "";
  // A disabled query without data counts as pending, so isLoading below also asks for isActive.
  // Without that, an offline search would seem to load without end.
  const isActive = isSearching && mayAsk && workspaceId !== "";
  const folders = useFolders(workspaceId);
  // Empty while the search is inactive, so no folder's projects are requested before there is
  // something to look for.
  const searched = (isActive && folders.data) || [];
  const lists = useQueries({ queries: searched.map(({ id }) => projectsQuery(graphql, userId, id)) });
  const isOpenToUser = ({ error }: { readonly error: unknown }) => !(error instanceof ForbiddenError);
  // With one of three folders forbidden, the other two decide whether the search failed, and the
  // refusal is not reported. If all are forbidden, they stay in the list, so the refusal becomes
  // the search's error.
  const openLists = lists.some(isOpenToUser) ? lists.filter(isOpenToUser) : lists;
  const failed = [folders, ...openLists].filter(({ isError }) => isError);
  // Results grow folder by folder as the lists arrive. useQueries keeps the order of its input, so
  // index i finds the folder that a list belongs to. A forbidden list adds nothing, even if it has
  // cached data; a list that failed otherwise still adds the data it has.
  return {
    results: lists.flatMap((list, i) =>
      (isOpenToUser(list) ? (list.data ?? []) : [])
        .filter((project) => matchesProjectSearch(project, query))
        .map((project) => ({ ...project, folderId: searched[i].id })),
    ),
    isLoading: isActive && [folders, ...lists].some(({ isPending }) => isPending),
    isError: failed.length > 0,
    error: failed[0]?.error ?? null,
    isSearching,
    refetch() {
      // Asks again just for what failed; lists that loaded are left alone.
      for (const list of failed) void list.refetch();
    },
  };
}
