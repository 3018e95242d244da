/*
 * Keeps the five colour adjustments of a texture, tells listeners when they change, and writes
 * them as a CSS filter string. Single setters go through `change`, while `copy` and `reset` go
 * through `setAll`. Both compare first and emit `sigChange` only after writing, so listeners read
 * the new values and an assignment that alters nothing stays silent.
 */
import { DEFAULT_FILTER } from "../core/settings/defaultFilter";
import { Signal } from "../core/signal";
import type { ColorFilter } from "./image/filters";

/** The same filter for the style sheets of the page; textures on the GPU are told apart by it. */
export function getFilterString(values: Partial<ColorFilter>): string {
  const { saturation, hue, brightness, contrast, invert } = values;
  // Fields left undefined add nothing, and each part starts with a space: a saturation of 1.5 with
  // invert true gives " saturate(1.5) invert(1)". CSS applies filter functions from left to right,
  // so a different order could change the picture as well as the string.
  let text = "";
  if (saturation !== undefined) text += ` saturate(${saturation})`;
  if (hue !== undefined) text += ` hue-rotate(${hue}rad)`;
  if (brightness !== undefined) text += ` brightness(${brightness})`;
  if (contrast !== undefined) text += ` contrast(${contrast})`;
  if (invert !== undefined) text += ` invert(${invert ? 1 : 0})`;
  return text;
}

/**
 * Comparisons cover just the keys of the defaults, so an adjustment missing there would go
 * unnoticed by `equalFilters`.
 */
const KEYS = Object.keys(DEFAULT_FILTER) as (keyof ColorFilter)[];

function equalFilters(a: ColorFilter, b: ColorFilter): boolean {
  return KEYS.every((key) => a[key] === b[key]);
}

/** Whether a filter leaves pictures as they are. */
export function isDefaultFilter(filter: ColorFilter): boolean {
  return equalFilters(filter, DEFAULT_FILTER);
}

/** How the colours of a texture are adjusted where it is used. */
export class TextureFilterSettings implements ColorFilter {
  readonly sigChange = new Signal<TextureFilterSettings>();
  /**
   * The spread gives each instance its own object; writing to a shared DEFAULT_FILTER would change
   * the defaults for everyone.
   */
  private readonly values: { -readonly [K in keyof ColorFilter]: ColorFilter[K] } = { ...DEFAULT_FILTER };

  /** In radians. */
  get hue(): number {
    return this.values.hue;
  }

  set hue(value: number) {
    this.change("hue", value);
  }

  get saturation(): number {
    return this.values.saturation;
  }

  set saturation(value: number) {
    this.change("saturation", value);
  }

  get brightness(): number {
    return this.values.brightness;
  }

  set brightness(value: number) {
    this.change("brightness", value);
  }

  get contrast(): number {
    return this.values.contrast;
  }

  set contrast(value: number) {
    this.change("contrast", value);
  }

  get invert(): boolean {
    return this.values.invert;
  }

  set invert(value: boolean) {
    this.change("invert", value);
  }

  isDefault(): boolean {
    return isDefaultFilter(this.values);
  }

  getFilterString(): string {
    return getFilterString(this.values);
  }

  clone(): TextureFilterSettings {
    const clone = new TextureFilterSettings();
    clone.copy(this);
    return clone;
  }

  reset(): void {
    this.setAll(DEFAULT_FILTER);
  }

  copy(other: TextureFilterSettings): void {
    this.setAll(other.values);
  }

  equals(other: TextureFilterSettings): boolean {
    return equalFilters(this.values, other.values);
  }

  private setAll(values: ColorFilter): void {
    // Several differing fields lead to one signal, not one per field.
    if (equalFilters(this.values, values)) return;
    Object.assign(this.values, values);
    this.sigChange.emit(this);
  }

  private change<K extends keyof ColorFilter>(key: K, value: ColorFilter[K]): void {
    if (value === this.values[key]) return;
    this.values[key] = value;
    this.sigChange.emit(this);
  }
}
