import { toDeg, toRad } from "../core/math/mathHelpers";

// Fractions of one step. Between them, at the start of a drag, nothing is rounded to a step.
export const LOWSNAP_THRESHOLD = 0.05;
export const NONSNAP_THRESHOLD = 0.85;
/** In degrees. */
const DEFAULT_ANGLE_STEP = 15;

function snapToStep(value: number, step: number): number | null {
  const [size, stepSize] = [Math.abs(value), Math.abs(step)];
  const snaps = size > NONSNAP_THRESHOLD * stepSize || size < LOWSNAP_THRESHOLD * stepSize;
  return snaps ? Math.round(value / step) * step : null;
}

/** A distance of less than about one step stays as it is, which allows fine moves. The step must not be 0. */
export function snapTranslationValue(value: number, gridResolution: number): number {
  return snapToStep(value, gridResolution) ?? value;
}

/** Takes and returns radians; the step is in degrees. An angle of less than about one step becomes 0. */
export function snapRotationValue(angle: number, step = DEFAULT_ANGLE_STEP): number {
  return toRad(snapToStep(toDeg(angle), step > 0 ? step : DEFAULT_ANGLE_STEP) ?? 0);
}

/** The grid and angle snapping settings that handles read. */
export class SnapProvider {
  /** Snapping as a whole. */
  enabled = true;
  gridSnapEnabled = true;
  angleSnapEnabled = false;
  /** In degrees. */
  angleSnapParam = DEFAULT_ANGLE_STEP;
  gridResolution = 10;

  /** Returns the value itself while grid snapping is off. */
  snapTranslation(value: number, gridResolution = 0): number {
    const snaps = this.enabled && this.gridSnapEnabled && gridResolution !== 0;
    return snaps ? snapTranslationValue(value, gridResolution) : value;
  }

  /** Returns the angle itself while angle snapping is off. */
  snapRotation(angle: number): number {
    return this.enabled && this.angleSnapEnabled ? snapRotationValue(angle, this.angleSnapParam) : angle;
  }
}
