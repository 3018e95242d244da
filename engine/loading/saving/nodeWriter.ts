/*
 * Turns a scene into the nodes of one save. `processAll` goes through the kinds in their fixed
 * order; each step asks the `SaveSpec` what to write, has a serializer build the node, passes its
 * binaries to the `BinaryWriter` and ends in `add`. `nodes` and `nodeIds` grow together over all
 * steps, and an id that is already there is skipped, so `processAll` can run again with another
 * spec. The ids that a step resolves with are those of everything the project depends on, not just
 * of what was written now.
 */
import { createNodeInfo, type NodeInfo, type NodeInfoFields } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { SerializationError } from "../../core/files/serializationError";
import { RecursionType } from "../../core/model/objectNode";
import { sceneObjects } from "../../core/model/sceneObjects";
import { ITEM_KINDS, type ItemKind } from "../../library/itemKinds";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { Camera } from "../../scene/cameras/camera";
import { EmptyObject } from "../../scene/groups/emptyObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { EnvironmentSerializer } from "../../serialization/assets/environmentSerializer";
import { DataSerializerHelper } from "../../serialization/data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../../serialization/data/fileStatisticsTracker";
import type { Serializer } from "../../serialization/serializer";
import type { UserInterface } from "../../ui/model/userInterface";
import { Customizer } from "../../ui/model/widgets/customizer";
import { NODE_KIND_NAMES, NODE_KINDS, type NodeKind } from "../nodeKinds";
import type { SerializerMap } from "../reportHooks";
import type { StoredItem } from "../storedItem";
import type { SaveSpec } from "../tracking/saveSpec";
import { yieldEvery } from "../yieldEvery";
import { BINARY_OWNERS } from "./binaryOwners";
import type { BinaryWriter } from "./binaryWriter";

/** Projects of this version hold geometries in a form that every save writes anew. */
const REWRITTEN_VERSION = "3.0.0";

export interface WriteOptions {
  readonly tracker: FileStatisticsTracker;
  /** Only the nodes that the `SaveSpec` selects make the project, which gets new ids. */
  readonly subset?: boolean;
  /** An object that fails is saved as an empty group, and inconsistencies don't stop the save. */
  readonly skipErrors?: boolean;
  /**
   * Objects then list as children just those that are saved too.
   */
  readonly withoutSceneSettings?: boolean;
}

type Envelope = Partial<NodeInfoFields>;
type Ids = string[];
/** The items of each kind, and the roots of the two trees. */
type WrittenIds = Record<ItemKind | "objects" | "panels", Ids>;
/**
 * `name` is what the serializer put into the data, and becomes the name of the node.
 */
type WrittenNode = NodeInfoFields["data"] & { name?: string };

/** Builds the nodes of one save, kind by kind. Each step resolves with the ids that the project depends on. */
export class NodeWriter {
  readonly nodes: NodeInfo[] = [];
  readonly nodeIds = new Set<string>();
  /** The messages of what was skipped. */
  readonly errors: string[] = [];

  constructor(
    private readonly library: SceneLibrary,
    private readonly serializers: SerializerMap,
    private readonly binaries: BinaryWriter,
    private readonly options: WriteOptions & { readonly onError: (error: unknown) => void },
  ) {}

  /**
   * Doesn't look for an id that is there already; `processEach` does that for its items.
   */
  add(fields: NodeInfoFields): NodeInfo {
    const node = createNodeInfo(fields);
    this.nodes.push(node);
    this.nodeIds.add(node.id);
    return node;
  }

  /**
   * Writes what `spec` selects and isn't written yet. The two trees have their places between the items, and so has
   * `view`, which writes the environment and the camera.
   */
  async processAll(spec: SaveSpec, view?: () => Promise<void>): Promise<WrittenIds> {
    const ids: Partial<WrittenIds> = {};
    // The order of `NODE_KIND_NAMES` decides the order of the nodes. Objects come just before the
    // plugin selections, then the view and the panels just before the interaction groups.
    for (const kind of NODE_KIND_NAMES) {
      if (kind === "PluginSelection") ids.objects = await this.processLibraryObjects(spec);
      if (kind === "InteractionGroup") {
        await view?.();
        ids.panels = await this.processUserInterfaces(spec);
      }
      ids[kind] = await this.processItems(kind, spec);
    }
    // The cast holds as long as `NODE_KIND_NAMES` has every item kind, including the two that
    // start the trees.
    return ids as WrittenIds;
  }

  async processEnvironment(spec: SaveSpec): Promise<void> {
    const { background } = this.library.rendererSettings;
    const { databaseId: id, name, libraryItem } = background.hdrOptions;
    const helper = new DataSerializerHelper();
    helper.resizeTextures = spec.saveResizedTextures;
    const written = new EnvironmentSerializer().serialize(this.options.tracker, background, helper);
    // `writeAll` adds the binaries to the payload whether or not storage has them.
    const data = await this.binaries.writeAll(written, "environment");
    this.add({
      id,
      type: NodeType.ENVIRONMENT,
      name,
      data,
      thumbnails: libraryItem ? [] : written.thumbnails,
      libraryItem,
    });
  }

  /**
   * The camera bypasses `processEach`, so it is written whatever the spec selects, and a second
   * call would add a second node with the same id.
   */
  processViewCamera(camera: Camera): void {
    const { node } = this.getSerializer(sceneObjects.CAMERA).serialize(this.options.tracker, camera);
    this.addItem(NodeType.CAMERA, camera, node);
  }

  private processItems(kind: ItemKind, spec: SaveSpec): Promise<Ids> {
    const { library, binaries, options } = this;
    const { type, write }: NodeKind<StoredItem> = NODE_KINDS[kind];
    const items: readonly StoredItem[] = ITEM_KINDS[kind].getUsed(library);
    // Made once for the whole list, so a kind can prepare what its items share.
    const writeItem = write({ ...options, library, binaries, spec }, items);
    // What AR shows may be a selection, which every save includes.
    const shouldSave = (id: string) => spec[`shouldSave${kind}Node`](id) || id === library.getARSelectionId();
    return this.processEach(items, shouldSave, async (item) => {
      // What the writer returns beside the data overrides the fields that `addItem` fills in by
      // itself.
      const { data, ...envelope } = await writeItem(item);
      this.addItem(type, item, data, envelope);
    });
  }

  // Trees, children first

  private async processLibraryObjects(spec: SaveSpec): Promise<Ids> {
    const objects = this.library.getAllRecursive("", RecursionType.POST_ORDER);
    const helper = new DataSerializerHelper();
    // Null stands for the parent of a top-level object, which counts as not saved.
    const isSaved = (object: Plugin | null) => object !== null && spec.shouldSaveModelNode(object.databaseId);
    const isRewritten = this.library.projectInfo.getInitialQeltVersion() === REWRITTEN_VERSION;
    await this.processEach(objects, spec.shouldSaveModelNode, (object) =>
      this.skippingErrors(object, "object", async () => {
        const id = object.databaseId;
        // A node must not name a child that this save leaves out. In other saves the serializer
        // gets no list.
        const children = this.options.withoutSceneSettings
          ? getIds(object.children.filter(isSaved))
          : undefined;
        const isDirty = isRewritten || spec.isNodeGeometryDirty(id);
        const { data, isWriting } = await this.serializeRegistered(object, isDirty, helper, children);
        // Reached only when the binaries were written without an error, so a failed object isn't
        // reported as saved.
        if (isWriting) spec.onNodeGeometrySaved(id);
        // `writeAll` keeps the old name where the serializer gave no binary, and that name may be
        // empty. Such a node could not be loaded with its data.
        if (!data.binaryDependencies.every(Boolean)) {
          throw new SerializationError(
            `Empty binary id for object ${object.getName()}! implementation error.`,
          );
        }
        this.addObject(object, data);
      }),
    );
    // In a subset, a root is a selected object whose parent isn't selected. With B and C selected
    // in A > B > C, the only root is B. Otherwise the roots are all top-level objects, even
    // unchanged ones that were skipped above.
    const isRoot = this.options.subset
      ? (object: Plugin) => isSaved(object) && !isSaved(object.parent)
      : (object: Plugin) => object.parent === null;
    return getIds(objects.filter(isRoot));
  }

  private async processUserInterfaces(spec: SaveSpec): Promise<Ids> {
    const elements = this.getValidUis();
    await this.processEach(elements, spec.shouldSaveModelNode, (element) =>
      this.skippingErrors(element, "User Interface", async () => {
        const id = element.databaseId;
        const isDirty = spec.isNodeUserInterfaceDirty(id);
        const { data, isWriting } = await this.serializeRegistered(
          element,
          isDirty,
          new DataSerializerHelper(),
        );
        // As for objects, the spec hears of it only after the binaries are written.
        if (isWriting) spec.onNodeUserInterfaceSaved(id);
        this.addItem(NodeType.USER_INTERFACE, element, data);
      }),
    );
    return getIds(elements.filter((element) => element.parent === null));
  }

  /** Only a panel can be at the top level; any other element there is removed from the scene. */
  private getValidUis(): UserInterface[] {
    const { uiLibrary } = this.library;
    for (const element of uiLibrary.getAll()) {
      if (element instanceof Customizer) continue;
      console.error("Invalid uis found! removing: ", element);
      uiLibrary.remove(element);
    }
    return uiLibrary.getAllRecursive("", RecursionType.POST_ORDER);
  }

  /**
   * Serializes an object or element and settles its binaries. They are written if the item is
   * dirty or if storage lacks even one of them; otherwise the node just gets their known hashes.
   * `isWriting` tells the caller which it was.
   */
  private async serializeRegistered(
    item: Plugin | UserInterface,
    isDirty: boolean,
    helper: DataSerializerHelper,
    children?: readonly string[],
  ): Promise<{ data: WrittenNode; isWriting: boolean }> {
    const owner = BINARY_OWNERS.get(item.getType());
    // A kind without an entry in `BINARY_OWNERS` counts as not stored. If a shape has two binaries
    // and one is unverified, both are written.
    const isStored = owner?.getBinaryIds(item).every((id) => this.binaries.known.getVerified(id)) ?? false;
    const isWriting = isDirty || !isStored;
    const written = this.getSerializer(item.getType()).serialize(
      this.options.tracker,
      item,
      isWriting,
      helper,
      children,
    );
    if (!isWriting) return { data: await this.binaries.resolveAll(written, item.getName()), isWriting };
    const node = await this.binaries.writeAll(written, `${item.getName()} ${item.getType()}`);
    // The names in the node are hashes by now. Handing them to the item lets the next save look
    // them up.
    for (const [index, hash] of node.binaryDependencies.entries())
      owner?.adoptHash(item, { hash, index, node });
    return { data: node, isWriting };
  }

  private async skippingErrors(
    item: Plugin | UserInterface,
    kind: string,
    write: () => Promise<void>,
  ): Promise<void> {
    try {
      await write();
    } catch (error) {
      if (!this.options.skipErrors) {
        if (kind !== "object") console.error("Error happens in processUserInterfaces");
        this.options.onError(error);
        throw error;
      }
      const message = `Error saving ${kind}: ${item.getName()}, ${item.getType()}, skipping.`;
      console.error(message, error);
      this.errors.push(message);
      const group = new EmptyObject();
      group.setName(item.getName());
      // The group keeps the id, so that parents and other nodes that depend on the failed item
      // still find a node.
      group.setDatabaseId(item.databaseId);
      this.addObject(group, this.getSerializer(group.getType()).serialize(this.options.tracker, group).node);
    }
  }

  // What the steps share

  private async processEach<Item extends StoredItem>(
    items: readonly Item[],
    shouldSave: (id: string) => boolean,
    write: (item: Item) => void | Promise<void>,
  ): Promise<Ids> {
    // Counts written items only, so that skipped ones don't bring on a pause.
    let count = 0;
    for (const item of items) {
      if (this.nodeIds.has(item.databaseId) || !shouldSave(item.databaseId)) continue;
      // One at a time, so nodes are added in the order of the items, which for the trees puts
      // children before parents.
      await write(item);
      await yieldEvery(count++);
    }
    // Includes the items that were skipped, since the project still depends on them.
    return getIds(items);
  }

  private addItem(type: NodeType, item: StoredItem, data: WrittenNode, envelope?: Envelope): void {
    this.add({
      id: item.databaseId,
      type,
      name: data.name ?? "",
      data,
      instanceId: item.instanceId,
      ...envelope,
    });
  }

  private addObject(object: Plugin, data: WrittenNode): void {
    this.addItem(NodeType.MODEL, object, data, {
      forkedFromId: object.getForkedFromId() ?? undefined,
      credits: object.getCredits(),
    });
  }

  /**
   * A type without a serializer ends the save, unless the call is inside `skippingErrors` and
   * errors are skipped.
   */
  private getSerializer(type: string): Serializer {
    const serializer = this.serializers.get(type);
    if (!serializer) throw new SerializationError(`No serializer specified for: ${type}`);
    return serializer;
  }
}

function getIds(items: readonly StoredItem[]): Ids {
  return items.map(({ databaseId }) => databaseId);
}
