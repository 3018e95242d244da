/*
 * Checks the functions that turn polygon corners into normals, plane coordinates, triangles and
 * tangents. Small outlines have their index triples compared exactly, while the stars are held to
 * what a correct cut must satisfy: triangle count, winding and total area. For outlines that touch
 * or cross themselves, the console tells whether the tries ended in a fan.
 */
import { expect, it, vi } from "vitest";
import { Vector2, Vector3 } from "../core/math";
import type { Point } from "./testing/testMeshes";
import {
  getNormal,
  getProjectionsAlongNormal,
  getTangentAtTriangleVertex,
  getTriangleNormal,
  getTriangulatedIndices,
} from "./triangulation";

const toPoints = (points: readonly Point[]) => points.map(([x, y, z]) => new Vector3(x, y, z));

const SQUARE = toPoints([
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
]);

it("takes the normal from the winding", () => {
  expect(getNormal(SQUARE)).toEqual(new Vector3(0, 0, 1));
  expect(getNormal(SQUARE.toReversed())).toEqual(new Vector3(0, 0, -1));
  const [a, b, c] = toPoints([
    [0, 0],
    [1, 0],
    [2, 0],
  ]);
  expect(getNormal([a, b, c]).length()).toBe(0);
  expect(getTriangleNormal([a, b, c])).toEqual(new Vector3(1, 0, 0));
});

it("gives corners their places in the polygon's plane", () => {
  // The normal's length of 2 must not scale the result. Relative to the reference the third corner
  // is (0.5, 1, -7): the -7 runs along the normal and drops out, and the axes -Y and +X give (-1,
  // 0.5).
  const [, , corner] = getProjectionsAlongNormal(SQUARE, new Vector3(0, 0, 2), new Vector3(0.5, 0, 7));
  expect(corner.distanceTo(new Vector2(-1, 0.5))).toBeLessThan(1e-12);
});

// The side test on the diagonal from 0 to 2 decides quads. With the last corner reflex its cross
// products are 4 and 2, so the cut goes from 1 to 3; with the third reflex they are 1 and -2, and
// it stays.
it.each<[string, Point[], number[][]]>([
  [
    "two points",
    [
      [0, 0],
      [1, 0],
    ],
    [],
  ],
  [
    "a square",
    [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
    ],
    [
      [0, 1, 2],
      [0, 2, 3],
    ],
  ],
  [
    "a quad, reflex at its last corner",
    [
      [0, 0],
      [2, 0],
      [2, 2],
      [1.5, 0.5],
    ],
    [
      [0, 1, 3],
      [1, 2, 3],
    ],
  ],
  [
    "a quad, reflex at its third corner",
    [
      [0, 0],
      [2, 0],
      [1, 0.5],
      [0, 2],
    ],
    [
      [0, 1, 2],
      [0, 2, 3],
    ],
  ],
])("cuts %s", (_name, points, triangles) => {
  expect(getTriangulatedIndices(toPoints(points))).toEqual(triangles);
});

/** A star with as many rays, tilted in space: reflex at every second corner. */
function makeStar(rays: number, size: number): Vector3[] {
  return Array.from({ length: 2 * rays }, (_, i) => {
    const angle = (Math.PI * i) / rays;
    const radius = i % 2 === 0 ? size : size / 2;
    return new Vector3(radius * Math.cos(angle), radius * Math.sin(angle), radius * Math.cos(angle));
  });
}

// The sizes depend on outlines being scaled before the sweep. 2101 rays make 4202 corners, above
// the 4000 from which an outline is first split at a diagonal.
it.each([
  [20, 1e-6],
  [20, 1],
  [20, 1e6],
  [2101, 1000],
])("covers a star of %d rays and size %f exactly, the same way each time", (rays, size) => {
  const star = makeStar(rays, size);
  const triangles = getTriangulatedIndices(star);
  expect(triangles).toHaveLength(2 * rays - 2);
  expect(getTriangulatedIndices(star)).toEqual(triangles);
  const normal = getNormal(star);
  const areas = triangles.map(([a, b, c]) => {
    const side = star[c].clone().sub(star[a]);
    return star[b].clone().sub(star[a]).cross(side).dot(normal) / 2;
  });
  expect(Math.min(...areas)).toBeGreaterThan(0);
  // Seen from the centre, each ray is two triangles with sides size and size / 2. Setting z equal
  // to x tilts the plane by 45 degrees, which stretches areas by the root of 2.
  const area = rays * (size * (size / 2) * Math.sin(Math.PI / rays)) * Math.SQRT2;
  expect(areas.reduce((a, b) => a + b) / area).toBeCloseTo(1, 9);
});

it("moves corners apart where the outline touches itself, and fans out what can't be cut", () => {
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  const touching = toPoints([
    [0, 0],
    [2, 0],
    [2, 2],
    [1, 0],
    [0, 2],
  ]);
  expect(getTriangulatedIndices(touching)).toHaveLength(3);
  // A fan of five corners would also have three triangles; only the silent console shows that a
  // try succeeded.
  expect(errors).not.toHaveBeenCalled();
  const crossing = toPoints([
    [0, 0],
    [2, 2],
    [2, 0],
    [0, 2],
    [-1, 1],
    [3, 1.1],
  ]);
  // Even the tenth try shifts a coordinate by at most 0.0045, too little to undo these crossings,
  // so the fan from corner 0 remains.
  expect(getTriangulatedIndices(crossing)).toEqual([
    [0, 1, 2],
    [0, 2, 3],
    [0, 3, 4],
    [0, 4, 5],
  ]);
  expect(errors.mock.calls).toEqual([["Triangulation was not able to finish with 10 tries"]]);
});

it.each([
  [
    "plain UVs",
    [
      [0, 0],
      [1, 0],
      [0, 1],
    ],
    [1, 0, 0, 1],
  ],
  [
    "mirrored UVs",
    [
      [0, 0],
      [-1, 0],
      [0, 1],
    ],
    [1, 0, 0, -1],
  ],
  [
    "UVs in one point",
    [
      [0.5, 0.5],
      [0.5, 0.5],
      [0.5, 0.5],
    ],
    [1, 0, 0, 1],
  ],
])("finds the tangent for %s", (_name, uvs, tangent) => {
  const [p1, p2, , p3] = SQUARE;
  const [w1, w2, w3] = uvs.map(([u, v]) => new Vector2(u, v));
  const result = getTangentAtTriangleVertex(p1, p2, p3, new Vector3(0, 0, 1), w1, w2, w3);
  // Adding 0 turns -0 into 0, which toEqual tells apart.
  expect(result.toArray().map((value) => value + 0)).toEqual(tangent);
});
