/** Reads and writes how a project is shared. Projects are named by their base62 ids. */
import type { Cloud } from "../../core/platform/cloud";
import { uuidBase62ToUuid } from "../../core/uuid";
import { runOperation } from "../errors";
import { mutateField, queryField } from "../graphql/rootFields";
import { fields } from "../graphql/selections";
import type { ApiProject, ApiView } from "../records/apiRecords";
import { oldViewToResourceView, resourceViewToOldView, type ShareView } from "../records/shareView";

const SELECTION = fields("id view");

/**
 * A project without a view is converted from an empty one, so readers get a `ShareView` in that
 * case too. The id becomes the view's `uuid`.
 */
const toShareView = ({ id, view }: Pick<ApiProject, "id" | "view">) => resourceViewToOldView(view ?? {}, id);
/**
 * Expects a UUID, unlike `writeView`, which takes the base62 id and converts it itself.
 */
const readView = (id: string, cloud: Cloud) => queryField<ApiProject>("project", [{ id }, SELECTION], cloud);
const writeView = (base62: string, view: ApiView, cloud: Cloud) =>
  mutateField<ApiProject>("updateProject", [{ id: uuidBase62ToUuid(base62), view }, SELECTION], cloud);

export function get1Link(projectUuidBase62: string, cloud?: Cloud): Promise<ShareView> {
  // Converts the id inside the operation, so that a malformed one rejects the promise instead of
  // throwing at the caller.
  const read = async () => toShareView(await readView(uuidBase62ToUuid(projectUuidBase62), cloud));
  return runOperation("Error getting 1Link", read, { projectUuidBase62 });
}

/**
 * An id that can't be decoded as base62 is returned unchanged, which is how UUIDs get through.
 */
function toUuid(id: string): string {
  try {
    return uuidBase62ToUuid(id);
  } catch {
    return id;
  }
}

/** Also takes UUIDs. */
export function get1LinksForProjects(projectIds: readonly string[], cloud?: Cloud): Promise<ShareView[]> {
  const read = async () => {
    const views: ShareView[] = [];
    // Reads one project after another, so the views are in the order of the ids, and one failure
    // rejects them all. The requested id replaces the one in the answer.
    for (const id of projectIds.map(toUuid)) views.push(toShareView({ ...(await readView(id, cloud)), id }));
    return views;
  };
  return runOperation("Error getting 1Links for multiple projects", read, { projectIds });
}

/** The platform stores the whole view in place of the old one. */
const replaceView =
  (name: string) =>
  (projectUuidBase62: string, data: ShareView, cloud?: Cloud): Promise<ShareView> => {
    // Resolves with the view that the platform returns, converted back, and not with `data`
    // itself.
    const write = async () =>
      toShareView(await writeView(projectUuidBase62, oldViewToResourceView(data), cloud));
    return runOperation(name, write, { projectUuidBase62, data });
  };

/**
 * These three perform the same write and differ just in the message of a failure.
 */
export const update1Link = replaceView("Error updating 1Link");
export const replace1Link = replaceView("Error replacing 1Link");
export const updateOrCreate1Link = replaceView("Error updating or creating 1Link");

export async function delete1Link(
  projectUuidBase62: string,
  cloud?: Cloud,
  asAService = false,
): Promise<void> {
  // Deleting means storing an empty view; the project itself remains.
  const write = () => writeView(projectUuidBase62, {}, cloud);
  await runOperation("Error deleting 1Link", write, { projectUuidBase62, asAService });
}
