import { SettingsType } from "../../core/enums";
import { Signal } from "../../core/signal";
import { getUuidV4String } from "../../core/uuid";

/**
 * The settings of one kind of scene object. Objects that name the same settings id share one settings object, and each
 * of them emits its changes.
 *
 * `Change` is what the kind emits. A record whose `data` is "binary" says that binary content changed.
 */
export abstract class PluginSettings<Change = unknown> {
  readonly id: string;
  readonly sigChange = new Signal<Change>();
  private type: SettingsType = SettingsType.DEFAULT;

  constructor(id?: string | null) {
    this.id = id || getUuidV4String();
  }

  getType(): SettingsType {
    return this.type;
  }

  setType(type: SettingsType): this {
    this.type = type;
    return this;
  }

  /** For kinds that declare their values with `withFields`. By default an edit emits the settings themselves. */
  onFieldChange(_name: string): void {
    this.sigChange.emit(this as unknown as Change);
  }

  /** Equal settings with an id of their own. */
  abstract clone(): PluginSettings<Change>;
  /** Copies the content, not the id, and emits a change. */
  abstract copy(other: PluginSettings<Change>): unknown;
  /** Compares the content, not the id. */
  abstract equals(other: PluginSettings<Change>): boolean;
}
