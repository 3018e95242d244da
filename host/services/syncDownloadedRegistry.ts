import type { DownloadedProject } from "../../shared/downloadedProject";
import type { DownloadedRegistry } from "./database";
import type { ProjectFiles } from "./files";

/** The downloaded projects whose archive is still there; the others are dropped from the registry. */
export function getSyncedDownloadedProjects(
  registry: DownloadedRegistry,
  files: ProjectFiles,
): DownloadedProject[] {
  files.removeUnfinishedDownloads();
  const stored = registry.read();
  if (stored === null) return [];
  if (!registry.hasDamagedBackup()) files.removeUnlistedArchives(stored);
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
