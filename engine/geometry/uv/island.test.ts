/*
 * Exercises UV islands from the cutting of a mesh into pieces to their alignment, their overlap
 * with each other and their overlap with themselves. Small meshes are built from point lists and
 * loops of indices, cut by createIslands, and then moved or measured. Placing an island changes
 * only its position, whereas aligning rewrites its vertices, so its structures have to be
 * initialised again before boxes or triangles are read.
 */
import { describe, expect, it, vi } from "vitest";
import { Matrix4 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import { Vertex } from "../polygonMesh/vertex";
import { makeMesh, type Point } from "../testing/testMeshes";
import { createIslands } from "./createIslands";
import { Island } from "./island";
import { IslandsIntersectionDetail } from "./islandOverlap";

const { AABB, CONVEX, TRIANGLE } = IslandsIntersectionDetail;
const SET = UV_TYPE.TEXCOORD0;

const SQUARE: readonly Point[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];

/** A UV mesh of faces, which are loops of point numbers. */
function makeUVMesh(points: readonly Point[], loops: readonly (readonly number[])[]): TextureGeometry {
  const mesh = new TextureGeometry();
  const vertices = points.map(([x, y]) => new Vertex(x, y));
  // Points that no loop uses are added too, which is how a mesh gets a lone vertex.
  for (const vertex of vertices) mesh.addVertex(null, vertex);
  for (const loop of loops) {
    mesh.addFaceFromVertices(
      null,
      loop.map((i) => vertices[i]),
    );
  }
  return mesh;
}

function makeIsland(
  points: readonly Point[],
  loops: readonly (readonly number[])[] = [points.map((_, i) => i)],
  detail: IslandsIntersectionDetail = TRIANGLE,
): Island {
  // Only the piece around the first point is returned, so the loops should connect all the points.
  const [island] = createIslands(makeUVMesh(points, loops), detail);
  return island;
}

const moveTo = (island: Island, x: number, y: number) => {
  island.position.set(x, y);
  return island;
};

const scale = (points: readonly Point[], factor: number) =>
  points.map(([x, y]): Point => [factor * x, factor * y]);

/** Where the corners of an island's first face are. */
const getCorners = ({ faces }: Island) => [...faces][0].vertices.map(({ x, y }) => [x, y]);

it("is a connected piece of a UV mesh", () => {
  const mesh = makeUVMesh(
    [...SQUARE, [9, 9], ...scale(SQUARE, 2)],
    [
      [0, 1, 2, 3],
      [5, 6, 7, 8],
    ],
  );
  const islands = createIslands(mesh, AABB);
  // The lone point between the squares is an island without faces, and its box has no size because
  // its minimum and maximum coincide.
  expect(islands.map(({ vertices, faces, edges }) => [vertices.length, faces.size, edges.size])).toEqual([
    [4, 1, 4],
    [1, 0, 0],
    [4, 1, 4],
  ]);
  expect(islands.map((island) => [island.getBoxWidth(), island.getBoxArea(), island.getFaceArea()])).toEqual([
    [1, 1, 1],
    [0, 0, 0],
    [2, 4, 4],
  ]);
});

it("knows its faces in order, however many meet at a vertex", () => {
  // Steps of one radian go around more than four times, so the triangles overlap; only their
  // common corner at the centre matters here.
  const rim = Array.from({ length: 30 }, (_, i): Point => [Math.cos(i), Math.sin(i)]);
  const loops = rim.slice(1).map((_, i) => [0, i + 1, i + 2]);
  const island = makeIsland([[0, 0], ...rim], loops);
  expect([...island.faces].map(({ vertices }) => island.vertices.indexOf(vertices[1]))).toHaveLength(29);
  expect([...island.faces][0]).toBe(island.vertices[0].faces[0]);
});

describe("aligning", () => {
  const turn = (points: readonly Point[], angle: number): readonly Point[] =>
    points.map(([x, y]): Point => {
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      return [x * cos - y * sin, x * sin + y * cos];
    });

  it("makes the box of an island small", () => {
    const island = makeIsland(turn(SQUARE, Math.PI / 6));
    island.alignToMinAABB();
    const [start, end] = island.vertices;
    const quarterTurns = Math.atan2(end.y - start.y, end.x - start.x) / (Math.PI / 2);
    // The trial turns are less than 0.007 apart modulo a quarter turn, so the best one is at most
    // half of that from a perfect fit.
    expect(Math.abs(quarterTurns - Math.round(quarterTurns)) * (Math.PI / 2)).toBeLessThan(0.004);
    // Aligning leaves the stored box as it was. Turned by 30 degrees, the unit square had a box
    // area of about 1.87, and only this call brings it down to about 1.
    island.initStructures(TRIANGLE);
    expect(island.triangles).toHaveLength(2);
    expect(island.getBoxArea()).toBeCloseTo(1, 1);

    // The first trial turn is 0 and only a strictly smaller area replaces it, so a square that
    // already fits keeps its exact coordinates.
    const aligned = makeIsland(SQUARE);
    aligned.alignToMinAABB();
    expect(getCorners(aligned)).toEqual(SQUARE);
  });

  it.each([0.5, 2, -3])("lets v grow upwards on the mesh, from an angle of %s", (angle) => {
    // A wall that faces -y: seen from the front, x grows to the right.
    const mesh = makeMesh(
      SQUARE.map(([x, y]) => [3 * x, 0, y] as const),
      [[0, 1, 2, 3]],
    );
    const uvMesh = makeUVMesh(turn(SQUARE, angle), [[0, 1, 2, 3]]);
    mesh.atomicAddTextureGeometry(SET, uvMesh);
    // This link leads from the UV face to its mesh face; without it, alignToWorld returns before
    // turning anything.
    mesh.associateFaces(null, [...mesh.facesSet][0], [...uvMesh.facesSet][0], SET);
    const [island] = createIslands(uvMesh, AABB);
    island.alignToWorld();
    // The first corner is at the origin, which the rotation leaves in place, so undoing the turn
    // restores the whole square up to rounding.
    expect(getCorners(island)).toEqual(SQUARE.map(([x, y]) => [expect.closeTo(x, 9), expect.closeTo(y, 9)]));
    expect(island.getFaceAreaGeometric()).toBe(3);
    // Doubling every axis multiplies the wall's area by four, from 3 to 12.
    expect(island.getFaceAreaGeometric(new Matrix4().makeScale(2, 2, 2))).toBe(12);
  });

  it("reports faces without a mesh face", () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    const island = makeIsland(SQUARE);
    island.alignToWorld();
    expect([getCorners(island), island.getFaceAreaGeometric()]).toEqual([SQUARE, 0]);
    // There is one report for the single face, and it comes from the area: alignToWorld gives up
    // silently.
    expect(error.mock.calls).toEqual([
      ["Dissociated UV face detected while UV packing (-normalize)", ...island.faces],
    ]);
  });
});

describe("the overlap of placed islands", () => {
  // The outer square goes from 0 to 10 and the hole from 2 to 8, so the band between them is 2
  // wide.
  const RING: readonly Point[] = [
    ...scale(SQUARE, 10),
    ...scale(SQUARE, 6).map(([x, y]): Point => [x + 2, y + 2]),
  ];
  const RING_LOOPS = [0, 1, 2, 3].map((i) => [i, (i + 1) % 4, ((i + 1) % 4) + 4, i + 4]);
  const DIAMOND: readonly Point[] = [
    [1, 0],
    [2, 1],
    [1, 2],
    [0, 1],
  ];

  // The expected values are for AABB, CONVEX and TRIANGLE in turn. Boxes at a gap of exactly 0.5
  // count as intersecting, since 1 + 0.25 < 1.5 - 0.25 is false. The diamonds' boxes overlap, but
  // their facing sides are about 0.71 apart, above 0.5. In the hole, the nearest side is 2 away at
  // [4, 4] but only 0.5 away at [2.5, 4].
  it.each([
    ["boxes that just touch", SQUARE, [1.5, 0], 0.5, [true, true, true]],
    ["a gap above the separation", SQUARE, [1.51, 0], 0.5, [false, false, false]],
    ["corners beside each other", DIAMOND, [1.5, 1.5], 0.5, [true, false, false]],
    ["a place in a hole", SQUARE, [4, 4], 1.5, [true, true, false]],
    ["a place too near to the side of a hole", SQUARE, [2.5, 4], 1.5, [true, true, true]],
    ["a place on the ring", SQUARE, [0.5, 4], 0, [true, true, true]],
  ] as const)("is found step by step: %s", (name, points, [x, y], separation, expected) => {
    const island = moveTo(makeIsland(points), x, y);
    // The wording of a case picks the partner, so renaming a case can change what it tests.
    const other =
      name.includes("hole") || name.includes("ring") ? makeIsland(RING, RING_LOOPS) : makeIsland(points);
    // The last step looks up the triangles of one island in the tree of the other, so both orders
    // are tried to show that the answer is symmetric.
    for (const [a, b] of [
      [island, other],
      [other, island],
    ]) {
      expect([AABB, CONVEX, TRIANGLE].map((detail) => a.isIntersecting(b, separation, true, detail))).toEqual(
        expected,
      );
    }
    // Without precision the test ends after the hulls, so even TRIANGLE gives the CONVEX answer.
    expect(island.isIntersecting(other, separation, false, TRIANGLE)).toBe(expected[1]);
  });

  it("knows as much of an island as it is asked to", () => {
    const getSizes = (detail: IslandsIntersectionDetail) => {
      const { triangles, convexHull, boundaryCascade, kdtTree } = makeIsland(RING, RING_LOOPS, detail);
      return [triangles.length, convexHull.length, boundaryCascade.length, kdtTree !== null];
    };
    // Triangles are there at any level, two for each of the four quads. The hull ignores the hole
    // and keeps 4 corners, and the single outline carries the hole within it.
    expect([AABB, CONVEX, TRIANGLE].map(getSizes)).toEqual([
      [8, 0, 0, false],
      [8, 4, 0, false],
      [8, 4, 1, true],
    ]);
  });
});

describe("an island's overlap with itself", () => {
  // The last three points make a thin triangle that reaches back over the square's right side,
  // with its tip at [0.5, 0.5] inside the square.
  const FOLDED = [...SQUARE, [2, 0.4], [0.5, 0.5], [2, 0.6]] as const;

  it.each([
    ["none", SQUARE, [[0, 1, 2, 3]], false, false, 0],
    ["a bow tie", [SQUARE[0], SQUARE[2], SQUARE[1], SQUARE[3]], [[0, 1, 2, 3]], true, true, 1],
    [
      "a fold",
      FOLDED,
      [
        [0, 1, 2, 3],
        [1, 4, 6],
        [4, 5, 6],
      ],
      false,
      true,
      1,
    ],
  ] as const)("is found: %s", (_name, points, loops, isBorderCrossing, isCrossing, faceCount) => {
    const island = makeIsland(points, loops);
    expect(island.hasSelfIntersections(true)).toBe(isBorderCrossing);
    expect(island.hasSelfIntersections()).toBe(isCrossing);
    // This has to precede getSelfIntersections, which deletes edges from the very set that the
    // island keeps.
    expect(Island.hasEdgeIntersection(island.edges)).toBe(isCrossing);
    // Both long sides of the folded triangle cross the square, but taking that one face removes
    // all its edges, so the count is 1.
    expect(island.getSelfIntersections().size).toBe(faceCount);
    expect(Island.hasEdgeIntersection(island.edges)).toBe(false);
  });
});
