import { SettingsType } from "../enums";
import { Signal } from "../signal";

/** The base of option records that can be switched on, and whose switch can be hidden. */
export class OptionsListItem {
  private settingsType: SettingsType = SettingsType.DEFAULT;
  readonly sigChange = new Signal();
  protected pEnabledVisible = true;

  constructor(protected pEnabled = false) {}

  isUsed(): boolean {
    return this.pEnabled && this.pEnabledVisible;
  }

  get enabled(): boolean {
    return this.pEnabled;
  }

  set enabled(value: boolean) {
    if (value === this.pEnabled) return;
    this.pEnabled = value;
    this.sigChange.emit();
  }

  get enabledVisible(): boolean {
    return this.pEnabledVisible;
  }

  set enabledVisible(value: boolean) {
    if (value === this.pEnabledVisible) return;
    this.pEnabledVisible = value;
    this.sigChange.emit();
  }

  /** Takes over the other's values and tells nobody. */
  copy(other: OptionsListItem): void {
    this.pEnabled = other.pEnabled;
    this.pEnabledVisible = other.pEnabledVisible;
  }

  equals(other: OptionsListItem): boolean {
    return this.pEnabled === other.pEnabled && this.pEnabledVisible === other.pEnabledVisible;
  }

  setType(value: SettingsType): this {
    this.settingsType = value;
    return this;
  }

  getType(): SettingsType {
    return this.settingsType;
  }
}
