import { QueryScope } from "../../api/enums";
import { Env } from "../../core/platform/cloud";

/** The publicly shared projects of that name in a folder of the production platform. */
export async function findSharedProjectIds(folderId: string, name: string): Promise<string[]> {
  const { searchProjects } = await import("../../api/requests/projectQueries"); // most host pages never search
  const projects = await searchProjects({ folderId, archived: false }, QueryScope.SHARED_PUBLIC, Env.Prod);
  return projects.filter((project) => project.name === name).map(({ id }) => id);
}
