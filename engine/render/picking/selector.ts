/*
 * Turns a pointer position into a Selection by reading index pixels around it and translating them
 * back into objects, handles or mesh elements. An index query first sets the scene flags and
 * stores its inputs in the shared render data, then reads a square of pixels. That order matters:
 * a synchronous read collects the scene from this state at once, and `fillRenderOptions` takes the
 * same state for later drawing. The state stays until the next such query replaces it. Pixels
 * carry their own lookup targets, so indices are resolved against what was drawn rather than the
 * present scene.
 */
import { constants } from "../../core/constants";
import { Matrix4 } from "../../core/math";
import { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import { Selection } from "../../scene/selection/selection";
import { SelectionMask } from "../../scene/selection/selectionMask";
import { RenderScene } from "../scene/renderScene";
import { addElements } from "./elementHits";
import type { HitQuery } from "./hitQuery";
import { chooseSelectorPixel, type IndexPair, rankPixelsInCircle, type SelectorIndex } from "./selectorIndex";
import { type SelectorInputs, SelectorRenderData } from "./selectorRenderData";
import { SelectRenderScene } from "./selectRenderScene";
import { hitSplatObject, hitSplatPoints, isSplatCloud } from "./splatHits";

/** The fields of the pre-render event that ask for the index textures to be drawn. */
export interface SelectorRenderOptions {
  /** Places the whole scene, in XR. */
  readonly additionalTransform: Matrix4 | null;
  /**
   * Written by `fillRenderOptions` together with the two flags below; `additionalTransform` is its
   * input and has to be there before the call.
   */
  selectorRenderScene: RenderScene<SelectRenderScene> | null;
  selectorUseEdges: boolean;
  selectorUseSubobjectIndex: boolean;
}

export interface SelectorXRView {
  readonly viewMatrix: Matrix4;
  readonly projectionMatrix: Matrix4;
  readonly sceneTransformMatrix: Matrix4 | null;
}

/** What the selector needs of the viewer's renderer. */
export interface SelectorRenderer {
  /** Draws the options' picking scene and reads it at once. */
  getSelectorIndexSynchronous(
    x: number,
    y: number,
    size: number,
    options: SelectorRenderOptions,
    view: SelectorXRView | null,
  ): SelectorIndex;
  /** Has the square read in the next frame, and returns the one that was read last. */
  requestSelectionUpdate(x: number, y: number, size: number): SelectorIndex;
  requestRender(count: number): void;
}

/**
 * Side of the square that is read, with the snap distance on either side of the pointer.
 * `rankPixelsInCircle` takes half the side as its radius, so a distance of 10 would give a square
 * of 20 by 20 and a circle of radius 10.
 */
const READ_SIZE = 2 * constants.SELECTOR.SNAP_DISTANCE;

/**
 * Finds what lies under the pointer. A synchronous query stalls the GPU; any other is served from the previous read-out,
 * and so lags one query behind. Every frame draws the index textures the way the last query wanted them.
 */
export class Selector {
  /**
   * One instance that `getScene` initialises again and returns on each call, so an earlier result
   * is no snapshot.
   */
  readonly scene = new RenderScene(new SelectRenderScene());
  readonly selectorRenderData = new SelectorRenderData();
  /**
   * These three flags describe the last index query rather than a setting. They outlive it because
   * `getScene` and `fillRenderOptions` read them afterwards.
   */
  sceneUseEdges = false;
  sceneUseSubobjectIndex = false;
  sceneUseParentMatrix = false;
  private xrView: SelectorXRView | null = null;

  constructor(private readonly renderer: SelectorRenderer) {}

  hit(request: HitQuery): Selection {
    const query = { ...request, x: Math.round(request.x), y: Math.round(request.y) };
    const { mask = new SelectionMask(), activeObject } = query;
    // A splat cloud's points are found without the index textures, so this path leaves the flags
    // and render data of the last query untouched.
    if (mask.splatPoint && isSplatCloud(activeObject)) return hitSplatPoints(activeObject, query);
    if (!mask.object && !mask.subobject) return this.hitVerticesEdgesFaces(query, mask);
    // One pixel is enough here: the best that isn't empty in the asked texture. The list holds
    // [-1, -1] if the square is empty, which leads to no object.
    return this.hitObjects(query, mask, (index, texture) => [chooseSelectorPixel(index, texture)]);
  }

  /** Like `hit`, but finds every object within the snap distance, in render mode. */
  hitBetween(request: HitQuery): Selection {
    const { mask = new SelectionMask(), x, y } = request;
    // Passes on the unrounded request, as `hit` rounds it itself.
    if (!mask.object && !mask.subobject) return this.hit(request);
    // Render mode is among the compared inputs, so going from a `hit` without it to this query
    // counts as a change and requests a render.
    const query = { ...request, x: Math.round(x), y: Math.round(y), renderModeActive: true };
    return this.hitObjects(query, mask, rankPixelsInCircle);
  }

  /** Synchronous object queries use this view until it is reset. */
  setXRView(viewMatrix: Matrix4, projectionMatrix: Matrix4, sceneTransformMatrix: Matrix4 | null): void {
    // Holds the matrices themselves and no copies, so changing them in place also changes the view
    // of later queries.
    this.xrView = { viewMatrix, projectionMatrix, sceneTransformMatrix };
  }

  resetXRView(): void {
    this.xrView = null;
  }

  fillRenderOptions(options: SelectorRenderOptions, excluded: Selection | null = null): void {
    // Must run after the query has set its flags and inputs, since the scene is collected from
    // them here.
    options.selectorRenderScene = this.getScene(options.additionalTransform, excluded);
    options.selectorUseEdges = this.sceneUseEdges;
    options.selectorUseSubobjectIndex = this.sceneUseSubobjectIndex;
  }

  /** Collects the objects and the gizmo of the last query. */
  getScene(
    sceneTransform: Matrix4 | null = null,
    excluded: Selection | null = null,
  ): RenderScene<SelectRenderScene> {
    const { scene } = this;
    const { objects, gizmo, ...options } = this.selectorRenderData.inputs;
    scene.init({ ...options, sceneTransform });
    // True just for element queries that want edges or vertices. Object queries set both flags,
    // which makes this false.
    scene.glScene.includesAllEdges = this.sceneUseEdges && !this.sceneUseSubobjectIndex;
    const root = sceneTransform?.clone() ?? new Matrix4();
    for (const object of objects.keys()) {
      // Gives root times parent: a point goes through the parent's matrix first and the scene's
      // transform last. Object queries use the root alone.
      const parent = this.sceneUseParentMatrix ? object.getParentMatrix().premultiply(root) : root;
      object.collectRenderTasks(scene, parent, null);
    }
    // The gizmo needs a camera to be collected, and it is the one that gets `excluded`; objects
    // are collected without regard to it.
    if (options.activeCamera) gizmo?.collectRenderTasks(scene, options.activeCamera, excluded);
    scene.glScene.process();
    return scene;
  }

  private hitObjects(query: HitQuery, mask: SelectionMask, choose: typeof rankPixelsInCircle): Selection {
    // With sub-object indices drawn, the first index of a pair names a handle and no mesh element.
    this.sceneUseEdges = this.sceneUseSubobjectIndex = true;
    this.sceneUseParentMatrix = false;
    const isChanged = this.selectorRenderData.set({
      ...getCommonInputs(query),
      selection: query.selection ?? new Selection(),
      deepSelect: query.deepSelect ?? false,
      selectableObjects: query.selectableObjects ?? new Set(),
      renderModeActive: query.renderModeActive ?? false,
    });
    // Pixels for later asynchronous queries come from drawn frames, so changed inputs need a new
    // frame.
    if (isChanged) this.renderer.requestRender(0);
    const index = this.read(query, query.synchronous ?? false, this.xrView, null);

    const hit = new Selection();
    // Gizmo pixels have no object, so they have to be chosen by the sub-object texture; the object
    // texture counts them as empty. A handle found here ends the query, ahead of objects under the
    // pointer.
    if (query.gizmo) addGizmoHandle(hit, query, index, choose(index, "subobject"), null);
    if (!hit.isEmpty()) return hit;
    for (const [subIndex, objectIndex] of choose(index, "object")) {
      const object = findObject(query, index, objectIndex);
      if (object) addObjectOrHandle(hit, query, mask, object, subIndex);
    }
    // Splat clouds are a last resort, tested when no pixel gave a hit. The first unlocked one in
    // query order that passes is taken, and the search stops there.
    if (hit.isEmpty() && mask.object) {
      const clouds = [...query.objects.keys()].filter(isSplatCloud);
      hit.addObject(clouds.find((cloud) => !cloud.isLocked() && hitSplatObject(cloud, query)));
    }
    return hit;
  }

  private hitVerticesEdgesFaces(query: HitQuery, mask: SelectionMask): Selection {
    const { excluded = null } = query;
    // Vertices need the edges drawn too, so a mask with just `vertex` also turns them on.
    this.sceneUseEdges = mask.edge || mask.vertex;
    this.sceneUseSubobjectIndex = false;
    this.sceneUseParentMatrix = true;
    // Fixed values stand in for the query's selection, selectable objects and render mode, so
    // these don't reach the picking scene of an element query.
    this.selectorRenderData.set({
      ...getCommonInputs(query),
      selection: new Selection(),
      deepSelect: true,
      selectableObjects: new Set(),
      renderModeActive: false,
    });
    // The frames' textures would show what is excluded.
    const synchronous = query.synchronous || excluded?.isEmpty() === false;
    const index = this.read(query, synchronous, null, excluded);

    const hit = new Selection();
    const pairs = rankPixelsInCircle(index, "subobject");
    if (query.gizmo) addGizmoHandle(hit, query, index, pairs, excluded);
    if (!hit.isEmpty()) return hit;

    // Neighbouring pixels often show the same element. The element number is enough as a key
    // because the loop below keeps to one object.
    const handled = new Set<number>();
    for (const [element, objectIndex] of pairs) {
      const object = findObject(query, index, objectIndex);
      // The best pixel with an object and an element decides the object; pixels of others are
      // passed over. With pairs [7, 2], [7, 2], [9, 3], [8, 2] and two different objects, 7 is
      // added once, 9 is skipped and 8 is tried next, unless 7 already gave "done".
      if (!object || object !== (hit.object ?? object) || element < 0 || handled.has(element)) continue;
      hit.object = object;
      handled.add(element);
      // Geometry and matrix come from the targets stored with the pixels, because the element
      // number refers to the mesh as it was drawn, perhaps some frames ago.
      const { selectGeometries, selectMatrices } = index.targets;
      const mesh = { object, geometry: selectGeometries[objectIndex], matrix: selectMatrices[objectIndex] };
      if (addElements(hit, mesh, element, { ...query, mask }) === "done") break;
    }
    return hit;
  }

  private read(
    { x, y }: HitQuery,
    synchronous: boolean,
    view: SelectorXRView | null,
    excluded: Selection | null,
  ): SelectorIndex {
    if (!synchronous) return this.renderer.requestSelectionUpdate(x, y, READ_SIZE);
    const options: SelectorRenderOptions = {
      additionalTransform: view?.sceneTransformMatrix ?? null,
      selectorRenderScene: null,
      selectorUseEdges: false,
      selectorUseSubobjectIndex: false,
    };
    // Replaces the null scene and the false flags above, which are mere starting values.
    this.fillRenderOptions(options, excluded);
    return this.renderer.getSelectorIndexSynchronous(x, y, READ_SIZE, options, view);
  }
}

/**
 * Turns undefined into null, so that leaving out an input and passing null compare as equal in
 * `SelectorRenderData.set`.
 */
function getCommonInputs({ objects, gizmo = null, activeObject = null, viewport }: HitQuery) {
  return { objects, gizmo, activeObject, activeCamera: viewport.camera } satisfies Partial<SelectorInputs>;
}

/**
 * Goes from index to id to object. Null covers an index without an id as well as an id that the
 * query no longer resolves, which can happen with pixels from an earlier frame.
 */
function findObject(query: HitQuery, index: SelectorIndex, objectIndex: number): Plugin | null {
  const id = index.targets.selectObjects[objectIndex];
  return id ? (query.getObjectById(id) ?? null) : null;
}

/** Pixels with a sub-index but without an object are the gizmo's. */
function addGizmoHandle(
  hit: Selection,
  query: HitQuery,
  index: SelectorIndex,
  pairs: readonly IndexPair[],
  excluded: Selection | null,
): void {
  for (const [subIndex, objectIndex] of pairs) {
    if (subIndex === -1 || findObject(query, index, objectIndex)) continue;
    const handle = query.gizmo?.getSelectableByIndex(subIndex);
    // An excluded handle makes way for the next best gizmo pixel instead of ending the search.
    if (excluded?.isInSelection(handle)) continue;
    hit.addSubObject(handle);
    return;
  }
}

/** The handle of a camera can be picked once the camera is selected; others where their object can't be. */
function addObjectOrHandle(
  hit: Selection,
  query: HitQuery,
  mask: SelectionMask,
  object: Plugin,
  subIndex: number,
): void {
  const handle = object.getSelectableByIndex(subIndex);
  const allowsObject = mask.object && (query.ignoreLocks || !object.isLocked());
  const isSelectedCamera = object instanceof Camera && query.selection?.getObjects().has(object);
  // An allowed object wins over its handle, except for a selected camera's own handle. A locked
  // object isn't allowed unless `ignoreLocks` is set, but its handle can still be picked if the
  // mask has `subobject`.
  if (allowsObject && !(isSelectedCamera && handle?.isCameraHandle())) {
    hit.addObject(object);
  } else if (handle && (allowsObject || mask.subobject)) {
    hit.object = object;
    hit.addSubObject(handle);
  }
}
