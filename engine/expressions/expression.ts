import { LibraryObject } from "../core/model/libraryObject";
import {
  isPoisonedNumericExpressionInput,
  sanitizeNumericExpressionInput,
} from "../core/values/numericInput";
import { type EXPRESSION_ENTITY_TYPE, getEntityType } from "./expressionEntity";
import { toLiteral } from "./expressionText";
import type { ExpressionValue } from "./expressionValue";
import {
  ErrorExpressionNode,
  EXP_TYPE,
  type ExpressionContext,
  ExpressionNode,
} from "./language/expressionNode";
import { FunctionExpressionNode } from "./language/functionNodes";
import { ExpressionInterpreter, NO_SCENE } from "./language/interpreter";

export interface ExpressionOptions {
  readonly input?: string;
  readonly fallbackValue?: ExpressionValue;
  readonly context?: ExpressionContext;
}

export interface IdentifierInfo {
  readonly name: string | null | undefined;
  readonly databaseId: string;
  readonly type: EXPRESSION_ENTITY_TYPE | null;
}

/** The index of a node among the arguments of a call, and of that call among those of another. */
export interface ArgumentInfo {
  /** -1 when the caret is on the call but outside its parentheses. */
  readonly idx: number;
  readonly callee: ExpressionNode;
  readonly argInfo?: ArgumentInfo;
}

/** What an editor's caret is on. */
export interface NodeAtOffset {
  /** Right after a call this is the node that holds the call. */
  readonly node: ExpressionNode | null;
  readonly isCall: boolean;
  readonly isArgs: boolean;
  readonly parent: ExpressionNode | null;
  readonly argInfo?: ArgumentInfo;
}

/** Matches input that is a single number, as most settings of a scene are. */
const PLAIN_NUMBER = /^-?(?:\d+(?:\.\d+)?|\.\d+)$/;
const COLOR = /^#[0-9a-f]{6}$/i;

/**
 * A value that users type as a formula. It holds the input string, which is all that projects store of it, and the tree
 * evaluated from it. Input that gives no value returns the fallback, which follows the last good value read.
 *
 * Scenes hold many thousands of these, so trees are made as late as possible.
 */
export class Expression extends LibraryObject<Expression> {
  fallbackValue: ExpressionValue;
  /** Resolves the names in the input. Copies take it along. */
  interpreter = NO_SCENE;
  protected text: string;
  private ownContext: ExpressionContext | undefined;
  /**
   * Null once disposed. Two trees are created lazily: undefined stands for that of a new expression, and
   * a number for that of a numeral.
   */
  private tree: ExpressionNode | number | null | undefined;
  /** The source string of a number in `tree`; the input may have changed since. */
  private numeral = "";

  /** Doesn't interpret the input. */
  constructor({ input = "", fallbackValue = null, context }: ExpressionOptions = {}) {
    super();
    this.text = input;
    this.fallbackValue = fallbackValue;
    this.ownContext = context && { ...context };
  }

  /** The context of the tree's nodes, besides the expression itself. */
  get context(): ExpressionContext {
    this.ownContext ??= {};
    return this.ownContext;
  }

  set context(context: ExpressionContext) {
    this.ownContext = context;
  }

  get derivationKeys(): readonly string[] {
    return [];
  }

  get input(): string {
    return this.text;
  }

  set input(value: ExpressionValue) {
    this.text = typeof value === "number" ? sanitizeNumericExpressionInput(value) : String(value ?? "");
    this.updateExpression(this.allowDefaults);
  }

  /** Whether the input is more than a plain number. Unlike `isLiteral`, this builds no tree. */
  get isFormula(): boolean {
    return !PLAIN_NUMBER.test(this.text);
  }

  /** Whether the input is a single colour, which names nothing. */
  get isColor(): boolean {
    return COLOR.test(this.text);
  }

  get isLiteral(): boolean {
    return this.getExpressionTree()?.type === EXP_TYPE.LITERAL;
  }

  get end(): number | undefined {
    return this.getExpressionTree()?.end;
  }

  get errors(): string[] {
    return this.getExpressionTree()?.getErrors() ?? ["Internal Error: Expression was already disposed."];
  }

  get value(): ExpressionValue {
    if (!this.isValid()) return this.fallbackValue ?? null;
    this.fallbackValue = this.treeValue;
    return this.fallbackValue;
  }

  get hasErrors(): boolean {
    if (typeof this.tree === "number") return false;
    return this.tree?.hasErrors() ?? true;
  }

  /** The value of the tree, whatever its errors. */
  protected get treeValue(): ExpressionValue {
    return typeof this.tree === "number" ? this.tree : this.tree?.value;
  }

  private get allowDefaults(): boolean {
    return this.fallbackValue !== null;
  }

  /** For the scene that the owner joins. */
  setInterpreter(interpreter: ExpressionInterpreter): void {
    if (interpreter === this.interpreter) return;
    this.interpreter = interpreter;
    // It may name what the scene has, or still read what another one had.
    if (this.tree instanceof ExpressionNode) this.updateExpression(this.allowDefaults);
  }

  /** Drops the value until the next evaluation. */
  invalidate(): void {
    this.getExpressionTree()?.clearValue();
  }

  dispose(): void {
    if (this.tree instanceof ExpressionNode) this.tree.release();
    this.signal?.disconnectAll();
    this.tree = null;
  }

  get isDisposed(): boolean {
    return this.tree === null;
  }

  /** Evaluates the tree as it is, unless it was evaluated since the marks were last freed. */
  eval(): ExpressionValue {
    this.getExpressionTree()?.eval();
    return this.value;
  }

  /** Makes the value the input. One that can't be written, such as an object, only stops following what the input reads. */
  settle(): void {
    const literal = toLiteral(this.value);
    if (literal === null) this.getExpressionTree()?.release();
    else this.input = literal;
  }

  /** Parses the input again and, in a scene, logs its errors as warnings. */
  interpret(): ExpressionValue {
    try {
      this.updateExpression(this.allowDefaults);
    } catch (error) {
      // One expression of a project must not keep the rest from loading or running.
      console.warn(`Failed to evaluate "${this.text}"`, error);
      return this.value;
    }
    if (this.hasErrors && this.interpreter !== NO_SCENE && !isPoisonedNumericExpressionInput(this.text)) {
      for (const error of this.errors) console.warn(`Semantic error: "${error}" in "${this.text}"`);
    }
    return this.value;
  }

  /** Renames a variable or data set in the input, which the caller then interprets. */
  renameIdentifier(oldName: string, newName: string): void {
    if (this.text.includes(oldName)) {
      this.text = ExpressionInterpreter.renameIdentifier(this.text, oldName, newName);
    }
  }

  getNodeByOffset(offset: number): NodeAtOffset | null {
    const root = this.getExpressionTree();
    if (root !== null) return findNode(root, offset, null);
    console.log("it cant be done for some reason now.");
    return null;
  }

  equals(other: Expression): boolean {
    return this.text === other.text && this.value === other.value;
  }

  /** Copies the other's input; the caller has to interpret it. */
  copy(other: Expression): this {
    this.text = other.text;
    if (this.interpreter === NO_SCENE) this.interpreter = other.interpreter;
    return this;
  }

  clone(): Expression {
    const { fallbackValue, context } = this;
    return new Expression({ fallbackValue, context }).copy(this);
  }

  /** Builds and evaluates the tree of the input. When the evaluation throws, the previous tree is kept. */
  updateExpression(allowDefaults: boolean): void {
    const former = this.tree;
    try {
      if (PLAIN_NUMBER.test(this.text)) {
        this.tree = Number(this.text);
        this.numeral = this.text;
      } else {
        this.tree = this.buildTree(this.text, allowDefaults);
      }
    } finally {
      ExpressionNode.freeVisitedNodes();
    }
    if (former instanceof ExpressionNode) former.release();
    this.emitChange();
  }

  hasIdentifier(name: string): boolean {
    return (
      this.tree instanceof ExpressionNode && this.tree.getIdentifiers().some((lo) => lo.getName?.() === name)
    );
  }

  getIdentifiers(): IdentifierInfo[] {
    if (!(this.tree instanceof ExpressionNode)) return [];
    return this.tree.getIdentifiers().map((lo) => ({
      name: lo.getName?.(),
      databaseId: lo.databaseId,
      type: getEntityType(lo),
    }));
  }

  hasUnknownIdentifier(name: string): boolean {
    return this.tree instanceof ExpressionNode && this.tree.getUnknownIdentifiers().includes(name);
  }

  getExpressionTree(): ExpressionNode | null {
    if (this.tree === undefined) {
      this.tree = new ErrorExpressionNode(0, 0, { id: this.databaseId });
    } else if (typeof this.tree === "number") {
      this.tree = this.buildTree(this.numeral, false);
      ExpressionNode.freeVisitedNodes();
    }
    return this.tree;
  }

  /** Warns of the errors when the owner's context names the input they are in. */
  isValid(): boolean {
    if (!this.hasErrors) return true;
    const originalInput = this.ownContext?.originalInput;
    if (originalInput) for (const error of this.errors) console.warn(`Error in '${originalInput}':${error}`);
    return false;
  }

  setName(_name: string): never {
    throw new Error("Expressions have no name! this method is inherited from LO.");
  }

  getName(): string {
    return this.databaseId;
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }

  protected emitChange(): void {
    this.signal?.emit(this);
  }

  private buildTree(text: string, allowDefaults: boolean): ExpressionNode {
    const context = { id: this.databaseId, originalInput: text, ...this.ownContext };
    const root = this.interpreter.interpret(text, allowDefaults, context);
    root.sigChange.connect(this.emitChange, this);
    return root;
  }
}

function findNode(
  node: ExpressionNode,
  offset: number,
  parent: ExpressionNode | null,
  argInfo?: ArgumentInfo,
): NodeAtOffset | null {
  if (offset < node.start || offset > node.end) return null;
  const isCall = node instanceof FunctionExpressionNode;
  for (const [idx, child] of node.getChildren().entries()) {
    const found = findNode(child, offset, node, isCall ? { idx, callee: node, argInfo } : undefined);
    if (found !== null) return found;
  }
  const found = { node, isCall, isArgs: parent instanceof FunctionExpressionNode, parent, argInfo };
  if (!isCall) return found;
  const isBehind = offset === node.end;
  const target = isBehind ? parent : node;
  const isOutside = target instanceof FunctionExpressionNode && !target.isPosInsideArgList(offset);
  return {
    ...found,
    node: target,
    parent: isBehind ? null : parent,
    argInfo: isOutside ? { idx: -1, callee: node } : argInfo,
  };
}
