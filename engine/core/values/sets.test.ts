/*
 * Pins down the edge cases of the set and array helpers: when callbacks run, what null does, and
 * where order counts.
 */
import { expect, it, vi } from "vitest";
import {
  addToSet,
  equalArrays,
  equalSets,
  equalSetsUnordered,
  mergeSets,
  removeFromSet,
  toggleInSet,
} from "./sets";

it("calls back for every value added or removed, members or not", () => {
  const set = new Set<string | null>();
  const listener = vi.fn();
  addToSet(["a", "b", "a"], set, listener);
  // With `allowNull` false, null returns before the set or the listener is touched.
  addToSet(null, set, listener, false);
  expect([[...set], listener.mock.calls.flat()]).toEqual([
    ["a", "b"],
    ["a", "b", "a"],
  ]);
  addToSet(null, set);
  // These two removals bring the listener from 3 calls to 5, although x was never a member.
  removeFromSet(["a", "x"], set, listener);
  expect([[...set], listener.mock.calls.length]).toEqual([["b", null], 5]);
});

it("toggles, or sets the given membership", () => {
  const set = new Set<string>();
  const log: string[] = [];
  const toggle = (force?: boolean) =>
    toggleInSet(
      "a",
      set,
      () => log.push("+"),
      () => log.push("-"),
      force,
    );
  // From an empty set: undefined adds, true adds again, undefined removes, false removes again.
  for (const force of [undefined, true, undefined, false]) toggle(force);
  expect(log.join("")).toBe("++--");
});

it("compares sets and lists", () => {
  const [a, b] = [new Set([1, 2]), new Set([2, 1])];
  expect([equalSets(a, b), equalSetsUnordered(a, b), equalSetsUnordered(a, new Set([1, 3]))]).toEqual([
    false,
    true,
    false,
  ]);
  expect([...mergeSets(b, new Set([3, 1]))]).toEqual([2, 1, 3]);
  expect([equalArrays([], []), equalArrays(null, null), equalArrays([1, 2], [1, 3])]).toEqual([
    true,
    false,
    false,
  ]);
});
