/*
 * Gives an editor one object to call for its operations on a scene. The work is mostly done by
 * functions in neighbouring modules, which receive the library as their first argument where they
 * need it. The `this: SceneLibrary` parameters let this base class use members of the full
 * library, and the compiler rejects calls on anything else. The state added here is the clipboard:
 * copy methods fill two buffers, and paste methods clone from them. Many edits default their
 * recorder to null, so a caller that wants undo has to pass one.
 */
import { LibraryBase } from "../../core/model/libraryBase";
import type { Credits } from "../../core/settings/credits";
import { Signal } from "../../core/signal";
import type { Recorder } from "../../core/undoRedo";
import type { AnimationSelection } from "../../interactions/animation/animationSelection";
import type { Interaction } from "../../interactions/model/interaction";
import type { ObjectOrSelection } from "../../interactions/objectLists";
import type { BaseTransformation } from "../../interactions/transitions/transformationStateLibrary";
import type { MaterialInterface } from "../../materials/materialInterface";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { ViewType } from "../../scene/meshes/viewType";
import type { Plugin } from "../../scene/plugin/plugin";
import type { ListAction } from "../../scene/plugin/pluginMaterials";
import type { PluginSettings } from "../../scene/plugin/pluginSettings";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import type { Selection } from "../../scene/selection/selection";
import type { QeltTexture } from "../../textures/qeltTexture";
import * as used from "../bookkeeping/usedEntries";
import { getTriggerPlugins } from "../configuration/actionTargets";
import * as baseState from "../configuration/baseState";
import * as references from "../edits/objectReferences";
import * as treeEdits from "../edits/treeEdits";
import * as ground from "../groundPlane";
import { getClippingPlanes } from "../objectKinds";
import * as renderLists from "../renderLists";
import type { SceneLibrary } from "../sceneLibrary";
import { EXPANDED, toggleFlag, VISIBLE } from "../treeNodes";
import { bake } from "./bake";
import type { DuplicatedKeyframes, DuplicatedObjects, DuplicateLinkState } from "./copyBuffers";
import * as clipboard from "./copyPaste";
import { type CopyMap, Duplicator, type PasteObjectData } from "./duplicator";
import * as grouping from "./grouping";
import * as linked from "./linkedData";
import * as materialEdits from "./materialEdits";
import * as meshEdits from "./meshEdits";
import { getStatsForObjects, type SceneStats } from "./objectStats";
import * as toggles from "./toggles";

/** The operations of a `SceneLibrary` that only an editor calls. No other class extends this one. */
export abstract class EditorOperations extends LibraryBase<Plugin> {
  /**
   * Holds no state between calls, so one instance serves all copies and pastes.
   */
  readonly duplicator = new Duplicator();
  /**
   * Set by copying objects, and back to null once keyframes are copied by themselves.
   */
  duplicatedObject: DuplicatedObjects | null = null;
  /**
   * After copying objects this has one entry per animation with matching keyframes, possibly none;
   * after copying keyframes it has exactly one.
   */
  duplicatedAnimationKeyframes: readonly DuplicatedKeyframes[] | null = null;
  /**
   * Emitted when objects are copied, after both buffers are set, so listeners can already read
   * them. Copying keyframes alone doesn't emit it.
   */
  readonly sigObjectCopied = new Signal<DuplicateLinkState>();

  // The active object

  getActive(this: SceneLibrary): Plugin | null {
    return this.activeObject;
  }

  /**
   * Takes no recorder, unlike the edits further down, so undoing the change is up to the caller.
   */
  atomicSetActive(this: SceneLibrary, object: Plugin | null): void {
    treeEdits.setActive(this, object);
  }

  /**
   * A type guard for values of any kind: null and undefined give false, subclasses of
   * `BufferObject` give true.
   */
  isGeometryObject(object: unknown): object is BufferObject {
    return object instanceof BufferObject;
  }

  /** The mesh that is being edited. */
  getActiveLineObject(this: SceneLibrary): BufferObject | null {
    // Accepts polygon and triangle meshes alike; the duplicator narrows this to polygons when it
    // pastes elements.
    return this.activeObject instanceof BufferObject ? this.activeObject : null;
  }

  isInEditMode(this: SceneLibrary): boolean {
    return this.getActiveLineObject() !== null;
  }

  isEmptyModel(this: SceneLibrary): boolean {
    // Without an active mesh the answer is true, because the missing result falls back to that.
    return this.getActiveLineObject()?.isEmpty() ?? true;
  }

  getSnappableObjects(
    this: SceneLibrary,
    selection: Selection | null = null,
    includeLocked = false,
  ): renderLists.ObjectList {
    return renderLists.getSnappableObjects(this, selection, includeLocked);
  }

  // Tree edits. An object goes before `next` among the children of `parent`; see `Place`.

  atomicAdd(
    this: SceneLibrary,
    object: Plugin,
    keepName = false,
    next: Plugin | null = null,
    parent: Plugin | null = null,
  ): void {
    // `next` comes before `parent` here, and both have the same type, so swapped arguments would
    // still compile.
    treeEdits.atomicAdd(this, object, keepName, { next, parent });
  }

  atomicMove(
    this: SceneLibrary,
    object: Plugin,
    next: Plugin | null = null,
    parent: Plugin | null = null,
    keepWorldTransform = true,
  ): void {
    treeEdits.atomicMove(this, object, { next, parent }, keepWorldTransform);
  }

  /**
   * Returns the object it was given with its own type, so a caller can create and add it in one
   * expression.
   */
  addPlugin<Kind extends Plugin>(
    this: SceneLibrary,
    object: Kind,
    undoredo: Recorder = null,
    objects: readonly Plugin[] = [],
  ): Kind {
    grouping.addPlugin(this, object, undoredo, objects);
    return object;
  }

  getPositionFromObjectsInTree(
    this: SceneLibrary,
    objects: readonly Plugin[],
    asFirstChild = false,
  ): grouping.TreePosition {
    return grouping.getPositionFromObjectsInTree(this, objects, asFirstChild);
  }

  /**
   * Depends on the given objects alone, hence no `this` parameter.
   */
  findCommonParent(objects: readonly Plugin[]): Plugin | null {
    return grouping.findCommonParent(objects);
  }

  ungroupObjects(this: SceneLibrary, objects: readonly Plugin[], undoredo: Recorder = null): Plugin[] {
    return grouping.ungroupObjects(this, objects, undoredo);
  }

  /**
   * The result can be null, so callers have to handle a merge that gives no mesh.
   */
  mergeObjects(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder = null,
  ): BufferObject | null {
    return meshEdits.mergeObjects(this, objects, undoredo);
  }

  splitObject(this: SceneLibrary, object: BufferObject, undoredo: Recorder = null): BufferObject[] | null {
    return meshEdits.splitObject(this, object, undoredo);
  }

  /**
   * By default hidden content is baked too: false here becomes `ignoreVisibility: true` in `bake`.
   */
  bake(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder = null,
    respectVisibility = false,
  ): Plugin[] {
    return bake(this, objects, undoredo, respectVisibility);
  }

  /**
   * A line object in these names is a mesh with polygon geometry, as opposed to one made of
   * triangles.
   */
  bufferObjectToLineObject(this: SceneLibrary, object: BufferObject, undoredo: Recorder = null): void {
    meshEdits.toPolygons(this, object, undoredo);
  }

  lineObjectToBufferObject(this: SceneLibrary, object: BufferObject, undoredo: Recorder = null): void {
    meshEdits.toTriangles(this, object, undoredo);
  }

  /**
   * Hands the same geometry instance to each object and records nothing.
   */
  replaceGeometry(objects: readonly BufferObject[], geometry: meshEdits.MeshGeometry): void {
    for (const object of objects) object.setGeometry(geometry);
  }

  removeBoneReferenceFromObjects(this: SceneLibrary, bone: Plugin, undoredo: Recorder = null): void {
    // The helper takes a set of bones, so a single bone is wrapped in one.
    references.removeSkinsWithBones(this, new Set([bone]), undoredo);
  }

  replaceAllClippingPlaneSelections(
    this: SceneLibrary,
    oldTarget: ObjectOrSelection,
    newTarget: ObjectOrSelection | null,
    undoredo: Recorder = null,
  ): void {
    // The planes are collected on each call, so ones added since the last call are covered.
    references.replaceClippingTargets(getClippingPlanes(this.objects), oldTarget, newTarget, undoredo);
  }

  /**
   * An id that leads to no object or selection is stored as an empty string, so the setting isn't
   * left with an unknown id.
   */
  setARSelectionById(this: SceneLibrary, id: string | null): void {
    this.zintaraSettings.arSettings.exportedSelectionId = references.findObjectOrSelection(this, id)
      ? id
      : "";
  }

  removePluginFromARSelection(this: SceneLibrary, item: ObjectOrSelection, undoredo: Recorder = null): void {
    // The empty string stands for no selection, the same value that `setARSelectionById` stores.
    references.replaceInAR(this, item, "", undoredo);
  }

  // Flags

  toggleObjectsVisibility(objects: readonly Plugin[], undoredo: Recorder = null, value?: boolean): void {
    // `value` sets the flag to a given state; without it, the state is toggled.
    toggleFlag(VISIBLE, objects, undoredo, value);
  }

  toggleObjectsExpanded(objects: readonly Plugin[], undoredo: Recorder = null, value?: boolean): void {
    toggleFlag(EXPANDED, objects, undoredo, value);
  }

  toggleHideTransformation(objects: readonly Plugin[], undoredo: Recorder = null, value?: boolean): void {
    toggleFlag(toggles.TRANSFORMATION_HIDDEN, objects, undoredo, value);
  }

  toggleObjectsLock(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder = null,
    value?: boolean,
  ): void {
    toggles.toggleLock(this, objects, undoredo, value);
  }

  /**
   * The optional value is a view type here, not a boolean as in the flag methods above.
   */
  toggleObjectsViewType(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder = null,
    value?: ViewType,
  ): void {
    toggles.toggleViewType(this, objects, undoredo, value);
  }

  // Shared geometry, materials and settings

  createSharedGeometriesMap(this: SceneLibrary): linked.Holders<meshEdits.MeshGeometry> {
    // A geometry with one holder has an entry too, so the size of the map is the number of
    // distinct geometries, not of linked ones.
    return linked.mapGeometries(this.objects);
  }

  /**
   * Looks at the given objects only, whereas the maps of geometries and settings start from all
   * objects of the scene.
   */
  createSharedMaterialsMap(
    objects: readonly Plugin[],
    materialId?: string,
  ): linked.Holders<MaterialInterface> {
    return linked.mapMaterials(objects, materialId);
  }

  createSharedSettingsMap(this: SceneLibrary): linked.Holders<PluginSettings> {
    return linked.mapSettings(this.objects);
  }

  /**
   * The result includes the given object itself: for two meshes on one geometry it lists both, and
   * after unlinking just the one asked for.
   */
  getLosWithLinkedGeometry(this: SceneLibrary, objects: readonly Plugin[]): Plugin[] {
    return linked.getLosWithLinkedGeometry(this, objects);
  }

  /**
   * The default is evaluated on each call, so leaving out `objects` searches the scene as it is
   * now.
   */
  getByMaterials(
    this: SceneLibrary,
    materials: readonly MaterialInterface[],
    objects: readonly Plugin[] = this.objects,
  ): Plugin[] {
    return linked.getByMaterials(materials, objects);
  }

  containsUnlinkableGeometry(this: SceneLibrary, objects: readonly Plugin[]): boolean {
    return linked.containsUnlinkableGeometry(this, objects);
  }

  containsUnlinkableMaterial(this: SceneLibrary, objects: readonly Plugin[], materialId?: string): boolean {
    return linked.containsUnlinkableMaterial(this, objects, materialId);
  }

  containsUnlinkableSettings(this: SceneLibrary, objects: readonly Plugin[], recursive = false): boolean {
    return linked.containsUnlinkableSettings(this, objects, recursive);
  }

  isUnlinkableMaterial(this: SceneLibrary, material: MaterialInterface): boolean {
    // One user means there is nothing to unlink. With a material on two meshes the count is 2, so
    // the answer is true.
    return this.getByMaterials([material]).length > 1;
  }

  /**
   * Unlinks several kinds of data in one call; `options` tells which. The recorder has no default
   * here, so it must be passed, even if it is null.
   */
  unlink(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder,
    options: linked.UnlinkOptions,
  ): void {
    linked.unlink(this, objects, undoredo, options);
  }

  unlinkGeometry(this: SceneLibrary, objects: readonly Plugin[], undoredo: Recorder = null): void {
    linked.unlinkGeometry(this, objects, undoredo);
  }

  unlinkMaterial(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder = null,
    materialId?: string,
    keepOnlyActiveMaterial = false,
  ): void {
    // The two optional arguments travel as named options, which keeps them from being mixed up
    // further down.
    linked.unlinkMaterial(this, objects, undoredo, { materialId, keepOnlyActiveMaterial });
  }

  unlinkSettings(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder = null,
    unlinkAllChildren = false,
    unlinkChildren?: ReadonlySet<Plugin>,
  ): void {
    linked.unlinkSettings(this, objects, undoredo, { unlinkAllChildren, unlinkChildren });
  }

  // Materials

  duplicateMaterial(
    this: SceneLibrary,
    object: Plugin,
    undoredo: Recorder,
    material: MaterialInterface,
  ): MaterialInterface {
    // The copy becomes part of the library's materials and gets the second UV set of `object`,
    // while other users of the material keep theirs.
    return materialEdits.duplicateMaterial(this, object, undoredo, material);
  }

  setActiveMaterial(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder,
    material: MaterialInterface,
    listAction?: ListAction,
    insertBefore?: MaterialInterface | null,
  ): void {
    materialEdits.setActiveMaterial(this, objects, undoredo, { material, listAction, insertBefore });
  }

  /**
   * The new material comes before the old one, the reverse of `replaceAllClippingPlaneSelections`.
   * Both have the same type, so the compiler won't notice a swap.
   */
  replaceMaterial(
    this: SceneLibrary,
    objects: readonly Plugin[],
    undoredo: Recorder,
    newMaterial: MaterialInterface,
    oldMaterial: MaterialInterface,
  ): void {
    materialEdits.replaceMaterial(this, objects, undoredo, newMaterial, oldMaterial);
  }

  // Copy and paste

  copyObjectSelection(this: SceneLibrary, selection: Selection): string {
    // May enlarge the selection passed in, since bones needed by its skinned meshes are added to
    // it.
    return clipboard.copyObjectSelection(this, selection);
  }

  copyAnimationSelection(this: SceneLibrary, selection: AnimationSelection): string {
    // Replaces the object buffer as well, but only if there were keyframes to copy.
    return clipboard.copyAnimationSelection(this, selection);
  }

  /**
   * Only returns the copies; the buffers of the library stay unchanged.
   */
  copyAnimationsByObjects(this: SceneLibrary, selection: Selection): DuplicatedKeyframes[] {
    return clipboard.copyAnimationsByObjects(this, selection);
  }

  getPasteObjectData(this: SceneLibrary): PasteObjectData | null {
    // Each call makes new clones, so the result should be fetched once per paste and used for all
    // of its steps.
    return clipboard.getPasteObjectData(this);
  }

  getPasteKeyframesData(this: SceneLibrary): clipboard.PasteKeyframesData | null {
    // Gives keyframes still assigned to the objects they were copied from, as no map is passed.
    return clipboard.getPasteKeyframesData(this);
  }

  /**
   * Leaving out `copies` uses the current buffer, while an explicit null gives null. To attach
   * keyframes to pasted objects, pass the `sourceToNewObjects` of the same paste.
   */
  getPasteAnimationData(
    this: SceneLibrary,
    copies = this.duplicatedAnimationKeyframes,
    sourceToNewObjects?: CopyMap | null,
  ): clipboard.PasteAnimationData[] | null {
    return clipboard.getPasteAnimationData(this, copies, sourceToNewObjects);
  }

  // Queries

  isEmptyScene(this: SceneLibrary): boolean {
    return this.isEmpty();
  }

  getStatsForObjects(
    this: SceneLibrary,
    objects: readonly Plugin[] = this.objects,
    ignoreVisibility = false,
  ): SceneStats {
    // The library serves only to supply the default objects; the numbers come from the list that
    // is passed on.
    return getStatsForObjects(objects, ignoreVisibility);
  }

  getAllSsrSelections(this: SceneLibrary): PluginSelection[] {
    // Gives at most one selection, and none if the flag is off or a single object is set instead
    // of a selection.
    return this.ssrOnlySelection && this.ssrSelection instanceof PluginSelection ? [this.ssrSelection] : [];
  }

  getAllObjectMaterials(this: SceneLibrary, visibleOnly = false): MaterialInterface[] {
    return used.getAllObjectMaterials(this, visibleOnly);
  }

  getTexturesFromPlugins(this: SceneLibrary): QeltTexture[] {
    // Passes on the objects of the whole tree, not just the roots, so nested ones count too.
    return used.getHotspotTextures(this.getAllRecursive());
  }

  getAllClippingPlaneSelections(this: SceneLibrary): PluginSelection[] {
    return used.getAllClippingPlaneSelections(this);
  }

  getAllInteractionSelections(this: SceneLibrary): PluginSelection[] {
    // Interactions can also refer to single objects; only the selections among their targets are
    // returned here.
    return this.interactions.getAllInteractedObjects().pluginSelections;
  }

  getAllUISelections(this: SceneLibrary): PluginSelection[] {
    return used.getAllUISelections(this);
  }

  collectCredits(this: SceneLibrary): Credits[] {
    return used.collectCredits(this);
  }

  getInteractionTriggerPlugins(this: SceneLibrary, interaction: Interaction): Plugin[] {
    return getTriggerPlugins(this, interaction);
  }

  getBaseTransformation(this: SceneLibrary, object: Plugin): BaseTransformation | null {
    // Null means that no entry exists. An empty map, as `bake` can store for a new object, does
    // count as an entry.
    return this.pBaseStateMap.has(object) ? baseState.getBasePose(this, object) : null;
  }

  applyAndDiscardBaseStateMap(this: SceneLibrary): void {
    baseState.applyAndDiscard(this);
  }

  onGroundPlaneSettingsChangeCb(this: SceneLibrary, callback: () => void, connect: boolean): void {
    // Passes the callback on unwrapped, so the same function reaches the ground plane code whether
    // `connect` is true or false.
    ground.listen(this.groundPlane, callback, connect);
  }
}
