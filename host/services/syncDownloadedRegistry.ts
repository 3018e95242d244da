import type { DownloadedProject } from "../../shared/downloadedProject";
import type { DownloadedRegistry } from "./database";
import type { ProjectFiles } from "./files";

/** The downloaded projects whose archive is still there; the others are dropped from the registry. */
export function getSyncedDownloadedProjects(
  registry: DownloadedRegistry,
  files: ProjectFiles,
): DownloadedProject[] {
  const stored = registry.read();
  files.removeUnfinishedDownloads();
  files.removeUnlistedArchives(stored);
  if (stored === null) return [];
  const present = stored.filter(({ localFilePath }) => files.localDownloadFilePresent(localFilePath));
  if (present.length < stored.length) {
    try {
      registry.replaceAll(present);
    } catch (error) {
      // The result is still correct, and the next listing retries.
      console.warn("[downloads] the list of downloaded projects could not be stored", error);
    }
  }
  return present;
}
