import type { InterpolationType } from "../../core/math/interpolation";
import { equalsFloat } from "../../core/math/scalars";
import { approximate, type FieldRules, field, withFields } from "../../core/settings/fields";
import { CameraSettingsGroup } from "./cameraSettingsGroup";
import { FieldOfViewSettings } from "./fieldOfViewSettings";

/** A tiny difference counts as an edit, but not when groups are compared. */
const CLIP_RULES: FieldRules<number> = { equals: equalsFloat, isCurrent: (a, b) => a === b };

/** The clipping planes, as distances from the camera. */
export class CameraSettingsCommon extends withFields(CameraSettingsGroup, {
  clipNear: field(1, CLIP_RULES),
  clipFar: field(20000, CLIP_RULES),
}) {
  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    this.copy(this.createMixed(other, ["clipNear", "clipFar"], parameter, interpolationType));
  }
}

export class CameraSettingsPerspective extends FieldOfViewSettings {
  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    this.copy(this.createMixed(other, ["fov"], parameter, interpolationType));
  }
}

export class CameraSettingsOrthographic extends withFields(CameraSettingsGroup, {
  /** Half the height of the view. */
  heightHalf: approximate(50),
}) {
  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    this.copy(this.createMixed(other, ["heightHalf"], parameter, interpolationType));
  }
}

export class CameraSettingsDepthOfField extends withFields(CameraSettingsGroup, {
  enabled: false,
  /** The radius of the aperture. */
  size: approximate(10),
  /** A code of the aperture's shape, as `isSampleInShape` reads it. */
  shape: 0,
  /** In radians. */
  shapeRotation: approximate(0),
  /** How far behind the camera's target the image is sharp. */
  depthOffset: approximate(0),
}) {
  /** Blends the blur with that of sharp settings where one side is off. The shape becomes a disc. */
  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    const [from, to] = [this, other].map((group) => (group.enabled ? group : (SHARP as this)));
    const mixed = from.createMixed(to, ["size", "depthOffset"], parameter, interpolationType);
    mixed.enabled = mixed.size > 0 && (this.enabled || other.enabled);
    this.copy(mixed);
  }
}

const SHARP = new CameraSettingsDepthOfField();
SHARP.size = 0;

/** A frame to keep clear of the edges of the image. */
export class SafeFrameSettings extends withFields(CameraSettingsGroup, {
  enabled: false,
  width: approximate(90),
  height: approximate(90),
}) {}
