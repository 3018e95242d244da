/*
 * Checks the edge cases of float comparison and rounding.
 */
import { expect, it } from "vitest";
import { equalsFloat, roundToDecimals } from "./scalars";

it("compares floats strictly below the tolerance and rounds halves upwards", () => {
  expect([equalsFloat(0.1 + 0.2, 0.3), equalsFloat(0, 1e-5)]).toEqual([true, false]);
  // 0.25 becomes 2.5, then 3, then 0.3.
  expect([roundToDecimals(-2.5), roundToDecimals(1.005, 1), roundToDecimals(0.25, 1)]).toEqual([-2, 1, 0.3]);
});
