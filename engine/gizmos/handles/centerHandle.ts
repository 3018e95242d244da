/*
 * Draws the pivot's dot and disc, and turns a drag into a new position for the pivot. The handle
 * switches between three lists of pieces: at rest, overlapped by another handle, and dragging
 * objects. Each move prefers a snapped point of the scene and otherwise uses the pointer's place
 * on a plane through the pivot that faces the view, snapped to the grid.
 */
import { constants } from "../../core/constants";
import { Vector3 } from "../../core/math";
import type { SnapResult } from "../../render/picking/snapper";
import type { Camera } from "../../scene/cameras/camera";
import { gizmoGeometry } from "../gizmoGeometry";
import type { GizmoPointerEvent } from "../gizmoPointerEvent";
import {
  BEHAVIOUR,
  GizmoHandle,
  type GizmoHandleConfig,
  type GizmoHandleGeometry,
  UPDATE_TYPE,
} from "./gizmoHandle";
import { GizmoHandleModelSnappedPosition } from "./labelModels";

type Pieces = readonly GizmoHandleGeometry[];

/** The dot at the pivot, with a disc that shows its plane. It follows the pointer and snaps to the scene. */
export class GizmoHandleCenter extends GizmoHandle {
  readonly dotGeom: Pieces;
  private readonly overlappedGeom: Pieces;
  private baseGeom: Pieces;
  /** Shown while objects are dragged. */
  private placeholderGeom: Pieces;

  constructor(name: string, config?: GizmoHandleConfig) {
    super(name, BEHAVIOUR.TRANSLATE_GIZMO, config);
    const { dot, dotOutline, torus, circle, torusSmall, circleSmall, torusOutlineLarge } = gizmoGeometry();
    // These pieces have no resting colour, so they appear only while the handle is highlighted.
    const hoverDisc: Pieces = [
      { geometry: torusSmall, highlightColor: "base" },
      { geometry: circleSmall, highlightColor: "white" },
    ];
    this.dotGeom = [
      { geometry: dotOutline, color: "base", highlightColor: "base" },
      { geometry: dot, color: "light", highlightColor: "light" },
    ];
    this.overlappedGeom = [{ geometry: torusOutlineLarge, color: "base" }, ...hoverDisc];
    this.baseGeom = [...this.dotGeom, ...hoverDisc];
    // The disc has a colour for both states here, so it stays in view during a drag whether or not
    // the handle is highlighted.
    this.placeholderGeom = [
      ...this.dotGeom,
      { geometry: torus, color: "base", highlightColor: "base" },
      { geometry: circle, color: "white", highlightColor: "white" },
    ];
    this.setGeometries(this.baseGeom).setLabelOnClick(false);
  }

  /**
   * A list that is left out keeps its current value. The base pieces are shown at once, even if
   * the placeholder was active.
   */
  resetGeometries({ base = this.baseGeom, placeholder = this.placeholderGeom }): this {
    this.baseGeom = base;
    this.placeholderGeom = placeholder;
    return this.setGeometries(base);
  }

  activatePlaceHolder(on = true): void {
    this.setGeometries(on ? this.placeholderGeom : this.baseGeom);
  }

  /** A ring in place of the dot, for when another handle lies at the pivot. */
  activateOverlappedGeom(on = true): void {
    this.setGeometries(on ? this.overlappedGeom : this.baseGeom);
    this.updateType = on ? UPDATE_TYPE.BILLBOARD : UPDATE_TYPE.STATIC;
  }

  override updateBillboard(camera: Camera): void {
    // A highlighted disc lies in the set's own xy plane, to show that plane truly; otherwise the
    // ring turns to the camera.
    if (this.isHighlighted()) this.setDirections(new Vector3(1, 0, 0), new Vector3(0, 1, 0));
    else super.updateBillboard(camera);
  }

  override isGeometryInVisibleAngle(camera: Camera, { geometry }: GizmoHandleGeometry): boolean {
    // The pieces of dotGeom are recognized by their geometry and show from every angle. The others
    // vanish when their plane is nearly edge-on.
    const isDot = this.dotGeom.some((piece) => piece.geometry === geometry);
    return isDot || this.isPlaneSeenFrom(camera, constants.GIZMO_HANDLE.VISIBLE_THRESHOLD);
  }

  override requiresSnappedPositionForDragMove(): boolean {
    return true;
  }

  protected override getDragPlaneNormal(camera: Camera): Vector3 {
    return camera.getTargetViewData().lookAtVector;
  }

  override dragStart(event: GizmoPointerEvent, startDragObject = true): void {
    // This must come first: it restores the base pieces and the static update type, and would
    // otherwise replace the placeholder set by the next call.
    this.activateOverlappedGeom(false);
    this.activatePlaceHolder(startDragObject);
    super.dragStart(event);
  }

  protected override createDragModel(
    event: GizmoPointerEvent,
    snap: SnapResult | null,
    gridResolution: number,
  ) {
    const { position: eye, lookAtVector } = event.viewport.camera.getTargetViewData();
    // A snapped point behind the eye is ignored. With the eye at z = 10 looking down, a point at z
    // = 12 gives -2. The clone keeps sub from changing the snap result.
    if (snap && snap.globalPosition.clone().sub(eye).dot(lookAtVector) > 0)
      return new GizmoHandleModelSnappedPosition(this, event, snap.globalPosition.clone(), snap);
    const point = this.getPlaneIntersectPoint(event);
    // Each world coordinate is snapped by itself, so the point lands on the world's grid, not at
    // steps from the start, and may leave the drag plane.
    point.fromArray(point.toArray().map((value) => this.snapTranslation(value, gridResolution)));
    return new GizmoHandleModelSnappedPosition(this, event, point, null);
  }

  override dragEnd(): void {
    // The base pieces return before super.dragEnd emits, so listeners of sigDragEnd already find
    // the resting look.
    this.activatePlaceHolder(false);
    super.dragEnd();
  }
}
