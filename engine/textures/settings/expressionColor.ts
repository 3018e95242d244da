import type { Vector3 } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import { isList } from "../../expressions/expressionValue";
import { TypedExpression } from "../../expressions/typedExpression";

/** Rounds, because a colour that has been through linear light may lie just below its byte. */
function toByte(channel: number): number {
  return Math.round(clamp01(channel) * 255);
}

/** "#" and six digits. */
export function toHexColor(color: Readonly<Vector3>): string {
  return `#${color
    .toArray()
    .map((channel) => toByte(channel).toString(16).padStart(2, "0"))
    .join("")}`;
}

/**
 * A colour that users type as a literal or a formula. Its value is the last colour that the input gave, and is up to date
 * when the expression emits a change.
 */
export class ExpressionColor {
  readonly expression: TypedExpression;

  constructor(
    input: string,
    private readonly color: Vector3,
  ) {
    this.expression = new TypedExpression({ type: "array", input });
    this.expression.sigChange.connect(this.update, this);
  }

  get value(): Vector3 {
    return this.color.clone();
  }

  /** Writes the input, unless the colour or the input would stay the same. */
  set value(color: Readonly<Vector3>) {
    const input = toHexColor(color);
    if (!color.equals(this.color) && input !== this.expression.input) this.expression.input = input;
  }

  /** Emits nothing. */
  copy(other: ExpressionColor): void {
    this.color.copy(other.color);
    this.expression.copy(other.expression);
  }

  equals(other: ExpressionColor): boolean {
    return this.expression.input === other.expression.input && this.color.equals(other.color);
  }

  private update(): void {
    const { value } = this.expression;
    if (isList(value) && value.length === 3 && value.every(Number.isFinite)) {
      this.color.fromArray(value as number[]);
    }
  }
}
