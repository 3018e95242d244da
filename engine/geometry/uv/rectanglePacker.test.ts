/*
 * Packs boxes of several kinds and checks that none overlaps another or leaves the extent, and
 * that together they fill enough of the square around it.
 */
import { expect, it } from "vitest";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { type PackingBox, packRectangles } from "./rectanglePacker";

/**
 * Positions start as NaN, for which every comparison below is false. The negated bounds check thus
 * counts a box that was never placed as misplaced.
 */
const makeBoxes = (sizes: readonly (readonly [w: number, h: number])[]) =>
  sizes.map(([w, h]) => ({ w, h, x: Number.NaN, y: Number.NaN }));

const random = new MersenneTwister(1);
const makeSizes = (count: number, makeSide: () => number) =>
  Array.from({ length: count }, () => [makeSide(), makeSide()] as const);

// For equal boxes the least fill is that of the smallest square grid that holds them: three in 2
// by 2 fill 3 / 4, seven in 3 by 3 fill 7 / 9.
it.each<[name: string, sizes: readonly (readonly [w: number, h: number])[], minFill: number]>([
  ["one", [[2, 1]], 0.5],
  ["three equal ones", makeSizes(3, () => 1), 0.75],
  ["seven equal ones", makeSizes(7, () => 1), 7 / 9],
  ["many of all sizes", makeSizes(300, () => random.random() ** 3), 0.85],
  [
    "empty ones",
    [
      [1, 0],
      [0, 1],
      [0, 0],
      [1, 1],
    ],
    0.9,
  ],
])("packs boxes side by side into a square: %s", (_name, sizes, minFill) => {
  const boxes = makeBoxes(sizes);
  const { w, h } = packRectangles(boxes, false);
  const isMisplaced = (a: PackingBox) =>
    !(a.x >= 0 && a.y >= 0 && a.x + a.w <= w && a.y + a.h <= h) ||
    boxes.some((b) => a !== b && a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h);
  expect(boxes.filter(isMisplaced)).toEqual([]);
  const area = boxes.reduce((sum, box) => sum + box.w * box.h, 0);
  expect(area / Math.max(w, h) ** 2).toBeGreaterThanOrEqual(minFill - 1e-9);
});
