/*
 * Evaluable nodes for operators, templates, lists, indexes and names. A node with children
 * evaluates them first, then sets its own result or collects errors in place of one. Operators
 * spread over lists element by element, and a binary operator is looked up in the number table
 * before the general one. A name is a leaf: it reads the variable or data set it is bound to and
 * enters itself in a map of readers shared by all nodes. Copying changes a node in place to match
 * another, while cloning builds a separate tree.
 */
import { getOrAdd } from "../../core/values/getOrAdd";
import { type EntityObject, ExpressionEntity } from "../expressionEntity";
import { type ExpressionValue, isList, Range, toText } from "../expressionValue";
import { EXP_TYPE, type ExpressionContext, ExpressionNode, ReaderList } from "./expressionNode";

/**
 * Each operator has its function in one of the two tables below. One added here without an entry
 * there makes execSimple() throw.
 */
export const OPERATOR = {
  PLUS: "+",
  MINUS: "-",
  DIVIDE: "/",
  MULTIPLY: "*",
  MOD: "%",
  RANGE: ":",
  EQUAL: "==",
  NOT_EQUAL: "!=",
  LESS_THAN: "<",
  LESS_THAN_OR_EQUAL: "<=",
  GREATER_THAN: ">",
  GREATER_THAN_OR_EQUAL: ">=",
  OR: "||",
  AND: "&&",
  NULLISH_COALESCING: "??",
} as const;
export type OPERATOR = (typeof OPERATOR)[keyof typeof OPERATOR];

export const PREFIX_OPERATOR = { MINUS: "-", NEGATION: "!" } as const;
export type PREFIX_OPERATOR = (typeof PREFIX_OPERATOR)[keyof typeof PREFIX_OPERATOR];

/** What a name or an index gives where there is no value, if defaults are allowed. */
const UNDEFINED_VALUE = "#Undefined";

type Arithmetic = (left: number, right: number) => ExpressionValue;

/** The operators that take numbers only. */
const ARITHMETIC: ReadonlyMap<string, Arithmetic> = new Map<string, Arithmetic>([
  [OPERATOR.MINUS, (left, right) => left - right],
  [OPERATOR.DIVIDE, (left, right) => left / right],
  [OPERATOR.MULTIPLY, (left, right) => left * right],
  [OPERATOR.MOD, (left, right) => left % right],
  [OPERATOR.RANGE, (left, right) => new Range(left, right)],
]);

/**
 * Takes mixed types, as nothing checks the operands of these operators first. The logical ones
 * give back one of their operands and not a boolean: 0 || 5 is 5.
 */
type Operation = (left: ExpressionValue, right: ExpressionValue) => ExpressionValue;

/** Compares as strings when both sides are or convert to strings, as entities and ranges do, else as numbers. */
const OPERATIONS: ReadonlyMap<string, Operation> = new Map<string, Operation>([
  [OPERATOR.PLUS, add],
  [OPERATOR.EQUAL, isSame],
  [OPERATOR.NOT_EQUAL, (left, right) => !isSame(left, right)],
  [OPERATOR.LESS_THAN, (left, right) => (left as number) < (right as number)],
  [OPERATOR.LESS_THAN_OR_EQUAL, (left, right) => (left as number) <= (right as number)],
  [OPERATOR.GREATER_THAN, (left, right) => (left as number) > (right as number)],
  [OPERATOR.GREATER_THAN_OR_EQUAL, (left, right) => (left as number) >= (right as number)],
  [OPERATOR.OR, (left, right) => left || right],
  [OPERATOR.AND, (left, right) => left && right],
  [OPERATOR.NULLISH_COALESCING, (left, right) => left ?? right],
]);

/**
 * Sums two numbers and joins everything else as text, so 1 + 2 is 3, while a string on either side
 * makes both sides text. That is why PLUS is not in ARITHMETIC, which reports an error for a
 * string.
 */
function add(left: ExpressionValue, right: ExpressionValue): ExpressionValue {
  return typeof left === "number" && typeof right === "number" ? left + right : toText(left) + toText(right);
}

function isSame(left: ExpressionValue, right: ExpressionValue): boolean {
  // The range operator makes a new Range each time it is applied, so 1:3 == 1:3 would be false if
  // the objects themselves were compared.
  if (left instanceof Range && right instanceof Range) {
    return left.begin === right.begin && left.end === right.end;
  }
  if (left instanceof ExpressionEntity && right instanceof ExpressionEntity) return left.lo === right.lo;
  // No conversion between types: 1 == "1" is false. Lists don't get here from a node, because
  // execOperation() pairs their elements first and gives a list of booleans.
  return left === right;
}

/**
 * Operators between operands, from left to right; on lists they work element by element. A row of any length is one
 * node, so that only brackets make a tree deep.
 */
export class BinaryExpressionNode extends ExpressionNode {
  /** The one that is being applied. */
  private operator = "";

  /**
   * There must be one operand more than operators: operator i stands between operands i and i + 1.
   */
  constructor(
    start: number,
    end: number,
    private operators: readonly string[],
    private readonly operands: readonly ExpressionNode[],
    context: ExpressionContext,
  ) {
    super(start, end, EXP_TYPE.BINARY, context);
    this.follow(operands);
  }

  getChildren(): readonly ExpressionNode[] {
    return this.operands;
  }

  equals(other: ExpressionNode): boolean {
    return (
      other instanceof BinaryExpressionNode &&
      this.operators.join() === other.operators.join() &&
      this.operands.every((operand, i) => operand.equals(other.operands[i]))
    );
  }

  /**
   * Keeps this node's own operands and lets each take over the content of its counterpart. Both
   * rows must therefore have the same number of operands, of matching kinds.
   */
  copy(other: BinaryExpressionNode): this {
    this.operators = other.operators;
    for (const [i, operand] of this.operands.entries()) operand.copy(other.operands[i]);
    return this;
  }

  /**
   * The operators array is shared with the clone. This works because copy() replaces the array and
   * doesn't change it.
   */
  clone(): BinaryExpressionNode {
    const { start, end, operators, operands, context } = this;
    return new BinaryExpressionNode(
      start,
      end,
      operators,
      operands.map((operand) => operand.clone()),
      context,
    );
  }

  /** Applies the operators up to the first operand in error, so that all errors are found. */
  protected evalDef(): void {
    const { operators, operands } = this;
    // Every operand is evaluated, also the right side of ||, && and ??, so an error there counts
    // even where the left side decides the value.
    for (const operand of operands) operand.eval();
    let { value } = operands[0];
    // For 10 - 4 - 3 the value goes from 10 to 6 to 3. An error of the node's own, such as a
    // division by zero, ends the row.
    for (let i = 0; i < operators.length && !this.hasErrors(); i++) {
      if (operands[i].hasErrors() || operands[i + 1].hasErrors()) break;
      this.operator = operators[i];
      value = this.execOperation(value, operands[i + 1].value);
      this.setBoundedResult(value);
    }
    // Comes after the loop because the loop stops at any error of this node. In 1 / 0 + b, with b
    // in error, both the division and b are reported this way.
    for (const operand of operands) if (operand.hasErrors()) this.addErrors(operand.getErrors());
  }

  /**
   * A single value is paired with every element, so [1, 2] * 3 is [3, 6]. Two lists are paired by
   * position and need equal lengths: [1, 2] + [10, 20] is [11, 22].
   */
  private execOperation(left: ExpressionValue, right: ExpressionValue): ExpressionValue {
    if (isList(left)) {
      if (!isList(right)) return left.map((element) => this.execElement(element, right));
      if (left.length === right.length) return left.map((element, i) => this.execElement(element, right[i]));
      this.addError(`Operator '${this.operator}' on arrays with different lengths.`);
      return undefined;
    }
    // The single value stays on the left, which matters where the order counts: 10 - [1, 2] is [9,
    // 8].
    if (isList(right)) return right.map((element) => this.execElement(left, element));
    return this.execSimple(left, right);
  }

  /** One pair of elements: a missing one gives null, and lists are checked before they are paired in turn. */
  private execElement(left: ExpressionValue, right: ExpressionValue): ExpressionValue {
    // Applies to every operator, so the functions in the tables meet null only when it is a whole
    // operand and not an element of a list.
    if (left === null || left === undefined || right === null || right === undefined) return null;
    return this.validateArray(left) && this.validateArray(right) ? this.execOperation(left, right) : null;
  }

  /**
   * Looks at an element that is itself a list, and only for the operators in ARITHMETIC. Its
   * direct elements must all be numbers, so [[1, 2]] * 2 works, but a third level of brackets is
   * an error. An empty list passes. PLUS and the comparisons go to any depth.
   */
  private validateArray(value: ExpressionValue): boolean {
    if (!isList(value) || !ARITHMETIC.has(this.operator)) return true;
    if (value.every((element) => typeof element === "number")) return true;
    this.addError(`Operator '${this.operator}' can only be used on number only Arrays.`);
    return false;
  }

  private execSimple(left: ExpressionValue, right: ExpressionValue): ExpressionValue {
    const arithmetic = ARITHMETIC.get(this.operator);
    // Checked apart from the types, so dividing a string by 0 reports two errors.
    if (this.operator === OPERATOR.DIVIDE && right === 0) this.addError("Division by zero.");
    if (arithmetic !== undefined) {
      if (typeof left === "number" && typeof right === "number") {
        // After an earlier element has failed, the rest of a list gives null without being
        // calculated. The errors are what counts then.
        return this.hasErrors() ? null : arithmetic(left, right);
      }
      this.addError(`Operator '${this.operator}' can only be used on numbers.`);
    }
    if (this.hasErrors()) return null;
    const operation = OPERATIONS.get(this.operator);
    // A throw and not an error of the expression: it means that the tables lack an operator,
    // whatever the operands are.
    if (operation === undefined) throw new Error(`Binary Expression operator '${this.operator}' not found!`);
    return operation(left, right);
  }
}

/** An operator before its operand; on a list it works element by element. */
export class UnaryExpressionNode extends ExpressionNode {
  constructor(
    start: number,
    end: number,
    private operator: string,
    private readonly operand: ExpressionNode,
    context: ExpressionContext,
  ) {
    super(start, end, EXP_TYPE.UNARY, context);
    // The children can be listed only after super(), because the operand field is not set before
    // that.
    this.follow(this.getChildren());
  }

  getChildren(): readonly ExpressionNode[] {
    return [this.operand];
  }

  equals(other: ExpressionNode): boolean {
    return (
      other instanceof UnaryExpressionNode &&
      this.operator === other.operator &&
      this.operand.equals(other.operand)
    );
  }

  /**
   * The operand node stays and takes over the other's content, so both operands must be of the
   * same kind.
   */
  copy(other: UnaryExpressionNode): this {
    this.operator = other.operator;
    this.operand.copy(other.operand);
    return this;
  }

  clone(): UnaryExpressionNode {
    return new UnaryExpressionNode(this.start, this.end, this.operator, this.operand.clone(), this.context);
  }

  protected evalDef(): void {
    this.evalChildren();
    // The parser accepts any additive sign before an operand, so a "+" there is turned down only
    // here.
    if (this.operator !== PREFIX_OPERATOR.MINUS && this.operator !== PREFIX_OPERATOR.NEGATION) {
      this.addError(`Unary Expression operator '${this.operator}' not found!`);
    }
    if (!this.hasErrors()) this.result = this.execElement(this.operand.value);
  }

  /**
   * Goes into nested lists, so -[1, [2]] is [-1, [-2]]. NEGATION on a list negates each element
   * and not the list as a whole.
   */
  private execElement(value: ExpressionValue): ExpressionValue {
    if (isList(value)) return value.map((element) => this.execElement(element));
    // MINUS converts its operand first: "3" gives -3, true gives -1, and text that is no number
    // gives NaN.
    return this.operator === PREFIX_OPERATOR.MINUS ? -Number(value) : !value;
  }
}

/** The parts of a template string or the elements of a list. */
abstract class PartsExpressionNode extends ExpressionNode {
  constructor(
    start: number,
    end: number,
    type: EXP_TYPE,
    protected expressions: readonly ExpressionNode[],
    context: ExpressionContext,
  ) {
    super(start, end, type, context);
    this.follow(expressions);
  }

  getChildren(): readonly ExpressionNode[] {
    return this.expressions;
  }

  equals(other: ExpressionNode): boolean {
    return (
      other instanceof PartsExpressionNode &&
      this.expressions.every((part, i) => i < other.expressions.length && part.equals(other.expressions[i]))
    );
  }

  /**
   * Unlike the copy() of an operator row, this replaces the children with clones, so the number of
   * parts may change. A node of another kind leaves no parts.
   */
  copy(other: ExpressionNode): this {
    this.expressions = other instanceof PartsExpressionNode ? other.cloneParts() : [];
    // The clones are new nodes, so they have to be followed as the constructor did with the first
    // ones.
    this.follow(this.expressions);
    return this;
  }

  protected cloneParts(): ExpressionNode[] {
    return this.expressions.map((part) => part.clone());
  }
}

/** A template string. */
export class ConcatExpressionNode extends PartsExpressionNode {
  constructor(start: number, end: number, parts: readonly ExpressionNode[], context: ExpressionContext) {
    super(start, end, EXP_TYPE.CONCAT, parts, context);
  }

  clone(): ConcatExpressionNode {
    return new ConcatExpressionNode(this.start, this.end, this.cloneParts(), this.context);
  }

  protected evalDef(): void {
    if (this.evalChildren())
      this.setBoundedResult(this.expressions.map((part) => toText(part.value)).join(""));
  }
}

/** A list written in brackets; every evaluation makes a new one. */
export class ArrayExpressionNode extends PartsExpressionNode {
  constructor(start: number, end: number, elements: readonly ExpressionNode[], context: ExpressionContext) {
    super(start, end, EXP_TYPE.ARRAY, elements, context);
  }

  clone(): ArrayExpressionNode {
    return new ArrayExpressionNode(this.start, this.end, this.cloneParts(), this.context);
  }

  /**
   * An element that is a list stays one element, so lists nest and are not flattened.
   */
  protected evalDef(): void {
    if (this.evalChildren()) this.setBoundedResult(this.expressions.map((element) => element.value));
  }
}

/** An element or a slice of a list. */
export class IndexExpressionNode extends ExpressionNode {
  constructor(
    start: number,
    end: number,
    private readonly object: ExpressionNode,
    private readonly index: ExpressionNode,
    private readonly allowDefaults: boolean,
    context: ExpressionContext,
  ) {
    super(start, end, EXP_TYPE.INDEX, context);
    this.follow(this.getChildren());
  }

  getChildren(): readonly ExpressionNode[] {
    return [this.object, this.index];
  }

  equals(other: ExpressionNode): boolean {
    return (
      other instanceof IndexExpressionNode &&
      this.object.equals(other.object) &&
      this.index.equals(other.index)
    );
  }

  /**
   * Only the two children take over content; this node keeps its own allowDefaults.
   */
  copy(other: IndexExpressionNode): this {
    this.object.copy(other.object);
    this.index.copy(other.index);
    return this;
  }

  clone(): IndexExpressionNode {
    const { start, end, object, index, allowDefaults, context } = this;
    return new IndexExpressionNode(start, end, object.clone(), index.clone(), allowDefaults, context);
  }

  /** With defaults allowed, what can't be indexed leaves the value as it was. */
  protected evalDef(): void {
    this.evalChildren();
    const list = this.object.value;
    const index = this.index.value;
    const isIndex = typeof index === "number" || index instanceof Range;
    // A null list reports two errors, as it also fails the check for a list below.
    if (!this.allowDefaults) {
      if (list === null) this.addError('Left side of Binary expression is "null"');
      if (index === null) this.addError('Right side of Binary expression is "null"');
      if (!isList(list) || !isIndex) this.addError("Index can be only number or range.");
    }
    if (this.hasErrors() || !isList(list)) return;
    // The end of a range is included, hence the + 1: 1:2 on [5, 6, 7, 8] calls slice(1, 3) and
    // gives [6, 7]. A range past the end is cut short.
    if (index instanceof Range) this.result = list.slice(index.begin, index.end + 1);
    else if (typeof index === "number") {
      // Index 3 of a list of three gives the placeholder text without an error, and so does -1,
      // which doesn't count from the end.
      this.result = index >= 0 && index < list.length ? list[index] : UNDEFINED_VALUE;
    }
  }
}

/** What a name can refer to: a variable or a data set. */
export interface NamedValue extends EntityObject {
  /**
   * Null means not initialized: a name then reports an error or gives its default.
   */
  readonly value: ExpressionValue;
  getName(): string;
}

/** A name. It stays with its variable or data set when that gets another name. */
export class IdentifierExpressionNode extends ExpressionNode {
  constructor(
    start: number,
    end: number,
    private bound: NamedValue,
    private readonly allowDefaults: boolean,
    private readonly defaultValue: ExpressionValue = UNDEFINED_VALUE,
    context: ExpressionContext,
  ) {
    super(start, end, EXP_TYPE.IDENTIFIER, context);
    // Must follow super(), since it reads the bound value and the context. A clone registers
    // itself here too.
    this.register();
  }

  get identifier(): NamedValue {
    return this.bound;
  }

  getChildren(): readonly ExpressionNode[] {
    return [];
  }

  override getIdentifiers(): EntityObject[] {
    return [this.bound];
  }

  /**
   * Compares what the names are bound to, so a renamed variable is still the same.
   */
  equals(other: ExpressionNode): boolean {
    return other instanceof IdentifierExpressionNode && this.bound === other.bound;
  }

  copy(other: IdentifierExpressionNode): this {
    this.bound = other.bound;
    // Registers under the new variable, so the binding must be changed first.
    this.register();
    return this;
  }

  clone(): IdentifierExpressionNode {
    const { start, end, bound, allowDefaults, defaultValue, context } = this;
    return new IdentifierExpressionNode(start, end, bound, allowDefaults, defaultValue, context);
  }

  protected evalDef(): void {
    const { value } = this.bound;
    // Tests for null alone, so 0, false and an empty string count as values and don't give way to
    // the default.
    if (value === null && !this.allowDefaults) {
      this.addError(`Variable: "${this.bound.getName()}" was not initialized!`);
    } else {
      this.result = value === null ? this.defaultValue : value;
    }
  }

  /** Subscribes the node to changes of what it reads. */
  private register(): void {
    // Nodes of a temporary context are not entered among the readers, so a change of the variable
    // doesn't reach them through this map.
    if (this.context.temporary) return;
    getOrAdd(ExpressionNode.identifierToExpWeakMap, this.bound, () => new ReaderList()).add(this);
  }
}
