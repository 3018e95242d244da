import type { QueryClient } from "@tanstack/react-query";
import type { DownloadRequest } from "./downloadProject";

export const DOWNLOAD_MUTATION_KEY = ["downloadProject"];

const running = new WeakMap<DownloadRequest, AbortController>();

/** The signal for a download that starts now. */
export function downloadSignal(request: DownloadRequest): AbortSignal {
  const cancellation = new AbortController();
  running.set(request, cancellation);
  return cancellation.signal;
}

export const isCancellation = (error: unknown): boolean =>
  error instanceof Error && error.name === "AbortError";

/** Ends the running downloads, of one project or of all, and drops those that are waiting for the network. */
export function cancelDownloads(queryClient: QueryClient, projectId?: string): void {
  const mutations = queryClient.getMutationCache();
  for (const download of mutations.findAll({ mutationKey: DOWNLOAD_MUTATION_KEY })) {
    const request = download.state.variables as DownloadRequest;
    if (projectId !== undefined && request.project.id !== projectId) continue;
    running.get(request)?.abort();
    mutations.remove(download);
  }
}
