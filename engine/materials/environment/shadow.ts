import { Vector3 } from "../../core/math";
import { copied, withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";

/** Whether a light casts shadows. */
export class Shadow extends withFields(Settings<Shadow>, { casting: false }) {
  constructor(casting = false) {
    super();
    this.casting = casting;
  }

  override copy(other: this, emitChange = true): void {
    if (emitChange) super.copy(other);
    else this.copyValues(other);
  }

  protected override describeChange(): Shadow {
    return this;
  }
}

/** The shadow of a directional light, which covers a region of the scene. */
export class DirectionalShadow extends withFields(Shadow, {
  /** The size of the region. */
  extent: copied(new Vector3(500, 500, 2000)),
}) {
  constructor(casting = false, extent?: Vector3) {
    super(casting);
    if (extent) this.extent = extent;
  }
}
