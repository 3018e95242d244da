// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the language has template strings of its own

import { expect, it, vi } from "vitest";
import { type AstNode, Parser } from "./parser";
import { Tokenizer } from "./tokenizer";

/**
 * Shared by all the tests, so parse() has to reset what an earlier input left behind, including
 * one that threw.
 */
const parser = new Parser(new Tokenizer());

/** The tree in one line, each node with its span where asked for. */
function print(node: AstNode, spans = false): string {
  const list = (nodes: readonly AstNode[]) => nodes.map((child) => print(child, spans)).join(" ");
  const write = () => {
    switch (node.type) {
      case "BINARY":
        return `(${list([node.left])} ${node.operator} ${list([node.right])})`;
      case "UNARY":
        return `(${node.operator}${list([node.operand])})`;
      case "CALL":
        return `${list([node.callee])}(${list(node.args)})`;
      case "INDEX":
        return `${list([node.object])}[${list([node.index])}]`;
      case "ARRAY":
        return `[${list(node.elements)}]`;
      case "TEMPLATE_STRING":
        return `\`${list(node.parts)}\``;
      case "IDENTIFIER":
        return node.name;
      case "ERROR":
        return `?${node.chunk}?`;
      default:
        return JSON.stringify(node.value);
    }
  };
  return spans ? `${write()}@${node.start}-${node.end}` : write();
}

// Some results follow from the grammar's levels: || and && share one, so they group from the left.
// Calls are read before indexes, which leaves the (1) of a[0](1) unread. X to W become 0 to 3.
it.each([
  ["1 + 2 * 3", "(1 + (2 * 3))"],
  ["a - b - c", "((a - b) - c)"],
  ["a || b && c", "((a || b) && c)"],
  ["a ?? b || c", "(a ?? (b || c))"],
  ["1 + 2 : 3 + 4 < 5", "(((1 + 2) : (3 + 4)) < 5)"],
  ["!a == b", "((!a) == b)"],
  ["-2 * 3 + - -x", "(((-2) * 3) + (-(-x)))"],
  ["a[1][2]", "a[1][2]"],
  ["f(1)[0]", "f(1)[0]"],
  ["a[0](1)", "a[0]"],
  ["1 2", "1"],
  ["a = 1", "a"],
  ["007", "7"],
  ["[X, Y, Z, W]", "[0 1 2 3]"],
  ["#FF8000", `[1,${128 / 255},0]`],
  [`'a"b' + "c"`, '("a\\"b" + "c")'],
  ["`a${1 + 2}b`", '`"a" (1 + 2) "b"`'],
  ["``", "``"],
])("groups %s", (text, tree) => {
  expect(print(parser.parse(text))).toBe(tree);
});

// Brackets around an expression add nothing to its span, so (1 + 2) starts at 1. An index node has
// the span of its index alone, and a list ends at the offset of its closing bracket, while a call
// ends after it.
it.each([
  ["(1 + 2) * 3", "((1@1-2 + 2@5-6)@1-6 * 3@10-11)@1-11"],
  ["-5", "(-5@1-2)@0-2"],
  ["pos[X]", "pos@0-3[0@4-5]@4-5"],
  ["f(1)(2)", "f@0-1(2@5-6)@0-7"],
  ["[1, 2]", "[1@1-2 2@4-5]@0-5"],
  ["f()", "f@0-1()@0-3"],
  ["1 + )", "(1@0-1 + ?)?@3-5)@0-5"],
  ["`a${b}`", '`"a"@1-2 b@4-5`@0-6'],
])("spans %s", (text, tree) => {
  expect(print(parser.parse(text), true)).toBe(tree);
});

it("ends what is unfinished at the end of the input, with a warning for each missing token", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // The placeholder starts after the last token and is one character long, so it reaches past the
  // input.
  expect(print(parser.parse("1 +"), true)).toBe("(1@0-1 + ??@3-4)@0-4");
  expect(print(parser.parse("f("), true)).toBe("f@0-1(??@2-3)@0-2");
  expect(print(parser.parse("f(1"), true)).toBe("f@0-1(1@2-3)@0-3");
  expect(print(parser.parse("a[1"))).toBe("a[1]");
  // Drops the warnings of the inputs above, so that only those for "(" are compared.
  warn.mockClear();
  expect(print(parser.parse("("))).toBe("??");
  expect(warn.mock.calls).toEqual([
    ['Unexpected end of input: expected "null"'],
    ['Unexpected end of input: expected "RIGHT_PARENTHESIS"'],
  ]);
  warn.mockRestore();
});

// In f(1,,2) the second comma is consumed as a missing operand, so the error names the 2 after it.
// An open list throws, unlike an open bracket, because its end is read from the closing token.
it.each([
  ["(1 2)", 'Unexpected token: "2", expected: RIGHT_PARENTHESIS, received: NUMERIC_LITERAL'],
  ["f(1,,2)", 'Unexpected token: "2", expected: RIGHT_PARENTHESIS, received: NUMERIC_LITERAL'],
  ["`${}`", "TEMPLATE_EXPRESSION_END"],
  ["", "begin"],
  [" /* only */ ", "begin"],
  [")", "begin"],
  ["* 2", "begin"],
  ["[1, 2", "end of input"],
  ["`a", "end of input"],
])("refuses %j", (text, message) => {
  expect(() => parser.parse(text)).toThrow(message);
  // The same parser must work again after a failure.
  expect(print(parser.parse("1"))).toBe("1");
});

// The count in unaryExpression() stops the first four during parsing. Indexes are read in a loop,
// so isTooDeep() finds them in the finished tree.
it.each([
  ["brackets", "(".repeat(100_000)],
  ["signs", `${"-".repeat(100_000)}1`],
  ["lists", "[".repeat(100_000)],
  ["templates", "`${".repeat(100_000)],
  ["indexes", `a${"[0]".repeat(100_000)}`],
])("refuses endless %s", (_, text) => {
  expect(() => parser.parse(text)).toThrow("levels deep");
});

it("parses what is long without being deep", () => {
  expect(parser.parse(`[${"1,".repeat(100_000)}1]`).type).toBe("ARRAY");
  // A chain of 100,000 left operands, which flattenRow() turns into a single level.
  expect(parser.parse(`1${"+1".repeat(100_000)}`).type).toBe("BINARY");
});
