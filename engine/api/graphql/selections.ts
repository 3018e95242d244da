/*
 * Holds ready-made selections for projects, nodes and operation results, to be passed as the
 * second half of a field's [arguments, selection] pair.
 */
import type { Selection } from "./queryBuilder";

/** Selects the leaves of a list separated by blanks. */
export function fields(names: string): Selection {
  // Names must be separated by exactly one blank. A second blank would produce an empty field
  // name, which the query builder rejects with an error.
  return Object.fromEntries(names.split(" ").map((name) => [name, true]));
}

/**
 * Files and folder need sub-selections because they are objects, while scene, view and settings
 * are JSON scalars and are selected as leaves.
 */
export const graphQLProjectFullQuery: Selection = {
  ...fields("createdAt credits deleted description"),
  files: fields("sizes urls status purpose"),
  folder: { id: true, workspace: { id: true } },
  ...fields("id imports keywords name picture published readonly scene settings kavrelVersion forkedFromId"),
  ...fields("updatedAt view"),
};

export const graphQLNodeFullQuery = fields(
  "id name description category data binaries files forkedFromId libraryItem createdAt projectId",
);

export const graphQLSharedProjectFullQuery = fields(
  "id name description picture files keywords scene credits imports settings kavrelVersion createdAt",
);

export const graphQLProjectSaveQuery: Selection = {
  ...fields("id createdAt"),
  files: fields("purpose sizes status urls"),
  picture: true,
};

export const graphQLOperationResultQuery = fields("result");
