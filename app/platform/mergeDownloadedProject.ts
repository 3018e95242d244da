import type { DownloadedProject } from "../../shared/downloadedProject";

/** The list with the record in the place of the one it replaces, or at the end. */
export function mergeDownloadedProject(
  projects: readonly DownloadedProject[] | undefined,
  project: DownloadedProject,
): DownloadedProject[] {
  const merged = [...(projects ?? [])];
  const index = merged.findIndex(({ uuid }) => uuid === project.uuid);
  merged.splice(index < 0 ? merged.length : index, 1, project);
  return merged;
}
