import { join } from "node:path";
import { uuidToShortId } from "../../shared/shortId";
import { namedId } from "../sample/namedId";
import { type Folder, type Project, WORKSPACES, type Workspace } from "../sample/workspaces";
import type { Account } from "./account";
import { JsonFile } from "./jsonFile";

export interface Placed<T> {
  readonly item: T;
  readonly workspace: Workspace;
}

function index<T extends { readonly id: string }>(
  items: (workspace: Workspace) => readonly T[],
): ReadonlyMap<string, Placed<T>> {
  return new Map(
    WORKSPACES.flatMap((workspace) =>
      items(workspace).map((item) => [item.id, { item, workspace }] as const),
    ),
  );
}

const workspaces = index((workspace) => [workspace]);
const folders = index<Folder>((workspace) => workspace.folders);
const projects = index<Project>((workspace) => workspace.folders.flatMap((folder) => folder.projects));

/** The entries that links may still open. */
const live = [...projects.values()].filter(({ item }) => !item.deleted);

/** The workspaces with everything in them. Only how often a project was published changes. */
export class Library {
  private readonly publications: JsonFile<Record<string, number>>;

  constructor(dataFolder: string) {
    this.publications = new JsonFile(join(dataFolder, "publications.json"), () => ({}));
  }

  workspacesOf(account: Account): Workspace[] {
    return WORKSPACES.filter((workspace) => account.workspaceIds.includes(workspace.id));
  }

  workspace(id: string): Placed<Workspace> | undefined {
    return workspaces.get(id);
  }

  folder(id: string): Placed<Folder> | undefined {
    return folders.get(id);
  }

  project(id: string): Placed<Project> | undefined {
    return projects.get(id);
  }

  /** The ids of the project's published snapshots, the newest first. */
  published(project: Project): string[] {
    const count = this.publications.value[project.id] ?? project.publications;
    return Array.from({ length: count }, (_, i) => namedId(`${project.id} publication ${count - i}`));
  }

  projectOfShortId(id: string): Placed<Project> | undefined {
    return live.find(({ item }) => uuidToShortId(item.id) === id);
  }

  projectOfSnapshot(snapshotId: string): Placed<Project> | undefined {
    return live.find(({ item }) => this.published(item).includes(snapshotId));
  }

  publish(project: Project): void {
    this.publications.value[project.id] = this.published(project).length + 1;
    this.publications.save();
  }

  reset(): void {
    this.publications.reset();
  }
}
