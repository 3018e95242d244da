import { copyFields } from "../../core/settings/fields";
import { OptionsListItem } from "../../core/settings/optionsListItem";
import { Settings } from "../../core/settings/settings";

/** The base of an effect or feature that has a switch and a table of fields. */
export abstract class SwitchedOptions extends OptionsListItem {
  override copy(other: this): void {
    if (this.equals(other)) return;
    copyFields(this, other);
    this.sigChange.emit();
  }

  reset(): this {
    this.copy(this.getDefault());
    return this;
  }
}

/** The base of settings that consist of other settings. A copy emits once for each member that differed. */
export abstract class SettingsGroup extends Settings {
  override copy(other: this): void {
    copyFields(this, other);
  }
}
