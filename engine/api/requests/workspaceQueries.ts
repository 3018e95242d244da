/*
 * Asks the platform over GraphQL for one workspace, one folder or the folders of a workspace, and
 * reshapes the answers into flat records. Each function pairs the id with a selection and hands
 * both to queryField, passing the optional cloud through. fetchWorkspace logs a failure and
 * rejects with the same error, while the two folder functions run inside explainFailure with a
 * message of their own. They share no state and can be called in any order.
 */
import type { Cloud } from "../../core/platform/cloud";
import { explainFailure } from "../errors";
import { queryField } from "../graphql/rootFields";
import { fields } from "../graphql/selections";

export const Visibility = { PUBLIC: "public", PRIVATE: "private" } as const;

export interface CloudWorkspace {
  readonly uuid: string;
  readonly name: string;
  readonly owner_id: string | undefined;
  /** A host of the workspace's own, which serves its shared projects and takes its log records. */
  readonly customDomain?: string | null;
  readonly picture?: string | null;
  readonly root_name: "default";
  readonly visibility: (typeof Visibility)[keyof typeof Visibility];
  /** Kept as the platform gives it. */
  readonly rolePermissions?: string | null;
}

export interface FolderInfo {
  readonly id: string;
  readonly name: string;
  readonly workspace: { readonly id: string; readonly name: string; readonly picture: string | null };
}

export interface WorkspaceFolderEntry {
  readonly id: string;
  readonly name: string;
  /** The ids of its projects. */
  readonly models: readonly string[];
  readonly isHomeFolder: boolean;
}

/**
 * The workspace as it arrives, before fetchWorkspace turns id into uuid and flattens the owner.
 */
interface ApiWorkspace extends Pick<CloudWorkspace, "name" | "customDomain" | "picture"> {
  readonly id: string;
  readonly owner: { readonly id: string } | null;
  readonly workspaceRolePermissions: string | null;
}

/**
 * ApiWorkspace describes this shape by hand, so a field that fetchWorkspace reads has to be added
 * in both places.
 */
const workspaceSelection = {
  ...fields("id name picture createdAt customDomain"),
  owner: { id: true },
  workspaceRolePermissions: true,
};

export async function fetchWorkspace(id: string, cloud?: Cloud): Promise<CloudWorkspace> {
  try {
    const workspace = await queryField<ApiWorkspace>("workspace", [{ id }, workspaceSelection], cloud);
    // root_name and visibility are constants here and don't come from the platform. A null owner
    // leaves owner_id undefined.
    return {
      uuid: workspace.id,
      name: workspace.name,
      owner_id: workspace.owner?.id,
      customDomain: workspace.customDomain,
      picture: workspace.picture,
      root_name: "default",
      visibility: Visibility.PUBLIC,
      rolePermissions: workspace.workspaceRolePermissions,
    };
  } catch (error) {
    console.error(error);
    // Thrown again after logging, so that the caller still gets the rejection.
    throw error;
  }
}

export function fetchFolderInfo(id: string, cloud?: Cloud): Promise<FolderInfo> {
  const selection = { ...fields("id name"), workspace: fields("id name picture") };
  return explainFailure("Error getting workspace folder info!", () =>
    queryField("folder", [{ id }, selection], cloud),
  );
}

export function getWorkspaceFolders(id: string, cloud?: Cloud): Promise<WorkspaceFolderEntry[]> {
  type Folder = Omit<WorkspaceFolderEntry, "models"> & { projects: { items: { id: string }[] } };
  const items = { ...fields("id name isHomeFolder"), projects: { items: { id: true } } };
  return explainFailure("Error getting workspace folders", async () => {
    const { folders } = await queryField<{ folders: { items: Folder[] } }>(
      "workspace",
      [{ id }, { folders: { items } }],
      cloud,
    );
    // Flattens the nested lists: projects { items: [{ id: "a" }, { id: "b" }] } becomes models
    // ["a", "b"], and a folder without projects gets an empty list.
    return folders.items.map(({ id, name, projects, isHomeFolder }) => ({
      id,
      name,
      models: projects.items.map((project) => project.id),
      isHomeFolder,
    }));
  });
}
