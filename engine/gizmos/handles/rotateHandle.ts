/*
 * Turns pointer movement around the gizmo into a rotation angle. A drag start resets the running
 * angle, then each move adds the signed angle since the previous pointer position and emits a
 * rotate model with the total. The state between moves is that total and the last usable point, so
 * moves must follow a drag start and come in order.
 */
import { constants } from "../../core/constants";
import { Vector3 } from "../../core/math";
import { getOrientedAngle } from "../../core/math/mathHelpers";
import type { Camera } from "../../scene/cameras/camera";
import { gizmoGeometry } from "../gizmoGeometry";
import type { GizmoPointerEvent } from "../gizmoPointerEvent";
import { snapRotationValue } from "../snapProvider";
import { BEHAVIOUR, GizmoHandle, type GizmoHandleConfig } from "./gizmoHandle";
import { GizmoHandleModelRotate } from "./labelModels";

/**
 * As a cosine between unit vectors this is about 1.1 degrees away from seeing the circle exactly
 * edge-on.
 */
const EDGE_ON_COSINE = 0.02;

/** Turns about its third axis. Shift snaps the angle whatever the settings are. */
export class GizmoHandleRotate extends GizmoHandle {
  private readonly lastIntersectionPoint = new Vector3();
  /** Summed move by move, so that it counts full turns. */
  private infiniteAngle = 0;

  constructor(name: string, config?: GizmoHandleConfig) {
    super(name, BEHAVIOUR.COMBO_ROTATE, config);
    const { quarterCircleRot, circleHover } = gizmoGeometry();
    this.setGeometries([
      { geometry: quarterCircleRot, color: "base", highlightColor: "base" },
      { geometry: circleHover, highlightColor: "light" },
    ]);
  }

  override isInVisibleAngle(camera: Camera): boolean {
    return this.isPlaneSeenFrom(camera, constants.GIZMO_HANDLE.VISIBLE_THRESHOLD);
  }

  protected override getDragPlaneNormal(camera: Camera): Vector3 {
    const eye = this.getEyeVectorFromCamera(camera);
    // Seen edge-on, the circle's plane gives no usable intersection with the pointer's ray, so the
    // drag then runs in a plane that faces the camera.
    return Math.abs(eye.dot(this.axes[2])) > EDGE_ON_COSINE ? this.axes[2] : eye;
  }

  override dragStart(event: GizmoPointerEvent): void {
    super.dragStart(event);
    // Must follow super.dragStart, so that the point copied is that of this drag.
    this.lastIntersectionPoint.copy(this.startIntersectionPoint);
    this.infiniteAngle = 0;
  }

  protected override createDragModel(event: GizmoPointerEvent) {
    const point = this.getPlaneIntersectPoint(event);
    const [from, to] = [this.lastIntersectionPoint, point].map((each) =>
      each.clone().sub(this.startGizmoPosition).normalize(),
    );
    // Exactly over the centre, the pointer has no angle.
    if (to.lengthSq() > 0) {
      // Five steps of 90 degrees add up to 450, where the angle between the first and last point
      // alone would be 90.
      this.infiniteAngle += getOrientedAngle(from, to, this.intersectionPlaneNormal);
      this.lastIntersectionPoint.copy(point);
    }
    const angle = this.infiniteAngle;
    // Snapping applies to the emitted value, while infiniteAngle stays unsnapped. Otherwise moves
    // smaller than half a step would be rounded away each time and the handle would stick.
    const value = event.shiftKey
      ? snapRotationValue(angle)
      : (this.config.snapProvider?.snapRotation(angle) ?? angle);
    return new GizmoHandleModelRotate(this, event, value, this.axes[2].clone());
  }

  protected override createNeutralModel(event: GizmoPointerEvent) {
    return new GizmoHandleModelRotate(this, event, 0, this.axes[2].clone());
  }
}
