import { type Matrix4, Quaternion, Vector3 } from "../../core/math";

/** One button of a controller, or one pinch of a tracked hand. Positions are in XR space. */
export class XRButtonState {
  touched = false;
  pressed = false;
  /** The masked state at the previous update. */
  pressedLast = false;
  /** False suppresses presses without losing `pressed`. */
  pressedMask = true;
  /** At the last press or release. */
  readonly positionStart = new Vector3();
  readonly position = new Vector3();

  pressedMasked(): boolean {
    return this.pressed && this.pressedMask;
  }

  clear(): void {
    this.touched = this.pressed = this.pressedLast = false;
  }
}

/** A position and an orientation in XR space: metres, with y up. */
export class RoomPose {
  readonly position = new Vector3();
  readonly orientation = new Quaternion();
}

/** A pointer's pose in scene space. */
export class XRPose {
  readonly position: Vector3;
  readonly orientation = new Quaternion();

  constructor(sceneTransform: Matrix4, position: Vector3, orientation: Quaternion) {
    const toScene = sceneTransform.clone().invert();
    this.position = position.clone().applyMatrix4(toScene);
    toScene.decompose(new Vector3(), this.orientation, new Vector3());
    this.orientation.multiply(orientation);
  }
}

/** Lengths are in metres. */
export const XR_LASER_SETTINGS = {
  /** The gap at both ends. */
  startOffset: 0.05,
  maxMidLength: 0.4,
  /** When the ray hits nothing. */
  maxLaserLength: 1.5,
  widthMultiplier: 1,
  opacityMultiplier: 0.5,
} as const;

/** Lines the bones of the hand model up with tracked joints. */
export const HAND_JOINT_CORRECTION: Readonly<Quaternion> = new Quaternion(0, Math.SQRT1_2, -Math.SQRT1_2, 0);

const PHALANGES = ["metacarpal", "phalanx-proximal", "phalanx-intermediate", "phalanx-distal", "tip"];

/** In the order of the WebXR standard. */
export const JOINT_NAMES: readonly string[] = [
  "wrist",
  ...PHALANGES.filter((part) => part !== "phalanx-intermediate").map((part) => `thumb-${part}`),
  ...["index", "middle", "ring", "pinky"].flatMap((finger) =>
    PHALANGES.map((part) => `${finger}-finger-${part}`),
  ),
];

export const Joint = { WRIST: 0, THUMB_TIP: 4, INDEX_TIP: 9, MIDDLE_PROXIMAL: 11, MIDDLE_TIP: 14 } as const;

export function boneNameToIndex(name: string): number {
  return JOINT_NAMES.indexOf(name);
}
