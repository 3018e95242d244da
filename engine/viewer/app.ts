import type { AnalyticsLogger } from "../api/analytics/analyticsLogger";
import { FilePurpose } from "../api/enums";
import { ResourcesSDK } from "../api/graphql/resourcesSdk";
import type { CloudUser } from "../api/identity/cloudUser";
import { IdentityManager } from "../api/identity/identityManager";
import type { ShareView } from "../api/records/shareView";
import type { FetchedProject } from "../api/requests/projectQueries";
import { fetchProjectSharingInfo, type ProjectSharingInfo } from "../api/requests/projectSharingInfo";
import { createProjectStateId } from "../api/requests/projectStates";
import type { CloudWorkspace } from "../api/requests/workspaceQueries";
import { isAbort, untilAborted } from "../core/async/abort";
import { ViewCameraType } from "../core/enums";
import { Listeners } from "../core/listeners";
import { Vector2 } from "../core/math";
import { AppContext, type EngineConfiguration } from "../core/settings/appContext";
import { Signal } from "../core/signal";
import type { Recorder, UndoRedo } from "../core/undoRedo";
import { deepEquals } from "../core/values/plainValues";
import { EventManager } from "../embed/eventManager";
import { createQeltApi, type QeltApi } from "../embed/qeltApi";
import { QeltSearchParams } from "../embed/qeltSearchParams";
import { ExportController } from "../export/exportController";
import { GizmoController } from "../gizmos/gizmoController";
import { InteractionEventDispatcher } from "../interactions/runtime/interactionEventDispatcher";
import { SceneLibrary } from "../library/sceneLibrary";
import { ProjectLoader } from "../loading/projectLoader";
import type { ProjectSaver } from "../loading/projectSaver";
import { DefaultChangesTracker } from "../loading/tracking/defaultChangesTracker";
import { Selector } from "../render/picking/selector";
import { MaterialThumbnailer } from "../render/thumbnails/materialThumbnailer";
import type { Camera } from "../scene/cameras/camera";
import { Selection } from "../scene/selection/selection";
import { NodeSerializerMap } from "../serialization/nodeSerializerMap";
import { CUSTOMIZER_MODE } from "../ui/customizers/customizerMode";
import { CustomizersController } from "../ui/customizers/customizersController";
import type { HotspotController } from "../ui/customizers/hotspots/hotspotController";
import type { ZintaraUi } from "../ui/overlay/zintaraUi";
import { OrbitControls, PreviewConstraintsFromCameraBehavior } from "./controls/orbitControls";
import { MouseController } from "./input/mouseController";
import { buildImported } from "./lifecycle/buildImported";
import { createOverlay } from "./lifecycle/createOverlay";
import { type ExternalProjectRequest, loadEmptyScene, loadExternalProject } from "./lifecycle/loadFiles";
import { loadSceneWithModel } from "./lifecycle/loadPublishedProject";
import { halt, release, releaseScene } from "./lifecycle/release";
import { AssetManager } from "./managers/assetManager";
import { EnvLoader } from "./managers/envLoader";
import { SavingManager } from "./managers/savingManager";
import { SceneManager } from "./managers/sceneManager";
import { ViewerRenderer } from "./rendering/viewerRenderer";
import type { WebXRManager } from "./xr/webXRManager";

export interface AppOptions {
  /** Where the engine's own files lie; by default "/zintara/assets" on the domain. */
  readonly assetsPath?: string;
  readonly iconsSpriteUrl?: string;
  /** The canvas takes no keyboard focus. */
  readonly embedded?: boolean;
  /** The viewer has the page to itself, even in a shadow root: wheel and swipes never scroll. */
  readonly fullPage?: boolean;
  readonly penAsMouse?: boolean;
  /** For a canvas that is scaled by a CSS transform. */
  readonly useVisualBounds?: boolean;
  /** "auto", the default, hibernates while the page is hidden. */
  readonly hibernationPolicy?: string;
  /** The caller runs `loadProject`, after `bindAll`. */
  readonly deferLoad?: boolean;
  /** The viewer asks for no user or workspace, and logs no usage. */
  readonly skipIdentity?: boolean;
  /**
   * The recorder of an editor. The viewer adds to its steps what follows from them, such as the references that a removed
   * item loses.
   */
  readonly undoredo?: UndoRedo;
}

/** Created up front: the stack of an error keeps its callers alive, and a logged error is kept by the console. */
const RELEASED = new DOMException("The viewer was released.", "AbortError");
const CLEARED = new DOMException("The scene was cleared.", "AbortError");
/** Of the viewers that are elements of other pages. */
let elementCount = 0;
const { KEEP_CURRENT, COPY_FROM_CAMERA } = PreviewConstraintsFromCameraBehavior;

/**
 * One viewer: it builds and owns the services that show a project in a host element, and `bindAll` connects them. How
 * scenes are loaded and released is in `lifecycle/`.
 */
export class App {
  /** After the empty scene, after a published project and after every external one. */
  readonly sigSceneLoaded = new Signal();
  /** In place of `sigSceneLoaded`, for a project that is opened for AR only. */
  readonly sigAROnlyLoaded = new Signal();
  readonly sigLinkChange = new Signal();
  readonly sigXRChosen = new Signal();
  /** The API has emitted the event for the first scene shown. It emits it again whenever a host asks. */
  readonly sigApiReady = new Signal();
  /** With the reason. In place of `sigApiReady`, when there is no first scene to show. */
  readonly sigLoadFailed = new Signal<unknown>();
  readonly sigDrop = new Signal<DragEvent>();
  /** A dropped file has started to load. */
  readonly sigDropLoad = new Signal<Promise<void>>();
  readonly onDrop = (event: DragEvent): void => void this.sigDrop.emit(event);
  /** All that is undone when the viewer is released. */
  readonly connections = new Listeners();
  private readonly life = new AbortController();
  /** Aborts when the viewer is released. */
  readonly lifetime = this.life.signal;
  private scene = new AbortController();

  /** What the gizmo transforms. */
  readonly selection = new Selection();
  /** What lies under the pointer. */
  readonly highlightedSet = new Selection();
  /** In normalised canvas coordinates. */
  readonly lastPointerCoordinates = new Vector2();

  readonly conf: EngineConfiguration;
  /** Begins the names of font faces, which the whole page sees. Empty in a page of the viewer's own. */
  readonly fontPrefix: string;
  readonly resourcesApi: ResourcesSDK;
  readonly parameters: QeltSearchParams;
  readonly ui: ZintaraUi;
  readonly mouseController: MouseController;
  readonly library: SceneLibrary;
  readonly defaultChangesTracker = new DefaultChangesTracker();
  readonly renderer: ViewerRenderer;
  readonly selector: Selector;
  readonly gizmoController: GizmoController;
  readonly interactionsController: InteractionEventDispatcher;
  readonly orbitControls: OrbitControls;
  readonly materialThumbnailer: MaterialThumbnailer;
  readonly customizersController: CustomizersController;
  readonly identityManager: IdentityManager = this.own(new IdentityManager(this));
  readonly sceneManager: SceneManager = new SceneManager(this);
  readonly envLoader: EnvLoader = new EnvLoader(this);
  readonly serializers = new NodeSerializerMap().map;
  readonly exportController: ExportController = new ExportController(() => this.renderer.getTextureCache());
  readonly savingManager: SavingManager;
  readonly loader: ProjectLoader;
  readonly assetManager: AssetManager;

  /** Made by `bindAll`. */
  hotspotBindings: HotspotController | undefined;
  /** Made once a project allows XR on a device that has it. */
  xr: WebXRManager | undefined;
  // Made by `loadProject`
  eventManager: EventManager | undefined;
  sharedProject: FetchedProject | undefined;
  /**
   * Identifies the configuration that the project's link shows: as it was loaded, or as it was published since. Null
   * when it changed while it was being published.
   */
  linkedConfiguration: string | null = "";
  private ownApi: QeltApi | undefined;
  private chosenXR: boolean | undefined;

  /** Keeps a published project from being loaded. */
  isLoadingLocked = false;
  readonly startLoadingTime = new Date();
  finishLoadingTime: Date | undefined;
  private runningImports = 0;

  /** @param domain the platform's origin; by default the page's own */
  constructor(
    readonly documentRoot: Document | ShadowRoot,
    readonly webComponent?: HTMLElement | null,
    readonly domain?: string,
    readonly appOptions: AppOptions = {},
  ) {
    const { connections, getLogger } = this;
    const assetsPath = appOptions.assetsPath ?? `${domain || location.origin}/zintara/assets`;
    this.conf = { origin: domain ?? "", assetsPath };
    new AppContext(this.conf);
    this.assetManager = new AssetManager(assetsPath); // its files arrive while the rest is built
    this.resourcesApi = new ResourcesSDK(domain);

    this.fontPrefix = this.isInWebcomponent() ? `qelt${++elementCount}-` : "";
    const ui = createOverlay(documentRoot, appOptions, connections, this.fontPrefix);
    const library = new SceneLibrary();
    const canvasContainer = ui.getDockedWrapper().element();
    this.ui = ui;
    this.library = library;
    this.parameters = new QeltSearchParams(
      (id) => this.getProjectInfo(id),
      documentRoot,
      webComponent,
      library.projectInfo,
    );
    connections.add(() => releaseScene(this));
    library.previewControlsSettings.useVisualBounds = appOptions.useVisualBounds ?? false;
    library.interactions.limits.isInPage = this.isInPage();
    library.connectChangesTracker(this.defaultChangesTracker, this.undoredo);

    try {
      const { rendererSettings: settings, uv1Library } = library;
      const { hibernationPolicy } = appOptions;
      this.renderer = this.own(
        new ViewerRenderer({ settings, uv1Library, canvasContainer, hibernationPolicy }),
      );
    } catch (error) {
      connections.removeAll(); // without WebGL, the caller has no viewer to release
      throw error;
    }
    const { renderer } = this;
    renderer.showAspectRatioBars = false;
    this.selector = new Selector(renderer.picking);
    renderer.picking.selector = this.selector;
    this.gizmoController = this.own(new GizmoController(renderer, this.selection, this.undoredo));
    this.gizmoController.setSnappingDependencies(this.selector, library);
    renderer.gizmo = this.gizmoController.gizmo;
    this.mouseController = this.own(new MouseController(renderer.canvas));
    this.mouseController.settings.penAsMouse = appOptions.penAsMouse ?? false;

    const switches = { focusOnPointerDown: !appOptions.embedded };
    this.orbitControls = this.own(
      new OrbitControls(canvasContainer, library.previewControlsSettings, switches),
    );
    this.orbitControls.setViewFromCamera(renderer.viewport.camera, COPY_FROM_CAMERA);
    this.interactionsController = new InteractionEventDispatcher(library, {
      renderer,
      getLogger,
      getCurrentCamera: () => this.orbitControls.getCamera(),
      meetsCameraCondition: (condition, object) => this.orbitControls.meetsCameraCondition(condition, object),
      isXRAvailable: () => renderer.xrSupport.isDeviceSupported() && this.isXREnabledForConditions(),
      isARAvailable: () => Boolean(this.getLink()?.ar.enabled),
      createProjectStateId: (projectId, state) => createProjectStateId(projectId, state, domain),
    });

    this.materialThumbnailer = this.own(new MaterialThumbnailer(renderer));
    this.customizersController = this.own(
      new CustomizersController({
        library,
        popupWrapper: ui.getPopupWrapper(),
        dockedWrapper: ui.getDockedWrapper(),
        materialThumbnailer: this.materialThumbnailer,
        viewport: renderer.viewport,
        interactionDispatcher: this.interactionsController,
        canvas: renderer.canvas,
        mode: CUSTOMIZER_MODE.VIEW,
        getLogger,
        fontPrefix: this.fontPrefix,
      }),
    );

    this.savingManager = new SavingManager(library, this.serializers);
    this.loader = new ProjectLoader(
      library,
      (camera, type) => this.initCameraForViewControls(camera, type),
      this.serializers,
      () => this.whileAlive(this.envLoader.fetchDefaultEnvironment()),
    );
    if (!appOptions.deferLoad) this.runInBackground(this.loadProject());
  }

  // Loading

  /** Exists once `loadProject` has read the embed parameters. */
  get api(): QeltApi {
    if (!this.ownApi) throw new Error("The viewer has no API before loadProject");
    return this.ownApi;
  }

  /** Loads what the embed parameters name: a published project, or else the empty scene. Once for each viewer. */
  async loadProject(): Promise<void> {
    try {
      await this.loadFirstScene();
    } catch (error) {
      this.sigLoadFailed.emit(error);
      throw error;
    }
  }

  private async loadFirstScene(): Promise<void> {
    await this.whileAlive(this.parameters.getParamsFromURL());
    this.setLoadingLock(this.parameters.mode !== "");
    // Together: a host may add listeners as soon as the API responds.
    this.ownApi = createQeltApi(this);
    this.eventManager = new EventManager(this.library);
    this.assetManager.setApi(this.api);
    if (!this.isEmptyScene() && !this.shouldSkipIdentity()) {
      await this.identityManager.initUser();
      await this.whileAlive(this.identityManager.initWorkspace());
    }
    const startsEmpty = this.isEmptyScene() || this.isUploadModuleScene();
    await (startsEmpty ? loadEmptyScene(this) : loadSceneWithModel(this));
  }

  isEmptyScene(): boolean {
    return !this.parameters.model && this.parameters.mode === "";
  }

  isUploadModuleScene(): boolean {
    return !this.parameters.model && this.parameters.mode === "upload";
  }

  setLoadingLock(isLocked: boolean): void {
    this.isLoadingLocked = isLocked;
  }

  /** Imports a project archive or model files into the scene, and shows the result. */
  loadExternalProject(request: ExternalProjectRequest): Promise<void> {
    return loadExternalProject(this, request);
  }

  async loadARandXRImages(): Promise<void> {
    const { arSettings, webxrSettings } = this.library.zintaraSettings;
    const { assetManager } = this;
    arSettings.buttonSettings.image = await assetManager.getFileByPurpose(FilePurpose.AR_BUTTON);
    webxrSettings.buttonSettings.image = await assetManager.getFileByPurpose(FilePurpose.WEBXR_ENTER_BUTTON);
    webxrSettings.buttonSettings.exitImage = await assetManager.getFileByPurpose(
      FilePurpose.WEBXR_EXIT_BUTTON,
    );
  }

  initCameraForViewControls(camera: Camera, type: ViewCameraType): void {
    if (type === ViewCameraType.ATTACHED)
      this.orbitControls.setViewFromCamera(camera, COPY_FROM_CAMERA, { tilting: true });
    else if (type === ViewCameraType.DEFAULT) this.orbitControls.setViewFromCamera(camera, KEEP_CURRENT);
  }

  /** While this holds, the changes of the scene are not those of a user. */
  get isImporting(): boolean {
    return this.runningImports > 0;
  }

  /** Aborts when the scene is cleared or the viewer released, after which a running import must add nothing. */
  get sceneLifetime(): AbortSignal {
    return this.scene.signal;
  }

  clearScene(): void {
    this.scene.abort(CLEARED);
    this.scene = new AbortController();
    this.selection.clear();
    this.library.clearLibraryData();
    this.customizersController.init(); // a docked panel outlasts the removal of its element
    this.renderer.requestRender();
  }

  /** Runs a step that fills the library, and builds the meshes of what it adds. */
  async runImport<T>(step: () => Promise<T>): Promise<T> {
    this.runningImports++;
    const formerObjects = new Set(this.library.objects);
    const fill = async () => {
      const result = await step();
      await buildImported(this, formerObjects);
      return result;
    };
    const work = fill().finally(() => {
      this.runningImports--;
      if (this.destroyed) releaseScene(this); // it may have gone on filling
    });
    return this.whileAlive(work);
  }

  // Saving and exporting

  /** Null in a viewer, which records no undo steps. */
  get undoredo(): Recorder {
    return this.appOptions.undoredo ?? null;
  }

  readonly changesTracker = this.defaultChangesTracker;

  get saver(): ProjectSaver {
    return this.savingManager.saver;
  }

  getNodesToSave(...request: Parameters<ProjectSaver["getNodesToSave"]>) {
    return this.savingManager.getNodesToSave(...request);
  }

  getExportController(): ExportController {
    return this.exportController;
  }

  // Lifetime

  get destroyed(): boolean {
    return this.lifetime.aborted;
  }

  /** Rejects with an `AbortError` when the viewer is released before the work is done. */
  readonly whileAlive = <T>(work: Promise<T>): Promise<T> => untilAborted(work, this.lifetime);

  /** For work that nobody waits for. */
  runInBackground(work: Promise<unknown>): void {
    this.whileAlive(work).catch((error) => isAbort(error) || console.error(error));
  }

  /** Runs a set-up after every load. What it has connected is undone before its next run. */
  onEachScene(setUp: (connections: Listeners) => void): void {
    const connections = new Listeners();
    this.connections.add(() => connections.removeAll());
    this.connections.connect(this.sigSceneLoaded, () => {
      connections.removeAll();
      setUp(connections);
    });
  }

  /** Hibernates, and stops all that moves or sounds. */
  halt(): void {
    halt(this);
  }

  /** Frees all that the viewer holds and takes its elements off the page. Never throws. */
  release(): void {
    if (this.destroyed) return;
    this.life.abort(RELEASED);
    this.scene.abort(RELEASED);
    release(this);
  }

  /** Releases the viewer and removes its host element. */
  destroy(): void {
    this.release();
    if (this.documentRoot instanceof ShadowRoot) this.documentRoot.host.remove();
  }

  private own<Service extends { dispose(): void }>(service: Service): Service {
    this.connections.add(() => service.dispose());
    return service;
  }

  // Surroundings

  shouldSkipIdentity(): boolean {
    return this.appOptions.skipIdentity === true;
  }

  readonly getLogger = (): AnalyticsLogger | undefined => this.identityManager.logger;

  readonly getEventManager = (): EventManager | undefined => this.eventManager;

  getLoggedUser(): CloudUser | null | undefined {
    return this.identityManager.user;
  }

  /** How the project is shared; nothing without a published project. */
  getLink(): ShareView | undefined {
    return this.parameters.link;
  }

  /** For hosts that share the project, or change how it is shared. */
  setLink(link: ShareView): void {
    if (deepEquals(link, this.parameters.link)) return;
    this.parameters.link = link;
    this.chosenXR = undefined;
    this.sigLinkChange.emit();
  }

  /** Whether the project is shown with XR: as chosen, else as it is shared, else as its author has set it. */
  isXREnabled(): boolean {
    return (
      this.chosenXR ??
      this.getLink()?.ar.button?.enable_xr ??
      this.library.zintaraSettings.webxrSettings.enabled
    );
  }

  /** For the project's conditions. A link that turns XR off only hides the button: the author's setting still counts. */
  private isXREnabledForConditions(): boolean {
    const isLeftToAuthor = this.chosenXR === undefined;
    return this.isXREnabled() || (isLeftToAuthor && this.library.zintaraSettings.webxrSettings.enabled);
  }

  /** Holds until another link is set. */
  chooseXR(isEnabled: boolean): void {
    this.chosenXR = isEnabled;
    this.library.zintaraSettings.webxrSettings.enabled = isEnabled;
    this.sigXRChosen.emit();
  }

  getWorkspace(): CloudWorkspace | undefined {
    return this.identityManager.workspace;
  }

  getProjectInfo(projectId: string): Promise<ProjectSharingInfo> {
    return fetchProjectSharingInfo(this.resourcesApi, projectId);
  }

  isInIframe(): boolean {
    return !this.appOptions.fullPage && window.self !== window.top;
  }

  isInWebcomponent(): boolean {
    return !this.appOptions.fullPage && this.documentRoot instanceof ShadowRoot;
  }

  /** Whether the viewer is part of another page. */
  isInPage(): boolean {
    return this.isInIframe() || this.isInWebcomponent();
  }
}
