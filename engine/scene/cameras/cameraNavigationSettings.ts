import type { InterpolationType } from "../../core/math/interpolation";
import { clamp01 } from "../../core/math/scalars";
import { field, withFields } from "../../core/settings/fields";
import { CameraSettingsGroup } from "./cameraSettingsGroup";
import { FieldOfViewSettings } from "./fieldOfViewSettings";

const atLeast = (minimum: number) => ({ limit: (value: number) => Math.max(value, minimum) });

/** How far users may turn around the target, in degrees from the view that the camera came with. */
export class OrbitLimits extends withFields(CameraSettingsGroup, {
  enabled: true,
  upLimit: 30,
  downLimit: 30,
  leftLimit: 30,
  rightLimit: 30,
}) {}

/** How far users may dolly in and out, as fractions of the way to the minimum and the maximum distance. */
export class DollyLimits extends withFields(CameraSettingsGroup, {
  enabled: true,
  inLimit: field(1, { limit: clamp01 }),
  outLimit: field(1, { limit: clamp01 }),
}) {}

/** Enabled, they lock panning. */
export class PanLimits extends withFields(CameraSettingsGroup, { enabled: false }) {
  /** Emits nothing: the owner emits for copies. */
  override copy(other: this): void {
    this.copyValues(other);
  }
}

/** How users may move around the view. Changes of a limit are emitted by the limits alone. */
export class CameraSettingsPreview extends withFields(CameraSettingsGroup, { enabled: false }) {
  readonly orbitLimits = new OrbitLimits();
  readonly dollyLimits = new DollyLimits();
  readonly panLimits = new PanLimits();

  isLockedPanning(): boolean {
    return this.enabled && this.panLimits.enabled;
  }

  isEnabledDollying(): boolean {
    return this.enabled && this.dollyLimits.enabled;
  }

  isLockedDollying(): boolean {
    const { inLimit, outLimit } = this.dollyLimits;
    return this.isEnabledDollying() && inLimit === 0 && outLimit === 0;
  }

  isEnabledOrbiting(): boolean {
    return this.enabled && this.orbitLimits.enabled;
  }

  isLockedOrbiting(): boolean {
    return this.isLockedElevation() && this.isLockedAzimuth();
  }

  isEnabledElevationLimit(): boolean {
    const { upLimit, downLimit } = this.orbitLimits;
    return this.isEnabledOrbiting() && (upLimit !== 180 || downLimit !== 180);
  }

  isEnabledAzimuthLimit(): boolean {
    const { leftLimit, rightLimit } = this.orbitLimits;
    return this.isEnabledOrbiting() && (leftLimit !== 180 || rightLimit !== 180);
  }

  isLockedElevation(): boolean {
    const { upLimit, downLimit } = this.orbitLimits;
    return this.isEnabledOrbiting() && upLimit === 0 && downLimit === 0;
  }

  isLockedAzimuth(): boolean {
    const { leftLimit, rightLimit } = this.orbitLimits;
    return this.isEnabledOrbiting() && leftLimit === 0 && rightLimit === 0;
  }

  override equals(other: this): boolean {
    return (
      super.equals(other) &&
      this.orbitLimits.equals(other.orbitLimits) &&
      this.dollyLimits.equals(other.dollyLimits) &&
      this.panLimits.equals(other.panLimits)
    );
  }

  protected override copyValues(other: this): void {
    super.copyValues(other);
    this.orbitLimits.copy(other.orbitLimits);
    this.dollyLimits.copy(other.dollyLimits);
    this.panLimits.copy(other.panLimits);
  }
}

/** The view rotates by itself while the user isn't navigating. */
export class CameraSettingsTurntable extends withFields(CameraSettingsGroup, {
  enabled: false,
  /** How long the view rests after the last input. */
  resumeDelaySeconds: field(0, atLeast(0)),
  /** The duration of a full turn, or of a sweep between the orbit limits. */
  durationSeconds: field(20, atLeast(1)),
  /** Whether the view turns again after an input. */
  resume: true,
  /** The fraction of the duration in which the turn gathers speed. */
  easingPercentage: field(0.1, { limit: clamp01 }),
}) {
  reset(): this {
    this.copy(this.getDefault());
    return this;
  }
}

/** The aspect ratio of the image. When enabled, the custom one is framed with a field of view of its own. */
export class CameraSettingsAspectRatio extends withFields(FieldOfViewSettings, {
  enabled: false,
  customWidth: field(1, atLeast(0)),
  customHeight: field(1, atLeast(0)),
  /** The width / height of the viewport; in a stored camera, of the one it was framed in. */
  cameraAspect: 1.6,
  /** Whether the framed width stays in view where less of it would fit. */
  fitOriginal: true as boolean | undefined, // unset in the oldest cameras
}) {
  constructor(enabled = false) {
    super();
    this.enabled = enabled;
  }

  /** Infinite or NaN where a side is 0. */
  getCustomAspect(): number {
    return this.customWidth / this.customHeight;
  }

  /** The custom aspect ratio, if it is enabled and valid. */
  getActiveCustomAspect(): number | null {
    const aspect = this.getCustomAspect();
    return this.enabled && aspect > 0 && Number.isFinite(aspect) ? aspect : null;
  }

  /** Switches the custom aspect off, and resets its field of view. */
  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    const names = ["customWidth", "customHeight", "cameraAspect"] as const;
    const mixed = this.createMixed(other, names, parameter, interpolationType);
    mixed.fitOriginal = (parameter < 0.5 ? this : other).fitOriginal;
    this.copy(mixed);
  }

  reset(): this {
    this.copy(this.getDefault());
    return this;
  }
}
