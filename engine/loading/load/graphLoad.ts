import type { NodeInfo } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { ViewCameraType } from "../../core/enums";
import { FILE_LIMITS } from "../../core/limits/fileBudget";
import { DataSet } from "../../expressions/dataSet";
import type { Expression } from "../../expressions/expression";
import { Variable } from "../../expressions/variable";
import type { ExpressionOwner } from "../../library/expressionHelper";
import { ITEM_KINDS, type ItemKind } from "../../library/itemKinds";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { BGOptions } from "../../materials/environment/bgOptions";
import type { Camera } from "../../scene/cameras/camera";
import { MeshObject } from "../../scene/meshes/meshObject";
import { Plugin } from "../../scene/plugin/plugin";
import type { Dependencies } from "../../serialization/nodeRecord";
import { ExtinctSceneObjects } from "../../serialization/nodeSerializerMap";
import { toTypeOf } from "../../serialization/records/fieldTable";
import type { QeltTexture } from "../../textures/qeltTexture";
import { UserInterface } from "../../ui/model/userInterface";
import { KINDS_OF_NODES } from "../nodeKinds";
import type { StoredItem } from "../storedItem";
import { foldTextures } from "./foldTextures";
import { QeltImportType } from "./importType";
import type { DroppedDependencies } from "./loadOutcome";
import type { NodeGraphDeserializer } from "./nodeGraphDeserializer";
import { syncChildren } from "./syncChildren";

export type NodeResult = StoredItem | BGOptions | null;
export type ViewCameraCallback = (camera: Camera, type: ViewCameraType) => void;

export interface LoadOptions {
  readonly importType: QeltImportType;
  /** Whether materials and environments keep their mark as items of the platform's library. */
  readonly keepLibraryItem: boolean;
  readonly initCameraForViewControls: ViewCameraCallback;
  /** Stops the load before its next node. What has gone into the library by then stays. */
  readonly signal?: AbortSignal;
}

/** What a load could not use. */
export interface LoadDamage {
  /** Dependencies that the graph lacks, or that lie on a cycle or too deep. */
  readonly missingNodeIds: Set<string>;
  /** Nodes whose reader threw or doesn't exist. */
  readonly failedNodeIds: Set<string>;
  readonly missingBinaries: Set<string>;
}

/** Lists and panels show names in full, and would take seconds for one of megabytes. */
const MAX_NAME_LENGTH = 10_000;

/** The environment, and what its formulas may read. */
const READ_EARLY: ReadonlySet<NodeType> = new Set([
  NodeType.VARIABLE,
  NodeType.DATASET,
  NodeType.ENVIRONMENT,
]);

const DROPPED_LIGHTS: ReadonlySet<unknown> = new Set([
  ExtinctSceneObjects.HDR_LIGHT,
  ExtinctSceneObjects.TUBE_LIGHT,
  ExtinctSceneObjects.HEMISPHERE_LIGHT,
]);

/** The entries at a stored list of indices that are of the class, each once. */
export function pickAt<Item>(
  entries: Dependencies,
  indices: unknown,
  Class: abstract new (...args: never[]) => Item,
): Item[] {
  if (!Array.isArray(indices)) return [];
  return [
    ...new Set(
      indices.map((index) => entries[index]).filter((entry): entry is Item => entry instanceof Class),
    ),
  ];
}

const isExpressionOwner = (item: object): item is ExpressionOwner => "getExpressions" in item;

/** Lets loaded formulas follow the variables and data sets whose names were taken. */
export function renameIdentifiers(
  formulas: readonly Expression[],
  nameChanges: ReadonlyMap<string, string>,
): void {
  // Last first: a new name may be the stored name of a later item.
  for (const [storedName, name] of [...nameChanges].reverse()) {
    for (const formula of formulas) formula.renameIdentifier(storedName, name);
  }
}

/** One walk over a node graph, dependencies first. Each node is read once, and a node that fails gives null. */
export class GraphLoad {
  readonly isAdding: boolean;
  readonly dropped: DroppedDependencies[] = [];
  readonly damage: LoadDamage = {
    missingNodeIds: new Set(),
    failedNodeIds: new Set(),
    missingBinaries: new Set(),
  };
  /** From the stored names of variables and data sets to those that the library has given them. */
  readonly nameChanges = new Map<string, string>();

  private readonly results = new Map<string, NodeResult>();
  /** The nodes between the root and the one being read. */
  private readonly path = new Set<string>();
  /** The objects and elements that have a parent in this load. */
  private readonly placed = new Set<unknown>();
  private readonly heights = new Map<unknown, number>();
  private readonly formerTextures: readonly QeltTexture[];
  /** Items that were found to hold no formulas but colours when they were read, as most do. */
  private readonly withoutFormulas = new Set<object>();
  /** The backgrounds that were read, which are no items. */
  private readonly backgrounds: ExpressionOwner[] = [];

  constructor(
    readonly library: SceneLibrary,
    readonly deserializer: NodeGraphDeserializer,
    readonly options: LoadOptions,
  ) {
    this.isAdding = options.importType === QeltImportType.WITH_ADDING_TO_LIBRARY;
    this.formerTextures = library.textures.getAll();
  }

  async visit(id: string): Promise<NodeResult> {
    const known = this.results.get(id);
    if (known !== undefined) return known;
    const node = this.deserializer.data.getNode(id);
    if (!node && !this.isAdding) throw new Error(`Failed to load object ${id}`);
    if (!node || this.path.has(id) || this.path.size >= FILE_LIMITS.levels) {
      const existing = node ? undefined : this.deserializer.getExisting(id);
      if (!existing) this.damage.missingNodeIds.add(id);
      return existing ?? null;
    }

    const dependencies = await this.visitDependencies(node);
    for (const name of node.data.binaryDependencies) {
      if (!this.deserializer.data.getBinary(name)) this.damage.missingBinaries.add(name);
    }
    const result = this.attempt(node, () => this.loadNode(node, dependencies)) ?? null;
    this.results.set(id, result);
    // References may still add some.
    if (!node.data.referenceDependencies?.length) this.noteFormulas(this.deserializer.loaded.get(id));
    return result;
  }

  /** Ends with a turn for the page, if one is due, so that each node is read in one piece. */
  async visitDependencies({ id, name, data }: NodeInfo): Promise<NodeResult[]> {
    const ids = data.nodeDependencies;
    this.path.add(id);
    const dependencies: NodeResult[] = [];
    for (const dependency of ids) dependencies.push(dependency ? await this.visit(dependency) : null);
    this.path.delete(id);
    if (this.isAdding) {
      const missingDepIds = ids.filter((dependency, i) => dependency && !dependencies[i]);
      if (missingDepIds.length > 0) this.dropped.push({ nodeId: id, missingDepIds });
    } else if (ids.some((dependency) => !dependency)) {
      console.warn(`Node ${id} (${name}) was loaded with empty node dependencies`);
    }
    await this.deserializer.whenInflated(data);
    await yieldWhenBusy();
    this.options.signal?.throwIfAborted();
    return dependencies;
  }

  /** Reads a project's environment ahead of its turn, so that its image can be filtered while the meshes are read. */
  async visitEnvironment({ data }: NodeInfo): Promise<void> {
    for (const dependency of data.nodeDependencies) {
      const node = this.deserializer.data.getNode(dependency);
      if (!node || !READ_EARLY.has(node.type)) continue;
      // A background image would change its place among the scene's textures. What follows it has to stay behind it.
      if (node.data.nodeDependencies.length > 0) return;
      await this.visit(dependency);
    }
  }

  /**
   * The reference pass, once every node exists. Stored skins belong to where formulas put their objects: call the
   * result when they have.
   */
  loadReferences(): () => void {
    const releases: (() => void)[] = [];
    for (const node of this.deserializer.data.getNodesWithRefs()) {
      this.attempt(node, () => this.deserializer.loadReferences(node));
      const item = this.deserializer.loaded.get(node.id);
      if (item instanceof MeshObject && item.skinJoints.length > 0) releases.push(item.holdSkin());
    }
    return () => {
      for (const release of releases) release();
    };
  }

  /** Returns the formulas that were read. From their next interpretation they read the library's variables. */
  adoptFormulas(): Expression[] {
    const { library, deserializer, nameChanges } = this;
    const formulas: Expression[] = [];
    for (const item of [...deserializer.loaded.values(), ...this.backgrounds]) {
      if (this.withoutFormulas.has(item) || !isExpressionOwner(item)) continue;
      library.expHelper.adopt(item);
      formulas.push(...item.getExpressions().filter(({ isFormula }) => isFormula));
    }
    renameIdentifiers(formulas, nameChanges);
    if (nameChanges.size > 0)
      library.sigRenameImportedVariables.emit({
        changedVariableNameMap: nameChanges,
        newExpressions: formulas,
      });
    return formulas;
  }

  /** Evaluates formulas of the library, with those that were loaded. */
  interpretAllExpressions(owners: readonly ExpressionOwner[]): void {
    for (const owner of owners) {
      if (this.withoutFormulas.has(owner)) continue;
      for (const expression of owner.getExpressions()) if (expression.isFormula) expression.interpret();
    }
  }

  /** Loads the variables on which no node depends. */
  loadUnresolvedVariables(): Variable[] {
    return this.deserializer.data.variables
      .filter(({ id }) => id && !this.deserializer.isResolved(id))
      .map((node) => this.attempt(node, () => this.loadNode(node, [])))
      .filter((variable) => variable instanceof Variable);
  }

  /** The stored children that can have this parent: an item has only one, and trees have a greatest depth. */
  claimChildren<Item>(parent: Item | null, children: readonly Item[]): Item[] {
    let height = 0;
    const claimed = children.filter((child) => {
      const childHeight = this.heights.get(child) ?? 0;
      if (this.placed.has(child) || (parent && childHeight >= FILE_LIMITS.levels)) return false;
      this.placed.add(child);
      height = Math.max(height, childHeight + 1);
      return true;
    });
    if (height > 0) this.heights.set(parent, height);
    return claimed;
  }

  loadModelNode(node: NodeInfo, dependencies: Dependencies): Plugin | null {
    if (DROPPED_LIGHTS.has(node.data.type)) return null;
    const object = this.deserializer.deserializeLo(node, dependencies);
    if (!object) return this.fail(node);
    const children = this.claimChildren(
      object,
      pickAt<Plugin>(dependencies, node.data.childrenDependencyIndices, Plugin),
    );
    if (this.isAdding) syncChildren<Plugin>(this.library, [...object.children], children, object);
    else for (const child of children) object.setChild(child);
    return object;
  }

  syncUserInterfaces(
    old: readonly UserInterface[],
    elements: readonly UserInterface[],
    parent: UserInterface | null,
  ): void {
    syncChildren<UserInterface>(this.library.uiLibrary, [...old], elements, parent);
    for (const element of elements) this.library.addFontFromUserInterfaces(element);
  }

  /** Runs a step of reading a node. One that throws is reported and gives null. */
  attempt<Result>(node: NodeInfo, step: () => Result): Result | null {
    try {
      return step();
    } catch (error) {
      console.warn(`Failed to deserialize node ${node.id} (${node.name}):`, error);
      return this.fail(node);
    }
  }

  /** Once here, between the page's turns, saves looking at each item several times while the scene is built. */
  private noteFormulas(item: object | undefined): void {
    if (!item || !isExpressionOwner(item)) return;
    const formulas = item.getExpressions().filter(({ isFormula }) => isFormula);
    if (formulas.some(({ isColor }) => !isColor)) return;
    this.library.expHelper.adopt(item);
    for (const color of formulas) color.interpret(); // its value was stored with few digits
    this.withoutFormulas.add(item);
  }

  private fail(node: NodeInfo): null {
    this.damage.failedNodeIds.add(node.id);
    return null;
  }

  private loadNode(node: NodeInfo, dependencies: Dependencies): NodeResult {
    // Names are sorted, searched and exported by all that has one.
    if (node.data.name !== undefined)
      node.data.name = (toTypeOf("", node.data.name) as string | undefined)?.slice(0, MAX_NAME_LENGTH);
    const libraryItem = this.options.keepLibraryItem && node.libraryItem === true;
    switch (node.type) {
      case NodeType.MODEL:
        return this.loadModelNode(node, dependencies);
      case NodeType.LIGHT:
        return this.isAdding ? this.loadModelNode(node, dependencies) : null;
      case NodeType.CAMERA:
        return this.loadCameraNode(node);
      case NodeType.USER_INTERFACE:
        return this.loadUserInterfaceNode(node, dependencies);
      case NodeType.MATERIAL:
        return this.loadMaterialNode(node, dependencies, libraryItem);
      case NodeType.ENVIRONMENT: {
        const background = this.isAdding ? this.library.rendererSettings.background : new BGOptions();
        this.deserializer.deserializeAndInstallEnv(node, dependencies, background, libraryItem);
        this.backgrounds.push(background, background.imageOptions);
        return background;
      }
      default: {
        const kind = KINDS_OF_NODES.get(node.type);
        return kind ? this.loadItemNode(kind, node, dependencies) : null;
      }
    }
  }

  private loadCameraNode(node: NodeInfo): Camera | null {
    if (this.options.importType === QeltImportType.WITHOUT_SCENE_SETTINGS) return null;
    const camera = this.deserializer.deserializeMainCamera(node);
    if (!this.isAdding) return camera;
    this.options.initCameraForViewControls(camera, ViewCameraType.DEFAULT);
    return null;
  }

  private loadUserInterfaceNode(node: NodeInfo, dependencies: Dependencies): UserInterface | null {
    const element = this.deserializer.deserializeUserInterface(node, dependencies);
    if (!element) return this.fail(node);
    const stored = pickAt<UserInterface>(dependencies, node.data.childrenDependencyIndices, UserInterface);
    this.syncUserInterfaces(element.children, this.claimChildren(element, stored), element);
    return element;
  }

  private loadMaterialNode(node: NodeInfo, dependencies: Dependencies, libraryItem: boolean): NodeResult {
    const material = this.deserializer.deserializeMaterial(node, dependencies, libraryItem);
    if (!material) return this.fail(node);
    if (this.isAdding) this.library.materials.add(material, null, true);
    void foldTextures(material, this.formerTextures, this.library.textures);
    return material;
  }

  private loadItemNode(kind: ItemKind, node: NodeInfo, dependencies: Dependencies): NodeResult {
    const item = this.deserializer.deserializeItem(kind, node, dependencies);
    // Returned scene data has no list of groups, so those are always added here.
    if (!item || !(this.isAdding || kind === "InteractionGroup")) return item;
    ITEM_KINDS[kind].getCollection(this.library).add(item as never);
    if (item instanceof Variable || item instanceof DataSet) {
      const storedName = String(node.data.name);
      if (storedName !== item.getName()) this.nameChanges.set(storedName, item.getName());
    }
    return item;
  }
}
