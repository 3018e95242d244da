/*
 * Exercises float comparison and rounding, the one-sided comparison of records, the listing of
 * differing key paths, and the conversion of stored inputs to expression text. Records are
 * compared by content, while blobs and library objects count as equal only when they are the same
 * instance.
 */
import { expect, it } from "vitest";
import { LibraryObject } from "./libraryObject";
import {
  differsInKeys,
  equals,
  equalsFloat,
  isPoisonedNumericExpressionInput,
  roundToDecimals,
  sanitizeNumericExpressionInput,
  shallowCopy,
} from "./valueHelpers";

// A difference of exactly 1e-5 is already too large. With one decimal, 1.005 becomes 10.05, then
// 10, then 1, while 0.25 becomes 2.5, then 3, then 0.3.
it("compares floats strictly below the tolerance and rounds halves upwards", () => {
  expect([equalsFloat(0.1 + 0.2, 0.3), equalsFloat(0, 1e-5)]).toEqual([true, false]);
  expect([roundToDecimals(-2.5), roundToDecimals(1.005, 1), roundToDecimals(0.25, 1)]).toEqual([-2, 1, 0.3]);
});

/**
 * Both sides of a row share this instance, since another blob with the same content is unequal.
 */
const blob = new Blob(["a"]);
const object = new LibraryObject("a", null);

it.each([
  [{ x: 1 }, { x: 1, y: 2 }, true],
  [{ x: 1, y: 2 }, { x: 1 }, false],
  [{ x: [1, { y: blob }] }, { x: [1, { y: blob }] }, true],
  [{ x: blob }, { x: new Blob(["a"]) }, false],
  [new ArrayBuffer(1), new ArrayBuffer(1), false],
  [object, new LibraryObject("a", null), false],
  [Number.NaN, Number.NaN, false],
  [{}, null, false],
])("compares %o with %o by the keys of the first", (a, b, expected) => {
  expect(equals(a, b)).toBe(expected);
});

// Arrays are walked like records, so their indexes appear as string keys: the second list has an
// extra item at "1".
it("lists the paths of keys in which records differ", () => {
  expect(differsInKeys({ a: 1, b: { c: 2, e: [1] } }, { a: 1, b: { c: 3, e: [1, 2] }, d: 4 })).toEqual([
    ["b", "c"],
    ["b", "e", "1"],
    ["d"],
  ]);
  expect(differsInKeys({ a: blob }, { a: new Blob(["a"]) })).toEqual([["a"]]);
  expect(differsInKeys({ a: 1 }, blob)).toEqual([]);
});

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
  // Whatever the conversion returns for these rows must also pass the check for unreadable input.
  expect(isPoisonedNumericExpressionInput(text)).toBe(false);
});

// "1e9999" overflows to Infinity, so the conversion would leave it as it is; the check still has
// to catch it by its form.
it.each([Number.NaN, Number.NEGATIVE_INFINITY, "null", " undefined ", "1e+21", "1e9999", "size <\n100"])(
  "refuses to read %s as a number's expression",
  (input) => {
    expect(isPoisonedNumericExpressionInput(String(input))).toBe(true);
  },
);

it("shares the values of a record with its shallow copy", () => {
  const record = { list: [1] };
  expect(shallowCopy(record)).not.toBe(record);
  expect(shallowCopy(record).list).toBe(record.list);
});
