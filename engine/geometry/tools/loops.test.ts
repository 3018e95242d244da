/*
 * Checks how loops are oriented, nested and grouped into outlines with holes, mostly on concentric
 * squares. Grouping also has to end when two loops coincide and each seems to lie in the other.
 */
import { expect, it, vi } from "vitest";
import { Vector2 } from "../../core/math";
import { autoOrientLoops, getLoopCascadeFaces, isInnerLoop, isPositiveLoop } from "./loops";

/** A square, counter-clockwise from its lower corner. */
const makeSquare = (corner: number, size: number) =>
  [
    [0, 0],
    [size, 0],
    [size, size],
    [0, size],
  ].map(([x, y]) => new Vector2(corner + x, corner + y));

/**
 * All three squares run clockwise, so orienting them has to turn the first and the third.
 */
const makeNest = () => [makeSquare(0, 10), makeSquare(1, 8), makeSquare(2, 6)].map((loop) => loop.reverse());

it("orients loops by how deep they lie in others", () => {
  expect(autoOrientLoops(makeNest()).map(isPositiveLoop)).toEqual([true, false, true]);
  const line = [new Vector2(0, 0), new Vector2(1, 1), new Vector2(2, 2)];
  // A line encloses no area and so isn't positive.
  expect(isPositiveLoop(line)).toBe(false);
});

it("groups loops into outlines with holes", () => {
  const [outer, hole, inner] = makeNest();
  expect(getLoopCascadeFaces([outer, hole, inner], true)).toEqual([
    { vertices: outer, holes: [hole] },
    { vertices: inner, holes: [] },
  ]);
  const [left, right] = [makeSquare(0, 1), makeSquare(5, 1)];
  expect(getLoopCascadeFaces([left, right]).map(({ vertices }) => vertices)).toEqual([right, left]);
  // `reverse` turns the loop in place; a lone clockwise loop makes no face unless the second
  // argument is set.
  expect(getLoopCascadeFaces([left.reverse()])).toEqual([]);
});

it("comes to an end where loops lie in each other", () => {
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  const [outer, hole, inner] = makeNest();
  inner.reverse().unshift(inner.pop()!); // begins at a corner that counts as inside
  // Equal coordinates in separate objects, so the two loops can't be told apart by position.
  const twin = inner.map((point) => point.clone());
  expect(getLoopCascadeFaces([inner, twin], true)).toEqual([]);
  expect(log).toHaveBeenCalledTimes(2);
  const faces = getLoopCascadeFaces([outer, hole, inner, twin], true);
  // Only the first two faces are fixed here; what becomes of the twin is left open.
  expect(faces.slice(0, 2).map(({ vertices }) => vertices)).toEqual([outer, inner]);
});

it("takes a loop with one point inside for an inner one when all points count", () => {
  const outer = makeSquare(0, 4);
  // The loop starts on a corner of the square, and just its middle point lies strictly inside.
  const corner = [new Vector2(4, 4), new Vector2(2, 2), new Vector2(4, 4)];
  expect([isInnerLoop(outer, corner), isInnerLoop(outer, corner, true)]).toEqual([false, true]);
});
