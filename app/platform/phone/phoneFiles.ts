/*
 * Downloads project archives to the phone, keeps them under one folder and turns their paths into
 * URLs for the web view. A stored project passes from its id to a path, a cancellable download, a
 * write and a marker that records whether the archive came from JSON. Archives opened only for
 * viewing go to a separate cache that is pruned around each download. The registry of projects
 * lives in preferences, apart from the files, so its entries are tested against the folder when
 * listed.
 */
import { isBareIdentifier } from "../../../shared/bareIdentifier";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import {
  parseSharedProjectPayload,
  type SharedProjectPayload,
} from "../../../shared/qelt3/fromSharedProject";
import { snapshotCustomizerNodeIds } from "../../../shared/qelt3/unboundCustomizers";
import type { PlatformBridge } from "../platformBridge";
import { createProjectsDb, PROJECTS_KEY } from "../projectsDb";
import { ArchiveDownloader, isZip } from "./archiveDownload";
import { DataFolder } from "./dataFolder";
import type { PhoneShell } from "./phoneShell";
import { isSuccess } from "./platformRequests";
import { viewerUrlToDataPath } from "./viewerUrl";

export const PROJECTS_FOLDER = "projects";
const VIEWER_CACHE = `${PROJECTS_FOLDER}/viewer-cache`;
const CACHED_VIEWER_ARCHIVES = 1;

/** A marker file beside each archive that was built from the project's JSON. */
const snapshotMarker = (archivePath: string): string => `${archivePath}.from-snapshot`;

/**
 * The id becomes part of a file path, so anything but a bare identifier throws before a path
 * exists. An id "abc" gives "projects/abc.qelt3".
 */
function archivePath(projectId: string): string {
  if (!isBareIdentifier(projectId)) {
    throw new Error("Refusing a project id that is not a bare identifier");
  }
  return `${PROJECTS_FOLDER}/${projectId}.qelt3`;
}

/** The timestamp in a cached archive's name. */
const cachedAt = (name: string): number => Number(/^view-(\d+)-.*\.qelt3$/.exec(name)?.[1] ?? 0);

type LocalProjects = Pick<PlatformBridge, "clearAllLocalProjectDownloads" | "files" | "db">;

/** The archives and the registry that the phone keeps in the app's data folder and preferences. */
export function phoneFiles(shell: PhoneShell): LocalProjects {
  const folder = new DataFolder(shell);
  const createDownloader = (signal: AbortSignal) => new ArchiveDownloader(shell, signal);
  /** Cancel the downloads of each project. */
  const cancellations = new Map<string, AbortController>();
  const { Preferences } = shell.Plugins;
  // A phone with nothing stored yet yields null, which is read as an empty list.
  const registry = createProjectsDb(
    async () => JSON.parse((await Preferences.get({ key: PROJECTS_KEY })).value ?? "[]"),
    (projects) => Preferences.set({ key: PROJECTS_KEY, value: JSON.stringify(projects) }),
  );

  // Downloads of the same project share one controller, so a single cancellation reaches them all.
  function signalFor(projectId: string): AbortSignal {
    const cancellation = cancellations.get(projectId) ?? new AbortController();
    cancellations.set(projectId, cancellation);
    return cancellation.signal;
  }

  // The controller must leave the map, because an aborted one stays aborted and would stop the
  // project's next download at once.
  function cancelDownloads(projectId: string): void {
    cancellations.get(projectId)?.abort();
    cancellations.delete(projectId);
  }

  /** Keeps the newest archives of the viewer's cache. */
  async function pruneViewerCache(keep: number): Promise<void> {
    const cached = (await folder.listFiles(VIEWER_CACHE)).filter((name) => name.startsWith("view-"));
    // Newest first, so the slice below starts at the surplus. With times 200 and 100 and `keep` 1,
    // the archive from 100 is deleted. A name without a readable time counts as 0 and goes first.
    cached.sort((a, b) => cachedAt(b) - cachedAt(a));
    for (const name of cached.slice(keep)) await folder.delete(`${VIEWER_CACHE}/${name}`);
  }

  const hasArchive = async ({ localFilePath = "" }: DownloadedProject): Promise<boolean> =>
    localFilePath.trim() !== "" && folder.exists(localFilePath);

  // Failed requests, zip archives and unreadable payloads all give null, so the caller can move on
  // to the next URL.
  async function fetchSnapshot(url: string): Promise<SharedProjectPayload | null> {
    try {
      const { status, bytes } = await createDownloader(new AbortController().signal).nativeFetchBytes(url);
      if (!isSuccess(status) || isZip(bytes)) return null;
      return parseSharedProjectPayload(new TextDecoder().decode(bytes));
    } catch {
      return null;
    }
  }

  return {
    async clearAllLocalProjectDownloads() {
      // Cancelling comes before deleting, so that a download still writing finds its signal
      // aborted and removes its own archive. A Map allows its entries to be deleted during
      // iteration.
      for (const projectId of cancellations.keys()) cancelDownloads(projectId);
      await pruneViewerCache(0);
      for (const name of await folder.listFiles(PROJECTS_FOLDER)) {
        await folder.delete(`${PROJECTS_FOLDER}/${name}`);
      }
      await registry.clearAllProjects();
    },
    files: {
      async downloadProject(uuid, url) {
        const filePath = archivePath(uuid);
        const signal = signalFor(uuid);
        const { bytes, fromSharedProject } = await createDownloader(signal).fetchArchiveBytes(url);
        try {
          await folder.write(filePath, bytes);
        } catch (error) {
          // An Error's own fields are not enumerable and would be lost if the log entry were
          // serialized, so they are copied out.
          const { name, message, stack, code } = error as Error & { readonly code?: unknown };
          console.error("[PhoneBridge] downloadProject write failed", {
            uuid,
            filePath,
            error: { name, message, stack, code },
          });
          throw error;
        }
        // A sign-out or removal during the write has come before the archive was in the folder.
        if (signal.aborted) await folder.delete(filePath);
        // Rejects a cancelled download, so the caller gets no path to a deleted file and no marker
        // is written.
        signal.throwIfAborted();
        const marker = snapshotMarker(filePath);
        // Only the marker's existence matters, not its content. Failing to write it does not fail
        // the download. An ordinary archive removes any marker left by an earlier download to the
        // same path.
        if (fromSharedProject) await folder.write(marker, new TextEncoder().encode("1")).catch(() => {});
        else await folder.delete(marker);
        return filePath;
      },
      async downloadProjectForViewing(url, signal) {
        await folder.makeFolder(VIEWER_CACHE);
        await pruneViewerCache(0);
        const { bytes } = await createDownloader(signal).fetchArchiveBytes(url);
        // Separates archives named in the same millisecond. A short fraction is padded: 0.5 is
        // "0.i" in base 36 and gives "i00000".
        const suffix = Math.random().toString(36).slice(2, 8).padEnd(6, "0");
        const path = `${VIEWER_CACHE}/view-${Date.now()}-${suffix}.qelt3`;
        await folder.write(path, bytes);
        // Overlapping viewings can both pass the first pruning, so the cache is cut down again
        // after the write.
        await pruneViewerCache(CACHED_VIEWER_ARCHIVES);
        return folder.viewerUrl(path);
      },
      async deleteProject(uuid, storedPath) {
        // Without a stored path, a malformed id is ignored here, where `archivePath` would throw.
        if (!storedPath && !isBareIdentifier(uuid)) return;
        cancelDownloads(uuid);
        const path = storedPath || archivePath(uuid);
        await folder.delete(path);
        await folder.delete(snapshotMarker(path));
      },
      getLocalViewerUrl: async (uuid, storedPath) => folder.viewerUrl(storedPath || archivePath(uuid)),
      async readLocalProjectBase64ByViewerUrl(viewerUrl) {
        const path = viewerUrlToDataPath(viewerUrl);
        // Two dots are refused anywhere in the path, even inside a file name.
        if (!path || path.includes("..")) throw new Error("Unsafe local viewer URL");
        const data = await folder.readBase64(path);
        if (typeof data !== "string" || data === "") throw new Error("Local project file missing");
        return data;
      },
      localArchiveHasUnboundVariableCustomizers: async () => false,
      async localArchiveMissingSnapshotCustomizers(storedPath, snapshotUrls) {
        if (!storedPath || (await folder.exists(snapshotMarker(storedPath)))) return false;
        // The first readable snapshot decides, and later URLs are not tried. If none can be read,
        // the answer is false.
        for (const url of snapshotUrls) {
          const snapshot = await fetchSnapshot(url);
          if (snapshot) return snapshotCustomizerNodeIds(snapshot).length > 0;
        }
        return false;
      },
      releaseTemporaryViewerProjects: () => pruneViewerCache(0),
    },
    db: {
      getDownloadedProjects: () => registry.keepProjects(hasArchive),
      upsertProject: registry.upsertProject,
      removeProject: registry.removeProject,
    },
  };
}
