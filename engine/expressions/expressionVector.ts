import { Signal } from "../core/signal";
import { sanitizeNumericExpressionInput } from "../core/values/numericInput";
import type { ExpressionValue } from "./expressionValue";
import type { ExpressionContext } from "./language/expressionNode";
import type { ExpressionInterpreter } from "./language/interpreter";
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

/** Calls its vector directly on changes: a connected signal would take more memory than the component itself. */
class VectorComponent extends TypedExpression<number> {
  constructor(
    private readonly vector: ExpressionVector,
    options: TypedExpressionOptions<number>,
    input: string,
  ) {
    super(options, "number");
    this.text = input;
  }

  protected override emitChange(): void {
    if (!this.signal?.isFrozen()) this.vector.relay(this);
    super.emitChange();
  }
}

/** Components that are each a number or a formula, with one signal for all of them. */
export abstract class ExpressionVector {
  readonly containers: readonly TypedExpression<number>[];
  private signal: Signal<ExpressionVectorChange> | null = null;

  /**
   * A number among the inputs is cached as the value that the engine works with. Inputs of vectors that convert
   * belong into `set`.
   */
  constructor(
    protected readonly options: ExpressionVectorOptions,
    inputs = options.inputs,
  ) {
    this.containers = inputs.map((value) => {
      const input = sanitizeNumericExpressionInput(value);
      const component = new VectorComponent(this, options, input);
      component.setCachedValue(Number(input));
      return component;
    });
    if (options.freeze) this.freeze();
  }

  get sigChange(): Signal<ExpressionVectorChange> {
    this.signal ??= new Signal();
    return this.signal;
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

  /** Sets the components to numbers, replacing any formulas. */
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

  get interpreter(): ExpressionInterpreter {
    return this.x.interpreter;
  }

  set interpreter(interpreter: ExpressionInterpreter) {
    for (const component of this.containers) component.interpreter = interpreter;
  }

  getContext(): ExpressionContext {
    return this.x.context;
  }

  /** Gives the same context object to all components. */
  setContext(context: ExpressionContext): this {
    for (const component of this.containers) component.context = context;
    return this;
  }

  isCached(): boolean {
    return this.containers.every((component) => component.isCached());
  }

  /** Drops all changes until `unfreeze`; the components still emit theirs. */
  freeze(): this {
    this.sigChange.freeze();
    return this;
  }

  unfreeze(): this {
    this.sigChange.unfreeze();
    return this;
  }

  isFrozen(): boolean {
    return this.signal?.isFrozen() ?? false;
  }

  interpret(): number[] {
    const values = this.containers.map((component) => component.interpret());
    this.emit();
    return values;
  }

  /** Emits a change of all components. */
  emit(): void {
    this.signal?.emit({ indecies: this.containers.map((_, i) => i), values: this.value });
  }

  /** Emits a change of one component; called by the component. */
  relay(component: TypedExpression<number>): void {
    this.signal?.emit({ indecies: [this.containers.indexOf(component)], values: [component.value] });
  }

  /** Whether inputs and values are the same. */
  equals(other: ExpressionVector): boolean {
    return this.containers.every((component, i) => other.containers[i].equals(component));
  }

  length(): number {
    return Math.sqrt(this.value.reduce((sum, component) => sum + component * component, 0));
  }

  /** Makes a new vector equal to this one. */
  protected fillClone<Clone extends ExpressionVector>(clone: Clone): Clone {
    clone.interpreter = this.interpreter;
    clone.setContext({ ...this.getContext() }).copyComponents(this);
    return clone;
  }

  /** Copies the inputs of another vector and interprets them. */
  protected copyComponents(other: ExpressionVector): this {
    if (this.equals(other)) return this;
    this.containers.forEach((component, i) => {
      component.copy(other.containers[i]);
    });
    this.interpret();
    return this;
  }

  protected getInputs(): string[] {
    return this.containers.map(({ input }) => input);
  }
}
