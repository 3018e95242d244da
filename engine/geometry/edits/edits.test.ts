/*
 * Checks mesh edits on small grids, cubes and outlines whose counts, areas and volumes can be
 * worked out by hand. Many tests pass their edit to one helper, which runs it with a recorder,
 * validates the links between vertices, edges and faces, then undoes and redoes it, so later
 * assertions look at the redone mesh. Flat meshes can get UVs equal to their positions, so that a
 * drift between the two shows as a mismatch. Closed results are turned into triangles and measured
 * by open edges and volume. Elements are picked by their place in the mesh's sets, so expected
 * values depend on insertion order.
 */
import { describe, expect, it, vi } from "vitest";
import { Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { Selection } from "../../scene/selection/selection";
import { structuredGeometryToBuffer } from "../conversions";
import { UV_TYPE } from "../geometry";
import type { Face } from "../polygonMesh/face";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import { Vertex } from "../polygonMesh/vertex";
import { countOpenEdges, getVolume, rounded } from "../testing/measures";
import { makeGeometry } from "../testing/testGeometries";
import { describeMesh, makeCubeMesh, makeGrid, makeMesh, type Point } from "../testing/testMeshes";
import { getVertexLoopFromEdges } from "../tools/vertexLoops";
import { planarProjectStructured } from "../uv/structuredProjections";
import { removeFacesWithZeroSurfaceAreaFromBufferGeometry, weldPointsOnTheSamePosition } from "./cleanUp";
import { clipGeometry } from "./clip";
import { collapseEdge, collapseVertices, removeSelection } from "./collapse";
import { duplicateSelection, extrudeFacesUngrouped } from "./extrude";
import { insertTriangulatedPolygon } from "./fill";
import { getSplitSelectionGeometry } from "./getSplitSelectionGeometry";
import { flipNormals, unifyNormals } from "./orientation";
import { flipEdge, quadify } from "./quadify";
import { sliceByPlane } from "./slice";
import { splitEdge, splitFaceBySimplePath } from "./split";
import { subdivide, subdivideFlat } from "./subdivide";

type Mesh = StructuredGeometry;
const { TEXCOORD0 } = UV_TYPE;
const [X, Y, Z] = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)];

/**
 * A set iterates in insertion order, so an index means the nth element still present. Removing one
 * shifts those after it, and one that is removed and added again moves to the end.
 */
const vertices = (mesh: Mesh) => [...mesh.verticesSet];
const faces = (mesh: Mesh) => [...mesh.facesSet];
/**
 * The two vertices must already be joined: the assertion hides a missing edge from the type
 * checker, not from the edit that receives it.
 */
const edge = (mesh: Mesh, a: number, b: number) => vertices(mesh)[a].getEdgeTo(vertices(mesh)[b])!;
const counts = (mesh: Mesh) => [mesh.verticesSet.size, mesh.edgesSet.size, mesh.facesSet.size];
/**
 * Pairs up a flat list of coordinates: an even index takes the number after it as y, an odd one
 * adds nothing. points(0, 0, 1, 0) gives [[0, 0], [1, 0]], so the list needs an even length.
 */
const points = (...xy: number[]) => xy.flatMap((x, i): Point[] => (i % 2 ? [] : [[x, xy[i + 1]]]));
const UNIT_SQUARE = points(0, 0, 1, 0, 1, 1, 0, 1);

function select(selected: Iterable<Face>): Selection {
  const selection = new Selection();
  selection.addFaces(selected);
  return selection;
}

/** Gives a flat mesh UVs that equal its x and y. */
function withUvs(mesh: Mesh): Mesh {
  mesh.atomicAddTextureGeometry(TEXCOORD0, new TextureGeometry());
  planarProjectStructured(mesh, mesh.facesSet, new Vector3(0.5, 0.5, 0), X, Y, TEXCOORD0);
  return mesh;
}

function expectUvsAtPositions(mesh: Mesh): void {
  for (const face of mesh.facesSet) {
    // The default turns a face without a UV face into an empty list, which fails the comparison
    // instead of throwing. Corners are compared in order, so UVs that are right but rotated by one
    // corner fail too.
    const flat = (corners: readonly Vertex[] = []) => rounded(corners.flatMap(({ x, y }) => [x, y]));
    expect(flat(face.getAssociatedFace(TEXCOORD0)?.vertices)).toEqual(flat(face.vertices));
  }
}

function makeWireLoop(outline: readonly Point[]): Mesh {
  const mesh = makeMesh(outline, []);
  const loop = vertices(mesh);
  // The modulo joins the last vertex back to the first; with four vertices the edges are 0-1, 1-2,
  // 2-3 and 3-0.
  for (const [i, vertex] of loop.entries())
    mesh.addEdgeFromVertices(null, vertex, loop[(i + 1) % loop.length]);
  return mesh;
}

/**
 * Checks links in both directions, because an edit can leave a mesh that looks right while an
 * element still refers to a removed one.
 */
function expectValid(mesh: Mesh): void {
  const isLinked = (face: Face) =>
    face.edges.length === face.vertices.length &&
    face.vertices.every((vertex, i) => {
      // Edge i of a face has to run from corner i to corner i + 1, with the last one closing the
      // ring. Being the very object that the vertex finds rules out a duplicate edge between the
      // same corners.
      const side = face.edges[i];
      const next = face.vertices[(i + 1) % face.vertices.length];
      return (
        mesh.edgesSet.has(side) &&
        side === vertex.getEdgeTo(next) &&
        side.faces.includes(face) &&
        vertex.faces.includes(face)
      );
    });
  expect(faces(mesh).every(isLinked)).toBe(true);
  expect(
    [...mesh.edgesSet].every(({ start, end }) => mesh.verticesSet.has(start) && mesh.verticesSet.has(end)),
  ).toBe(true);
  expect(vertices(mesh).every((vertex) => vertex.faces.every((face) => mesh.facesSet.has(face)))).toBe(true);
  // A UV face must lead back to a face that is still in the mesh, so removing a face has to remove
  // its UV face as well. A mesh without UVs skips this loop.
  for (const uvFace of mesh.getTextureGeometry(TEXCOORD0)?.facesSet ?? []) {
    expect(mesh.facesSet.has(uvFace.getAssociatedFace(UV_TYPE.STRUCTURED)!)).toBe(true);
  }
}

/** Runs an edit, and checks that it leaves a valid mesh and that undo and redo are exact. */
function edit<Result>(mesh: Mesh, run: (undoredo: UndoRedo) => Result): Result {
  const undoredo = new UndoRedo();
  const before = describeMesh(mesh);
  const result = run(undoredo);
  // Taken before the undo, as the state that the redo has to reproduce.
  const after = describeMesh(mesh);
  expectValid(mesh);
  // Closing the block first lets a single undo take back everything the edit recorded, even when
  // it consists of many small steps.
  undoredo.endBlock().undo();
  expect(describeMesh(mesh)).toEqual(before);
  undoredo.redo();
  expect(describeMesh(mesh)).toEqual(after);
  // The mesh is in its edited state again here, and callers go on to use the elements in the
  // result, so redo has to bring back the same objects and not equal copies.
  return result;
}

function expectSolid(mesh: Mesh, volume: number): void {
  const triangles = structuredGeometryToBuffer(mesh);
  expect(countOpenEdges(triangles)).toBe(0);
  expect(getVolume(triangles)).toBeCloseTo(volume);
}

describe("splitting and slicing", () => {
  it("interpolates UVs from either end of an edge, and along a path", () => {
    const mesh = withUvs(makeGrid(2, 1));
    // Vertices 1 and 4 are the ends of the inner edge at x = 1, so a quarter of the way is (1,
    // 0.25). The grid's 6 vertices and 7 edges each grow by one, and both faces gain a corner.
    const cut = edit(mesh, (undoredo) => splitEdge(mesh, undoredo, edge(mesh, 1, 4), 0.25));
    expect([cut.toArray(), counts(mesh)]).toEqual([
      [1, 0.25, 0],
      [7, 8, 2],
    ]);
    // The path starts at the new vertex and ends at an existing corner, so just its middle point
    // is added: one vertex, two edges and one more face, with the total area still 2.
    edit(mesh, (undoredo) =>
      splitFaceBySimplePath(mesh, undoredo, [cut, new Vertex(0.4, 0.5), vertices(mesh)[3]]),
    );
    expect([counts(mesh), mesh.getSurfaceArea()]).toEqual([[8, 10, 3], 2]);
    expectUvsAtPositions(mesh);
  });

  // A cube has 8 vertices, 12 edges and 6 faces. The middle cut adds 4 vertices, splits 4 edges
  // and divides 4 faces: 12, 20, 10. The second plane contains two whole edges, so it adds no
  // vertices, just a diagonal on two faces. The third crosses 6 edges and all 6 faces: 14, 24, 12.
  it.each([
    ["across the middle", Z, [12, 20, 10], 4],
    ["through two edges", new Vector3(1, 1, 0).normalize(), [8, 14, 8], 4],
    ["into a hexagon", new Vector3(1, 1, 1).normalize(), [14, 24, 12], 6],
  ])("slices a cube %s", (_, normal, expected, cutCount) => {
    const mesh = makeCubeMesh();
    const options = { origin: new Vector3(0.5, 0.5, 0.5), normal, outCutVertices: [] };
    expect(edit(mesh, (undoredo) => sliceByPlane(mesh, undoredo, options))).toBe(true);
    expect([counts(mesh), options.outCutVertices.length]).toEqual([expected, cutCount]);
    expectSolid(mesh, 1);
  });

  it("slices both arms of a concave face", () => {
    // The outline is a U with an area of 5. The cut at y = 1.5 takes a piece of 1 by 0.5 off each
    // arm and leaves 4, so one face has to become three.
    const mesh = withUvs(
      makeMesh(points(0, 0, 3, 0, 3, 2, 2, 2, 2, 1, 1, 1, 1, 2, 0, 2), [[0, 1, 2, 3, 4, 5, 6, 7]]),
    );
    edit(mesh, (undoredo) => sliceByPlane(mesh, undoredo, { origin: new Vector3(0, 1.5, 0), normal: Y }));
    expect(rounded(faces(mesh).map((face) => face.getSurfaceArea())).sort()).toEqual([0.5, 0.5, 4]);
    expectUvsAtPositions(mesh);
  });

  it("leaves a face whole when only one of its edges may be cut", () => {
    const mesh = makeGrid(1, 1);
    // The plane also crosses the opposite edge, but that one is not in the set.
    const edgesToCutSet = new Set([edge(mesh, 0, 1)]);
    expect(sliceByPlane(mesh, null, { origin: new Vector3(0.5, 0, 0), normal: X, edgesToCutSet })).toBe(
      false,
    );
    // The permitted edge is split although the call returns false: the face keeps its single
    // outline with a fifth corner, and the set grows from one edge to two.
    expect([counts(mesh), edgesToCutSet.size]).toEqual([[5, 5, 1], 2]);
  });

  // The first square lies before the plane and stays. The second has heights of -0.25 and 0.75, so
  // its cut is at t = 0.25 and leaves an area of 0.25; the third disappears. Validity is checked
  // directly, as this edit takes no recorder.
  it("clips faces at a plane", () => {
    const mesh = makeGrid(3, 1);
    clipGeometry(mesh, new Vector3(1.25, 0, 0), X);
    expectValid(mesh);
    expect(faces(mesh).map((face) => face.getSurfaceArea())).toEqual([1, 0.25]);
  });
});

describe("flipping edges and filling loops", () => {
  it("flips only the edges between two triangles", () => {
    const mesh = makeMesh(points(-2, 0, 2, 0, 0, 1, 0, -1), [
      [0, 1, 2],
      [1, 0, 3],
    ]);
    // A border edge has one face, so there is no second triangle to flip it with. The edge between
    // two quads further down is refused as well.
    expect(flipEdge(mesh, null, edge(mesh, 0, 2))).toBeNull();
    expect(edit(mesh, (undoredo) => flipEdge(mesh, undoredo, edge(mesh, 0, 1)))?.edge).toBe(edge(mesh, 2, 3));
    expect(faces(mesh).map((face) => face.getNormal().z)).toEqual([1, 1]);
    const quads = makeGrid(2, 1);
    expect(flipEdge(quads, null, edge(quads, 1, 4))).toBeNull();
  });

  it("merges the squarest pair of triangles, unless it is bent", () => {
    // The middle two triangles form the unit square. The first could also pair with its neighbour,
    // but into a lopsided quad, and the last stands upright on the edge it shares, so that pair is
    // bent. The two left over come first in the result, before the quad.
    const mesh = makeMesh(
      [...UNIT_SQUARE, [1.9, 0.5], [0.5, 1, 1]],
      [
        [1, 4, 2],
        [0, 1, 2],
        [0, 2, 3],
        [3, 2, 5],
      ],
    );
    const result = [...edit(mesh, (undoredo) => quadify(mesh, undoredo))];
    expect(result.map((face) => face.vertices.length)).toEqual([3, 3, 4]);
    expect([result[2].getCenter().toArray(), result[2].getNormal().z]).toEqual([[0.5, 0.5, 0], 1]);
  });

  // The outer square has an area of 16 and the hole 1. The first number is the area of the whole
  // mesh, the second that of the returned faces. If the old face stayed, the first case would give
  // 31 instead of 15.
  it.each([
    [{}, 15, 15],
    [{ triangulateHoles: true }, 16, 16],
    [{ triangulateHoles: true, selectOnlyHoles: true }, 16, 1],
  ])("fills around a hole, in place of the old face: %o", (options, area, selectedArea) => {
    const mesh = makeMesh([...points(-1, -1, 3, -1, 3, 3, -1, 3), ...UNIT_SQUARE], [[0, 1, 2, 3]]);
    const polygon = {
      vertices: vertices(mesh).slice(0, 4),
      holesVertices: [vertices(mesh).slice(4), []],
      ...options,
    };
    const filling = [...edit(mesh, (undoredo) => insertTriangulatedPolygon(mesh, undoredo, polygon))!];
    // A face that points down counts as negative, so a filling with mixed orientation misses the
    // expected sum even though its plain area is right.
    const signedArea = filling.reduce((sum, face) => sum + face.getSurfaceArea() * face.getNormal().z, 0);
    expect(rounded([mesh.getSurfaceArea(), signedArea])).toEqual([area, selectedArea]);
  });

  it("keeps the old face when a loop can't be filled", () => {
    const logged = vi.spyOn(console, "error").mockImplementation(() => {});
    // The hole lies wholly outside the outline, so it can't be joined to it.
    const mesh = makeMesh([...UNIT_SQUARE, ...points(5, 5, 6, 5, 6, 6)], [[0, 1, 2, 3]]);
    const before = describeMesh(mesh);
    const polygon = { vertices: vertices(mesh).slice(0, 4), holesVertices: [vertices(mesh).slice(4)] };
    // The array is evaluated from left to right, so the second description is made after the
    // failed attempt.
    expect([insertTriangulatedPolygon(mesh, null, polygon), describeMesh(mesh)]).toEqual([null, before]);
    expect(logged.mock.calls).toEqual([["Triangulation was not able to finish with 42 tries"]]);
    logged.mockRestore();
  });

  it("finds a loop of edges, but no open chain and none with a loose chord", () => {
    const mesh = makeWireLoop(UNIT_SQUARE);
    const edges = [...mesh.edgesSet];
    expect(getVertexLoopFromEdges(edges)).toEqual(vertices(mesh));
    expect(getVertexLoopFromEdges(edges.slice(1))).toEqual([]);
    // The chord is not among the edges passed below, since that list was copied earlier. The
    // search must therefore notice it through the vertices.
    mesh.addEdgeFromVertices(null, vertices(mesh)[0], vertices(mesh)[2]);
    expect(getVertexLoopFromEdges(edges)).toEqual([]);
  });
});

describe("removing and merging", () => {
  // The grid starts with 6 vertices, 7 edges and 2 faces. Both collapses lose one vertex and one
  // edge and keep both faces, now with fewer corners where they met the edge. Removing a face
  // leaves its vertices and edges behind.
  it.each<[string, (mesh: Mesh, undoredo: UndoRedo) => unknown, number[]]>([
    ["collapses an edge", (mesh, undoredo) => collapseEdge(mesh, undoredo, edge(mesh, 1, 4)), [5, 6, 2]],
    [
      "collapses vertices",
      (mesh, undoredo) => collapseVertices(mesh, undoredo, vertices(mesh).slice(0, 2)),
      [5, 6, 2],
    ],
    [
      "removes a selection",
      (mesh, undoredo) => removeSelection(mesh, undoredo, select([faces(mesh)[0]])),
      [6, 7, 1],
    ],
  ])("%s", (_, run, expected) => {
    const mesh = withUvs(makeGrid(2, 1));
    edit(mesh, (undoredo) => run(mesh, undoredo));
    expect(counts(mesh)).toEqual(expected);
  });

  it("puts merged vertices at their centre or at the last one", () => {
    // The default parameter makes a fresh grid for each call, as the merge changes the mesh it is
    // given.
    const merge = (retainLast: boolean, mesh = makeGrid(2, 1)) =>
      collapseVertices(mesh, null, vertices(mesh).slice(1, 3), retainLast)!.x;
    expect([merge(false), merge(true)]).toEqual([1.5, 2]);
  });

  it("welds only exactly equal positions", () => {
    // The fourth point has x = -0, which must weld to the first, while 1.0000001 must stay apart
    // from 1. So 6 vertices become 5, and the triangles share a corner but no edge.
    const mesh = makeMesh(points(0, 0, 1, 0, 1, 1, -0, 0, 1, 1.0000001, 0, 1), [
      [0, 1, 2],
      [3, 4, 5],
    ]);
    edit(mesh, (undoredo) => weldPointsOnTheSamePosition(mesh, undoredo));
    expect(counts(mesh)).toEqual([5, 6, 2]);
  });

  it("drops triangles without area", () => {
    // The first triangle has its corners on one line. Nine normal components afterwards mean three
    // vertices, so the point that it alone used is gone too.
    const geometry = makeGeometry(
      [
        [0, 0, 0],
        [1, 0, 0],
        [2, 0, 0],
        [0, 1, 0],
      ],
      [0, 1, 2, 0, 1, 3],
    );
    removeFacesWithZeroSurfaceAreaFromBufferGeometry(geometry);
    expect(rounded(geometry.normals!)).toEqual([0, 0, 1, 0, 0, 1, 0, 0, 1]);
  });
});

describe("orientation", () => {
  // Face 0 is also the one handed to the unifying step. When it is itself flipped, copying its
  // direction to its neighbours would turn the whole cube inward, so the result must not depend on
  // that face being right.
  it.each([[[0]], [[3]], [[0, 1, 2, 3, 4, 5]]])(
    "turns a cube outward whose faces %o are flipped",
    (flipped) => {
      const mesh = makeCubeMesh();
      edit(mesh, (undoredo) => flipNormals(mesh, undoredo, new Set(flipped.map((i) => faces(mesh)[i]))));
      edit(mesh, (undoredo) => unifyNormals(mesh, undoredo, new Set([faces(mesh)[0]])));
      expectSolid(mesh, 1);
    },
  );

  it.each([
    [1, 1],
    [2, -1],
  ])("turns a flat patch up only when it has no inner vertex", (size, z) => {
    const mesh = makeGrid(size, size);
    flipNormals(mesh);
    unifyNormals(mesh);
    expect(faces(mesh)[0].getNormal().z).toBe(z);
  });
});

describe("extrusion", () => {
  function extrude(mesh: Mesh, selection: Selection): boolean {
    const result = edit(mesh, (undoredo) => duplicateSelection(mesh, undoredo, selection));
    // The copies start on top of their sources, so without this move the solid would have no
    // volume. It happens after the undo check and is not recorded.
    for (const copy of result.oldToNewVertexMap.values()) copy.z += 2;
    return result.automagicClosing;
  }

  it("closes a flat shape with a hole into a solid", () => {
    // Without its middle square the grid has 8 faces, and a height of 2 gives 16. The selection
    // has no neighbours, so the old faces stay as the bottom; they point the same way as the
    // copies, which is why the normals are unified before measuring.
    const mesh = makeGrid(3, 3, [4]);
    expect(extrude(mesh, select(mesh.facesSet))).toBe(true);
    unifyNormals(mesh);
    expectSolid(mesh, 16);
  });

  it("caps a free loop of edges first", () => {
    const mesh = makeWireLoop(points(0, 0, 2, 0, 2, 1, 1, 1, 1, 2, 0, 2));
    const selection = new Selection();
    selection.addEdges(mesh.edgesSet);
    expect(extrude(mesh, selection)).toBe(true);
    unifyNormals(mesh);
    expectSolid(mesh, 6);
  });

  it("pulls a patch out of a surface and removes what was inside", () => {
    const mesh = makeCubeMesh();
    subdivideFlat(mesh);
    expect(extrude(mesh, select(faces(mesh).filter((face) => face.getCenter().z === 1)))).toBe(false);
    // The top patch has 9 vertices, one of them inside. From 26, 48 and 24: vertices lose 1 and
    // gain 9; edges lose 4 inside and gain 12 copied and 8 upright ones; faces lose 4 and gain 4
    // caps and 8 walls.
    expect(counts(mesh)).toEqual([34, 64, 32]);
    expectSolid(mesh, 3);
  });

  it("extrudes faces one by one, in the mesh of the selection's object", () => {
    const mesh = makeGrid(2, 1);
    const selection = select(mesh.facesSet);
    expect(() => extrudeFacesUngrouped(null, selection)).toThrow("invalid input");
    selection.object = new BufferObject(mesh);
    expect(edit(mesh, (undoredo) => extrudeFacesUngrouped(undoredo, selection)).getFaces().size).toBe(2);
    // Each square gets 4 vertices, 8 edges and 5 faces of its own and loses its old face.
    // Neighbouring caps share nothing, so 6 + 8 = 14, 7 + 16 = 23 and 2 - 2 + 10 = 10.
    expect(counts(mesh)).toEqual([14, 23, 10]);
  });

  it("copies a selection into a mesh of its own, with joined UVs", () => {
    const mesh = withUvs(makeGrid(3, 1));
    const selection = new Selection();
    selection.addVertices(vertices(mesh).filter(({ x }) => x > 0));
    const copy = getSplitSelectionGeometry(mesh, selection);
    // Two squares have all their corners selected; the one reaching x = 0 is left out. Six UV
    // vertices for eight face corners show that the UVs are joined, and the source selection must
    // not gain faces.
    expect([
      counts(copy),
      copy.getTextureGeometry(TEXCOORD0)!.verticesSet.size,
      selection.getFaces().size,
    ]).toEqual([[6, 7, 2], 6, 0]);
    expectUvsAtPositions(copy);
  });
});

describe("subdivision", () => {
  // A pass adds a vertex per edge and per face: 8 + 12 + 6 = 26. For a corner at 1, the three face
  // centres average 1/3 and the three edge middles 2/3 on each axis, so it moves to (1/3 + 2 *
  // 2/3) / 3 = 5/9.
  it.each([
    [1, [26, 48, 24], 5 / 9],
    [2, [98, 192, 96], 55 / 108],
  ])("smooths a cube in %d passes", (subs, expected, corner) => {
    const mesh = makeCubeMesh();
    for (const vertex of mesh.verticesSet) vertex.multiplyScalar(2).subScalar(1);
    const last = vertices(mesh)[7];
    edit(mesh, (undoredo) => subdivide(mesh, undoredo, { subs }));
    expect([counts(mesh), rounded(last, 6)]).toEqual([expected, rounded([corner, corner, corner], 6)]);
  });

  it("keeps the corners of a selected sheet, and smooths its borders along themselves", () => {
    const mesh = makeGrid(2, 1);
    const [corner, border] = vertices(mesh);
    border.y = -1;
    const selection = select(mesh.facesSet);
    edit(mesh, (undoredo) => subdivide(mesh, undoredo, { selection }));
    // The border vertex keeps 6/8 of itself and takes 1/8 from each neighbour along the border: y
    // = -1 * 6/8 = -0.75, as both neighbours have y = 0. Its inner edge has no influence.
    expect([counts(mesh), rounded([...corner, ...border])]).toEqual([
      [15, 22, 8],
      [0, 0, 0, 1, -0.75, 0],
    ]);
    expect([...selection.getFaces()]).toEqual(faces(mesh));
  });

  it("splits UVs, and hands indices down", () => {
    const mesh = withUvs(makeGrid(2, 2));
    const maps = {
      originalEdgeIndexMap: new Map([[edge(mesh, 0, 1), 7]]),
      originalFaceIndexMap: new Map([[faces(mesh)[3], 9]]),
    };
    edit(mesh, (undoredo) => subdivide(mesh, undoredo, { subs: 2, ...maps }));
    expectUvsAtPositions(mesh);
    expect(Array.from(maps.originalEdgeIndexMap.keys(), (half) => half.getCenter().x).sort()).toEqual([
      0.125, 0.375, 0.625, 0.875,
    ]);
    // Two passes turn each of the 4 faces into 16, so the descendants of the last face are the
    // final 16 of 64.
    expect([...maps.originalFaceIndexMap.keys()]).toEqual(faces(mesh).slice(48));
  });

  it("adds the new points to the neighbours of a selection", () => {
    const mesh = makeGrid(3, 3);
    edit(mesh, (undoredo) => subdivide(mesh, undoredo, { selection: select([faces(mesh)[4]]) }));
    // The middle square becomes four, the diagonal neighbours keep four corners, and the four
    // beside it get a fifth at the split edge. Otherwise the surface would have a gap in its
    // topology there.
    expect(
      faces(mesh)
        .map((face) => face.vertices.length)
        .join(""),
    ).toBe("444444445555");
    expect(
      rounded([mesh.getSurfaceArea(), ...new Set(faces(mesh).map((face) => face.getNormal().z))]),
    ).toEqual([9, 1]);
  });

  it("joins faces that meet in one vertex again after every pass", () => {
    const mesh = makeMesh(
      [...UNIT_SQUARE, ...points(2, 1, 2, 2, 1, 2)],
      [
        [0, 1, 2, 3],
        [2, 4, 5, 6],
      ],
    );
    edit(mesh, (undoredo) => subdivide(mesh, undoredo, { subs: 2, selection: select(mesh.facesSet) }));
    // Each square ends with 25 vertices and 40 edges. Sharing one vertex gives 49; a corner that
    // came apart would give 50.
    expect([counts(mesh), rounded([mesh.getSurfaceArea()])]).toEqual([[49, 80, 32], [2]]);
  });

  it("keeps creases for as many passes as their sharpness says", () => {
    const getCreasedVolume = (sharpness: number, mesh = makeCubeMesh()) => {
      subdivide(mesh, null, {
        subs: 2,
        edgeSharpnessMap: new Map(Array.from(mesh.edgesSet, (side) => [side, sharpness])),
      });
      return getVolume(structuredGeometryToBuffer(mesh));
    };
    const volumes = [0, 0.5, 1, 2].map((sharpness) => getCreasedVolume(sharpness));
    // Removing duplicates and sorting gives back the same list just when the volumes strictly
    // increase with sharpness. At 2, the creases last through both passes and the cube keeps its
    // full volume.
    expect([...new Set(volumes)].sort()).toEqual(volumes);
    expect(volumes[3]).toBeCloseTo(1);
  });

  it("changes nothing when the topology is broken", () => {
    const mesh = makeCubeMesh();
    // The face now has four corners but three edges; the check has to come before the first
    // change, or the comparison below fails.
    faces(mesh)[5].edges.pop();
    const before = describeMesh(mesh);
    expect(() => subdivide(mesh)).toThrow("Incorrect mesh topology, unable to subdivide");
    expect(describeMesh(mesh)).toEqual(before);
  });

  it("splits without smoothing", () => {
    const mesh = makeCubeMesh();
    const indices = new Map([[edge(mesh, 0, 1), 3]]);
    edit(mesh, (undoredo) => subdivideFlat(mesh, undoredo, indices));
    // The counts equal those of one smoothing pass, so the volume of 1 is what tells the two
    // apart. Both halves of the indexed edge inherit its 3.
    expect([counts(mesh), [...indices.values()]]).toEqual([
      [26, 48, 24],
      [3, 3],
    ]);
    expectSolid(mesh, 1);
  });
});
