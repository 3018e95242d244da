/*
 * Checks that sampling a circle drops only the repeated end point, even when neighbouring samples
 * lie closer than 0.001.
 */
import { expect, it } from "vitest";
import { Path } from "../../core/math";
import { sampleOutline } from "./loops";

it.each([0.001, 1, 1000])("keeps the points of a circle with a radius of %d", (radius) => {
  const circle = new Path().absarc(radius, radius, radius, 0, 2 * Math.PI, false) as Path;
  expect(sampleOutline(circle, 16)).toHaveLength(32);
});
