import type { LibraryObject } from "../../core/model/libraryObject";
import { Signal } from "../../core/signal";
import type { EntityObject } from "../expressionEntity";
import { type ExpressionValue, isList, isOversized } from "../expressionValue";

export const EXP_TYPE = {
  UNARY: "UNARY",
  BINARY: "BINARY",
  LITERAL: "LITERAL",
  INDEX: "INDEX",
  IDENTIFIER: "IDENTIFIER",
  DATA_SET_INDEX: "DATA_SET_INDEX",
  CONCAT: "CONCAT",
  ARRAY: "ARRAY",
  FUNCTION: "FUNCTION",
  ERROR: "ERROR",
} as const;
export type EXP_TYPE = (typeof EXP_TYPE)[keyof typeof EXP_TYPE];

export const EXPRESSION_FLAG = { VISITED: "VISITED", FREE: "FREE" } as const;
export type EXPRESSION_FLAG = (typeof EXPRESSION_FLAG)[keyof typeof EXPRESSION_FLAG];

/** The error for input that can't be parsed. */
export const EXPRESSION_SYNTAX_ERROR = "#ERROR!";
/** The value of every node that ended its evaluation with an error. */
export const EXPRESSION_SEMANTIC_ERROR = "#VALUE?";
/** The error for an undefined name. */
export const EXPRESSION_UNDEFINED = "Undefined";

/** The context of a tree: one object, shared by all its nodes. */
export interface ExpressionContext {
  /** The database id of the expression that owns the tree. */
  id?: string;
  originalInput?: string;
  /** The object that owns the expression. */
  self?: EntityObject | null;
  /** The object that triggered the running interaction. */
  trigger?: EntityObject | null;
  /** Set for trees that changes of their variables needn't reach, as those that were released. */
  temporary?: boolean;
}

/** The nodes that name a variable or data set. It keeps none of them alive. */
export class ReaderList {
  private readonly references = new Set<WeakRef<ExpressionNode>>();
  /** With more references than this, those to former trees are dropped. */
  private limit = 32;

  add(node: ExpressionNode): void {
    this.references.add(new WeakRef(node));
    if (this.references.size > this.limit) this.limit = 32 + 2 * this.getAll().length;
  }

  getAll(): ExpressionNode[] {
    const nodes: ExpressionNode[] = [];
    for (const reference of this.references) {
      const node = reference.deref();
      if (node === undefined || node.context.temporary) this.references.delete(reference);
      else nodes.push(node);
    }
    return nodes;
  }
}

/**
 * A part of an expression that evaluates itself. A successful evaluation emits a change, and so takes the parent
 * along, up to the root. Marks keep a node from evaluating twice before `freeVisitedNodes`.
 */
export abstract class ExpressionNode {
  // Shared by all scenes: an evaluation runs in one piece, and a variable is in one scene.

  /** For each variable and data set, the nodes that read it by name. */
  static readonly identifierToExpWeakMap = new WeakMap<LibraryObject, ReaderList>();
  /** The current nesting depth of evaluations. */
  protected static depth = 0;
  /** The number of evaluations since the outermost one began. */
  protected static evaluations = 0;
  private static readonly visitedNodes: ExpressionNode[] = [];

  protected result: ExpressionValue;
  private flag: EXPRESSION_FLAG = EXPRESSION_FLAG.FREE;
  private errors: Set<string> | null = null;
  /** The node that evaluates again with this one; others would follow the signal, which few nodes need. */
  private parent: ExpressionNode | null = null;
  private signal: Signal | null = null;

  constructor(
    readonly start: number,
    readonly end: number,
    readonly type: EXP_TYPE,
    private treeContext: ExpressionContext,
  ) {}

  static freeVisitedNodes(): void {
    if (ExpressionNode.visitedNodes.length === 0) return; // so after every plain number
    for (const node of ExpressionNode.visitedNodes) node.flag = EXPRESSION_FLAG.FREE;
    ExpressionNode.visitedNodes.length = 0;
  }

  /** The child nodes in the order of their evaluation. */
  abstract getChildren(): readonly ExpressionNode[];
  /** Copies the other node's state. */
  abstract copy(other: this): this;
  abstract clone(): ExpressionNode;
  abstract equals(other: ExpressionNode): boolean;
  /** Sets `result` or adds errors. */
  protected abstract evalDef(): void;

  /** Emits after every evaluation without errors. */
  get sigChange(): Signal {
    this.signal ??= new Signal();
    return this.signal;
  }

  get value(): ExpressionValue {
    return this.result;
  }

  get context(): ExpressionContext {
    return this.treeContext;
  }

  setContext(context: ExpressionContext): this {
    this.treeContext = context;
    return this;
  }

  eval(): void {
    if (this.flag === EXPRESSION_FLAG.VISITED) return;
    this.flag = EXPRESSION_FLAG.VISITED;
    ExpressionNode.visitedNodes.push(this);
    this.errors = null;
    if (ExpressionNode.depth === 0) ExpressionNode.evaluations = 0;
    ExpressionNode.evaluations++;
    ExpressionNode.depth++;
    try {
      this.evalDef();
    } finally {
      ExpressionNode.depth--;
    }
    if (this.hasErrors()) {
      this.result = EXPRESSION_SEMANTIC_ERROR;
    } else {
      this.parent?.eval();
      this.signal?.emit();
    }
  }

  addError(error: string): void {
    this.errors ??= new Set();
    this.errors.add(error);
  }

  addErrors(errors: Iterable<string>): void {
    for (const error of errors) this.addError(error);
  }

  hasErrors(): boolean {
    return this.errors !== null;
  }

  getErrors(): string[] {
    return this.errors === null ? [] : [...this.errors];
  }

  clearValue(): void {
    this.result = null;
  }

  /** Sets what an earlier evaluation has given. */
  restoreValue(value: ExpressionValue): void {
    this.errors = null;
    this.result = value;
  }

  /** The variables and data sets that the subtree names, with repeats. */
  getIdentifiers(): EntityObject[] {
    return this.getChildren().flatMap((child) => child.getIdentifiers());
  }

  /** The undefined names in the subtree. */
  getUnknownIdentifiers(): string[] {
    return this.getChildren().flatMap((child) => child.getUnknownIdentifiers());
  }

  forEachSubitemAndThis(visit: (node: ExpressionNode) => void): void {
    visit(this);
    for (const child of this.getChildren()) child.forEachSubitemAndThis(visit);
  }

  /** Disconnects all signals of the tree; called on its root. */
  release(): void {
    this.treeContext.temporary = true;
    this.forEachSubitemAndThis((node) => {
      node.parent = null;
      node.signal?.disconnectAll();
    });
  }

  /** Evaluates again whenever one of the nodes emits a new value. */
  protected follow(nodes: readonly ExpressionNode[]): void {
    for (const node of nodes) {
      if (node.parent === null) node.parent = this;
      else node.sigChange.connect(this.eval, this);
    }
  }

  /** For a result that can be larger than its operands. */
  protected setBoundedResult(value: ExpressionValue): void {
    if (isOversized(value)) this.addError("The value is too large.");
    else this.result = value;
  }

  /** Evaluates the children and collects their errors. Returns true when there were none. */
  protected evalChildren(): boolean {
    for (const child of this.getChildren()) {
      child.eval();
      if (child.errors !== null) this.addErrors(child.errors);
    }
    return !this.hasErrors();
  }
}

/** The node for unparsable input and for undefined names. */
export class ErrorExpressionNode extends ExpressionNode {
  private readonly error: string;

  constructor(
    start: number,
    end: number,
    context: ExpressionContext,
    error?: string,
    private readonly unknownIdentifier?: string,
  ) {
    super(start, end, EXP_TYPE.ERROR, context);
    this.error = error || EXPRESSION_SYNTAX_ERROR;
    this.addError("invalid Expression");
  }

  getChildren(): readonly ExpressionNode[] {
    return [];
  }

  override getUnknownIdentifiers(): string[] {
    return this.unknownIdentifier === undefined ? [] : [this.unknownIdentifier];
  }

  equals(): boolean {
    return false;
  }

  copy(): this {
    return this;
  }

  clone(): ErrorExpressionNode {
    return new ErrorExpressionNode(this.start, this.end, this.context);
  }

  protected evalDef(): void {
    this.addError(this.error);
  }
}

/** A constant; a colour returns the same array at every evaluation. */
export class LiteralExpressionNode extends ExpressionNode {
  constructor(
    start: number,
    end: number,
    private literal: ExpressionValue,
    context: ExpressionContext,
  ) {
    super(start, end, EXP_TYPE.LITERAL, context);
    this.result = literal;
  }

  getChildren(): readonly ExpressionNode[] {
    return [];
  }

  equals(other: ExpressionNode): boolean {
    if (!(other instanceof LiteralExpressionNode)) return false;
    const [a, b] = [this.literal, other.literal];
    if (!isList(a) || !isList(b)) return a === b;
    return a.length === b.length && a.every((element, i) => element === b[i]);
  }

  copy(other: LiteralExpressionNode): this {
    this.literal = other.literal;
    return this;
  }

  clone(): LiteralExpressionNode {
    return new LiteralExpressionNode(this.start, this.end, this.literal, this.context);
  }

  protected evalDef(): void {
    this.result = this.literal;
  }
}
