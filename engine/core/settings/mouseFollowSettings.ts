import { clamp01 } from "../math/scalars";
import { field, withFields } from "./fields";
import { Settings } from "./settings";

/** How a viewer's camera follows the pointer once it has rested for a while. */
export class MouseFollowSettings extends withFields(Settings<void>, {
  enabled: false,
  delaySeconds: field(10, { limit: (seconds) => Math.max(seconds, 0), comparesBeforeLimit: true }),
  /** From 0 to 1. */
  sensitivity: field(0.25, { limit: clamp01, comparesBeforeLimit: true }),
  invertAxes: false,
}) {
  reset(): this {
    this.copy(this.getDefault());
    return this;
  }
}
