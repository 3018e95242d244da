/*
 * Turns a picked suggestion into the new expression text and the caret position in it. The tokens
 * are first split around the caret, without the word that is being replaced. The kind of the
 * suggestion then decides what is added: index brackets, call parentheses or missing argument
 * separators. The caret is counted from the end of the inserted text and moved by a shift.
 */
import { type Token, TokenType } from "../../expressions/language/tokenizer";
import type { Lint, LintArgument } from "./lintData";

export interface LintChoice {
  /** The label of the chosen suggestion. */
  readonly activeItem: string;
  readonly tokens: readonly Token[];
  readonly caretOffset: number;
  /** Where the word under the caret starts. */
  readonly startOffset: number;
  readonly data: Lint;
}

export interface LintOutput {
  readonly output: string;
  readonly caretPos: number;
}

type Piece = Pick<Token, "type" | "value">;

const WORDS: readonly TokenType[] = [
  TokenType.IDENTIFIER,
  TokenType.STRING_LITERAL,
  TokenType.BOOLEAN_LITERAL,
];
const CLOSE: Piece = { type: TokenType.RIGHT_PARENTHESIS, value: ")" };
const COMMA: Piece = { type: TokenType.COMMA, value: "," };

const join = (pieces: readonly Piece[]) => pieces.map(({ value }) => value).join("");

/** The number of parentheses left open. */
export function getParenthesisPairSum(tokens: readonly Token[]): number {
  // The difference is negative when there are more closing parentheses than opening ones.
  const count = (wanted: TokenType) => tokens.filter(({ type }) => type === wanted).length;
  return count(TokenType.LEFT_PARENTHESIS) - count(TokenType.RIGHT_PARENTHESIS);
}

function splitAtCaret({ tokens, caretOffset, startOffset }: LintChoice) {
  const before: Piece[] = [];
  const after: Piece[] = [];
  let replacesWord = false;
  let caretShift = 0;
  for (const token of tokens) {
    // This test comes first, since a word that ends at the caret would otherwise be kept in
    // `before` and stand next to its replacement.
    if (token.offset === startOffset && WORDS.includes(token.type)) {
      replacesWord = true;
    } else if (token.offset + token.value.length <= caretOffset) {
      before.push(token);
    } else if (after.length === 0 && token.type === TokenType.STRING_LITERAL && endsInOpenIndex(before)) {
      // The caret is in `table["..."]`: the table is replaced and its index kept.
      after.push(before.splice(-2)[1], token);
      replacesWord = true;
      // The kept `["` now follows the inserted name, so the caret has to move two characters to
      // the right to be inside the string again.
      caretShift += 2;
    } else {
      after.push(token);
    }
  }
  return { before, after, replacesWord, caretShift };
}

/**
 * Both pieces must be there, so the caller can take two off the end. With fewer pieces the result
 * is false.
 */
function endsInOpenIndex(pieces: readonly Piece[]): boolean {
  return (
    pieces.at(-1)?.type === TokenType.LEFT_SQUARE_BRACKET && pieces.at(-2)?.type === TokenType.IDENTIFIER
  );
}

/** Inserts the separators that the arguments around the caret lack. Returns the number of pieces up to the last one. */
function completeArguments(after: Piece[], innermost: LintArgument): number {
  let end = 0;
  for (let argument: LintArgument | undefined = innermost; argument; argument = argument.arg) {
    const separator = argument.final ? CLOSE : COMMA;
    // The search starts behind the previous separator, so that each call gets its own. For two
    // nested final arguments followed by a single `)`, the inner call takes that one and a second
    // is inserted for the outer call, which gives an end of 2.
    const found = after.findIndex(({ type }, i) => i >= end && type === separator.type);
    if (found < 0) after.splice(end, 0, separator);
    end = Math.max(found, end) + 1;
  }
  return end;
}

/** Returns the new input and the caret after the user has picked a suggestion. */
export function getLintOutput(choice: LintChoice): LintOutput {
  const { activeItem, tokens, data } = choice;
  const { before, after, replacesWord, caretShift } = splitAtCaret(choice);
  // Undefined for an item that is not among the suggestions; its text is then inserted without any
  // addition.
  const kind = data.refs.find(({ label }) => label === activeItem)?.type;
  let inserted = activeItem;
  let shift = caretShift;

  if (kind === "dataset" && (after.length === 0 || !replacesWord)) {
    inserted += '[""]';
    // Puts the caret between the quotes: `t[""]` has 5 characters, and the caret goes to 3.
    shift -= 2;
  } else if (
    kind === "function" &&
    (after.length === 0 || (getParenthesisPairSum(tokens) === 0 && !replacesWord))
  ) {
    inserted += "()";
    // Puts the caret between the parentheses. Picking `sin` for `si` in `1+si` gives `1+sin()`
    // with the caret at 7 - 1 = 6.
    shift -= 1;
  } else if (kind === "string") {
    // The picked string replaces a literal next to the caret, and the one before it has
    // precedence.
    if (before.at(-1)?.type === TokenType.STRING_LITERAL) before.pop();
    else if (after[0]?.type === TokenType.STRING_LITERAL) after.shift();
    if (data.type === "contextual" && data.arg) {
      const end = completeArguments(after, data.arg);
      // Moves the caret past the separators, to where the next argument or the text after the call
      // begins.
      shift += join(after.slice(0, end)).length;
    }
  }
  const head = join(before) + inserted;
  return { output: head + join(after), caretPos: head.length + shift };
}
