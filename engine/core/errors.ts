import { toDeg, toRad } from "./mathHelpers";

/** What users read above the message of a failed import or export. */
export const ErrorType = {
  IMPORT: "Import Error",
  EXPORT: "Export Error",
  IMPORT_LIBRARY: "Library Import Error",
} as const;
export type ErrorType = (typeof ErrorType)[keyof typeof ErrorType];

export class NamedError extends Error {
  constructor(
    message: string,
    override readonly name: string,
  ) {
    super(message);
  }
}

/** A file that can't be imported. */
export class ErrorImport extends NamedError {
  constructor(message: string) {
    super(message, ErrorType.IMPORT);
  }
}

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
