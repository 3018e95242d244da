import { Matrix3, Matrix4, type Quaternion, Vector3 } from "../../core/math";
import { getLookQuaternion } from "../../core/math/mathHelpers";
import { clamp01 } from "../../core/math/scalars";
import type { Plugin } from "../../scene/plugin/plugin";
import type { LookAtTrackAxis, LookAtUpAxis } from "../model/interactionTypes";
import { getWorldPosition } from "../objectLists";

/** The viewer's eye and pointer in the frame that is being rendered. */
export class Eye {
  /** In scene coordinates. */
  readonly position = new Vector3();
  readonly viewMatrix = new Matrix4();
  readonly projectionMatrix = new Matrix4();
  /** From scene to XR space; the identity outside XR. */
  readonly xrSceneMatrix = new Matrix4();
  /** The pointer on the far plane, in normalized device coordinates. */
  readonly cursor = new Vector3(0, 0, 1);
}

export interface LookAxes {
  readonly trackAxis: LookAtTrackAxis;
  readonly upAxis: LookAtUpAxis;
}

const AXES: Readonly<Record<LookAtTrackAxis, Vector3>> = {
  X: new Vector3(1, 0, 0),
  "-X": new Vector3(-1, 0, 0),
  Y: new Vector3(0, 1, 0),
  "-Y": new Vector3(0, -1, 0),
  Z: new Vector3(0, 0, 1),
  "-Z": new Vector3(0, 0, -1),
};

/**
 * By up axis and track axis: the axes of the eye (X right, Y up, Z back) onto which a billboard turns the object's x
 * and z axes.
 */
const BILLBOARD_AXES: Readonly<
  Record<LookAtUpAxis, Partial<Record<LookAtTrackAxis, readonly [LookAtTrackAxis, LookAtTrackAxis]>>>
> = {
  X: { Y: ["Y", "X"], "-Y": ["Y", "-X"], Z: ["Y", "Z"], "-Z": ["Y", "-Z"] },
  Y: { X: ["Z", "-X"], "-X": ["-Z", "X"], Z: ["X", "Z"], "-Z": ["-X", "-Z"] },
  Z: { X: ["Z", "Y"], "-X": ["-Z", "Y"], Y: ["-X", "Y"], "-Y": ["X", "Y"] },
};

/** The local rotation that points the track axis at a world point, the up axis leaning toward the world's z axis. */
export function getRotationToward(
  object: Plugin,
  point: Vector3,
  { trackAxis, upAxis }: LookAxes,
): Quaternion {
  const toParent = object.getParentMatrix().invert();
  const direction = point.clone().applyMatrix4(toParent).sub(object.getPosition());
  if (direction.lengthSq() === 0) return object.getQuaternion();
  const up = AXES.Z.clone().applyMatrix3(new Matrix3().setFromMatrix4(toParent));
  return getLookQuaternion(direction, up).multiply(getLookQuaternion(AXES[trackAxis], AXES[upAxis]).invert());
}

/** The local rotation that keeps the object parallel to the screen; null when the track axis lies on the up axis. */
export function getBillboardRotation(
  object: Plugin,
  eye: Eye,
  { trackAxis, upAxis }: LookAxes,
): Quaternion | null {
  const axes = BILLBOARD_AXES[upAxis][trackAxis];
  if (axes === undefined) return null;
  const eyeToParent = object
    .getParentMatrix()
    .invert()
    .multiply(new Matrix4().extractRotation(eye.xrSceneMatrix).invert())
    .multiply(eye.viewMatrix.clone().invert());
  const [x, z] = axes.map((axis) => AXES[axis].clone().transformDirection(eyeToParent));
  return getLookQuaternion(x, z);
}

/**
 * A point on the pointer's ray: the eye while the pointer is over the object, moving out to the object's depth as the
 * pointer moves a whole screen away.
 */
export function getPointerTargetPosition(object: Plugin, eye: Eye): Vector3 {
  const sceneToEye = eye.viewMatrix.clone().multiply(eye.xrSceneMatrix);
  const inEye = getWorldPosition(object).applyMatrix4(sceneToEye);
  const onScreen = inEye.clone().applyMatrix4(eye.projectionMatrix);
  const far = eye.cursor.clone().applyMatrix4(eye.projectionMatrix.clone().invert());
  const distance = Math.hypot(onScreen.x - eye.cursor.x, onScreen.y - eye.cursor.y);
  // An object in the plane of the eye has no place on the screen.
  const fraction = (inEye.z / far.z) * clamp01(distance / 2) ** 0.25 || 0;
  return eye.position.clone().lerp(far.applyMatrix4(sceneToEye.invert()), fraction);
}
