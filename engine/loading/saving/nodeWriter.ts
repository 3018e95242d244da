import { createNodeInfo, type NodeInfo, type NodeInfoFields } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { ErrorReportType } from "../../core/enums";
import { SerializationError } from "../../core/files/serializationError";
import { RecursionType } from "../../core/model/objectNode";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { Camera } from "../../scene/cameras/camera";
import { EmptyObject } from "../../scene/groups/emptyObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { EnvironmentSerializer } from "../../serialization/assets/environmentSerializer";
import { MaterialSerializer } from "../../serialization/assets/materialSerializer";
import { SoundSerializer } from "../../serialization/assets/soundSerializer";
import { TextureSerializer } from "../../serialization/assets/textureSerializer";
import { DataSerializerHelper } from "../../serialization/data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../../serialization/data/fileStatisticsTracker";
import { AnimationSerializer } from "../../serialization/interactions/animationSerializer";
import { InteractionGroupSerializer } from "../../serialization/interactions/interactionGroupSerializer";
import { InteractionSerializer } from "../../serialization/interactions/interactionSerializer";
import { DataSetSerializer } from "../../serialization/items/dataSetSerializer";
import { GeometryUV1DataSerializer } from "../../serialization/items/geometryUV1DataSerializer";
import { PluginSelectionSerializer } from "../../serialization/items/pluginSelectionSerializer";
import { QeltEventSerializer } from "../../serialization/items/qeltEventSerializer";
import { TransformationStateSerializer } from "../../serialization/items/transformationStateSerializer";
import { VariableSerializer } from "../../serialization/items/variableSerializer";
import type { SerializedObject, Serializer } from "../../serialization/serializer";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { UserInterface } from "../../ui/model/userInterface";
import { Customizer } from "../../ui/model/widgets/customizer";
import { getReportHooks, type SerializerMap } from "../reportHooks";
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
  readonly withoutSceneSettings?: boolean;
}

type Envelope = Partial<NodeInfoFields>;
type Ids = string[];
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

  add(fields: NodeInfoFields): NodeInfo {
    const node = createNodeInfo(fields);
    this.nodes.push(node);
    this.nodeIds.add(node.id);
    return node;
  }

  /** Writes what `spec` selects and isn't written yet. `view` writes the environment and the camera, in between. */
  async processAll(spec: SaveSpec, view?: () => Promise<void>) {
    const scene = {
      variables: await this.processVariables(spec),
      dataSets: await this.processDataSets(spec),
      objects: await this.processLibraryObjects(spec),
      selections: await this.processPluginSelections(spec),
      events: await this.processQeltEvents(spec),
      states: await this.processTransformationStates(spec),
      sounds: await this.processSounds(spec),
      animations: await this.processAnimations(spec),
      materials: await this.processMaterials(spec),
      textures: await this.processTextures(spec),
    };
    await view?.();
    return {
      ...scene,
      panels: await this.processUserInterfaces(spec),
      groups: await this.processInteractionGroups(spec),
      interactions: await this.processInteractions(spec),
      uv1Data: await this.processGeometryUV1Data(spec),
    };
  }

  async processEnvironment(spec: SaveSpec): Promise<void> {
    const { background } = this.library.rendererSettings;
    const { databaseId: id, name, libraryItem } = background.hdrOptions;
    const helper = new DataSerializerHelper();
    helper.resizeTextures = spec.saveResizedTextures;
    const written = new EnvironmentSerializer().serialize(this.options.tracker, background, helper);
    const data = await this.writeBinaries(written, "environment");
    this.add({
      id,
      type: NodeType.ENVIRONMENT,
      name,
      data,
      thumbnails: libraryItem ? [] : written.thumbnails,
      libraryItem,
    });
  }

  processViewCamera(camera: Camera): void {
    const { node } = this.getSerializer(sceneObjects.CAMERA).serialize(this.options.tracker, camera);
    this.addItem(NodeType.CAMERA, camera, node);
  }

  // Kinds in flat libraries

  private processVariables(spec: SaveSpec): Promise<Ids> {
    return this.processEach(this.library.getAllUsedVariables(), spec.shouldSaveVariableNode, (variable) =>
      this.addItem(NodeType.VARIABLE, variable, new VariableSerializer().serializer(variable), { files: [] }),
    );
  }

  private processDataSets(spec: SaveSpec): Promise<Ids> {
    const helper = new DataSerializerHelper();
    return this.processEach(
      this.library.getAllUsedDataSets(),
      spec.shouldSaveDataSetNode,
      async (dataSet) => {
        const written = new DataSetSerializer().serialize(this.options.tracker, dataSet, helper);
        this.addItem(
          NodeType.DATASET,
          dataSet,
          await this.writeBinaries(written, `${dataSet.getName()} dataset`),
        );
      },
    );
  }

  private processPluginSelections(spec: SaveSpec): Promise<Ids> {
    const shouldSave = (id: string) =>
      spec.shouldSavePluginSelectionNode(id) || id === this.library.getARSelectionId();
    return this.processEach(this.library.getAllUsedPluginSelections(), shouldSave, (selection) =>
      this.addItem(NodeType.SELECTION, selection, new PluginSelectionSerializer().serializer(selection), {
        files: [],
      }),
    );
  }

  private processQeltEvents(spec: SaveSpec): Promise<Ids> {
    return this.processEach(this.library.getAllUsedAPIEvents(), spec.shouldSaveQeltEventNode, (event) =>
      this.addItem(NodeType.EVENT_API, event, new QeltEventSerializer().serializer(event), { files: [] }),
    );
  }

  private processTransformationStates(spec: SaveSpec): Promise<Ids> {
    const serializer = new TransformationStateSerializer();
    return this.processEach(
      this.library.getAllUsedTransformationStates(),
      spec.shouldSaveTransformationStateNode,
      (state) =>
        this.addItem(NodeType.TRANSFORMATION_STATE, state, serializer.serializer(state), { files: [] }),
    );
  }

  private processSounds(spec: SaveSpec): Promise<Ids> {
    return this.processEach(this.library.getAllUsedSounds(), spec.shouldSaveSoundNode, async (sound) => {
      const written = new SoundSerializer().serializer(this.options.tracker, sound);
      this.addItem(NodeType.SOUND, sound, await this.writeBinaries(written, `${sound.getName()} sound`), {
        files: [],
      });
    });
  }

  private processAnimations(spec: SaveSpec): Promise<Ids> {
    const { library } = this;
    const used = library.getAllUsedAnimations();
    const total = library.animations.getAll().length;
    if (total > used.length) {
      const dropped = total - used.length;
      library.throwSentryErrorCb(
        ErrorReportType.MESSAGE,
        `Dropped ${dropped} animation(s) with no animated plugins in the active scene`,
        { droppedCount: String(dropped), usedCount: String(used.length), totalCount: String(total) },
      );
    }
    const objects = this.options.withoutSceneSettings
      ? library.getAllRecursive().filter(({ databaseId }) => spec.shouldSaveModelNode(databaseId))
      : undefined;
    return this.processEach(used, spec.shouldSaveAnimationNode, async (animation) => {
      const { node, binaryDependency } = new AnimationSerializer().serialize(animation, objects);
      const data = await this.writeBinaries(
        { node, binaryDependencies: [Promise.resolve(binaryDependency)] },
        `${animation.getName()} animation`,
      );
      this.addItem(NodeType.ANIMATION, animation, data, { files: [] });
    });
  }

  private processMaterials(spec: SaveSpec): Promise<Ids> {
    const helper = new DataSerializerHelper();
    return this.processEach(this.library.getAllUsedMaterials(), spec.shouldSaveMaterialNode, (material) =>
      this.addItem(NodeType.MATERIAL, material, new MaterialSerializer().serialize(material, helper), {
        keywords: material.getKeywords(),
        libraryItem: material.libraryItem,
        files: [],
      }),
    );
  }

  private processTextures(spec: SaveSpec): Promise<Ids> {
    return this.processEach(this.library.getAllUsedTextures(), spec.shouldSaveTextureNode, (texture) =>
      this.serializeTextureNode(texture, spec),
    );
  }

  private async serializeTextureNode(texture: QeltTexture, spec: SaveSpec): Promise<void> {
    const id = texture.databaseId;
    const helper = new DataSerializerHelper();
    helper.resizeTextures = spec.saveResizedTextures;
    const isWriting = spec.isTextureBinaryDirty(id) || !this.binaries.known.getVerified(id);
    const written = new TextureSerializer(getReportHooks(this.library)).serialize(
      this.options.tracker,
      texture,
      isWriting,
      helper,
    );
    const data = isWriting
      ? await this.writeBinaries(written, `${id} texture`)
      : await this.resolveBinaries(written, texture.getName());
    if (isWriting) spec.onTextureBinarySaved(id);
    this.addItem(NodeType.TEXTURE, texture, data);
  }

  private processInteractionGroups(spec: SaveSpec): Promise<Ids> {
    return this.processEach(
      this.library.interactions.getAllGroups(),
      spec.shouldSaveInteractionGroupNode,
      (group) =>
        this.addItem(NodeType.INTERACTION_GROUP, group, new InteractionGroupSerializer().serializer(group), {
          instanceId: group.databaseId,
          files: [],
        }),
    );
  }

  private processInteractions(spec: SaveSpec): Promise<Ids> {
    return this.processEach(
      this.library.getAllUsedInteractions(),
      spec.shouldSaveInteractionNode,
      (interaction) =>
        this.addItem(NodeType.INTERACTION, interaction, new InteractionSerializer().serializer(interaction), {
          files: [],
        }),
    );
  }

  private processGeometryUV1Data(spec: SaveSpec): Promise<Ids> {
    return this.processEach(
      this.library.getAllUsedGeometryUV1Data(),
      spec.shouldSaveGeometryUV1DataNode,
      async (uv1) => {
        const written = new GeometryUV1DataSerializer().serialize(this.options.tracker, uv1);
        this.addItem(
          NodeType.GEOMETRY_UV1_DATA,
          uv1,
          await this.writeBinaries(written, `${uv1.databaseId} UV1`),
        );
      },
    );
  }

  // Trees, children first

  private async processLibraryObjects(spec: SaveSpec): Promise<Ids> {
    const objects = this.library.getAllRecursive("", RecursionType.POST_ORDER);
    const helper = new DataSerializerHelper();
    const isSaved = (object: Plugin | null) => object !== null && spec.shouldSaveModelNode(object.databaseId);
    const isRewritten = this.library.projectInfo.getInitialQeltVersion() === REWRITTEN_VERSION;
    await this.processEach(objects, spec.shouldSaveModelNode, (object) =>
      this.skippingErrors(object, "object", async () => {
        const id = object.databaseId;
        const children = this.options.withoutSceneSettings
          ? getIds(object.children.filter(isSaved))
          : undefined;
        const isDirty = isRewritten || spec.isNodeGeometryDirty(id);
        const { data, isWriting } = await this.serializeRegistered(object, isDirty, helper, children);
        if (isWriting) spec.onNodeGeometrySaved(id);
        if (!data.binaryDependencies.every(Boolean)) {
          throw new SerializationError(
            `Empty binary id for object ${object.getName()}! implementation error.`,
          );
        }
        this.addObject(object, data);
      }),
    );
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

  private async serializeRegistered(
    item: Plugin | UserInterface,
    isDirty: boolean,
    helper: DataSerializerHelper,
    children?: readonly string[],
  ): Promise<{ data: WrittenNode; isWriting: boolean }> {
    const owner = BINARY_OWNERS.get(item.getType());
    const isStored = owner?.getBinaryIds(item).every((id) => this.binaries.known.getVerified(id)) ?? false;
    const isWriting = isDirty || !isStored;
    const written = this.getSerializer(item.getType()).serialize(
      this.options.tracker,
      item,
      isWriting,
      helper,
      children,
    );
    if (!isWriting) return { data: await this.resolveBinaries(written, item.getName()), isWriting };
    const node = await this.writeBinaries(written, `${item.getName()} ${item.getType()}`);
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
    let count = 0;
    for (const item of items) {
      if (this.nodeIds.has(item.databaseId) || !shouldSave(item.databaseId)) continue;
      await write(item);
      await yieldEvery(count++);
    }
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

  private getSerializer(type: string): Serializer {
    const serializer = this.serializers.get(type);
    if (!serializer) throw new SerializationError(`No serializer specified for: ${type}`);
    return serializer;
  }

  /** Adds a node's binaries to the payload, and resolves with the node, which then lists their hashes. */
  private async writeBinaries<Node extends WrittenNode>(
    { node, binaryDependencies }: SerializedObject<Node>,
    label: string,
  ): Promise<Node> {
    const names = node.binaryDependencies;
    for (const [i, pending] of binaryDependencies.entries()) {
      if (pending) names[i] = await this.binaries.write(names[i], pending, `${label} ${i}`);
    }
    return node;
  }

  /** As `writeBinaries`, for binaries that haven't changed. */
  private async resolveBinaries(
    { node, binaryDependencies }: SerializedObject<WrittenNode>,
    nodeName: string,
  ): Promise<WrittenNode> {
    const names = node.binaryDependencies;
    for (const [i, name] of names.entries())
      names[i] = await this.binaries.resolveHash(name, binaryDependencies[i], nodeName);
    return node;
  }
}

function getIds(items: readonly StoredItem[]): Ids {
  return items.map(({ databaseId }) => databaseId);
}
