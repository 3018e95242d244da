// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the language has template strings of its own

import { expect, it } from "vitest";
import { Tokenizer, type TokenizerOptions } from "./tokenizer";

/**
 * Drains a new Tokenizer until it gives null. Offsets make skipped blanks and comments show as
 * gaps, and a value may hold blanks itself: "2 IDENTIFIER = 1" is one token with the value "= 1".
 */
function tokenize(text: string, options?: TokenizerOptions): string[] {
  const tokenizer = new Tokenizer();
  tokenizer.reset(text, options);
  const tokens: string[] = [];
  for (let token = tokenizer.getNextToken(); token !== null; token = tokenizer.getNextToken()) {
    tokens.push(`${token.offset} ${token.type} ${token.value}`);
  }
  return tokens;
}

it.each<[string, string[]]>([
  ["", []],
  [" \n\u00a0", []],
  ["  1 /* note */ + x", ["2 NUMERIC_LITERAL 1", "15 ADDITIVE_OPERATOR +", "17 IDENTIFIER x"]],
  ["5.", ["0 NUMERIC_LITERAL 5", "1 IDENTIFIER ."]],
  [".5", ["0 NUMERIC_LITERAL .5"]],
  ["1.2.3", ["0 NUMERIC_LITERAL 1.2", "3 NUMERIC_LITERAL .3"]],
  ["1abc", ["0 NUMERIC_LITERAL 1", "1 IDENTIFIER abc"]],
  ["1true", ["0 NUMERIC_LITERAL 1", "1 BOOLEAN_LITERAL true"]],
  ["trueValue X1 x", ["0 IDENTIFIER trueValue", "10 IDENTIFIER X1", "13 IDENTIFIER x"]],
  ["X+Y", ["0 NUMERIC_LITERAL X", "1 ADDITIVE_OPERATOR +", "2 NUMERIC_LITERAL Y"]],
  ["#A1B2C3D", ["0 COLOR_LITERAL #A1B2C3", "7 IDENTIFIER D"]],
  ["#A1B2C", ["0 IDENTIFIER #A1B2C"]],
  ["a = 1", ["0 IDENTIFIER a", "2 IDENTIFIER = 1"]],
  [`"it's"'`, [`0 STRING_LITERAL "it's"`, "6 IDENTIFIER '"]],
  ["a}${", ["0 IDENTIFIER a", "1 IDENTIFIER }", "2 IDENTIFIER ${"]],
  [
    "1 /* 2",
    [
      "0 NUMERIC_LITERAL 1",
      "2 MULTIPLICATIVE_OPERATOR /",
      "3 MULTIPLICATIVE_OPERATOR *",
      "5 NUMERIC_LITERAL 2",
    ],
  ],
  [
    "/*/ 1 */2/*/",
    [
      "8 NUMERIC_LITERAL 2",
      "9 MULTIPLICATIVE_OPERATOR /",
      "10 MULTIPLICATIVE_OPERATOR *",
      "11 MULTIPLICATIVE_OPERATOR /",
    ],
  ],
  ["'😀' a", ["0 STRING_LITERAL '😀'", "5 IDENTIFIER a"]],
  [
    "!a!=b<=c",
    [
      "0 UNARY_OPERATOR !",
      "1 IDENTIFIER a",
      "2 EQUALITY_OPERATOR !=",
      "4 IDENTIFIER b",
      "5 RELATIONAL_OPERATOR <=",
      "7 IDENTIFIER c",
    ],
  ],
  [
    "a??b||c&&d:e",
    [
      "0 IDENTIFIER a",
      "1 NULLISH_COALESCING_OPERATOR ??",
      "3 IDENTIFIER b",
      "4 LOGICAL_OPERATOR ||",
      "6 IDENTIFIER c",
      "7 LOGICAL_OPERATOR &&",
      "9 IDENTIFIER d",
      "10 RANGE_OPERATOR :",
      "11 IDENTIFIER e",
    ],
  ],
])("cuts %j", (text, tokens) => {
  expect(tokenize(text)).toEqual(tokens);
});

it("follows template strings into one another", () => {
  // Offsets are cut off here. The first "}" lowers the depth from 2 to 1 and returns to the inner
  // string's text, so the next backtick closes that string instead of opening another.
  expect(tokenize("`a${`b${c}`}`").map((token) => token.split(" ").slice(1).join(" "))).toEqual([
    "TEMPLATE_STRING `",
    "TEMPLATE_STRING_LITERAL a",
    "TEMPLATE_EXPRESSION_START ${",
    "TEMPLATE_STRING `",
    "TEMPLATE_STRING_LITERAL b",
    "TEMPLATE_EXPRESSION_START ${",
    "IDENTIFIER c",
    "TEMPLATE_EXPRESSION_END }",
    "TEMPLATE_STRING `",
    "TEMPLATE_EXPRESSION_END }",
    "TEMPLATE_STRING `",
  ]);
  // Text mode is on from the start, so no backtick is needed and the blank after "Size:" stays in
  // the literal.
  expect(tokenize("Size: ${w}cm", { isTemplateString: true })).toEqual([
    "0 TEMPLATE_STRING_LITERAL Size: ",
    "6 TEMPLATE_EXPRESSION_START ${",
    "8 IDENTIFIER w",
    "9 TEMPLATE_EXPRESSION_END }",
    "10 TEMPLATE_STRING_LITERAL cm",
  ]);
});

it("returns blanks when asked to, but never comments", () => {
  // The comment fills offsets 3 to 9; the blanks around it stay separate tokens.
  expect(tokenize(" 1 /* c */ ", { allowWhiteSpace: true })).toEqual([
    "0 WHITESPACE  ",
    "1 NUMERIC_LITERAL 1",
    "2 WHITESPACE  ",
    "10 WHITESPACE  ",
  ]);
});

it("takes time in step with the length of a hostile input", { timeout: 30_000 }, () => {
  expect(tokenize("1/*,".repeat(200_000))).toHaveLength(800_000);
  // Four tokens per repeat plus the two outer backticks make 400,002.
  expect(tokenize(`\`${"a${1}".repeat(100_000)}\``)).toHaveLength(400_002);
});
