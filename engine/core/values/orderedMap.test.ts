/*
 * Compares the map's order with a plain array that gets the same changes, then pins down moves,
 * absent neighbours and the cost of sorting. Insertions in front of a key only note where it
 * belongs; reading the order carries them out, so the tests vary when that happens.
 */
import { expect, test, vi } from "vitest";
import { MersenneTwister } from "../math/mersenneTwister";
import { OrderedMap } from "./orderedMap";

test("keys go in front of others, whenever the order is read", () => {
  const random = new MersenneTwister(1);
  const map = new OrderedMap<string, number>();
  let expected: string[] = [];
  for (let i = 0; i < 2000; i++) {
    // A place past the last key yields null, which appends.
    const place = random.randomUInt(expected.length + 1);
    const next = expected[place] ?? null;
    if (next !== null && random.random() < 0.3) {
      map.delete(next);
      expected = expected.toSpliced(place, 1);
    } else {
      map.insert(`key ${i}`, i, next);
      expected = expected.toSpliced(place, 0, `key ${i}`);
    }
    expect(map.getFirst()).toBe(expected[0]);
    // Reading the whole order in just one round of 50 lets insertions pile up in between;
    // `getFirst` above must be right without sorting.
    if (i % 50 > 0) continue;
    expect([...map.keys()]).toEqual(expected);
    expect([...map]).toEqual(expected.map((key) => [key, map.get(key)]));
    expect(expected.map((key) => map.getNext(key))).toEqual([...expected.slice(1), null]);
  }
});

test("keys that are there already move", () => {
  const map = new OrderedMap(["a", "b", "c"].map((key) => [key, 1]));
  map.insert("c", 2, "a");
  map.insert("a", 2, "c");
  // The order is a, c, b by now; with no next key, b stays and only its value changes.
  map.insert("b", 2, null);
  expect([...map]).toEqual(["a", "c", "b"].map((key) => [key, 2]));
});

test("a key whose next one is gone goes last", () => {
  const map = new OrderedMap([["a", 1]]);
  map.insert("b", 2, "gone");
  map.insert("c", 3, null);
  const seen: string[] = [];
  map.forEach((_, key) => {
    seen.push(key);
  });
  expect([seen, [...map.values()]]).toEqual([
    ["a", "b", "c"],
    [1, 2, 3],
  ]);
});

// Each insertion in front costs three writes, two of them to the notes, and the one sort rewrites
// 1000 keys: some 4000 writes, or 8 per key. Sorting at every step would rewrite hundreds of keys
// each time.
test("keys that are deleted and return, or go first, one by one are put in order at once", () => {
  const keys = Array.from({ length: 500 }, (_, i) => i);
  const map = new OrderedMap(keys.map((key) => [key, "baked"]));
  const write = vi.spyOn(Map.prototype, "set");
  for (const key of keys.toReversed()) {
    map.delete(key);
    map.insert(key, "restored", key + 1);
  }
  for (let key = -1; key >= -500; key--) map.insert(key, "new", map.getFirst());
  // The order must be read before the writes are counted, so that the sort is included.
  const order = [...map.keys()];
  const writes = write.mock.calls.length;
  write.mockRestore();
  expect(order).toEqual(Array.from({ length: 1000 }, (_, i) => i - 500));
  expect(writes / keys.length).toBeLessThan(10);
});
