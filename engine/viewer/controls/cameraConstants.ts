import type { Camera } from "../../scene/cameras/camera";

export const DEFAULT_CAMERA_DISTANCE = 714;
export const MIN_CAMERA_DISTANCE = 1;
/** The end of the dolly limits' scale. Users without limits can go farther. */
export const MAX_CAMERA_DISTANCE = 10000;

export const CLIP_PLANE_LIMITS = {
  CLIP_NEAR_MIN: 10,
  CLIP_FAR_MIN: 20000,
  CLIP_NEAR_MAX: 40,
  CLIP_FAR_MAX: 400000,
} as const;

// Motion per canvas width or height, before the sensitivities of the project's settings
export const ROTATION_FACTOR = 0.7;
export const DOLLY_DRAG_FACTOR = 5;
export const DOLLY_PINCH_FACTOR = 2;
/** The fraction of the distance that one wheel notch covers. */
export const DOLLY_STEP_FACTOR = 0.05;
/** How strongly pinching suppresses panning. */
export const PINCH_PAN_DAMPING = 10;
/** 0.05 degrees. */
export const ANGLE_EPSILON = Math.PI / 3600;

// In seconds
export const VIEW_SWITCH_DURATION = 0.3;
export const CAMERA_TRANSITION_DURATION = 1;
export const SAME_VIEW_TRANSITION_DURATION = 0.05;

/** 0 at `MIN_CAMERA_DISTANCE` and 1 at `MAX_CAMERA_DISTANCE`. */
export function getZoomFraction(distance: number): number {
  return Math.max((distance - MIN_CAMERA_DISTANCE) / (MAX_CAMERA_DISTANCE - MIN_CAMERA_DISTANCE), 0);
}

export function getClipPlanes(fraction: number): { near: number; far: number } {
  const { CLIP_NEAR_MIN, CLIP_FAR_MIN, CLIP_NEAR_MAX, CLIP_FAR_MAX } = CLIP_PLANE_LIMITS;
  return {
    near: CLIP_NEAR_MIN * (1 - fraction) + CLIP_NEAR_MAX * fraction,
    far: CLIP_FAR_MIN * (1 - fraction) + CLIP_FAR_MAX * fraction,
  };
}

/** The far plane is no nearer than a given distance. */
export function setClipPlanes(camera: Camera, fraction: number, leastFar = 0): void {
  const { near, far } = getClipPlanes(fraction);
  camera.setClipPlanes(near, Math.max(far, leastFar));
}
