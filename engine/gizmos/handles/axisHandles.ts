/*
 * Turns pointer drags along one axis into moves or scalings. When a drag starts, the base class
 * asks for a plane normal and records the pivot and the point where the pointer meets that plane;
 * each later move is measured against these two, not against the previous move, so errors don't
 * add up. The result goes to listeners as a model, and a click uses the same models with a neutral
 * value.
 */
import { constants } from "../../core/constants";
import type { Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import type { SnapResult } from "../../render/picking/snapper";
import type { Camera } from "../../scene/cameras/camera";
import { gizmoGeometry } from "../gizmoGeometry";
import type { GizmoPointerEvent } from "../gizmoPointerEvent";
import { snapTranslationValue } from "../snapProvider";
import { BEHAVIOUR, GizmoHandle, type GizmoHandleConfig, type HandleBehaviour } from "./gizmoHandle";
import {
  GizmoHandleModel,
  GizmoHandleModelScale,
  GizmoHandleModelTranslate,
  LabelOperation,
  type ScaleFactors,
} from "./labelModels";

const MAX_VISIBLE_COSINE = Math.cos(toRad(constants.GIZMO_HANDLE.VISIBLE_THRESHOLD));
/**
 * About 2.6° from the axis. Closer than that, little of the line of sight is left after
 * projection, and nothing at all when it is parallel, so there would be no direction to normalize.
 */
const END_ON_COSINE = 0.999;

/** Is dragged on the plane that contains its axis and faces the camera best, and hides while it points at the camera. */
abstract class AxisHandle extends GizmoHandle {
  override isInVisibleAngle(camera: Camera): boolean {
    return Math.abs(this.getEyeVectorFromCamera(camera).dot(this.axes[0])) <= MAX_VISIBLE_COSINE;
  }

  protected override getDragPlaneNormal(camera: Camera): Vector3 {
    const eye = this.getEyeVectorFromCamera(camera);
    const [axis] = this.axes;
    // Removing the axis part makes the normal perpendicular to the axis, so the plane contains it.
    // For the X axis, (0.6, 0, 0.8) becomes (0, 0, 0.8) and then (0, 0, 1).
    return Math.abs(eye.dot(axis)) < END_ON_COSINE ? eye.projectOnPlane(axis).normalize() : eye;
  }
}

export class GizmoHandleTranslate extends AxisHandle {
  static readonly getSnappedValue = snapTranslationValue;

  constructor(name: string, behaviour: HandleBehaviour = BEHAVIOUR.TRANSLATE, config?: GizmoHandleConfig) {
    super(name, behaviour, config);
    const { arrow, arrowLines, arrowLinesHover, arrowHover } = gizmoGeometry();
    // A piece without a colour for the current state is skipped: under the pointer, arrow and
    // arrowLines give way to the two hover pieces.
    this.setGeometries([
      { geometry: arrow, color: "light" },
      { geometry: arrowLines, color: "base" },
      { geometry: arrowLinesHover, highlightColor: "light", fading: true },
      { geometry: arrowHover, highlightColor: "base" },
    ]);
  }

  protected override createDragModel(
    event: GizmoPointerEvent,
    _snap: SnapResult | null,
    gridResolution: number,
  ) {
    const [axis] = this.axes;
    // Measured from the grabbed point, so the object doesn't jump to the pointer. Grabbed at 50
    // and now at 78 along the axis gives 28, before snapping.
    const distance = this.getPlaneIntersectPoint(event).sub(this.startIntersectionPoint).dot(axis);
    // The axis is cloned because setDirections changes the handle's vectors in place.
    return new GizmoHandleModelTranslate(
      this,
      event,
      this.snapTranslation(distance, gridResolution),
      axis.clone(),
    );
  }

  protected override createNeutralModel(event: GizmoPointerEvent) {
    return new GizmoHandleModelTranslate(this, event, 0, this.axes[0].clone());
  }
}

/** Scales uniformly, or with Shift along its axis alone. Dragging past the centre mirrors. */
export class GizmoHandleScale extends AxisHandle {
  constructor(name: string, config?: GizmoHandleConfig) {
    super(name, BEHAVIOUR.SCALE, config);
    const { scaleBox, scaleBoxOutlines, arrowLinesHover } = gizmoGeometry();
    this.setGeometries([
      { geometry: scaleBox, color: "light", highlightColor: "base" },
      { geometry: scaleBoxOutlines, color: "base", highlightColor: "base" },
      { geometry: arrowLinesHover, highlightColor: "light", fading: true },
    ]);
  }

  protected override createDragModel(event: GizmoPointerEvent) {
    const grabbed = this.startIntersectionPoint.clone().sub(this.startGizmoPosition);
    const current = this.getPlaneIntersectPoint(event).sub(this.startGizmoPosition);
    // The pointer's offset is projected on the grabbed one: from 72 to -36 gives -2592 / 5184 =
    // -0.5. A grab exactly at the pivot would divide by zero, so it keeps the factor 1.
    const factor = grabbed.lengthSq() > 0 ? current.dot(grabbed) / grabbed.lengthSq() : 1;
    return new GizmoHandleModelScale(this, event, this.spread(factor, event));
  }

  protected override createNeutralModel(event: GizmoPointerEvent) {
    return new GizmoHandleModelScale(this, event, this.spread(1, event));
  }

  override click(event: GizmoPointerEvent): void {
    if (event.button !== 0) {
      this.sigClick.emit(new GizmoHandleModel(this, event));
      return;
    }
    // The handle's own direction takes the place of the axis that it stands for.
    const directions = [0, 1, 2].map((i) => this.axes[(i + 3 - this.indices[0]) % 3]);
    // For a handle with index 1, the directions are axes 2, 0 and 1, which puts its own direction
    // in second place. Typed factors can differ for each axis, so the order matters here, unlike
    // in a uniform drag.
    const factors = this.spread(1, event, directions);
    this.clickCommon(new GizmoHandleModelScale(this, event, factors, LabelOperation.EQUALS), event);
  }

  private spread(factor: number, { shiftKey }: GizmoPointerEvent, directions = [...this.axes]): ScaleFactors {
    return shiftKey
      ? { values: [factor], directions: [this.axes[0]], indices: this.indices }
      : { values: [factor, factor, factor], directions, indices: [0, 1, 2] };
  }
}
