/*
 * Checks vertices, edges and faces one at a time, partly on loose elements and partly on small
 * cubes and grids. Elements of a mesh are picked by their position in its sets, so the expected
 * values rest on the order in which the mesh helpers add vertices and faces. Many tests read a
 * result, change the same element and read again, so the statements inside a test can't be
 * reordered. Where identity matters the tests use `toBe`, since two distinct elements may have
 * equal contents.
 */
import { describe, expect, it } from "vitest";
import { Vector3, Vector4 } from "../../core/math";
import { getDefaultFaceUVs } from "../defaultFaceUvs";
import { UV_TYPE } from "../geometry";
import { makeCubeMesh, makeGrid, makeMesh, type Point } from "../testing/testMeshes";
import { Edge } from "./edge";
import { getEdgeByVertices } from "./elementLookup";
import { Face } from "./face";
import type { StructuredGeometry } from "./structuredGeometry";
import { Vertex } from "./vertex";

const makeFace = (...points: Point[]) => new Face(points.map(([x, y, z]) => new Vertex(x, y, z)));

/** The edge between two vertices, by their numbers in the mesh. */
function edgeOf(mesh: StructuredGeometry, start: number, end: number): Edge {
  // In a grid the numbers run along x first: with two cells per row, 0 to 2 are the bottom row and
  // 4 is the middle. Two vertices that no edge joins give null here, which the `!` merely hides
  // from the type checker.
  const vertices = [...mesh.verticesSet];
  return getEdgeByVertices(vertices[start], vertices[end])!;
}

describe("a vertex", () => {
  it("is a vector whose clones are new vertices in no mesh", () => {
    const [vertex] = makeCubeMesh().verticesSet;
    // `set` returns the vertex itself, so the clone copies the moved position, while the original
    // keeps its edges and faces in the cube.
    const clone = vertex.set(1, 2, 3).clone();
    expect([clone instanceof Vertex, clone.equals(vertex), clone.id > vertex.id]).toEqual([true, true, true]);
    expect([clone.edges, clone.faces]).toEqual([[], []]);
    expect([`${clone}`, clone.getHash()]).toEqual([`Vertex[${clone.id}]: (1, 2, 3)`, 6]);
  });

  it("compares positions per axis, strictly", () => {
    const origin = new Vertex();
    // The offset is on all three axes: at 0.99e-4 the distance is about 1.71e-4, so a test of
    // distance against 1e-4 would call these positions different.
    const isEqual = (x: number) => origin.isPositionEqual(new Vertex(x, x, x));
    expect([0.99e-4, 1e-4].map(isEqual)).toEqual([true, false]);
  });

  it("is manifold inside a surface, not on a rim nor where two fans touch", () => {
    const isManifold = (mesh: StructuredGeometry) =>
      Array.from(mesh.verticesSet, (vertex) => vertex.isManifold());
    expect(isManifold(makeCubeMesh())).toEqual(Array(8).fill(true));
    // Numbers 0 to 3 lie on the rim, so the first manifold vertex is the middle one.
    expect(isManifold(makeGrid(2, 2)).indexOf(true)).toBe(4);
    const points: Point[] = [
      [0, 0, 0],
      [1, 0, 1],
      [0, 1, 1],
      [-1, -1, 1],
      [1, 0, -1],
      [0, 1, -1],
      [-1, -1, -1],
    ];
    // Three triangles around vertex 0 and one that closes the base, so each edge has two faces and
    // there is no rim.
    const cone = (a: number, b: number, c: number) => [
      [0, a, b],
      [0, b, c],
      [0, c, a],
      [a, c, b],
    ];
    // The two closed solids share just vertex 0, which therefore has two separate fans. The second
    // is the mirror image in z, so its corners go 4, 6, 5 to keep the same winding.
    expect(isManifold(makeMesh(points, [...cone(1, 2, 3), ...cone(4, 6, 5)]))[0]).toBe(false);
  });

  it("lists its edges in turning order and its neighbours", () => {
    const mesh = makeGrid(2, 2);
    const center = [...mesh.verticesSet][4];
    const ordered = center.getOrderedEdgesStartingAtEdge(edgeOf(mesh, 4, 1));
    const ends = ordered.map((edge) => edge.getOtherVertex(center));
    expect(ends.map(({ x, y }) => [x, y])).toEqual([
      [1, 0],
      [2, 1],
      [1, 2],
      [0, 1],
    ]);
    expect(center.getNeighboursThroughFaces()).toHaveLength(8);
    expect(center.getWeightedNeighborhood()).toBe(64);
    expect(center.getSurfaceNormal()).toEqual(new Vector3(0, 0, 1));
  });
});

describe("an edge", () => {
  it("holds its ends by reference", () => {
    const [start, end] = [new Vertex(), new Vertex(0, 3, 4)];
    const edge = new Edge(start, end);
    expect([edge.start, edge.end, edge.getLength()]).toEqual([start, end, 5]);
    // Moves the vertex and not the edge: the length drops from 5 to 8e-4 because the edge refers
    // to this very vertex.
    end.set(8e-4, 0, 0);
    expect([edge.getLength(), edge.isDegenerate()]).toEqual([8e-4, true]);
    expect(edge.clone().start).not.toBe(start);
    expect(() => edge.getDirectionFromVertex(new Vertex())).toThrow(
      "Provided vertex does not belong to this edge",
    );
  });

  // The pair is the x and z of the second quad's far side; the first quad lies flat towards -x
  // with its normal up. The angle is measured above them, so a quad hanging straight down gives
  // 270 degrees and one standing up gives 90. The crease folds back under the first quad, about
  // 333 degrees.
  it.each<[string, number[], number, boolean]>([
    ["flat", [1, 0], Math.PI, false],
    ["a ridge", [0, -1], 1.5 * Math.PI, false],
    ["a valley", [0, 1], 0.5 * Math.PI, false],
    ["a crease", [-1, -0.5], Math.PI + Math.acos(-1 / Math.hypot(1, 0.5)), true],
  ])("measures the angle on the side of the normals: %s", (_name, [x, z], angle, isSharp) => {
    // The quads run along their common side in opposite directions, 0 to 1 and 1 to 0, so both
    // normals are on the same side.
    const mesh = makeMesh(
      [
        [0, 0],
        [0, 1],
        [-1, 1],
        [-1, 0],
        [x, 0, z],
        [x, 1, z],
      ],
      [
        [0, 1, 2, 3],
        [0, 4, 5, 1],
      ],
    );
    const edge = edgeOf(mesh, 0, 1);
    expect(edge.getAngleBetweenFaces()).toBeCloseTo(angle, 12);
    expect([edge.isSharp(), edge.start.isSharp()]).toEqual([isSharp, isSharp]);
    // This edge is on the rim, and with a single face there is no angle.
    expect(edgeOf(mesh, 2, 3).getAngleBetweenFaces()).toBeNaN();
  });

  it("points up from its faces, or without them as far up as it can", () => {
    const isClose = (a: Vector3, x: number, y: number, z: number) =>
      a.distanceTo(new Vector3(x, y, z)) < 1e-9;
    // Without faces the normal is the up axis less its part along the edge: (0, 0, 1) minus (0.5,
    // 0, 0.5) is (-0.5, 0, 0.5), then normalized.
    const slope = new Edge(new Vertex(), new Vertex(1, 0, 1));
    expect(isClose(slope.getSurfaceNormal(), -Math.SQRT1_2, 0, Math.SQRT1_2)).toBe(true);
    const turned = new Vector3(1, 0, 0).applyQuaternion(slope.getQuaternionForEdge());
    expect(isClose(turned, Math.SQRT1_2, 0, Math.SQRT1_2)).toBe(true);
    expect(isClose(edgeOf(makeCubeMesh(), 4, 5).getSurfaceNormal(), 0, -Math.SQRT1_2, Math.SQRT1_2)).toBe(
      true,
    );
  });

  it("goes on across a grid, and nowhere at the corner of a cube", () => {
    const mesh = makeGrid(4, 2);
    const loop = edgeOf(mesh, 6, 7).getEdgeLoopNeighbours();
    // Compared as sets, so it doesn't matter which end comes first.
    expect(new Set(loop)).toEqual(new Set([edgeOf(mesh, 5, 6), edgeOf(mesh, 7, 8)]));
    expect(edgeOf(makeCubeMesh(), 0, 1).getEdgeLoopNeighbours()).toEqual([null, null]);
  });

  it("takes over the faces of another edge", () => {
    const mesh = makeGrid(2, 1);
    // The first edge is on the left rim and already belongs to the first face, which must not be
    // listed twice after the transfer.
    const [edge, other] = [edgeOf(mesh, 0, 3), edgeOf(mesh, 1, 4)];
    const faces = [...mesh.facesSet];
    edge.transferFacesFromEdge(other);
    expect([other.faces, edge.faces]).toEqual([[], faces]);
    expect(faces.map((face) => [face.edges.includes(edge), face.edges.includes(other)])).toEqual([
      [true, false],
      [true, false],
    ]);
  });
});

describe("a face", () => {
  it("knows its loop from any corner on and in either direction", () => {
    const [a, b, c, d] = [0, 1, 2, 3].map((x) => new Vertex(x));
    const face = new Face([a, b, c, d]);
    // In turn: started at another corner, reversed, the same corners in a different order, and one
    // corner short. The third separates `isDuplicate` from `isMadeOfVertices`.
    const loops = [
      [c, d, a, b],
      [a, d, c, b],
      [a, c, b, d],
      [a, b, c],
    ];
    expect(loops.map((loop) => face.isDuplicate(loop))).toEqual([true, true, false, false]);
    expect(loops.map((loop) => face.isMadeOfVertices(loop))).toEqual([true, true, true, false]);
    expect([face.areAdjacentVerticesInOrder(d, a), face.areAdjacentVerticesInOrder(a, d)]).toEqual([
      true,
      false,
    ]);
    expect([face.areVerticesAdjacent(a, d), face.areVerticesAdjacent(a, c)]).toEqual([true, false]);
  });

  // The limit is 1e-3 / 2.1, about 4.76e-4, which lies between the first two heights. When the
  // first two corners coincide the direction has no length, so the other corners count with their
  // full distance from the origin.
  it.each<[string, Face, boolean]>([
    ["next to a line", makeFace([0, 0], [1, 0], [2, 0], [3, 0, 0.0004]), true],
    ["off the line", makeFace([0, 0], [1, 0], [2, 0], [3, 0, 0.0005]), false],
    ["on a line", makeFace([0, 0], [1, 1], [3, 3]), true],
    ["two equal corners first", makeFace([0, 0], [0, 0], [1, 0], [0, 1]), false],
    ["two corners", makeFace([0, 0], [1, 0]), true],
  ])("is degenerate or not: %s", (_name, face, isDegenerate) => {
    expect(face.isDegenerate()).toBe(isDegenerate);
  });

  it("measures how flat it is", () => {
    expect(makeFace([0, 0], [1, 0], [1, 1], [0, 1]).getPlanarity()).toBeCloseTo(1, 12);
    // Split from the first corner to the raised one, the triangles have normals along (0, -1, 1)
    // and (-1, 0, 1), whose cosine is 0.5.
    expect(makeFace([0, 0], [1, 0], [1, 1, 1], [0, 1]).getPlanarity()).toBeCloseTo(0.5, 12);
    expect(makeFace([0, 0], [2, 1], [2, 0], [0, 2]).getPlanarity()).toBe(-1);
  });

  it("turns around with its UV face, edges still following the corners", () => {
    const mesh = makeGrid(1, 1);
    mesh.computeDefaultUvs(UV_TYPE.TEXCOORD0);
    const [face] = mesh.facesSet;
    const [a, b, c, d] = face.vertices;
    const [ab, bc, cd, da] = face.edges;
    face.flip();
    expect(face.vertices).toEqual([d, c, b, a]);
    // Plain reversal would give da, cd, bc, ab; the closing edge da has to go back to the end so
    // that `edges[0]` joins d and c.
    expect(face.edges).toEqual([cd, bc, ab, da]);
    expect(face.normals.every(({ z }) => z === -1)).toBe(true);
    expect(face.associatedFaces[UV_TYPE.TEXCOORD0]).toBe(face.getAssociatedFace(UV_TYPE.TEXCOORD0));
    expect(face.getAssociatedFace(UV_TYPE.TEXCOORD0)!.vertices.map(({ x, y }) => [x, y])).toEqual([
      [0, 1],
      [1, 1],
      [1, 0],
      [0, 0],
    ]);
    expect(mesh.getSurfaceArea()).toBe(1);
  });

  it("follows its neighbour's orientation", () => {
    const [face, neighbour] = makeGrid(2, 1).facesSet;
    // The neighbours already run opposite ways along their common edge, so this call changes
    // nothing; once the neighbour is flipped, the next one turns the face.
    face.flipNormalAccordingToNeighbour();
    expect(face.getNormal().z).toBe(1);
    neighbour.flip();
    face.flipNormalAccordingToNeighbour();
    expect(face.getNormal().z).toBe(-1);
  });

  it("has UVs and tangents to fall back on", () => {
    const corners = (count: number) => Array.from({ length: count }, (_, i) => [i, i * i] as const);
    const uvsOf = (count: number) => makeFace(...corners(count)).getDefaultUvs();
    expect(uvsOf(3)).toBe(Face.defaultTriangleUvs);
    expect([getDefaultFaceUVs(2), uvsOf(2)[1].distanceTo(new Vector3(0, 0.5, 0)) < 1e-9]).toEqual([[], true]);
    for (const count of [3, 4, 5]) {
      expect(uvsOf(count).map(({ x, y }) => [x, y])).toEqual(getDefaultFaceUVs(count));
    }
    expect(uvsOf(5)[0]).toMatchObject({ x: 1, y: 0.5, z: 0 });
    const result = new Vector4(7, 7, 7, 7);
    const tangent = makeFace(...corners(3)).getTangentAtVertex(0, 1, 2, new Vector3(0, 0, 1), result);
    // Without a UV face the fallback is a new vector and `result` stays untouched, so callers have
    // to use the return value.
    expect([tangent.toArray(), result.x]).toEqual([[1, 0, 0, 1], 7]);
  });
});

it("finds the neighbours of a face by their edges and corners", () => {
  const mesh = makeGrid(2, 2);
  const [face, right, above, diagonal] = mesh.facesSet;
  const [corner] = mesh.verticesSet;
  const shared = edgeOf(mesh, 1, 4);
  expect(face.getEdgeToFace(right)).toBe(shared);
  expect(face.getEdgeToFace(diagonal)).toBeNull();
  expect(face.getOppositeEdge(shared)).toBe(edgeOf(mesh, 0, 3));
  // Two edges avoid this corner; the first in loop order is returned.
  expect(face.getEdgeWithoutVertex(corner)).toBe(shared);
  // Follows the corner loop: `right` is met at the second corner, the other two at the middle
  // vertex.
  expect([...face.getNeighboursThroughVertices()].map(({ id }) => id)).toEqual([
    right.id,
    above.id,
    diagonal.id,
  ]);
  expect(corner.getFaceWithVertices(face.vertices)).toBe(face);
  expect(corner.getFaceWithVertices(right.vertices)).toBeNull();
  expect(mesh.getIndexMaps().faceIndexMap.get(above)).toBe(2);
  expect(mesh.getIndexMapsInverted().faceIndexMap.get(2)).toBe(above);
});

it("compares edges and faces by identity and by position, in either direction", () => {
  const mesh = makeGrid(2, 1);
  const edge = edgeOf(mesh, 0, 1);
  const others = [
    new Edge(edge.end, edge.start),
    new Edge(edge.end.clone(), edge.start.clone()),
    edgeOf(mesh, 1, 2),
  ];
  expect(others.map((other) => edge.isEquivalent(other))).toEqual([true, false, false]);
  expect(others.map((other) => edge.isCoordinateEquivalent(other))).toEqual([true, true, false]);
  const [quad] = mesh.facesSet;
  const half = makeFace([0, 0], [1, 0], [1, 1]);
  // The relation is one-sided: the quad has a corner at each of the triangle's, but the triangle
  // has none at (0, 1).
  expect([quad.hasEqualVertices(half), half.hasEqualVertices(quad)]).toEqual([true, false]);
});
