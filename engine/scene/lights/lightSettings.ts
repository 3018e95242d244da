import { Vector3 } from "../../core/math";
import { copyFields, equalFields, withFields } from "../../core/settings/fields";
import type { Expression } from "../../expressions/expression";
import { ExpressionVector } from "../../expressions/expressionVector";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { TypedExpression } from "../../expressions/typedExpression";
import { Shadow } from "../../materials/environment/shadow";
import { PluginSettings } from "../plugin/pluginSettings";

/** The intensity that users set as 100. */
export const MAX_LIGHT_SLIDER_INTENSITY = 4;
const MAX_INTENSITY = 100;

const clampIntensity = (intensity: number) => Math.min(Math.max(intensity, 0), MAX_INTENSITY);

/** The settings themselves after an edit; a copy is marked. */
export type LightSettingsChange = LightSettings | { readonly s: LightSettings; readonly isCopy: true };

/** For lights with a position. The distance limits their shadows; the light itself has no range. */
export const LOCAL_LIGHT_FIELDS = { maxDistance: 10000, falloffOffset: 1 };

/** Without a fallback, an input that has never given a value has none. */
export function createNumberExpression(value: number, fallbackValue?: number): TypedExpression<number> {
  return new TypedExpression({ type: "number", input: String(value), cachedValue: value, fallbackValue });
}

/**
 * The settings of one kind of light. A kind adds the formulas and, through `withFields`, the plain values that it has
 * besides these; copying and comparing cover them all.
 */
export abstract class LightSettings extends withFields(PluginSettings<LightSettingsChange>, {
  /** Whether the light's diffuse part also falls on surfaces with a baked light map. */
  dynamic: false,
  /** Whether ambient occlusion darkens the light. */
  useAO: false,
}) {
  private readonly expressions: TypedExpression<number>[] = [];
  /** What users set, in steps of a slider to 100 and beyond. */
  readonly intensityExpression = this.addExpression(createNumberExpression(10, 10));
  private readonly pColor = new Vector3(1, 1, 1);
  private hasCopiedFormulas = false;

  constructor(
    id?: string | null,
    readonly shadow: Shadow = new Shadow(),
  ) {
    super(id);
    shadow.sigChange.connect(this.emitEdit, this);
  }

  /** Makes a number or a vector part of the settings. */
  protected addExpression<Source extends TypedExpression<number> | ExpressionVector>(source: Source): Source {
    if (source instanceof ExpressionVector) this.expressions.push(...source.containers);
    else this.expressions.push(source);
    source.sigChange.connect(this.emitEdit, this);
    return source;
  }

  /** A display colour. */
  get color(): Vector3 {
    return this.readColor(new Vector3());
  }

  set color(color: Readonly<Vector3>) {
    if (!this.pColor.equals(color)) this.writeColor(color);
  }

  readColor(target: Vector3): Vector3 {
    return target.copy(this.pColor);
  }

  protected writeColor(color: Readonly<Vector3>): void {
    this.pColor.copy(color);
    this.emitEdit();
  }

  /** From 0 to 100. */
  get intensity(): number {
    return clampIntensity((this.intensityExpression.value * MAX_LIGHT_SLIDER_INTENSITY) / 100);
  }

  set intensity(intensity: number) {
    this.intensityExpression.cachedValue = (clampIntensity(intensity) * 100) / MAX_LIGHT_SLIDER_INTENSITY;
  }

  set intensityInput(input: string) {
    this.intensityExpression.input = input;
  }

  getExpressions(): Expression[] {
    return [...this.expressions];
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.expressions) expression.context = context;
    return this;
  }

  /** Evaluates the copied expressions. They need a light as their context, so the first light with these settings calls this. */
  interpretCopy(): void {
    if (!this.hasCopiedFormulas) return;
    this.hasCopiedFormulas = false;
    for (const expression of this.expressions) expression.interpret();
  }

  clone(): this {
    const clone = new (this.constructor as new () => this)();
    clone.copy(this);
    return clone;
  }

  copy(other: this): void {
    if (this.equals(other)) return;
    this.copyProperSettings(other);
    this.shadow.copy(other.shadow, false);
    this.hasCopiedFormulas = true;
    this.sigChange.emit({ s: this, isCopy: true });
  }

  equals(other: this): boolean {
    return this.shadow.equals(other.shadow) && this.equalsInProperSettings(other);
  }

  protected copyProperSettings(other: this): void {
    this.expressions.forEach((expression, i) => {
      expression.copy(other.expressions[i]);
    });
    this.pColor.copy(other.pColor);
    copyFields(this, other);
  }

  protected equalsInProperSettings(other: this): boolean {
    return (
      this.expressions.every((expression, i) => expression.equals(other.expressions[i])) &&
      this.pColor.equals(other.pColor) &&
      equalFields(this, other)
    );
  }

  protected emitEdit(): void {
    this.sigChange.emit(this);
  }
}
