/*
 * Checks the choice of a free name: numbering, comparison in stored form, and speed on long names.
 */
import { expect, it } from "vitest";
import { nextAvailableName } from "./nextAvailableName";

it.each([
  ["Box", ["Ball"], "Box"],
  ["Box", ["Box"], "Box 1"],
  ["Box", ["Box", "Box 1"], "Box 2"],
  ["Light 7", ["Light 7"], "Light 8"],
  ["Box3", ["Box3"], "Box 3"],
  ["Model 3 copy 2", ["Model 3 copy 2"], "Model 3 copy 3"],
  ["A 99999999999999999999", ["A 99999999999999999999"], "A 100000000000000000000"],
])("names a new %s beside %o", (name, taken, expected) => {
  expect(nextAvailableName(name, new Set(taken))).toBe(expected);
});

// "variable 1" is looked up as "variable_1", the form the owner keeps, and is returned in that
// form.
it("compares names in the form in which they are stored", () => {
  const identifier = (name: string) => name.replace(/[^A-Za-z0-9]+/g, "_");
  expect(nextAvailableName("variable", new Set(["variable"]), 1, identifier)).toBe("variable_1");
  expect(nextAvailableName("a", new Set(["same"]), 1, () => "same")).toBe("same1");
});

it("reads a name of any length at once", () => {
  // The digits don't end the name, so no number is split off. A search that restarted at each of
  // the 200,000 digits would take quadratic time.
  const name = `${"0".repeat(200_000)}a`;
  const start = performance.now();
  expect(nextAvailableName(name, new Set([name]))).toBe(`${name} 1`);
  expect(performance.now() - start).toBeLessThan(1000);
});
