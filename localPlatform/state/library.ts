/*
 * Lays the changes kept in a JSON file over the built-in samples and answers lookups by id from
 * the result. Workspaces and folders are indexed once, when the module loads, while projects and
 * snapshots are combined anew on each read. Writers replace a whole record in the changes and then
 * save the file. Content takes a separate path: `writeContent` puts it into the binary store and
 * returns the string that belongs in a record's `content`, and `readContent` turns that string
 * back into a scene.
 */
import { join } from "node:path";
import { shortIdToUuid } from "../../shared/shortId";
import { readScene } from "../sample/scenes";
import { ALL_WORKSPACES, SAMPLE_PROJECTS, SAMPLE_SNAPSHOTS, UPLOAD_STAGE } from "../sample/storedSamples";
import { readUploadStage } from "../sample/uploadStage";
import type { Folder, Workspace } from "../sample/workspaces";
import type { Account } from "./account";
import { type BinaryStore, isHash } from "./binaryStore";
import { JsonFile } from "./jsonFile";
import type { Content, Snapshot, StoredProject } from "./storedProject";

export interface Placed<T> {
  readonly item: T;
  readonly workspace: Workspace;
}

/** What differs from the samples. A project that was deleted for good is null. */
interface Changes {
  /**
   * The null has to stay as an entry. Without it, the sample with the same id would show again.
   */
  readonly projects: Record<string, StoredProject | null>;
  readonly snapshots: Record<string, Snapshot>;
}

/**
 * Pairs each item with the workspace that holds it, so that a lookup by id needs no search. Should
 * an id occur twice, the later item wins.
 */
function index<T extends { readonly id: string }>(
  items: (workspace: Workspace) => readonly T[],
): ReadonlyMap<string, Placed<T>> {
  return new Map(
    ALL_WORKSPACES.flatMap((workspace) =>
      items(workspace).map((item) => [item.id, { item, workspace }] as const),
    ),
  );
}

const byId = <T extends { readonly id: string }>(items: readonly T[]) =>
  Object.fromEntries(items.map((item) => [item.id, item]));

const workspaces = index((workspace) => [workspace]);
const folders = index<Folder>((workspace) => workspace.folders);

/**
 * The workspaces and their folders, which are fixed, with their projects and snapshots. Scenes lie in the binary store
 * and never change, so replacing one record switches a project from its old state to its new one.
 */
export class Library {
  private readonly changes: JsonFile<Changes>;

  constructor(
    dataFolder: string,
    private readonly binaries: BinaryStore,
  ) {
    this.changes = new JsonFile(join(dataFolder, "projects.json"), () => ({ projects: {}, snapshots: {} }));
  }

  /**
   * The result has the order of `ALL_WORKSPACES`, not that of the account's list, and ids that
   * match no workspace are passed over.
   */
  workspacesOf(account: Account): Workspace[] {
    return ALL_WORKSPACES.filter((workspace) => account.workspaceIds.includes(workspace.id));
  }

  workspace(id: string): Placed<Workspace> | undefined {
    return workspaces.get(id);
  }

  folder(id: string): Placed<Folder> | undefined {
    return folders.get(id);
  }

  get projects(): Placed<StoredProject>[] {
    // The changes are spread last, so a stored project replaces the sample with its id, and a null
    // hides it.
    return Object.values({ ...byId(SAMPLE_PROJECTS), ...this.changes.value.projects }).flatMap((item) => {
      // Drops the nulls, and also projects whose folder is unknown, as they have no workspace to
      // be placed in. Projects flagged `deleted` stay in the list.
      const workspace = item && folders.get(item.folderId)?.workspace;
      return item && workspace ? { item, workspace } : [];
    });
  }

  /**
   * Also finds projects flagged `deleted`, unlike the two lookups below.
   */
  project(id: string): Placed<StoredProject> | undefined {
    return this.projects.find(({ item }) => item.id === id);
  }

  snapshot(id: string): Snapshot | undefined {
    // Stored snapshots come first, so they win over a sample with the same id.
    return [...Object.values(this.changes.value.snapshots), ...SAMPLE_SNAPSHOTS].find(
      (snapshot) => snapshot.id === id,
    );
  }

  projectOfShortId(id: string): Placed<StoredProject> | undefined {
    const uuid = shortIdToUuid(id); // the engine pads short ids with zeros, the app does not
    return this.projects.find(({ item }) => !item.deleted && item.id === uuid);
  }

  /** A snapshot counts once its project lists it. */
  projectOfSnapshot(snapshotId: string): Placed<StoredProject> | undefined {
    return this.projects.find(({ item }) => !item.deleted && item.published.includes(snapshotId));
  }

  readContent(content: string): Content {
    if (content === UPLOAD_STAGE) return readUploadStage();
    // Whatever is neither the upload stage nor a hash is taken as the name of a sample scene.
    if (!isHash(content)) return readScene(content, (hash) => hash) as unknown as Content;
    // A hash that the store doesn't have leaves no text to parse, so this throws a SyntaxError.
    return JSON.parse(new TextDecoder().decode(this.binaries.find(content)?.bytes));
  }

  writeContent(content: Content): string {
    return this.binaries.add(JSON.stringify(content));
  }

  store(project: StoredProject): StoredProject {
    // Nothing is merged here: the project must be complete, with the fields that did not change.
    this.changes.value.projects[project.id] = project;
    this.changes.save();
    return project;
  }

  storeSnapshot(snapshot: Snapshot): void {
    this.changes.value.snapshots[snapshot.id] = snapshot;
    this.changes.save();
  }

  /**
   * Only the project goes. Its snapshots can still be found by `snapshot`, but `projectOfSnapshot`
   * no longer leads from them to a project.
   */
  remove(projectId: string): void {
    this.changes.value.projects[projectId] = null;
    this.changes.save();
  }

  /**
   * The binary store is left as it is.
   */
  reset(): void {
    this.changes.reset();
  }
}
