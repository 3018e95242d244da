/*
 * Turns a scene library into one payload of nodes, binaries and files. A request passes the retry
 * guard of getNodesToSave, then save lets a NodeWriter and a BinaryWriter gather everything, with
 * the project node added once its dependency list is complete. Then come the abort check, the
 * healing of dangling references, the consistency check and the conversion to repo nodes. The two
 * reports start afresh with each save, while the known hashes and the retry count outlive it.
 */
import { FilePurpose } from "../api/enums";
import type { JsonObject } from "../api/records/apiRecords";
import type { NodeInfo } from "../api/records/nodeInfo";
import { NodeType } from "../api/records/nodeType";
import { ErrorReportType } from "../core/enums";
import { SerializationError } from "../core/files/serializationError";
import { createInternalCredits } from "../core/settings/credits";
import { MAX_NODE_DESCRIPTION_LENGTH, MAX_NODE_NAME_LENGTH } from "../core/settings/projectDefaults";
import type { ProjectInfo } from "../core/settings/projectInfo";
import { getUuidV4String } from "../core/uuid";
import { ITEM_KIND_NAMES } from "../library/itemKinds";
import type { SceneLibrary } from "../library/sceneLibrary";
import type { Camera } from "../scene/cameras/camera";
import { processProjectUUIDs, UUIDProcessing } from "./archive/processProjectUUIDs";
import { convertNodesToRepoNodes } from "./archive/repoNode";
import { moveIdToFront } from "./projectNodeGraph";
import type { ProjectPayload } from "./projectPayload";
import { writeProjectSettings } from "./projectSettings";
import { installReportHooks, type SerializerMap } from "./reportHooks";
import { BinaryWriter, KnownHashes } from "./saving/binaryWriter";
import { checkConsistency } from "./saving/checkConsistency";
import { NodeWriter, type WriteOptions } from "./saving/nodeWriter";
import {
  collectReferencedObjectIds,
  forceIncludeMissingNodes,
  healDanglingNodeDependencies,
} from "./saving/payloadRepair";
import {
  addRepairReason,
  createPayloadRepairReport,
  createSaveHealReport,
  type PayloadRepairReport,
  SaveAbortReason,
  type SaveHealReport,
} from "./saving/saveReports";
import type { SaveSpec } from "./tracking/saveSpec";

/**
 * Twenty retries in a row are let through and the 21st throws.
 */
const MAX_RETRIES = 20;

/**
 * The flags subset, withoutSceneSettings and skipErrors come from WriteOptions. They are
 * independent of publish, so a published subset and a plain subset are both possible and differ in
 * id, type and name.
 */
export interface SaveRequest extends WriteOptions {
  readonly saveSpec: SaveSpec;
  /**
   * Saving changes this object: the author's credit is added to its root credits.
   */
  readonly projectInfo: ProjectInfo;
  /** Joins the project's credits. */
  readonly authorId: string;
  /** The viewer's orbit camera. */
  readonly defaultCamera: Camera;
  /** The camera of the scene that the viewer looks through. */
  readonly attachedCamera?: Camera | null;
  /** The project node gets a new id and the type of a published copy. */
  readonly publish?: boolean;
  /**
   * Null or undefined means no thumbnail, but an object whose blob is null is still handed to the
   * binary writer.
   */
  readonly thumbnail?: { readonly blob: Blob | null } | null;
  /**
   * Left out of the project node when only a subset is saved.
   */
  readonly screenshots?: readonly Blob[];
  /** In place of the project's name. */
  readonly name?: string;
  /** Whether this repeats a save that was aborted. */
  readonly retry?: boolean;
}

/** Turns a scene library into a payload: a node for each item that the save spec chooses, and their binaries. */
export class ProjectSaver {
  /**
   * Shared by the BinaryWriter of each save, so that hashes verified after one save count in the
   * next.
   */
  private readonly knownHashes = new KnownHashes();
  private saving = false;
  /**
   * Cleared when a save ends, not when it starts, which is why an abort made between two saves
   * hits the next one.
   */
  private abortRequested = false;
  private abortReason: SaveAbortReason = SaveAbortReason.Default;
  private retries = 0;
  private lastSaveHealReport = createSaveHealReport();
  private lastIncrementalPayloadRepairReport = createPayloadRepairReport();

  constructor(
    private readonly library: SceneLibrary,
    private readonly nodeSerializerMap: SerializerMap,
    private readonly errorCallback: (error: unknown) => void,
  ) {
    // The hooks go onto the same map that each NodeWriter gets, so they must be in place before
    // the first save.
    installReportHooks(nodeSerializerMap, library);
  }

  /** Resolves with null when the save was aborted. One saver runs one save at a time. */
  async getNodesToSave(request: SaveRequest): Promise<ProjectPayload | null> {
    if (!request.saveSpec)
      throw new SerializationError("Cannot serialize project: missing save specification");
    // Counts retries in a row; a request without the retry flag sets it back to 0. This and the
    // limit sit before the try block, so a refused retry leaves the count above the limit, and
    // further retries are refused until a fresh request comes.
    this.retries = request.retry ? this.retries + 1 : 0;
    if (request.retry) console.info(`Serialization attempt: ${this.retries}/${MAX_RETRIES}`);
    if (this.retries > MAX_RETRIES) throw new SerializationError("Hold on! Project needs a moment to save.");

    this.saving = true;
    // Stays false when save throws, so an error resets the retry count just as a success does.
    // Only an abort keeps it for the next retry.
    let isAborted = false;
    try {
      const payload = await this.save(request);
      isAborted = payload === null;
      return payload;
    } finally {
      this.saving = false;
      this.abortRequested = false;
      if (!isAborted) this.retries = 0;
    }
  }

  /** Stops the running save, or the next one, once its nodes are built. */
  abort(): void {
    // Nothing is interrupted here: save reads the flag once, after it has added the project node.
    // A call that comes during the later healing and checking no longer stops that save.
    this.abortRequested = true;
  }

  getAbortReason(): SaveAbortReason {
    // Tells about the latest aborted save. A later success doesn't reset it, so read it only after
    // a null result.
    return this.abortReason;
  }

  isSaving(): boolean {
    return this.saving;
  }

  /**
   * Each save puts a new object here, so a report fetched earlier isn't updated by a later save.
   * An aborted save never reaches the step that fills in removedNodeRefs.
   */
  getLastSaveHealReport(): SaveHealReport {
    return this.lastSaveHealReport;
  }

  getLastIncrementalPayloadRepairReport(): PayloadRepairReport {
    return this.lastIncrementalPayloadRepairReport;
  }

  /** Declares that storage has these binaries, so that saves leave them out while they are unchanged. */
  markBinaryHashesVerified(hashes: Iterable<string>): void {
    for (const hash of hashes) this.knownHashes.verifiedHashesThisSession.add(hash);
  }

  clearVerifiedBinaryHashes(): void {
    this.knownHashes.verifiedHashesThisSession.clear();
  }

  private async save(request: SaveRequest): Promise<ProjectPayload | null> {
    const { library } = this;
    const { projectInfo, subset = false, thumbnail } = request;
    this.lastSaveHealReport = createSaveHealReport();
    this.lastIncrementalPayloadRepairReport = createPayloadRepairReport();
    // Must come before any node is written, because healAndCheck and collectActiveNodes later read
    // the active ids of this save.
    library.forgetActiveNodeIds();
    // Healing changes the library itself, so it has to precede the writer, which reads from it.
    if (library.shouldRunSaveHeal()) {
      library.healAllDanglingReferences(this.lastSaveHealReport);
      library.markSaveHealCompleted();
    }

    // One writer serves the nodes, the thumbnail and the screenshots, so that all their binaries
    // end up in the same payload list.
    const binaries = new BinaryWriter(library, this.knownHashes);
    const writer = new NodeWriter(library, this.nodeSerializerMap, binaries, {
      ...request,
      onError: this.errorCallback,
    });
    const data = await this.writeScene(writer, request);
    // Has to run before the project node is built, since that node copies the credits into a new
    // array.
    addAuthorCredit(projectInfo, request.authorId);
    this.lastIncrementalPayloadRepairReport = await forceIncludeMissingNodes(
      library,
      writer,
      data.nodeDependencies,
      subset,
    );

    // The name is falsy without a thumbnail, and the project node then gets an empty thumbnail
    // list.
    const thumbnailName =
      thumbnail && (await binaries.writeThumbnail(thumbnail.blob, subset ? "published scene" : "scene"));
    // Publishing gives a fresh id, while any subset records the source project's id as its fork
    // origin. A subset that isn't published starts with the source's id, which is replaced when
    // the ids are recreated below.
    const project = writer.add({
      id: request.publish ? getUuidV4String() : projectInfo.getModelUuidAsSaved(),
      type: request.publish ? NodeType.PROJECT_PUBLISHED : NodeType.PROJECT,
      name: data.name,
      description: request.withoutSceneSettings ? "" : projectInfo.getDescription(),
      data,
      keywords: projectInfo.getTags(),
      thumbnails: thumbnailName ? [thumbnailName] : [],
      screenshots: subset ? [] : request.screenshots?.map((blob) => binaries.writeScreenshot(blob)),
      forkedFromId: subset ? projectInfo.getModelUuidAsSaved() : projectInfo.getForkedFromProjectID(),
      instanceId: projectInfo.getInstanceId(),
      credits: [...projectInfo.getRootCredits()],
      files: [],
      published: projectInfo.getPublished(),
      zintaraSettings: (data.settings as { zintaraSettings?: JsonObject }).zintaraSettings,
    });

    // Checked before the healing, so an aborted save skips that work. The reason depends on
    // whether meshing runs at this moment, not on when abort was called.
    if (this.abortRequested) {
      this.abortReason = library.getMeshingInProgress() ? SaveAbortReason.Meshing : SaveAbortReason.Default;
      return null;
    }
    // The project node is already among the writer's nodes, so its own dependencies are healed and
    // checked too.
    await this.healAndCheck(writer, request.skipErrors);

    const files = projectInfo.getAllProjectFiles();
    const payload: ProjectPayload<NodeInfo> = {
      rootNodes: [project.id],
      nodes: writer.nodes,
      binaries: binaries.binaries,
      files: request.withoutSceneSettings
        ? files.filter(({ purpose }) => purpose !== FilePurpose.THUMB_CUSTOM)
        : files,
      activeNodes: this.collectActiveNodes(writer.nodes),
      projectId: "",
    };
    // New ids are made only after the whole payload is assembled, so that one pass sees everything
    // in it. The project node then goes first among the roots.
    if (subset) {
      processProjectUUIDs(payload, UUIDProcessing.RECREATE);
      payload.rootNodes = moveIdToFront(payload.rootNodes, project.id);
    }
    // String() comes before slice because a loaded name may be no string: 7 becomes "7", and a
    // missing name becomes empty text.
    for (const node of payload.nodes) {
      node.name = String(node.name ?? "").slice(0, MAX_NODE_NAME_LENGTH);
      node.description = String(node.description).slice(0, MAX_NODE_DESCRIPTION_LENGTH);
    }
    return convertNodesToRepoNodes(payload);
  }

  /** Writes the nodes of every kind, and returns the data of the project node that ties them together. */
  private async writeScene(writer: NodeWriter, request: SaveRequest) {
    const { library } = this;
    const { defaultCamera, attachedCamera, projectInfo } = request;
    // The result holds, for each kind, the ids to list. The environment and the view camera are
    // written inside the callback, within processAll.
    const ids = await writer.processAll(request.saveSpec, async () => {
      await writer.processEnvironment(request.saveSpec);
      writer.processViewCamera(defaultCamera);
    });
    reportDroppedAnimations(library, ids.Animation.length);

    const isLive = (id: string) => library.isLiveResolvableNodeId(id);
    const environmentId = library.rendererSettings.background.hdrOptions.databaseId;
    const { Variable, DataSet, objects, Material, Texture, panels } = ids;
    // This repeats the ids of the kinds named above. The set keeps an id at its first place, so
    // variables, data sets and objects stay in front.
    const allItems = ITEM_KIND_NAMES.flatMap((kind) => ids[kind]);
    // biome-ignore format: the order of the stored list
    const candidates = new Set([
      ...Variable, ...DataSet, ...objects, ...Material, ...Texture, environmentId, defaultCamera.databaseId, ...panels, ...allItems,
    ]);
    // The view camera is no item of the library, and a variable may have left it while the nodes were written.
    const listed = new Set([
      ...[...candidates].filter(isLive),
      defaultCamera.databaseId,
      ...Variable.filter((id) => writer.nodeIds.has(id)),
    ]);
    // Adding to the set appends at the end, or does nothing if the camera is listed already.
    if (attachedCamera && isLive(attachedCamera.databaseId)) listed.add(attachedCamera.databaseId);

    // Positions here are what the node stores as indices, so from now on ids may be appended but
    // not moved or removed. With variable v, object a, material m and a view camera c that isn't a
    // library item, the list is v, a, m, c: the child index of a is 1 and mainCameraIdx is 3.
    const nodeDependencies = [...listed];
    const indices = new Map(nodeDependencies.map((id, index) => [id, index]));
    // An id that isn't listed gives -1, as does a missing attached camera.
    const indexOf = (id: string | undefined) => indices.get(id ?? "") ?? -1;
    const orbitSettings = {
      mainCameraIdx: indexOf(defaultCamera.databaseId),
      attachedCameraIdx: indexOf(attachedCamera?.databaseId),
    };
    // A given name is used unchanged, while "Car" becomes "Car subset" for an unpublished subset.
    // The settings writer appends to the very array stored as nodeDependencies, so the ids it adds
    // are saved as well.
    return {
      type: "SCENE",
      name: request.name || projectInfo.getName() + (request.subset && !request.publish ? " subset" : ""),
      visible: true,
      locked: false,
      translation: [0, 0, 0],
      rotation: [0, 0, 0, 1],
      rotationEuler: [0, 0, 0],
      rotationType: "euler",
      scale: [1, 1, 1],
      comments: [],
      childrenDependencyIndices: objects.map(indexOf),
      uiChildrenDependencyIndices: panels.map((_, index) => index),
      settings: request.withoutSceneSettings
        ? { orbitSettings }
        : writeProjectSettings(library, orbitSettings, nodeDependencies),
      primitives: [],
      nodeDependencies,
      binaryDependencies: [],
      referenceDependencies: [],
    };
  }

  private async healAndCheck({ nodes, nodeIds, errors }: NodeWriter, skipErrors = false): Promise<void> {
    const active = this.library.getActiveNodeIds();
    // A stored node counts only while it is still active. With a and b stored, b and c active and
    // c just written, b and c are available, and a reference to a is dangling.
    const kept = [...this.library.getPersistedNodeIds()].filter((id) => active.has(id));
    const available = new Set([...kept, ...nodeIds]);

    const removed = healDanglingNodeDependencies(nodes, available, active);
    this.lastSaveHealReport.removedNodeRefs = removed;
    this.lastIncrementalPayloadRepairReport.healedDeadRefCount = removed.length;
    this.lastIncrementalPayloadRepairReport.payloadNodeCountAfter = nodes.length;
    if (removed.length > 0) addRepairReason(this.lastIncrementalPayloadRepairReport, "dead_ref_healed");

    // With skipErrors the check receives the writer's error list, otherwise null. The list is
    // reported afterwards as one joined error, and the save goes on unless the callback throws.
    await checkConsistency(nodes, available, skipErrors ? errors : null);
    if (errors.length > 0) this.errorCallback(new SerializationError(errors.join(", ")));
  }

  /**
   * Unites the library's active ids, the written nodes with their reference dependencies, and the
   * objects referenced elsewhere in the library. The set drops ids that several of these sources
   * share.
   */
  private collectActiveNodes(nodes: readonly NodeInfo[]): string[] {
    const ofNodes = nodes.flatMap(({ id, data }) => [id, ...(data.referenceDependencies ?? [])]);
    return [
      ...new Set([
        ...this.library.getActiveNodeIds(),
        ...ofNodes,
        ...collectReferencedObjectIds(this.library),
      ]),
    ];
  }
}

/**
 * Relies on getRootCredits handing out the project's own list, because the credit is pushed onto
 * it. Matching by author id keeps repeated saves from adding the same author twice.
 */
function addAuthorCredit(projectInfo: ProjectInfo, authorId: string): void {
  const credits = projectInfo.getRootCredits();
  if (credits.some((credit) => "orbidenCredit" in credit && credit.orbidenCredit?.authorId === authorId))
    return;
  credits.push(createInternalCredits(projectInfo.getModelUuidAsSaved(), authorId));
}

/**
 * With five animations in the library and three written, it reports two dropped. It only sends a
 * message and never stops the save.
 */
function reportDroppedAnimations(library: SceneLibrary, usedCount: number): void {
  const totalCount = library.animations.getAll().length;
  if (totalCount <= usedCount) return;
  const droppedCount = totalCount - usedCount;
  library.throwSentryErrorCb(
    ErrorReportType.MESSAGE,
    `Dropped ${droppedCount} animation(s) with no animated plugins in the active scene`,
    { droppedCount: String(droppedCount), usedCount: String(usedCount), totalCount: String(totalCount) },
  );
}
