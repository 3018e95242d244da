/*
 * Holds a tree search against a plain scan of the same triangles. The scene and the boxes come
 * from a seeded generator, so each run sees the same numbers.
 */
import { expect, it } from "vitest";
import { Box3, Vector3 } from "../../core/math";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { KDTTree } from "./kdtTree";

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
  for (let i = 0; i < 20; i++) {
    const low = new Vector3(random.random(), random.random()).multiplyScalar(90);
    const box = new Box3(low, low.clone().addScalar(5));
    const found = new Set(tree.getTrianglesInBox(box));
    const expected = triangles.filter(({ vertices }) =>
      new Box3().setFromPoints(vertices).intersectsBox(box),
    );
    // A search hands out whole leaves without testing their triangles, so it may find too many but
    // must not miss one. A box of 5 by 5 meets triangles whose corner lies in 6 by 6 units: 2000 *
    // 36 / 10000, or about 7.
    expect(expected.filter((triangle) => !found.has(triangle))).toEqual([]);
    expect(found.size).toBeLessThan(100);
  }
  expect(tree.getTrianglesInBox(new Box3(new Vector3(200, 0, 0), new Vector3(201, 1, 1)))).toEqual([]);
});
