/*
 * Recognises hand poses from the positions and orientations of the joints in a single frame,
 * without any memory of earlier frames. The finger checks compare directions by dot product, and
 * the gestures combine them over four fingers, leaving out the thumb.
 */
import { Vector3 } from "../../core/math";
import { Joint, type RoomPose } from "./xrRecords";

type Joints = readonly RoomPose[];

/** The metacarpal joints of index, middle, ring and pinky. The tip comes four joints later. */
const FINGERS = [5, 10, 15, 20];
const FIST_TOLERANCE = 0.3;
const POINT_TOLERANCE = 0.1;
const MIN_ALIGNMENT = 0.8;

/**
 * Shared by the checks to avoid allocations; each result must be used before its vector is written
 * again.
 */
const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];

const forward = (out: Vector3, joint: RoomPose) => out.set(0, 0, -1).applyQuaternion(joint.orientation);
const down = (out: Vector3, joint: RoomPose) => out.set(0, -1, 0).applyQuaternion(joint.orientation);

/**
 * Bent by 90 degrees, the tip points along the base's down direction (dot 1) and fails; folded
 * back by 180 degrees, it gives 0 and -1 and passes.
 */
function isFingerCurled(joints: Joints, base: number, tolerance: number): boolean {
  const tip = forward(a, joints[base + 4]);
  return tip.dot(down(b, joints[base])) <= tolerance && tip.dot(forward(b, joints[base])) <= 1 - tolerance;
}

function isFingerStraight(joints: Joints, base: number): boolean {
  const bone = (out: Vector3, i: number) =>
    out.subVectors(joints[base + i + 1].position, joints[base + i].position).normalize();
  // The second test reuses b from the first. A dot product of 0.8 allows about 37 degrees between
  // neighbouring bones.
  return bone(a, 0).dot(bone(b, 1)) >= MIN_ALIGNMENT && b.dot(bone(c, 2)) >= MIN_ALIGNMENT;
}

export function checkPinch(joints: Joints, tip: number, distance: number): boolean {
  return joints[tip].position.distanceTo(joints[Joint.THUMB_TIP].position) < distance;
}

export function checkFistGesture(joints: Joints): boolean {
  return FINGERS.every((base) => isFingerCurled(joints, base, FIST_TOLERANCE));
}

/** The first `count` fingers are straight and the others curled. */
export function checkPointGesture(joints: Joints, count: number): boolean {
  return FINGERS.every((base, i) =>
    i < count ? isFingerStraight(joints, base) : isFingerCurled(joints, base, POINT_TOLERANCE),
  );
}

export function checkPalmUp(joints: Joints): boolean {
  return (
    down(a, joints[Joint.WRIST]).y >= MIN_ALIGNMENT && FINGERS.every((base) => isFingerStraight(joints, base))
  );
}
