/*
 * Drives a blend over time: `setAnimation` stores the source, repeated calls of `step` raise
 * `parameter` from 0 towards 1, and `getCamera` mixes the source with the target it is handed at
 * that moment. The target is not stored, so it may go on moving during the blend.
 */
import { InterpolationType } from "../../core/math/interpolation";
import { Signal } from "../../core/signal";
import type { Camera } from "../../scene/cameras/camera";
import { getZoomFraction, setClipPlanes, VIEW_SWITCH_DURATION } from "./cameraConstants";

export type ProgressCallback = (progress: number, kind: "start" | "running" | "end") => void;

/**
 * Keeps a long gap between frames from skipping the blend: one measured step covers at most a
 * sixth of the default 0.3 seconds.
 */
const MAX_MEASURED_STEP_MS = 50;

/** A timed blend from one camera to whichever camera its owner shows. */
export class CameraAnimator {
  readonly sigAnimationFinished = new Signal();
  /** Set exactly while the animation runs. */
  private sourceCamera: Camera | null = null;
  private parameter = 0;
  private animationTime = VIEW_SWITCH_DURATION;
  private interpolationType: InterpolationType = InterpolationType.HERMITE_NORMALIZED;
  private onParameterChangeCb: ProgressCallback | undefined;
  private lastTimeStamp: number | null = null;
  private isPaused = false;

  setAnimation(
    sourceCamera: Camera,
    seconds = VIEW_SWITCH_DURATION,
    interpolationType: InterpolationType = InterpolationType.HERMITE_NORMALIZED,
    progressCallback?: ProgressCallback,
  ): void {
    // Replaces a running animation without reporting its end. Callbacks that wait on
    // `sigAnimationFinished` stay connected and run when the new one finishes.
    this.sourceCamera = sourceCamera;
    this.parameter = 0;
    this.animationTime = seconds;
    this.interpolationType = interpolationType;
    this.onParameterChangeCb = progressCallback;
    progressCallback?.(0, "start");
  }

  /** Measures the time itself when given none. Returns whether the animation still runs. */
  step(deltaMilliseconds = 0): boolean {
    if (!this.isAnimating()) return false;
    const now = Date.now();
    // A given time is not capped. The first measured step after a stop counts as 0 ms, because
    // there is no former time stamp.
    const delta = deltaMilliseconds || Math.min(now - (this.lastTimeStamp ?? now), MAX_MEASURED_STEP_MS);
    this.lastTimeStamp = now;
    // The time stamp also advances during a pause, so resuming does not jump. A duration of 0 ends
    // the animation at this step.
    if (!this.isPaused)
      this.parameter += this.animationTime > 0 ? delta / 1000 / this.animationTime : Infinity;
    if (this.parameter <= 1) {
      this.onParameterChangeCb?.(this.parameter, "running");
      return true;
    }
    // Clears the state first, so that a listener can start the next animation without losing it.
    this.cancel();
    this.onParameterChangeCb?.(0, "end");
    this.sigAnimationFinished.emit();
    return false;
  }

  /** A new camera between the source and the target, or the target itself. */
  getCamera(target: Camera): Camera {
    const mixed = this.sourceCamera?.getMixedCamera(target, this.parameter, this.interpolationType) ?? target;
    if (mixed !== target)
      setClipPlanes(mixed, getZoomFraction(mixed.getTargetDistance()), mixed.settingsCommon.clipFar);
    return mixed;
  }

  isAnimating(): boolean {
    return this.sourceCamera !== null;
  }

  isPausedAnimation(): boolean {
    return this.isPaused;
  }

  togglePause(): void {
    this.isPaused = !this.isPaused;
  }

  /** Emits nothing. */
  cancel(): void {
    this.sourceCamera = null;
    this.parameter = 0;
    this.lastTimeStamp = null;
  }

  doAfterFinishingAnimation(callback: () => void): void {
    const once = () => {
      this.sigAnimationFinished.disconnect(once);
      callback();
    };
    this.sigAnimationFinished.connect(once);
  }
}
