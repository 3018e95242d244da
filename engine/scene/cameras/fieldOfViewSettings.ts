/*
 * Gives a settings group an angle that lives in a typed expression instead of a plain field. Typed
 * text is evaluated and clamped there, while a number set through `fov` goes into the cached value
 * and skips the clamp. The expression's signal is passed on as a change of "fov".
 */
import type { Expression } from "../../expressions/expression";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { TypedExpression } from "../../expressions/typedExpression";
import { CameraSettingsGroup } from "./cameraSettingsGroup";

export const DEFAULT_FOV = 35;
const MIN_FOV = 10;
const MAX_FOV = 170;

/** A group with a field of view. */
export abstract class FieldOfViewSettings extends CameraSettingsGroup {
  private readonly fovExpression = new TypedExpression<number>({
    type: "number",
    input: String(DEFAULT_FOV),
    fallbackValue: DEFAULT_FOV,
    outConvertCb: (fov) => Math.min(Math.max(fov, MIN_FOV), MAX_FOV),
  });

  constructor() {
    super();
    this.fovExpression.sigChange.connect(() => this.onFieldChange("fov"));
  }

  /** The vertical angle, in degrees. Only what is typed is kept within limits. */
  get fov(): number {
    return this.fovExpression.value;
  }

  set fov(fov: number) {
    // Setting the current number again keeps the formula: after the input "30 * 2", assigning 60
    // does nothing.
    if (fov !== this.fov) this.fovExpression.cachedValue = fov;
  }

  get fovInput(): string {
    return this.fovExpression.input;
  }

  set fovInput(input: string) {
    this.fovExpression.input = input;
  }

  getExpressions(): Expression[] {
    return [this.fovExpression];
  }

  setContext(context: ExpressionContext): this {
    this.fovExpression.context = context;
    return this;
  }

  dispose(): void {
    this.fovExpression.dispose();
    this.sigChange.disconnectAll();
  }

  override equals(other: this): boolean {
    return super.equals(other) && this.fovExpression.equals(other.fovExpression);
  }

  protected override copyValues(other: this): void {
    super.copyValues(other);
    // Copying the expression preserves the typed text, which copying the number would lose.
    this.fovExpression.copy(other.fovExpression);
  }
}
