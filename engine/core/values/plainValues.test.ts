/*
 * Contrasts two comparisons of values: `equals` looks only at the keys of its first argument,
 * `deepEquals` at the keys of both. Listing differences and shallow copying are checked beside
 * them.
 */
import { expect, it } from "vitest";
import { LibraryObject } from "../model/libraryObject";
import { deepEquals, differsInKeys, equals, shallowCopy } from "./plainValues";

const blob = new Blob(["a"]);
const object = new LibraryObject("a", null);

// Swapping the first row gives the second and turns the result around, so argument order matters.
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

it("lists the paths of keys in which objects differ", () => {
  expect(differsInKeys({ a: 1, b: { c: 2, e: [1] } }, { a: 1, b: { c: 3, e: [1, 2] }, d: 4 })).toEqual([
    ["b", "c"],
    ["b", "e", "1"],
    ["d"],
  ]);
  expect(differsInKeys({ a: blob }, { a: new Blob(["a"]) })).toEqual([["a"]]);
  // A blob isn't treated as a record, so the list is empty although the two values differ.
  expect(differsInKeys({ a: 1 }, blob)).toEqual([]);
});

// An array and an object with the same index keys are equal here, but an extra key holding
// `undefined` still counts as a difference.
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

// Only the outer object is new; changing the list through the copy would change the original too.
it("shares the values of an object with its shallow copy", () => {
  const record = { list: [1] };
  expect(shallowCopy(record)).not.toBe(record);
  expect(shallowCopy(record).list).toBe(record.list);
});
