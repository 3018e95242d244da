/*
 * Exercises the geometry class as a whole: copying, building from indexed buffers, vertex ids,
 * transforms, skinning, measures and picking colours. Geometries are filled with running numbers,
 * or with values that can be worked out by hand, and then compared array by array. Several tests
 * also follow `revision`, because cached results such as the bounding box depend on it being
 * raised by changes and left alone otherwise.
 */
import { describe, expect, it, vi } from "vitest";
import { Matrix4 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { makeCube, makeGeometry, makeSquare } from "../testing/testGeometries";
import { QeltBufferGeometry } from "./bufferGeometry";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

const rounded = (values: Iterable<number>) =>
  Array.from(values, (value) => Math.round(value * 1e5) / 1e5 + 0);

/** Every array that a mesh can have, with values that differ between the corners. */
function makeFullGeometry(): QeltBufferGeometry {
  const geometry = makeSquare();
  // Unlike numbers per corner, these also differ between the components of a corner, so exchanged
  // components are noticed. The values are no unit vectors; tests that need real directions
  // replace them.
  const count = (width: number) => Float32Array.from({ length: 6 * width }, (_, i) => i);
  geometry.normals = count(3);
  geometry.tangents = count(4);
  geometry.uvs.set(TEXCOORD0, count(2));
  geometry.uvIndices.set(TEXCOORD0, new Uint32Array([0, 1, 2, 3, 4, 5]));
  geometry.joints = Uint16Array.from(count(4));
  geometry.jointWeights = count(4);
  geometry.morphTargets = [{ name: "wide", positions: count(3), normals: count(3), tangents: count(4) }];
  geometry.morphWeights = [0.5];
  return geometry;
}

it("is empty when new", () => {
  const geometry = new QeltBufferGeometry();
  expect(geometry.isEmpty()).toBe(true);
  expect(geometry.getStats()).toEqual({ vertexCount: 0, edgeCount: 0, faceCount: 0 });
  expect(geometry.getBoundaryBox()).toMatchObject({ min: { x: 0, y: 0, z: 0 }, max: { x: 0, y: 0, z: 0 } });
  expect([geometry.getSurfaceArea(), geometry.hasUVs(), geometry.hasJointData()]).toEqual([0, false, false]);
  // Without a type, `hasUVs` counts the entries of the map, so an empty array suffices. With a
  // type, it asks for values.
  geometry.uvs.set(TEXCOORD1, new Float32Array());
  expect([geometry.hasUVs(), geometry.hasUVs(TEXCOORD1)]).toEqual([true, false]);
});

/** All that a geometry holds, without its identity and caches. */
function contentOf(geometry: QeltBufferGeometry) {
  // Leaves out the id, the revision and the edge cache, in which equal geometries may differ.
  const { vertices, normals, uvs, tangents, joints, jointWeights, morphTargets, morphWeights } = geometry;
  const { triangulations, vertexIndices, uvIndices } = geometry;
  return {
    ...{ vertices, normals, uvs, tangents, joints, jointWeights, morphTargets, morphWeights },
    ...{ triangulations, vertexIndices, uvIndices },
  };
}

it("copies all content, keeps ids of its own and shares no array", () => {
  const source = makeFullGeometry();
  source.revision = 7;
  const clone = source.clone();
  expect(contentOf(clone)).toEqual(contentOf(source));
  // The clone counts its own changes: filling it is the first, whatever the source's revision of
  // 7.
  expect([clone.revision, clone.databaseId === source.databaseId]).toEqual([1, false]);
  clone.flipFaceOrientation();
  // The inner group is changed as well, because a copy of the outer list alone would still share
  // it.
  clone.triangulations?.[0].pop();
  expect(contentOf(source)).toEqual(contentOf(makeFullGeometry()));

  source.tangents = null;
  source.normals = null;
  source.vertexIndices = new Uint32Array();
  clone.copy(source);
  // Absent arrays take one form per attribute when copied: null normals become an empty array,
  // while empty vertex ids become null.
  expect([clone.hasTangents(), clone.normals, clone.vertexIndices]).toEqual([
    false,
    new Float32Array(),
    null,
  ]);

  clone.clear();
  expect(contentOf(clone)).toEqual(contentOf(new QeltBufferGeometry()));
  // Cloning, copying and clearing raise the revision once each. The flip in between doesn't, as it
  // leaves the marking to its caller.
  expect(clone.revision).toBe(3);
});

it("expands indexed buffers, morph targets included, and numbers vertices as they appear", () => {
  const perVertex = (width: number) =>
    Float32Array.from({ length: 10 * width }, (_, i) => Math.floor(i / width));
  const geometry = new QeltBufferGeometry();
  // Morph targets aren't an argument of the call. They are set beforehand, per vertex, and
  // expanded in place of the old arrays.
  geometry.morphTargets = [{ name: "open", positions: perVertex(3), tangents: perVertex(4) }];
  const uvs = new Map([
    [TEXCOORD0, perVertex(2)],
    [TEXCOORD1, null],
  ]);
  geometry.setFromIndexedBuffers(
    perVertex(3),
    [5, 3, 5, 7, 3, 9],
    perVertex(3),
    uvs,
    null,
    perVertex(4),
    perVertex(4),
  );
  // All components of input vertex v are v, so the expected arrays are simply the index list with
  // each entry repeated.
  const corners = (width: number) => [5, 3, 5, 7, 3, 9].flatMap((value) => Array(width).fill(value));
  // Ids follow first appearance, not the input numbers: 5, 3, 7 and 9 become 0, 1, 2 and 3. The
  // null UV set and the null tangents stay absent instead of being filled in.
  expect(contentOf(geometry)).toEqual({
    vertices: new Float32Array(corners(3)),
    normals: new Float32Array(corners(3)),
    tangents: null,
    joints: new Uint16Array(corners(4)),
    jointWeights: new Float32Array(corners(4)),
    uvs: new Map([[TEXCOORD0, new Float32Array(corners(2))]]),
    uvIndices: new Map([[TEXCOORD0, new Uint32Array([0, 1, 0, 2, 1, 3])]]),
    vertexIndices: new Uint32Array([0, 1, 0, 2, 1, 3]),
    morphTargets: [
      { name: "open", positions: new Float32Array(corners(3)), tangents: new Float32Array(corners(4)) },
    ],
    morphWeights: [],
    triangulations: null,
  });
});

describe("vertex ids", () => {
  // `a` is the position of `A` written with negative zeros, and `N` contains NaN, which equals
  // nothing, not even itself.
  const points = {
    A: [0, 0, 0],
    a: [-0, 0, -0],
    B: [1, 0, 0],
    C: [0, 1, 0],
    D: [1, 1, 0],
    N: [Number.NaN, 0, 0],
  };

  // Equal positions share an id between triangles but never within one, so a triangle without area
  // keeps three distinct vertices. In "AAB ABC" the second A gets id 1, and the next triangle's A
  // goes back to 0. In "NBC NBC" each N is a new vertex, while B and C are shared.
  it.each([
    ["ABC CBD", [0, 1, 2, 2, 1, 3]],
    ["AAB ABC", [0, 1, 2, 0, 2, 3]],
    ["ABC aCB", [0, 1, 2, 0, 2, 1]],
    ["AAA AAB", [0, 1, 2, 0, 3, 4]],
    ["NBC NBC", [0, 1, 2, 3, 1, 2]],
  ])("of the triangles %s", (triangles, ids) => {
    const geometry = new QeltBufferGeometry();
    const names = [...triangles.replace(" ", "")] as (keyof typeof points)[];
    geometry.vertices = Float32Array.from(names.flatMap((name) => points[name]));
    geometry.createVertexIndices();
    expect(geometry.vertexIndices).toEqual(new Uint32Array(ids));
    // Ids don't alter the shape, so creating them must not invalidate anything that is cached per
    // revision.
    expect(geometry.revision).toBe(0);
  });
});

describe("transforms", () => {
  it("leaves the geometry alone when the matrix is next to the identity", () => {
    const geometry = makeSquare();
    const { revision } = geometry;
    // A 32-bit float can tell 1 from 1.0000009, so an unchanged coordinate shows that the matrix
    // wasn't applied at all.
    geometry.applyMatrix(new Matrix4().makeTranslation(9e-7, 0, 0));
    expect([geometry.revision, geometry.vertices[3]]).toEqual([revision, 1]);
  });

  it("turns mirrored triangles around and keeps their normals pointing outward", () => {
    const geometry = makeCube();
    geometry.computeNormals();
    const { revision } = geometry;
    // A negative determinant mirrors the cube, which reverses the winding of its triangles as seen
    // from outside.
    geometry.applyMatrix(new Matrix4().makeScale(-2, 1, 1));
    expect(geometry.revision).toBe(revision + 1);
    const stored = rounded(geometry.normals ?? []);
    geometry.computeNormals();
    // Normals computed afresh follow the winding. They match the stored ones only if the transform
    // turned the triangles around as well.
    expect(rounded(geometry.normals ?? [])).toEqual(stored);
    // Nine values make one triangle, so this looks at its first corner. The product is negative
    // only where the normal's x points back towards x = 0.
    for (let i = 0; i < stored.length; i += 9) {
      expect(stored[i] * geometry.vertices[i]).toBeGreaterThanOrEqual(0);
    }
  });

  it("moves positions only and scales displacements", () => {
    const geometry = makeFullGeometry();
    // Normals along z and tangents along x with handedness -1 are true unit vectors, whose length
    // can be checked after the scaling.
    geometry.normals = Float32Array.from({ length: 18 }, (_, i) => (i % 3 === 2 ? 1 : 0));
    geometry.tangents = Float32Array.from({ length: 24 }, (_, i) => (i % 4 === 0 ? 1 : i % 4 === 3 ? -1 : 0));
    const before = geometry.clone();
    geometry.applyMatrix(new Matrix4().makeTranslation(5, 0, 0));
    // Only the x of each position moves. Normals, tangents and morph displacements are directions
    // or differences, which a translation doesn't affect.
    expect(contentOf(geometry)).toEqual({
      ...contentOf(before),
      vertices: before.vertices.map((v, i) => (i % 3 ? v : v + 5)),
    });
    geometry.applyMatrix(new Matrix4().makeScale(2, 2, 2));
    const [target] = geometry.morphTargets;
    // Displacements keep their scale instead of being normalised. Positions and tangents double,
    // from 5 to 10 and from 4 to 8, while normals go through the inverse transpose, which halves 5
    // to 2.5.
    expect([target.positions[5], target.normals?.[5], target.tangents?.[4]]).toEqual([10, 2.5, 8]);
    // The stored normals and tangents return to unit length, and the handedness isn't scaled.
    expect([geometry.normals[2], geometry.tangents[0], geometry.tangents[3]]).toEqual([1, 1, -1]);
  });

  it("exchanges the outer corners of a triangle in every array", () => {
    const geometry = makeFullGeometry();
    geometry.flipFaceOrientationSingle(1);
    // The corners 3 and 5 change places and the middle corner 4 stays, which reverses the winding:
    // 0, 2, 3 becomes 3, 2, 0.
    expect(geometry.vertexIndices).toEqual(new Uint32Array([0, 1, 2, 3, 2, 0]));
    expect(geometry.uvIndices.get(TEXCOORD0)).toEqual(new Uint32Array([0, 1, 2, 5, 4, 3]));
    // The slice starts at corner 2, which belongs to the untouched triangle 0. The three normals
    // after it are both exchanged and negated.
    expect(geometry.normals?.slice(6)).toEqual(
      new Float32Array([6, 7, 8, -15, -16, -17, -12, -13, -14, -9, -10, -11]),
    );
    expect(geometry.morphTargets).toEqual(makeFullGeometry().morphTargets);

    const whole = makeFullGeometry();
    whole.flipFaceOrientation();
    // Corner 0 now has the displacement of corner 2, and the reverse, so displacements stay with
    // the positions they belong to.
    expect(whole.morphTargets[0].positions.slice(0, 9)).toEqual(
      new Float32Array([6, 7, 8, 3, 4, 5, 0, 1, 2]),
    );
    expect(whole.tangents?.slice(0, 4)).toEqual(new Float32Array([8, 9, 10, 11]));
    const { joints, jointWeights } = makeFullGeometry();
    expect([whole.joints?.slice(0, 4), whole.jointWeights?.slice(0, 4)]).toEqual([
      joints?.slice(8, 12),
      jointWeights?.slice(8, 12),
    ]);
    whole.flipFaceOrientation();
    // Exchanging the same corners twice restores everything, which would fail if any array were
    // left out of one pass.
    expect(contentOf(whole)).toEqual(contentOf(makeFullGeometry()));
  });

  it("bakes a texture's mapping into the UVs", () => {
    const geometry = makeSquare();
    geometry.uvs.set(TEXCOORD0, new Float32Array([1, 0, 0.25, 0.25]));
    const { revision } = geometry;
    geometry.applyUVTransform(
      { repeatX: 2, repeatY: 2, offsetX: 0, offsetY: 0, rotation: Math.PI / 2 },
      TEXCOORD0,
    );
    // Doubling turns (1, 0) into (2, 0), and the quarter turn makes it (0, 2). Likewise (0.25,
    // 0.25) becomes (0.5, 0.5) and then (-0.5, 0.5).
    expect(rounded(geometry.uvs.get(TEXCOORD0) ?? [])).toEqual([0, 2, -0.5, 0.5]);
    geometry.applyUVTransform({ repeatX: 2, repeatY: 2, offsetX: 0, offsetY: 0, rotation: 0 }, TEXCOORD1);
    // The second call counts as a change too, although the square has no such UV set.
    expect(geometry.revision).toBe(revision + 2);
  });
});

describe("skinning", () => {
  const moved = new Matrix4().makeTranslation(2, 0, 0);

  // All three corners get the same joints and weights, so the triangle moves as a whole. An empty
  // weight list leaves the geometry without weights.
  function makeSkinned(joints: number[], weights: number[]): QeltBufferGeometry {
    const geometry = makeGeometry(
      [
        [0, 0, 0],
        [1, 0, 0],
        [0, 1, 0],
      ],
      [0, 1, 2],
    );
    geometry.joints = Uint16Array.from([joints, joints, joints].flat());
    geometry.jointWeights = Float32Array.from([weights, weights, weights].flat());
    return geometry;
  }

  it("blends joint matrices and divides by the sum of the weights", () => {
    const geometry = makeSkinned([0, 1, 0, 0], [0.5, 0.25, 0, 0]);
    const joints = [moved, new Matrix4()];
    const { min } = geometry.getBoundaryBox(undefined, new Matrix4().makeScale(3, 1, 1), joints);
    // Joint 0 moves by 2 with weight 0.5 and joint 1 stays put, so corner 0 lands at 2 * 0.5 /
    // 0.75 = 1.33333. The matrix comes after the joints and triples that to 4.
    expect(min.x).toBeCloseTo(4);
    geometry.applyJointTransforms(joints);
    expect(rounded(geometry.vertices.slice(0, 3))).toEqual([1.33333, 0, 0]);
    expect(makeSkinned([0, 0, 0, 0], [1, 0, 0, 0]).getJointMatrix([moved], 2)).toEqual(moved);
    // Measuring puts up with joint 9, which has no matrix. The box comes out as if joint 0 had the
    // full weight: x goes from 1 to 3, not to 2.
    expect(
      makeSkinned([9, 0, 0, 0], [0.5, 0.5, 0, 0]).getBoundaryBox(undefined, undefined, [moved]).max.x,
    ).toBe(3);
  });

  it("moves corners without weights by their first joint, as they are drawn", () => {
    const joints = [new Matrix4(), moved];
    // The weights add up to 0, so there is no sum to divide by. The first joint listed, number 1,
    // moves the corner from x = 1 to 3.
    const unweighted = makeSkinned([1, 0, 0, 0], [0, 0, 0, 0]);
    expect(unweighted.getBoundaryBox(undefined, undefined, joints).max.x).toBe(3);
    unweighted.applyJointTransforms(joints);
    expect(unweighted.vertices[3]).toBe(3);
  });

  it.each([
    ["without weights", [], "Trying to apply joint transforms on geometry without joint indices or weights"],
    [
      "with an unknown joint",
      [1, 0, 0, 0],
      "Joint index higher than count of provided matrices, aborting apply joint transform",
    ],
  ])("refuses a geometry %s", (_case, weights, message) => {
    // Silences the console and records its calls, so that the exact message can be checked.
    const log = vi.spyOn(console, "error").mockImplementation(() => {});
    const geometry = makeSkinned([0, 1, 0, 0], weights);
    const before = geometry.clone();
    const { revision } = geometry;
    // In the second case joint 1 lacks a matrix. Its weight is 0, yet that is enough to refuse the
    // whole geometry before any corner is moved.
    geometry.applyJointTransforms([moved]);
    expect(log.mock.calls).toEqual([[message]]);
    expect([geometry.vertices, geometry.revision]).toEqual([before.vertices, revision]);
    log.mockRestore();
  });
});

it("measures itself, and its own box once per revision", () => {
  const geometry = makeSquare();
  // Scaling both directions by 2 multiplies the area by 4.
  expect([geometry.getSurfaceArea(), geometry.getSurfaceArea(new Matrix4().makeScale(2, 2, 2))]).toEqual([
    1, 4,
  ]);
  const compute = vi.spyOn(geometry, "getBoundaryBox");
  // `toBe` compares identity: the second call has to return the very same box, without measuring
  // again.
  expect(geometry.getBBox()).toBe(geometry.getBBox());
  expect(compute).toHaveBeenCalledTimes(1);
  // The transform raises the revision, which makes the cached box outdated.
  geometry.applyMatrix(new Matrix4().makeScale(0.5, 0.5, 0.5));
  expect(geometry.getBBox().max).toMatchObject({ x: 0.5, y: 0.5, z: 0 });
});

it("gives each triangle its picking colour", () => {
  // The argument is the length of a vertex array, nine values per triangle, so this covers 256
  // triangles. The factor 255 turns colour fractions into byte values.
  const colors = Array.from(new QeltBufferGeometry().createSelectIndices(9 * 256), (value) => value * 255);
  // Rounding comes before `floor`, as 32-bit fractions may give 0.9999999 instead of 1, which
  // would be cut to 0.
  const colorOf = (corner: number) =>
    rounded(colors.slice(3 * corner, 3 * corner + 3)).map((c) => Math.floor(c));
  // The colour is the triangle number plus 1, with the lowest byte in blue. Corners 0 and 2 share
  // triangle 0 and its colour, and triangle 255 gives 256, which carries over into green.
  expect([colorOf(0), colorOf(2), colorOf(3), colorOf(3 * 255)]).toEqual([
    [0, 0, 1],
    [0, 0, 1],
    [0, 0, 2],
    [0, 1, 0],
  ]);
});
