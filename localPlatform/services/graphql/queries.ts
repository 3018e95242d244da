/*
 * Answers the read side of the schema. The resolvers look things up in the library, check what the
 * caller may see and wrap the rest with the builders from `nodes`. Lists, counts and pages of
 * projects share one search, and the search for nodes builds on it, so a change to its scope or
 * filters reaches them all.
 */
import { environmentNode, STOCK_ENVIRONMENTS, type StockEnvironment } from "../../sample/stockEnvironments";
import { SHARED_LIBRARY } from "../../sample/storedSamples";
import type { Placed } from "../../state/library";
import { POLICIES } from "../../state/policies";
import { isPublic, type StoredProject } from "../../state/storedProject";
import { binaryUrl } from "../binaries";
import { type Caller, refusal } from "./caller";
import { type Filter, folderNode, matches, projectNode, userNode, workspaceNode } from "./nodes";

interface Id {
  readonly id: string;
}

type ListFilter = { readonly values?: readonly unknown[] } | undefined;

interface Search {
  readonly scope?: string;
  readonly filters?: Partial<Record<"workspaceId" | "folderId" | "projectId" | "category", ListFilter>> &
    Partial<Record<"archived" | "inArchivedProject" | "libraryItem", Filter<boolean>>>;
}

/**
 * No filter, or one without `values`, accepts everything, but an empty list of values accepts
 * nothing.
 */
const isListed = (filter: ListFilter, value: unknown): boolean => filter?.values?.includes(value) ?? true;

function searchProjects(caller: Caller, { filters = {}, scope }: Search) {
  // The two public scopes look only at whether the project is public. Any other scope, or none,
  // goes by the caller's right in its workspace, so public projects of strangers don't turn up
  // there.
  const isInScope = ({ item, workspace }: Placed<StoredProject>) =>
    scope === "PUBLIC" || scope === "SHARED_PUBLIC" ? isPublic(item) : caller.may("project_list", workspace);
  // All conditions must hold. `archived` takes precedence over `inArchivedProject`; with neither,
  // deleted projects are found too.
  const isWanted = ({ item, workspace }: Placed<StoredProject>) =>
    isListed(filters.workspaceId, workspace.id) &&
    isListed(filters.folderId, item.folderId) &&
    isListed(filters.projectId, item.id) &&
    matches(filters.archived ?? filters.inArchivedProject, item.deleted === true);
  const found = caller.platform.library.projects.filter((project) => isWanted(project) && isInScope(project));
  return found.map((project) => projectNode(caller, project));
}

/**
 * A stock environment answers to several ids. The first stands for it in lists, while `node`
 * passes the one that was asked for.
 */
const stockNode = ({ request }: Caller, stock: StockEnvironment, id = stock.ids[0]) =>
  environmentNode(stock, id, binaryUrl(request, stock.binary.hash));

/** The nodes of the projects found, and the stock environments, which everybody sees. */
function searchNodes(caller: Caller, { filters = {}, scope }: Search) {
  // Stock environments count as part of the shared library's workspace and belong to no project,
  // so any filter by project rules them out.
  const isStockWanted = isListed(filters.workspaceId, SHARED_LIBRARY.id) && !filters.projectId;
  const stock = STOCK_ENVIRONMENTS.filter(
    ({ folderId }) => isStockWanted && isListed(filters.folderId, folderId),
  );
  // Calling `nodes()` reads the content of each project found, so this costs far more than a
  // search for projects.
  const nodes: Record<string, unknown>[] = searchProjects(caller, { filters, scope }).flatMap(
    (project) => project.nodes().items,
  );
  return [...nodes, ...stock.map((environment) => stockNode(caller, environment))].filter(
    (node) =>
      isListed(filters.category, node.category) && matches(filters.libraryItem, node.libraryItem === true),
  );
}

/** The resolvers of the root type `Query`. */
export const queries = (caller: Caller, { library, projectStates } = caller.platform) => ({
  // The id is optional, and any but the caller's own is refused.
  user({ id }: Partial<Id>) {
    if (id && id !== caller.account.id) throw refusal("FORBIDDEN", "This is somebody else's account");
    return userNode(caller, caller.account);
  },

  policies: () => POLICIES,

  workspace({ id }: Id) {
    const found = library.workspace(id);
    // One public project makes its workspace visible to everybody, since share pages show whose a
    // project is. workspaceNode still guards the folders.
    const sharesProjects = library.projects.some(
      ({ item, workspace }) => workspace.id === id && isPublic(item),
    );
    const workspace = (sharesProjects ? found : caller.visible(found))?.item;
    return workspace && workspaceNode(caller, workspace);
  },

  folder({ id }: Id) {
    const found = caller.visible(library.folder(id));
    return found && folderNode(caller, found);
  },

  // The current state needs only the right to read; an earlier one also needs `project_history`.
  project({ id, version }: Id & { version?: string }) {
    const found = caller.readableProject(id);
    if (!found || !version) return found && projectNode(caller, found);
    const { item, workspace } = caller.require("project_history", found);
    // Saves are appended, so the last match is the newest save no later than the version. With
    // saves at 10:00 and 12:00, a version of 11:00 gives the first. A time before all saves, or
    // one that can't be parsed, finds none.
    const save = item.history.findLast(({ savedAt }) => Date.parse(savedAt) <= Date.parse(version));
    // Only the content goes back in time. Name, settings and the other fields are today's.
    return save && projectNode(caller, { item: { ...item, content: save.content }, workspace });
  },

  node({ id }: Id) {
    // Stock environments are looked up first, which avoids reading all the projects' content for
    // them.
    const stock = STOCK_ENVIRONMENTS.find(({ ids }) => ids.includes(id));
    return stock ? stockNode(caller, stock, id) : searchNodes(caller, {}).find((node) => node.id === id);
  },

  allProjects: (search: Search) => searchProjects(caller, search),
  allProjectsCount: (search: Search) => searchProjects(caller, search).length,
  // Without a limit, `slice` runs to the end and returns everything.
  allProjectsPaginated: ({ limit }: { limit?: number }) => ({
    items: searchProjects(caller, {}).slice(0, limit),
  }),
  allNodes: (search: Search) => searchNodes(caller, search),
  allNodesCount: (search: Search) => searchNodes(caller, search).length,

  projectState: ({ id, projectId }: Id & { projectId: string }) =>
    caller.readableProject(projectId) && projectStates.find(projectId, id),
});
