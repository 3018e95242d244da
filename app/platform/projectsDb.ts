import type { DownloadedProject } from "../../shared/downloadedProject";
import { mergeDownloadedProject } from "../../shared/mergeDownloadedProject";
import { oneAtATime } from "../lib/oneAtATime";

/** The key under which a phone and a plain browser keep the registry. */
export const PROJECTS_KEY = "orbiden_downloaded_projects";

export interface ProjectsDb {
  getDownloadedProjects(): Promise<DownloadedProject[]>;
  upsertProject(project: DownloadedProject): Promise<void>;
  removeProject(uuid: string): Promise<void>;
  clearAllProjects(): Promise<void>;
  /** Removes the entries that fail the test and returns the others. */
  keepProjects(test: (project: DownloadedProject) => Promise<boolean>): Promise<DownloadedProject[]>;
}

/** The registry over a store that can only be read and written whole. */
export function createProjectsDb(
  read: () => Promise<DownloadedProject[]>,
  write: (projects: DownloadedProject[]) => Promise<void>,
): ProjectsDb {
  const inTurn = oneAtATime(); // two downloads that finish together must both survive

  return {
    getDownloadedProjects: () => inTurn(read),
    upsertProject: (project) => inTurn(async () => write(mergeDownloadedProject(await read(), project))),
    removeProject: (uuid) =>
      inTurn(async () => write((await read()).filter((project) => project.uuid !== uuid))),
    clearAllProjects: () => inTurn(() => write([])),
    keepProjects: (test) =>
      inTurn(async () => {
        const projects = await read();
        const passed = await Promise.all(projects.map(test));
        const kept = projects.filter((_, index) => passed[index]);
        if (kept.length < projects.length) await write(kept);
        return kept;
      }),
  };
}
