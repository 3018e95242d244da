import {
  isPoisonedNumericExpressionInput,
  sanitizeNumericExpressionInput,
} from "../core/values/numericInput";
import { Expression, type ExpressionOptions } from "./expression";
import type { ExpressionValue } from "./expressionValue";

/** The `typeof` results that each type accepts. */
const VALUE_KINDS = {
  number: "number",
  string: "string",
  boolean: "boolean",
  array: "object",
  range: "object",
  id: "object",
} as const;
export type ValueType = keyof typeof VALUE_KINDS;

/** The `typeof` results that a type accepts; undefined without a type. */
export function valueTypeToKind(type: ValueType | null | undefined): string | undefined {
  if (!type) return undefined;
  const kind: string | undefined = VALUE_KINDS[type];
  if (kind === undefined) console.error("Unknown type detected.");
  return kind;
}

/** Users see and type the shown value, such as degrees, while the engine works with the held one, such as radians. */
interface ValueConversion<Value extends ExpressionValue> {
  /** From the shown value to the held one. */
  readonly outConvertCb?: (shown: Value) => Value;
  /** From the held value to the shown one. */
  readonly cacheConvertCb?: (held: Value) => Value;
  /** Replaces a result of 0. */
  readonly replaceZeroWith?: Value;
}

export interface TypedExpressionOptions<Value extends ExpressionValue>
  extends ExpressionOptions,
    ValueConversion<Value> {
  readonly type?: ValueType;
  readonly fallbackValue?: Value;
  readonly cachedValue?: Value | null;
}

/**
 * An expression that accepts one type of value. A value set directly is cached and written into the input, rounded;
 * it stands for the input until that is interpreted again. Without a fallback the value is null as long as the input
 * has given none.
 */
export class TypedExpression<Value extends ExpressionValue = ExpressionValue> extends Expression {
  readonly type: ValueType | undefined;
  private cached: Value | null;
  /** For most expressions the displayed and the internal value are the same. */
  private readonly conversion: ValueConversion<Value> | null;

  constructor(options: TypedExpressionOptions<Value>, type = options.type) {
    super(options);
    this.type = type;
    this.cached = options.cachedValue ?? null;
    const isConverting = options.outConvertCb || options.cacheConvertCb || options.replaceZeroWith;
    this.conversion = isConverting ? options : null;
  }

  override get value(): Value {
    const { conversion } = this;
    let value = this.cached;
    if (value === null) {
      value = super.value as Value;
      if (conversion?.outConvertCb) value = conversion.outConvertCb(value);
    }
    return value === 0 ? conversion?.replaceZeroWith || value : value;
  }

  get cachedValue(): Value {
    return this.value;
  }

  set cachedValue(value: Value | null | undefined) {
    this.setCachedValue(value);
  }

  /** Ignores values that can't be written as parsable input. */
  setCachedValue(value: Value | null | undefined): void {
    if (value === null || value === undefined || value === this.cached) return;
    if (typeof value === "number" && !Number.isFinite(value)) return;
    const convert = this.conversion?.cacheConvertCb;
    const shown = convert === undefined ? value : convert(value);
    if (typeof shown === "number" && !Number.isFinite(shown)) return;
    const text = typeof shown === "number" ? this.round(shown) : String(shown);
    if (this.isPoisoned(text)) return;
    this.text = text;
    this.cached = value;
    this.emitChange();
  }

  /** The cached value as it was set; null when there is none. */
  getCachedValue(): Value | null {
    return this.cached;
  }

  isCached(): boolean {
    return this.cached !== null;
  }

  override eval(): Value {
    return super.eval() as Value;
  }

  override interpret(): Value {
    if (this.isPoisoned(this.input)) return this.cached ?? (this.fallbackValue as Value);
    return super.interpret() as Value;
  }

  /** Copies input, value and fallback without interpreting or emitting. */
  override copy(other: TypedExpression<Value>): this {
    super.copy(other);
    this.cached = other.cached ?? other.value ?? null;
    // With no value to copy, the value of the former input must be dropped.
    if (this.cached === null && !this.hasErrors) this.invalidate();
    this.fallbackValue = other.fallbackValue;
    return this;
  }

  /** The same type, input and values, without the conversions. */
  override clone(): TypedExpression<Value> {
    return new TypedExpression<Value>({ type: this.type, input: this.input }).copy(this);
  }

  override updateExpression(allowDefaults: boolean): void {
    if (this.isPoisoned(this.input)) return;
    this.cached = null;
    super.updateExpression(allowDefaults);
  }

  override isValid(): boolean {
    return super.isValid() && valueTypeToKind(this.type) === typeof this.treeValue;
  }

  /**
   * To six decimals. A factor, which can't be 0, keeps six digits instead, however small it is: the scale of a mesh with
   * large integers as positions, for one.
   */
  private round(shown: number): string {
    const rounded = Math.round(shown * 1e6) / 1e6;
    const isExact = Math.abs(rounded - shown) <= 5e-6 * Math.abs(shown);
    if (isExact || !this.conversion?.replaceZeroWith) return String(rounded);
    return sanitizeNumericExpressionInput(Number(shown.toPrecision(6)));
  }

  private isPoisoned(text: string): boolean {
    return this.type === "number" && isPoisonedNumericExpressionInput(text);
  }
}
