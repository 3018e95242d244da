import { SettingsType } from "../enums";
import { Settings } from "./settings";

/** Settings that know their role (see `SettingsType`). The type is neither copied nor compared. */
export abstract class TypedSettings<Change = void> extends Settings<Change> {
  private settingsType: SettingsType = SettingsType.DEFAULT;

  getType(): SettingsType {
    return this.settingsType;
  }

  setType(type: SettingsType): this {
    this.settingsType = type;
    return this;
  }
}
