import { copyFields, equalFields, withFields } from "../../core/settings/fields";
import { PluginSettings } from "../../scene/plugin/pluginSettings";
import type { CadMeshingSettings } from "./occtModule";

/** In the order in which they are stored. */
const DEFAULTS = {
  linearDeflection: 10,
  linearDeflectionRelative: false,
  angularDeflectionDegrees: 20,
  minEdgeSize: 1,
  internalVerticesMode: true,
  controlSurfaceDeflection: true,
};

export const MESHING_KEYS = Object.keys(DEFAULTS) as (keyof CadMeshingSettings)[];

/** The tolerances with which a CAD shape is meshed. */
export class NurbsObjectSettings extends withFields(PluginSettings<NurbsObjectSettings>, DEFAULTS) {
  /** Returns the values as a plain object. */
  getValues(): CadMeshingSettings {
    return Object.fromEntries(MESHING_KEYS.map((key) => [key, this[key]])) as typeof DEFAULTS;
  }

  clone(): NurbsObjectSettings {
    const clone = new NurbsObjectSettings();
    clone.copy(this);
    return clone;
  }

  copy(other: NurbsObjectSettings): void {
    if (this.equals(other)) return;
    copyFields<NurbsObjectSettings>(this, other);
    this.sigChange.emit(this);
  }

  equals(other: NurbsObjectSettings): boolean {
    return equalFields<NurbsObjectSettings>(this, other);
  }
}
