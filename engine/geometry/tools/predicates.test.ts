/*
 * Pins down the edge cases of the planar tests: what counts as crossing, which sides belong to a
 * polygon and when a gap is zero, negative or undefined. The helpers turn flat coordinate lists
 * into loops. Segments and gaps are checked in both argument orders, since the result must not
 * depend on them.
 */
import { expect, it } from "vitest";
import { Vector2 } from "../../core/math";
import {
  getSeparatingDistance,
  getVerticesInPolygon,
  isPointLoopSelfIntersecting,
  linesIntersect,
  pathsIntersect,
} from "./predicates";

const toLoop = (...coordinates: number[]) =>
  Array.from({ length: coordinates.length / 2 }, (_, i) => new Vector2().fromArray(coordinates, 2 * i));

const square = (x: number, y = 0) => toLoop(x, y, x + 1, y, x + 1, y + 1, x, y + 1);

// The last row needs both halves of the test: the ends of b lie on opposite sides of a's line
// (turns 4 and -4), but those of a lie on one side of b's (-16 and -8).
it.each([
  ["crossing", [0, 0, 2, 2, 0, 2, 2, 0], true],
  ["meeting at an end", [0, 0, 2, 2, 2, 2, 4, 0], false],
  ["touching", [0, 0, 2, 0, 1, 0, 1, 1], false],
  ["overlapping", [0, 0, 2, 0, 1, 0, 3, 0], false],
  ["apart, on crossing lines", [0, 0, 1, 1, 0, 4, 4, 0], false],
])("detects crossing segments: %s", (_name, coordinates, expected) => {
  const [a1, a2, b1, b2] = toLoop(...coordinates);
  expect([linesIntersect(a1, a2, b1, b2), linesIntersect(b2, b1, a2, a1)]).toEqual([expected, expected]);
});

it("detects loops that cross themselves or each other, closing edges included", () => {
  expect(isPointLoopSelfIntersecting(square(0))).toBe(false);
  expect(isPointLoopSelfIntersecting(toLoop(0, 0, 1, 1, 1, 0, 0, 1))).toBe(true);
  expect(isPointLoopSelfIntersecting(toLoop(0, 0, 2, -1, 2, 2, 4, 0.5))).toBe(true);
  expect(pathsIntersect(square(0), square(0.5, 0.5))).toBe(true);
  // Only the two closing edges cross, at (0, 0.5); the triangle's slanted edge runs exactly
  // through the corner (0, 1), which is mere touching.
  expect(pathsIntersect(square(0), toLoop(-1, 0.5, -1, 2, 0.5, 0.5))).toBe(true);
  expect(pathsIntersect(square(0), toLoop(0.2, 0.2, 0.8, 0.2, 0.5, 0.8))).toBe(false);
});

it("finds the points in a polygon, with its left side and without its right", () => {
  const points = toLoop(2, 0.5, 0.5, 0.5, 1, 0.5, 0, 0.5, -1, 0.5);
  expect(getVerticesInPolygon(points, square(0))).toEqual([points[1], points[3]]);
  // At height 2 the point in the bay has two edges to its left, at x = 0 and x = 1.33, so it is
  // outside.
  const bay = toLoop(0, 0, 4, 0, 4, 4, 2, 1, 0, 4);
  const [insideBay, besideBay] = toLoop(2, 2, 0.5, 2);
  expect(getVerticesInPolygon([insideBay, besideBay], bay)).toEqual([besideBay]);
});

it.each([
  ["apart", square(1.5), 0.5],
  ["touching", square(1), 0],
  ["overlapping", square(0.75), -0.25],
  ["apart across a corner", toLoop(1, 2, 2, 1, 2, 2), Math.SQRT1_2],
])("measures the gap between convex loops: %s", (_name, loop, expected) => {
  expect(getSeparatingDistance(square(0), loop)).toBeCloseTo(expected);
  expect(getSeparatingDistance(loop, square(0))).toBeCloseTo(expected);
});

// The zero length makes the edge's normal 0 / 0, and Math.max keeps the NaN, although the loops
// are 2 apart.
it("measures no gap where a loop has an edge without length", () => {
  expect(getSeparatingDistance(square(0), toLoop(3, 0, 3, 0, 4, 1))).toBeNaN();
});
