/*
 * Looks up a single project, or the workspace and folder it lies in, through the query cache.
 * lookup ties a fetch function to a cache key and the shared cache settings, and orNull wraps the
 * result for callers that prefer null to an exception. projectByIdQuery and fetchProjectByIdCached
 * share the same key, so one can use what the other loaded.
 */
import { type FetchQueryOptions, type QueryClient, queryOptions } from "@tanstack/react-query";
import { member } from "../../lib/member";
import type { GraphqlRequest } from "../../platform/platformBridge";
import type { ApiProject } from "./folderProjects";

const PROJECT_QUERY =
  "query ($id: UUID!) { project(id: $id) { id name description keywords picture published kavrelVersion } }";
const LOCATION_QUERY = "query ($id: UUID!) { project(id: $id) { folderId folder { id workspace { id } } } }";

/**
 * A result is reused for 5 minutes without a new request and dropped 30 minutes after its last
 * use. Failures surface at once, as nothing is retried.
 */
const CACHING = {
  staleTime: 300_000,
  gcTime: 1_800_000,
  retry: false,
  networkMode: "always", // the viewer doesn't wait for the window's focus
} as const satisfies Partial<FetchQueryOptions>;

export interface ProjectLocation {
  readonly workspaceId: string;
  readonly folderId: string;
}

export async function fetchProjectById(graphql: GraphqlRequest, id: string): Promise<ApiProject | null> {
  const response = await graphql(PROJECT_QUERY, { id });
  return (member(response, "data", "project") ?? null) as ApiProject | null;
}

async function fetchProjectLocation(graphql: GraphqlRequest, id: string): Promise<ProjectLocation | null> {
  const project = member(await graphql(LOCATION_QUERY, { id }), "data", "project");
  // Prefers the nested folder's id and falls back to the plain folderId field.
  const folderId = member(project, "folder", "id") || member(project, "folderId");
  const workspaceId = member(project, "folder", "workspace", "id");
  // Back needs both ids, so a location with only one of them counts as unknown.
  return folderId && workspaceId ? ({ workspaceId, folderId } as ProjectLocation) : null;
}

const lookup =
  <T>(kind: string, fetch: (graphql: GraphqlRequest, id: string) => Promise<T>) =>
  (graphql: GraphqlRequest, id: string) =>
    queryOptions({ queryKey: [kind, id], queryFn: () => fetch(graphql, id), ...CACHING });

export const projectByIdQuery = lookup("project", fetchProjectById);

/** Turns a lookup into one that returns null on failure and retries on the next call. */
const orNull =
  <T>(query: ReturnType<typeof lookup<T>>) =>
  async (queryClient: QueryClient, graphql: GraphqlRequest, id: string): Promise<T | null> => {
    const options = query(graphql, id);
    try {
      return await queryClient.fetchQuery(options);
    } catch {
      // Clears the failed entry so no error stays behind under this key. A null that was fetched
      // successfully is no failure and remains cached like other results.
      queryClient.removeQueries({ queryKey: options.queryKey, exact: true });
      return null;
    }
  };

export const fetchProjectByIdCached = orNull(projectByIdQuery);
/** A project's workspace and folder, which Back needs when the project was opened by a link. */
export const fetchProjectLocationCached = orNull(lookup("projectLocation", fetchProjectLocation));
