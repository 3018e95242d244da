/*
 * Reads projects, nodes, keywords, saved versions and jobs from the platform. Searches, counts and
 * single records go through GraphQL, with filters made by a few small helpers; shared projects and
 * legacy records are fetched by URL instead. `fetchProject` chooses between two readers, one for a
 * project at an optional saved version and one for a published copy, and both end in
 * `toDependencies`, which gives them the same shape. Most failures are named by `runOperation`;
 * the two counts log theirs instead, and of these just the project count hides the failure from
 * its caller.
 */
import { arrayBufferToObject } from "../../core/files/binary";
import { FileBudget } from "../../core/limits/fileBudget";
import type { Cloud } from "../../core/platform/cloud";
import { deployment } from "../../core/platform/deployment";
import type { JobStatus, NodeCategory, QueryScope } from "../enums";
import { runOperation } from "../errors";
import { queryField } from "../graphql/rootFields";
import { graphQLNodeFullQuery, graphQLProjectFullQuery } from "../graphql/selections";
import { fetchResult, getWithRetry, receiveBytes } from "../qeltFetch";
import type { ApiNode, ApiProject, JsonObject } from "../records/apiRecords";
import {
  type ModelBase,
  resourcesNodeToModelBase,
  resourcesNodeToNodeInfo,
  resourcesProjectToModelBase,
} from "../records/conversions";
import type { NodeInfo } from "../records/nodeInfo";
import { NodeType } from "../records/nodeType";

export const LEGACY_PROJECT_BINARIES_API_URL = "";
const SHARED_PROJECT_PATH = "/api/qelt-resources/v1/public/shared_project";

export interface ProjectSearchQuery {
  readonly workspaceId?: string;
  readonly folderId?: string;
  readonly archived?: boolean;
}

/**
 * An undefined criterion doesn't restrict the search, whereas `false` does.
 */
export interface NodeSearchQuery {
  readonly workspaceId?: string;
  readonly folderId?: string;
  readonly projectId?: string;
  readonly category?: NodeCategory;
  readonly libraryItem?: boolean;
  readonly inArchivedProject?: boolean;
}

export interface FetchProjectParameters {
  readonly projectId: string;
  /** The workspace of a shared project, whose public record doesn't name it. */
  readonly ownerId?: string;
  /** Whether the id is that of a published copy. */
  readonly sharedProject?: boolean;
  /** A saved version, in milliseconds since the epoch. */
  readonly timestamp?: string | number;
}

/**
 * Holds the project twice: converted to a model in `scene`, and to a graph node in `nodes`.
 */
export interface ProjectDependencies {
  readonly scene: ReturnType<typeof resourcesProjectToModelBase>;
  /** The project's own node comes first. */
  readonly nodes: NodeInfo[];
}

export interface FetchedProject extends ProjectDependencies {
  readonly rootNodes: string[];
  /**
   * Empty for a shared project, otherwise the same id as in `rootNodes`.
   */
  readonly originalRootId: string;
}

/**
 * An empty string adds no filter, just like undefined. A `folderId` of "f" gives `{ folderId: {
 * values: ["f"] } }`.
 */
const oneOf = (key: string, value?: string) => (value ? { [key]: { values: [value] } } : {});
/**
 * Tests the type and not the truth of the value, because `false` has to reach the platform as a
 * filter.
 */
const equalTo = (key: string, value?: boolean) =>
  typeof value === "boolean" ? { [key]: { filter: "equal_to", value } } : {};

/**
 * `archived` is sent with a bare `value`, without the `filter` key that `equalTo` would add. When
 * it is undefined, the spread of `false` adds nothing.
 */
function projectFilters({ workspaceId, folderId, archived }: ProjectSearchQuery): JsonObject {
  return {
    ...oneOf("workspaceId", workspaceId),
    ...oneOf("folderId", folderId),
    ...(typeof archived === "boolean" && { archived: { value: archived } }),
  };
}

export function searchNodeQueryToAllNodesFilters(query: NodeSearchQuery): JsonObject {
  return {
    ...oneOf("workspaceId", query.workspaceId),
    ...oneOf("folderId", query.folderId),
    ...oneOf("projectId", query.projectId),
    ...oneOf("category", query.category),
    ...equalTo("libraryItem", query.libraryItem),
    ...equalTo("inArchivedProject", query.inArchivedProject),
  };
}

export function searchProjects(
  query: ProjectSearchQuery,
  scope?: QueryScope,
  cloud?: Cloud,
): Promise<ModelBase[]> {
  return runOperation("Error searching for projects", async () => {
    const args = { filters: projectFilters(query), scope };
    const projects = await queryField<ApiProject[]>("allProjects", [args, graphQLProjectFullQuery], cloud);
    // The arrow function keeps the index that `map` passes from arriving as the converter's second
    // parameter, the category.
    return projects.map((project) => resourcesProjectToModelBase(project));
  });
}

/** Resolves with undefined when the request fails. */
export async function getProjectCount(query: ProjectSearchQuery, cloud?: Cloud): Promise<number | undefined> {
  try {
    return await queryField<number>("allProjectsCount", [{ filters: projectFilters(query) }, true], cloud);
  } catch (error) {
    console.error(error);
    // Undefined means an unknown count, as opposed to 0 for no matches.
    return undefined;
  }
}

export function searchNodes(query: NodeSearchQuery, scope?: QueryScope, cloud?: Cloud): Promise<ModelBase[]> {
  return runOperation("Error searching for nodes", async () => {
    const args = { filters: searchNodeQueryToAllNodesFilters(query), scope };
    return (await queryField<ApiNode[]>("allNodes", [args, graphQLNodeFullQuery], cloud)).map(
      resourcesNodeToModelBase,
    );
  });
}

/**
 * Logs a failure like `getProjectCount` but passes it on, so callers have to handle the rejection.
 */
export async function getNodeCount(query: NodeSearchQuery, cloud?: Cloud): Promise<number> {
  try {
    return await queryField<number>(
      "allNodesCount",
      [{ filters: searchNodeQueryToAllNodesFilters(query) }, true],
      cloud,
    );
  } catch (error) {
    console.error(error);
    throw error;
  }
}

/**
 * Rejects when the platform answers with null for the project.
 */
export function getProject(id: string, cloud?: Cloud, forcedSync = false): Promise<ModelBase> {
  return runOperation("Error getting the project", async () =>
    resourcesProjectToModelBase(
      await queryField("project", [{ id }, graphQLProjectFullQuery], cloud, { forceSync: forcedSync }),
    ),
  );
}

export function getNode(id: string, cloud?: Cloud): Promise<ModelBase> {
  return runOperation("Error getting the node", async () =>
    resourcesNodeToModelBase(await queryField("node", [{ id }, graphQLNodeFullQuery], cloud)),
  );
}

/** The distinct keywords of all visible projects: whole numbers first, then the others as they appear. */
export function keywords(_workspaceId?: string, _size?: number, cloud?: Cloud): Promise<string[]> {
  return runOperation("Error getting keywords", async () => {
    // Asks for a single page with a high limit instead of paging; projects beyond the limit would
    // add no keywords.
    const field = [{ limit: 99999 }, { items: { keywords: true } }] as const;
    const { items } = await queryField<{ items: ApiProject[] }>("allProjectsPaginated", field, cloud);
    // A `Set` keeps the order of first appearance, which the words retain in the result.
    const all = [...new Set(items.flatMap((project) => project.keywords ?? []))];
    // Accepts "0" and "10" but not "02", "-1" or "1.5", which are sorted in with the words.
    const isNumber = (keyword: string) => /^(0|[1-9]\d*)$/.test(keyword);
    // For "x", "10", "02", "2" the result is "2", "10", "x", "02". Without the comparison by
    // value, "10" would sort before "2" as text.
    return [
      ...all.filter(isNumber).sort((a, b) => Number(a) - Number(b)),
      ...all.filter((word) => !isNumber(word)),
    ];
  });
}

/** The saved versions of a project, in the form that `fetchProject` takes. */
export function getAllTimestamps(projectId: string, cloud?: Cloud): Promise<string[]> {
  return runOperation(
    "Repo API: Error while trying to get all timestamps",
    async () => {
      const { history } = await queryField<{ history: Date[] }>(
        "project",
        [{ id: projectId }, { history: true }],
        cloud,
      );
      // A date one second after the epoch becomes "1000", which `getDependenciesOfProject` turns
      // back into the same instant.
      return history.map((date) => String(date.getTime()));
    },
    { projectId },
  );
}

/**
 * The project goes through both converters with the same category, so the scene and the first node
 * agree on it. The other nodes are converted without a category. They too need an arrow function,
 * or `map` would pass the index in its place.
 */
function toDependencies(
  project: ApiProject,
  category: NodeType,
  nodes: readonly ApiNode[],
): ProjectDependencies {
  return {
    scene: resourcesProjectToModelBase(project, category),
    nodes: [
      resourcesNodeToNodeInfo(project, category),
      ...nodes.map((node) => resourcesNodeToNodeInfo(node)),
    ],
  };
}

export function getDependenciesOfProject(
  id: string,
  timestamp?: string | number,
  cloud?: Cloud,
): Promise<ProjectDependencies> {
  return runOperation("Error getting dependencies", async () => {
    // `Number` is needed because `new Date("1000")` would read the text as a year. Without a
    // timestamp there is no version argument. Text that isn't a number throws here, inside the
    // operation, and so is reported like a failed request.
    const version = timestamp ? new Date(Number(timestamp)).toISOString() : undefined;
    // Nests the nodes in the project's selection, so that one request brings both.
    const selection = { ...graphQLProjectFullQuery, nodes: { items: graphQLNodeFullQuery } };
    const project = await queryField<ApiProject & { nodes: { items: ApiNode[] } }>(
      "project",
      [{ id, version }, selection],
      cloud,
    );
    return toDependencies(project, NodeType.PROJECT, project.nodes.items);
  });
}

export function getDependenciesOfSharedProject(
  id: string,
  ownerId?: string,
  cloud?: Cloud,
): Promise<ProjectDependencies> {
  return runOperation("Error while trying to get dependencies of shared project", async () => {
    // An undefined cloud is looked up under the empty string, as a `Map` key has to be a string
    // here.
    const publicHost = deployment.publicContentHosts.get(cloud ?? "");
    // Keeps an id with a slash or a question mark within one segment of the path.
    const name = encodeURIComponent(id);
    // A public host already makes a full URL, so no cloud is passed. In the other case the path is
    // relative and the cloud decides the host.
    const response = await (publicHost
      ? getWithRetry(`${publicHost}/shared_project/${name}`)
      : getWithRetry(`${SHARED_PROJECT_PATH}/${name}`, cloud));
    // Comes before the body is read, so that an error page isn't parsed as a project.
    if (!response.ok) throw new Error(`Failed to fetch shared project ${id}`);
    const payload = arrayBufferToObject(await receiveBytes(response), new FileBudget("The project")) as
      | (ApiProject & { nodes?: ApiNode[] })
      | null;
    // Valid JSON may still be null or lack an id; an answer of `{}` ends here.
    if (!payload?.id) throw new Error(`Shared project ${id} response incorrect`);
    // The public record has its nodes directly in an array, not under `items` as in GraphQL, and
    // may have none.
    const dependencies = toDependencies(payload, NodeType.PROJECT_PUBLISHED, payload.nodes ?? []);
    // Replaces whatever the conversion has set, even with undefined when the caller gives no
    // owner.
    dependencies.scene.ownerId = ownerId;
    return dependencies;
  });
}

/** A project of the platform as a graph that the loader takes. */
export async function fetchProject(
  { projectId, ownerId, sharedProject, timestamp }: FetchProjectParameters,
  cloud?: Cloud,
): Promise<FetchedProject> {
  try {
    // A shared project ignores `timestamp`, and any other project ignores `ownerId`.
    const { scene, nodes } = await (sharedProject
      ? getDependenciesOfSharedProject(projectId, ownerId, cloud)
      : getDependenciesOfProject(projectId, timestamp, cloud));
    return { scene, nodes, rootNodes: [scene.id], originalRootId: sharedProject ? "" : scene.id };
  } catch (error) {
    // Logged here and thrown again, so the caller still learns of the failure.
    console.error("Failed to fetch dependencies:", error);
    throw error;
  }
}

/**
 * Jobs and old projects share one URL scheme, the kind followed by the id. An error status
 * rejects, for example with "HTTP 502: Request failed".
 */
async function getLegacyRecord<T>(kind: "job" | "project", id: string, cloud: Cloud): Promise<T> {
  return fetchResult(
    await getWithRetry(`${LEGACY_PROJECT_BINARIES_API_URL}/${kind}/${encodeURIComponent(id)}`, cloud),
  );
}

export function getJob(jobId: string, cloud?: Cloud): Promise<{ jobId: string; status: JobStatus }> {
  return runOperation("Repo API: Error while trying to get job", () => getLegacyRecord("job", jobId, cloud), {
    jobId,
  });
}

export function getModelOld(projectId: string, cloud?: Cloud): Promise<JsonObject> {
  return runOperation("Error getting the old model", () => getLegacyRecord("project", projectId, cloud));
}
