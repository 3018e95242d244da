/** The platform's state as the objects of the schema. Fields that cost something or need a right are functions. */
import { permissionsOf } from "../../../shared/permissions";
import { namedId } from "../../sample/namedId";
import type { Folder, Workspace } from "../../sample/workspaces";
import { type Account, roleOf } from "../../state/account";
import type { Placed } from "../../state/library";
import { POLICIES } from "../../state/policies";
import type { StoredProject } from "../../state/storedProject";
import { binaryUrl } from "../binaries";
import { publishFiles } from "../sharedProjects";
import type { Caller } from "./caller";

/**
 * A condition on one field. `filter` names the comparison, and leaving it out means equality.
 */
export interface Filter<T> {
  readonly filter?: "equal_to" | "not_equal_to";
  readonly value?: T;
}

/**
 * A filter without a value lets everything through. Otherwise the equality test must agree with
 * the direction asked for: `not_equal_to` with value true, tested on false, compares false with
 * false and so matches.
 */
export function matches<T>(filter: Filter<T> | undefined, value: T): boolean {
  if (filter?.value === undefined) return true;
  return (filter.value === value) === (filter.filter !== "not_equal_to");
}

/**
 * Shows an account to its owner in the shape of the schema. The two `is…Current` fields compare
 * the accepted version with the one in POLICIES, so raising a version there makes each earlier
 * acceptance outdated.
 */
export function userNode({ platform, request }: Caller, account: Account) {
  const { id, username, tou, gdpr, firstName, lastName, occupation, email, newsletter, verificationToken } =
    account;
  return {
    id,
    username,
    tou,
    gdpr,
    isTouCurrent: tou >= POLICIES.touVersion,
    isGdprCurrent: gdpr >= POLICIES.gdprVersion,
    firstName,
    lastName,
    questionnaire: occupation === null ? null : { occupation: { value: occupation } },
    isCiamUser: account.method === "sso",
    emailDetails: { email, newsletter, verificationToken },
    locationDetails: { location: account.country },
    permissions: { role: "standard" },
    tokens: [],
    emailInvitations: [],
    // All filters must match, so an empty or absent list returns each workspace of the account.
    workspaces: ({ id: filters = [] }: { id?: Filter<string>[] }) => ({
      items: platform.library
        .workspacesOf(account)
        .filter((workspace) => filters.every((filter) => matches(filter, workspace.id)))
        .map((workspace) => ({
          ...workspace,
          picture: binaryUrl(request, workspace.picture),
          permission: roleOf(account),
        })),
    }),
  };
}

/** Share pages show whose a project is, so only the folders are kept from strangers. */
export function workspaceNode(caller: Caller, workspace: Workspace) {
  // The caller may have no account or belong elsewhere. Both cases give an empty permission list,
  // which is joined to an empty string.
  const { id, name } = workspace;
  const account = caller.platform.accountOf(caller.request);
  const permissions = account?.workspaceIds.includes(id) ? permissionsOf(roleOf(account)) : [];
  return {
    id,
    name,
    picture: binaryUrl(caller.request, workspace.picture),
    owner: { id: namedId("account Ada") },
    workspaceRolePermissions: [...permissions].join(","),
    // The right is checked when the field is resolved, so asking for just the name of a workspace
    // never fails on `folder_list`.
    folders: () => {
      caller.require("folder_list", { item: workspace, workspace });
      return { items: workspace.folders.map((item) => folderNode(caller, { item, workspace })) };
    },
  };
}

/**
 * The declared return type breaks a circle: this function and workspaceNode call each other, and
 * TypeScript can't infer both types.
 */
export function folderNode(caller: Caller, folder: Placed<Folder>): object {
  // The home folder is the first in the workspace's list. It is found by reference, so
  // `folder.item` must be the stored object and not a copy.
  const { id, name, ordering } = folder.item;
  return {
    id,
    name,
    ordering,
    isHomeFolder: folder.workspace.folders[0] === folder.item,
    workspace: () => workspaceNode(caller, folder.workspace),
    projects: ({ deleted }: { deleted?: Filter<boolean> }) => {
      caller.require("project_list", folder);
      // `deleted` may be absent on a stored project. Comparing it with true makes that count as
      // false, so a filter for false finds such projects too.
      const isListed = ({ item }: Placed<StoredProject>) =>
        item.folderId === id && matches(deleted, item.deleted === true);
      return {
        items: caller.platform.library.projects.filter(isListed).map((found) => projectNode(caller, found)),
      };
    },
  };
}

/**
 * Spreads the stored record, then overrides what clients need in another form: hashes become URLs,
 * absent flags become false, and the history shrinks to its times.
 */
export function projectNode(caller: Caller, placed: Placed<StoredProject>) {
  const { item: project, workspace } = placed;
  const { request } = caller;
  return {
    ...project,
    picture: project.picture && binaryUrl(request, project.picture),
    deleted: project.deleted === true,
    readonly: project.readonly === true,
    settings: project.settings ?? {},
    files: publishFiles(project.files, request),
    history: project.history.map(({ savedAt }) => savedAt),
    // The content is read only when `scene` or `nodes` is asked for, which keeps lists of projects
    // cheap.
    scene: () => caller.payloadOf(placed).scene,
    nodes: () => ({
      items: caller.payloadOf(placed).nodes.map((node) => ({ ...node, projectId: project.id })),
    }),
    // Carries just the id and the workspace, not the other fields of folderNode.
    folder: () => ({ id: project.folderId, workspace: workspaceNode(caller, workspace) }),
  };
}
