/*
 * Maps each kind of library item to the type of its node and to the functions that read and write
 * it. Reading takes a node's source and gives the item. Writing has two stages: `write` sets up
 * what the items of one save share, and the function it returns turns one item into JSON. Kinds
 * with binaries pass the serializer's result through the save's binary writer, whose promise gives
 * the final data. The tables at the end lead from a node's type back to its kind.
 */
import type { NodeInfoFields } from "../api/records/nodeInfo";
import { NodeType } from "../api/records/nodeType";
import type { ItemKind, ItemOf } from "../library/itemKinds";
import type { SceneLibrary } from "../library/sceneLibrary";
import { MaterialSerializer } from "../serialization/assets/materialSerializer";
import { SoundSerializer } from "../serialization/assets/soundSerializer";
import { TextureSerializer } from "../serialization/assets/textureSerializer";
import { DataSerializerHelper } from "../serialization/data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../serialization/data/fileStatisticsTracker";
import { AnimationSerializer } from "../serialization/interactions/animationSerializer";
import type { EventVariableRegistry } from "../serialization/interactions/eventVariableRegistry";
import { InteractionGroupSerializer } from "../serialization/interactions/interactionGroupSerializer";
import { InteractionSerializer } from "../serialization/interactions/interactionSerializer";
import { LegacyInteractionSerializer } from "../serialization/interactions/legacyInteractionSerializer";
import { DataSetSerializer } from "../serialization/items/dataSetSerializer";
import { GeometryUV1DataSerializer } from "../serialization/items/geometryUV1DataSerializer";
import { PluginSelectionSerializer } from "../serialization/items/pluginSelectionSerializer";
import { QeltEventSerializer } from "../serialization/items/qeltEventSerializer";
import { TransformationStateSerializer } from "../serialization/items/transformationStateSerializer";
import { VariableSerializer } from "../serialization/items/variableSerializer";
import type { NodeSource } from "../serialization/serializer";
import { getReportHooks } from "./reportHooks";
import type { BinaryWriter } from "./saving/binaryWriter";
import type { SaveSpec } from "./tracking/saveSpec";

/** Each serializer states the form of its own nodes. */
export interface ItemSource extends Required<NodeSource<never>> {
  /**
   * Interactions come in two node types, and their `read` picks the serializer by this field.
   */
  readonly type: NodeType;
  readonly keywords: readonly string[];
  /**
   * An entry can be undefined, so a serializer has to expect a gap where a binary could not be
   * had.
   */
  readonly binaryDependencies: readonly (ArrayBuffer | undefined)[];
  /** Of the whole load. */
  readonly eventVariables: EventVariableRegistry;
}

/**
 * What a writer may draw on during one save. Each kind takes just the parts that it needs.
 */
interface Save {
  readonly library: SceneLibrary;
  readonly spec: SaveSpec;
  readonly binaries: BinaryWriter;
  readonly tracker: FileStatisticsTracker;
  /**
   * Limits the objects that are handed to the animation serializer.
   */
  readonly withoutSceneSettings?: boolean;
}

/** An item's JSON, and what its envelope has besides the item's ids and name. */
type WrittenItem = Pick<NodeInfoFields, "data"> & Partial<NodeInfoFields>;

/** How the items of one kind become nodes, and nodes items. */
export interface NodeKind<Item = unknown> {
  readonly type: NodeType;
  /**
   * Both null and undefined mean that the node gives no item. Undefined comes about when an
   * interaction's type has no serializer.
   */
  read(source: ItemSource, library: SceneLibrary): Item | null | undefined;
  /** Prepares a save of these items, and returns what writes one of them. */
  write(save: Save, items: readonly Item[]): (item: Item) => WrittenItem | Promise<WrittenItem>;
}

/** Items without binaries. */
const plain = <Item>(
  type: NodeType,
  serializer: {
    serializer(item: Item): NodeInfoFields["data"];
    deserialize(source: ItemSource): Item | null;
  },
): NodeKind<Item> => ({
  type,
  // The one serializer instance serves all loads and saves, so it must not keep anything of a
  // project between calls. Calling it as a method also keeps its `this`.
  read: (source) => serializer.deserialize(source),
  write: () => (item) => ({ data: serializer.serializer(item), files: [] }),
});

/** The serializers of the kinds outside the registry that take part in the reference pass. */
export const INTERACTION_SERIALIZERS = new Map<NodeType, InteractionSerializer | LegacyInteractionSerializer>(
  [
    [NodeType.INTERACTION, new InteractionSerializer()],
    [NodeType.INTERACTION_DEPRECATED, new LegacyInteractionSerializer()],
  ],
);

/** In the order in which a save writes them. */
export const NODE_KINDS: { readonly [Kind in ItemKind]: NodeKind<ItemOf<Kind>> } = {
  Variable: plain(NodeType.VARIABLE, new VariableSerializer()),
  DataSet: {
    type: NodeType.DATASET,
    read: (source) => new DataSetSerializer().deserialize(source),
    write({ binaries, tracker }) {
      // Made once for each save and shared by its data sets, whereas the serializer is new for
      // each of them.
      const helper = new DataSerializerHelper();
      return async (dataSet) => {
        const written = new DataSetSerializer().serialize(tracker, dataSet, helper);
        return { data: await binaries.writeAll(written, `${dataSet.getName()} dataset`) };
      };
    },
  },
  PluginSelection: plain(NodeType.SELECTION, new PluginSelectionSerializer()),
  QeltEvent: plain(NodeType.EVENT_API, new QeltEventSerializer()),
  TransformationState: plain(NodeType.TRANSFORMATION_STATE, new TransformationStateSerializer()),
  Sound: {
    type: NodeType.SOUND,
    read: (source) => new SoundSerializer().deserialize(source),
    write:
      ({ binaries, tracker }) =>
      async (sound) => {
        // The result still holds the binary apart from the JSON. `writeAll` has to finish before
        // the node's data is complete, hence the async function.
        const written = new SoundSerializer().serializer(tracker, sound);
        return { data: await binaries.writeAll(written, `${sound.getName()} sound`), files: [] };
      },
  },
  Animation: {
    type: NodeType.ANIMATION,
    read: ({ id, node, nodeDependencies, binaryDependencies, instanceId }) =>
      new AnimationSerializer().deserialize(id, node, nodeDependencies, binaryDependencies, instanceId),
    write({ library, spec, binaries, withoutSceneSettings }) {
      // The list is made once, before the first animation, so that all animations of a save are
      // written against the same objects. A save with scene settings passes undefined instead of a
      // list.
      const objects = withoutSceneSettings
        ? library.getAllRecursive().filter(({ databaseId }) => spec.shouldSaveModelNode(databaseId))
        : undefined;
      return async (animation) => {
        const { node, binaryDependency } = new AnimationSerializer().serialize(animation, objects);
        // The serializer returns a single binary, while the writer takes a list of promises.
        const written = { node, binaryDependencies: [Promise.resolve(binaryDependency)] };
        return { data: await binaries.writeAll(written, `${animation.getName()} animation`), files: [] };
      };
    },
  },
  Material: {
    type: NodeType.MATERIAL,
    read: (source) => new MaterialSerializer().deserialize(source),
    write() {
      const helper = new DataSerializerHelper();
      // Keywords and the library item belong to the node's envelope, so they stand beside `data`
      // and not in it.
      return (material) => ({
        data: new MaterialSerializer().serialize(material, helper),
        keywords: material.getKeywords(),
        libraryItem: material.libraryItem,
        files: [],
      });
    },
  },
  Texture: {
    type: NodeType.TEXTURE,
    // The only reader here that needs the library, from which it gets the hooks for its reports.
    read: (source, library) => new TextureSerializer(getReportHooks(library)).deserialize(source),
    write:
      ({ library, spec, binaries, tracker }) =>
      async (texture) => {
        const id = texture.databaseId;
        // Unlike the materials' helper, this one is made anew for each texture, and it carries the
        // save's choice about resized textures.
        const helper = new DataSerializerHelper();
        helper.resizeTextures = spec.saveResizedTextures;
        // An image is written when it has changed, or when no verified copy of it is known. A
        // texture that is not dirty but has never been stored thus still gets written. Dropping
        // the second condition would leave its node without a stored binary to point to.
        const isWriting = spec.isTextureBinaryDirty(id) || !binaries.known.getVerified(id);
        const serializer = new TextureSerializer(getReportHooks(library));
        const written = serializer.serialize(tracker, texture, isWriting, helper);
        // An unchanged image is resolved instead of written. Returning here also skips the report
        // below, as nothing was saved.
        if (!isWriting) return { data: await binaries.resolveAll(written, texture.getName()) };
        const data = await binaries.writeAll(written, `${id} texture`);
        // Must come after the awaited write. If that rejects, the texture is not reported as
        // saved.
        spec.onTextureBinarySaved(id);
        return { data };
      },
  },
  InteractionGroup: {
    type: NodeType.INTERACTION_GROUP,
    read: ({ id, node, instanceId }) => new InteractionGroupSerializer().deserialize(id, node, instanceId),
    write: () => (group) => ({
      data: new InteractionGroupSerializer().serializer(group),
      instanceId: group.databaseId,
      files: [],
    }),
  },
  Interaction: {
    type: NodeType.INTERACTION,
    // The type chooses between the current and the deprecated serializer. Both get the registry of
    // event variables, which is shared by the whole load.
    read: ({ type, id, node, nodeDependencies, instanceId, eventVariables }) =>
      INTERACTION_SERIALIZERS.get(type)?.deserialize(id, node, nodeDependencies, instanceId, eventVariables),
    // Only the current serializer writes, so an interaction that was read from the deprecated form
    // is stored in the current one.
    write: () => (interaction) => ({ data: new InteractionSerializer().serializer(interaction), files: [] }),
  },
  GeometryUV1Data: {
    type: NodeType.GEOMETRY_UV1_DATA,
    read: (source) => new GeometryUV1DataSerializer().deserialize(source),
    write:
      ({ binaries, tracker }) =>
      async (uv1) => {
        // The binary's label uses the id, where data sets, sounds and animations use their names.
        const written = new GeometryUV1DataSerializer().serialize(tracker, uv1);
        return { data: await binaries.writeAll(written, `${uv1.databaseId} UV1`) };
      },
  },
};

/**
 * `Object.keys` follows the order of the literal above, so this list has the order of a save too.
 * Moving an entry there changes it.
 */
export const NODE_KIND_NAMES = Object.keys(NODE_KINDS) as ItemKind[];

/** The kinds by the types of their nodes. */
export const KINDS_OF_NODES: ReadonlyMap<NodeType, ItemKind> = new Map<NodeType, ItemKind>([
  ...NODE_KIND_NAMES.map((kind) => [NODE_KINDS[kind].type, kind] as const),
  [NodeType.INTERACTION_DEPRECATED, "Interaction"],
]);
