/*
 * Checks the triangle routines at their tolerances and on degenerate input. Ray hits, box overlaps
 * and corner weights are compared with values worked out by hand, while point distances are
 * compared with the Triangle class on random input. Collapsed triangles have a defined outcome
 * too: NaN for the distance, no overlap for the box.
 */
import { describe, expect, it } from "vitest";
import { Triangle, Vector3 } from "../../core/math";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import {
  getBarycentricCoordinates,
  getPointToTriangleDistance,
  getRayTriangleIntersection,
  getTriangleBoundingBoxIntersection,
  type TriangleCorners,
} from "./triangles";

type Triple = [number, number, number];

const toTriangle = (...corners: [Triple, Triple, Triple]): TriangleCorners =>
  corners.map(([x, y, z]) => new Vector3(x, y, z)) as unknown as TriangleCorners;

/**
 * With this triangle and a ray straight down, the hit's u and v are simply the start's x and y,
 * and the parameter is its z.
 */
const TRIANGLE = toTriangle([0, 0, 0], [1, 0, 0], [0, 1, 0]);
const DOWN = new Vector3(0, 0, -1);

describe("rays", () => {
  const cast = (x: number, y: number, z: number, min = 0, max = 100) =>
    getRayTriangleIntersection(new Vector3(x, y, z), DOWN, TRIANGLE, min, max);

  // The edge tolerance is 1e-4: x = -0.9e-4 still hits and -2e-4 doesn't, while (0.5, 0.5002)
  // fails because u + v is 1.0002. The bounds passed in are inclusive, but a hit must lie beyond
  // 1e-6 in any case.
  it.each([
    ["inside", cast(0.2, 0.2, 2), 2],
    ["on an edge", cast(0, 0.5, 2), 2],
    ["just outside", cast(-0.9e-4, 0.5, 2), 2],
    ["outside", cast(-2e-4, 0.5, 2), null],
    ["beyond the long edge", cast(0.5, 0.5002, 2), null],
    ["behind the start", cast(0.2, 0.2, -2), null],
    ["at the start", cast(0.2, 0.2, 1e-6), null],
    ["at the least parameter", cast(0.2, 0.2, 2, 2), 2],
    ["at the greatest parameter", cast(0.2, 0.2, 2, 0, 2), 2],
    ["before the least parameter", cast(0.2, 0.2, 2, 2.1), null],
  ])("report where they hit: %s", (_name, hit, expected) => {
    expect(hit).toBe(expected);
  });

  it("hit both faces, count in lengths of their direction and miss what they run along", () => {
    const start = new Vector3(0.2, 0.2, -3);
    expect(getRayTriangleIntersection(start, new Vector3(0, 0, 2), TRIANGLE, 0, 9)).toBe(1.5);
    // The determinant is 0 here, so u becomes infinite and is rejected as outside the triangle.
    expect(getRayTriangleIntersection(start, new Vector3(1, 0, 0), TRIANGLE, 0, 9)).toBeNull();
    // The determinant is only about 1e-12, yet this is a hit, because the parallel check scales
    // its limit with the edge lengths.
    const tiny = toTriangle([0, 0, 0], [1e-6, 0, 0], [0, 1e-6, 0]);
    expect(getRayTriangleIntersection(new Vector3(1e-7, 1e-7, 1), DOWN, tiny, 0, 9)).toBe(1);
    expect(getRayTriangleIntersection(start, new Vector3(1, 0, 1e-13), TRIANGLE, 0, 9e13)).toBeNull();
  });
});

it("measures how far points are from triangles, on every side of them", () => {
  // The fixed seed makes a failure repeatable.
  const random = new MersenneTwister(1);
  const getPoint = () => new Vector3(random.random(), random.random(), random.random());
  for (let i = 0; i < 2000; i++) {
    const corners = [getPoint(), getPoint(), getPoint()] as const;
    // Spreads the points over -1.5 to 2.5 on each axis, around the unit cube that holds the
    // corners, so that sides and corners are often nearest.
    const point = getPoint().multiplyScalar(4).subScalar(1.5);
    const expected = new Triangle(...corners).closestPointToPoint(point, new Vector3()).distanceTo(point);
    expect(getPointToTriangleDistance(point, corners)).toBeCloseTo(expected, 9);
  }
  // Both edges are equal, so the determinant, s and t are all 0, and dividing them gives NaN.
  const collapsed = toTriangle([0, 0, 0], [1, 0, 0], [1, 0, 0]);
  expect(getPointToTriangleDistance(new Vector3(5, 5, 5), collapsed)).toBeNaN();
});

// Corners are relative to the box's center. The triangle past an edge overlaps the box on x, y and
// z, and its plane runs through the center, so only an edge cross product separates them: along
// (1, 1, 0) it begins at 2.2, where the box ends at 2.0002.
it.each<[string, Triple, Triple, Triple, boolean]>([
  ["inside", [0, 0, 0], [0.5, 0, 0], [0, 0.5, 0], true],
  ["around it", [-9, -9, 0], [9, -9, 0], [0, 9, 0], true],
  ["touching a side", [1, 0, 0], [2, 0, 0], [2, 1, 0], true],
  ["next to a side", [1.00009, 0, 0], [2, 0, 0], [2, 1, 0], true],
  ["beyond a side", [1.0002, 0, 0], [2, 0, 0], [2, 1, 0], false],
  ["on a plane beside a corner", [3.1, 0, 0], [0, 3.1, 0], [0, 0, 3.1], false],
  ["on a plane through a corner", [3, 0, 0], [0, 3, 0], [0, 0, 3], true],
  ["past an edge", [2.2, 0, 5], [0, 2.2, -5], [3, 3, 0], false],
  ["without area", [0, 0, 0], [0, 0, 0], [0, 0, 0], false],
])("detects a triangle that meets a box: %s", (_name, a, b, c, expected) => {
  const center = new Vector3(5, 6, 7);
  const triangle = toTriangle(a, b, c);
  for (const corner of triangle) (corner as Vector3).add(center);
  const halfSize = new Vector3(1, 1, 1);
  const normal = new Triangle(...(triangle as unknown as [Vector3, Vector3, Vector3])).getNormal(
    new Vector3(),
  );
  expect(getTriangleBoundingBoxIntersection(triangle, center, halfSize)).toBe(expected);
  expect(getTriangleBoundingBoxIntersection(triangle, center, halfSize, normal)).toBe(expected);
  // The box is widened by its tolerance in a scratch copy, so the caller's vector must stay as it
  // was.
  expect(halfSize.x).toBe(1);
});

it("weighs the corners of a triangle, also for points above it", () => {
  const [a, b, c] = toTriangle([1, 1, 1], [3, 1, 1], [1, 5, 1]);
  expect(getBarycentricCoordinates(new Vector3(1.5, 3, 8), a, b, c)).toEqual(new Vector3(0.25, 0.25, 0.5));
});
