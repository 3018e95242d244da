/*
 * Gives screens the list of downloaded projects and the operations that change it. The list lives
 * in the query cache under one key; mutations edit it there at once and then have it read again
 * from the registry. Running downloads are found in the mutation cache, so each screen sees those
 * started elsewhere. Removing works offline, while a download started offline waits for the
 * connection under the query library's default mode.
 */
import { useMutation, useMutationState, useQuery, useQueryClient } from "@tanstack/react-query";
import { type DownloadedProject, sanitizeDownloadedProjects } from "../../shared/downloadedProject";
import { mergeDownloadedProject } from "../../shared/mergeDownloadedProject";
import { normalizeError } from "../lib/normalizeError";
import { isWeb } from "../platform/shellKind";
import { usePlatform } from "../platform/usePlatform";
import { announce } from "../ui/feedback/Announcer";
import { cancelDownloads, DOWNLOAD_MUTATION_KEY, isCancellation } from "./cancelDownloads";
import { type DownloadRequest, downloadProject } from "./downloadProject";
import { useVersionStore } from "./versions/versionStore";

export const DOWNLOADS_KEY = ["downloads"];
/**
 * A constant keeps the list's identity stable between renders while there is no data.
 */
const NO_DOWNLOADS: readonly DownloadedProject[] = [];

type RemovalRequest = Pick<DownloadedProject, "uuid" | "localFilePath">;

/** The project that a pending download is for. */
function pendingDownloadProjectId(request: unknown): string | undefined {
  // The cast checks nothing, hence the optional chaining; an empty or null id becomes undefined.
  return (request as DownloadRequest | undefined)?.project?.id || undefined;
}

/** The downloaded projects, with the mutations that add and remove them. All screens share one list. */
export function useDownloads() {
  const platform = usePlatform();
  const queryClient = useQueryClient();
  // Read without subscribing, so changes to the version store don't render the screen again.
  const { clearProjectUpdate } = useVersionStore.getState();

  const { data: downloads = NO_DOWNLOADS, isLoading } = useQuery({
    queryKey: DOWNLOADS_KEY,
    queryFn: () => platform.db.getDownloadedProjects().then(sanitizeDownloadedProjects),
    networkMode: "always",
  });
  // Returns nothing, so a mutation doesn't stay pending until the refetch is done.
  const refresh = () => void queryClient.invalidateQueries({ queryKey: DOWNLOADS_KEY });

  const download = useMutation({
    mutationKey: DOWNLOAD_MUTATION_KEY,
    mutationFn: (request: DownloadRequest) => downloadProject(request, platform, queryClient),
    onMutate: ({ project }) => announce(`Downloading ${project.name}`),
    onError(error, { project }) {
      if (!isCancellation(error)) announce(`${project.name} was not downloaded`);
    },
    onSuccess(record) {
      announce(`Downloaded ${record.name}`);
      // Shows the new entry right away, before the refetch confirms it.
      queryClient.setQueryData<DownloadedProject[]>(DOWNLOADS_KEY, (list) =>
        mergeDownloadedProject(list, record),
      );
      clearProjectUpdate(record.uuid);
      refresh();
    },
  });

  const remove = useMutation({
    networkMode: "always",
    async mutationFn({ uuid, localFilePath }: RemovalRequest) {
      cancelDownloads(queryClient, uuid); // an update would bring the project back
      try {
        // The file goes before the registry entry: if deletion fails on a device, the entry
        // remains and the removal can be repeated.
        await platform.files.deleteProject(uuid, localFilePath);
      } catch (error) {
        console.error("[Downloads] deleteProject failed", {
          uuid,
          localFilePath,
          error: normalizeError(error),
        });
        if (!isWeb()) throw error; // the project is still on the device; a browser never holds one
      }
      await platform.db.removeProject(uuid);
    },
    async onMutate({ uuid }) {
      // A read already in flight could otherwise put the project back into the shortened list.
      await queryClient.cancelQueries({ queryKey: DOWNLOADS_KEY });
      const before = queryClient.getQueryData<DownloadedProject[]>(DOWNLOADS_KEY) ?? [];
      queryClient.setQueryData(
        DOWNLOADS_KEY,
        before.filter((project) => project.uuid !== uuid),
      );
      // Becomes the context for onError. Removing p1 from [p1, p2] shows [p2], and a failure
      // brings [p1, p2] back.
      return before;
    },
    onError: (_error, _request, before) => queryClient.setQueryData(DOWNLOADS_KEY, before),
    onSuccess: (_result, { uuid }) => clearProjectUpdate(uuid),
    onSettled: refresh,
  });

  // Pending includes paused downloads, so those waiting for a connection count as downloading.
  const pendingIds = useMutationState({
    filters: { mutationKey: DOWNLOAD_MUTATION_KEY, status: "pending" },
    select: ({ state }) => pendingDownloadProjectId(state.variables),
  });
  const getDownloaded = (id: string) => downloads.find(({ uuid }) => uuid === id);

  return {
    downloads,
    isLoading,
    download,
    remove,
    isDownloading: (id: string): boolean => pendingIds.includes(id),
    isDownloaded: (id: string): boolean => getDownloaded(id) !== undefined,
    getDownloaded,
    /** Whether the platform has another version than the downloaded one. */
    hasUpdate(id: string, sharedProjectId?: string, sharedVersion?: string): boolean {
      const project = getDownloaded(id);
      if (!project) return false;
      // When both published ids are known they decide alone, and the versions are ignored.
      if (sharedProjectId && project.sharedProjectId) return sharedProjectId !== project.sharedProjectId;
      // Any difference counts, not just a higher version: "1" on the platform is an update to a
      // local "2". A missing platform version never is.
      return Boolean(sharedVersion) && sharedVersion !== project.localVersion;
    },
  };
}
