import type { DownloadedProject } from "./downloadedProject";

/** Returns a copy of the list with the project replaced or appended. */
export function mergeDownloadedProject(
  projects: readonly DownloadedProject[] | undefined,
  project: DownloadedProject,
): DownloadedProject[] {
  const merged = [...(projects ?? [])];
  const index = merged.findIndex(({ uuid }) => uuid === project.uuid);
  merged.splice(index < 0 ? merged.length : index, 1, project);
  return merged;
}
