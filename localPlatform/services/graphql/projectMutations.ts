/*
 * Builds the resolvers that change projects, for one caller and one request. Each checks the
 * caller's right first, then turns the arguments into their stored form, writes the scene and
 * nodes as content, and stores a record that refers to that content by key. Saving and updating
 * meet in `update`, copying and cloning in `copy`. The helpers share the request's uploads and a
 * single timestamp.
 */
import type { PermissionType } from "../../../shared/permissions";
import type { Json } from "../../../shared/qelt3/ids";
import { isHash } from "../../state/binaryStore";
import type { Placed } from "../../state/library";
import type { StoredFile, StoredNode, StoredProject } from "../../state/storedProject";
import { createUploadLink } from "../binaries";
import { type Caller, refusal } from "./caller";
import { projectNode } from "./nodes";

/**
 * A partial project: a field that is absent stays as it is stored.
 */
type Changes = Partial<StoredProject> & { readonly id: string };

interface Save extends Changes {
  readonly name: string;
  readonly scene: Json;
  readonly nodes?: readonly StoredNode[];
  /** The nodes of the last save that stay, though they aren't sent. */
  readonly activeNodes?: readonly string[];
}

/**
 * `newId` is chosen by the client, so `copy` has to check that it is free.
 */
interface Copy {
  readonly id: string;
  readonly newId: string;
  readonly workspaceId: string;
  readonly folderId?: string;
}

/**
 * A permission with a function that reads the setting it protects. Results are compared with
 * `!==`, so a reader must return a primitive; wrapping in Boolean makes undefined and false count
 * as the same.
 */
type Guard<Subject> = readonly [PermissionType, (project: Subject) => unknown];

/** What takes a right of its own also when a new project starts with it. */
const OPT_INS: readonly Guard<Pick<StoredProject, "view">>[] = [
  ["project_ar_toggle", ({ view }) => Boolean(view.ar?.enabled)],
  ["project_clone_toggle", ({ view }) => view.access === "cloneable" || view.access === "template"],
];

/** The changes that take more than the right to update a project. */
const GUARDED: readonly Guard<StoredProject>[] = [
  ...OPT_INS,
  ["project_private_link_toggle", ({ view }) => Boolean(view.restricted)],
  ["project_move", ({ folderId }) => folderId],
  ["project_delete", ({ deleted }) => Boolean(deleted)],
];

/**
 * Only builds the error; the caller has to throw it.
 */
const invalid = (message: string) => refusal("BAD_USER_INPUT", message);
/**
 * Clients may send null for a field they leave alone. Dropping it keeps the later spread from
 * overwriting a stored value. Nulls inside nested objects stay.
 */
const withoutNulls = <T extends object>(args: T) =>
  Object.fromEntries(Object.entries(args).filter(([, value]) => value !== null)) as T;

/** @param uploads the hashes of the request's files, by "$" and the name of their variable */
export function projectMutations(caller: Caller, uploads: ReadonlyMap<string, string>) {
  const { platform, request } = caller;
  const { library, binaries } = platform;
  // Taken once, so the update time, the history entry and the new nodes of one request agree
  // exactly.
  const now = new Date().toISOString();
  // Defaults for a new record. They are spread first, so whatever the client sent wins.
  const blank = { description: "", keywords: [], files: [], credits: [], createdAt: now };

  function requireBinary(hash: string): void {
    if (!binaries.has(hash)) throw invalid(`The binary ${hash} has not been uploaded`);
  }

  /** Clients send back the URLs that they were given, and name new files by variable. */
  function toStoredFiles(files: readonly StoredFile[]): StoredFile[] {
    // Tries three readings in turn: a variable such as "$file" gives its upload's hash, a URL
    // ending in a slash and 40 lowercase hex digits gives those digits, and anything else stays as
    // it is. publishFiles does the reverse on the way out.
    const toStored = (url: string) => uploads.get(url) ?? /\/([0-9a-f]{40})$/.exec(url)?.[1] ?? url;
    // Accepts a single file as well as a list: wrapping and flattening turns both into one flat
    // list.
    return [files].flat().map((file) => ({ ...file, urls: file.urls?.map(toStored) }));
  }

  // `picture` must already be a stored hash, unlike the URLs of files. The `files` key is added
  // only when files were sent; otherwise the spread in `update` would replace the stored ones.
  function readChanges<T extends Changes>(args: T): T {
    if (args.picture) requireBinary(args.picture);
    return { ...withoutNulls(args), ...(args.files && { files: toStoredFiles(args.files) }) };
  }

  function writeContent(
    scene: Json,
    sent: readonly StoredNode[] | undefined,
    kept: readonly StoredNode[],
  ): string {
    // Keyed by id, so a sent node replaces a kept one in its place. Kept a and b with sent b and c
    // give a, the new b, then c.
    const nodes = new Map(kept.map((node) => [node.id, node]));
    for (const node of sent ?? []) {
      // Checked before anything is written, so stored content doesn't refer to binaries that were
      // never uploaded.
      for (const hash of node.binaries) requireBinary(hash);
      nodes.set(node.id, { ...node, files: toStoredFiles(node.files ?? []), createdAt: now });
    }
    return library.writeContent({ scene, nodes: [...nodes.values()] });
  }

  // Merges the changes in memory and stores the result only after all checks have passed.
  function update(found: Placed<StoredProject>, changes: Partial<StoredProject>) {
    const project = { ...found.item, ...changes, updatedAt: now };
    // A right is needed only where the setting differs from the stored one. Saving a project that
    // already has AR on doesn't need `project_ar_toggle`, but turning it off does.
    for (const [permission, read] of GUARDED)
      if (read(project) !== read(found.item)) caller.require(permission, found);
    // Ids that are already published pass. A new one must name a stored snapshot of this very
    // project; an unknown id yields undefined and is refused.
    const isForeign = (id: string) =>
      !found.item.published.includes(id) && library.snapshot(id)?.projectId !== project.id;
    if (project.published.some(isForeign)) throw invalid("Only the project's own snapshots can be published");
    // Looks up the folder after the change, so a move also needs the right to update at its
    // destination, and the answer shows the new workspace.
    const { workspace } = caller.require("project_update", library.folder(project.folderId));
    return projectNode(caller, { item: library.store(project), workspace });
  }

  // The caller has already checked the right to the source; this adds the right to create in the
  // target workspace.
  function copy(source: Placed<StoredProject>, { newId, workspaceId, folderId }: Copy) {
    const { item: target } = caller.require("project_create", library.workspace(workspaceId));
    // Without a `folderId` the first folder is taken. An id from another workspace finds nothing
    // and is refused.
    const folder = target.folders.find(({ id }) => folderId === undefined || id === folderId);
    if (!folder) throw invalid("The workspace has no such folder");
    if (library.project(newId)) throw invalid("This id is taken");
    const { id: forkedFromId, content } = source.item;
    // The copy refers to the same content as its source, and its history starts afresh with that
    // one save.
    const history = [{ savedAt: now, content }];
    const own = { id: newId, folderId: folder.id, forkedFromId, createdAt: now, updatedAt: now, history };
    // The later spreads win: the copy gets its own identity, and neither the source's published
    // snapshots nor its view settings carry over.
    library.store({ ...source.item, ...own, published: [], view: { access: "private" } });
    return { result: "success" };
  }

  return {
    generateUploadLinks({ binaries: wanted }: { binaries: readonly { hash: string }[] }) {
      // The request names no project, so the right to update in at least one of the account's
      // workspaces is enough.
      if (
        !library.workspacesOf(caller.account).some((workspace) => caller.may("project_update", workspace))
      ) {
        throw refusal("FORBIDDEN", "Your role lacks the permission project_update");
      }
      if (!wanted.every(({ hash }) => isHash(hash))) throw invalid("This is no SHA-1 hash");
      return wanted.map(({ hash }) => createUploadLink(platform, request, hash));
    },

    // Updates the project if the id is known and creates it otherwise. Exactly one of `found` and
    // `folder` is set from here on.
    createOrUpdateProject(args: Save) {
      const found = library.project(args.id);
      if (found) caller.require("project_update", found);
      if (found?.item.readonly) throw refusal("FORBIDDEN", "The project is read-only");
      const folder = found ? null : caller.require("project_create", library.folder(args.folderId ?? ""));

      // Scene and nodes go into the content, so they are split off from the fields of the record.
      const { scene, nodes, activeNodes, ...changes } = readChanges(args);
      // With a and b in the last save, active a and sent c, the new content holds a and c. Without
      // `activeNodes`, no old node is kept.
      const active = new Set(activeNodes);
      const kept = found
        ? library.readContent(found.item.content).nodes.filter(({ id }) => active.has(id))
        : [];
      const content = writeContent(scene, nodes, kept);
      const saved = {
        ...changes,
        content,
        history: [...(found?.item.history ?? []), { savedAt: now, content }],
      };
      if (found || !folder) return found && update(found, saved);
      // There is no earlier state to compare with, so each setting that is on needs its right.
      for (const [permission, isOn] of OPT_INS)
        if (isOn({ view: args.view ?? {} })) caller.require(permission, folder);
      // What follows `saved` can't be set by the client: a new project has nothing published,
      // whatever was sent.
      const item = library.store({
        ...blank,
        view: {},
        ...saved,
        folderId: folder.item.id,
        updatedAt: now,
        published: [],
      });
      return projectNode(caller, { item, workspace: folder.workspace });
    },

    // Freezes a state as a snapshot but doesn't publish it. That takes an update of the project's
    // `published` list, which accepts the snapshot because its `projectId` matches.
    createSharedProject(args: Save & { projectId: string }) {
      const { item: project } = caller.require("project_update", library.project(args.projectId));
      if (library.snapshot(args.id)) throw invalid("This id is taken");
      const { scene, nodes, ...fields } = readChanges(args);
      // Files come from the stored project, not from the request. No nodes are kept from earlier
      // saves, so the client must send all of them.
      const snapshot = { ...blank, ...fields, files: project.files, content: writeContent(scene, nodes, []) };
      library.storeSnapshot(snapshot);
      return snapshot;
    },

    updateProject: (args: Changes) =>
      update(caller.require("project_update", library.project(args.id)), readChanges(args)),

    // Takes the project out of the library, whereas setting `deleted` through updateProject leaves
    // it there with a flag. Both need `project_delete`.
    deleteProject({ id }: Changes) {
      caller.require("project_delete", library.project(id));
      library.remove(id);
      return 1;
    },

    // Duplicating and cloning make the same copy and differ only in the right to the source.
    copyProject: (args: Copy) => copy(caller.require("project_duplicate", library.project(args.id)), args),
    cloneProject: (args: Copy) => copy(caller.require("project_clone", library.project(args.id)), args),

    // Reading the project is enough to store a configuration of it. An unreadable project gives
    // null, a refused one an error.
    createProjectState({ projectId, state }: { projectId: string; state: unknown }) {
      if (!caller.readableProject(projectId)) return null;
      const created = platform.projectStates.create(projectId, state);
      if (!created) throw invalid("The project has no room for this configuration");
      return created;
    },
  };
}
