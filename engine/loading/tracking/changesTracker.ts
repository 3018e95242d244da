/*
 * Keeps, for each kind of stored data, the ids declared stored and unchanged since, and answers a
 * save's questions from them: an id missing from its set is written. The inherited change
 * callbacks take ids out and raise a flag that `sigShouldSave` announces, while the saved hooks
 * and `markPayloadNodesSaved` put ids in. A node and its binary are tracked apart, so a moved
 * object need not write its geometry again. Binding an item reports it as added and so makes it
 * dirty; `resetAll` therefore has to come after a library is bound, unless listening was paused.
 */
import type { LibraryObject } from "../../core/model/libraryObject";
import type { ObjectNode } from "../../core/model/objectNode";
import { type QeltEvent, QeltEventChangeType } from "../../core/model/qeltEvent";
import { Signal } from "../../core/signal";
import { getOrAdd } from "../../core/values/getOrAdd";
import { type DataSet, DataSetChangeType } from "../../expressions/dataSet";
import { type Variable, VariableChangeType } from "../../expressions/variable";
import type { ItemKind } from "../../library/itemKinds";
import { MaterialChangeType } from "../../materials/materialEnums";
import type { MaterialChange } from "../../materials/materialInterface";
import type { PluginChange } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { type TextureChange, TextureChangeType } from "../../textures/qeltTexture";
import type { UIChange } from "../../ui/model/userInterface";
import { UIChangeType } from "../../ui/model/vocabulary";
import { type ChangeOf, LibraryChangeListener } from "./libraryChangeListener";
import type { SaveSpec } from "./saveSpec";

/** Interaction groups have no list, since every save writes them. */
type ListName =
  "libraryObjectIds" | "userInterfaceIds" | `${Uncapitalize<Exclude<ItemKind, "InteractionGroup">>}Ids`;

export type NodeIdsByKind = { readonly [List in ListName]?: readonly string[] };

type SetName = ListName | "nodeIds" | "geometryIds" | "userInterfaceBinaryIds" | "textureBinaryIds";
type Change = { readonly self: Pick<LibraryObject, "databaseId"> };

/** Where ids are kept that don't simply make a set of their own: those of the nodes, then those of their binaries. */
const SETS_OF_LISTS: { readonly [List in ListName]?: readonly SetName[] } = {
  libraryObjectIds: ["nodeIds", "geometryIds"],
  userInterfaceIds: ["nodeIds", "userInterfaceBinaryIds"],
  textureIds: ["textureIds", "textureBinaryIds"],
};
/**
 * A caller of `markNodesDirty` gives ids without their kind, so each id is taken out of all these
 * sets; where it isn't present, that does nothing.
 */
const SETS_MARKED_BY_ID: readonly SetName[] = [
  "nodeIds",
  "geometryIds",
  "materialIds",
  "textureIds",
  "textureBinaryIds",
];

function listSets(ids: NodeIdsByKind) {
  const lists = Object.entries(ids) as [ListName, readonly string[] | undefined][];
  // A list without an entry in the table names its own set, so `soundIds` fills `soundIds`, while
  // `userInterfaceIds` fills both `nodeIds` and `userInterfaceBinaryIds`. A list given as
  // undefined counts as empty.
  return lists.map(([list, ids = []]) => ({ sets: SETS_OF_LISTS[list] ?? [list], ids }));
}

const {
  ADD,
  APPEARANCE,
  COMMENT_ADD,
  COMMENT_REMOVE,
  COMMENT_UPDATE,
  GEOMETRY,
  SETTINGS_BINARY,
  TEXTURE_PROJECTION,
} = PluginChangeType;

/** A save spec that skips what hasn't changed since it was declared stored. At first everything counts as changed. */
export class ChangesTracker extends LibraryChangeListener implements SaveSpec {
  readonly sigShouldSave = new Signal<boolean>();
  saveResizedTextures = false;
  private shouldSave = false;
  /**
   * An id that is absent, or whose whole set is absent, is dirty. New and unknown ids therefore
   * get saved without being registered first.
   */
  private readonly unchanged = new Map<SetName, Set<string>>();
  /**
   * The link each data set had at its last reported change. Weak keys let a removed data set be
   * collected.
   */
  private readonly links = new WeakMap<DataSet, string | undefined>();

  /**
   * Each of these predicates looks its set up when called, so it can be created once here and
   * still follows later marks and clears.
   */
  readonly shouldSaveModelNode = this.isDirtyIn("nodeIds");
  readonly shouldSaveAnimationNode = this.isDirtyIn("animationIds");
  readonly shouldSaveTransformationStateNode = this.isDirtyIn("transformationStateIds");
  readonly shouldSaveInteractionNode = this.isDirtyIn("interactionIds");
  readonly shouldSaveInteractionGroupNode = () => true;
  readonly shouldSavePluginSelectionNode = this.isDirtyIn("pluginSelectionIds");
  readonly shouldSaveSoundNode = this.isDirtyIn("soundIds");
  readonly shouldSaveQeltEventNode = this.isDirtyIn("qeltEventIds");
  readonly shouldSaveVariableNode = this.isDirtyIn("variableIds");
  readonly shouldSaveGeometryUV1DataNode = this.isDirtyIn("geometryUV1DataIds");
  readonly shouldSaveMaterialNode = this.isDirtyIn("materialIds");
  readonly shouldSaveDataSetNode = this.isDirtyIn("dataSetIds");
  readonly shouldSaveTextureNode = this.isDirtyIn("textureIds");

  readonly isNodeGeometryDirty = this.isDirtyIn("geometryIds");
  readonly isNodeUserInterfaceDirty = this.isDirtyIn("userInterfaceBinaryIds");
  readonly isTextureBinaryDirty = this.isDirtyIn("textureBinaryIds");

  protected override readonly animationCb = this.marks("animationIds");
  protected override readonly interactionCb = this.marks("interactionIds");
  protected override readonly pluginSelectionCb = this.marks("pluginSelectionIds");
  protected override readonly transformationStateCb = this.marks("transformationStateIds");
  protected override readonly geometryUV1DataCb = this.marks("geometryUV1DataIds");

  /**
   * Covers the binary alone: a dirty node stays dirty until `markPayloadNodesSaved` or `resetAll`
   * names it.
   */
  onNodeGeometrySaved(id: string): void {
    this.addUnchanged("geometryIds", id);
  }

  onNodeUserInterfaceSaved(id: string): void {
    this.addUnchanged("userInterfaceBinaryIds", id);
  }

  onTextureBinarySaved(id: string): void {
    this.addUnchanged("textureBinaryIds", id);
  }

  /** Whether anything has changed since `resetAll`. */
  getShouldSave(): boolean {
    return this.shouldSave;
  }

  /**
   * Emits on every call, even when the value is the same as before.
   */
  setShouldSave(shouldSave: boolean): void {
    this.shouldSave = shouldSave;
    this.sigShouldSave.emit(shouldSave);
  }

  /** Declares exactly these nodes stored. */
  resetAll(ids: NodeIdsByKind): void {
    this.setShouldSave(false);
    this.unchanged.clear();
    this.markPayloadNodesSaved(ids);
  }

  /**
   * Adds to what is already stored and leaves the save flag as it is, unlike `resetAll`.
   */
  markPayloadNodesSaved(ids: NodeIdsByKind): void {
    for (const { sets, ids: saved } of listSets(ids)) {
      for (const set of sets) for (const id of saved) this.addUnchanged(set, id);
    }
  }

  hasAnyDirtyLiveNodes(ids: NodeIdsByKind): boolean {
    // The first set is enough, since the callbacks that make a binary dirty also make its node
    // dirty.
    return listSets(ids).some(({ sets, ids: live }) => live.some(this.isDirtyIn(sets[0])));
  }

  markAllDirty(): void {
    this.setShouldSave(true);
    this.unchanged.clear();
  }

  /** For objects, elements, materials and textures. */
  markNodesDirty(ids: readonly string[]): void {
    if (ids.length === 0) return;
    this.setShouldSave(true);
    for (const set of SETS_MARKED_BY_ID) for (const id of ids) this.removeUnchanged(set, id);
  }

  isCommentChange(type: PluginChangeType | null): boolean {
    return type === COMMENT_ADD || type === COMMENT_UPDATE || type === COMMENT_REMOVE;
  }

  /** A snapshot that is bound to nothing. */
  clone(): ChangesTracker {
    const clone = new ChangesTracker();
    // The sets are copied, so marks made on either tracker don't show in the other. The flag is
    // assigned directly, without a signal.
    for (const [name, ids] of this.unchanged) clone.unchanged.set(name, new Set(ids));
    clone.shouldSave = this.shouldSave;
    clone.saveResizedTextures = this.saveResizedTextures;
    clone.pausedListening = this.pausedListening;
    return clone;
  }

  protected override loCb({ self, type, data }: PluginChange): void {
    const isPacking = (data as { internalPackingFlip?: boolean } | null | undefined)?.internalPackingFlip;
    // Both returns come before any mark, so these changes neither dirty a node nor ask for a save.
    // A packing flip is skipped just for the two types it is tested with; under other types it
    // counts like any change.
    if (type === APPEARANCE || this.isCommentChange(type)) return;
    if (isPacking && (type === TEXTURE_PROJECTION || type === GEOMETRY)) return;
    this.markWithAncestors(self);
    // Other types, such as a move, rewrite the node and keep the stored geometry.
    if (type === GEOMETRY || type === ADD || type === SETTINGS_BINARY)
      this.removeUnchanged("geometryIds", self.databaseId);
  }

  protected override uiCb({ self, type }: UIChange): void {
    this.markWithAncestors(self);
    // Direct children are written again with their parent, though their binaries stay as they
    // were.
    for (const child of self.children) this.removeUnchanged("nodeIds", child.databaseId);
    if (type === UIChangeType.ADD || type === UIChangeType.SETTINGS_BINARY) {
      this.removeUnchanged("userInterfaceBinaryIds", self.databaseId);
    }
  }

  protected override materialCb(change: MaterialChange): void {
    if (change.type !== MaterialChangeType.APPEARANCE) this.mark("materialIds", change);
  }

  protected override textureCb(change: TextureChange): void {
    const { self, type } = change;
    if (type === TextureChangeType.FRAME) return;
    this.mark("textureIds", change);
    if (
      type === TextureChangeType.ADD ||
      type === TextureChangeType.BINARY ||
      type === TextureChangeType.SETTINGS
    ) {
      this.removeUnchanged("textureBinaryIds", self.databaseId);
    }
  }

  protected override qeltEventCb(change: ChangeOf<QeltEvent>): void {
    if (change.type !== QeltEventChangeType.TRIGGERED_EVENT) this.mark("qeltEventIds", change);
  }

  protected override variableCb(change: ChangeOf<Variable>): void {
    if (change.type !== VariableChangeType.VALUE_CHANGE) this.mark("variableIds", change);
  }

  /** A linked table is read again with every load, and only its link is stored. A new link is reported with its table. */
  protected override dataSetCb(change: ChangeOf<DataSet>): void {
    const { self, type } = change;
    const link = self.getLink();
    // With link A recorded, a value change that still shows A is a reload and is skipped; one that
    // shows B is marked. Without a link the values themselves are the data, so each change counts.
    // The former link has to be read before the next line replaces it.
    const isRead = type === DataSetChangeType.VALUE_CHANGE && link && link === this.links.get(self);
    this.links.set(self, link);
    if (!isRead) this.mark("dataSetIds", change);
  }

  private isDirtyIn(set: SetName): (id: string) => boolean {
    return (id) => !this.unchanged.get(set)?.has(id);
  }

  private addUnchanged(set: SetName, id: string): void {
    getOrAdd(this.unchanged, set, () => new Set()).add(id);
  }

  private removeUnchanged(set: SetName, id: string): void {
    this.unchanged.get(set)?.delete(id);
  }

  private marks(set: SetName): (change: Change) => void {
    return (change) => this.mark(set, change);
  }

  private mark(set: SetName, { self }: Change): void {
    // Removed before the signal goes out, so a listener that asks about this id already finds it
    // dirty.
    this.removeUnchanged(set, self.databaseId);
    this.setShouldSave(true);
  }

  private markWithAncestors(self: ObjectNode): void {
    // Ancestors have just their nodes written again; their geometry entries are untouched.
    self.forEachParent((parent) => this.removeUnchanged("nodeIds", parent.databaseId));
    this.mark("nodeIds", { self });
  }
}
