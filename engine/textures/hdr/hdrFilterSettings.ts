import { withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";

const DEFAULT_MIN_ROUGHNESS = 0.04;

/** How the colours of an environment image are adjusted, and how sharp its reflections get. */
export class HDRFilterSettings extends withFields(Settings<HDRFilterSettings>, {
  /** In radians. */
  hue: 0,
  saturation: 1,
  /** The roughness of the sharpest prefiltered reflections. */
  filteringMinRoughness: DEFAULT_MIN_ROUGHNESS,
}) {
  isDefault(): boolean {
    return this.equals(this.getDefault());
  }

  /** Resets the colour adjustments and keeps the roughness. */
  reset(): void {
    const defaults = this.getDefault();
    defaults.filteringMinRoughness = this.filteringMinRoughness;
    this.copy(defaults);
  }

  protected override describeChange(): HDRFilterSettings {
    return this;
  }
}
