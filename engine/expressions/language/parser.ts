import { type Token, type Tokenizer, TokenType } from "./tokenizer";

export const AstNodeType = {
  BINARY: "BINARY",
  UNARY: "UNARY",
  NUMBER_LITERAL: "NUMBER_LITERAL",
  STRING_LITERAL: "STRING_LITERAL",
  BOOLEAN_LITERAL: "BOOLEAN_LITERAL",
  COLOR_LITERAL: "COLOR_LITERAL",
  CALL: "CALL",
  ARRAY: "ARRAY",
  INDEX: "INDEX",
  ERROR: "ERROR",
  IDENTIFIER: "IDENTIFIER",
  TEMPLATE_STRING: "TEMPLATE_STRING",
} as const;
export type AstNodeType = (typeof AstNodeType)[keyof typeof AstNodeType];

type Ast<Type extends AstNodeType, Fields> = {
  readonly type: Type;
  readonly start: number;
  readonly end: number;
} & Readonly<Fields>;

type AstLiteral =
  | Ast<"NUMBER_LITERAL", { value: number }>
  | Ast<"STRING_LITERAL", { value: string }>
  | Ast<"BOOLEAN_LITERAL", { value: boolean }>
  | Ast<"COLOR_LITERAL", { value: readonly number[] }>;

export type AstCall = Ast<"CALL", { callee: AstNode; args: readonly AstNode[] }>;
export type AstIndex = Ast<"INDEX", { object: AstNode; index: AstNode }>;
type AstBinary = Ast<"BINARY", { operator: string; left: AstNode; right: AstNode }>;
export type AstIdentifier = Ast<"IDENTIFIER", { name: string }>;

/** A node of the syntax tree; `start` and `end` are offsets into the input, as the tokens' are. */
export type AstNode =
  | AstLiteral
  | AstCall
  | AstIndex
  | AstIdentifier
  | AstBinary
  | Ast<"UNARY", { operator: string; operand: AstNode }>
  | Ast<"ARRAY", { elements: readonly AstNode[] }>
  | Ast<"ERROR", { chunk: string }>
  | Ast<"TEMPLATE_STRING", { parts: readonly AstNode[] }>;

/** The binary operators from the loosest to the tightest binding; those of one level group from the left. */
const BINARY_LEVELS: readonly TokenType[] = [
  TokenType.NULLISH_COALESCING_OPERATOR,
  TokenType.LOGICAL_OPERATOR,
  TokenType.EQUALITY_OPERATOR,
  TokenType.RELATIONAL_OPERATOR,
  TokenType.RANGE_OPERATOR,
  TokenType.ADDITIVE_OPERATOR,
  TokenType.MULTIPLICATIVE_OPERATOR,
];

/** The letters that name the components of a vector in an index. */
const COMPONENT_LETTERS = "XYZW";

/**
 * The maximum depth of a syntax tree, in which a row of operators counts as one level. Trees are traversed recursively,
 * so this is what keeps a project's expressions from exhausting the stack.
 */
export const MAX_DEPTH = 500;
/** Millions, which a small archive can hold, would take half a minute and gigabytes to evaluate. */
const MAX_TOKENS = 500_000;

/** Turns the source of an expression into a syntax tree, with one token of lookahead. */
export class Parser {
  private lookahead: Token | null = null;
  private prevToken: Token | null = null;
  private nesting = 0;
  private tokens = 0;

  constructor(private readonly tokenizer: Tokenizer) {}

  /** Parses the first expression of the input and ignores what follows it. Throws a `SyntaxError`. */
  parse(string: string): AstNode {
    this.tokenizer.reset(string);
    this.prevToken = null;
    this.nesting = 0;
    this.tokens = 0;
    this.lookahead = this.tokenizer.getNextToken();
    const root = this.expression();
    // Each level takes a character at least.
    if (string.length > MAX_DEPTH && isTooDeep(root)) throw tooDeepError();
    return root;
  }

  /** An operand and the binary operators after it that bind at least as tight as the level. */
  private expression(level = 0): AstNode {
    let left = this.unaryExpression();
    while (this.lookahead !== null) {
      const operatorLevel = BINARY_LEVELS.indexOf(this.lookahead.type);
      if (operatorLevel < level) break;
      const operator = this.lookahead.value;
      this.consume();
      const right = this.expression(operatorLevel + 1);
      left = { type: AstNodeType.BINARY, start: left.start, end: right.end, operator, left, right };
    }
    return left;
  }

  private unaryExpression(): AstNode {
    // Every construct that holds another passes here.
    if (++this.nesting > MAX_DEPTH) throw tooDeepError();
    const operator = this.lookahead;
    let node: AstNode;
    if (operator?.type === TokenType.ADDITIVE_OPERATOR || operator?.type === TokenType.UNARY_OPERATOR) {
      this.consume();
      const operand = this.unaryExpression();
      const { offset: start, value } = operator;
      node = { type: AstNodeType.UNARY, start, end: operand.end, operator: value, operand };
    } else {
      node = this.indexExpression();
    }
    this.nesting--;
    return node;
  }

  private indexExpression(): AstNode {
    let object = this.callExpression();
    while (this.lookahead?.type === TokenType.LEFT_SQUARE_BRACKET) {
      this.consume();
      const index = this.expression();
      this.consume(TokenType.RIGHT_SQUARE_BRACKET);
      object = { type: AstNodeType.INDEX, start: index.start, end: index.end, object, index };
    }
    return object;
  }

  /** A further argument list replaces the previous call of the same callee. */
  private callExpression(): AstNode {
    const callee = this.templateExpression();
    let node = callee;
    while (this.lookahead?.type === TokenType.LEFT_PARENTHESIS) {
      let last: Token = this.lookahead;
      this.consume();
      const args = this.list(TokenType.RIGHT_PARENTHESIS);
      last = this.lookahead ?? this.prevToken ?? last;
      this.consume(TokenType.RIGHT_PARENTHESIS);
      node = { type: AstNodeType.CALL, start: callee.start, end: endOf(last), callee, args };
    }
    return node;
  }

  /** Expressions between commas, up to the closing token. */
  private list(closer: TokenType): AstNode[] {
    if (this.lookahead?.type === closer) return [];
    const nodes = [this.expression()];
    while (this.lookahead?.type === TokenType.COMMA) {
      this.consume();
      nodes.push(this.expression());
    }
    return nodes;
  }

  private templateExpression(): AstNode {
    const opening = this.lookahead;
    if (opening?.type !== TokenType.TEMPLATE_STRING) return this.primaryExpression();
    this.consume();
    const parts: AstNode[] = [];
    while (this.lookahead?.type !== TokenType.TEMPLATE_STRING) {
      if (this.lookahead === null) throw new SyntaxError("Unexpected end of input inside a template string");
      if (this.lookahead.type === TokenType.TEMPLATE_EXPRESSION_START) {
        this.consume();
        parts.push(this.expression());
        this.consume(TokenType.TEMPLATE_EXPRESSION_END);
      } else {
        parts.push(this.primaryExpression());
      }
    }
    const end = this.lookahead.offset;
    this.consume();
    return { type: AstNodeType.TEMPLATE_STRING, start: opening.offset, end, parts };
  }

  private primaryExpression(): AstNode {
    const token = this.lookahead;
    switch (token?.type) {
      case TokenType.LEFT_PARENTHESIS: {
        this.consume();
        const inner = this.expression();
        this.consume(TokenType.RIGHT_PARENTHESIS);
        return inner;
      }
      case TokenType.LEFT_SQUARE_BRACKET: {
        this.consume();
        const elements = this.list(TokenType.RIGHT_SQUARE_BRACKET);
        if (this.lookahead === null) throw new SyntaxError("Unexpected end of input inside an array");
        const end = this.lookahead.offset;
        this.consume(TokenType.RIGHT_SQUARE_BRACKET);
        return { type: AstNodeType.ARRAY, start: token.offset, end, elements };
      }
      case TokenType.IDENTIFIER:
        this.consume();
        return { type: AstNodeType.IDENTIFIER, start: token.offset, end: endOf(token), name: token.value };
      default: {
        const literal = token === null || token === undefined ? null : toLiteral(token);
        if (literal === null) return this.missingOperand();
        this.consume();
        return literal;
      }
    }
  }

  /** A placeholder for a missing operand; consumes the token at its position. */
  private missingOperand(): AstNode {
    if (this.prevToken === null) throw new SyntaxError("The input does not begin with an expression");
    const start = endOf(this.prevToken);
    const token = this.lookahead;
    this.consume();
    return {
      type: AstNodeType.ERROR,
      start,
      end: token === null ? start + 1 : endOf(token),
      chunk: token?.value ?? "",
    };
  }

  /** Takes the next token. A closing bracket missing at the very end of the input only logs a warning. */
  private consume(expected: TokenType | null = null): void {
    const token = this.lookahead;
    if (token === null) {
      console.warn(`Unexpected end of input: expected "${expected}"`);
      return;
    }
    if (expected !== null && token.type !== expected) {
      throw new SyntaxError(
        `Unexpected token: "${token.value}", expected: ${expected}, received: ${token.type}`,
      );
    }
    if (++this.tokens > MAX_TOKENS) throw new SyntaxError("The expression is too long");
    this.prevToken = token;
    this.lookahead = this.tokenizer.getNextToken();
  }
}

function endOf(token: Token): number {
  return token.offset + token.value.length;
}

function toLiteral(token: Token): AstNode | null {
  const { value, offset: start } = token;
  const end = endOf(token);
  switch (token.type) {
    case TokenType.NUMERIC_LITERAL: {
      const component = COMPONENT_LETTERS.indexOf(value);
      return {
        type: AstNodeType.NUMBER_LITERAL,
        start,
        end,
        value: component < 0 ? Number(value) : component,
      };
    }
    case TokenType.STRING_LITERAL:
      return { type: AstNodeType.STRING_LITERAL, start, end, value: value.slice(1, -1) };
    case TokenType.TEMPLATE_STRING_LITERAL:
      return { type: AstNodeType.STRING_LITERAL, start, end, value };
    case TokenType.BOOLEAN_LITERAL:
      return { type: AstNodeType.BOOLEAN_LITERAL, start, end, value: value === "true" };
    case TokenType.COLOR_LITERAL: {
      const color = [1, 3, 5].map((at) => Number.parseInt(value.slice(at, at + 2), 16) / 255);
      return { type: AstNodeType.COLOR_LITERAL, start, end, value: color };
    }
    default:
      return null;
  }
}

function tooDeepError(): SyntaxError {
  return new SyntaxError(`The expression is nested more than ${MAX_DEPTH} levels deep`);
}

/** Operators group from the left, so a row of them is a chain of left operands. */
export function flattenRow(row: AstBinary): { operators: string[]; operands: AstNode[] } {
  const operators: string[] = [];
  const operands: AstNode[] = [];
  let node: AstNode = row;
  for (; node.type === AstNodeType.BINARY; node = node.left) {
    operators.push(node.operator);
    operands.push(node.right);
  }
  operands.push(node);
  return { operators: operators.reverse(), operands: operands.reverse() };
}

/** Iterates level by level: a long chain of indexes makes a deep tree without any brackets. */
function isTooDeep(root: AstNode): boolean {
  let level: readonly AstNode[] = [root];
  for (let depth = 0; depth < MAX_DEPTH; depth++) {
    level = level.flatMap(getChildren);
    if (level.length === 0) return false;
  }
  return true;
}

function getChildren(node: AstNode): readonly AstNode[] {
  switch (node.type) {
    case AstNodeType.BINARY:
      return flattenRow(node).operands;
    case AstNodeType.UNARY:
      return [node.operand];
    case AstNodeType.CALL:
      return [node.callee, ...node.args];
    case AstNodeType.INDEX:
      return [node.object, node.index];
    case AstNodeType.ARRAY:
      return node.elements;
    case AstNodeType.TEMPLATE_STRING:
      return node.parts;
    default:
      return [];
  }
}
