import { Listeners } from "../../core/listeners";
import { UndoRedo } from "../../core/undoRedo";
import { ITEM_KIND_NAMES } from "../../library/itemKinds";
import { packProjectArchive } from "../../loading/archive/packProjectArchive";
import type { RepoNode } from "../../loading/archive/repoNode";
import { TestProject } from "../../loading/testing/testProject";
import { ChangesTracker, type NodeIdsByKind } from "../../loading/tracking/changesTracker";
import { bindExpressionTracker } from "../wiring/bindExpressionTracker";

const ID_LISTS = [
  "libraryObjectIds",
  "userInterfaceIds",
  ...ITEM_KIND_NAMES.map((kind) => `${kind[0].toLowerCase()}${kind.slice(1)}Ids`),
];

/** A project in an editor: each step can be undone, and a save sends only what has changed. */
export class EditedProject extends TestProject {
  readonly history: UndoRedo;
  readonly connections = new Listeners();
  /** What the platform has, by id and by hash. */
  readonly nodes = new Map<string, RepoNode>();
  readonly binaries = new Map<string, Blob>();
  private readonly unsaved = new ChangesTracker();
  private isImporting = false;

  constructor() {
    const history = new UndoRedo();
    super(history);
    this.history = history;
    const { library, changes, connections } = this;
    bindExpressionTracker({ ...this, defaultChangesTracker: changes, undoredo: history });
    connections.connect(changes.sigLibraryObjectChange, (change) => {
      if (!this.isImporting) library.onLibraryObjectChange(change, history);
    });
    library.connectChangesTracker(this.unsaved);
  }

  /** Opens a saved copy of a project. */
  static async edit(source: TestProject): Promise<EditedProject> {
    const project = new EditedProject();
    const archive = await source.pack();
    project.isImporting = true;
    await project.load(archive);
    project.isImporting = false;
    project.history.clear();
    await project.store();
    return project;
  }

  /** One action of the user. */
  do<Result>(edit: (undoredo: UndoRedo) => Result): Result {
    const result = edit(this.history);
    this.history.endBlock();
    return result;
  }

  /** Saves as the platform does, which keeps the active nodes and the binaries. Returns the names of the sent nodes. */
  async store(): Promise<string[]> {
    const { nodes, binaries, activeNodes } = await this.save({ saveSpec: this.unsaved });
    for (const node of nodes) this.nodes.set(node.id, node);
    for (const { name, blob } of binaries) this.binaries.set(name, blob);
    for (const id of this.nodes.keys())
      if (!activeNodes.includes(id) && !nodes.some((node) => node.id === id)) this.nodes.delete(id);
    this.saver.markBinaryHashesVerified(this.binaries.keys());
    this.library.reconcilePersistedNodeIds(nodes.map(({ id }) => id));
    this.unsaved.resetAll(
      Object.fromEntries(ID_LISTS.map((list) => [list, [...this.nodes.keys()]])) as NodeIdsByKind,
    );
    return nodes.map(({ name }) => name);
  }

  /** Opens what the platform has. */
  async reopen(): Promise<TestProject> {
    const binaries = [...this.binaries].map(([name, blob]) => ({ name, blob }));
    return TestProject.open(await packProjectArchive({ nodes: [...this.nodes.values()], binaries } as never));
  }
}
