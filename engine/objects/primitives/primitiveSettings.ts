import {
  alwaysNew,
  copyFields,
  equalFields,
  type FieldsOf,
  getFieldNames,
  part,
  withFields,
} from "../../core/settings/fields";
import { ExpressionVector } from "../../expressions/expressionVector";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { TypedExpression } from "../../expressions/typedExpression";
import { PluginSettings } from "../../scene/plugin/pluginSettings";

export const PrimitiveSettingsChangeType = {
  /** The settings became a copy of others. */
  ALL: 0,
  /** A main dimension changed. */
  SIZE: 1,
  DEFAULT: 2,
  DECAL_SETTING: 3,
} as const;
export type PrimitiveSettingsChangeType =
  (typeof PrimitiveSettingsChangeType)[keyof typeof PrimitiveSettingsChangeType];

export interface PrimitiveSettingsChange {
  readonly s: PluginSettings;
  readonly type: PrimitiveSettingsChangeType;
}

const { ALL, SIZE, DEFAULT } = PrimitiveSettingsChangeType;

/** What the changes of a kind's fields emit. */
interface ChangeRules<Name extends string = string> {
  /** DEFAULT for the fields that aren't listed. */
  readonly changeTypes?: Readonly<Partial<Record<Name, PrimitiveSettingsChangeType>>>;
  /** The fields that `copy` assigns last and through their setters, so that each difference emits. */
  readonly emitOnCopy?: readonly Name[];
}

abstract class ReportingSettings extends PluginSettings<PrimitiveSettingsChange> {
  /** On the prototype of each kind. */
  declare changeRules: ChangeRules;

  override onFieldChange(name: string): void {
    this.sigChange.emit({ s: this, type: this.changeRules.changeTypes?.[name] ?? DEFAULT });
  }
}

/** The parameters of a generated mesh. Kinds derive from `definePrimitiveSettings`. */
export class PrimitiveSettings extends withFields(ReportingSettings, {
  /** Stored, but read by no builder. Every assignment emits. */
  computeNormals: alwaysNew(true),
}) {
  override clone(): this {
    const clone = new (this.constructor as new () => this)();
    clone.copy(this);
    return clone;
  }

  override copy(other: PrimitiveSettings): void {
    if (this.equals(other)) return;
    const { emitOnCopy = [] } = this.changeRules;
    copyFields<PrimitiveSettings>(
      this,
      other,
      getFieldNames(this).filter((name) => !emitOnCopy.includes(name)),
    );
    for (const name of emitOnCopy) Reflect.set(this, name, Reflect.get(other, name));
    this.sigChange.emit({ s: this, type: ALL });
  }

  override equals(other: PrimitiveSettings): boolean {
    return equalFields<PrimitiveSettings>(this, other);
  }

  getExpressions(): TypedExpression<number>[] {
    return getFieldNames(this).flatMap((name) => {
      const value: unknown = Reflect.get(this, name);
      if (value instanceof ExpressionVector) return value.containers;
      return value instanceof TypedExpression ? [value] : [];
    });
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }
}

/** A number that users may give as a formula. */
interface Formula {
  readonly initial: number;
  readonly changeType: PrimitiveSettingsChangeType;
  /** Converts what the input evaluates to. */
  readonly convert?: (value: number) => number;
  /** Assigning the current value leaves a formula in place, instead of replacing it by that number. */
  readonly keepIfEqual?: boolean;
}

/** A main dimension. */
export function size(initial: number): Formula {
  return { initial, changeType: SIZE };
}

export const ROUNDNESS_RADIUS: Formula = { initial: 4, changeType: DEFAULT, convert: Math.abs };

export function keepIfEqual(formula: Formula): Formula {
  return { ...formula, keepIfEqual: true };
}

/** A formula `radius` gives the number `radius` and the expression `radiusExpression`. */
type FormulaProperties<Name extends string> = Record<Name, number> & {
  readonly [K in Name as `${K}Expression`]: TypedExpression<number>;
};

interface Definition<Values, Name extends string> extends ChangeRules<keyof NoInfer<Values> & string> {
  /** A table of fields, as for `withFields`. */
  readonly values: Values;
  /** In the order of `getExpressions`. */
  readonly formulas?: Readonly<Record<Name, Formula>>;
}

/** Returns the base class of a kind's settings. */
export function definePrimitiveSettings<Values extends object, Name extends string = never>({
  values,
  formulas,
  changeTypes,
  emitOnCopy,
}: Definition<Values, Name>) {
  const entries = Object.entries<Formula>(formulas ?? {});
  const byExpression = <T>(get: (formula: Formula) => T) =>
    Object.fromEntries(entries.map(([name, formula]) => [`${name}Expression`, get(formula)]));
  const base = withFields(PrimitiveSettings, {
    ...values,
    ...byExpression((formula) => part(() => createExpression(formula))),
  });
  base.prototype.changeRules = {
    changeTypes: { ...changeTypes, ...byExpression(({ changeType }) => changeType) },
    emitOnCopy,
  };
  for (const [name, formula] of entries) {
    Object.defineProperty(base.prototype, name, createAccessor(`${name}Expression`, formula));
  }
  return base as unknown as new (
    id?: string | null,
  ) => PrimitiveSettings & FieldsOf<Values> & FormulaProperties<Name>;
}

function createExpression({ initial, convert }: Formula): TypedExpression<number> {
  return new TypedExpression({
    type: "number",
    input: String(initial),
    cachedValue: initial,
    outConvertCb: convert,
  });
}

function createAccessor(
  key: string,
  { keepIfEqual }: Formula,
): PropertyDescriptor & ThisType<Record<string, TypedExpression<number>>> {
  return {
    get() {
      return this[key].value;
    },
    set(value: number) {
      if (!keepIfEqual || value !== this[key].value) this[key].setCachedValue(value);
    },
  };
}

export interface RoundnessSettings {
  readonly roundnessEnabled: boolean;
  readonly roundnessRadius: number;
  readonly roundnessRadiusSegments: number;
}

/** Returns the roundness as the shape builders take it. */
export function getRoundnessOptions(settings: RoundnessSettings) {
  return settings.roundnessEnabled
    ? { roundness: settings.roundnessRadius, roundnessSegments: settings.roundnessRadiusSegments }
    : {};
}
