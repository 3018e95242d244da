import type { LibraryObject } from "../../core/model/libraryObject";
import type { ObjectNode } from "../../core/model/objectNode";
import { type QeltEvent, QeltEventChangeType } from "../../core/model/qeltEvent";
import { Signal } from "../../core/signal";
import { type DataSet, DataSetChangeType } from "../../expressions/dataSet";
import { type Variable, VariableChangeType } from "../../expressions/variable";
import { MaterialChangeType } from "../../materials/materialEnums";
import type { MaterialChange } from "../../materials/materialInterface";
import type { PluginChange } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { type TextureChange, TextureChangeType } from "../../textures/qeltTexture";
import type { UIChange } from "../../ui/model/userInterface";
import { UIChangeType } from "../../ui/model/vocabulary";
import { type ChangeOf, LibraryChangeListener } from "./libraryChangeListener";
import type { SaveSpec } from "./saveSpec";

/** The sets in which a stored id of each kind is kept: that of its node, then that of its binaries. */
const SETS_BY_KIND = {
  libraryObjectIds: ["nodes", "geometries"],
  userInterfaceIds: ["nodes", "userInterfaceBinaries"],
  materialIds: ["materials"],
  textureIds: ["textures", "textureBinaries"],
  animationIds: ["animations"],
  interactionIds: ["interactions"],
  pluginSelectionIds: ["selections"],
  soundIds: ["sounds"],
  transformationStateIds: ["transformationStates"],
  geometryUV1DataIds: ["uv1Data"],
  qeltEventIds: ["events"],
  variableIds: ["variables"],
  dataSetIds: ["dataSets"],
} as const;

type Kind = keyof typeof SETS_BY_KIND;
type SetName = (typeof SETS_BY_KIND)[Kind][number];
type Change = { readonly self: Pick<LibraryObject, "databaseId"> };

export type NodeIdsByKind = { readonly [K in Kind]?: readonly string[] };

const KINDS = Object.keys(SETS_BY_KIND) as Kind[];
const SET_NAMES: readonly SetName[] = Object.values(SETS_BY_KIND).flat();
const SETS_MARKED_BY_ID: readonly SetName[] = [
  "nodes",
  "geometries",
  "materials",
  "textures",
  "textureBinaries",
];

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
  private readonly unchanged = Object.fromEntries(SET_NAMES.map((name) => [name, new Set()])) as Record<
    SetName,
    Set<string>
  >;

  readonly shouldSaveModelNode = this.isDirtyIn("nodes");
  readonly shouldSaveAnimationNode = this.isDirtyIn("animations");
  readonly shouldSaveTransformationStateNode = this.isDirtyIn("transformationStates");
  readonly shouldSaveInteractionNode = this.isDirtyIn("interactions");
  readonly shouldSaveInteractionGroupNode = () => true;
  readonly shouldSavePluginSelectionNode = this.isDirtyIn("selections");
  readonly shouldSaveSoundNode = this.isDirtyIn("sounds");
  readonly shouldSaveQeltEventNode = this.isDirtyIn("events");
  readonly shouldSaveVariableNode = this.isDirtyIn("variables");
  readonly shouldSaveGeometryUV1DataNode = this.isDirtyIn("uv1Data");
  readonly shouldSaveMaterialNode = this.isDirtyIn("materials");
  readonly shouldSaveDataSetNode = this.isDirtyIn("dataSets");
  readonly shouldSaveTextureNode = this.isDirtyIn("textures");
  readonly isNodeGeometryDirty = this.isDirtyIn("geometries");
  readonly isNodeUserInterfaceDirty = this.isDirtyIn("userInterfaceBinaries");
  readonly isTextureBinaryDirty = this.isDirtyIn("textureBinaries");

  onNodeGeometrySaved(id: string): void {
    this.unchanged.geometries.add(id);
  }

  onNodeUserInterfaceSaved(id: string): void {
    this.unchanged.userInterfaceBinaries.add(id);
  }

  onTextureBinarySaved(id: string): void {
    this.unchanged.textureBinaries.add(id);
  }

  /** Whether anything has changed since `resetAll`. */
  getShouldSave(): boolean {
    return this.shouldSave;
  }

  setShouldSave(shouldSave: boolean): void {
    this.shouldSave = shouldSave;
    this.sigShouldSave.emit(shouldSave);
  }

  /** Declares exactly these nodes stored. */
  resetAll(ids: NodeIdsByKind): void {
    this.setShouldSave(false);
    this.clearSets();
    this.markPayloadNodesSaved(ids);
  }

  markPayloadNodesSaved(ids: NodeIdsByKind): void {
    for (const kind of KINDS) {
      for (const name of SETS_BY_KIND[kind]) for (const id of ids[kind] ?? []) this.unchanged[name].add(id);
    }
  }

  hasAnyDirtyLiveNodes(ids: NodeIdsByKind): boolean {
    return KINDS.some((kind) => ids[kind]?.some(this.isDirtyIn(SETS_BY_KIND[kind][0])));
  }

  markAllDirty(): void {
    this.setShouldSave(true);
    this.clearSets();
  }

  /** For objects, elements, materials and textures. */
  markNodesDirty(ids: readonly string[]): void {
    if (ids.length === 0) return;
    this.setShouldSave(true);
    for (const name of SETS_MARKED_BY_ID) for (const id of ids) this.unchanged[name].delete(id);
  }

  isCommentChange(type: PluginChangeType | null): boolean {
    return type === COMMENT_ADD || type === COMMENT_UPDATE || type === COMMENT_REMOVE;
  }

  /** A snapshot that is bound to nothing. */
  clone(): ChangesTracker {
    const clone = new ChangesTracker();
    for (const name of SET_NAMES) clone.unchanged[name] = new Set(this.unchanged[name]);
    clone.shouldSave = this.shouldSave;
    clone.saveResizedTextures = this.saveResizedTextures;
    clone.pausedListening = this.pausedListening;
    return clone;
  }

  protected override loCb({ self, type, data }: PluginChange): void {
    const isPacking = (data as { internalPackingFlip?: boolean } | null | undefined)?.internalPackingFlip;
    if (type === APPEARANCE || this.isCommentChange(type)) return;
    if (isPacking && (type === TEXTURE_PROJECTION || type === GEOMETRY)) return;
    this.markWithAncestors(self);
    if (type === GEOMETRY || type === ADD || type === SETTINGS_BINARY)
      this.unchanged.geometries.delete(self.databaseId);
  }

  protected override uiCb({ self, type }: UIChange): void {
    this.markWithAncestors(self);
    for (const child of self.children) this.unchanged.nodes.delete(child.databaseId);
    if (type === UIChangeType.ADD || type === UIChangeType.SETTINGS_BINARY) {
      this.unchanged.userInterfaceBinaries.delete(self.databaseId);
    }
  }

  protected override materialCb(change: MaterialChange): void {
    if (change.type !== MaterialChangeType.APPEARANCE) this.mark("materials", change);
  }

  protected override textureCb(change: TextureChange): void {
    const { self, type } = change;
    if (type === TextureChangeType.FRAME) return;
    this.mark("textures", change);
    if (
      type === TextureChangeType.ADD ||
      type === TextureChangeType.BINARY ||
      type === TextureChangeType.SETTINGS
    ) {
      this.unchanged.textureBinaries.delete(self.databaseId);
    }
  }

  protected override animationCb(change: Change): void {
    this.mark("animations", change);
  }

  protected override interactionCb(change: Change): void {
    this.mark("interactions", change);
  }

  protected override pluginSelectionCb(change: Change): void {
    this.mark("selections", change);
  }

  protected override transformationStateCb(change: Change): void {
    this.mark("transformationStates", change);
  }

  protected override geometryUV1DataCb(change: Change): void {
    this.mark("uv1Data", change);
  }

  protected override qeltEventCb(change: ChangeOf<QeltEvent>): void {
    if (change.type !== QeltEventChangeType.TRIGGERED_EVENT) this.mark("events", change);
  }

  protected override variableCb(change: ChangeOf<Variable>): void {
    if (change.type !== VariableChangeType.VALUE_CHANGE) this.mark("variables", change);
  }

  protected override dataSetCb(change: ChangeOf<DataSet>): void {
    if (change.type !== DataSetChangeType.VALUE_CHANGE) this.mark("dataSets", change);
  }

  private isDirtyIn(name: SetName): (id: string) => boolean {
    return (id) => !this.unchanged[name].has(id);
  }

  private clearSets(): void {
    for (const name of SET_NAMES) this.unchanged[name].clear();
  }

  private mark(name: SetName, { self }: Change): void {
    this.unchanged[name].delete(self.databaseId);
    this.setShouldSave(true);
  }

  private markWithAncestors(self: ObjectNode): void {
    self.forEachParent((parent) => this.unchanged.nodes.delete(parent.databaseId));
    this.mark("nodes", { self });
  }
}
