/*
 * Builds a camera between two others for one moment of a transition. Both views are read and
 * tested first, so a broken one ends the work before the new camera is touched. Then the view, the
 * settings and, between different kinds, the projection are blended along the same curve, while
 * the kind itself switches at fixed times.
 */
import { Matrix4, type Vector3 } from "../../core/math";
import { getInterpolatedValue, type InterpolationType } from "../../core/math/interpolation";
import type { Camera } from "./camera";
import type { CameraViewData } from "./cameraProjection";
import { CameraType } from "./cameraSettings";

export function isFiniteVector3(vector: Readonly<Vector3> | null | undefined): boolean {
  return !!vector && [vector.x, vector.y, vector.z].every(Number.isFinite);
}

/** Whether a view can be shown; its directions aren't looked at. */
export function isValidViewData(view: CameraViewData | null | undefined): boolean {
  return (
    !!view && Number.isFinite(view.distance) && isFiniteVector3(view.position) && isFiniteVector3(view.target)
  );
}

/** Makes the new camera one between two others, at a time from 0 to 1. Returns `to` where one has no valid view. */
export function mixCameras(
  mixed: Camera,
  from: Camera,
  to: Camera,
  time: number,
  interpolationType: InterpolationType,
): Camera {
  const [start, end] = [from.getTargetViewData(), to.getTargetViewData()];
  if (!isValidViewData(start) || !isValidViewData(end)) return to;

  const blend = <Value>(prevPoint: Value, nextPoint: Value): Value =>
    getInterpolatedValue({ interpolationType, deltaTime: 1, time, prevPoint, nextPoint });
  mixed.setView(
    blend(start.position, end.position),
    blend(start.target, end.target),
    blend(start.upVector, end.upVector),
  );

  mixed.cameraType = mixTypes(from.cameraType, to.cameraType, time);
  // Must come before the mixes, which start from the values already in each group. The two preview
  // groups aren't mixed and keep those of the first camera.
  mixed.copySettings(from);
  mixed.settingsCommon.mix(to.settingsCommon, time, interpolationType);
  mixed.settingsPerspective.mix(to.settingsPerspective, time, interpolationType);
  mixed.settingsOrthographic.mix(to.settingsOrthographic, time, interpolationType);
  mixed.settingsAspectRatio.mix(to.settingsAspectRatio, time, interpolationType);
  mixed.settingsDepthOfField.mix(to.settingsDepthOfField, time, interpolationType);

  // Between two kinds the settings of neither describe the projection, so the matrices are blended
  // entry by entry.
  if (from.cameraType !== to.cameraType) {
    const entries = to.getProjectionMatrix().elements;
    const mixedEntries = from.getProjectionMatrix().elements.map((entry, i) => blend(entry, entries[i]));
    mixed.mixedProjectionMatrix = new Matrix4().fromArray(mixedEntries);
  }
  return mixed;
}

/**
 * A pair with one perspective end is perspective from 0.3 to 0.7, both included: from orthographic
 * to perspective, 0.2 gives orthographic and 0.5 already perspective.
 */
function mixTypes(from: CameraType, to: CameraType, time: number): CameraType {
  if (from !== CameraType.PERSPECTIVE && to !== CameraType.PERSPECTIVE) return CameraType.ORTHOGRAPHIC;
  if (time < 0.3) return from;
  return time > 0.7 ? to : CameraType.PERSPECTIVE;
}
