import { Signal } from "../core/signal";
import { sanitizeNumericExpressionInput } from "../core/valueHelpers";
import type { Expression } from "./expression";
import type { ExpressionContext } from "./expressionNode";
import type { ExpressionValue } from "./expressionValue";
import { TypedExpression, type TypedExpressionOptions } from "./typedExpression";

/** The settings that every component is built with, and the input of each. */
export interface ExpressionVectorOptions extends Omit<TypedExpressionOptions<number>, "input" | "type"> {
  readonly inputs: readonly (string | number | null)[];
  readonly freeze?: boolean;
}

/** Which components changed, and their values now. */
export interface ExpressionVectorChange {
  readonly indecies: readonly number[];
  readonly values: readonly number[];
}

/** Components that are each a number or a formula, with one signal for all of them. */
export abstract class ExpressionVector {
  readonly sigChange = new Signal<ExpressionVectorChange>();
  readonly containers: readonly TypedExpression<number>[];
  protected readonly props: Omit<ExpressionVectorOptions, "inputs">;
  private frozen = false;

  /**
   * A number among the inputs is cached as the value that the engine works with. Inputs of vectors that convert
   * belong into `set`.
   */
  constructor({ inputs, ...props }: ExpressionVectorOptions) {
    this.props = props;
    this.containers = inputs.map((value) => {
      const input = sanitizeNumericExpressionInput(value);
      const component = new TypedExpression<number>({ ...props, input, type: "number" });
      component.setCachedValue(Number(input));
      component.sigChange.connect(this.relay, this);
      return component;
    });
    if (props.freeze) this.freeze();
  }

  get value(): number[] {
    return this.containers.map((component) => component.value);
  }

  get x(): TypedExpression<number> {
    return this.containers[0];
  }

  get y(): TypedExpression<number> {
    return this.containers[1];
  }

  getComponent(index: number): TypedExpression<number> | undefined {
    return this.containers[index];
  }

  getAllComponents(): TypedExpression<number>[] {
    return [...this.containers];
  }

  /** Sets the components to numbers, in place of any formulas. */
  cacheArray(values: readonly number[]): this {
    this.containers.forEach((component, i) => {
      component.setCachedValue(values[i]);
    });
    return this;
  }

  cacheComp(index: number, value: number): this {
    this.containers[index]?.setCachedValue(value);
    return this;
  }

  setComponent(index: number, input: ExpressionValue): this {
    const component = this.containers[index];
    if (component !== undefined) component.input = input;
    return this;
  }

  getContext(): ExpressionContext {
    return this.x.context;
  }

  /** Gives the same record to all components. */
  setContext(context: ExpressionContext): this {
    for (const component of this.containers) component.context = context;
    return this;
  }

  isCached(): boolean {
    return this.containers.every((component) => component.isCached());
  }

  /** Drops all changes until `unfreeze`; the components still announce theirs. */
  freeze(): this {
    this.sigChange.freeze();
    this.frozen = true;
    return this;
  }

  unfreeze(): this {
    this.sigChange.unfreeze();
    this.frozen = false;
    return this;
  }

  isFrozen(): boolean {
    return this.frozen;
  }

  interpret(): number[] {
    const values = this.containers.map((component) => component.interpret());
    this.emit();
    return values;
  }

  /** Announces all components. */
  emit(): void {
    this.sigChange.emit({ indecies: this.containers.map((_, i) => i), values: this.value });
  }

  /** Whether inputs and values are the same. */
  equals(other: ExpressionVector): boolean {
    return this.containers.every((component, i) => other.containers[i].equals(component));
  }

  length(): number {
    return Math.sqrt(this.value.reduce((sum, component) => sum + component * component, 0));
  }

  /** Takes over the inputs of another vector and interprets them. */
  protected copyComponents(other: ExpressionVector): this {
    if (this.equals(other)) return this;
    this.containers.forEach((component, i) => {
      component.copy(other.containers[i]);
    });
    this.interpret();
    return this;
  }

  protected getCloneOptions(): ExpressionVectorOptions {
    return { ...this.props, inputs: this.containers.map((component) => component.input) };
  }

  private relay(component: Expression): void {
    const index = this.containers.indexOf(component as TypedExpression<number>);
    this.sigChange.emit({ indecies: [index], values: [this.containers[index].value] });
  }
}
