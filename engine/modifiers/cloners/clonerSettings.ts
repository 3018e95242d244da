import { alwaysNew, withFields } from "../../core/settings/fields";
import { ModifierSettings } from "../modifierSettings";

export const ParameterMode = {
  /** Values are the change from one clone to the next. */
  perStep: "perStep",
  /** Values are the change over all clones. */
  endPoint: "endPoint",
} as const;
export type ParameterMode = (typeof ParameterMode)[keyof typeof ParameterMode];

/** Settings whose values are either steps or totals. Any mode but `perStep` counts as `endPoint`. */
export abstract class ClonerSettings extends withFields(ModifierSettings, {
  /** Assigning the mode converts nothing; see `setParameterMode`. */
  parameterMode: alwaysNew<ParameterMode>(ParameterMode.perStep),
}) {
  /** Turns steps into totals, or totals into steps, without emitting. */
  protected abstract updateSettings(isPerStep: boolean): void;

  /** Converts the values to the mode. */
  setParameterMode(mode: ParameterMode): void {
    if (mode === this.parameterMode) return;
    this.updateSettings(this.parameterMode === ParameterMode.perStep);
    this.parameterMode = mode;
  }

  /** Returns a converted copy. */
  convertToPerStepSettings(): this {
    const copy = this.clone();
    copy.setParameterMode(ParameterMode.perStep);
    return copy;
  }
}

/** The total of a step, or the step of a total. A total that is shared among no steps stays as it is. */
export function convertStep(value: number, stepCount: number, isPerStep: boolean): number {
  return isPerStep ? value * stepCount : value / (stepCount || 1);
}
