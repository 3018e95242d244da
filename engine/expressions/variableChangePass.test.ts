/*
 * Runs the pass over real expressions and checks the values they end with, the order in which
 * variables signal, and the work that one change costs. `add` wires each variable as the pass
 * needs it: a value change calls `pass.run`, which starts a pass or, inside a running one, only
 * notes the variable. Expressions made with `join` alone belong to no variable, so the pass
 * evaluates them but goes no further from them.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { Expression } from "./expression";
import { readVariables } from "./testing/readVariables";
import { Variable, VariableChangeType } from "./variable";
import { VariableChangePass } from "./variableChangePass";

const variables: Variable[] = [];
const join = readVariables(variables);
const pass = new VariableChangePass(() => variables);
let emitted: string[] = [];

beforeEach(() => {
  // Emptied in place, since `join` and the pass were set up with this very array.
  variables.length = 0;
  emitted = [];
});

/** Adds a variable and follows it as a viewer does. */
function add(name: string, input: string): Variable {
  const variable = new Variable({ name, input });
  variables.push(variable);
  // Comes before the listener is connected, so the first value is neither recorded nor starts a
  // pass.
  join(variable.expression).interpret();
  variable.sigChange.connect(({ type }) => {
    if (type !== VariableChangeType.VALUE_CHANGE) return;
    emitted.push(name);
    pass.run(variable);
  });
  return variable;
}

it("reads a variable only after those it depends on", () => {
  const a = add("a", "1");
  const b = add("b", "2");
  const x = join(new Expression({ input: "a + b" }));
  const sum = add("sum", "a + b");
  const last = add("last", "sum * 2");
  x.interpret();
  b.input = "a + 1";
  // `x` and `sum` also read `a` directly. With the old `b` of 2 they would be 12, so they must be
  // evaluated again once `b` is 11.
  a.input = "10";
  expect([b.value, x.value, sum.value, last.value]).toEqual([11, 21, 21, 42]);
});

it("evaluates each variable of a chain once for each that it reads", () => {
  add("v0", "1");
  // Following both readings separately would double the paths at every step, to 2 ** 15 at the
  // last variable.
  for (let i = 1; i <= 15; i++) add(`v${i}`, `v${i - 1} + v${i - 1}`);
  emitted = [];
  variables[0].input = "2";
  expect(variables[15].value).toBe(2 ** 16);
  expect(emitted).toEqual(variables.map((variable) => variable.getName()));
});

it("ends where variables depend on one another in a circle", () => {
  const c = add("c", "1");
  const d = add("d", "c + 1");
  // `c` becomes 3, which makes `d` 4, which makes `c` 5. There the circle closes, and `d` is not
  // evaluated again.
  c.input = "d + 1";
  expect([c.value, d.value]).toEqual([5, 4]);
  const a = add("a", "1");
  const b = add("b", "a + a");
  a.input = "b + b";
  expect([a.value, b.value].every(Number.isFinite)).toBe(true);
});

it("goes through chains of any length", () => {
  add("v0", "1");
  // A nested call per variable could exhaust the stack here. The pass keeps its path in an array
  // instead.
  for (let i = 1; i < 5000; i++) add(`v${i}`, `v${i - 1} + 1`);
  variables[0].input = "2";
  expect(variables[4999].value).toBe(5001);
});

it("evaluates sums of any length", () => {
  const a = add("a", "1");
  const sum = join(new Expression({ input: `a${" + a - 1".repeat(50_000)}` }));
  sum.interpret();
  a.input = "2";
  expect(sum.value).toBe(50_002);
});

it("passes on what a listener changes meanwhile", () => {
  const a = add("a", "1");
  const other = add("other", "0");
  add("both", "a + other");
  const reader = join(new Expression({ input: "both + 1" }));
  const trigger = join(new Expression({ input: "a" }));
  reader.interpret();
  trigger.interpret();
  trigger.sigChange.connect(() => {
    other.input = trigger.value;
  });
  // The listener sets `other` while `trigger` is being evaluated, so `other` gets a walk of its
  // own after that of `a`. Then `both` is 5 + 5 and `reader` 11.
  a.input = "5";
  expect(reader.value).toBe(11);
});

it("evaluates no replaced formulas and none of the variable itself", () => {
  const a = add("a", "1");
  const expression = join(new Expression({ input: "a" }));
  let count = 0;
  expression.sigChange.connect(() => count++);
  for (let i = 0; i < 3; i++) expression.interpret();
  count = 0;
  a.input = "a + 1";
  expect([a.value, expression.value, count]).toEqual([2, 2, 1]);
  expression.input = "4";
  count = 0;
  a.input = "7";
  expect([expression.value, count]).toEqual([4, 0]);
});

it("forgets former readings without waiting for a change", () => {
  const a = add("a", "1");
  const expression = join(new Expression({ input: "a + a" }));
  for (let i = 0; i < 10_000; i++) expression.interpret();
  const deref = vi.spyOn(WeakRef.prototype, "deref");
  a.input = "2";
  // The loop made 20,000 readings. Looking through all of them would far exceed the limit. The
  // count is taken before `mockRestore`, which clears the recorded calls.
  const count = deref.mock.calls.length;
  deref.mockRestore();
  expect([expression.value, count < 200]).toEqual([4, true]);
});

it("goes on after an evaluation that throws", () => {
  const a = add("a", "1");
  const expression = join(new Expression({ input: "a" }));
  expression.interpret();
  const fail = () => {
    throw new Error("listener");
  };
  expression.sigChange.connect(fail);
  expect(() => {
    a.input = "2";
  }).toThrow("listener");
  expression.sigChange.disconnect(fail);
  // Works only if the failed pass has reset its state. Otherwise this change would merely be noted
  // for a pass that no longer runs.
  a.input = "3";
  expect(expression.value).toBe(3);
});

it("follows a variable that a listener sets during the pass, but not for ever", () => {
  const a = add("a", "1");
  const b = add("b", "a * 2");
  b.sigChange.connect(() => {
    if (Number(b.value) > 20) a.input = "5";
  });
  a.input = "50";
  expect([a.value, b.value]).toEqual([5, 10]);

  const count = add("count", "0");
  const next = add("next", "count + 1");
  next.sigChange.connect(() => {
    count.input = String(next.value);
  });
  // Each walk raises `count` by one and asks for another, until the limit of walks per variable
  // ends it near 100.
  count.input = "1";
  expect(count.value).toBeLessThan(1000);
});

it.each([
  ["lists", (name: string) => `[${name}, ${name}]`],
  ["strings", (name: string) => `${name} + ${name}`],
  ["templates", (name: string) => `\`\${${name}}\${${name}}\``],
  ["lookups", (name: string) => `GET(['${name}', '${name}'], 'value')`],
])("stops %s that double from one variable to the next", (_, double) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  add("v0", "'ab'");
  for (let i = 1; i <= 40; i++) add(`v${i}`, double(`v${i - 1}`));
  expect(variables.flatMap(({ expression }) => expression.errors)).toContain("The value is too large.");
  expect(String(variables[3].value).replaceAll(",", "")).toBe("ab".repeat(8));
});
