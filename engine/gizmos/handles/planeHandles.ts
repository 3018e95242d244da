/*
 * Lets users move or scale along two axes at once by dragging in the plane that these span. Both
 * handles intersect the pointer with that plane and compare the point with where the drag started,
 * then wrap the result in a model from labelModels. Translation measures the offset from the
 * grabbed point, while scaling compares distances from the gizmo's position at the start. Each
 * handle also has a neutral model, which stands for no change.
 */
import { constants } from "../../core/constants";
import type { Vector3 } from "../../core/math";
import type { SnapResult } from "../../render/picking/snapper";
import type { Camera } from "../../scene/cameras/camera";
import { gizmoGeometry } from "../gizmoGeometry";
import type { GizmoPointerEvent } from "../gizmoPointerEvent";
import { BEHAVIOUR, GizmoHandle, type GizmoHandleConfig } from "./gizmoHandle";
import { GizmoHandleModelScale, GizmoHandleModelTranslatePlane, LabelOperation } from "./labelModels";

/** Is dragged in the plane of its first two axes. An invisible piece makes it easier to hit. */
abstract class PlaneHandle extends GizmoHandle {
  override isInVisibleAngle(camera: Camera): boolean {
    return this.isPlaneSeenFrom(camera, constants.GIZMO_HANDLE.VISIBLE_PLANE_THRESHOLD_DEG);
  }

  /**
   * Hands out clones, so a model keeps the directions of its own moment even if the handle's axes
   * are changed in place later.
   */
  protected getDirections(): Vector3[] {
    return [this.axes[0].clone(), this.axes[1].clone()];
  }
}

export class GizmoHandleTranslatePlane extends PlaneHandle {
  constructor(name: string, config?: GizmoHandleConfig) {
    super(name, BEHAVIOUR.TRANSLATE_PLANE, config);
    const { arrowPlane, arrowPlaneLines, arrowHelperPlaneLines } = gizmoGeometry();
    this.setGeometries([
      { geometry: arrowPlane, color: "light", highlightColor: "base" },
      { geometry: arrowPlaneLines, color: "base", highlightColor: "base" },
      { geometry: arrowHelperPlaneLines, color: "transparent", highlightColor: "transparent" },
    ]);
  }

  protected override createDragModel(
    event: GizmoPointerEvent,
    _snap: SnapResult | null,
    gridResolution: number,
  ) {
    // Measured from the grabbed point and not from the gizmo's position, so the object doesn't
    // jump to the pointer when the drag begins.
    const offset = this.getPlaneIntersectPoint(event).sub(this.startIntersectionPoint);
    const directions = this.getDirections();
    // Each direction is snapped by itself, so the result lands on steps along both axes and not on
    // steps along the diagonal.
    const values = directions.map((direction) => this.snapTranslation(offset.dot(direction), gridResolution));
    return new GizmoHandleModelTranslatePlane(this, event, values, directions);
  }

  protected override createNeutralModel(event: GizmoPointerEvent) {
    return new GizmoHandleModelTranslatePlane(this, event, [0, 0], this.getDirections());
  }
}

/** Scales along both axes alike, or with Shift along each by itself. */
export class GizmoHandleScalePlane extends PlaneHandle {
  constructor(name: string, config?: GizmoHandleConfig) {
    super(name, BEHAVIOUR.SCALE_PLANE, config);
    const { scalePlaneBox, scaleBoxPlaneOutlines, scalePlaneHelperBox } = gizmoGeometry();
    this.setGeometries([
      { geometry: scalePlaneBox, color: "light", highlightColor: "base" },
      { geometry: scaleBoxPlaneOutlines, color: "base", highlightColor: "base" },
      { geometry: scalePlaneHelperBox, color: "transparent", highlightColor: "transparent" },
    ]);
    this.setVisible(false);
  }

  protected override createDragModel(event: GizmoPointerEvent) {
    const grabbed = this.startIntersectionPoint.clone().sub(this.startGizmoPosition);
    const current = this.getPlaneIntersectPoint(event).sub(this.startGizmoPosition);
    // The ratio of the distances from the gizmo, negative once the pointer is on the far side.
    // Grabbed at (10, 0), a pointer at (20, 0) gives 2 and one at (-5, 0) gives -0.5.
    const uniform = ((grabbed.dot(current) > 0 ? 1 : -1) * current.length()) / grabbed.length();
    const directions = this.getDirections();
    // With Shift, a grab at (10, 5) dragged to (20, 5) gives [2, 1]. Grabbing on the gizmo's
    // position, or with Shift level with it along one axis, divides by zero; such a factor becomes
    // 1, so that axis keeps its scale.
    const values = directions
      .map((direction) => (event.shiftKey ? current.dot(direction) / grabbed.dot(direction) : uniform))
      .map((factor) => (Number.isFinite(factor) ? factor : 1));
    return new GizmoHandleModelScale(this, event, { values, directions, indices: this.indices });
  }

  protected override createNeutralModel(event: GizmoPointerEvent) {
    // Factors of 1 mean no change. This model asks for the EQUALS button, whereas a drag keeps the
    // default MULTIPLY.
    const factors = { values: [1, 1], directions: this.getDirections(), indices: this.indices };
    return new GizmoHandleModelScale(this, event, factors, LabelOperation.EQUALS);
  }
}
