import { Vector3 } from "../../core/math";
import { copied, part, withFields } from "../../core/settings/fields";
import { SettingsGroup, SwitchedOptions } from "./optionGroups";

// The defaults are also the neutral values that stand in for a group that is off.
export const DEFAULT_COLOR_FILTER: Readonly<Vector3> = new Vector3(1, 1, 1);
export const DEFAULT_COLOR_BALANCE: Readonly<Vector3> = new Vector3(0.5, 0.5, 0.5);
export const DEFAULT_OFFSET: number = 0;
export const DEFAULT_SATURATION: number = 1;
export const DEFAULT_CONTRAST: number = 1;
export const DEFAULT_EXPOSURE: number = 1;

/** Whether grain tends toward black or toward white. */
export const NoiseType = { MULTIPLICATIVE: 0, ADDITIVE: 1 } as const;
export type NoiseType = (typeof NoiseType)[keyof typeof NoiseType];

export const TonemappingOperator = {
  NONE: "NONE",
  FILMIC: "FILMIC",
  REINHARD: "REINHARD",
  ACES: "ACES",
  CINEON: "CINEON",
} as const;
export type TonemappingOperator = (typeof TonemappingOperator)[keyof typeof TonemappingOperator];

export class BloomOptions extends withFields(SwitchedOptions, {
  size: 1,
  threshold: 1,
  intensity: 1,
  curve: 1,
}) {}

export class NoiseOptions extends withFields(SwitchedOptions, {
  type: NoiseType.MULTIPLICATIVE as NoiseType,
  intensity: 0.1,
}) {}

export class VignetteOptions extends withFields(SwitchedOptions, {
  /** The distance from the centre, in texture coordinates, at which the darkening is strongest. */
  radius: 0.8,
  /** The fraction of the radius over which it fades in. */
  softness: 0.8,
}) {}

export class ColorFilterOptions extends withFields(SwitchedOptions, {
  color: copied(DEFAULT_COLOR_FILTER.clone()),
  intensity: 1,
}) {
  getIntensityScaledColor(): Vector3 {
    return this.color.multiplyScalar(this.intensity);
  }
}

export class ColorBalanceOptions extends withFields(SwitchedOptions, {
  shadowColor: copied(DEFAULT_COLOR_BALANCE.clone()),
  midtoneColor: copied(DEFAULT_COLOR_BALANCE.clone()),
  highlightColor: copied(DEFAULT_COLOR_BALANCE.clone()),
  shadowOffset: DEFAULT_OFFSET,
  midtoneOffset: DEFAULT_OFFSET,
  highlightOffset: DEFAULT_OFFSET,
}) {}

/** The master switch of filter, balance, saturation and contrast. */
export class ColorGradingOptions extends SwitchedOptions {
  constructor() {
    super(true);
  }
}

export class AdjustmentsOptions extends withFields(SwitchedOptions, {
  saturation: DEFAULT_SATURATION,
  contrast: DEFAULT_CONTRAST,
  exposure: DEFAULT_EXPOSURE,
  operator: TonemappingOperator.NONE as TonemappingOperator,
}) {
  isUsedTonemapping(): boolean {
    return this.isUsed() && this.operator !== TonemappingOperator.NONE;
  }
}

/** What happens to the image after lighting. */
export class PostprocessOptions extends withFields(SettingsGroup, {
  colorGrading: part(() => new ColorGradingOptions()),
  colorBalance: part(() => new ColorBalanceOptions()),
  colorFilter: part(() => new ColorFilterOptions()),
  adjustments: part(() => new AdjustmentsOptions()),
  vignette: part(() => new VignetteOptions()),
  noise: part(() => new NoiseOptions()),
  bloom: part(() => new BloomOptions()),
}) {
  reset(): void {
    this.copy(this.getDefault());
  }
}
