/*
 * Loads the projects of a folder and converts them into the items that the lists show. The
 * response is unwrapped level by level, where each level may be an object or a JSON string, and
 * archived or deleted projects are then removed. isPublishedProject and mapApiProjectToProject are
 * separate steps that the caller has to apply, since fetching also returns unpublished projects.
 */
import { parseJson } from "../../../shared/parseJson";
import { isRecord } from "../../../shared/qelt3/ids";
import { uuidToShortId } from "../../../shared/shortId";
import { responseError } from "../../lib/responseError";
import type { GraphqlRequest } from "../../platform/platformBridge";
import { orbidenShareUrl } from "./projectLinks";
import type { ProjectListItem } from "./queries";

/** A project as the platform lists it, with its optional archive and deletion markers. */
export interface ApiProject {
  readonly id: string;
  readonly name: string;
  readonly description?: string | null;
  readonly keywords?: readonly string[] | null;
  readonly picture?: string | null;
  /** The ids of its published versions, the newest first. */
  readonly published?: readonly string[] | null;
  readonly kavrelVersion?: string | null;
  readonly isArchived?: unknown;
  readonly archived?: unknown;
  readonly archivedAt?: unknown;
  readonly isDeleted?: unknown;
  readonly deleted?: unknown;
  readonly deletedAt?: unknown;
  readonly status?: unknown;
}

const FOLDER_PROJECTS_QUERY =
  "query ($folderId: UUID!, $deleted: BooleanFilter) { folder(id: $folderId) { projects(deleted: $deleted) { items { id name description keywords picture published kavrelVersion deleted } } } }";
/**
 * Asks the platform to leave out deleted projects; archived ones are only removed after the
 * response arrives.
 */
const LIVE_FOLDER_PROJECTS_DELETED_FILTER = { filter: "equal_to", value: false };

type LooseRecord = Readonly<Record<string, unknown>>;

/** An object, parsed from JSON if necessary. */
function asRecord(value: unknown): LooseRecord | undefined {
  const parsed = typeof value === "string" ? parseJson(value) : value;
  return isRecord(parsed) ? parsed : undefined;
}

function folderProjectItems(response: unknown): ApiProject[] {
  const body = asRecord(response);
  // Accepts a response with or without the outer data level.
  const data = asRecord(body?.data) ?? body;
  const items = asRecord(asRecord(data?.folder)?.projects)?.items;
  if (!Array.isArray(items)) {
    // Errors count only if there is no list; a response with both items and errors still yields
    // its items.
    if (body?.errors) throw responseError(body);
    return [];
  }
  // Drops entries that aren't objects. The fields of the rest aren't checked, so the cast is only
  // an assumption about their types.
  return items.map(asRecord).filter((item) => item !== undefined) as unknown as ApiProject[];
}

/** The active projects of a folder; empty if the response has an unknown shape. Throws if the platform refuses. */
export async function fetchFolderProjects(graphql: GraphqlRequest, folderId: string): Promise<ApiProject[]> {
  const deleted = LIVE_FOLDER_PROJECTS_DELETED_FILTER;
  const response = await graphql(FOLDER_PROJECTS_QUERY, { folderId, deleted });
  return folderProjectItems(response).filter((project) => !isArchivedProject(project));
}

/**
 * Markers arrive in several types, so truthiness won't do: the string "0" is truthy but means not
 * set, as do false, 0 and null.
 */
const isSet = (flag: unknown): boolean => [true, 1, "true", "1"].some((value) => value === flag);

export function isArchivedProject(project: ApiProject): boolean {
  // A single marker is enough. Dates count when truthy, so an empty one doesn't, and a status
  // counts if it contains "archiv" or "delet" in either case; a missing status becomes the text
  // "undefined", which matches neither.
  const { isArchived, archived, isDeleted, deleted, archivedAt, deletedAt, status } = project;
  return (
    [isArchived, archived, isDeleted, deleted].some(isSet) ||
    Boolean(archivedAt) ||
    Boolean(deletedAt) ||
    /archiv|delet/i.test(String(status))
  );
}

export const isPublishedProject = (project: ApiProject): boolean =>
  Array.isArray(project.published) && project.published.length > 0 && !isArchivedProject(project);

/**
 * Doesn't filter: for an unpublished project sharedProjectId is undefined, while sharedUrl is
 * still built from the id. Null and empty text fields become undefined, but an empty keywords list
 * is kept.
 */
export function mapApiProjectToProject(project: ApiProject): ProjectListItem {
  const { id, name, description, keywords, picture, published, kavrelVersion } = project;
  return {
    id,
    name,
    description: description || undefined,
    keywords: keywords ?? undefined,
    thumbnail: picture || undefined,
    sharedUrl: orbidenShareUrl(uuidToShortId(id)),
    sharedProjectId: published?.[0],
    sharedVersion: kavrelVersion || undefined,
    hasSharedVersion: true,
  };
}
