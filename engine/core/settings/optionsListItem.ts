import { SettingsType } from "../enums";
import { copyFields, storeFields, withFields } from "./fields";
import { Settings } from "./settings";

/** The base of options that can be switched on, and whose switch can be hidden. */
export class OptionsListItem extends withFields(Settings<void>, { enabled: false, enabledVisible: true }) {
  private settingsType: SettingsType = SettingsType.DEFAULT;

  constructor(enabled = false) {
    super();
    storeFields<OptionsListItem>(this, { enabled });
  }

  isUsed(): boolean {
    return this.enabled && this.enabledVisible;
  }

  /** Copies all fields, those of subclasses too, without emitting. */
  override copy(other: this): void {
    copyFields(this, other);
  }

  setType(value: SettingsType): this {
    this.settingsType = value;
    return this;
  }

  getType(): SettingsType {
    return this.settingsType;
  }
}
