import { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";

/** A triangle-array geometry for tests: points, three of their indices per triangle, and polygon groups. */
export function makeGeometry(
  points: readonly (readonly [number, number, number])[],
  triangles: readonly number[],
  triangulations: number[][] | null = null,
): QeltBufferGeometry {
  const geometry = new QeltBufferGeometry();
  geometry.setFromIndexedBuffers(points.flat(), triangles, null, new Map());
  geometry.triangulations = triangulations;
  return geometry;
}

/** The unit square in the XY plane, facing +Z: one polygon of two triangles, with the vertex ids 0, 1, 2, 0, 2, 3. */
export function makeSquare(): QeltBufferGeometry {
  return makeGeometry(
    [
      [0, 0, 0],
      [1, 0, 0],
      [1, 1, 0],
      [0, 1, 0],
    ],
    [0, 1, 2, 0, 2, 3],
    [[0, 1]],
  );
}

const CUBE_CORNERS = Array.from(
  { length: 8 },
  (_, i) => [(i & 1) - 0.5, ((i >> 1) & 1) - 0.5, (i >> 2) - 0.5] as const,
);

const CUBE_SIDES = [
  [0, 2, 3, 1],
  [4, 5, 7, 6],
  [0, 1, 5, 4],
  [2, 6, 7, 3],
  [0, 4, 6, 2],
  [1, 3, 7, 5],
];

/** The unit cube around a point, with one polygon per side; its triangles face outward. */
export function makeCube(centerX = 0): QeltBufferGeometry {
  return makeGeometry(
    CUBE_CORNERS.map(([x, y, z]) => [x + centerX, y, z]),
    CUBE_SIDES.flatMap(([a, b, c, d]) => [a, b, c, a, c, d]),
    CUBE_SIDES.map((_, side) => [2 * side, 2 * side + 1]),
  );
}
