/*
 * Checks the heap against a plain sort of the same items. Random scores from a fixed seed give it
 * pushes, removals and second pushes before it is emptied.
 */
import { expect, it } from "vitest";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { BinaryHeapWithUpdate } from "./binaryHeapWithUpdate";

it("pops items by their scores, also after some were removed or pushed again", () => {
  const random = new MersenneTwister(3);
  const items = Array.from({ length: 300 }, () => ({ score: random.random(), binHeapIndex: -1 }));
  const heap = new BinaryHeapWithUpdate<(typeof items)[number]>(({ score }) => score);
  for (const item of items) heap.push(item);
  // The second removal of `items[0]` must do nothing, since its index is already -1.
  for (const item of [...items.slice(0, 150), items[0]]) heap.remove(item);
  // Scores change only while the items are out of the heap.
  for (const item of items.slice(50, 150)) heap.push(Object.assign(item, { score: random.random() }));

  const popped = Array.from({ length: heap.size() }, () => heap.pop());
  expect(popped).toEqual(items.slice(50).sort((a, b) => a.score - b.score));
  expect([heap.pop(), items.every(({ binHeapIndex }) => binHeapIndex === -1)]).toEqual([undefined, true]);
});
