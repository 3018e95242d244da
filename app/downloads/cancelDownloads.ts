import type { QueryClient } from "@tanstack/react-query";

export const DOWNLOAD_MUTATION_KEY = ["downloadProject"];

let cancellation = new AbortController();

/** The signal for a download that starts now. */
export const downloadSignal = (): AbortSignal => cancellation.signal;

export const isCancellation = (error: unknown): boolean =>
  error instanceof Error && error.name === "AbortError";

/** Ends the running downloads, and drops those that are waiting for the network. */
export function cancelDownloads(queryClient: QueryClient): void {
  cancellation.abort();
  cancellation = new AbortController();
  const mutations = queryClient.getMutationCache();
  for (const download of mutations.findAll({ mutationKey: DOWNLOAD_MUTATION_KEY }))
    mutations.remove(download);
}
