import { DEFAULT_FILTER } from "../../core/settings/defaultFilter";
import { withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";
import type { ColorFilter } from "../image/filters";

/** The same filter as a CSS string, which is also the key of textures on the GPU. */
export function getFilterString(values: Partial<ColorFilter>): string {
  const { saturation, hue, brightness, contrast, invert } = values;
  let text = "";
  if (saturation !== undefined) text += ` saturate(${saturation})`;
  if (hue !== undefined) text += ` hue-rotate(${hue}rad)`;
  if (brightness !== undefined) text += ` brightness(${brightness})`;
  if (contrast !== undefined) text += ` contrast(${contrast})`;
  if (invert !== undefined) text += ` invert(${invert ? 1 : 0})`;
  return text;
}

const KEYS = Object.keys(DEFAULT_FILTER) as (keyof ColorFilter)[];

/** Whether a filter leaves images as they are. */
export function isDefaultFilter(filter: ColorFilter): boolean {
  return KEYS.every((key) => filter[key] === DEFAULT_FILTER[key]);
}

/** How the colours of a texture are adjusted where it is used. */
export class TextureFilterSettings extends withFields(
  Settings<TextureFilterSettings>,
  DEFAULT_FILTER as ColorFilter,
) {
  isDefault(): boolean {
    return isDefaultFilter(this);
  }

  getFilterString(): string {
    return getFilterString(this);
  }

  reset(): void {
    this.copy(this.getDefault());
  }

  protected override describeChange(): TextureFilterSettings {
    return this;
  }
}
