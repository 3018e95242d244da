import { QueryScope } from "../../api/enums";
import { PLATFORM_ORIGIN } from "./platformOrigin";

/** The publicly shared projects of that name in a folder. */
export async function findSharedProjectIds(folderId: string, name: string): Promise<string[]> {
  const { searchProjects } = await import("../../api/requests/projectQueries"); // most host pages never search
  const projects = await searchProjects(
    { folderId, archived: false },
    QueryScope.SHARED_PUBLIC,
    PLATFORM_ORIGIN,
  );
  return projects.filter((project) => project.name === name).map(({ id }) => id);
}
