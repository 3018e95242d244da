import { copyFields, equalFields, withFields } from "../../core/settings/fields";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSettings } from "../../scene/plugin/pluginSettings";
import type { PluginSelection } from "../../scene/selection/pluginSelection";

export class ClippingPlaneSettings extends withFields(PluginSettings<ClippingPlaneSettings>, {
  /** What the plane cuts; null for every object. */
  targetSelection: null as PluginSelection | Plugin | null,
  /** Caps each cut in the material of its target instead of the plane's. */
  useTargetMaterial: false,
}) {
  clone(): ClippingPlaneSettings {
    const clone = new ClippingPlaneSettings();
    clone.copy(this);
    return clone;
  }

  copy(other: ClippingPlaneSettings): void {
    if (this.equals(other)) return;
    copyFields<ClippingPlaneSettings>(this, other);
    this.sigChange.emit(this);
  }

  equals(other: ClippingPlaneSettings): boolean {
    return equalFields<ClippingPlaneSettings>(this, other);
  }
}
