import { getInterpolatedValue, type InterpolationType } from "../../core/math/interpolation";
import { Settings } from "../../core/settings/settings";

/** Nothing for an edit. A copy is marked, because its formulas are still to be interpreted. */
export type CameraSettingsChange = { readonly copy: true } | undefined;

/** Some view parameters of a camera, which change and are copied together. */
export abstract class CameraSettingsGroup extends Settings<CameraSettingsChange> {
  protected override describeChange(field: string | null): CameraSettingsChange {
    return field === null ? { copy: true } : undefined;
  }

  /** Returns new settings with these values interpolated towards the other group. The rest keep their defaults. */
  protected createMixed(
    other: this,
    names: readonly (keyof this)[],
    time: number,
    interpolationType: InterpolationType,
  ): this {
    const mixed = this.getDefault();
    for (const name of names) {
      const [prevPoint, nextPoint] = [this[name], other[name]];
      mixed[name] = getInterpolatedValue({ interpolationType, deltaTime: 1, time, prevPoint, nextPoint });
    }
    return mixed;
  }
}
