import { toDeg, toRad } from "./mathHelpers";

/** Which extent of the view stays when its aspect ratio changes. */
export const CameraFOVStick = { STICK_TO_WIDTH: 0, STICK_TO_HEIGHT: 1 } as const;
export type CameraFOVStick = (typeof CameraFOVStick)[keyof typeof CameraFOVStick];

/** The vertical field of view, in degrees, that keeps one extent of the view between two aspect ratios. */
export function convertFovToAspect(
  fov: number,
  aspectA: number,
  aspectB: number,
  stick: CameraFOVStick,
): number {
  const ratio = stick === CameraFOVStick.STICK_TO_WIDTH ? aspectA / aspectB : aspectB / aspectA;
  return toDeg(2 * Math.atan(Math.tan(toRad(fov) / 2) * ratio));
}
