import { Signal } from "../signal";
import { clamp01, equals } from "../valueHelpers";

const DEFAULTS = { enabled: false, delaySeconds: 10, sensitivity: 0.25, invertAxes: false };

type Values = typeof DEFAULTS;

/** How a viewer's camera follows the pointer once it has rested for a while. */
export class MouseFollowSettings {
  readonly sigChange = new Signal();
  private readonly values: Values = { ...DEFAULTS };

  get enabled(): boolean {
    return this.values.enabled;
  }

  set enabled(value: boolean) {
    this.change("enabled", value);
  }

  get delaySeconds(): number {
    return this.values.delaySeconds;
  }

  set delaySeconds(value: number) {
    this.change("delaySeconds", value, Math.max(value, 0));
  }

  /** From 0 to 1. */
  get sensitivity(): number {
    return this.values.sensitivity;
  }

  set sensitivity(value: number) {
    this.change("sensitivity", value, clamp01(value));
  }

  get invertAxes(): boolean {
    return this.values.invertAxes;
  }

  set invertAxes(value: boolean) {
    this.change("invertAxes", value);
  }

  reset(): this {
    this.copy(new MouseFollowSettings());
    return this;
  }

  clone(): MouseFollowSettings {
    const clone = new MouseFollowSettings();
    clone.copy(this);
    return clone;
  }

  copy(other: MouseFollowSettings): void {
    if (this.equals(other)) return;
    Object.assign(this.values, other.values);
    this.sigChange.emit();
  }

  equals(other: MouseFollowSettings): boolean {
    return equals(this.values, other.values);
  }

  private change<K extends keyof Values>(key: K, given: Values[K], allowed = given): void {
    if (given === this.values[key]) return;
    this.values[key] = allowed;
    this.sigChange.emit();
  }
}
