import { QeltEvent } from "../core/model/qeltEvent";
import type { Signal } from "../core/signal";
import type { Recorder } from "../core/undoRedo";
import { DataSet } from "../expressions/dataSet";
import { Variable } from "../expressions/variable";
import { Animation } from "../interactions/animation/animation";
import { Interaction } from "../interactions/model/interaction";
import { InteractionGroup } from "../interactions/model/interactionGroup";
import { TransformationState } from "../interactions/transitions/transformationState";
import type { StoredItem } from "../loading/storedItem";
import { MaterialInterface } from "../materials/materialInterface";
import { PluginSelection } from "../scene/selection/pluginSelection";
import { QeltTexture } from "../textures/qeltTexture";
import { Sound } from "../textures/sound";
import { GeometryUV1Data } from "./collections/geometryUV1Data";
import { dropSelection } from "./edits/objectReferences";
import type { SceneLibrary } from "./sceneLibrary";

interface Collection<Item> {
  getAll(): Item[];
  getById(id: string): unknown;
  add(item: Item | null | undefined): unknown;
  remove(item: Item | null | undefined, undoredo: Recorder): unknown;
}

export type ItemSignals<Item> = readonly [added: Signal<Item>, removed: Signal<Item>];

/** How a scene keeps the items of one kind. */
interface Keeping<Item> {
  getCollection(library: SceneLibrary): Collection<Item>;
  /** What a save writes. Items that are in use count even when their collection has lost them. */
  getUsed(library: SceneLibrary): Item[];
  /** Null for items that no tracker follows. */
  readonly getSignals: ((library: SceneLibrary) => ItemSignals<Item>) | null;
  /** Drops the references to a removed item; the scene's actions would keep it otherwise. */
  release(library: SceneLibrary, item: Item, undoredo: Recorder): void;
}

/** For items that nothing refers to, and for those whose references are dropped where they are removed or disposed. */
const releasedElsewhere = (): void => {};

export interface ItemKindRow<Item extends StoredItem = StoredItem> extends Keeping<Item> {
  readonly Class: abstract new (...args: never[]) => Item;
}

const kind = <Item extends StoredItem, Row extends Keeping<Item>>(
  Class: ItemKindRow<Item>["Class"],
  row: Row,
) => ({ Class, ...row });

/**
 * The kinds of items that a scene keeps beside its objects and its user interface. Each item is stored as a node. The
 * kinds' names are part of others, such as `bindAnimation` and `shouldSaveAnimationNode`.
 */
export const ITEM_KINDS = {
  Animation: kind(Animation, {
    getCollection: ({ animations }) => animations,
    // Actions may play an animation whose objects are gone, and one without keys is still to be filled.
    getUsed(library) {
      const played = library.interactions.getAllInteractedObjects().animations;
      const used = new Set([...library.getAllUsedAnimations(), ...played]);
      return library.animations.getAll().filter((animation) => used.has(animation) || animation.isEmpty());
    },
    getSignals: ({ animations }) => [animations.sigAnimationAdded, animations.sigAnimationRemoved],
    release: ({ interactions }, animation, undoredo) =>
      interactions.removeAnimationFromAll(animation, undoredo),
  }),
  /** Groups come and go with their interactions. */
  InteractionGroup: kind(InteractionGroup, {
    getCollection: ({ interactions }) => ({
      getAll: () => interactions.getAllGroups(),
      getById: (id) => interactions.getGroup(id),
      add: (group) => interactions.addGroup(group),
      remove: (group: InteractionGroup, undoredo) => interactions.removeGroup(undoredo, group),
    }),
    getUsed: ({ interactions }) => interactions.getAllGroups(),
    getSignals: null,
    release: releasedElsewhere,
  }),
  Interaction: kind(Interaction, {
    getCollection: ({ interactions }) => interactions,
    getUsed: (library) => library.getAllUsedInteractions(),
    getSignals: ({ interactions }) => [interactions.sigInteractionAdded, interactions.sigInteractionRemoved],
    release: releasedElsewhere,
  }),
  PluginSelection: kind(PluginSelection, {
    getCollection: ({ pluginSelections }) => pluginSelections,
    getUsed: (library) => library.getAllUsedPluginSelections(),
    getSignals: ({ pluginSelections }) => [
      pluginSelections.sigSelectionAdded,
      pluginSelections.sigSelectionRemoved,
    ],
    release: dropSelection,
  }),
  TransformationState: kind(TransformationState, {
    getCollection: ({ transformationStates }) => transformationStates,
    getUsed: (library) => library.getAllUsedTransformationStates(),
    getSignals: ({ transformationStates }) => [
      transformationStates.sigTransformationStateAdded,
      transformationStates.sigTransformationStateRemoved,
    ],
    release: ({ interactions }, state, undoredo) => interactions.removeTransformationFromAll(state, undoredo),
  }),
  Material: kind(MaterialInterface, {
    getCollection: ({ materials }) => materials,
    getUsed: (library) => library.getAllUsedMaterials(),
    getSignals: ({ materials }) => [materials.sigMaterialAdded, materials.sigMaterialRemoved],
    release: releasedElsewhere,
  }),
  Texture: kind(QeltTexture, {
    getCollection: ({ textures }) => textures,
    getUsed: (library) => library.getAllUsedTextures(),
    getSignals: ({ textures }) => [textures.sigTextureAdded, textures.sigTextureRemoved],
    release: releasedElsewhere,
  }),
  GeometryUV1Data: kind(GeometryUV1Data, {
    getCollection: ({ uv1Library }) => uv1Library,
    getUsed: (library) => library.getAllUsedGeometryUV1Data(),
    getSignals: ({ uv1Library }) => [
      uv1Library.sigGeometryUV1DataAdded,
      uv1Library.sigGeometryUV1DataRemoved,
    ],
    release: releasedElsewhere,
  }),
  /** Sounds never change. `connectChangesTracker` waits for their disposal. */
  Sound: kind(Sound, {
    getCollection: ({ soundLibrary }) => soundLibrary,
    getUsed: (library) => library.getAllUsedSounds(),
    getSignals: null,
    release: releasedElsewhere,
  }),
  QeltEvent: kind(QeltEvent, {
    getCollection: ({ qeltEventLibrary }) => qeltEventLibrary,
    getUsed: (library) => library.getAllUsedAPIEvents(),
    getSignals: ({ qeltEventLibrary }) => [qeltEventLibrary.sigEventAdded, qeltEventLibrary.sigEventRemoved],
    release: ({ interactions }, event, undoredo) => interactions.removeEventFromAll(event, undoredo),
  }),
  Variable: kind(Variable, {
    getCollection: ({ variableLibrary }) => variableLibrary,
    getUsed: (library) => library.getAllUsedVariables(),
    getSignals: ({ variableLibrary }) => [variableLibrary.sigAdd, variableLibrary.sigRemove],
    release({ interactions, uiLibrary, variableLibrary }, variable, undoredo) {
      if (variableLibrary.isMoving) return;
      interactions.removeVariableFromAll(variable, undoredo);
      uiLibrary.removeReference(variable, undoredo);
    },
  }),
  DataSet: kind(DataSet, {
    getCollection: ({ dataSetLibrary }) => dataSetLibrary,
    getUsed: (library) => library.getAllUsedDataSets(),
    getSignals: ({ dataSetLibrary }) => [dataSetLibrary.sigAdd, dataSetLibrary.sigRemove],
    release: releasedElsewhere,
  }),
};

type Kinds = typeof ITEM_KINDS;
export type ItemKind = keyof Kinds;
export type ItemOf<Kind extends ItemKind> = InstanceType<Kinds[Kind]["Class"]>;
/** The kinds whose changes a tracker reports. */
export type TrackedKind = {
  [Kind in ItemKind]: Kinds[Kind]["getSignals"] extends null ? never : Kind;
}[ItemKind];

export const ITEM_KIND_NAMES = Object.keys(ITEM_KINDS) as ItemKind[];
