/*
 * Feeds the hull shuffled, repeated and collinear points, and compares corners in order.
 */
import { expect, it } from "vitest";
import { convexHull } from "./convexHull";

it("draws the hull around points, without those on its sides", () => {
  const hullOf = (points: [number, number][]) =>
    convexHull(points.map(([x, y]) => ({ x, y }))).map(({ x, y }) => [x, y]);
  const square: [number, number][] = [
    [1, 1],
    [0.5, 0],
    [0, 0],
    [0.5, 0.5],
    [0, 1],
    [1, 0],
    [0, 0],
  ];
  expect(hullOf(square)).toEqual([
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ]);
  // On a line each half of the hull keeps just its starting end, so two points remain.
  expect(
    hullOf([
      [2, 2],
      [0, 0],
      [1, 1],
    ]),
  ).toEqual([
    [0, 0],
    [2, 2],
  ]);
});
