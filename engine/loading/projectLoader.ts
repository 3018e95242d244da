import type { NodeInfo } from "../api/records/nodeInfo";
import { isProjectNodeType, NodeType } from "../api/records/nodeType";
import { isAbort } from "../core/async/abort";
import { yieldToPage } from "../core/async/yieldToPage";
import { ErrorReportCategory, ErrorReportType } from "../core/enums";
import { fileDataFromBuffer, NamedBlob } from "../core/files/files";
import type { ProjectFile } from "../core/settings/projectInfo";
import { Signal } from "../core/signal";
import type { SceneLibrary } from "../library/sceneLibrary";
import { BGOptions } from "../materials/environment/bgOptions";
import { nodeInfoToRepoNode } from "./archive/repoNode";
import { fetchProjectBinaries } from "./load/fetchProjectBinaries";
import { GraphLoad, type LoadOptions, type NodeResult, type ViewCameraCallback } from "./load/graphLoad";
import { QeltImportType } from "./load/importType";
import {
  findMissingNodeIds,
  healMissingNodes,
  removeMissingBinaries,
  warnMultiplyReferencedNodes,
} from "./load/loadHealing";
import {
  createLoadOutcome,
  excludeRemovedBinaryFailures,
  type LoadOutcome,
  markStandInNodes,
} from "./load/loadOutcome";
import { NodeGraphDeserializer } from "./load/nodeGraphDeserializer";
import { PreloadedProjectData } from "./load/preloadedProjectData";
import {
  addSceneLoadedData,
  loadProjectNodeAsData,
  loadProjectNodeIntoLibrary,
  type SceneLoadedData,
} from "./load/projectNodeLoader";
import type { ProjectNodeGraph } from "./projectNodeGraph";
import type { ProjectPayload } from "./projectPayload";
import { installReportHooks, type SerializerMap } from "./reportHooks";

/** Nothing for a project that went into the library, its parts for one that didn't, and the object of any other node. */
export type LoadResult = SceneLoadedData | NodeResult | undefined;

const HISTORY_FAILURE = "Load heal history restore failed; falling back to placeholders";
const MAX_REPORTED_IDS = 200;

type ChosenOptions = Partial<Pick<LoadOptions, "keepLibraryItem" | "signal">>;

/** Turns node graphs into the content of one scene library. Bad data is reported and left out; the load goes on. */
export class ProjectLoader {
  /** Emits the images of the viewer's controls that a project names, when its parts are returned. */
  readonly sigProjectRef = new Signal<ProjectFile>();
  readonly sigLoaded = new Signal();
  /** The project's environment image can't be read, so that the default one is loaded. */
  readonly sigEnvironmentFailed = new Signal();
  /** The binaries of these nodes are fetched once for all loads. */
  readonly nodeTypesToCache = new Set<NodeType>([NodeType.TEXTURE]);
  /** Finds missing nodes in the project's history. */
  restoreMissingNodesCb: ((rootId: string, missingIds: string[]) => Promise<NodeInfo[]>) | null = null;

  private readonly cachedBinariesMap = new Map<string, ArrayBuffer>();
  private originalRootId: string | null = null;
  private lastLoadOutcome: LoadOutcome | null = null;
  private installedProjects = 0;
  private lastLoad: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly library: SceneLibrary,
    private readonly initCameraForViewControls: ViewCameraCallback,
    /** The library's own: they report to it. */
    private readonly nodeSerializerMap: SerializerMap,
    private readonly fetchDefaultEnv: () => Promise<NodeInfo | null | undefined>,
  ) {
    installReportHooks(nodeSerializerMap, library);
  }

  /**
   * Loads a graph that has its binaries, as that of an archive does: nothing is healed or fetched. The page gets turns
   * between the nodes.
   */
  async synchronousLoad(
    importType: QeltImportType,
    rootId: string | undefined,
    graph: ProjectNodeGraph,
    { keepLibraryItem = false, signal }: ChosenOptions = {},
  ): Promise<LoadResult> {
    const { result, load } = await this.inTurn(() =>
      this.load(rootId, graph, { importType, keepLibraryItem, signal }),
    );
    if (this.lastLoadOutcome) noteFailedNodes(this.lastLoadOutcome, load);
    return result;
  }

  /** Heals the graph, fetches the binaries that its nodes name by URL, and loads it. See `getLastLoadOutcome`. */
  async progressiveLoad(
    importType: QeltImportType,
    rootId: string | undefined,
    graph: ProjectNodeGraph,
    { keepLibraryItem = false, signal }: ChosenOptions = {},
  ): Promise<LoadResult> {
    warnMultiplyReferencedNodes(graph);
    const outcome = createLoadOutcome();
    this.lastLoadOutcome = outcome;

    const restoredNodeIds = await this.restoreMissingNodesFromHistory(rootId ?? "", graph);
    const healed = healMissingNodes(graph);
    const { binaries, failures } = await this.fetchBinaries(graph, signal);
    const report = {
      ...healed,
      restoredNodeIds,
      removedBinaries: removeMissingBinaries(graph.nodes, failures),
    };
    if (Object.values(report).some((list) => list.length > 0)) outcome.loadHealReport = report;
    outcome.fetchedBinaryIds = binaries.map(({ name }) => name);
    outcome.failures = excludeRemovedBinaryFailures(failures, report.removedBinaries);

    return this.inTurn(async () => {
      this.library.resetDanglingInteractionRepairCount();
      const { result, load } = await this.load(
        rootId,
        { ...graph, binaries },
        { importType, keepLibraryItem, signal },
      );
      noteFailedNodes(outcome, load);
      outcome.droppedNodeDependencies = load.dropped;
      outcome.danglingInteractionRepairs = this.library.getDanglingInteractionRepairCount();
      return result;
    });
  }

  progressiveLoadNode(
    importType: QeltImportType,
    node: NodeInfo,
    options?: ChosenOptions,
  ): Promise<LoadResult> {
    return this.progressiveLoad(importType, node.id, { nodes: [node], rootNodes: [node.id] }, options);
  }

  /** Fetches a project's binaries and returns it in stored form, without touching the library. */
  async preload(graph: ProjectNodeGraph, projectId: string): Promise<ProjectPayload> {
    warnMultiplyReferencedNodes(graph);
    const { binaries, failures } = await this.fetchBinaries(graph);
    if (failures.length > 0)
      throw new Error(`Failed to load ${failures.length} binaries required for preload`);
    return {
      rootNodes: graph.rootNodes,
      nodes: graph.nodes.map(nodeInfoToRepoNode),
      binaries: binaries.map((binary) =>
        "blob" in binary
          ? binary
          : new NamedBlob(fileDataFromBuffer(binary.arrayBuffer, binary.name).file, binary.name),
      ),
      files: graph.nodes.find(({ id }) => id === graph.originalRootId)?.files ?? [],
      activeNodes: graph.nodes.map(({ id }) => id),
      projectId,
    };
  }

  /** Adds what a load has returned to the library, and records the scene's base state. */
  initSceneLoadedData(data?: SceneLoadedData | null): void {
    if (data) addSceneLoadedData(this.library, data);
    this.library.generateBaseStateMap(false);
  }

  /** Appends the missing nodes that the callback finds, and resolves with their ids. */
  async restoreMissingNodesFromHistory(rootId: string, graph: ProjectNodeGraph): Promise<string[]> {
    const missingIds = this.restoreMissingNodesCb ? findMissingNodeIds(graph) : [];
    if (!this.restoreMissingNodesCb || missingIds.length === 0) return [];
    try {
      const restored = await this.restoreMissingNodesCb(rootId, missingIds);
      for (const node of restored) graph.nodes.push(node);
      return restored.map(({ id }) => id);
    } catch (error) {
      console.warn(HISTORY_FAILURE, error);
      const workspaceId = this.library.projectInfo.getOwnerId();
      this.report(HISTORY_FAILURE, {
        projectId: rootId,
        failedIdsCount: String(Math.min(missingIds.length, MAX_REPORTED_IDS)),
        missingIdsCount: String(missingIds.length),
        error: String(error),
        ...(workspaceId && { workspaceId }),
      });
      return [];
    }
  }

  /** That of the progressive load that began last, which may be the default environment's. */
  getLastLoadOutcome(): LoadOutcome | null {
    return this.lastLoadOutcome;
  }

  setOriginalRootId(id: string | null): void {
    this.originalRootId = id;
  }

  getOriginalRootId(): string | null {
    return this.originalRootId;
  }

  /** Runs the loads one after the other: each builds on what the library holds. */
  private inTurn<Result>(load: () => Promise<Result>): Promise<Result> {
    const result = this.lastLoad.then(load);
    const forget = () => {}; // or the queue would keep the last load's data alive
    this.lastLoad = result.then(forget, forget);
    return result;
  }

  private fetchBinaries({ nodes, binaries }: ProjectNodeGraph, signal?: AbortSignal) {
    return fetchProjectBinaries(nodes, {
      cache: this.cachedBinariesMap,
      cachedTypes: this.nodeTypesToCache,
      present: binaries,
      signal,
    });
  }

  private async load(
    rootId: string | undefined,
    graph: ProjectNodeGraph,
    options: Omit<LoadOptions, "initCameraForViewControls">,
  ): Promise<{ result: LoadResult; load: GraphLoad }> {
    const { library, initCameraForViewControls } = this;
    const deserializer = new NodeGraphDeserializer(
      this.nodeSerializerMap,
      new PreloadedProjectData(graph),
      library,
    );
    const load = new GraphLoad(library, deserializer, { ...options, initCameraForViewControls });
    const root = rootId ? deserializer.data.getNode(rootId) : undefined;
    if (!rootId || !(root || deserializer.getExisting(rootId)))
      throw new Error("Loader could not find the scene node.");

    const isProject = root !== undefined && isProjectNodeType(root.type);
    if (isProject) {
      // First, since its image takes longest to get ready for a frame. Within the turn it is unpacked and goes to a worker.
      await load.visitEnvironment(root);
      await yieldToPage();
    }
    deserializer.inflateGeometries(options.signal);
    let result: LoadResult;
    if (isProject) {
      result = await this.loadProject(load, root);
    } else {
      result = await load.visit(rootId);
      for (const formula of load.adoptFormulas()) formula.interpret();
    }
    this.reportDamage(load, graph);
    this.sigLoaded.emit();
    return { result, load };
  }

  private async loadProject(load: GraphLoad, node: NodeInfo): Promise<SceneLoadedData | undefined> {
    const dependencies = await load.visitDependencies(node);
    if (!load.isAdding) return loadProjectNodeAsData(load, node, dependencies, this.sigProjectRef);
    // The page gets a turn before and after the one long step.
    await yieldToPage();
    load.options.signal?.throwIfAborted();
    loadProjectNodeIntoLibrary(load, node, dependencies);
    await yieldToPage();
    load.options.signal?.throwIfAborted();
    this.library.deleteUnusedMaterials();
    this.installedProjects++;
    if (this.library.rendererSettings.background.hdrOptions.hdrImage)
      this.library.sigUpdateMaterialThumbnailer.emit();
    const hasOwnBackground = dependencies.some((dependency) => dependency instanceof BGOptions);
    // Offline this always fails, and the scene does without.
    this.loadDefaultEnvironment(load, hasOwnBackground).catch((error) => {
      if (!isAbort(error)) console.warn("The default environment did not load:", error);
    });
    return undefined;
  }

  /** Lights a scene that has no readable environment image. What the project has chosen stays, and what was chosen meanwhile. */
  private async loadDefaultEnvironment(load: GraphLoad, hasOwnBackground: boolean): Promise<void> {
    const project = this.installedProjects;
    const { background } = this.library.rendererSettings;
    const { hdrImage: unreadable } = background.hdrOptions;
    if (unreadable !== null) {
      const isReadable = await unreadable.load().then(
        () => true,
        () => false,
      );
      if (isReadable || background.hdrOptions.hdrImage !== unreadable) return;
      this.sigEnvironmentFailed.emit();
    }
    const former = background.clone();
    const node = await this.fetchDefaultEnv();
    if (!node || project !== this.installedProjects) return;
    const { keepLibraryItem } = load.options;
    const loaded = await this.progressiveLoadNode(QeltImportType.WITH_SCENE_SETTINGS, node, {
      keepLibraryItem,
    });
    if (!(loaded instanceof BGOptions) || project !== this.installedProjects) return;
    if (background.hdrOptions.hdrImage !== unreadable) return;
    if (unreadable !== null) {
      const { hdrImage } = loaded.hdrOptions;
      await hdrImage?.load();
      if (hdrImage) unreadable.borrowPixels(hdrImage); // a save must keep the project's own
    } else if (hasOwnBackground || !background.equalsInBasicOptions(former))
      background.hdrOptions.copy(loaded.hdrOptions);
    else background.copy(loaded);
    this.library.sigUpdateMaterialThumbnailer.emit();
  }

  private reportDamage({ damage }: GraphLoad, { phantomIds = [] }: ProjectNodeGraph): void {
    const lists = {
      missingNodeIds: [...phantomIds, ...damage.missingNodeIds],
      failedNodeIds: [...damage.failedNodeIds],
      missingBinaries: [...damage.missingBinaries],
    };
    if (Object.values(lists).some((list) => list.length > 0))
      this.report("Parts of the project could not be loaded", lists);
  }

  private report(message: string, data: Record<string, unknown>): void {
    this.library.throwSentryErrorCb(ErrorReportType.MESSAGE, message, data, ErrorReportCategory.LOAD);
  }
}

function noteFailedNodes(outcome: LoadOutcome, { damage }: GraphLoad): void {
  if (damage.failedNodeIds.size > 0)
    outcome.loadHealReport = markStandInNodes(outcome.loadHealReport, [...damage.failedNodeIds]);
}
