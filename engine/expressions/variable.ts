import type { ChangeRecord } from "../core/model/changeRecord";
import { LibraryObject } from "../core/model/libraryObject";
import { STATE_VARIABLE_FIELDS } from "../core/model/stateFields";
import { Expression, type ExpressionOptions } from "./expression";
import { EXPRESSION_ENTITY_TYPE, ExpressionEntity } from "./expressionEntity";
import type { ExpressionValue } from "./expressionValue";
import type { ExpressionContext } from "./language/expressionNode";

export const VariableChangeType = {
  INPUT: "INPUT",
  NAME: "NAME",
  ADD: "ADD",
  REMOVE: "REMOVE",
  VALUE_CHANGE: "VALUE_CHANGE",
} as const;
export type VariableChangeType = (typeof VariableChangeType)[keyof typeof VariableChangeType];

export interface VariableOptions extends Omit<ExpressionOptions, "context"> {
  readonly databaseId?: string | null;
  readonly instanceId?: string | null;
  readonly name: string;
}

/** A named value of a scene: an expression that others read by the variable's name. */
export class Variable extends LibraryObject<ChangeRecord<Variable, VariableChangeType>> {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.VARIABLE;

  readonly derivationKeys: readonly string[] = ["input", "value"];
  readonly expression: Expression;
  private name: string;

  constructor({ databaseId, instanceId, name, input, fallbackValue }: VariableOptions) {
    super(databaseId, instanceId);
    this.name = name;
    this.expression = new Expression({ input, fallbackValue, context: { self: this } });
    this.expression.interpret();
    this.expression.sigChange.connect(this.emitValueChange, this);
  }

  getName(): string {
    return this.name;
  }

  setName(newName: string): void {
    const oldName = this.name;
    this.name = newName;
    this.emitChange(VariableChangeType.NAME, { oldName, newName });
  }

  get input(): string {
    return this.expression.input;
  }

  set input(value: ExpressionValue) {
    this.expression.input = value;
    this.emitChange(VariableChangeType.INPUT, value);
  }

  /** Takes what an action sets. A formula that depends on the variable itself, as a counter does, counts once. */
  assign(input: ExpressionValue): void {
    const { expression, sigChange } = this;
    sigChange.freeze(); // the listeners may change what the formula reads
    try {
      expression.input = input;
      if (!expression.hasErrors && this.dependsOnItself()) expression.settle();
    } finally {
      sigChange.unfreeze();
    }
    this.emitValueChange();
    this.emitChange(VariableChangeType.INPUT, input);
  }

  /** Goes on with a formula that has given the current value before. */
  resume(formula: string): void {
    const { expression, value } = this;
    this.sigChange.freeze();
    try {
      expression.input = formula;
    } finally {
      this.sigChange.unfreeze();
    }
    expression.getExpressionTree()?.restoreValue(value);
  }

  get value(): ExpressionValue {
    return this.expression.value;
  }

  get context(): ExpressionContext {
    return this.expression.context;
  }

  setContext(context: ExpressionContext): this {
    this.expression.context = context;
    return this;
  }

  /** Whether the formula reads its own variable, and so the value that it has given before. */
  readsItself(): boolean {
    return this.getReadObjects().has(this);
  }

  interpret(): void {
    this.expression.interpret();
  }

  getExpressions(): Expression[] {
    return [this.expression];
  }

  deriveValueForExpression(key: string): ExpressionValue {
    if (key === "input") return this.input;
    if (key === "value") return this.value;
    throw new Error("Unknown property on 'Variable'");
  }

  /** The variable's fields in a configurator state; none of them can be animated. */
  getCurrentStatePairs(isAnimationMode = false): [field: string, value: string][] {
    return isAnimationMode ? [] : [[STATE_VARIABLE_FIELDS.INPUT, this.input]];
  }

  override setStateField(field: string, value: unknown): void {
    if (field === STATE_VARIABLE_FIELDS.INPUT) this.input = value as ExpressionValue;
  }

  override getStateField(field: string): string | null {
    return field === STATE_VARIABLE_FIELDS.INPUT ? this.input : null;
  }

  /** As `readsItself`, also through other variables. */
  private dependsOnItself(): boolean {
    const read = this.getReadObjects();
    for (const item of read)
      if (item instanceof Variable) for (const next of item.getReadObjects()) read.add(next);
    return read.has(this);
  }

  /** What the formula names, or finds by a function. */
  private getReadObjects(): Set<unknown> {
    const tree = this.expression.isFormula ? this.expression.getExpressionTree() : null;
    const read = new Set<unknown>(tree?.getIdentifiers());
    tree?.forEachSubitemAndThis(({ value }) => {
      if (value instanceof ExpressionEntity) read.add(value.lo);
    });
    return read;
  }

  private emitValueChange(): void {
    this.emitChange(VariableChangeType.VALUE_CHANGE, this.value);
  }

  private emitChange(type: VariableChangeType, data: unknown): void {
    this.sigChange.emit({ self: this, type, data });
  }
}
