import { copyFields, equalFields } from "../core/settings/fields";
import { PluginSettings } from "../scene/plugin/pluginSettings";

/** The base of every modifier's settings, which kinds extend `withFields`. Each edit or copy emits the settings once. */
export class ModifierSettings extends PluginSettings {
  clone(): this {
    const clone = new (this.constructor as new () => this)();
    copyFields<ModifierSettings>(clone, this);
    return clone;
  }

  copy(other: ModifierSettings): void {
    if (other === this || this.equals(other)) return;
    copyFields<ModifierSettings>(this, other);
    this.sigChange.emit(this);
  }

  equals(other: ModifierSettings): boolean {
    return equalFields<ModifierSettings>(this, other);
  }
}
