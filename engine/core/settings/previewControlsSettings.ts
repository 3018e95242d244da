import { part, withFields } from "./fields";
import { MouseFollowSettings } from "./mouseFollowSettings";
import { OptionsListItem } from "./optionsListItem";

const DEFAULTS = {
  rotationSensitivity: 2,
  panningSensitivity: 1,
  dollySensitivity: 1,
  /** Whether the camera moves towards the point under the pointer. */
  dollyToCursor: true,
  /** Whether pointer positions are measured against the canvas as it is shown, not as it was laid out. */
  useVisualBounds: false,
};

/** The camera controls of a project's viewer. */
export class PreviewControlsSettings extends withFields(OptionsListItem, {
  ...DEFAULTS,
  mouseFollow: part(() => new MouseFollowSettings()),
}) {
  /** What the camera's damping is derived from. Changing it emits nothing. */
  dampingFactor = 2000;

  getDefaultValues(): typeof DEFAULTS {
    return { ...DEFAULTS };
  }

  reset(): this {
    this.copy(this.getDefault());
    return this;
  }

  /** Emits only when the mouse-follow settings change. */
  override copy(other: this): void {
    this.dampingFactor = other.dampingFactor;
    super.copy(other);
  }

  override equals(other: this): boolean {
    return super.equals(other) && this.dampingFactor === other.dampingFactor;
  }
}
