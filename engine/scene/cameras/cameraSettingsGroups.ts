import type { InterpolationType } from "../../core/maths/interpolation";
import { CameraSettingsGroup, exact, rounded, roundedInCopies } from "./cameraSettingsGroup";
import { FieldOfViewSettings } from "./fieldOfViewSettings";

/** The clipping planes, as distances from the camera. */
export class CameraSettingsCommon extends CameraSettingsGroup {
  declare clipNear: number;
  declare clipFar: number;

  static {
    this.defineValues({ clipNear: roundedInCopies(1), clipFar: roundedInCopies(20000) });
  }

  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    this.copy(this.createMixed(other, ["clipNear", "clipFar"], parameter, interpolationType));
  }
}

export class CameraSettingsPerspective extends FieldOfViewSettings {
  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    this.copy(this.createMixed(other, ["fov"], parameter, interpolationType));
  }
}

export class CameraSettingsOrthographic extends CameraSettingsGroup {
  /** Half of what the view is high. */
  declare heightHalf: number;

  static {
    this.defineValues({ heightHalf: rounded(50) });
  }

  mix(other: this, parameter: number, interpolationType: InterpolationType): void {
    this.copy(this.createMixed(other, ["heightHalf"], parameter, interpolationType));
  }
}

export class CameraSettingsDepthOfField extends CameraSettingsGroup {
  declare enabled: boolean;
  /** The radius of the aperture. */
  declare size: number;
  /** A code of the aperture's shape, as `isSampleInShape` reads it. */
  declare shape: number;
  /** In radians. */
  declare shapeRotation: number;
  /** How far behind the camera's target the picture is sharp. */
  declare depthOffset: number;

  static {
    this.defineValues({
      enabled: exact(false),
      size: rounded(10),
      shape: exact(0),
      shapeRotation: rounded(0),
      depthOffset: rounded(0),
    });
  }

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

/** A frame to keep clear of the edges of the picture. */
export class SafeFrameSettings extends CameraSettingsGroup {
  declare enabled: boolean;
  declare width: number;
  declare height: number;

  static {
    this.defineValues({ enabled: exact(false), width: rounded(90), height: rounded(90) });
  }
}
