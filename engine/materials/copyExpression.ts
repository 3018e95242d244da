import type { ExpressionValue } from "../expressions/expressionValue";
import { TypedExpression } from "../expressions/typedExpression";

/** Takes over an expression's input and value, also before its input is interpreted. Announces nothing. */
export function copyExpression<Value extends ExpressionValue>(
  target: TypedExpression<Value>,
  source: TypedExpression<Value>,
): void {
  const { type, input, value: cachedValue } = source;
  const fallbackValue = source.fallbackValue as Value;
  target.copy(new TypedExpression({ type, input, cachedValue, fallbackValue }));
}
