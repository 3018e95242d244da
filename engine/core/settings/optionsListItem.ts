import { copyFields, storeFields, withFields } from "./fields";
import { TypedSettings } from "./typedSettings";

/** The base of options that can be switched on, and whose switch can be hidden. */
export class OptionsListItem extends withFields(TypedSettings<void>, {
  enabled: false,
  enabledVisible: true,
}) {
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
}
