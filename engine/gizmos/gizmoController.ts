/*
 * Places handles at the mean position of the selected objects, or at a pivot that the user has
 * placed, and turns pointer input into changes of those objects. A drag runs through start, move
 * and end: the start stores a Drag, and a move passes the pointer and perhaps a snapped point to
 * the handle. The handle's sigDragMove leads to onDragMove, which has the TransformDrag do the
 * work and then places the handles again. Switches and selection changes meet in updateGizmo,
 * which shows or removes the set. Geometry snapping and the handles of primitives need their
 * set...Dependencies call first.
 */
import { Listeners } from "../core/listeners";
import { Quaternion, Vector3 } from "../core/math";
import { getTRSDecomposition } from "../core/math/mathHelpers";
import type { Signal } from "../core/signal";
import type { Recorder } from "../core/undoRedo";
import type { SceneLibrary } from "../library/sceneLibrary";
import type { Selector } from "../render/picking/selector";
import type { Snapper } from "../render/picking/snapper";
import type { Viewport } from "../render/viewport";
import type { Selectable } from "../scene/handles/selectable";
import type { Selection } from "../scene/selection/selection";
import { GeometrySnapping } from "./geometrySnapping";
import { Gizmo } from "./gizmo";
import { gizmoGeometry } from "./gizmoGeometry";
import { createGizmoPointerEvent, type GizmoPointerEvent, type PointerInputEvent } from "./gizmoPointerEvent";
import { GizmoSet } from "./gizmoSet";
import { GizmoHandle } from "./handles/gizmoHandle";
import type { GizmoHandleModel } from "./handles/labelModels";
import {
  createTransformHandleGroups,
  linkHighlight,
  type TransformHandleGroups,
  updateHandleDirections,
} from "./handles/transformHandleGroups";
import {
  applyHandleVisibility,
  type HandleVisibility,
  type HandleVisibilityPatch,
  mergeHandleVisibility,
} from "./handleVisibility";
import { type ObjectChanges, PrimitiveControls } from "./primitive/primitiveControls";
import { SnapProvider } from "./snapProvider";
import { TransformDrag } from "./transformDrag";

/** What the controller needs of the viewer's renderer. */
export interface GizmoRenderer {
  readonly viewport: Viewport;
  readonly canvas: Pick<Element, "getBoundingClientRect">;
  requestRender(count?: number): void;
}

/**
 * Exists from handleGizmoDragStart to handleGizmoDragEnd; the controller's field is null in
 * between.
 */
interface Drag {
  readonly handle: GizmoHandle;
  /** Null for the handles of a primitive, which apply their drags themselves. */
  readonly transform: TransformDrag | null;
  /** Any button but the primary one drags the pivot alone. */
  readonly movesObjects: boolean;
}

/**
 * The intersection lets through only names that Snapper really has, so a renamed switch fails to
 * compile.
 */
type ElementSnap = keyof Snapper & `snapTo${"End" | "Mid" | "Edge" | "Face"}`;

const WORLD = new Quaternion();

/** The transform tool: shows handles at the selected objects and applies their drags. Of those, it records the decals. */
export class GizmoController {
  readonly gizmo: Gizmo;
  private readonly gizmoSet = new GizmoSet();
  private readonly snapProvider = new SnapProvider();
  private readonly connections = new Listeners();
  /**
   * An arrow function, so that it can be handed on as a callback. It passes no arguments, so that
   * none of the caller's is taken for a frame count.
   */
  private readonly requestRender = (): void => this.renderer.requestRender();
  private ownHandles: TransformHandleGroups | null = null;
  private snapping: GeometrySnapping | null = null;
  private pointController: PrimitiveControls | null = null;

  private enabled = false;
  private advancedMode = false;
  private localSpaceMode = true;
  private handleVisibility = mergeHandleVisibility({});
  /** A pivot that the user has placed, from the mean position of the selected objects. */
  private customPivotOffset: Vector3 | null = null;
  private lastHighlightedHandle: GizmoHandle | null = null;
  private drag: Drag | null = null;

  constructor(
    private readonly renderer: GizmoRenderer,
    private readonly selection: Selection,
    private readonly undoredo: Recorder = null,
  ) {
    this.gizmo = new Gizmo(renderer);
    this.connections.connect(selection.sigChange, () => this.onSelectionChange());
  }

  /** Lets the centre handle snap to the scene. */
  setSnappingDependencies(selector: Selector, library: SceneLibrary): void {
    // The snapTo switches live in the snapper of this object. Before this call they read as false
    // and setting them does nothing; calling again starts with a new snapper.
    this.snapping = new GeometrySnapping(selector, library, this.selection);
  }

  /** Adds the handles of primitives. `sigView` comes before each frame, when the camera and the objects have moved. */
  setPointControlDependencies(changesTracker: ObjectChanges, sigView: Signal<unknown>): void {
    // Looks the camera up at each call, so that a camera swapped in the viewport is noticed.
    const cameraProvider = { getTargetViewData: () => this.renderer.viewport.camera.getTargetViewData() };
    this.pointController = new PrimitiveControls(cameraProvider, changesTracker, this.gizmo, sigView);
    // The tool may have been switched on before these controls existed.
    this.pointController.setVisible(this.enabled);
    this.pointController.bindSelection(this.selection);
    // Follows objects that something else has moved. During a drag of the transform handles,
    // onDragMove does the placing; after any drag, updateGizmo does.
    this.connections.connect(sigView, () => this.drag || this.placeGizmo());
    // The snapping keeps its candidates between moves, so a removed object would otherwise stay
    // among them.
    this.connections.connect(
      changesTracker.sigLibraryObjectChange,
      ({ type }) => type === "REMOVE" && this.snapping?.forgetCandidates(),
    );
  }

  dispose(): void {
    this.setEnabled(false);
    this.connections.removeAll();
    this.pointController?.dispose();
    this.gizmo.dispose();
  }

  // Switches

  isEnabled(): boolean {
    return this.enabled;
  }

  /** Turning it off ends a drag where it is. */
  setEnabled(enabled: boolean): void {
    if (!enabled) {
      this.handleGizmoDragEnd();
      // Has to run while `enabled` is still true, since updateHandleHighlight does nothing once
      // the tool is off and the handle would stay lit.
      this.updateHandleHighlight(null);
    }
    this.enabled = enabled;
    this.pointController?.setVisible(enabled);
    this.updateGizmo();
    // updateGizmo asks for a frame only while the tool is on, so switching it off needs this
    // request.
    this.requestRender();
  }

  isAdvancedMode(): boolean {
    return this.advancedMode;
  }

  /** Adds the plane handles. */
  setAdvancedMode(advanced: boolean): void {
    this.advancedMode = advanced;
    this.updateGizmo();
  }

  isLocalSpace(): boolean {
    return this.localSpaceMode;
  }

  /** In local space, the handles take the orientation of a single selected object. */
  setLocalSpace(local: boolean): void {
    this.localSpaceMode = local;
    this.updateGizmo();
  }

  getHandleVisibility(): HandleVisibility {
    // A copy, so that changes go through setHandleVisibility, which also updates the handles.
    return structuredClone(this.handleVisibility);
  }

  setHandleVisibility(patch: HandleVisibilityPatch): void {
    this.handleVisibility = mergeHandleVisibility(patch, this.handleVisibility);
    this.updateGizmo();
  }

  // Snapping

  isSnapEnabled(): boolean {
    return this.snapProvider.enabled;
  }

  setSnapEnabled(on: boolean): void {
    // The provider is shared with the transform handles and read again on each move, so a change
    // also reaches a drag that is under way.
    this.snapProvider.enabled = on;
  }

  isGridSnapEnabled(): boolean {
    return this.snapProvider.gridSnapEnabled;
  }

  setGridSnapEnabled(on: boolean): void {
    this.snapProvider.gridSnapEnabled = on;
  }

  getGridResolution(): number {
    return this.snapProvider.gridResolution;
  }

  setGridResolution(size: number): void {
    // A size of 0 keeps geometry snapping off the grid, even while grid snapping is on.
    this.snapProvider.gridResolution = size;
  }

  isAngleSnapEnabled(): boolean {
    return this.snapProvider.angleSnapEnabled;
  }

  setAngleSnapEnabled(on: boolean): void {
    this.snapProvider.angleSnapEnabled = on;
  }

  getAngleSnapParam(): number {
    return this.snapProvider.angleSnapParam;
  }

  setAngleSnapParam(degrees: number): void {
    this.snapProvider.angleSnapParam = degrees;
  }

  isSnapToEndEnabled(): boolean {
    return this.snapsTo("snapToEnd");
  }

  setSnapToEnd(on: boolean): void {
    this.setSnapsTo("snapToEnd", on);
  }

  isSnapToMidEnabled(): boolean {
    return this.snapsTo("snapToMid");
  }

  setSnapToMid(on: boolean): void {
    this.setSnapsTo("snapToMid", on);
  }

  isSnapToEdgeEnabled(): boolean {
    return this.snapsTo("snapToEdge");
  }

  setSnapToEdge(on: boolean): void {
    this.setSnapsTo("snapToEdge", on);
  }

  isSnapToFaceEnabled(): boolean {
    return this.snapsTo("snapToFace");
  }

  setSnapToFace(on: boolean): void {
    this.setSnapsTo("snapToFace", on);
  }

  private snapsTo(element: ElementSnap): boolean {
    return this.snapping?.snapper[element] ?? false;
  }

  private setSnapsTo(element: ElementSnap, on: boolean): void {
    if (this.snapping) this.snapping.snapper[element] = on;
  }

  // The pointer

  /** Takes whatever lies under the pointer. */
  updateHandleHighlight(picked: Selectable | null): void {
    // Anything but a handle counts as none, so the highlight goes out when the pointer moves on to
    // an object.
    const handle = picked instanceof GizmoHandle ? picked : null;
    if (!this.enabled || handle === this.lastHighlightedHandle) return;
    this.lastHighlightedHandle?.setHighlighted(false);
    this.lastHighlightedHandle = handle;
    handle?.setHighlighted(true, this.requestRender);
    this.requestRender();
  }

  isDraggingHandle(): boolean {
    return this.drag !== null;
  }

  handleGizmoDragStart(handle: Selectable, event: PointerInputEvent): void {
    if (!this.enabled || !(handle instanceof GizmoHandle)) return;
    // A drag whose end never arrived is finished and recorded before the next one replaces it.
    this.handleGizmoDragEnd();
    const movesObjects = event.button === 0;
    // Only this controller's own set gets a TransformDrag. With a button other than the primary
    // one it receives no objects, so only the pivot can move.
    const transform =
      handle.parentGizmoSet === this.gizmoSet
        ? new TransformDrag(
            movesObjects ? this.selection.getObjects() : new Set(),
            this.gizmoSet.getPosition(),
          )
        : null;
    // Stored before updateGizmo, which reads it to hide the other handles while the centre is
    // dragged.
    this.drag = { handle, transform, movesObjects };
    this.updateHandleHighlight(handle);
    this.updateGizmo();
    handle.dragStart(this.toGizmoEvent(event), movesObjects);
  }

  handleGizmoDragMove(event: PointerInputEvent): void {
    if (!this.drag) return;
    const { handle, transform } = this.drag;
    const pointer = this.toGizmoEvent(event);
    // Asked for only when the handle needs it, since it draws a picking image and waits. The
    // reference is the pivot at the start, which doesn't shift with the objects.
    const snap =
      transform && handle.requiresSnappedPositionForDragMove()
        ? this.snapping?.getSnappedPosition(pointer, transform.startPivot, this.snapProvider)
        : null;
    handle.dragMove(pointer, snap, this.snapProvider.gridResolution);
    this.requestRender();
  }

  /** All ends at once but the projection of decals, which needs nothing of the controller. */
  handleGizmoDragEnd(): void {
    if (!this.drag) return;
    const { handle, transform } = this.drag;
    // Cleared first, so that a listener that ends the drag again returns at once, and so that
    // updateGizmo below goes back to the usual handles.
    this.drag = null;
    // Records before the listeners of `sigDragEnd`, of which one may end the block.
    transform?.finish(this.undoredo).catch((error) => console.error("Failed to project a decal:", error));
    handle.dragEnd();
    this.snapping?.forgetCandidates();
    this.updateGizmo();
  }

  private toGizmoEvent(event: PointerInputEvent): GizmoPointerEvent {
    const { viewport, canvas } = this.renderer;
    // Outside a browser window there is no devicePixelRatio, and 1 is taken.
    return createGizmoPointerEvent(event, viewport, canvas, globalThis.devicePixelRatio ?? 1);
  }

  private onDragMove(model: GizmoHandleModel): void {
    if (!this.drag?.transform) return;
    const { transform, movesObjects } = this.drag;
    const pivot = transform.move(model, this.usesLocalSpace());
    // Without a new position, a pivot of the user's stays in place while the objects turn around it.
    const keepsPivot = movesObjects ? this.customPivotOffset !== null : pivot !== null;
    // The offset is measured from the mean after the move. With the mean at x = 2 and the pivot at
    // 5, half a turn about the pivot brings the mean to 8; the offset changes from 3 to -3, and
    // the handles stay at 5. Without objects there is no mean to measure from.
    if (keepsPivot && this.selection.getObjects().size > 0)
      this.customPivotOffset = (pivot ?? transform.startPivot).clone().sub(this.getMeanPosition());
    this.placeGizmo();
  }

  // The transform handles

  /** Made on first use, since most viewers never show them. */
  private get handles(): TransformHandleGroups {
    this.ownHandles ??= this.createHandles();
    return this.ownHandles;
  }

  private createHandles(): TransformHandleGroups {
    const handles = createTransformHandleGroups({ snapProvider: this.snapProvider });
    const { center, scale, all } = handles;
    const { torusSmall, circleSmall } = gizmoGeometry();
    center.resetGeometries({
      placeholder: [
        ...center.dotGeom,
        { geometry: torusSmall, color: "base", highlightColor: "base" },
        { geometry: circleSmall, color: "white", highlightColor: "white" },
      ],
    });
    for (const handle of scale) linkHighlight(handle, scale); // each of them scales along all axes
    for (const handle of all) handle.sigDragMove.connect(this.onDragMove, this);
    this.gizmoSet.addHandles(all);
    return handles;
  }

  /**
   * The offset of a placed pivot refers to the mean of the old selection and says nothing about
   * the new one, so it is dropped. A running drag isn't ended but is given the new selection.
   */
  private onSelectionChange(): void {
    this.customPivotOffset = null;
    this.snapping?.forgetCandidates();
    this.drag?.transform?.keepOnly(this.selection.getObjects());
    this.updateHandleHighlight(null);
    this.updateGizmo();
  }

  /**
   * Can be called at any time, as adding a listed set or removing an unlisted one does nothing.
   * The handles are touched only in the shown branch, so they aren't made before they are needed.
   */
  private updateGizmo(): void {
    if (this.isShown()) {
      // Carrying by the centre comes before advanced mode.
      const mode = this.isCarryingByCenter() ? "centerOnly" : this.advancedMode ? "advanced" : "simple";
      applyHandleVisibility(this.handles, this.handleVisibility, mode);
      this.placeGizmo();
      this.gizmo.addSet(this.gizmoSet);
    } else {
      this.gizmo.removeSet(this.gizmoSet);
    }
    if (this.enabled) this.requestRender();
  }

  /** The set is never turned; its handles are. */
  private placeGizmo(): void {
    if (!this.isShown()) return;
    const position = this.getMeanPosition();
    this.gizmoSet.setPosition(this.customPivotOffset ? position.add(this.customPivotOffset) : position);
    // Several objects have no common orientation, so their handles follow the world axes even in
    // local space.
    const single = this.selection.getObjects().size === 1 ? this.selection.getFirstAddedObject() : null;
    if (single && this.usesLocalSpace())
      updateHandleDirections(this.handles, getTRSDecomposition(single.getMatrix()).rot);
    else updateHandleDirections(this.handles, WORLD, single?.quaternion);
  }

  private isShown(): boolean {
    return this.enabled && this.selection.getObjects().size > 0;
  }

  private isCarryingByCenter(): boolean {
    // The drag is tested first, so that merely asking doesn't create the handles.
    return Boolean(this.drag?.movesObjects) && this.drag?.handle === this.handles.center;
  }

  /** A single object that is carried by its centre always turns onto the faces that it meets. */
  private usesLocalSpace(): boolean {
    // With local space off, one object carried by its centre gives true, and two give false.
    return this.localSpaceMode || (this.isCarryingByCenter() && this.selection.getObjects().size === 1);
  }

  /**
   * Objects at x = 1 and x = 5 give 3. An empty selection would divide 0 by 0 and give NaN, so
   * both callers make sure that something is selected. The vector is new at each call, and
   * placeGizmo relies on that when it adds the offset to it.
   */
  private getMeanPosition(): Vector3 {
    const objects = this.selection.getObjects();
    const sum = new Vector3();
    for (const object of objects) sum.add(new Vector3().setFromMatrixPosition(object.getMatrix()));
    return sum.divideScalar(objects.size);
  }
}
