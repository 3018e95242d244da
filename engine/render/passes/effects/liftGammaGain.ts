import { Vector3 } from "../../../core/math";
import type { PostprocessOptions } from "../../../library/settings/postprocessOptions";

export interface LiftGammaGain {
  readonly lift: Readonly<Vector3>;
  readonly gamma: Readonly<Vector3>;
  readonly gain: Readonly<Vector3>;
}

export const NEUTRAL: LiftGammaGain = {
  lift: new Vector3(),
  gamma: new Vector3(1, 1, 1),
  gain: new Vector3(1, 1, 1),
};

/** Turns the colour balance into a curve for each channel: from lift to gain, with the midtone level at one half. */
export function getRawLiftGammaGain({ colorBalance: balance }: PostprocessOptions): LiftGammaGain {
  if (!balance.isUsed()) return NEUTRAL;
  const lift = tintAround(balance.shadowColor, balance.shadowOffset);
  const gain = tintAround(balance.highlightColor, balance.highlightOffset + 1);
  const midtone = tintAround(balance.midtoneColor, balance.midtoneOffset + 0.5);
  const gamma = new Vector3();
  for (const channel of ["x", "y", "z"] as const) {
    const exponent =
      Math.log((0.5 - lift[channel]) / (gain[channel] - lift[channel])) / Math.log(midtone[channel]);
    gamma[channel] = Number.isFinite(exponent) && exponent !== 0 ? exponent : 1; // a straight line where no curve fits
  }
  return { lift, gamma, gain };
}

/** Moves a colour so that its mean is `level`. */
function tintAround(color: Vector3, level: number): Vector3 {
  return color.addScalar(level - (color.x + color.y + color.z) / 3);
}
