/*
 * Runs tables of inputs through four pure helpers that compare values, read typed numbers, print
 * numbers and pick free names. No state passes between the cases, so each row stands alone.
 */
import { expect, it } from "vitest";
import { deepEquals, nextAvailableName, numberToString, parseMathString } from "./utils";

// Null is read as an object without keys, so it equals `{}` at the top and inside an array. The
// two `undefined` rows need the key counts and the own-key check: the values alone would compare
// as equal.
it.each([
  [[1, 2], { 0: 1, 1: 2 }, true],
  [{ a: 1 }, { a: 1, b: undefined }, false],
  [{ a: undefined }, { b: undefined }, false],
  [null, {}, true],
  [{ a: [{}] }, { a: [null] }, true],
  [1, "1", false],
  [Number.NaN, Number.NaN, false],
])("compares %o with %o by content", (a, b, expected) => {
  expect(deepEquals(a, b)).toBe(expected);
});

// A percentage is replaced inside the text before parsing, so "5%5" turns into "0.05" followed by
// "5" and reads as 0.055.
it.each([
  ["50 %", 0.5],
  ["1 000", 1000],
  ["-20%", -0.2],
  ["3px", 3],
  ["5%5", 0.055],
  [".5%", 0.005],
  ["1e3", 1000],
  ["abc", Number.NaN],
  ["Infinity", Number.NaN],
  ["", Number.NaN],
])("reads the typed number %s", (text, number) => {
  expect(parseMathString(text)).toBe(number);
});

it("shows numbers without idle fractions", () => {
  expect([2.0000001, 3.999999999, 2.5, 3.99, -0.0000001].map((num) => numberToString(num))).toEqual([
    "2",
    "4",
    "2.50",
    "3.99",
    "0",
  ]);
  expect(numberToString(1 / 3, 3)).toBe("0.333");
});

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

it("compares names in the form in which they are stored", () => {
  const identifier = (name: string) => name.replace(/[^A-Za-z0-9]+/g, "_");
  expect(nextAvailableName("variable", new Set(["variable"]), 1, identifier)).toBe("variable_1");
  // When every candidate is stored as "same", counting up can't find a free name; the loop notices
  // the repeated form and appends 1.
  expect(nextAvailableName("a", new Set(["same"]), 1, () => "same")).toBe("same1");
});
