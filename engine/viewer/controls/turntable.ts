/*
 * A motion profile with eased ends gives the angle for a time and the time for an angle, and a
 * stepper uses it to add azimuth to an orbit's pending motion. Activation builds the profile from
 * the orbit's limits and the settings, and each step then advances a clock. Whole turns use the
 * clock alone; limited sweeps also look at the orbit's position and reverse at the limits.
 */
import { toRad } from "../../core/math/mathHelpers";
import { CameraSettingsTurntable } from "../../scene/cameras/cameraNavigationSettings";
import { ANGLE_EPSILON } from "./cameraConstants";
import type { Orbit } from "./orbit";

/** The angle over time of one whole turn, or of one sweep between the azimuth limits. */
class TurntableProfile {
  readonly loopAngle: number;
  private readonly loopTime: number;
  private readonly easingTime: number;
  private readonly easingAngle: number;
  private readonly speedMax: number;
  readonly isWholeTurn: boolean;

  constructor({ limits }: Orbit, { durationSeconds, easingPercentage }: CameraSettingsTurntable) {
    const { leftLimit, rightLimit } = limits.orbitLimits;
    this.isWholeTurn = !limits.isEnabledAzimuthLimit();
    this.loopAngle = this.isWholeTurn ? 2 * Math.PI : toRad(leftLimit + rightLimit);
    this.loopTime = durationSeconds;
    // A whole turn only eases in, whereas a sweep divides its easing between both ends.
    this.easingTime = (easingPercentage * durationSeconds) / (this.isWholeTurn ? 1 : 2);
    // Limits of 45° each way, 10 s and an easing of 0.2 give an easing time of 1 s, a speed of 90
    // / (10 - 1) = 10° per second and an easing angle of 5°; 5 + 8 · 10 + 5 is 90 again.
    this.speedMax = this.loopAngle / (durationSeconds - (this.isWholeTurn ? 0 : this.easingTime));
    this.easingAngle = (this.speedMax * this.easingTime) / 2;
  }

  getPassedAngleFromElapsedTime(time: number, easeOut: boolean): number {
    const { loopAngle, loopTime, easingTime, easingAngle, speedMax } = this;
    // An easing time of 0 never gets here from a time of 0 or more, so nothing is divided by it.
    if (time < easingTime) return (speedMax * time ** 2) / (2 * easingTime);
    if (!easeOut || easingTime === 0 || time + easingTime <= loopTime)
      return easingAngle + speedMax * (time - easingTime);
    // Times beyond the end are clamped and give the full angle.
    return loopAngle - (speedMax * Math.max(loopTime - time, 0) ** 2) / (2 * easingTime);
  }

  /** The inverse of the profile with both easings. */
  getElapsedTimeFromPassedAngle(angle: number): number {
    const { loopAngle, loopTime, easingTime, easingAngle, speedMax } = this;
    // The clamp keeps the root real when the orbit lies slightly outside its limits.
    const easedTime = (eased: number) => Math.sqrt((2 * Math.max(eased, 0) * easingTime) / speedMax);
    if (angle < easingAngle) return easedTime(angle);
    if (angle <= loopAngle - easingAngle) return easingTime + (angle - easingAngle) / speedMax;
    return loopTime - easedTime(loopAngle - angle);
  }
}

/** Turns an orbit by itself: round and round, or back and forth where its azimuth is limited. */
export class Turntable {
  settings = new CameraSettingsTurntable();
  direction: -1 | 1 = -1;
  /** Null while inactive. */
  private profile: TurntableProfile | null = null;
  private timeSeconds = 0;
  private previousAngle = 0;

  constructor(private readonly orbit: Orbit) {}

  get isActive(): boolean {
    return this.profile !== null;
  }

  activate(): void {
    // Later changes to the settings don't reach this profile until the next activation.
    this.profile = new TurntableProfile(this.orbit, this.settings);
    this.timeSeconds = this.previousAngle = 0;
  }

  deactivate(): void {
    this.profile = null;
  }

  /** Returns whether it turns. */
  step(seconds: number): boolean {
    const { profile, orbit, direction } = this;
    if (!profile || orbit.limits.isLockedAzimuth()) return false;
    const angle = profile.getPassedAngleFromElapsedTime(this.timeSeconds, false);
    // The clock advances only afterwards, so the first step after activation is 0.
    const easeInStep = angle - this.previousAngle;
    this.previousAngle = angle;
    this.timeSeconds += seconds;
    if (profile.isWholeTurn) {
      orbit.sphericalDelta.azimuthalAngle -= easeInStep;
      return true;
    }

    // Easing in follows the clock and easing out the position, since a sweep may start anywhere.
    const { leftLimit, rightLimit } = orbit.limits.orbitLimits;
    const passed = orbit.cumulativeViewCoords.azimuthalAngle;
    const end = toRad(direction < 0 ? -rightLimit : leftLimit);
    // From the middle of ±45° towards -45°: 90 + (-45 - 0) = 45° travelled.
    const travelled = profile.loopAngle - direction * (end - passed);
    const nextTime = profile.getElapsedTimeFromPassedAngle(travelled) + seconds;
    const easeOutStep = Math.abs(travelled - profile.getPassedAngleFromElapsedTime(nextTime, true));
    // The smaller step wins: the clock holds the motion back after a start, the position before
    // the end.
    let next = passed + orbit.sphericalDelta.azimuthalAngle + direction * Math.min(easeInStep, easeOutStep);
    // At or just short of the limit, the sweep lands exactly on it and eases in again the other
    // way.
    if (direction * (end - next) < ANGLE_EPSILON) {
      this.direction = direction < 0 ? 1 : -1;
      this.timeSeconds = this.previousAngle = 0;
      next = end;
    }
    orbit.sphericalDelta.azimuthalAngle = next - passed;
    return true;
  }
}
