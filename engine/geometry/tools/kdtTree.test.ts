/*
 * Compares the tree with plain searches through all its triangles, on random scenes from fixed
 * seeds. Box queries may return too much but must miss nothing, while ray hits and distances have
 * to agree exactly with the search.
 */
import { expect, it } from "vitest";
import { Box3, Vector3 } from "../../core/math";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { KDTTree } from "./kdtTree";
import { getPointToTriangleDistance, getRayTriangleIntersection } from "./triangles";

it("finds the triangles near a box among few others", () => {
  const random = new MersenneTwister(1);
  const triangles = Array.from({ length: 2000 }, () => {
    const corner = new Vector3(random.random(), random.random()).multiplyScalar(100);
    const vertices = [
      corner,
      corner.clone().add({ x: 1, y: 0, z: 0 }),
      corner.clone().add({ x: 0, y: 1, z: 0 }),
    ];
    return { vertices: vertices as [Vector3, Vector3, Vector3] };
  });
  const tree = new KDTTree(triangles, 40, new Box3(new Vector3(0, 0, -1), new Vector3(101, 101, 1)));
  // Whole leaves are returned, so extra triangles are allowed. About 2000 / 100² * 6² = 7 really
  // overlap such a box, and the bound of 100 shows that most of the tree was skipped.
  for (let i = 0; i < 20; i++) {
    const low = new Vector3(random.random(), random.random()).multiplyScalar(90);
    const box = new Box3(low, low.clone().addScalar(5));
    const found = new Set(tree.getTrianglesInBox(box));
    const expected = triangles.filter(({ vertices }) =>
      new Box3().setFromPoints(vertices).intersectsBox(box),
    );
    expect(expected.filter((triangle) => !found.has(triangle))).toEqual([]);
    expect(found.size).toBeLessThan(100);
  }
  // The root itself isn't tested against the box, but it was split and holds no triangles, and its
  // children end near x = 101.
  expect(tree.getTrianglesInBox(new Box3(new Vector3(200, 0, 0), new Vector3(201, 1, 1)))).toEqual([]);
});

it("finds the same hits and distances as a search of all triangles", () => {
  const random = new MersenneTwister(2);
  const getPoint = (reach: number) =>
    new Vector3(random.random(), random.random(), random.random()).subScalar(0.5).multiplyScalar(reach);
  const triangles = Array.from({ length: 2000 }, () => {
    const corner = getPoint(100);
    return { vertices: [corner, getPoint(15).add(corner), getPoint(15).add(corner)] as const };
  });
  const tree = new KDTTree(
    triangles,
    20,
    new Box3().setFromPoints(triangles.flatMap(({ vertices }) => vertices)),
  );
  const { min, max } = tree.boundingBox;
  let hits = 0;
  for (let i = 0; i < 300; i++) {
    const [start, direction] = [getPoint(130), getPoint(2)];
    if (i % 2 === 0) {
      // Along an axis, within the planes at which the root can be split.
      const share = (1 + (i % 8)) / 9;
      for (const axis of ["x", "y", "z"] as const) start[axis] = min[axis] * (1 - share) + max[axis] * share;
      // The negative zero must count as parallel to the planes, too.
      direction.set(0, -0, 0).setComponent(i % 3, i % 4 ? 1 : -1);
    }
    // A miss counts as 90, the bound that the tree leaves in `maxParam` when nothing is hit.
    const parameters = triangles.map(
      ({ vertices }) => getRayTriangleIntersection(start, direction, vertices, 1, 90) ?? 90,
    );
    const { hit, hitnode, maxParam } = tree.rayIntersect(start, direction, 1, 90);
    expect([maxParam, hit !== null]).toEqual([Math.min(...parameters), maxParam < 90]);
    expect(hitnode?.triangles ?? [null]).toContain(hit);
    if (hit) hits++;
    const distances = triangles.map(({ vertices }) => getPointToTriangleDistance(start, vertices));
    expect(tree.getDistanceToPoint(start, 5)).toBe(Math.min(5, ...distances));
  }
  // Guards against a comparison made up mostly of misses.
  expect(hits).toBeGreaterThan(80);
});
