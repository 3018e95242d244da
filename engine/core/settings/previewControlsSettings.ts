import { equals } from "../valueHelpers";
import { MouseFollowSettings } from "./mouseFollowSettings";
import { OptionsListItem } from "./optionsListItem";

const DEFAULTS = {
  rotationSensitivity: 2,
  panningSensitivity: 1,
  dollySensitivity: 1,
  dollyToCursor: true,
  useVisualBounds: false,
};

type Values = typeof DEFAULTS;

/** The camera controls of a project's viewer. */
export class PreviewControlsSettings extends OptionsListItem {
  /** What the camera's damping is derived from; changing it tells nobody. */
  dampingFactor = 2000;
  readonly mouseFollow = new MouseFollowSettings();
  private readonly values: Values = this.getDefaultValues();

  constructor() {
    super();
    this.mouseFollow.sigChange.connect(() => this.sigChange.emit());
  }

  getDefaultValues(): Values {
    return { ...DEFAULTS };
  }

  get rotationSensitivity(): number {
    return this.values.rotationSensitivity;
  }

  set rotationSensitivity(value: number) {
    this.change("rotationSensitivity", value);
  }

  get panningSensitivity(): number {
    return this.values.panningSensitivity;
  }

  set panningSensitivity(value: number) {
    this.change("panningSensitivity", value);
  }

  get dollySensitivity(): number {
    return this.values.dollySensitivity;
  }

  set dollySensitivity(value: number) {
    this.change("dollySensitivity", value);
  }

  /** Whether the camera moves towards the point under the pointer. */
  get dollyToCursor(): boolean {
    return this.values.dollyToCursor;
  }

  set dollyToCursor(value: boolean) {
    this.change("dollyToCursor", value);
  }

  /** Whether pointer positions are measured against the canvas as it is shown, not as it was laid out. */
  get useVisualBounds(): boolean {
    return this.values.useVisualBounds;
  }

  set useVisualBounds(value: boolean) {
    this.change("useVisualBounds", value);
  }

  reset(): this {
    this.copy(new PreviewControlsSettings());
    return this;
  }

  clone(): PreviewControlsSettings {
    const clone = new PreviewControlsSettings();
    clone.copy(this);
    return clone;
  }

  /** Only a change of the mouse-follow settings is announced. */
  override copy(other: PreviewControlsSettings): void {
    if (this.equals(other)) return;
    super.copy(other);
    this.dampingFactor = other.dampingFactor;
    Object.assign(this.values, other.values);
    this.mouseFollow.copy(other.mouseFollow);
  }

  override equals(other: PreviewControlsSettings): boolean {
    return (
      super.equals(other) &&
      this.mouseFollow.equals(other.mouseFollow) &&
      this.dampingFactor === other.dampingFactor &&
      equals(this.values, other.values)
    );
  }

  private change<K extends keyof Values>(key: K, value: Values[K]): void {
    if (value === this.values[key]) return;
    this.values[key] = value;
    this.sigChange.emit();
  }
}
