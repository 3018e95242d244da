/*
 * Holds the adjustments of an environment picture and tells listeners when one of them really
 * changes. The setters, `copy` and `reset` all go through `change`, which merges the new values
 * into the old, compares, stores and then emits.
 */
import { Signal } from "../../core/signal";

const DEFAULT_FILTER = { hue: 0, saturation: 1 } as const;
const DEFAULT_MIN_ROUGHNESS = 0.04;

interface HDRFilterValues {
  readonly hue: number;
  readonly saturation: number;
  readonly filteringMinRoughness: number;
}

const DEFAULTS: HDRFilterValues = { ...DEFAULT_FILTER, filteringMinRoughness: DEFAULT_MIN_ROUGHNESS };

function equalValues(a: HDRFilterValues, b: HDRFilterValues): boolean {
  return (
    a.hue === b.hue && a.saturation === b.saturation && a.filteringMinRoughness === b.filteringMinRoughness
  );
}

/** How the colours of an environment picture are adjusted, and how sharp its reflections get. */
export class HDRFilterSettings {
  readonly sigChange = new Signal<HDRFilterSettings>();
  /**
   * Starts as the object that all instances share, so a change has to replace it, not write into
   * it.
   */
  private values = DEFAULTS;

  /** In radians. */
  get hue(): number {
    return this.values.hue;
  }

  set hue(hue: number) {
    this.change({ hue });
  }

  get saturation(): number {
    return this.values.saturation;
  }

  set saturation(saturation: number) {
    this.change({ saturation });
  }

  /** The roughness of the sharpest reflections that are prepared. */
  get filteringMinRoughness(): number {
    return this.values.filteringMinRoughness;
  }

  set filteringMinRoughness(filteringMinRoughness: number) {
    this.change({ filteringMinRoughness });
  }

  isDefault(): boolean {
    return equalValues(this.values, DEFAULTS);
  }

  equals(other: HDRFilterSettings): boolean {
    return equalValues(this.values, other.values);
  }

  copy(other: HDRFilterSettings): void {
    // Passes all values at once, so listeners hear of a copy once at most.
    this.change(other.values);
  }

  clone(): HDRFilterSettings {
    const clone = new HDRFilterSettings();
    // The clone has its own signal; listeners of this object don't hear it.
    clone.copy(this);
    return clone;
  }

  /** Gives the picture its own colours back. */
  reset(): void {
    // Leaves the minimum roughness alone, so `isDefault` can still be false afterwards.
    this.change(DEFAULT_FILTER);
  }

  private change(changes: Partial<HDRFilterValues>): void {
    const values = { ...this.values, ...changes };
    if (equalValues(values, this.values)) return;
    // Stored before the signal goes out, so that listeners read the new values.
    this.values = values;
    this.sigChange.emit(this);
  }
}
