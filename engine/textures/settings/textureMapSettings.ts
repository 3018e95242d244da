import { OBJECT_FIT } from "../../core/enums";
import { toDeg, toRad } from "../../core/math/mathHelpers";
import { copyFields, field, part, withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";
import { isNullValue } from "../../core/values/plainValues";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import type { ExpressionInterpreter } from "../../expressions/language/interpreter";
import { TypedExpression, type TypedExpressionOptions } from "../../expressions/typedExpression";

// Shared by all expressions, which hold on to them.
type Options = TypedExpressionOptions<number>;
/** A texture must not be stretched without end, so there is a smallest repeat. */
const REPEAT: Options = { type: "number", input: "1", fallbackValue: 1, replaceZeroWith: 0.01 };
const OFFSET: Options = { type: "number", input: "0", fallbackValue: 0 };
const ROTATION: Options = { ...OFFSET, outConvertCb: toRad, cacheConvertCb: toDeg };

/** How a texture is laid onto a surface. Its numbers may be formulas. */
export class TextureMapSettings extends withFields(Settings<TextureMapSettings>, {
  repeatXExp: part(() => new TypedExpression(REPEAT)),
  repeatYExp: part(() => new TypedExpression(REPEAT)),
  offsetXExp: part(() => new TypedExpression(OFFSET)),
  offsetYExp: part(() => new TypedExpression(OFFSET)),
  /** Shown in degrees, held in radians. */
  rotationExp: part(() => new TypedExpression(ROTATION)),
  /** Setting a missing value always emits. */
  objectFit: field<OBJECT_FIT>(OBJECT_FIT.COVER, { isCurrent: (a, b) => a === b && !isNullValue(a) }),
}) {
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

  getExpressions(): TypedExpression<number>[] {
    return [this.repeatXExp, this.repeatYExp, this.offsetXExp, this.offsetYExp, this.rotationExp];
  }

  setInterpreter(interpreter: ExpressionInterpreter): this {
    for (const expression of this.getExpressions()) expression.setInterpreter(interpreter);
    return this;
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  /** Whether the texture is left as it is; the fit doesn't matter. */
  isDefault(): boolean {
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

  reset(): void {
    this.copy(this.getDefault());
  }

  protected override copyValues(other: this): void {
    copyFields(this, other);
    this.interpret();
  }

  protected override describeChange(): TextureMapSettings {
    return this;
  }
}
