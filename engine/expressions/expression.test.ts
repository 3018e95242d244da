/*
 * Checks how an `Expression` gets its value, errors and change signals from its input, through
 * interpreting, copying, renaming, a throwing evaluation and disposal. The tests share one
 * variable and one spy on `console.warn`, so a hook resets the spy before each test and another
 * restores the name afterwards. The visited marks of `ExpressionNode` are shared too, so tests
 * that evaluate directly free them before they end.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Expression } from "./expression";
import { ExpressionNode } from "./language/expressionNode";
import { readVariables } from "./testing/readVariables";
import { Variable } from "./variable";

const speed = new Variable({ name: "speed", input: "3" });
const warn = vi.spyOn(console, "warn");

const join = readVariables([speed]);

beforeEach(() => {
  // The reset also removes the silent implementation, so it is set again each time.
  warn.mockReset().mockImplementation(() => {});
});

afterEach(() => {
  speed.setName("speed");
});

function interpreted(input: string, fallbackValue?: number): Expression {
  const expression = join(new Expression({ input, fallbackValue }));
  expression.interpret();
  return expression;
}

it("has no value of its own until it is interpreted", () => {
  // No tree exists yet, so `value` gives the null fallback and `hasErrors` defaults to true.
  // Reading `errors` then creates the error node that supplies the message.
  const expression = new Expression({ input: "1+1" });
  expect([expression.value, expression.hasErrors, expression.errors]).toEqual([
    null,
    true,
    ["invalid Expression"],
  ]);
  expect(expression.interpret()).toBe(2);
  expect([expression.fallbackValue, expression.errors]).toEqual([2, []]);
});

it("returns the last good value that was read while the input is in error", () => {
  const expression = new Expression({ input: "1/0", fallbackValue: 5 });
  expect(expression.interpret()).toBe(5);
  expression.input = "7";
  // This read moves the fallback from 5 to 7. Without it, the input "(" below would give 5.
  expect(expression.value).toBe(7);
  expression.input = "(";
  expect(expression.value).toBe(7);
});

it("warns of the errors of an interpreted input, and names the input where the owner gives it", () => {
  interpreted("1/0 + u");
  interpreted("size < 100");
  expect(warn.mock.calls).toEqual([
    ['Semantic error: "Division by zero." in "1/0 + u"'],
    ['Semantic error: "Undefined" in "1/0 + u"'],
  ]);
  warn.mockClear();
  // Assigning `input` logs nothing itself, so the one warning comes from `isValid()`, which names
  // the owner's "size" instead of the text "u".
  const expression = new Expression({ input: "u", context: { originalInput: "size" } });
  expression.input = "u";
  expression.isValid();
  expect(warn.mock.calls).toEqual([["Error in 'size':Undefined"]]);
});

it("emits on every new input, and on every later evaluation without errors", () => {
  const expression = join(new Expression());
  const listener = vi.fn();
  expression.sigChange.connect(listener);
  // Each assignment emits once from `updateExpression()`, even for the failing "1/0" and the
  // repeated "speed". A new root is connected only after its first evaluation, so that adds no
  // second signal.
  for (const input of ["12", "1/0", "speed", "speed"]) expression.input = input;
  expect(listener.mock.calls).toEqual([[expression], [expression], [expression], [expression]]);
  // The last assignment freed the marks, so this call evaluates and emits. The next one finds the
  // root still marked and emits nothing: 4 + 1 = 5.
  expression.eval();
  expression.eval();
  expect(listener).toHaveBeenCalledTimes(5);
  ExpressionNode.freeVisitedNodes();
  expression.eval();
  expect(listener).toHaveBeenCalledTimes(6);
  ExpressionNode.freeVisitedNodes();
});

// The last column is the offset behind the number: the digit of " 5 " is at index 1, so it ends at
// 2. Its spaces fail `PLAIN_NUMBER`, so it is parsed at once, while the other rows stay plain
// numbers until `getExpressionTree()` is called.
it.each([
  ["12", "LITERAL", 2],
  ["007", "LITERAL", 3],
  ["-1.50", "UNARY", 5],
  [".5", "LITERAL", 2],
  [" 5 ", "LITERAL", 2],
])("gives the number %j the tree that the parser gives it", (input, type, end) => {
  const expression = interpreted(input);
  const listener = vi.fn();
  expression.sigChange.connect(listener);
  expression.copy(new Expression({ input: "speed" })); // the tree stays that of the former input
  expect([expression.value, expression.hasErrors]).toEqual([Number(input), false]);
  const tree = expression.getExpressionTree();
  expect([tree?.type, tree?.value, expression.end]).toEqual([type, Number(input), end]);
  expect(tree?.context).toEqual({ id: expression.databaseId, originalInput: input });
  expression.eval();
  expect(listener).toHaveBeenCalledTimes(1);
  // The fallback already holds the number from the read above, so the null below can only come
  // from the cleared tree.
  expression.invalidate();
  expect(expression.value).toBeNull();
  ExpressionNode.freeVisitedNodes();
});

it("copies and clones the input, to be interpreted anew", () => {
  const expression = interpreted("3");
  expect(expression.equals(interpreted("3"))).toBe(true);
  // Values are compared with `===`, and each evaluation makes a list of its own.
  expect(interpreted("[1, 2]").equals(interpreted("[1, 2]"))).toBe(false);
  expression.copy(interpreted("4"));
  expect([expression.input, expression.value, expression.interpret()]).toEqual(["4", 3, 4]);
  const clone = new Expression({
    input: "SELF() == SELF()",
    fallbackValue: 1,
    context: { self: speed },
  }).clone();
  expect([clone.input, clone.value, clone.context, clone.interpret()]).toEqual([
    "SELF() == SELF()",
    1,
    { self: speed },
    true,
  ]);
});

it("follows new names of what it reads", () => {
  const input = "speed /* m/s */ * 2 + u";
  const expression = interpreted(input);
  expect([expression.hasIdentifier("speed"), expression.hasUnknownIdentifier("u")]).toEqual([true, true]);
  expect(expression.getIdentifiers()).toEqual([
    { name: "speed", databaseId: speed.databaseId, type: "VARIABLE" },
  ]);
  // The text contains an "s", so the `includes` check lets it through, but no identifier has
  // exactly that name and nothing is replaced.
  expression.renameIdentifier("s", "x");
  expect(expression.input).toBe(input);
  expression.renameIdentifier("u", "v");
  speed.setName("pace");
  expression.renameIdentifier("speed", "pace");
  expect(expression.input).toBe("pace  * 2 + v");
});

it("keeps its former tree when an evaluation throws", () => {
  const expression = interpreted("speed + 1");
  const listener = vi.fn();
  expression.sigChange.connect(listener);
  const broken = { getName: () => "broken" } as Variable;
  Object.defineProperty(broken, "value", {
    get: () => {
      throw new Error("out of order");
    },
  });
  readVariables([broken])(expression);
  // The setter lets the error through, where `interpret()` would catch it. The throw comes before
  // the new tree is assigned, so the former one stays connected, and `finally` frees the marks for
  // the `eval()` below.
  expect(() => {
    expression.input = "1 + broken";
  }).toThrow("out of order");
  expect(expression.value).toBe(4);
  expect(listener).not.toHaveBeenCalled();
  expression.eval();
  expect(listener).toHaveBeenCalledTimes(1);
  ExpressionNode.freeVisitedNodes();
});

it("finds the node under a caret", () => {
  // LEN starts at offset 8, its parenthesis is at 11, its string starts at 12 and it ends at 17.
  // The whole call ends at 23.
  const expression = interpreted("LERP(1, LEN('ab'), 0.5)");
  const call = expression.getExpressionTree();
  const [, inner] = call?.getChildren() ?? [];
  expect(expression.getNodeByOffset(5)).toMatchObject({
    isArgs: true,
    isCall: false,
    argInfo: { idx: 0, callee: call },
  });
  expect(expression.getNodeByOffset(13)).toMatchObject({
    parent: inner,
    argInfo: { idx: 0, callee: inner, argInfo: { idx: 1, callee: call } },
  });
  expect(expression.getNodeByOffset(9)).toMatchObject({
    node: inner,
    isCall: true,
    argInfo: { idx: -1, callee: inner },
  });
  // Offset 17 is right behind LEN(...), so the node is the call around it, and 1 is the index of
  // LEN there. Behind the outermost call, at 23, no node is left to name.
  expect(expression.getNodeByOffset(17)).toMatchObject({
    node: call,
    parent: null,
    isCall: true,
    argInfo: { idx: 1 },
  });
  expect(expression.getNodeByOffset(23)).toMatchObject({ node: null, isCall: true, isArgs: false });
  expect(expression.getNodeByOffset(24)).toBeNull();
});

it("falls silent when disposed", () => {
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  const expression = interpreted("speed + 1", 9);
  expression.sigChange.connect(() => expect.unreachable());
  const tree = expression.getExpressionTree();
  expression.dispose();
  tree?.eval();
  ExpressionNode.freeVisitedNodes();
  expect(expression.errors).toEqual(["Internal Error: Expression was already disposed."]);
  // The 4 is the fallback, which replaced the 9 when `interpret()` read the value.
  expect([expression.hasErrors, expression.value, expression.eval()]).toEqual([true, 4, 4]);
  expect(expression.getNodeByOffset(0)).toBeNull();
  expect(log).toHaveBeenCalledWith("it cant be done for some reason now.");
  expect(expression.isDisposed).toBe(true);
  log.mockRestore();
});

it("lets its interpretation be replaced for every kind of expression", () => {
  const original = Expression.prototype.interpret;
  // This works only while `interpret` is a method on the prototype; a function assigned per
  // instance would hide the replacement. The unknown "u" has no fallback, so the original returns
  // null.
  Expression.prototype.interpret = function (this: Expression) {
    return original.call(this) ?? "replaced";
  };
  expect(new Expression({ input: "u" }).interpret()).toBe("replaced");
  Expression.prototype.interpret = original;
});
