/*
 * Ties the node types that end up in flat library collections to three things: the class of the
 * item, a reader for its stored form and the collection that takes it. A caller looks up the node
 * type in the map, passes the node's source to `read`, and hands a result to `add`, so reading
 * alone does not put the item into its collection. The two interaction serializers are long-lived
 * objects shared with the later reference pass, while the other readers make a new serializer at
 * every call. The module keeps no state of its own about a load; that arrives through the source
 * and the library.
 */
import { NodeType } from "../../api/records/nodeType";
import { QeltEvent } from "../../core/model/qeltEvent";
import { DataSet } from "../../expressions/dataSet";
import { Variable } from "../../expressions/variable";
import { Animation } from "../../interactions/animation/animation";
import { Interaction } from "../../interactions/model/interaction";
import { InteractionGroup } from "../../interactions/model/interactionGroup";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { GeometryUV1Data } from "../../library/collections/geometryUV1Data";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { SoundSerializer } from "../../serialization/assets/soundSerializer";
import { TextureSerializer } from "../../serialization/assets/textureSerializer";
import { AnimationSerializer } from "../../serialization/interactions/animationSerializer";
import type { EventVariableRegistry } from "../../serialization/interactions/eventVariableRegistry";
import { InteractionGroupSerializer } from "../../serialization/interactions/interactionGroupSerializer";
import { InteractionSerializer } from "../../serialization/interactions/interactionSerializer";
import { LegacyInteractionSerializer } from "../../serialization/interactions/legacyInteractionSerializer";
import { DataSetSerializer } from "../../serialization/items/dataSetSerializer";
import { GeometryUV1DataSerializer } from "../../serialization/items/geometryUV1DataSerializer";
import { PluginSelectionSerializer } from "../../serialization/items/pluginSelectionSerializer";
import { QeltEventSerializer } from "../../serialization/items/qeltEventSerializer";
import { TransformationStateSerializer } from "../../serialization/items/transformationStateSerializer";
import { VariableSerializer } from "../../serialization/items/variableSerializer";
import type { NodeSource } from "../../serialization/serializer";
import { QeltTexture } from "../../textures/qeltTexture";
import { Sound } from "../../textures/sound";
import { getReportHooks } from "../reportHooks";
import type { StoredItem } from "../storedItem";

/** Each serializer states the form of its own nodes. */
export interface ItemSource extends Required<NodeSource<never>> {
  /**
   * Matched to the node's own list by position, so a binary that could not be had leaves undefined
   * in its place. Closing such a gap would shift the buffers behind it, and stored indexes would
   * then pick the wrong one.
   */
  readonly binaryDependencies: readonly (ArrayBuffer | undefined)[];
  /** Of the whole load. */
  readonly eventVariables: EventVariableRegistry;
}

/** A kind of node that becomes one entry of a flat library. An entry that the scene already has is not read again. */
export interface ItemKind<Item extends StoredItem = StoredItem> {
  /**
   * Serves as the right-hand side of `instanceof` checks. The `never[]` parameters with `abstract`
   * let it accept a class whatever its constructor takes, and forbid calling it to make an item.
   */
  readonly Class: abstract new (...args: never[]) => Item;
  /**
   * May give null or undefined instead of an item, so a caller has to check before passing the
   * result to `add`.
   */
  read(source: ItemSource, library: SceneLibrary): Item | null | undefined;
  /**
   * Written as a method on purpose of typing: TypeScript compares method parameters loosely, which
   * lets a kind of one specific item stand in the map as a kind of `StoredItem`. The compiler
   * therefore does not stop an item from reaching the `add` of another kind; the caller must keep
   * `read` and `add` of the same entry together.
   */
  add(item: Item, library: SceneLibrary): unknown;
}

/**
 * `Item` is inferred from the class, which checks that reader and adder agree on it. The return
 * type then drops it, so that entries of different items fit into one map.
 */
const kind = <Item extends StoredItem>(
  Class: ItemKind<Item>["Class"],
  read: ItemKind<Item>["read"],
  add: ItemKind<Item>["add"],
): ItemKind => ({ Class, read, add });

/**
 * Both interaction formats produce the same `Interaction` class and go to the same collection;
 * they differ just in the serializer that is closed over here. The load's event variable registry
 * is passed along, so interactions of one load share it.
 */
const interactionKind = (serializer: InteractionSerializer | LegacyInteractionSerializer) =>
  kind(
    Interaction,
    ({ id, node, nodeDependencies, instanceId, eventVariables }) =>
      serializer.deserialize(id, node, nodeDependencies, instanceId, eventVariables),
    (interaction, library) => library.interactions.add(interaction),
  );

/** The serializers of the kinds outside the registry that take part in the reference pass. */
export const INTERACTION_SERIALIZERS = new Map<NodeType, InteractionSerializer | LegacyInteractionSerializer>(
  [
    [NodeType.INTERACTION, new InteractionSerializer()],
    [NodeType.INTERACTION_DEPRECATED, new LegacyInteractionSerializer()],
  ],
);

/**
 * The interaction entries are derived from `INTERACTION_SERIALIZERS`, so a format added there
 * appears here as well. That map and `interactionKind` must stay above this one, since both are
 * used while the module is being evaluated.
 */
export const ITEM_KINDS: ReadonlyMap<NodeType, ItemKind> = new Map([
  ...[...INTERACTION_SERIALIZERS].map(([type, serializer]) => [type, interactionKind(serializer)] as const),
  [
    NodeType.INTERACTION_GROUP,
    kind(
      InteractionGroup,
      ({ id, node, instanceId }) => new InteractionGroupSerializer().deserialize(id, node, instanceId),
      (group, library) => library.interactions.addGroup(group),
    ),
  ],
  [
    NodeType.TEXTURE,
    kind(
      QeltTexture,
      (source, library) => new TextureSerializer(getReportHooks(library)).deserialize(source),
      (texture, library) => library.textures.add(texture),
    ),
  ],
  [
    NodeType.ANIMATION,
    kind(
      Animation,
      ({ id, node, nodeDependencies, binaryDependencies, instanceId }) =>
        new AnimationSerializer().deserialize(id, node, nodeDependencies, binaryDependencies, instanceId),
      (animation, library) => library.animations.add(animation),
    ),
  ],
  [
    NodeType.SELECTION,
    kind(
      PluginSelection,
      (source) => new PluginSelectionSerializer().deserialize(source),
      (selection, library) => library.pluginSelections.add(selection),
    ),
  ],
  [
    NodeType.TRANSFORMATION_STATE,
    kind(
      TransformationState,
      (source) => new TransformationStateSerializer().deserialize(source),
      (state, library) => library.transformationStates.add(state),
    ),
  ],
  [
    NodeType.GEOMETRY_UV1_DATA,
    kind(
      GeometryUV1Data,
      (source) => new GeometryUV1DataSerializer().deserialize(source),
      (data, library) => library.uv1Library.add(data),
    ),
  ],
  [
    NodeType.SOUND,
    kind(
      Sound,
      (source) => new SoundSerializer().deserialize(source),
      (sound, library) => library.soundLibrary.add(sound),
    ),
  ],
  [
    NodeType.EVENT_API,
    kind(
      QeltEvent,
      (source) => new QeltEventSerializer().deserialize(source),
      (event, library) => library.qeltEventLibrary.add(event),
    ),
  ],
  [
    NodeType.DATASET,
    kind(
      DataSet,
      (source) => new DataSetSerializer().deserialize(source),
      (dataSet, library) => library.dataSetLibrary.add(dataSet),
    ),
  ],
  [
    NodeType.VARIABLE,
    kind(
      Variable,
      (source) => new VariableSerializer().deserialize(source),
      (variable, library) => library.variableLibrary.add(variable),
    ),
  ],
]);
