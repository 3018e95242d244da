export const TokenType = {
  IDENTIFIER: "IDENTIFIER",
  TEMPLATE_STRING: "TEMPLATE_STRING",
  TEMPLATE_STRING_LITERAL: "TEMPLATE_STRING_LITERAL",
  TEMPLATE_EXPRESSION_START: "TEMPLATE_EXPRESSION_START",
  TEMPLATE_EXPRESSION_END: "TEMPLATE_EXPRESSION_END",
  BOOLEAN_LITERAL: "BOOLEAN_LITERAL",
  STRING_LITERAL: "STRING_LITERAL",
  NUMERIC_LITERAL: "NUMERIC_LITERAL",
  COLOR_LITERAL: "COLOR_LITERAL",
  COMMA: "COMMA",
  LEFT_PARENTHESIS: "LEFT_PARENTHESIS",
  RIGHT_PARENTHESIS: "RIGHT_PARENTHESIS",
  LEFT_SQUARE_BRACKET: "LEFT_SQUARE_BRACKET",
  RIGHT_SQUARE_BRACKET: "RIGHT_SQUARE_BRACKET",
  ADDITIVE_OPERATOR: "ADDITIVE_OPERATOR",
  MULTIPLICATIVE_OPERATOR: "MULTIPLICATIVE_OPERATOR",
  RANGE_OPERATOR: "RANGE_OPERATOR",
  EQUALITY_OPERATOR: "EQUALITY_OPERATOR",
  RELATIONAL_OPERATOR: "RELATIONAL_OPERATOR",
  NULLISH_COALESCING_OPERATOR: "NULLISH_COALESCING_OPERATOR",
  LOGICAL_OPERATOR: "LOGICAL_OPERATOR",
  UNARY_OPERATOR: "UNARY_OPERATOR",
  WHITESPACE: "WHITESPACE",
} as const;
export type TokenType = (typeof TokenType)[keyof typeof TokenType];

export interface Token {
  readonly type: TokenType;
  /** The source characters, quotes included. */
  readonly value: string;
  readonly offset: number;
}

export interface TokenizerOptions {
  /** Read the input as the inside of a template string. */
  readonly isTemplateString?: boolean;
  /** Return whitespace as tokens instead of skipping them. */
  readonly allowWhiteSpace?: boolean;
}

type Spec = readonly [pattern: RegExp, type: TokenType | null];

const COMMENT = /\/\*[\s\S]*?\*\//;

/** The rules in the order they are tried; the first that matches decides. Matches without a type are skipped. */
export const Specs: readonly Spec[] = [
  [/\s+/, TokenType.WHITESPACE],
  [COMMENT, null],
  [/true\b/, TokenType.BOOLEAN_LITERAL],
  [/false\b/, TokenType.BOOLEAN_LITERAL],
  [/\d+(?:\.\d+)?|\.\d+/, TokenType.NUMERIC_LITERAL],
  [/X\b/, TokenType.NUMERIC_LITERAL],
  [/Y\b/, TokenType.NUMERIC_LITERAL],
  [/Z\b/, TokenType.NUMERIC_LITERAL],
  [/W\b/, TokenType.NUMERIC_LITERAL],
  [/"[^"]*"/, TokenType.STRING_LITERAL],
  [/'[^']*'/, TokenType.STRING_LITERAL],
  [/#[0-9a-fA-F]{6}/, TokenType.COLOR_LITERAL],
  [/\(/, TokenType.LEFT_PARENTHESIS],
  [/\)/, TokenType.RIGHT_PARENTHESIS],
  [/,/, TokenType.COMMA],
  [/`/, TokenType.TEMPLATE_STRING],
  [/\$\{/, TokenType.TEMPLATE_EXPRESSION_START],
  [/\}/, TokenType.TEMPLATE_EXPRESSION_END],
  [/\[/, TokenType.LEFT_SQUARE_BRACKET],
  [/\]/, TokenType.RIGHT_SQUARE_BRACKET],
  [/\w+/, TokenType.IDENTIFIER],
  [/[+-]/, TokenType.ADDITIVE_OPERATOR],
  [/[*/%]/, TokenType.MULTIPLICATIVE_OPERATOR],
  [/:/, TokenType.RANGE_OPERATOR],
  [/[=!]=/, TokenType.EQUALITY_OPERATOR],
  [/[<>]=?/, TokenType.RELATIONAL_OPERATOR],
  [/\|\||&&/, TokenType.LOGICAL_OPERATOR],
  [/\?\?/, TokenType.NULLISH_COALESCING_OPERATOR],
  [/!/, TokenType.UNARY_OPERATOR],
];

/** One pattern with a group for each rule; alternatives are tried in order, as the rules are. */
function combine(patterns: readonly RegExp[]): RegExp {
  return new RegExp(patterns.map((pattern) => `(${pattern.source})`).join("|"), "y");
}

const ANY_TOKEN = combine(Specs.map(([pattern]) => pattern));
const ANY_TOKEN_BUT_COMMENTS = combine(Specs.map(([pattern]) => (pattern === COMMENT ? /(?!)/ : pattern)));
const END_OF_TEMPLATE_TEXT = /\$\{|`/g;

/** Splits an expression into tokens. It never throws: where no rule matches, the rest of the input becomes one name. */
export class Tokenizer {
  private string = "";
  private cursor = 0;
  /** No comment ends after this offset. Skipping the search keeps many unclosed comments from taking quadratic time. */
  private lastCommentEnd = -1;
  private templateStringMode = false;
  /** The number of "${" that wait for their "}". */
  private templateStringDepth = 0;
  private allowWhiteSpace = false;

  reset(string: string, { isTemplateString = false, allowWhiteSpace = false }: TokenizerOptions = {}): void {
    this.string = string;
    this.cursor = 0;
    this.lastCommentEnd = string.lastIndexOf("*/");
    this.templateStringMode = isTemplateString;
    this.templateStringDepth = 0;
    this.allowWhiteSpace = allowWhiteSpace;
  }

  /** The next token, or null at the end of the input. */
  getNextToken(): Token | null {
    if (this.templateStringMode && this.cursor < this.string.length) {
      const token = this.readTemplateText();
      if (token !== null) return token;
    }
    while (this.cursor < this.string.length) {
      const rules = this.cursor < this.lastCommentEnd ? ANY_TOKEN : ANY_TOKEN_BUT_COMMENTS;
      rules.lastIndex = this.cursor;
      const match = rules.exec(this.string);
      if (match === null) return this.take(TokenType.IDENTIFIER, this.string.length);
      const [, type] = Specs[match.indexOf(match[0], 1) - 1];
      if (type === null || (type === TokenType.WHITESPACE && !this.allowWhiteSpace)) {
        this.cursor = rules.lastIndex;
      } else {
        return this.take(this.followTemplate(type), rules.lastIndex);
      }
    }
    return null;
  }

  /** Template text up to the next embedded expression, or that expression's start; null at the closing backtick. */
  private readTemplateText(): Token | null {
    END_OF_TEMPLATE_TEXT.lastIndex = this.cursor;
    const stop = END_OF_TEMPLATE_TEXT.exec(this.string);
    const end = stop?.index ?? this.string.length;
    if (end > this.cursor) return this.take(TokenType.TEMPLATE_STRING_LITERAL, end);
    if (stop?.[0] === "`") return null;
    this.templateStringMode = false;
    this.templateStringDepth++;
    return this.take(TokenType.TEMPLATE_EXPRESSION_START, end + 2);
  }

  /** Enters and leaves template text; its marks are names where they have nothing to open or close. */
  private followTemplate(type: TokenType): TokenType {
    switch (type) {
      case TokenType.TEMPLATE_STRING:
        this.templateStringMode = !this.templateStringMode;
        return type;
      case TokenType.TEMPLATE_EXPRESSION_START:
        return TokenType.IDENTIFIER;
      case TokenType.TEMPLATE_EXPRESSION_END:
        if (this.templateStringDepth === 0) return TokenType.IDENTIFIER;
        this.templateStringDepth--;
        this.templateStringMode = true;
        return type;
      default:
        return type;
    }
  }

  private take(type: TokenType, end: number): Token {
    const offset = this.cursor;
    this.cursor = end;
    return { type, value: this.string.slice(offset, end), offset };
  }
}
