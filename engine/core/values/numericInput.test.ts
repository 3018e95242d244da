/*
 * Checks both directions between text and numbers: parsing what a user typed, printing for
 * display, and turning stored inputs into expression text without exponents.
 */
import { expect, it } from "vitest";
import {
  isPoisonedNumericExpressionInput,
  numberToString,
  parseMathString,
  sanitizeNumericExpressionInput,
} from "./numericInput";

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

// The last number rounds to negative zero, which prints as "0" without a sign.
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

// For -1.25e-7 the digits are "125" and the decimal point lies six places before them, which gives
// six zeros after "0.". Negative zero isn't below zero, so "-0e5" loses its sign.
it.each([
  [null, "0"],
  [undefined, "0"],
  ["", ""],
  [12.5, "12.5"],
  ["width / 2", "width / 2"],
  ["1e3", "1000"],
  [1e21, "1000000000000000000000"],
  [-1.25e-7, "-0.000000125"],
  ["12.34e1", "123.4"],
  ["-0e5", "0"],
])("writes the input %s as %s", (input, text) => {
  expect(sanitizeNumericExpressionInput(input)).toBe(text);
  expect(isPoisonedNumericExpressionInput(text)).toBe(false);
});

it.each([Number.NaN, Number.NEGATIVE_INFINITY, "null", " undefined ", "1e+21", "1e9999", "size <\n100"])(
  "refuses to read %s as a number's expression",
  (input) => {
    expect(isPoisonedNumericExpressionInput(String(input))).toBe(true);
  },
);
