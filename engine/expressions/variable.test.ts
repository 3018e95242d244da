/*
 * Checks the events, number handling and state fields of Variable, which wraps an Expression and
 * passes its changes on.
 */
import { expect, it, vi } from "vitest";
import { Variable } from "./variable";

it("has its value at once and emits later ones before the input", () => {
  const variable = new Variable({ name: "a", input: "2 + 3", instanceId: null });
  expect([variable.value, variable.instanceId, variable.context.self]).toEqual([5, null, variable]);
  const listener = vi.fn();
  variable.sigChange.connect(({ type, data }) => listener(type, data));
  // The expression emits inside the setter, so VALUE_CHANGE comes before INPUT. Equal names and
  // unchanged results are emitted too.
  variable.input = 7;
  variable.setName("a");
  variable.interpret();
  expect(listener.mock.calls).toEqual([
    ["VALUE_CHANGE", 7],
    ["INPUT", 7],
    ["NAME", { oldName: "a", newName: "a" }],
    ["VALUE_CHANGE", 7],
  ]);
});

// The first value is about -5.55e-17. Unlike a cached number in TypedExpression, it isn't rounded
// to 0, and 1e21 isn't refused.
it.each([0.3 - 0.1 * 3, 1e-7, -2.5, 1e21])("takes the number %d for what it is", (value) => {
  const variable = new Variable({ name: "price" });
  variable.input = value;
  expect(variable.value).toBe(value);
});

it("offers its input and value to states and formulas", () => {
  const variable = new Variable({ name: "a", input: "1 + 1" });
  expect(variable.getCurrentStatePairs()).toEqual([["input", "1 + 1"]]);
  expect(variable.getCurrentStatePairs(true)).toEqual([]);
  variable.setStateField("input", "3 * 3");
  // An unknown state field is ignored on writing and null on reading, whereas an unknown
  // derivation key throws.
  variable.setStateField("visibility", "4");
  expect([variable.getStateField("input"), variable.getStateField("visibility")]).toEqual(["3 * 3", null]);
  expect([variable.deriveValueForExpression("input"), variable.deriveValueForExpression("value")]).toEqual([
    "3 * 3",
    9,
  ]);
  expect(() => variable.deriveValueForExpression("name")).toThrow("Unknown property on 'Variable'");
});
