// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the language has template strings of its own
import { expect, it } from "vitest";
import { Expression } from "./expression";
import { toTextLiteral, unwrapTemplateExp, wrapTemplateExp } from "./expressionText";

it.each([
  ["", "``"],
  ["`a`", "``a``"],
  ["Price: ${price} EUR", "`Price: ${price} EUR`"],
])("wraps %o as %o, and unwraps it again", (text, wrapped) => {
  expect([wrapTemplateExp(text), unwrapTemplateExp(wrapped)]).toEqual([wrapped, text]);
});

// A lone backtick both starts and ends the string, so `slice(1, -1)` leaves nothing of it.
it.each([
  ["`", ""],
  ["`a", "`a"],
  ["a`", "a`"],
  [undefined, undefined],
])("unwraps %o as %o", (text, unwrapped) => {
  expect(unwrapTemplateExp(text)).toBe(unwrapped);
});

it.each([
  "",
  "plain",
  'say "hi"',
  "`code`",
  '" + 1 + "',
  '"${1 + 1}"',
  '"`${`"`}`',
  '$"${"$`${{}}',
  "a\n'b'\t\"c\" /* d */",
])("quotes the string %o so that it evaluates to itself", (text) => {
  // Text without a double quote is put between two of them. Other text becomes a template string,
  // where backticks and "${" are rewritten as small expressions, so they neither end the string
  // nor open an expression.
  const expression = new Expression({ input: toTextLiteral(text) });
  expect([expression.interpret(), expression.errors]).toEqual([text, []]);
});
