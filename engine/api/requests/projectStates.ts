/** Configurations stored on the platform, which links name by id. Both operations reject with a string. */
import { errorMessage } from "../../../shared/errorMessage";
import type { Cloud } from "../../core/platform/cloud";
import { repoSdk } from "../graphql/resourcesSdk";
import type { JsonObject } from "../records/apiRecords";

export async function createProjectStateId(projectId: string, state: object, cloud?: Cloud): Promise<string> {
  try {
    // `repoSdk` resolves with a function that takes the kind of operation and returns the one that
    // sends it, hence the two calls.
    const mutate = (await repoSdk(cloud))("mutation");
    const data = await mutate<{ createProjectState: { id: string } }>({
      createProjectState: [{ projectId, state }, { id: true }],
    });
    return data.createProjectState.id;
  } catch (error) {
    // Throws text, so callers can't rely on `instanceof Error` or a stack. A platform error "No"
    // becomes "Error trying to create project state id No".
    throw `Error trying to create project state id ${errorMessage(error)}`;
  }
}

export async function fetchProjectState(id: string, projectId: string, cloud?: Cloud): Promise<JsonObject> {
  try {
    const query = (await repoSdk(cloud))("query");
    const data = await query<{ projectState: { state: JsonObject } | null }>({
      projectState: [{ id, projectId }, { state: true }],
    });
    // Thrown inside the `try`, so an unknown id is reported with the same prefix as a failed
    // request.
    if (!data.projectState) throw new Error(`There is no state ${id}`);
    return data.projectState.state;
  } catch (error) {
    throw `Error trying to get project state ${errorMessage(error)}`;
  }
}
