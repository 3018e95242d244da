/*
 * Describes the placement of a texture by five number expressions and a fit, and passes their
 * changes on through one signal. The getters read the current values of the expressions, so
 * callers get plain numbers while editors can work with the formulas. Copying, comparing,
 * interpreting and setting the context all go through the list from `getExpressions`.
 */
import { OBJECT_FIT } from "../core/enums";
import { toDeg, toRad } from "../core/math/mathHelpers";
import { Signal } from "../core/signal";
import { isNullValue } from "../core/valueHelpers";
import type { ExpressionContext } from "../expressions/expressionNode";
import { TypedExpression, type TypedExpressionOptions } from "../expressions/typedExpression";

// Shared by all expressions, which hold on to them.
type Options = TypedExpressionOptions<number>;
/** A texture must not be stretched without end, so there is a smallest repeat. */
const REPEAT: Options = { type: "number", input: "1", fallbackValue: 1, replaceZeroWith: 0.01 };
const OFFSET: Options = { type: "number", input: "0", fallbackValue: 0 };
/**
 * With 90 as input, `rotation` reads about 1.571.
 */
const ROTATION: Options = { ...OFFSET, outConvertCb: toRad, cacheConvertCb: toDeg };

/** How a texture is laid onto a surface. Its numbers may be formulas. */
export class TextureMapSettings {
  readonly sigChange = new Signal<TextureMapSettings>();
  readonly repeatXExp = new TypedExpression(REPEAT);
  readonly repeatYExp = new TypedExpression(REPEAT);
  readonly offsetXExp = new TypedExpression(OFFSET);
  readonly offsetYExp = new TypedExpression(OFFSET);
  /** Shown in degrees, held in radians. */
  readonly rotationExp = new TypedExpression(ROTATION);
  private fit: OBJECT_FIT = OBJECT_FIT.COVER;

  constructor() {
    // The fields are initialised before the constructor body runs, so the expressions already
    // exist here.
    for (const expression of this.getExpressions()) expression.sigChange.connect(this.announce, this);
  }

  get repeatX(): number {
    return this.repeatXExp.value;
  }

  get repeatY(): number {
    return this.repeatYExp.value;
  }

  get offsetX(): number {
    return this.offsetXExp.value;
  }

  get offsetY(): number {
    return this.offsetYExp.value;
  }

  get rotation(): number {
    return this.rotationExp.value;
  }

  get objectFit(): OBJECT_FIT {
    return this.fit;
  }

  /** Setting a missing value is always announced. */
  set objectFit(value: OBJECT_FIT) {
    if (value === this.fit && !isNullValue(value)) return;
    this.fit = value;
    this.announce();
  }

  getExpressions(): TypedExpression<number>[] {
    // The order matters: `copy` and `equals` pair the expressions of two instances by index.
    return [this.repeatXExp, this.repeatYExp, this.offsetXExp, this.offsetYExp, this.rotationExp];
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  /** Whether the texture is left as it is; the fit doesn't matter. */
  isDefault(): boolean {
    // The comparison is exact, so a rotation of a full turn, about 6.283, doesn't count as 0.
    return (
      this.repeatX === 1 &&
      this.repeatY === 1 &&
      this.offsetX === 0 &&
      this.offsetY === 0 &&
      this.rotation === 0
    );
  }

  interpret(): void {
    for (const expression of this.getExpressions()) expression.interpret();
  }

  clone(): TextureMapSettings {
    const clone = new TextureMapSettings();
    clone.copy(this);
    return clone;
  }

  reset(): void {
    // This also brings the fit back to COVER, which `isDefault` ignores, so it can have an effect
    // even when that returns true.
    this.copy(new TextureMapSettings());
  }

  copy(other: TextureMapSettings): void {
    // Equal settings return early and cause no signal, and this also covers copying an instance
    // onto itself.
    if (this.equals(other)) return;
    const sources = other.getExpressions();
    this.getExpressions().forEach((expression, i) => {
      expression.copy(sources[i]);
    });
    // Written to the field, not through the setter, which would announce the fit before the
    // expressions are interpreted. The call at the end announces it, even if the fit is all that
    // differs.
    this.fit = other.fit;
    this.interpret();
    this.announce();
  }

  equals(other: TextureMapSettings): boolean {
    const others = other.getExpressions();
    return (
      this.fit === other.fit && this.getExpressions().every((expression, i) => expression.equals(others[i]))
    );
  }

  private announce(): void {
    this.sigChange.emit(this);
  }
}
