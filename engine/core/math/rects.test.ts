/*
 * Checks that moving a rectangle shifts its edges only, and that the test for an empty rectangle
 * needs all eight values to be 0.
 */
import { expect, it } from "vitest";
import { isDefaultDOMRect, toRelativeRect } from "./rects";

it("moves a rectangle's edges, but not its size, to another origin", () => {
  const rect = { x: 10, y: 20, left: 10, top: 20, right: 13, bottom: 24, width: 3, height: 4 };
  const relative = toRelativeRect(rect, { x: 10, y: 20 });
  expect(relative).toEqual({ x: 0, y: 0, left: 0, top: 0, right: 3, bottom: 4, width: 3, height: 4 });
  // The position is already 0 here, so clearing these four leaves nothing but zeros.
  const unmeasured = { ...relative, right: 0, bottom: 0, width: 0, height: 0 };
  expect([relative, unmeasured].map(isDefaultDOMRect)).toEqual([false, true]);
});
