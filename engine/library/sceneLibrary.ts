/*
 * Keeps a loaded scene in one object, through which the rest of the program reads and edits it.
 * Many methods pass the library itself to functions of other modules, which work on its public
 * fields. Field initialisers run from top to bottom and some read earlier fields; the constructor
 * then joins the collections by signals. Edits take an optional recorder for undo. Results that
 * are costly to collect are cached: the two object lists until their flags are raised, the active
 * node ids until `markSaveHealDirty` or `forgetActiveNodeIds` drops them.
 */
import { debounce } from "../core/async/debounce";
import type { ErrorReportCategory, ErrorReportType } from "../core/enums";
import { SceneBudget } from "../core/limits/sceneBudget";
import type { LibraryObject } from "../core/model/libraryObject";
import type { RecursionType } from "../core/model/objectNode";
import type { QeltEvent } from "../core/model/qeltEvent";
import { GamepadBindings } from "../core/settings/gamepadBindings";
import { PreviewControlsSettings } from "../core/settings/previewControlsSettings";
import { ProjectInfo } from "../core/settings/projectInfo";
import { Signal } from "../core/signal";
import type { Recorder } from "../core/undoRedo";
import { nextAvailableName } from "../core/values/nextAvailableName";
import type { DataSet } from "../expressions/dataSet";
import type { Expression } from "../expressions/expression";
import type { Variable } from "../expressions/variable";
import type { Animation } from "../interactions/animation/animation";
import { AnimationLibrary } from "../interactions/animation/animationLibrary";
import { InteractionLibrary } from "../interactions/interactionLibrary";
import type { Interaction } from "../interactions/model/interaction";
import type { InteractionPart } from "../interactions/model/interactionTypes";
import type { ObjectOrSelection } from "../interactions/objectLists";
import { LookAtController } from "../interactions/transitions/lookAtController";
import type { TransformationState } from "../interactions/transitions/transformationState";
import { TransformationStateLibrary } from "../interactions/transitions/transformationStateLibrary";
import type { LibraryChangeListener } from "../loading/tracking/libraryChangeListener";
import type { MaterialInterface } from "../materials/materialInterface";
import type { PrimitiveShadowPlane } from "../objects/primitives/primitiveShadowPlane";
import { Text3D } from "../objects/text/text3D";
import { BufferObject } from "../scene/meshes/bufferObject";
import type { Plugin, PluginChange } from "../scene/plugin/plugin";
import type { PluginSelection } from "../scene/selection/pluginSelection";
import type { Selection } from "../scene/selection/selection";
import type { QeltTexture } from "../textures/qeltTexture";
import type { Sound } from "../textures/sound";
import type { QeltFont } from "../ui/model/qeltFont";
import type { UserInterface } from "../ui/model/userInterface";
import { clearLibraryData } from "./bookkeeping/clearLibraryData";
import { type RepairLog, removeMissingInteractionDependencies } from "./bookkeeping/danglingReferences";
import { MaterialSweeper } from "./bookkeeping/materialSweeper";
import * as nodeIds from "./bookkeeping/nodeIds";
import { onLibraryObjectChange } from "./bookkeeping/objectChanges";
import { releaseTexture } from "./bookkeeping/textureCleanup";
import { bindAllUIsToTracker, connectChangesTracker } from "./bookkeeping/trackerBinding";
import * as used from "./bookkeeping/usedEntries";
import { DataSetLibrary } from "./collections/dataSetLibrary";
import { EventLibrary } from "./collections/eventLibrary";
import { FontLibrary } from "./collections/fontLibrary";
import type { GeometryUV1Data } from "./collections/geometryUV1Data";
import { MaterialLibrary } from "./collections/materialLibrary";
import { SelectionLibrary } from "./collections/selectionLibrary";
import { SoundLibrary } from "./collections/soundLibrary";
import { TextureLibrary } from "./collections/textureLibrary";
import { UserInterfaceLibrary } from "./collections/userInterfaceLibrary";
import { UV1DataLibrary } from "./collections/uv1DataLibrary";
import { VariableLibrary } from "./collections/variableLibrary";
import { getSelfObjects } from "./configuration/actionTargets";
import { applySceneState } from "./configuration/applySceneState";
import * as baseState from "./configuration/baseState";
import * as configurator from "./configuration/configuratorState";
import { applyPlayerState, getPlayerState } from "./configuration/playerState";
import { getProjectDirectLink } from "./configuration/projectLink";
import { getFUIVisibilityState, getSceneState, type Placements } from "./configuration/readSceneState";
import * as configurations from "./configuration/sceneConfiguration";
import type {
  ConfiguratorRecord,
  MaterialRecord,
  PlayerState,
  ProjectState,
  SceneConfiguration,
  VisibilityRecord,
} from "./configuration/stateRecords";
import { getDefaultDataPromises } from "./defaultData";
import { EditorOperations } from "./editor/editorOperations";
import * as references from "./edits/objectReferences";
import * as treeEdits from "./edits/treeEdits";
import { ExpressionHelper } from "./expressionHelper";
import * as ground from "./groundPlane";
import { HighlightController } from "./highlightController";
import { connectInteractionRequests } from "./interactionRequests";
import { LibraryExporter } from "./libraryExporter";
import { isVisibleInSwitcher } from "./objectKinds";
import { ObjectTree } from "./objectTree";
import * as renderLists from "./renderLists";
import { RendererSettings } from "./settings/rendererSettings";
import { ViewerSettings } from "./settings/viewerSettings";
import { findInTrees, flattenTrees, getNextSibling, pruneTrees, TURNED_ON, toggleFlag } from "./treeNodes";

/** A problem for the developers, which didn't stop the edit or load that met it. */
export interface ProblemReport {
  /**
   * Has the same four values as the arguments of `ProblemReporter`; `throwSentryErrorCb` turns
   * those into a report.
   */
  readonly type: ErrorReportType;
  readonly message: string;
  readonly data?: object;
  readonly category?: ErrorReportCategory;
}

export type ProblemReporter = (
  type: ErrorReportType,
  message: string,
  data?: object,
  category?: ErrorReportCategory,
) => void;

/** A problem for the user. */
export interface ImportWarning {
  readonly title: string;
  readonly text: string;
}

/**
 * Payload of `sigRenameImportedVariables`. The expressions are a bare iterable, so a listener
 * can't count on going through them twice.
 */
export interface VariableRenames {
  readonly changedVariableNameMap: ReadonlyMap<string, string>;
  readonly newExpressions: Iterable<Expression>;
}

/**
 * The wait that `debouncedDecalsSort` hands to `debounce`. A direct call of `sortDecals` doesn't
 * wait.
 */
const DECAL_SORT_DELAY_MS = 50;

/**
 * One loaded scene: its object tree, its settings and a sub-library for each other kind of data. A method longer than
 * a line or two is a function in the file of its concern, which is also where it is documented.
 */
export class SceneLibrary extends EditorOperations {
  /**
   * Has to stay above `variableLibrary`, whose initialiser reads the interpreter from here. It
   * receives the library while the later fields are still unset; the binding follows in the
   * constructor.
   */
  readonly expHelper: ExpressionHelper = new ExpressionHelper(this);
  /**
   * One budget for the whole library: each text that enters the tree joins it, and is released
   * from it on leaving.
   */
  readonly letters = new SceneBudget("letters");
  readonly copiedFaces = new SceneBudget("copied faces");
  /**
   * The first callback sets up an object that enters the tree, the second undoes the budget part
   * when it leaves. The interpreter isn't taken back, so an object that returns, as after an undo,
   * skips the adoption unless it got another interpreter meanwhile.
   */
  readonly tree = new ObjectTree(
    (object) => {
      // The many objects of a loaded project have been adopted when they were read.
      if (object.interpreter !== this.expHelper.interpreter) this.expHelper.adopt(object);
      // Gives the object direct access to the shared budget. The second callback sets this to
      // null, so that an object outside the tree doesn't go on drawing from it.
      object.copiedFaces = this.copiedFaces;
      if (object instanceof Text3D) object.joinBudget(this.letters);
    },
    (object) => {
      // Runs for all kinds of objects, though just texts have joined, so `release` has to cope
      // with an object that holds no letters.
      this.letters.release(object);
      this.copiedFaces.release(object);
      object.copiedFaces = null;
    },
  );
  /** The top-level objects. */
  readonly objects: readonly Plugin[] = this.tree.roots;
  /**
   * Takes the place of the selection in the object lists when that is empty. This is a plain
   * field: assigning it neither emits `sigActiveLoChange` nor raises the flags of the lists.
   */
  activeObject: Plugin | null = null;
  /**
   * Lives outside the tree, so lookups that go through `objects` pass it by. `getObjectsToRender`
   * puts it in front of the roots while it is enabled.
   */
  readonly groundPlane = ground.createGroundPlane();
  groundPlaneEnabled = false;
  /** Limits screen-space reflections to `ssrSelection`. */
  ssrOnlySelection = false;
  /**
   * Set apart from the switch above, so a selection can be kept while the switch is off.
   */
  ssrSelection: ObjectOrSelection | null = null;

  readonly projectInfo = new ProjectInfo();
  /** The project's page on the platform, set where the viewer runs in another page. */
  publicPage: string | undefined;
  /** An opened archive's items get new instance ids. By these, the ones that the archive has. */
  readonly storedInstanceIds = new Map<string, string>();
  readonly rendererSettings = new RendererSettings();
  readonly zintaraSettings = new ViewerSettings();
  readonly previewControlsSettings = new PreviewControlsSettings();
  readonly gamepadBindings = new GamepadBindings();

  readonly materials = new MaterialLibrary();
  readonly textures = new TextureLibrary();
  readonly animations = new AnimationLibrary();
  readonly fonts = new FontLibrary();
  readonly uiLibrary = new UserInterfaceLibrary();
  readonly interactions = new InteractionLibrary();
  readonly pluginSelections = new SelectionLibrary();
  /**
   * The callback looks the base pose up when it is called, so it follows when
   * `generateBaseStateMap` puts a new map in place.
   */
  readonly transformationStates: TransformationStateLibrary = new TransformationStateLibrary((object) =>
    baseState.getBasePose(this, object),
  );
  /**
   * Needs just the rotation of the base pose, found by the same late lookup.
   */
  readonly lookAtController: LookAtController = new LookAtController(
    (object) => baseState.getBasePose(this, object).rotation,
  );
  /**
   * Reads the tree while the fields are being set, so it has to stay below it.
   */
  readonly uv1Library = new UV1DataLibrary(this.tree);
  readonly soundLibrary = new SoundLibrary();
  readonly qeltEventLibrary = new EventLibrary();
  /**
   * Shares its interpreter with the objects that the tree adopts, which is how their expressions
   * can refer to these variables.
   */
  readonly variableLibrary = new VariableLibrary(this.expHelper.interpreter);
  readonly dataSetLibrary = new DataSetLibrary();

  readonly highlightController = new HighlightController();
  /**
   * Like the sweeper below, it gets a library that isn't finished. It can keep the reference, but
   * while it is being built the fields further down, such as the signals, are still undefined.
   */
  readonly exporter: LibraryExporter = new LibraryExporter(this);
  readonly materialSweeper: MaterialSweeper = new MaterialSweeper(this);
  readonly trackers: LibraryChangeListener[] = [];
  /** Takes what follows from recorded edits. */
  followUpRecorder: Recorder = null;

  /**
   * Either side can be null: `previous` if nothing was active before, `new` if nothing is active
   * now.
   */
  readonly sigActiveLoChange = new Signal<{
    readonly previous: Plugin | null;
    readonly new: Plugin | null;
  }>();
  /** The active object has left the tree; choosing another is up to the host. */
  readonly sigActiveLoDeleted = new Signal();
  readonly sigBeforeChildChange = new Signal();
  readonly sigGroundPlaneEnabled = new Signal<boolean>();
  readonly sigConfiguratorStateChange = new Signal<ConfiguratorRecord[]>();
  readonly sigThrowSentryError = new Signal<ProblemReport>();
  readonly sigImportWarning = new Signal<ImportWarning>();
  // Emitted by the loader
  readonly sigUpdateMaterialThumbnailer = new Signal();
  readonly sigRenameImportedVariables = new Signal<VariableRenames>();
  // Emitted by hosts, with payloads of their own
  readonly sigActiveCommentIdChange = new Signal<unknown>();
  readonly sigMeshingInProgress = new Signal<unknown>();
  readonly sigArEnabled = new Signal<unknown>();
  readonly sigARUpdateFail = new Signal<unknown>();

  // State that the functions of the other files work on
  pBaseStateMap: baseState.StateMap = new Map();
  zintaraPendingTransformationsToLoad: baseState.PendingTransformation[] = [];
  objectsToRender: renderLists.ObjectList = new Map();
  /**
   * True from the start, so that the first request builds the list instead of returning the empty
   * map above.
   */
  objectsToRenderNeedUpdate = true;
  highlightableObjects: renderLists.ObjectList = new Map();
  highlightableObjectsNeedUpdate = true;
  /**
   * Counts repairs made without a report, and adds up over several heals until it is reset.
   */
  danglingInteractionRepairCount = 0;

  private isMeshingInProgress = false;
  /**
   * A new library counts as dirty, so `shouldRunSaveHeal` says yes until a heal has been marked as
   * completed.
   */
  private isDirtySinceHeal = true;
  /**
   * Null means that the ids have to be collected again, which `getActiveNodeIds` does on demand.
   */
  private activeNodeIds: ReadonlySet<string> | null = null;
  /**
   * Independent of the active ids: `markSaveHealDirty` drops those but leaves this set as it is.
   */
  private readonly persistedNodeIds = new Set<string>();

  readonly debouncedDecalsSort = debounce<void>(() => this.sortDecals(), DECAL_SORT_DELAY_MS);
  // Handed to serializers, so that their reports leave through the library's signals.
  readonly throwSentryErrorCb: ProblemReporter = (type, message, data, category) => {
    this.sigThrowSentryError.emit({ type, message, data, category });
  };
  /**
   * An arrow function in a field, like the callback above, so that `this` stays the library when a
   * serializer calls it as a bare function.
   */
  readonly importWarningCb = (warning: ImportWarning): void => {
    this.sigImportWarning.emit(warning);
  };

  /**
   * Runs after all field initialisers, so the collections that it connects exist by now.
   */
  constructor() {
    super();
    // A disposed texture can still sit in materials, in images or in the background. This takes it
    // out of them.
    this.textures.sigTextureDisposed.connect((disposal) => releaseTexture(this, disposal));
    // Adding a material brings its textures into the library, so callers needn't add them first. A
    // removed material has no counterpart here; textures that lose their last user are left to the
    // sweeper.
    this.materials.sigMaterialAdded.connect((material) => {
      for (const texture of material.getTextures()) this.textures.add(texture);
    });
    // Without this, a sound could play on after it has left the library.
    this.soundLibrary.sigSoundDisposed.connect(({ sound }) => this.soundLibrary.stopPlayingSound(sound));
    // This and the next step come last because they work on the finished library. The second one
    // connects the requests that interactions emit, such as those for highlights.
    this.expHelper.bindInterpreter();
    connectInteractionRequests(this);
  }

  static getDefaultDataPromises(assetsPath: string): Promise<QeltTexture>[] {
    return getDefaultDataPromises(assetsPath);
  }

  getTextures(): TextureLibrary {
    return this.textures;
  }

  getMaterials(): MaterialLibrary {
    return this.materials;
  }

  getMeshingInProgress(): boolean {
    return this.isMeshingInProgress;
  }

  /**
   * Just stores the value. `sigMeshingInProgress` isn't emitted here, so a host that wants to
   * announce the change has to do that itself.
   */
  setMeshingInProgress(inProgress: boolean): void {
    this.isMeshingInProgress = inProgress;
  }

  /** Removes all objects; `clearLibraryData` empties everything. */
  override clear(): void {
    // It matters that `getAll` returns a new array: `objects` is the live list, which shrinks
    // while its members are being removed.
    this.removeAll(this.getAll());
  }

  clearLibraryData(): void {
    clearLibraryData(this);
  }

  // Lookups

  isEmpty(): boolean {
    return this.objects.length === 0;
  }

  contains(object: Plugin): boolean {
    return this.tree.contains(object);
  }

  /** The top-level objects. */
  getAll(type = ""): Plugin[] {
    // Filters even when no type is given, so the caller gets a copy that it may change.
    return this.objects.filter((object) => !type || object.getType() === type);
  }

  getAllRecursive(type = "", order?: RecursionType, materialHoldersOnly = false): Plugin[] {
    const objects = flattenTrees(this.objects, order);
    if (!type && !materialHoldersOnly) return objects;
    // Filtering follows flattening, so a match is also found below an object that doesn't match
    // itself. If both conditions are given, both have to hold.
    return objects.filter(
      (object) => (!type || object.getType() === type) && (!materialHoldersOnly || object.canHaveMaterial()),
    );
  }

  getById(id: string): Plugin | null {
    return this.tree.getById(id);
  }

  override getByName(name: string): Plugin | null {
    return findInTrees(this.objects, (object) => object.getName() === name);
  }

  getNextObject(object: Plugin): Plugin | null {
    return getNextSibling(object, this.objects);
  }

  getNextAvailableName(name: string): string {
    // Collects the names from all levels of the tree, so a nested object blocks a name just as a
    // root does. This happens on each call, which adds up when many objects are named in a loop.
    return nextAvailableName(name, new Set(this.getAllRecursive().map((object) => object.getName())));
  }

  /**
   * Covers the roots alone. The highlightable list starts from these and filters the children of
   * opened parents itself.
   */
  getVisibleObjects(): Plugin[] {
    return this.objects.filter((object) => object.isEffectivelyVisible());
  }

  getVisibleObjectsRecursive(): Plugin[] {
    return pruneTrees(this.objects, (object) => object.isEffectivelyVisible()).kept;
  }

  isLoEffectivelyVisibleInObjectswitcher(object: Plugin): boolean {
    return isVisibleInSwitcher(object);
  }

  // What the viewer draws and picks

  getObjectsToRender(selection: Selection | null = null, includeGroundPlane = true): renderLists.ObjectList {
    return renderLists.getObjectsToRender(this, selection, includeGroundPlane);
  }

  updateHighlightableObjects(selection: Selection | null = null): void {
    renderLists.updateHighlightableObjects(this, selection);
  }

  getHighlightableObjects(selection: Selection | null = null, includeLocked = false): renderLists.ObjectList {
    return renderLists.getHighlightableObjects(this, selection, includeLocked);
  }

  /**
   * Needed after a change that the lists depend on, such as another selection, because the getters
   * return their cached maps without comparing arguments. It just raises the flags; the rebuilding
   * waits for the next request.
   */
  updateObjectListsForRenderer(): void {
    this.objectsToRenderNeedUpdate = true;
    this.highlightableObjectsNeedUpdate = true;
  }

  // The ground plane

  getGroundPlane(): PrimitiveShadowPlane {
    return this.groundPlane;
  }

  isGroundPlaneEnabled(): boolean {
    return this.groundPlaneEnabled;
  }

  /**
   * With no argument the current state is flipped, as the default is worked out at the time of the
   * call.
   */
  toggleGroundPlane(enabled = !this.groundPlaneEnabled): void {
    ground.toggle(this, enabled);
  }

  getGroundPlaneSettings(): ground.GroundPlaneSettings {
    return ground.getSettings(this.groundPlane);
  }

  /**
   * Gets the plane without the library, so it leaves `groundPlaneEnabled` alone.
   * `setAndEnableGroundPlane` covers both.
   */
  setGroundPlaneSettings(settings: ground.GroundPlaneSettings): void {
    ground.setSettings(this.groundPlane, settings);
  }

  setAndEnableGroundPlane(setup: ground.GroundPlaneSetup): void {
    ground.setUp(this, setup);
  }

  getGroundPlaneOpacityTexture(): QeltTexture | null {
    return ground.getTexture(this, "opacityConfig");
  }

  setGroundPlaneOpacityTexture(texture: QeltTexture | null): void {
    ground.setTexture(this.groundPlane, "opacityConfig", texture);
  }

  getGroundPlaneLightmapTexture(): QeltTexture | null {
    return ground.getTexture(this, "lightmapConfig");
  }

  setGroundPlaneLightmapTexture(texture: QeltTexture | null): void {
    ground.setTexture(this.groundPlane, "lightmapConfig", texture);
  }

  // The objects that show reflections, and those that AR exports

  getSsrOnlySelection(): boolean {
    return this.ssrOnlySelection;
  }

  /**
   * Unlike `setSsrSelection`, this takes no recorder, so the switch itself isn't put into the
   * history here.
   */
  setSsrOnlySelection(only: boolean): void {
    this.ssrOnlySelection = only;
  }

  getSsrSelection(): ObjectOrSelection | null {
    return this.ssrSelection;
  }

  setSsrSelection(selection: ObjectOrSelection | null, undoredo: Recorder = null): void {
    references.setSsrSelection(this, selection, undoredo);
  }

  removePluginOrPluginSelectionFromSSR(item: ObjectOrSelection, undoredo: Recorder = null): void {
    references.removeFromSsr(this, item, undoredo);
  }

  /** Null for no selection, which the exporter reads as the whole scene. */
  getARSelectionId(): string | null {
    // Turns a blank id into null. The difference counts: the exporter answers a blank id with an
    // empty list, but null with the whole scene.
    return this.zintaraSettings.arSettings.exportedSelectionId || null;
  }

  getARSelection(): ObjectOrSelection | null {
    // The settings keep an id and no reference, so the object or selection is looked up on each
    // call.
    return references.findObjectOrSelection(this, this.getARSelectionId());
  }

  // Tree edits. An object goes before `next` among the children of `parent`; see `Place`.

  add(
    object: Plugin,
    undoredo: Recorder = null,
    keepName = true,
    next: Plugin | null = null,
    parent: Plugin | null = null,
  ): boolean {
    // Joins the last two arguments into one `Place`, the form in which `move` and `replace` pass
    // them on as well.
    return treeEdits.add(this, object, undoredo, keepName, { next, parent });
  }

  remove(object: Plugin, undoredo: Recorder = null): boolean {
    // Goes through `removeAll`, so that a single removal has the same consequences as one of many
    // objects.
    return this.removeAll([object], undoredo);
  }

  /** Much faster than removing the objects one by one. */
  removeAll(objects: readonly Plugin[], undoredo: Recorder = null): boolean {
    return treeEdits.removeAll(this, objects, undoredo);
  }

  /**
   * Hands a list of one to `moveObjects`. The object keeps its world transform unless the last
   * argument says otherwise, and to pass that, `next` and `parent` have to be given too.
   */
  move(
    object: Plugin,
    undoredo: Recorder = null,
    next: Plugin | null = null,
    parent: Plugin | null = null,
    keepWorldTransform = true,
  ): boolean {
    return treeEdits.moveObjects(this, [object], undoredo, { next, parent }, keepWorldTransform);
  }

  /**
   * The recorder comes last here, not second as in `add` and `move`. A null in third place
   * therefore means no `next`.
   */
  replace(
    oldObject: Plugin,
    newObject: Plugin,
    next: Plugin | null = null,
    parent: Plugin | null = null,
    undoredo: Recorder = null,
  ): boolean {
    return treeEdits.replace(this, oldObject, newObject, { next, parent }, undoredo);
  }

  /**
   * Takes no recorder and returns no result. An edit that the user should be able to undo goes
   * through `remove`.
   */
  atomicRemove(object: Plugin): void {
    treeEdits.atomicRemove(this, object);
  }

  /**
   * Works on the tree directly, past `treeEdits`, and so takes neither a recorder nor a choice
   * about the name. What it returns is the live list. As `objects` was taken from the tree once,
   * the tree has to change that array in place; a new array would leave `objects` behind.
   */
  insert(object: Plugin, next: Plugin | null = null): readonly Plugin[] {
    this.tree.insertRoot(object, next);
    return this.objects;
  }

  sortDecals(): void {
    treeEdits.sortDecals(this);
  }

  toggleObjectsTurnedOn(objects: readonly Plugin[], undoredo: Recorder = null, value?: boolean): void {
    toggleFlag(TURNED_ON, objects, undoredo, value);
  }

  /** The meshes of the same type that share the object's geometry, itself included. */
  getLinkedGeometryObjects(object: Plugin): Plugin[] {
    // Anything but a `BufferObject` is linked to itself alone.
    if (!(object instanceof BufferObject)) return [object];
    const { type, geometry } = object;
    // Geometries are compared by identity, so an equal copy isn't linked. The search covers the
    // tree alone, which means that a mesh outside it is missing from its own result.
    return this.getAllRecursive().filter(
      (other) => other instanceof BufferObject && other.type === type && other.geometry === geometry,
    );
  }

  /** Deletes the unused textures too. */
  deleteUnusedMaterials(undoredo: Recorder = null): void {
    this.materialSweeper.sweep(undoredo);
  }

  // Change tracking

  connectChangesTracker(tracker: LibraryChangeListener, undoredo: Recorder = null): void {
    connectChangesTracker(this, tracker, undoredo);
  }

  bindAllUIsToTracker(): void {
    bindAllUIsToTracker(this);
  }

  onLibraryObjectChange(change: PluginChange, undoredo: Recorder = null): void {
    onLibraryObjectChange(this, change, undoredo);
  }

  addFontFromUserInterfaces(element: UserInterface): void {
    // The cast relies on `canHaveFont()`. The font can still be null or undefined, and `addFont`
    // gets it as it is.
    if (element.canHaveFont())
      this.fonts.addFont((element.settings as { readonly font?: QeltFont | null }).font);
  }

  // Node ids and healing

  /** Call after any change that can leave a reference dangling. */
  markSaveHealDirty(): void {
    // Both steps belong together: an edit that can leave a reference dangling can also change
    // which ids are active.
    this.isDirtySinceHeal = true;
    this.activeNodeIds = null;
  }

  shouldRunSaveHeal(): boolean {
    return this.isDirtySinceHeal;
  }

  /**
   * Lowers the flag and keeps the cached ids. `healAllDanglingReferences` has no such step of its
   * own, so the caller that heals has to add this one.
   */
  markSaveHealCompleted(): void {
    this.isDirtySinceHeal = false;
  }

  /** For changes that leave no reference dangling, such as that a group of interactions goes. */
  forgetActiveNodeIds(): void {
    this.activeNodeIds = null;
  }

  getActiveNodeIds(): ReadonlySet<string> {
    // Collected once, then handed out as the same set until it is dropped. A caller that keeps the
    // set across an edit may be left with old ids.
    this.activeNodeIds ??= nodeIds.collectActiveNodeIds(this);
    return this.activeNodeIds;
  }

  isLiveResolvableNodeId(id: string): boolean {
    return nodeIds.isLiveResolvableNodeId(this, id);
  }

  /** The ids that are known to be stored. */
  getPersistedNodeIds(): ReadonlySet<string> {
    // This is the live set behind a readonly type, so a caller that holds it sees later changes.
    // Changes are made through the methods below.
    return this.persistedNodeIds;
  }

  markNodesPersisted(ids: Iterable<string>): void {
    // Blank ids are skipped, so an item without an id leaves no entry.
    for (const id of ids) if (id) this.persistedNodeIds.add(id);
  }

  forgetPersistedNodeIds(ids: Iterable<string>): void {
    for (const id of ids) this.persistedNodeIds.delete(id);
  }

  clearPersistedNodeIds(): void {
    this.persistedNodeIds.clear();
  }

  /**
   * The default is taken at the time of the call and so reflects the edits made up to then. With a
   * and b marked, a active and c saved, the set ends up as a and c.
   */
  reconcilePersistedNodeIds(savedIds: Iterable<string>, activeIds = this.getActiveNodeIds()): void {
    nodeIds.reconcilePersistedNodeIds(this, savedIds, activeIds);
  }

  removeMissingInteractionDependencies(interaction: Interaction, report?: RepairLog | null): void {
    removeMissingInteractionDependencies(this, interaction, report);
  }

  /**
   * Goes through all interactions, not just changed ones. With a report the repairs are listed in
   * it; without one they are logged and counted.
   */
  healAllDanglingReferences(report?: RepairLog | null): void {
    for (const interaction of this.interactions.getAll())
      this.removeMissingInteractionDependencies(interaction, report);
  }

  getDanglingInteractionRepairCount(): number {
    return this.danglingInteractionRepairCount;
  }

  /**
   * Healing adds to the count without starting anew, so a caller that wants the number for one
   * load resets it beforehand.
   */
  resetDanglingInteractionRepairCount(): void {
    this.danglingInteractionRepairCount = 0;
  }

  // What the scene uses

  /** Includes the materials that interactions switch to. */
  getAllUsedMaterials(visibleOnly = false): MaterialInterface[] {
    return used.getAllUsedMaterials(this, visibleOnly);
  }

  /**
   * The textures of the ground plane are included just while the plane is enabled.
   */
  getAllUsedTextures(visibleOnly = false): QeltTexture[] {
    return used.getAllUsedTextures(this, visibleOnly);
  }

  getAllUsedAnimations(objects: readonly Plugin[] = this.objects): Animation[] {
    return used.getAllUsedAnimations(this, objects);
  }

  /**
   * Being in the library is enough to count as used, as it is for selections and variables below.
   */
  getAllUsedInteractions(): Interaction[] {
    return this.interactions.getAll();
  }

  getAllUsedPluginSelections(): PluginSelection[] {
    return this.pluginSelections.getAll();
  }

  /**
   * Here presence isn't enough: a state counts when an interaction refers to it. The same goes for
   * the sounds below.
   */
  getAllUsedTransformationStates(): TransformationState[] {
    return this.interactions.getAllInteractedObjects().transformationStates;
  }

  getAllInteractionSounds(): Sound[] {
    return this.interactions.getAllInteractedObjects().sounds;
  }

  getAllUsedSounds(): Sound[] {
    return this.getAllInteractionSounds();
  }

  /**
   * Without `part`, no single part of the interactions is singled out; `getAllUsedAPIEvents` asks
   * in this way.
   */
  getAllInteractionEventsAPI(part?: InteractionPart): QeltEvent[] {
    return used.getAllInteractionEvents(this, part);
  }

  getAllUsedAPIEvents(): QeltEvent[] {
    return this.getAllInteractionEventsAPI();
  }

  getAllUsedVariables(): Variable[] {
    return this.variableLibrary.getAll();
  }

  /** A data set with no link at all carries its own table; one with an empty link has nothing yet. */
  getAllUsedDataSets(): DataSet[] {
    // The comparison has to be this strict. Undefined passes it, whereas a test for truth would
    // also drop the data sets that carry their own table.
    return this.dataSetLibrary.getAll().filter((dataSet) => dataSet.getLink() !== "");
  }

  getAllUsedGeometryUV1Data(): GeometryUV1Data[] {
    return used.getAllUsedGeometryUV1Data(this);
  }

  getAllReferencedBones(): Set<Plugin> {
    return used.getAllReferencedBones(this);
  }

  getInteractionActionSelfObjects(interaction: Interaction): LibraryObject[] {
    return getSelfObjects(this, interaction);
  }

  // The base state

  generateStateMap(transformOnly = false): baseState.StateMap {
    return baseState.generateStateMap(this, transformOnly);
  }

  /**
   * Replaces the map instead of merging into it, so after a call with `transformOnly` nothing is
   * left of an earlier full one. Code that still holds the result of `getBaseState` keeps the old
   * map.
   */
  generateBaseStateMap(transformOnly = false): void {
    this.pBaseStateMap = this.generateStateMap(transformOnly);
  }

  getBaseState(): baseState.StateMap {
    return this.pBaseStateMap;
  }

  getBaseValue(holder: LibraryObject, field: string): unknown {
    return baseState.getBaseValue(this, holder, field);
  }

  /**
   * Takes any state map, not just the base one. `generateStateMap` makes a suitable one without
   * storing it, for a caller that wants to return to a moment of its own choice.
   */
  resetToState(
    states: baseState.StateMap,
    filter?: baseState.StateFilter | null,
    transformOnly = false,
  ): void {
    baseState.resetToState(this, states, filter, transformOnly);
  }

  resetToBaseState(filter?: baseState.StateFilter | null): void {
    this.resetToState(this.pBaseStateMap, filter);
  }

  stopAndResetAnimationToBaseState(animation: Animation): void {
    // The argument is evaluated first, so the animation has been stopped before values are reset
    // and can't write over them. What `stopAnimations` returns serves as the filter that limits
    // the reset.
    this.resetToBaseState(this.animations.stopAnimations([animation]));
  }

  loadPendingTransformations(): void {
    baseState.loadPendingTransformations(this);
  }

  // Configurator choices and scene configurations

  getConfigurationOptions(): configurator.ConfigurationOption[] {
    return configurator.getConfigurationOptions(this);
  }

  getCurrentConfigurationState(visibleOnly = false): ConfiguratorRecord[] {
    return configurator.getCurrentConfigurationState(this, visibleOnly);
  }

  setCurrentConfigurationState(changes: configurator.ConfigurationChanges): ConfiguratorRecord[] {
    return configurator.setCurrentConfigurationState(this, changes);
  }

  /**
   * Brings stored project states into the form that `setCurrentConfigurationState` takes.
   * `Required` promises that no part of the changes is left undefined.
   */
  projectStatesToCurrStateProps(
    projectStates: readonly ProjectState[],
  ): Required<configurator.ConfigurationChanges> {
    return configurator.toConfigurationChanges(projectStates);
  }

  getMaterialState(target: ObjectOrSelection | null): MaterialRecord[] {
    return configurator.getMaterialState(target);
  }

  getProjectDirectLink(): string {
    // An address set by the host wins; the function is asked just while `publicPage` is unset.
    return this.publicPage ?? getProjectDirectLink();
  }

  getSceneState(scope: ObjectOrSelection | null = null, visibleOnly = false): ProjectState[] {
    return getSceneState(this, scope, visibleOnly);
  }

  getFUIVisibilityState(placements: Placements): VisibilityRecord[] {
    return getFUIVisibilityState(this, placements);
  }

  /**
   * The counterpart of `setProjectExtraStateDataFromConfiguration`, which applies such values to a
   * library.
   */
  getAdditionalInteractionConfigData(): PlayerState {
    return getPlayerState(this);
  }

  getShareableProjectConfiguration(placements: Placements, camera?: Plugin | null): SceneConfiguration {
    return configurations.getShareableConfiguration(this, placements, camera);
  }

  /**
   * Takes a whole configuration and no recorder. The two methods below take its halves: the
   * project states, which can be recorded for undo, and everything besides them, which can't.
   */
  loadSceneConfiguration(configuration: SceneConfiguration): void {
    configurations.loadConfiguration(this, configuration);
  }

  setProjectStateFromConfiguration(projectStates: readonly ProjectState[], undoredo: Recorder = null): void {
    applySceneState(this, projectStates, undoredo);
  }

  setProjectExtraStateDataFromConfiguration(configuration: Omit<SceneConfiguration, "projectStates">): void {
    applyPlayerState(this, configuration);
  }

  getConfigurationIdentifier(projectStates?: readonly ProjectState[] | null): string {
    return configurations.getConfigurationIdentifier(this, projectStates);
  }
}
