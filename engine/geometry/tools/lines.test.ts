/*
 * Checks the line helpers on small cases that can be worked out by hand, including parallel and
 * clamped ones.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { getLineToLineClosestPoints, getRayPlaneIntersection } from "./lines";

it("meets planes in front of a ray and behind it, and none that it runs along", () => {
  const start = new Vector3(1, 2, 3);
  const up = new Vector3(0, 0, 1);
  const meet = (direction: Vector3) => getRayPlaneIntersection(start, direction, new Vector3(9, 9, 5), up);
  // The plane is 2 above the start: a direction that rises by 2 meets it at parameter 1, one that
  // falls by 2 at -1.
  expect(meet(new Vector3(1, 0, 2))).toEqual(new Vector3(2, 2, 5));
  expect(meet(new Vector3(1, 0, -2))).toEqual(new Vector3(0, 2, 5));
  expect(Number.isFinite(meet(new Vector3(1, 0, 0)).x)).toBe(false);
});

it("finds the nearest points of two lines, each within its segment unless it may leave it", () => {
  const a = [new Vector3(0, 0, 0), new Vector3(2, 0, 0)] as const;
  const crossing = [new Vector3(1, -2, 3), new Vector3(1, 2, 3)] as const;
  const beyond = [new Vector3(5, 1, 3), new Vector3(5, 2, 3)] as const;
  expect(getLineToLineClosestPoints(...a, ...crossing)).toEqual([new Vector3(1, 0, 0), new Vector3(1, 0, 3)]);
  // The lines come nearest at x = 5 and y = 0, outside both segments, so each parameter is clamped
  // to an end: 2.5 to 1 and -1 to 0.
  expect(getLineToLineClosestPoints(...a, ...beyond)).toEqual([new Vector3(2, 0, 0), new Vector3(5, 1, 3)]);
  expect(getLineToLineClosestPoints(...a, ...beyond, true)).toEqual([
    new Vector3(5, 0, 0),
    new Vector3(5, 0, 3),
  ]);
});
