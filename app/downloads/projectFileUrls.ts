/*
 * Asks the platform for the URLs of a project's files through the query cache, so repeated
 * downloads within five minutes share one answer. Failures become null, which callers must expect.
 */
import type { QueryClient } from "@tanstack/react-query";
import { member } from "../lib/member";
import { responseError } from "../lib/responseError";
import type { PlatformBridge } from "../platform/platformBridge";

const FILE_URLS_QUERY = "query ($id: UUID!) { project(id: $id) { files { urls } } }";
const FRESH_MS = 300_000;
const KEPT_MS = 1_800_000;

export const projectFileUrlsQueryKey = (projectId: string) => ["projectFileUrls", projectId] as const;

/** Fetches the URLs of a project's files; null on failure. */
export async function fetchProjectFileUrlsCached(
  queryClient: QueryClient,
  platform: PlatformBridge,
  projectId: string,
): Promise<unknown> {
  const queryKey = projectFileUrlsQueryKey(projectId);
  try {
    return await queryClient.fetchQuery({
      queryKey,
      queryFn: async () => {
        const response = await platform.api.graphql(FILE_URLS_QUERY, { id: projectId });
        const files = member(response, "data", "project", "files");
        // A list of files wins even if the response also reports errors; those count only when
        // there is no list.
        if (Array.isArray(files)) return files.map((file) => member(file, "urls"));
        if (member(response, "errors")) throw responseError(response);
        return null;
      },
      staleTime: FRESH_MS,
      gcTime: KEPT_MS,
      retry: false,
      networkMode: "always", // a running download must not wait for the window's focus
    });
  } catch {
    // Drops the failed entry along with older data under the same key, so the next call starts
    // afresh.
    queryClient.removeQueries({ queryKey, exact: true });
    return null;
  }
}
