import { getInterpolatedValue, type InterpolationType } from "../../core/maths/interpolation";
import { Signal } from "../../core/signal";
import { equalsFloat } from "../../core/valueHelpers";

/** Nothing for an edit. A copy is marked, because its formulas are still to be interpreted. */
export type CameraSettingsChange = { readonly copy: true } | undefined;

type Comparison<Value> = (a: Value, b: Value) => boolean;

/** How a group treats one of its values. */
export interface ValueRule<Value> {
  readonly initial: Value;
  /** The nearest value that is allowed. */
  readonly limit?: (value: Value) => Value;
  /** Whether a new value is taken for the current one. */
  readonly isCurrent: Comparison<Value>;
  /** Whether the value is the same in two groups. */
  readonly equals: Comparison<Value>;
}

const isSame = <Value>(a: Value, b: Value) => a === b;

export function exact<Value>(initial: Value, limit?: (value: Value) => Value): ValueRule<Value> {
  return { initial, limit, isCurrent: isSame, equals: isSame };
}

/** For numbers whose tiny differences don't count. */
export function rounded(initial: number): ValueRule<number> {
  return { initial, isCurrent: equalsFloat, equals: equalsFloat };
}

/** Only as long as groups aren't compared does a tiny difference count. */
export function roundedInCopies(initial: number): ValueRule<number> {
  return { initial, isCurrent: isSame, equals: equalsFloat };
}

/** Some view parameters of a camera, which change and are copied together. */
export abstract class CameraSettingsGroup {
  /** The rules of the class, on its prototype; groups hold their values in the same order. */
  declare protected rules: readonly ValueRule<unknown>[];
  readonly sigChange = new Signal<CameraSettingsChange>();
  private values: unknown[];

  static {
    CameraSettingsGroup.prototype.rules = [];
  }

  constructor() {
    this.values = this.rules.map(({ initial }) => initial);
  }

  /** Gives a class an accessor for each value. Those that really change are announced. */
  protected static defineValues<Group extends CameraSettingsGroup>(
    this: { readonly prototype: Group },
    rules: { readonly [Name in keyof Group]?: ValueRule<Group[Name]> },
  ): void {
    const { prototype } = this;
    const first = prototype.rules.length;
    prototype.rules = [...prototype.rules, ...(Object.values(rules) as ValueRule<unknown>[])];
    for (const [i, name] of Object.keys(rules).entries()) {
      const index = first + i;
      const { limit, isCurrent } = prototype.rules[index];
      Object.defineProperty(prototype, name, {
        get(this: CameraSettingsGroup) {
          return this.values[index];
        },
        set(this: CameraSettingsGroup, given: unknown) {
          const value = limit ? limit(given) : given;
          if (isCurrent(value, this.values[index])) return;
          this.values[index] = value;
          this.announceEdit();
        },
      });
    }
  }

  /** Announces all that changes at once. */
  copy(other: this): void {
    if (this.equals(other)) return;
    this.copyValues(other);
    this.sigChange.emit({ copy: true });
  }

  equals(other: this): boolean {
    return this.rules.every(({ equals }, i) => equals(this.values[i], other.values[i]));
  }

  clone(): this {
    const clone = this.createDefault();
    clone.copy(this);
    return clone;
  }

  protected createDefault(): this {
    return new (this.constructor as new () => this)();
  }

  protected copyValues(other: this): void {
    this.values = [...other.values];
  }

  /** New settings, in which these values are on their way to those of the other group. The rest is at its defaults. */
  protected createMixed(
    other: this,
    names: readonly (keyof this)[],
    time: number,
    interpolationType: InterpolationType,
  ): this {
    const mixed = this.createDefault();
    for (const name of names) {
      const [prevPoint, nextPoint] = [this[name], other[name]];
      mixed[name] = getInterpolatedValue({ interpolationType, deltaTime: 1, time, prevPoint, nextPoint });
    }
    return mixed;
  }

  protected announceEdit(): void {
    this.sigChange.emit(undefined);
  }
}
