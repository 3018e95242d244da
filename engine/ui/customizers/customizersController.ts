/*
 * Turns changes of the scene, its interface elements and its materials into rebuilds of the
 * customizers they affect. The change handlers map what changed to root customizers and collect
 * them in one set, which a single display frame drains into `renderPopup`; added elements skip the
 * frame and start rendering at once. A render first waits for the textures, checks that its
 * customizer is still there, and then hands over to `FuiController` for building and placing. Two
 * mode objects, one active at a time, decide which customizers are visible. `init` must run before
 * anything is rendered.
 */
import { waitAtMost } from "../../core/async/waitAtMost";
import { Listeners } from "../../core/listeners";
import type { LibraryObject } from "../../core/model/libraryObject";
import type { Recorder } from "../../core/undoRedo";
import type { InteractionEventDispatcher } from "../../interactions/runtime/interactionEventDispatcher";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { MaterialChangeType } from "../../materials/materialEnums";
import type { MaterialChange } from "../../materials/materialInterface";
import type { Viewport } from "../../render/viewport";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import type { Plugin, PluginChange } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import type { Selection } from "../../scene/selection/selection";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { Container } from "../framework/container";
import type { UIChange, UserInterface } from "../model/userInterface";
import { CUSTOMIZER_TYPE, UIChangeType } from "../model/vocabulary";
import { Customizer } from "../model/widgets/customizer";
import { SwitcherSettings } from "../model/widgets/switcherSettings";
import type { WebCompPopup } from "../panels/webCompPopup";
import { getAffectedByChoice, getAffectedByVisibility, getCustomizerRoot } from "./affectedElements";
import type { CUSTOMIZER_MODE } from "./customizerMode";
import { FuiController, type FuiControllerOptions } from "./fuiController";
import { EditModeCallbacks } from "./modes/editModeCallbacks";
import type { ModeCallbacks } from "./modes/modeCallbacks";
import { ViewModeCallbacks } from "./modes/viewModeCallbacks";
import { getCustomizerOrder } from "./placement/getCustomizerOrder";
import { isDocked } from "./styling/cssValues";
import { SwitcherPreviews } from "./switcherPreviews";
import { getReferencedObjects } from "./widgets/switcherChoices";

/** A texture that neither loads nor fails must not keep the panels away. */
const TEXTURE_WAIT_MS = 8000;

export interface CustomizersOptions extends Omit<FuiControllerOptions, "getOperationMode" | "isInitialized"> {
  readonly interactionDispatcher: InteractionEventDispatcher;
  readonly mode: CUSTOMIZER_MODE;
  /** Records the changes of the switchers' preview slots. */
  readonly undoRedo?: Recorder;
}

/** Keeps the scene's customizers in step with the scene: it decides when each is rebuilt. */
export class CustomizersController {
  readonly previews: SwitcherPreviews;
  private readonly library: SceneLibrary;
  private readonly fuiController: FuiController;
  private readonly modes: { readonly VIEW: ViewModeCallbacks; readonly EDIT: EditModeCallbacks };
  private mode: ModeCallbacks;
  private initialized = false;
  /**
   * Together with `initialized` this lets the thumbnailer and `init` come in either order: the
   * later of the two starts the renders ahead.
   */
  private isThumbnailerReady = false;
  private readonly needsUpdate = new Set<Customizer>();
  /** The customizers whose render waits for textures. */
  private readonly rendering = new Set<Customizer>();
  private frame: number | null = null;
  /** The objects of a move, which the library reports as removed and added again. */
  private movedObjects = new Set<Plugin>();
  private readonly awaitedTextures = new WeakSet<QeltTexture>();
  private texturesLoaded = Promise.resolve();
  private readonly connections = new Listeners();

  constructor(private readonly options: CustomizersOptions) {
    const { library, interactionDispatcher, materialThumbnailer } = options;
    this.library = library;
    this.previews = new SwitcherPreviews(library.uiLibrary, options.undoRedo ?? null);
    this.fuiController = new FuiController({
      ...options,
      // Called lazily: `mode` is assigned only after this constructor call returns, so reading the
      // mode during it would fail on undefined.
      getOperationMode: () => this.getOperationMode(),
      isInitialized: () => this.initialized,
    });
    // Both objects live as long as the controller. Only the one in `mode` is active, and
    // `setOperationMode` disposes it before the other starts.
    this.modes = {
      VIEW: new ViewModeCallbacks(this, library, interactionDispatcher),
      EDIT: new EditModeCallbacks(this, library),
    };
    this.mode = this.modes[options.mode];
    this.mode.init();
    this.connections.connect(materialThumbnailer.sigInit, () => {
      this.isThumbnailerReady = true;
      if (this.initialized) this.thumbnailAllMaterials();
    });
    this.connections.connect(interactionDispatcher.sigRequestFUIPositions, (request) => {
      request.positions = this.getFuiInteractionPlacmentMap();
    });
  }

  getFuiController(): FuiController {
    return this.fuiController;
  }

  getFloatingCustomizerWrapper(): Container<WebCompPopup> {
    return this.options.popupWrapper;
  }

  getOperationMode(): CUSTOMIZER_MODE {
    return this.mode.type;
  }

  setOperationMode(mode: CUSTOMIZER_MODE): void {
    if (mode === this.mode.type) return;
    this.mode.dispose();
    this.mode = this.modes[mode];
    this.mode.init();
  }

  /** Runs for each scene. Nothing is rendered before the first call. */
  init(): void {
    // From here on `FuiController` applies interaction requests directly. Those that came earlier
    // stay queued until `applyAllQueuingRequests` is called, which doesn't happen here.
    this.initialized = true;
    // Popups left from a former scene go, while those whose customizer is still in the library
    // stay. The list is a copy, so removing during the loop skips none.
    for (const customizer of this.fuiController.getCustomizers()) {
      if (!this.library.uiLibrary.contains(customizer)) this.fuiController.removePopup(customizer);
    }
    this.thumbnailAllMaterials();
  }

  /** Leaves no popup, listener or timer behind. */
  dispose(): void {
    // Renders that are still waiting for textures look at this flag when they resume, and stop.
    this.initialized = false;
    if (this.frame !== null) cancelAnimationFrame(this.frame);
    this.frame = null;
    this.needsUpdate.clear();
    this.connections.removeAll();
    this.mode.dispose();
    this.fuiController.release();
  }

  // Rendering

  renderUIsOfType(type: CUSTOMIZER_TYPE): Promise<void>[] {
    const customizers = this.library.uiLibrary.getAll().filter((element) => element instanceof Customizer);
    return customizers.filter(({ settings }) => settings.type === type).map((each) => this.renderPopup(each));
  }

  renderAllCustomizers(): Promise<void>[] {
    return [
      ...this.renderUIsOfType(CUSTOMIZER_TYPE.DOCKED),
      ...this.renderUIsOfType(CUSTOMIZER_TYPE.FLOATING),
    ];
  }

  /** Waits for the scene's textures, whose sizes the swatches need. */
  async renderPopup(customizer: Customizer | null): Promise<void> {
    if (!this.initialized || !customizer) return;
    await this.awaitTextures();
    // Taken out before the checks below: a customizer that stayed in the set after an early return
    // would never be rendered by `renderSoon` again. Elements added from here on start a new
    // render, while those added during the wait are part of this one.
    this.rendering.delete(customizer);
    const { uiLibrary } = this.library;
    // The wait can take seconds, in which the controller may have been disposed or the customizer
    // removed.
    if (!this.initialized || !uiLibrary.contains(customizer)) return;
    this.previews.flush();
    const elements = uiLibrary.getAll();
    const objects = elements.some((each) => each.getObjectListParent()) ? this.library.getAllRecursive() : [];
    // This build already shows the current state, so a rebuild queued during the wait would only
    // repeat it.
    this.needsUpdate.delete(customizer);
    const order = getCustomizerOrder(elements, objects);
    this.fuiController.renderPopup(customizer, order, this.mode.isCustomizerVisible(customizer));
  }

  /** Queues a rebuild for the next display frame; repeated calls are merged. */
  addCustomizersThatNeedUpdate(customizers: readonly (Customizer | null | undefined)[]): void {
    if (!this.initialized) return;
    // The set merges repeats: three changes to one customizer within a frame leave one entry and
    // cause one render. Null entries, from elements without a customizer, are dropped.
    for (const customizer of customizers) if (customizer) this.needsUpdate.add(customizer);
    if (this.needsUpdate.size === 0) return;
    this.frame ??= requestAnimationFrame(() => {
      // Frame and set are reset before any render starts, so that changes made from then on get a
      // frame of their own.
      this.frame = null;
      const waiting = [...this.needsUpdate];
      this.needsUpdate.clear();
      for (const customizer of waiting) void this.renderPopup(customizer);
    });
  }

  /** Fills the thumbnailer's cache ahead of the swatches, which report the failures. */
  thumbnailAllMaterials(): void {
    if (!this.isThumbnailerReady) return;
    const references = this.previews.getMaterialSwitchers().map((element) => element.getReferenceObject());
    const objects = references.flatMap(getReferencedObjects);
    // The set drops repeats, so a material shared by five objects is requested once.
    for (const material of new Set(objects.flatMap((object) => object.getAllMaterialsRecursive())))
      this.options.materialThumbnailer.createRender(material).catch(() => {});
  }

  // Popups

  applyAllQueuingRequests(): void {
    this.fuiController.applyAllQueuingRequests();
  }

  getFuiInteractionPlacmentMap(): Map<Customizer, Plugin> {
    return this.fuiController.getFuiInteractionPlacmentMap();
  }

  forEachFloatingUi(callback: (popup: WebCompPopup) => void): void {
    this.options.popupWrapper.forEach(callback);
  }

  /** Frames the item of a floating popup that has the given id. */
  highlightComponent(customizerId: string, itemId: string): void {
    // `FuiController.renderPopup` writes `update` to the same attribute, so a rebuild replaces the
    // id set here. Without a floating popup for the customizer nothing happens.
    this.options.popupWrapper.getItemByDatabaseId(customizerId)?.setAttribute("selectedchild", itemId);
  }

  hideAllPopups(): void {
    for (const popup of this.fuiController.getAllPopups()) popup.setVisible(false);
  }

  setVisiblePopupByCustomizer(customizer: Customizer, visible: boolean): void {
    const popup = this.fuiController.getPopupById(customizer.getDatabaseId());
    if (!popup) return;
    popup.setVisible(visible);
    this.addCustomizersThatNeedUpdate([customizer]);
  }

  // Changes

  onCanvasResize(): void {
    this.fuiController.setCanvasSize();
  }

  onPreRender(viewport?: Viewport): void {
    this.mode.onPreRender(viewport);
  }

  onLibraryObjectChange({ self, type, data }: PluginChange): void {
    const { library, previews } = this;
    if (library.uiLibrary.isEmpty()) return;
    switch (type) {
      case PluginChangeType.MOVE: {
        const { oldParent, newParent } = data as { oldParent: Plugin | null; newParent: Plugin | null };
        // Moving a switcher S with children A and B stores all three. The REMOVE of each then
        // keeps its preview, and the ADD takes it out of the set without adding a preview again.
        // Any other object that moves to a new parent isn't recorded, so the usual removal and
        // adding of previews applies.
        if (self instanceof ObjectSwitcher || oldParent === newParent)
          this.movedObjects = new Set(self.getChildrenAndThisRecursive());
        break;
      }
      case PluginChangeType.ADD:
        // `delete` tells whether the object was part of the move and at the same time ends its
        // exemption, so a later real ADD counts again.
        if (!this.movedObjects.delete(self)) previews.addObjSwitcherPreview(self);
        previews.invalidateMaterials();
        break;
      case PluginChangeType.REMOVE:
        // Only looks, without deleting, because the ADD that follows still needs the entry.
        if (!this.movedObjects.has(self)) previews.removeObjSwitcherPreview(self);
        previews.invalidateMaterials();
        break;
      case PluginChangeType.MATERIAL:
        previews.invalidateMaterials();
        this.queueRoots(getAffectedByChoice(library, self));
        break;
      case PluginChangeType.OBJECT_SWITCHER:
        // Another variant also shows and hides the objects below the switcher.
        this.queueRoots([...getAffectedByChoice(library, self), ...getAffectedByVisibility(library, self)]);
        break;
      case PluginChangeType.VISIBILITY:
        this.queueRoots(getAffectedByVisibility(library, self));
        break;
    }
  }

  onUserInterfaceChange({ self, type, data }: UIChange): void {
    switch (type) {
      case UIChangeType.REMOVE:
        if (!(self instanceof Customizer)) this.queueRoots([self]);
        else if (!isDocked(self.settings)) this.fuiController.removePopup(self);
        break;
      case UIChangeType.ADD:
      case UIChangeType.SET_CHILD:
        this.renderSoon(getCustomizerRoot(self));
        break;
      case UIChangeType.OBJECT_REFERENCE:
        // The preview slots of the newly referenced objects are added before the rebuild is
        // queued. A cleared reference comes as null.
        if (self.settings instanceof SwitcherSettings) {
          for (const object of getReferencedObjects((data as { new: LibraryObject | null }).new))
            this.previews.addAllMsPreviewOfRefObject(object);
        }
        this.queueRoots([self]);
        break;
      case UIChangeType.SETTINGS:
      case UIChangeType.SETTINGS_BINARY:
      case UIChangeType.UNSET_CHILD:
      case UIChangeType.VISIBILITY:
        this.queueRoots([self]);
        break;
    }
  }

  onMaterialChange({ type }: MaterialChange): void {
    if (type === MaterialChangeType.APPEARANCE) return;
    // Only the kind of change is read, not the material, so all swatch switchers are marked and
    // rebuilt, whichever material changed.
    const swatches = this.previews.getMaterialSwitchers().filter(({ settings }) => settings.isSwatch());
    for (const { settings } of swatches) settings.swatchesNeedUpdate = true;
    this.queueRoots(swatches);
  }

  /** Only the edit mode follows the selection. */
  onSelectionChange(selection: Selection): void {
    if (this.mode === this.modes.EDIT) this.modes.EDIT.onSelectionChange(selection);
  }

  private queueRoots(elements: readonly UserInterface[]): void {
    this.addCustomizersThatNeedUpdate(elements.map(getCustomizerRoot));
  }

  /** Doesn't wait for a display frame. A new panel reports each of its elements, and is still built once. */
  private renderSoon(customizer: Customizer | null): void {
    // `initialized` has to be checked before the customizer is recorded, because `renderPopup`
    // would return at once and leave it in `rendering`. With a panel of ten elements, the first
    // report starts the render and the others end here.
    if (!this.initialized || !customizer || this.rendering.has(customizer)) return;
    this.rendering.add(customizer);
    void this.renderPopup(customizer);
  }

  /** All renders wait for one promise, so they resume in the order in which they were started. */
  private awaitTextures(): Promise<void> {
    const { textures } = this.library;
    // Only textures not seen before start a new wait. If three are known and a fourth is added,
    // one new promise replaces the old one; further calls return it, resolved or not, until
    // another texture appears.
    const added = textures.getAll().filter((texture) => !this.awaitedTextures.has(texture));
    // Marked before the wait ends, so a texture that ran into the time limit doesn't start another
    // wait by itself.
    for (const texture of added) this.awaitedTextures.add(texture);
    if (added.length > 0) this.texturesLoaded = waitAtMost(textures.awaitTextureLoad(), TEXTURE_WAIT_MS);
    return this.texturesLoaded;
  }
}
