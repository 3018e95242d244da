import { TypedSettings } from "../../core/settings/typedSettings";
import { copyGroup, equalsGroup, type FieldGroup } from "./fieldGroups";
import type { CustomizerCopy } from "./widgets/customizerSettings";

/** A change of settings that their element reports in a way of its own. */
export interface SettingsRecord {
  readonly s: WidgetSettings;
  /** "binary" says that the settings refer to another font. */
  readonly data: "" | "binary" | "EXPRESSION_VALUE";
  readonly isCopy?: true;
}

/** The payload that settings emit, usually the settings themselves. */
export type SettingsChange = WidgetSettings | SettingsRecord | CustomizerCopy;

/**
 * The groups of fields in the order in which they are copied. Copying fonts can emit a change, so the other styles
 * come first.
 */
const GROUPS = ["layout", "background", "border", "effects", "css", "fonts", "own"] as const;
type Group = (typeof GROUPS)[number];
type GroupOperations = { readonly [K in `${Group}Copy`]?: (other: object) => void } & {
  readonly [K in `${Group}Equals`]?: (other: object) => boolean;
};

/**
 * The look and the content of one element. Groups of style fields are stacked on this class, and each kind of element
 * adds a group of its own.
 */
export class WidgetSettings extends TypedSettings<SettingsChange> {
  /** The fields that only this kind has, if any. */
  declare readonly own?: FieldGroup;

  override onFieldChange(): void {
    this.sigChange.emit(this);
  }

  override copy(other: this): void {
    if (this.equals(other)) return;
    const change = this.describeCopy(other);
    for (const group of GROUPS) (this as GroupOperations)[`${group}Copy`]?.(other);
    this.sigChange.emit(change);
  }

  override equals(other: this): boolean {
    return GROUPS.every((group) => (this as GroupOperations)[`${group}Equals`]?.(other) ?? true);
  }

  ownCopy(other: object): void {
    copyGroup(this, this.own ?? [], other);
  }

  ownEquals(other: object): boolean {
    return equalsGroup(this, this.own ?? [], other);
  }

  /** The payload to emit after a copy. Called before anything is copied. */
  protected describeCopy(_other: this): SettingsChange {
    return this;
  }
}
