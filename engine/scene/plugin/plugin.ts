import type { Recorder } from "../../core/undoRedo";

// Plugin is one class, which object kinds everywhere override. Its members are short: a longer body is a function in the
// file of its concern, such as pluginTransform.ts, and takes the object. This file imports values from those; they import
// Plugin as a type only, and distinguish kinds by `getType()`. Geometry, materials and textures never import values from
// engine/scene. The fields are public for those functions; other code uses the operations, which emit changes.

import { SettingsType } from "../../core/enums";
import type { SceneBudget } from "../../core/limits/sceneBudget";
import { type Box3, Euler, Matrix4, Quaternion, type Vector3, type Vector4 } from "../../core/math";
import type { ChangeRecord } from "../../core/model/changeRecord";
import type { BakedShape, GeometryBake } from "../../core/model/geometryBake";
import type { LibraryObject } from "../../core/model/libraryObject";
import { ObjectNode, type RecursionType } from "../../core/model/objectNode";
import type { Credits } from "../../core/settings/credits";
import { Signal } from "../../core/signal";
import type { UndoRedo } from "../../core/undoRedo";
import type { Expression } from "../../expressions/expression";
import { EXPRESSION_ENTITY_TYPE } from "../../expressions/expressionEntity";
import type { ExpressionValue } from "../../expressions/expressionValue";
import type { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { type ExpressionInterpreter, NO_SCENE } from "../../expressions/language/interpreter";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { MaterialAssignable } from "../../materials/materialAssignable";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { QeltFont } from "../../ui/model/qeltFont";
import type { Selectable } from "../handles/selectable";
import { removeScale } from "../removeScale";
import type { ReflectionSelection, RenderCollector, RenderSceneOptions, UV1Library } from "../sceneServices";
import { NO_UVS, type UnwrappedUVs } from "../uvProjection/uv0Packing";
import * as uv0 from "../uvProjection/uv0Projection";
import type { ExportObjectData } from "./exportObjectData";
import * as bakes from "./pluginBakes";
import * as comments from "./pluginComments";
import { PluginChangeType } from "./pluginEnums";
import * as materials from "./pluginMaterials";
import * as matrices from "./pluginMatrices";
import * as pivot from "./pluginPivot";
import type { PluginSettings } from "./pluginSettings";
import * as states from "./pluginStates";
import * as transform from "./pluginTransform";
import * as tree from "./pluginTree";
import { State, type StateValue } from "./state";
import { EULER, getVector, POSITION, readVector, SCALE } from "./transformVectors";

/** `data` depends on the type. A record without a type says that `self` was attached or detached. */
export type PluginChange = ChangeRecord<Plugin, PluginChangeType | null>;

/** A failure of an object's asynchronous work, with a message for the user. */
export interface PluginError {
  readonly self: Plugin;
  readonly text: string;
  readonly error?: unknown;
}

type Material = MaterialInterface | null;
type NodeVisitor = (node: ObjectNode) => void;
type NodeTest = (node: ObjectNode) => boolean;

const { TRANSFORM, SETTINGS } = PluginChangeType;

/**
 * The base of every 3D scene object. Kinds that always have settings pass them to the constructor and leave `null` out of
 * their type.
 */
export abstract class Plugin<
  Settings extends PluginSettings | null = PluginSettings | null,
> extends ObjectNode<PluginChange> {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.OBJECT_3D;

  declare parent: Plugin | null;
  declare children: Plugin[];
  /** The changes of all descendants. */
  readonly sigChildChange = new Signal<PluginChange>();
  /** Only kinds whose work can fail have one. */
  readonly sigError: Signal<PluginError> | null = null;

  visible = true;
  locked = false;
  turnedOn = true;
  expanded = true;

  rotationType: transform.RotationType = transform.RotationType.EULER;
  /** Always in step with the Euler angles. */
  readonly quaternion = new Quaternion();
  ownPosition: ExpressionVector3 | null = null;
  ownEuler: ExpressionVector3 | null = null;
  ownScale: ExpressionVector3 | null = null;
  matrices: matrices.MatrixCache | null = null;
  hiddenTransformations: transform.HiddenTransformation | null = null;

  states: State[] = [];
  baseState: State | null = null;
  activeState: State | null = null;

  uv0Projection: uv0.UV0Projection | null = null;
  /** What the scene may copy for projections; null outside of one. */
  copiedFaces: SceneBudget | null = null;
  uv0UnwrappedUVs: UnwrappedUVs = NO_UVS;
  /** As `uv0UnwrappedUVs`, but not saved: packing makes them again. */
  uv0PackedUVs: UnwrappedUVs = NO_UVS;

  readonly comments: comments.ObjectComment[] = [];
  credits: readonly Credits[] = [];
  forkedFromID: string | null = null;
  highlightColor: Vector4 | null = null;
  highlightStrokeColor: Vector4 | null = null;

  /** That of the scene, for transform vectors that are created later. */
  interpreter = NO_SCENE;
  private pSettings = null as Settings;
  private ownMaterial: MaterialAssignable | null = null;

  /** Installs the settings, so their hooks run before the fields of subclasses exist. */
  constructor(
    databaseId?: string | null,
    public name = "",
    settings?: Settings,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
    this.settings = settings ?? null;
  }

  /** A new object of the kind with ids of its own, filled through `copy`. */
  abstract clone(): Plugin;
  /** Extends the box by the object's extent, which the matrix moves, and returns it. */
  abstract getBBox(box: Box3, matrix?: Matrix4): Box3;

  emitChange(type: PluginChangeType, data?: unknown): void {
    this.sigChange.emit({ self: this, type, data });
  }

  /** Resolves when the result of asynchronous work can be drawn, measured and baked. */
  async waitTillReady(_ignoreVisibility = false): Promise<void> {}

  /** Runs once for a new object, after it has got its children. */
  init(undoredo: Recorder): void {
    pivot.initPivot(this, undoredo);
  }

  // Expressions

  get derivationKeys(): readonly string[] {
    return states.DERIVATION_KEYS;
  }

  /** Creates none: a vector that has never left its default is left out. */
  getExpressions(): Expression[] {
    const expressions: Expression[] = [];
    if (this.ownPosition) expressions.push(...this.ownPosition.containers);
    if (this.ownEuler) expressions.push(...this.ownEuler.containers);
    if (this.ownScale) expressions.push(...this.ownScale.containers);
    return expressions;
  }

  setInterpreter(interpreter: ExpressionInterpreter): void {
    this.interpreter = interpreter;
    for (const expression of this.getExpressions()) expression.setInterpreter(interpreter);
  }

  setContext(context: ExpressionContext): this {
    for (const vector of [this.position, this.euler, this.scale]) vector.setContext(context);
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  deriveValueForExpression(key: string): ExpressionValue {
    return states.deriveValueForExpression(this, key);
  }

  // Settings

  get settings(): Settings {
    return this.pSettings;
  }

  /** Ignores null. */
  set settings(settings: Settings | null) {
    if (settings === null) return;
    this.pSettings?.sigChange.disconnect(this.changedSettingsCb, this);
    this.pSettings = settings;
    settings.sigChange.connect(this.changedSettingsCb, this);
    this.onSettingsNewInstance(settings);
    this.emitChange(SETTINGS, "instance");
  }

  changedSettingsCb(change: unknown): void {
    this.onSettingsChange(change);
    const isBinary = (change as { data?: unknown } | null | undefined)?.data === "binary";
    this.emitChange(isBinary ? PluginChangeType.SETTINGS_BINARY : SETTINGS);
  }

  onSettingsNewInstance(_settings: NonNullable<Settings>): void {}

  onSettingsChange(_change: unknown): void {}

  hasSettings(): boolean {
    return this.settings !== null;
  }

  /** A copy; pass it to `setSettings` to apply changes. */
  getSettings(): Settings {
    const copy = this.settings?.clone().setType(SettingsType.GET__DATA_TRANSFER);
    return (copy ?? null) as Settings;
  }

  setSettings(settings: NonNullable<Settings>): void {
    this.settings?.copy(settings);
  }

  /** Gives the object settings of its own, with the same content. */
  unlinkSettings(): void {
    this.settings = (this.settings?.clone() ?? null) as Settings;
  }

  linkSettings(settings: Settings | null): void {
    this.settings = settings;
    this.emitChange(SETTINGS);
  }

  /** For an object that is gone for good: what it shares with others would keep it in memory. */
  release(): void {
    this.settings?.sigChange.disconnect(this.changedSettingsCb, this);
  }

  // Name and flags

  getName(): string {
    return this.name;
  }

  setName(name: string): void {
    if (name === this.name) return;
    this.name = name;
    this.emitChange(PluginChangeType.NAME);
  }

  isVisible(): boolean {
    return this.visible;
  }

  setVisible(visible: boolean): void {
    if (visible === this.visible) return;
    this.visible = visible;
    this.emitChange(PluginChangeType.VISIBILITY);
  }

  /** Whether the object is visible. Its parent may return a different result for each child. */
  isEffectivelyVisible(_queryingChild?: Plugin | null): boolean {
    return this.visible && (this.parent === null || this.parent.isEffectivelyVisible(this));
  }

  isLocked(): boolean {
    return this.locked;
  }

  setLocked(locked = true): void {
    if (locked === this.locked) return;
    this.locked = locked;
    this.emitChange(PluginChangeType.LOCKED);
  }

  isTurnedOn(): boolean {
    return this.turnedOn;
  }

  /** Objects that can't be turned off ignore it. */
  setTurnedOn(turnedOn = true): void {
    if (!this.canBeTurnedOff() || turnedOn === this.turnedOn) return;
    this.turnedOn = turnedOn;
    this.emitChange(PluginChangeType.ON_OFF);
  }

  isExpanded(): boolean {
    return this.expanded;
  }

  setExpanded(expanded: boolean): void {
    if (expanded === this.expanded) return;
    this.expanded = expanded;
    this.emitChange(PluginChangeType.EXPAND);
  }

  // Capabilities

  /** Whether there is nothing to show. */
  isEmpty(): boolean {
    return false;
  }

  /** Whether the object can become a plain mesh object. */
  isBakable(): boolean {
    return false;
  }

  /** Whether the object has handles that modify its result. */
  hasModificators(): boolean {
    return false;
  }

  /** Whether the object makes geometry out of its children. */
  isGenerative(): boolean {
    return false;
  }

  canHaveMaterial(): boolean {
    return true;
  }

  canHaveTextureProjection(): boolean {
    return false;
  }

  canBeTurnedOff(): boolean {
    return false;
  }

  canResetPivot(): boolean {
    return true;
  }

  isGizmo(): boolean {
    return false;
  }

  isCameraHandle(): boolean {
    return false;
  }

  // Tree

  override getParent(): Plugin | null {
    return this.parent;
  }

  getRootParent(): Plugin {
    return this.parent?.getRootParent() ?? this;
  }

  /** The nearest ancestor for which the predicate holds. */
  findParent(cb: (parent: Plugin) => boolean): Plugin | null {
    return this.parent?.findParentAndThis(cb) ?? null;
  }

  findParentAndThis(cb: (parent: Plugin) => boolean): Plugin | null {
    return cb(this) ? this : this.findParent(cb);
  }

  override forEachParent(cb: (parent: Plugin) => void): void {
    super.forEachParent(cb as NodeVisitor);
  }

  override getChildren(): Plugin[] {
    return this.children;
  }

  getChildrenRecursive(out: Plugin[] = []): Plugin[] {
    return tree.getChildrenRecursive(this, out);
  }

  getChildrenAndThisRecursive(out: Plugin[] = []): Plugin[] {
    return tree.getChildrenAndThisRecursive(this, out);
  }

  override getChildById(id: string): Plugin | undefined {
    return super.getChildById(id) as Plugin | undefined;
  }

  getChildByName(name: string): Plugin | undefined {
    return this.children.find((child) => child.getName() === name);
  }

  override findChildAndThis(cb: (object: Plugin) => boolean): Plugin | null {
    return super.findChildAndThis(cb as NodeTest) as Plugin | null;
  }

  override forEachChildAndThis(
    cb: (object: Plugin) => void,
    canContinue?: (object: Plugin) => boolean,
    recursionType?: RecursionType,
  ): void {
    super.forEachChildAndThis(cb as NodeVisitor, canContinue as NodeTest | undefined, recursionType);
  }

  /** Appends the child when no position is given. The caller has removed it from its former parent. */
  setChild(child: Plugin, insertBefore: Plugin | null = null): void {
    tree.setChild(this, child, insertBefore);
  }

  unsetChildren(children: readonly Plugin[] = this.children): void {
    tree.unsetChildren(this, children);
  }

  /** Returns what restores the children's present roles once an undo has put the given one back or taken it out. */
  rememberRole(_child: Plugin): () => void {
    return () => {};
  }

  /** Called for every change below the object. */
  childChangedCallback(change: PluginChange): void {
    this.sigChildChange.emit(change);
  }

  // Copying

  copy(other: Plugin): void {
    tree.copyPlugin(this, other);
  }

  /** Maps each object of the subtree to its copy. */
  fillCopyMap(copy: Plugin, originalToCopyMap: Map<Plugin, Plugin>): void {
    tree.fillCopyMap(this, copy, originalToCopyMap);
  }

  /** Points the object's copy at the copies of the objects that it refers to. */
  replaceReferencesInCopies(_originalToCopyMap: ReadonlyMap<Plugin, Plugin>): void {}

  // Drawing and picking

  /** Without a reflection selection, every object shows reflections. */
  collectRenderTasks(
    _scene: RenderCollector,
    _parentTransformation: Matrix4,
    _ssr: ReflectionSelection | null,
    _jointMatrices: readonly Matrix4[] | null = null,
  ): void {}

  collectGeometryInstanceIds(_ids: Set<string>): void {}

  /** Whether drawing the object draws its children too. */
  isRenderInsteadOfChildren(): boolean {
    return true;
  }

  getSelectablesPositions(): Vector3[] {
    return [];
  }

  /** The handle at a picking sub-index; they count from 0 without gaps. */
  getSelectableByIndex(_index: number): Selectable | null {
    return null;
  }

  getSelectID(options: RenderSceneOptions | null, originalLO: LibraryObject): string {
    return tree.getSelectID(this, options, originalLO);
  }

  // Transform

  get position(): ExpressionVector3 {
    return getVector(this, POSITION);
  }

  get euler(): ExpressionVector3 {
    return getVector(this, EULER);
  }

  get scale(): ExpressionVector3 {
    return getVector(this, SCALE);
  }

  getPosition(): Vector3 {
    return readVector(this, POSITION).toVector3();
  }

  getPositionExpression(): ExpressionVector3 {
    return readVector(this, POSITION).clone();
  }

  getScale(): Vector3 {
    return readVector(this, SCALE).toVector3();
  }

  getScaleExpression(): ExpressionVector3 {
    return readVector(this, SCALE).clone();
  }

  getQuaternion(): Quaternion {
    return this.quaternion.clone();
  }

  getEuler(): Euler {
    return readVector(this, EULER).toEuler();
  }

  getEulerExpression(): ExpressionVector3 {
    return readVector(this, EULER).clone();
  }

  getOrientationType(): transform.RotationType {
    return this.rotationType;
  }

  /** Both forms of the rotation stay as they are. */
  setOrientationType(rotationType: transform.RotationType): void {
    if (rotationType === this.rotationType) return;
    this.rotationType = rotationType;
    this.emitChange(PluginChangeType.ROTATION_TYPE);
  }

  /**
   * Runs changes of the transform that must not move what the object shows where joints place it. All other changes do,
   * whichever way they are made.
   */
  changeWithoutSkin(change: () => void): void {
    change();
  }

  // The change operations return whether they applied. Their changes are marked "freeze" when `freeze` is set.

  changePosition(position: transform.VectorInput, freeze = false): boolean {
    return transform.changeVector(this, POSITION, position, freeze);
  }

  changeScale(scale: transform.VectorInput, freeze = false): boolean {
    return transform.changeVector(this, SCALE, scale, freeze);
  }

  changeQuaternion(quaternion: Readonly<Quaternion>, freeze = false): boolean {
    return transform.changeQuaternion(this, quaternion, freeze);
  }

  changeEuler(euler: transform.AnglesInput, freeze = false): boolean {
    return transform.changeEuler(this, euler, freeze);
  }

  changeOrientation(quaternion: Readonly<Quaternion>, euler: transform.AnglesInput): boolean {
    return this.rotationType === transform.RotationType.QUATERNION
      ? this.changeQuaternion(quaternion)
      : this.changeEuler(euler);
  }

  setPosition(position: transform.VectorInput): void {
    if (this.changePosition(position)) this.emitChange(TRANSFORM);
  }

  setScale(scale: transform.VectorInput): void {
    if (this.changeScale(scale)) this.emitChange(TRANSFORM);
  }

  /** Ignored by objects that are turned through Euler angles. */
  setQuaternion(quaternion: Readonly<Quaternion>): void {
    if (this.rotationType === transform.RotationType.EULER) return;
    if (this.changeQuaternion(quaternion)) this.emitChange(TRANSFORM);
  }

  /** Ignored by objects that are turned through their quaternion. */
  setEuler(euler: transform.AnglesInput): void {
    if (this.rotationType === transform.RotationType.QUATERNION) return;
    if (this.changeEuler(euler)) this.emitChange(TRANSFORM);
  }

  /** Objects that are turned through Euler angles take the given ones or, without them, those of the quaternion. */
  setOrientation(quaternion: Readonly<Quaternion>, euler: transform.AnglesInput | null = null): void {
    if (this.rotationType === transform.RotationType.QUATERNION) this.setQuaternion(quaternion);
    else this.setEuler(euler ?? new Euler().setFromQuaternion(quaternion));
  }

  /** One change for all three. */
  setPositionOrientationScale(
    position: transform.VectorInput,
    orientation: Readonly<Quaternion>,
    scale: Readonly<Vector3>,
  ): void {
    const euler = new Euler().setFromQuaternion(orientation);
    transform.changeTransform.call(this, position, orientation, euler, scale);
  }

  // The component setters take a state-field key. A string becomes the component's input; angles are in degrees as strings
  // and in radians as numbers.

  setPositionComponent(value: string | number, channel: string): void {
    if (typeof value === "string") this.setPositionComponentFromExp(value, channel);
    else this.setPositionComponentFromCache(value, channel);
  }

  setPositionComponentFromExp(input: string, channel: string): void {
    transform.setComponentInput(this, POSITION, input, channel);
  }

  setPositionComponentFromCache(value: number, channel: string): void {
    transform.setComponentValue(this, POSITION, value, channel);
  }

  /** Cameras and lights keep a scale of 1, whatever is set or copied and however their parents are scaled. */
  canBeScaled(): boolean {
    return true;
  }

  setScaleComponent(value: string | number, channel: string): void {
    if (typeof value === "string") this.setScaleComponentFromExp(value, channel);
    else this.setScaleComponentFromCache(value, channel);
  }

  setScaleComponentFromExp(input: string, channel: string): void {
    if (this.canBeScaled()) transform.setComponentInput(this, SCALE, input, channel);
  }

  setScaleComponentFromCache(value: number, channel: string): void {
    if (this.canBeScaled()) transform.setComponentValue(this, SCALE, value === 0 ? 0.01 : value, channel);
  }

  setEulerComponent(value: string | number, channel: string): void {
    if (typeof value === "string") this.setEulerComponentFromExp(value, channel);
    else this.setEulerComponentFromCache(value, channel);
  }

  setEulerComponentFromExp(input: string, channel: string): void {
    if (this.rotationType === transform.RotationType.EULER) {
      transform.setComponentInput(this, EULER, input, channel);
    }
  }

  setEulerComponentFromCache(value: number, channel: string): void {
    if (this.rotationType === transform.RotationType.EULER) {
      transform.setEulerComponentValue(this, value, channel);
    }
  }

  copyTransformationInternal(other: Plugin): void {
    transform.copyTransformation(this, other);
  }

  copyTransformation(other: Plugin): void {
    this.copyTransformationInternal(other);
    this.emitChange(PluginChangeType.DEFAULT);
  }

  /** Records an interactive transform that has just ended. */
  onObjectTransformEnd(
    startPosition: transform.VectorInput,
    startOrientation: Readonly<Quaternion>,
    startOrientationEuler: transform.AnglesInput,
    startScale: transform.VectorInput,
    undoredo: UndoRedo,
  ): void {
    const start: transform.TransformInput = [
      startPosition,
      startOrientation,
      startOrientationEuler,
      startScale,
    ];
    transform.recordTransformEnd(this, start, undoredo);
  }

  isTransformationHidden(): boolean {
    return this.hiddenTransformations !== null;
  }

  /** A hidden transform is kept aside: the object stands at the origin, and can't be moved, until it is shown. */
  setTransformationHidden(hide: boolean): void {
    this.changeWithoutSkin(() => transform.setTransformationHidden(this, hide));
  }

  getHiddenTransformation(): transform.HiddenTransformation | null {
    return this.hiddenTransformations;
  }

  getHiddenLocalMatrix(): Matrix4 | null {
    return transform.getHiddenLocalMatrix(this);
  }

  // Matrices

  getLocalMatrix(): Matrix4 {
    return matrices.readLocalMatrix(this).clone();
  }

  getLocalMatrixInverse(): Matrix4 {
    return this.getLocalMatrix().invert();
  }

  /** The world matrix; the identity while the transform is hidden. */
  getMatrix(): Matrix4 {
    return this.isTransformationHidden() ? new Matrix4() : matrices.readWorldMatrix(this).clone();
  }

  getMatrixInverse(): Matrix4 {
    return this.getMatrix().invert();
  }

  /** From the space of the object's position to the world, also as it would be below another parent. */
  getParentMatrix(parent = this.parent, target = new Matrix4()): Matrix4 {
    if (parent === null) return target.identity();
    target.copy(matrices.readWorldMatrix(parent));
    return this.canBeScaled() ? target : removeScale(target);
  }

  // Pivot

  applyMatrixOnUvProjection(matrix: Matrix4): void {
    pivot.applyMatrixOnUvProjection(this, matrix);
  }

  /** Moves what the object holds. Kinds with geometry of their own move that too. */
  applyMatrixOnSubObjects(matrix: Matrix4): void {
    pivot.applyMatrixOnSubObjects(this, matrix);
  }

  /** Whether `init` moves the pivot to the children. */
  initWithBakingPosition(): boolean {
    return true;
  }

  getDefaultPivotOrientation(): Quaternion {
    return new Quaternion();
  }

  /** In the parent's coordinates. */
  getDefaultPivotPosition(pivotPreset: pivot.PivotPreset = "bottom"): Vector3 {
    return pivot.getDefaultPivotPosition(this, pivotPreset);
  }

  /** The bakes change the object's own transform and its content the opposite way: nothing moves in the world. */
  bakeScale(undoredo: Recorder): void {
    pivot.bakeScale(this, undoredo);
  }

  bakePosition(
    undoredo: Recorder,
    newPos: transform.VectorInput | null = null,
    pivotPreset: pivot.PivotPreset = "bottom",
  ): void {
    pivot.bakePosition(this, undoredo, newPos ?? this.getDefaultPivotPosition(pivotPreset));
  }

  bakeOrientation(undoredo: Recorder, newOrientation: Readonly<Quaternion> | null = null): void {
    pivot.bakeOrientation(this, undoredo, newOrientation ?? this.getDefaultPivotOrientation());
  }

  getLocalSize(): Vector3 {
    return pivot.getLocalSize(this);
  }

  // Materials

  get material(): MaterialAssignable {
    this.ownMaterial ??= this.createMaterial();
    return this.ownMaterial;
  }

  /** Not in the getter, where the closure would allocate its scope at every call, once per mesh and frame. */
  private createMaterial(): MaterialAssignable {
    return new MaterialAssignable(() => this.emitChange(PluginChangeType.MATERIAL));
  }

  /** A temporary material takes precedence over that of the list. */
  getActiveMaterial(canBeTemporary = true): Material {
    return this.material.getActiveMaterial(canBeTemporary);
  }

  setActiveMaterial(
    undoredo: Recorder,
    material: Material,
    listAction: materials.ListAction = "replace",
    insertBefore: Material = null,
  ): void {
    materials.setActiveMaterial(this, undoredo, material, listAction, insertBefore);
  }

  replaceMaterialInList(undoredo: Recorder, newMaterial: Material, oldMaterial: Material): void {
    materials.replaceMaterialInList(this, undoredo, newMaterial, oldMaterial);
  }

  addMaterialToList(
    undoredo: Recorder,
    material: Material,
    isCopy = false,
    active = true,
    insertBefore: Material = null,
  ): void {
    materials.addMaterialToList(this, undoredo, material, isCopy, active, insertBefore);
  }

  removeMaterialFromList(undoredo: Recorder, material: Material): void {
    materials.removeMaterialFromList(this, undoredo, material);
  }

  reorderMaterialList(
    undoredo: Recorder,
    materialToChange: Material,
    materialToInsertBefore: Material,
  ): void {
    this.material.reorderMaterialList(undoredo, materialToChange, materialToInsertBefore);
  }

  getMaterialList(): MaterialInterface[] {
    return this.material.getMaterialList();
  }

  hasMaterial(material: Material): boolean {
    return this.material.hasMaterialInList(material);
  }

  getTemporaryMaterialList(): Material[] {
    return this.material.getTemporaryMaterialList();
  }

  setTemporaryMaterialList(temporaryMaterials: Material[]): void {
    this.material.setTemporaryMaterialList(temporaryMaterials);
  }

  addTemporaryMaterialsToList(temporaryMaterials: Material[]): void {
    this.material.addTemporaryMaterialsToList(temporaryMaterials);
  }

  clearTemporaryMaterials(): void {
    this.material.setTemporaryMaterialList([]);
  }

  getAllMaterialsRecursive(onlyEffectivelyVisible = false): MaterialInterface[] {
    return materials.getAllMaterialsRecursive(this, onlyEffectivelyVisible);
  }

  /** The font that the object's text is set in. */
  getFont(): QeltFont | null {
    return null;
  }

  /** Puts decals on the same target into layers; the map holds the next free one of each target. */
  sortDecals(decalMap: Map<Plugin, number>): void {
    for (const child of this.children) child.sortDecals(decalMap);
  }

  // Highlight

  getHighlightColor(): Vector4 | null {
    return this.highlightColor;
  }

  setHighlightColor(color: Readonly<Vector4> | null): void {
    this.highlightColor = color?.clone() ?? null;
  }

  setHighlightColorRecursively(color: Readonly<Vector4> | null): void {
    this.forEachChildAndThis((object) => object.setHighlightColor(color));
  }

  getHighlightStrokeColor(): Vector4 | null {
    return this.highlightStrokeColor;
  }

  setHighlightStrokeColor(color: Readonly<Vector4> | null): void {
    this.highlightStrokeColor = color?.clone() ?? null;
  }

  setHighlightStrokeColorRecursively(color: Readonly<Vector4> | null): void {
    this.forEachChildAndThis((object) => object.setHighlightStrokeColor(color));
  }

  // Comments, credits and origin

  getAllComments(): comments.ObjectComment[] {
    return this.comments;
  }

  getComment(id: string): comments.ObjectComment | undefined {
    return this.comments.find((comment) => comment.id === id);
  }

  addComment(comment: comments.ObjectComment): boolean {
    return comments.addComment(this, comment);
  }

  removeComment(id: string): void {
    comments.removeComment(this, id);
  }

  removeAllComments(): void {
    for (const { id } of [...this.comments]) this.removeComment(id);
  }

  /** Adds the comment when the object has none with its id. */
  updateComment(comment: comments.ObjectComment): void {
    comments.updateComment(this, comment);
  }

  replaceAllMsgsInComment(
    commentId: string,
    newMsgs: readonly comments.CommentMsgTypeNode[],
    nr: number,
  ): void {
    comments.replaceAllMsgsInComment(this, commentId, newMsgs, nr);
  }

  applyMatrixOnComments(matrix: Matrix4): void {
    comments.applyMatrixOnComments(this, matrix);
  }

  getCredits(): Credits[] {
    return [...this.credits];
  }

  setCredits(credits: readonly Credits[]): void {
    this.credits = [...credits];
  }

  addCredits(credit: Credits): void {
    this.credits = [...this.credits, credit];
  }

  /** The id of the stored node that the object was made from. */
  getForkedFromId(): string | null {
    return this.forkedFromID;
  }

  setForkedFromId(id: string | null): void {
    this.forkedFromID = id;
  }

  // States

  addState(isAnimationMode: boolean): State {
    return states.addState(this, isAnimationMode);
  }

  removeState(state: State): this {
    states.removeState(this, state);
    return this;
  }

  hasStates(): boolean {
    return this.states.length > 0;
  }

  getStates(): State[] {
    return [...this.states];
  }

  getStateById(databaseId: string): State | null {
    return this.states.find((state) => state.getDatabaseId() === databaseId) ?? null;
  }

  getCurrentState(isAnimationMode: boolean, name = "Current State"): State {
    return new State(this.getCurrentStatePairs(isAnimationMode)).setName(name).setLocked(true);
  }

  getBaseState(): State | null {
    return this.baseState;
  }

  setBaseState(isAnimationMode: boolean): State {
    this.baseState = this.getCurrentState(isAnimationMode, "Base State");
    return this.baseState;
  }

  hasActiveState(): boolean {
    return this.activeState !== null;
  }

  getActiveState(): State | null {
    return this.activeState;
  }

  setActiveState(databaseId: string): void {
    states.setActiveState(this, databaseId);
  }

  /** What animations can change and, outside of their mode, the other fields too. */
  getCurrentStatePairs(isAnimationMode: boolean): states.StatePair[] {
    return states.getCurrentStatePairs(this, isAnimationMode);
  }

  override setStateField(key: string, value: StateValue): void {
    states.setStateField(this, key, value);
  }

  override getStateField(key: string, getValue = true): StateValue {
    return states.getStateField(this, key, getValue);
  }

  // UV projection

  getUV0Projection(): uv0.UV0Projection | null {
    return this.uv0Projection && uv0.copyProjection(this.uv0Projection);
  }

  setUV0Projection(uv0Projection: uv0.UV0Projection | null): boolean {
    return uv0.setUV0Projection(this, uv0Projection);
  }

  hasAnyUVProjection(): boolean {
    return this.uv0Projection !== null;
  }

  /** Projects again after the projection has changed. */
  onUpdateUVProjection(): void {}

  /** Writes the first UV set of the geometries. */
  applyUVProjection(data: readonly uv0.UVProjectionTarget[]): void {
    uv0.applyUVProjection(this, data);
  }

  getUnwrappedUVs(): UnwrappedUVs {
    return this.uv0UnwrappedUVs;
  }

  setUnwrappedUVs(uvs: UnwrappedUVs): void {
    this.uv0UnwrappedUVs = uvs;
  }

  setTextureProjectionPackingToUpdated(): void {
    uv0.setTextureProjectionPackingToUpdated(this);
  }

  setTexturePackingToDone(): void {
    uv0.setTexturePackingToDone(this);
  }

  // Baked geometry

  /** The listener for changes of the object's geometries. */
  geometryChangedCallback(): void {
    this.emitChange(PluginChangeType.GEOMETRY);
  }

  /** The object's geometry as trees in the space of its parent. */
  createBakedGeometries(_settings: bakes.BakeSettings): GeometryBake<BakedShape>[] {
    return [];
  }

  /** Like `createBakedGeometries`, but empty for an invisible object. */
  getBakedGeometries(settings: bakes.BakeSettings): GeometryBake<BakedShape>[] {
    return settings.ignoreVisibility || this.isEffectivelyVisible()
      ? this.createBakedGeometries(settings)
      : [];
  }

  getChildrenBakedGeometries(settings: bakes.BakeSettings): GeometryBake<BakedShape>[] {
    return bakes.getChildrenBakedGeometries(this, settings);
  }

  getBakedBufferGeometries(settings: bakes.BakeSettings): GeometryBake[] {
    return bakes.getBakedBufferGeometries(this, settings);
  }

  getBakedStructuredGeometries(settings: bakes.BakeSettings): GeometryBake<StructuredGeometry>[] {
    return bakes.getBakedStructuredGeometries(this, settings);
  }

  /** What the object draws when it is shown. */
  getStats(): bakes.ObjectStats {
    return bakes.getStats(this);
  }

  /** The object's records for a list that has `initialIdx` records already. */
  getExportObjects(
    uv1Library: UV1Library,
    initialIdx = 0,
    useHiddenGeometries = false,
    useOnlyExportableMaterials = true,
    bakeSubobjectTransformation = false,
    exportAll = false,
  ): ExportObjectData[] {
    return bakes.getExportObjects(
      this,
      { ignoreVisibility: useHiddenGeometries, bakeSubobjectTransformation, exportAll },
      { uv1Library, initialIdx, useOnlyExportableMaterials },
    );
  }
}
