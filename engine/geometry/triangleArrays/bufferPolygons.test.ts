/*
 * Checks polygon outlines, groups, corner numbering, array reduction and outline edges on small
 * meshes with known answers. Letters serve as vertex keys where only the chaining matters, and
 * random triangles are compared with a slow, literal version of the same rules. The edge cache is
 * followed across a change of revision.
 */
import { describe, expect, it, vi } from "vitest";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { makeCube, makeGeometry, makeSquare } from "../testing/testGeometries";
import { QeltBufferGeometry } from "./bufferGeometry";

const getOutline = QeltBufferGeometry.getNgonVerticesFromTriangulation;

describe("polygon outlines", () => {
  // In "abc adc" the edge ca occurs twice in the same direction and still cancels, leaving ab, bc,
  // ad and dc. The chain ends at b, then c, where nothing leads on; the last end moves to the
  // front, which gives "cb".
  it.each([
    ["", ""],
    ["abc", "abc"],
    ["abc acd", "abcd"],
    ["mab mbc mcd mda", "abcd"],
    ["abc abc", ""],
    ["abc cba", ""],
    ["abc adc", "cb"],
    ["abc abd abe", "acabd"],
  ])("of the triangles %s", (triangles, outline) => {
    const keys = triangles.split(" ").filter(Boolean);
    expect(getOutline(keys.map((triangle) => [...triangle])).join("")).toBe(outline);
  });

  /** The definition, word for word: edges cancel in pairs, front first, and the rest is chained. */
  function chainOuterEdges(triangles: number[][]): number[] {
    const edges = triangles.flatMap(([a, b, c]) => [
      [a, b],
      [b, c],
      [c, a],
    ]);
    // After a removal `i` stays put, because the next edge has moved into its place. The twin
    // comes later in the list, so removing it first leaves `i` valid.
    for (let i = 0; i < edges.length; ) {
      const [start, end] = edges[i];
      const twin = edges.findIndex(
        ([s, e], j) => j > i && ((s === start && e === end) || (s === end && e === start)),
      );
      if (twin < 0) i++;
      else {
        edges.splice(twin, 1);
        edges.splice(i, 1);
      }
    }
    if (edges.length === 0) return [];
    const outline = [edges[0][1]];
    const pool = edges.slice(1);
    for (let i = pool.length; i > 0; i--) {
      const next = pool.findIndex(([start]) => start === outline[outline.length - 1]);
      if (next >= 0) outline.push(pool.splice(next, 1)[0][1]);
    }
    return [outline[outline.length - 1], ...outline.slice(0, -1)];
  }

  // These make 15, 150 and 1500 corners, on both sides of the 300 above which the outline code
  // finds edges by hash. With few keys, many edges coincide.
  it.each([5, 50, 500])("of %d triangles thrown together are chained in the same order", (count) => {
    const random = new MersenneTwister(count);
    for (const keyCount of [4, 20, count]) {
      const triangles = Array.from({ length: count }, () => [0, 0, 0].map(() => random.randomUInt(keyCount)));
      expect(getOutline(triangles)).toEqual(chainOuterEdges(triangles));
    }
  });
});

describe("polygon groups", () => {
  it("are completed by the triangles in none, which is reported", () => {
    const log = vi.spyOn(console, "error").mockImplementation(() => {});
    const cube = makeCube();
    // Only the group of triangles 0 and 1 remains, so 2 to 11 become groups of their own.
    cube.triangulations?.splice(1);
    const singles = Array.from({ length: 10 }, (_, i) => [i + 2]);
    expect(cube.getFullTriangulations(false)).toEqual([[0, 1], ...singles]);
    expect(log).not.toHaveBeenCalled();
    cube.getFullTriangulations();
    expect(log.mock.calls).toEqual([["implicit triangle"]]);
    cube.triangulations = null;
    // With no groups at all, single triangles are the expected form and nothing is reported.
    expect(cube.getFullTriangulations()).toHaveLength(12);
    expect(log).toHaveBeenCalledTimes(1);
    log.mockRestore();
  });

  it("number the corners that share a vertex within a polygon", () => {
    const geometry = makeSquare();
    geometry.vertices = new Float32Array(27);
    geometry.vertexIndices = new Uint32Array([4, 2, 9, 4, 9, 1, 4, 9, 1]);
    expect([...geometry.getIndicesFromNgons()]).toEqual([0, 1, 2, 0, 2, 3, 4, 5, 6]);
    geometry.triangulations = [[2], [0, 1]];
    // Numbers follow the order of the groups: triangle 2 takes 0 to 2, and the other polygon
    // counts on from 3.
    expect([...geometry.getIndicesFromNgons()]).toEqual([3, 4, 5, 3, 5, 6, 0, 1, 2]);
    geometry.triangulations = null;
    expect([...geometry.getIndicesFromNgons()]).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8]);
    geometry.vertexIndices = null;
    expect(geometry.getIndicesFromNgons()).toHaveLength(0);
  });

  it("reduce per-corner values to one per index and list outlines", () => {
    const reduce = QeltBufferGeometry.reduceArrayUsingIndices;
    const values = new Float32Array([10, 20, 30, 40]);
    // Index 5 occurs at corners 0 and 2, and the later value, 30, wins.
    expect(reduce([5, 7, 5, 9], values, 1)).toEqual([
      new Float32Array([30, 20, 40]),
      new Uint32Array([0, 1, 0, 2]),
    ]);
    const { vertexIndices, vertices, triangulations } = makeCube();
    const [positions, outlines] = reduce(vertexIndices ?? [], vertices, 3, triangulations);
    expect([positions.length, outlines.length]).toEqual([24, 24]);
    expect([...outlines.slice(0, 4)]).toEqual([0, 1, 2, 3]);
  });
});

describe("outline edges", () => {
  it("leave out the diagonals inside polygons and list shared edges once", () => {
    // The pairs hold corner numbers, where a vertex is represented by the last corner that has it.
    expect([...makeSquare().getEdgeArray()]).toEqual([3, 1, 3, 5, 1, 4, 4, 5]);
    expect(makeCube().getEdgeArray()).toHaveLength(2 * 12);
    const triangles = makeGeometry(
      [
        [0, 0, 0],
        [1, 0, 0],
        [1, 1, 0],
        [0, 1, 0],
      ],
      [0, 1, 2, 0, 2, 3],
    );
    expect(triangles.getEdgeArray()).toHaveLength(2 * 5);
    triangles.vertexIndices = null;
    triangles.markTransformed();
    expect([...triangles.getEdgeArray()]).toEqual([0, 1, 1, 2, 2, 0, 3, 4, 4, 5, 5, 3]);
  });

  it("are computed once per revision", () => {
    const geometry = makeSquare();
    const edges = geometry.getEdgeArray();
    geometry.triangulations = null;
    // The groups have changed but the revision has not, so the cached array comes back.
    expect(geometry.getEdgeArray()).toBe(edges);
    geometry.markTransformed();
    expect(geometry.getEdgeArray()).toHaveLength(2 * 5);
  });
});
