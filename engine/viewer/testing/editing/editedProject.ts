import { Listeners } from "../../../core/listeners";
import { equalsFloat } from "../../../core/math/scalars";
import { UndoRedo } from "../../../core/undoRedo";
import { flattenKeyframesMap } from "../../../interactions/animation/keyframesMap";
import { ITEM_KIND_NAMES, ITEM_KINDS, type ItemKind, type ItemKindRow } from "../../../library/itemKinds";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import { packProjectArchive } from "../../../loading/archive/packProjectArchive";
import type { RepoNode } from "../../../loading/archive/repoNode";
import { TestProject } from "../../../loading/testing/testProject";
import { ChangesTracker, type NodeIdsByKind } from "../../../loading/tracking/changesTracker";
import { bindExpressionTracker } from "../../wiring/bindExpressionTracker";

const ID_LISTS = [
  "libraryObjectIds",
  "userInterfaceIds",
  ...ITEM_KIND_NAMES.map((kind) => `${kind[0].toLowerCase()}${kind.slice(1)}Ids`),
];

/** All that a save writes of a scene, by readable names, and the order of the items in the scene. */
export interface SceneDescription {
  readonly nodes: Readonly<Record<string, unknown>>;
  readonly orders: Readonly<Record<ItemKind, readonly string[]>>;
  /** A missing tangent is a level one, whichever of the two is stored. */
  readonly keys: readonly (readonly unknown[])[];
}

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
  do(edit: (undoredo: UndoRedo) => unknown): void {
    edit(this.history);
    this.history.endBlock();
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

  async describe(): Promise<SceneDescription> {
    const { nodes } = await this.save();
    const orders = ITEM_KIND_NAMES.map((kind) => [kind, listIds(this.library, kind)]);
    return {
      nodes: describeNodes(nodes),
      orders: Object.fromEntries(orders),
      keys: describeKeys(this.library),
    };
  }

  /** Opens what the platform has. */
  async reopen(): Promise<TestProject> {
    const binaries = [...this.binaries].map(([name, blob]) => ({ name, blob }));
    return TestProject.open(await packProjectArchive({ nodes: [...this.nodes.values()], binaries } as never));
  }
}

function listIds(library: SceneLibrary, kind: ItemKind): string[] {
  const { getCollection }: ItemKindRow = ITEM_KINDS[kind];
  return getCollection(library)
    .getAll()
    .map(({ databaseId }) => databaseId);
}

export function describeKeys({ animations }: SceneLibrary): SceneDescription["keys"] {
  return animations
    .getAll()
    .flatMap((animation) =>
      flattenKeyframesMap(animation.getKeyframes()).map(
        ({ plugin, path, time, value, interpolationType, tangentIn, tangentOut }) => [
          animation.getName(),
          plugin.databaseId,
          path,
          time,
          value,
          interpolationType,
          tangentIn || 0,
          tangentOut || 0,
        ],
      ),
    );
}

/** Without the binaries of animations, in which equal keys may differ: see `describeKeys`. */
export function describeNodes(nodes: Iterable<RepoNode>): Record<string, unknown> {
  return Object.fromEntries(
    Array.from(nodes, (node) => [
      `${node.name} ${node.category} ${node.id}`,
      JSON.parse(JSON.stringify(node.category === "animation" ? { ...node, binaryDependencies: [] } : node)),
    ]),
  );
}

/** Where two descriptions differ by more than a rounding error, such as "Box.data.translation.0: 1 became 2". */
export function listDifferences(before: unknown, after: unknown, path = ""): string[] {
  if (Object.is(before, after)) return [];
  if (typeof before === "number" && typeof after === "number" && equalsFloat(before, after, 1e-7)) return [];
  const isBranch = (value: unknown): value is object => typeof value === "object" && value !== null;
  if (!isBranch(before) || !isBranch(after))
    return [
      `${path}: ${JSON.stringify(before)?.slice(0, 200)} became ${JSON.stringify(after)?.slice(0, 200)}`,
    ];
  return [...new Set([...Object.keys(before), ...Object.keys(after)])].flatMap((key) =>
    listDifferences(Reflect.get(before, key), Reflect.get(after, key), path ? `${path}.${key}` : key),
  );
}
