/*
 * Checks the normals, tangents, default UVs and outward orientation of triangle buffers, and their
 * creation from an attribute geometry. Small meshes are altered by hand, run through one or two
 * computations and compared with values worked out in the test. Some cases also read the revision,
 * which tells whether a call counted as a change. For crowded vertices, a plain comparison of all
 * planes gives the expected sum.
 */
import { describe, expect, it } from "vitest";
import { BufferAttribute, BufferGeometry, Matrix4, Vector3 } from "../../core/math";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import { bufferGeometryToStructured } from "../conversions";
import { UV_TYPE } from "../geometry";
import { makeCube, makeGeometry, makeSquare } from "../testing/testGeometries";
import { QeltBufferGeometry } from "./bufferGeometry";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

/**
 * Adding 0 turns -0 into 0, which `toEqual` would otherwise tell apart. A missing array becomes an
 * empty list.
 */
const rounded = (values: Iterable<number> | null | undefined) =>
  Array.from(values ?? [], (value) => Math.round(value * 1e5) / 1e5 + 0);

const repeat = (values: number[], times: number) => Array<number[]>(times).fill(values).flat();

describe("normals", () => {
  it("point to the side from which a triangle runs counter-clockwise, or along x without area", () => {
    const geometry = makeSquare();
    geometry.vertices.copyWithin(9, 9, 12);
    // All three corners of the second triangle land on (3, 3, 3), so it has no area and gets the
    // normal (1, 0, 0).
    geometry.vertices.fill(3, 9);
    geometry.computeNormals();
    expect(rounded(geometry.normals)).toEqual([...repeat([0, 0, 1], 3), ...repeat([1, 0, 0], 3)]);
  });

  it("stay as they are when smoothing finds no vertex ids", () => {
    const geometry = makeSquare();
    geometry.vertexIndices = null;
    const { revision } = geometry;
    geometry.computeSmoothNormals(180);
    expect([geometry.normals, geometry.revision]).toEqual([null, revision]);
  });

  // Neighbouring sides of a cube are 90 degrees apart and the threshold itself does not count as
  // near, so 90 keeps them flat while 91 joins them. Comparisons with NaN are false, which also
  // leaves the sides flat.
  it.each([
    [0, false],
    [90, false],
    [91, true],
    [180, true],
    [Number.NaN, false],
  ])("of a cube smoothed at %d degrees", (threshold, isSmooth) => {
    const cube = makeCube();
    cube.computeNormals();
    const flat = rounded(cube.normals);
    cube.computeSmoothNormals(threshold);
    // Each side counts once at a corner, whether one or two of its triangles meet there.
    const toCorner = rounded(cube.vertices.map((value) => (2 * value) / Math.sqrt(3)));
    // For corners at 0.5 or -0.5, doubling gives 1 or -1 per coordinate, and dividing by √3 makes
    // the length 1.
    expect(rounded(cube.normals)).toEqual(isSmooth ? toCorner : flat);
  });

  it("weigh polygons by area and compare with the corner's own polygon only", () => {
    // Two triangles with an angle of 60 degrees between their normals, the first four times as large.
    const [c, s] = [Math.cos(Math.PI / 3), Math.sin(Math.PI / 3)];
    // The cross products are (0, 0, 4) for the first triangle and (-s, 0, c) for the second, so
    // their sum is (-s, 0, 4 + c).
    const geometry = makeGeometry(
      [
        [-4, 0, 0],
        [0, 0, 0],
        [0, 1, 0],
        [c, 0, s],
      ],
      [0, 1, 2, 1, 3, 2],
    );
    geometry.computeSmoothNormals(61);
    const mean = [-s, 0, 4 + c].map((value) => value / Math.hypot(s, 4 + c));
    // Floats 3 to 14 are corners 1 to 4. The first three lie on the two shared vertices, while
    // corner 4 lies on a vertex of the second triangle alone and keeps that triangle's normal.
    expect(rounded(geometry.normals?.slice(3, 15))).toEqual(rounded([...mean, ...mean, ...mean, -s, 0, c]));
    geometry.computeSmoothNormals(59);
    expect(rounded(geometry.normals?.slice(3, 15))).toEqual(rounded([0, 0, 1, 0, 0, 1, -s, 0, c, -s, 0, c]));
  });

  it("add up all near polygons at a vertex of very many, in both forms of mesh", () => {
    const random = new MersenneTwister(3);
    const point = () => [0, 0, 0].map(() => random.random() - 0.5) as [number, number, number];
    const count = 1500;
    const corners = Array.from({ length: 2 * count }, point);
    // All triangles meet in vertex 0, the origin. The cross product of the other two corners is
    // therefore normal to the triangle and twice its area in length, which is its weight in the
    // sum.
    const triangles = Array.from({ length: count }, (_, i) => [0, 2 * i + 1, 2 * i + 2]);
    const geometry = makeGeometry([[0, 0, 0], ...corners], triangles.flat());
    const planes = triangles.map(([, a, b]) => {
      const cross = new Vector3(...corners[a - 1]).cross(new Vector3(...corners[b - 1]));
      return { normal: cross.clone().normalize(), cross };
    });
    geometry.computeSmoothNormals(40);
    const mesh = bufferGeometryToStructured(geometry);
    mesh.computeSmoothNormals(40);
    const faces = [...mesh.facesSet];
    for (let i = 0; i < count; i += 50) {
      const { normal } = planes[i];
      const sum = new Vector3();
      for (const near of planes) if (normal.angleTo(near.normal) < (40 * Math.PI) / 180) sum.add(near.cross);
      sum.normalize();
      expect(new Vector3().fromArray(geometry.normals!, 9 * i).distanceTo(sum)).toBeLessThan(1e-5);
      expect(faces[i].normals[0].distanceTo(sum)).toBeLessThan(1e-5);
    }
  });

  it("take little time at a vertex of very many polygons that hardly differ", { timeout: 30_000 }, () => {
    const random = new MersenneTwister(3);
    const count = 100_000;
    const point = () => [random.random() - 0.5, random.random() - 0.5, 1e-4 * random.random()] as const;
    const corners = Array.from({ length: 2 * count }, point);
    const geometry = makeGeometry(
      [[0, 0, 0], ...corners],
      Array.from({ length: count }, (_, i) => [0, 2 * i + 1, 2 * i + 2]).flat(),
    );
    // Comparing all pairs of 100,000 polygons would take 10^10 steps per call. The heights below
    // 1e-4 keep the normals close together, and the timeout is the check on speed.
    for (const angle of [0.001, 0.1]) geometry.computeSmoothNormals(angle);
    expect(geometry.normals?.every(Number.isFinite)).toBe(true);
  });

  it("take a triangle for its first polygon only and ignore triangles that don't exist", () => {
    const cube = makeCube();
    // Triangle 1 is listed twice, 99 lies beyond the cube's 12 triangles, one group is empty, and
    // triangles 3 to 11 are in none.
    cube.triangulations = [[0, 1], [1, 99], [], [2]];
    cube.vertexIndices?.forEach((id, i, ids) => {
      ids[i] = id * 1e8; // wide gaps between ids
    });
    cube.computeSmoothNormals(10);
    const smooth = rounded(cube.normals);
    cube.computeNormals();
    expect(smooth).toEqual(rounded(cube.normals));
  });
});

describe("tangents", () => {
  it("need normals and first UVs, and leave the revision on request", () => {
    const geometry = makeSquare();
    const { revision } = geometry;
    // Neither this call nor the next can compute anything: the first lacks normals and the second
    // lacks UVs.
    geometry.computeTangents();
    geometry.normals = Float32Array.from(repeat([0, 0, 1], 6));
    geometry.computeTangents();
    expect([geometry.hasTangents(), geometry.revision]).toEqual([false, revision]);
    geometry.uvs.set(TEXCOORD0, new Float32Array([0, 0, 0, 1, -1, 1, 0, 0, -1, 1, -1, 0]));
    geometry.computeTangents(false);
    expect([rounded(geometry.tangents), geometry.revision]).toEqual([repeat([0, -1, 0, 1], 6), revision]);
    const { tangents } = geometry;
    // The size still fits, so the same array is filled again, and by default the revision goes up
    // by one.
    geometry.computeTangents();
    expect([geometry.tangents === tangents, geometry.revision]).toEqual([true, revision + 1]);
  });
});

describe("default UVs", () => {
  it("lay out each triangle of a mesh without polygon groups", () => {
    const geometry = makeSquare();
    geometry.triangulations = null;
    geometry.computeDefaultUvs(TEXCOORD1);
    expect(geometry.uvs.get(TEXCOORD1)).toEqual(Float32Array.from(repeat([0, 0, 1, 0, 0, 1], 2)));
    expect(geometry.uvIndices.has(TEXCOORD1)).toBe(false);
  });

  it("lay out the outline of a polygon, whose triangles share the UVs of inner edges", () => {
    const geometry = makeSquare();
    geometry.computeDefaultUvs(TEXCOORD0);
    // The outline gets the four corners of the unit square, and the second triangle repeats (0, 0)
    // and (1, 1) along the diagonal.
    expect(geometry.uvs.get(TEXCOORD0)).toEqual(new Float32Array([0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1]));
    expect(geometry.uvIndices.get(TEXCOORD0)).toEqual(new Uint32Array([0, 1, 2, 0, 2, 3]));
  });

  it("lay out larger polygons on a circle, with their inner points in the corner", () => {
    const rim = Array.from(
      { length: 6 },
      (_, i) => [Math.cos((i * Math.PI) / 3), Math.sin((i * Math.PI) / 3), 0] as const,
    );
    // Point 6 is the hub of six triangles and lies on no outer edge, hence its UV of (0, 0).
    const fan = rim.flatMap((_, i) => [6, i, (i + 1) % 6]);
    const geometry = makeGeometry([...rim, [0, 0, 0]], fan, [[0, 1, 2, 3, 4, 5]]);
    geometry.computeDefaultUvs(TEXCOORD0);
    const uvOf = ([x, y]: readonly number[]) => [x / 2 + 0.5, y / 2 + 0.5];
    expect(rounded(geometry.uvs.get(TEXCOORD0))).toEqual(
      rounded(rim.flatMap((point, i) => [0, 0, ...uvOf(point), ...uvOf(rim[(i + 1) % 6])])),
    );
  });
});

describe("outward orientation", () => {
  it("turns around the connected parts that face inward", () => {
    const inward = makeCube();
    inward.applyMatrix(new Matrix4().makeScale(-1, 1, 1));
    inward.flipFaceOrientation();
    const geometry = new QeltBufferGeometry();
    geometry.mergeGeometries([makeCube(5), inward]);
    const outward = rounded(geometry.normals?.slice(0, 108));
    geometry.correctNormalsToOutward();
    expect(geometry.revision).toBe(1);
    expect(rounded(geometry.normals?.slice(0, 108))).toEqual(outward);
    const stored = rounded(geometry.normals);
    geometry.computeNormals();
    expect(rounded(geometry.normals)).toEqual(stored);
    geometry.correctNormalsToOutward();
    // `computeNormals` accounts for the step from 1 to 2, so the second correction turned nothing.
    expect(geometry.revision).toBe(2);
    const dots = stored.slice(108).map((value, i) => value * geometry.vertices[108 + i]);
    // No normal component points against the coordinate of its corner, as is right for a cube
    // around the origin that faces outward.
    expect(Math.min(...dots)).toBeGreaterThanOrEqual(0);
  });
});

describe("a triangle geometry of the maths library", () => {
  const source = new BufferGeometry();
  source.setAttribute(
    "position",
    new BufferAttribute(
      Float32Array.from({ length: 36 }, (_, i) => (i * i) % 17),
      3,
    ),
  );

  it("gets the normals and UVs that it lacks", () => {
    const geometry = new QeltBufferGeometry().createFromAttributeGeometry(source);
    expect(geometry.getStats().faceCount).toBe(4);
    expect(geometry.vertices).toEqual(source.attributes.position.array);
    expect([geometry.hasNormals(), geometry.hasUVs(TEXCOORD0), geometry.hasVertexIndices()]).toEqual([
      true,
      true,
      false,
    ]);
  });

  it("keeps its indices as vertex and UV ids, of one group when asked", () => {
    const indexed = source.clone().setIndex([0, 1, 2, 7, 8, 9]);
    // Vertex n has the UV (2n, 2n + 1), so vertex 7 can be recognised by 14 and 15.
    indexed.setAttribute(
      "uv",
      new BufferAttribute(
        Float32Array.from({ length: 24 }, (_, i) => i),
        2,
      ),
    );
    indexed.addGroup(0, 3);
    indexed.addGroup(3, 3);
    // Group 1 covers places 3 to 5 of the index, which hold vertices 7, 8 and 9; their positions
    // are floats 21 to 29.
    const geometry = new QeltBufferGeometry().createFromAttributeGeometry(indexed, 1);
    expect(geometry.vertexIndices).toEqual(new Uint32Array([7, 8, 9]));
    expect(geometry.uvIndices.get(TEXCOORD0)).toEqual(new Uint32Array([7, 8, 9]));
    expect(geometry.uvs.get(TEXCOORD0)).toEqual(new Float32Array([14, 15, 16, 17, 18, 19]));
    expect(geometry.vertices).toEqual(source.attributes.position.array.slice(21, 30));
    expect(new QeltBufferGeometry().createFromAttributeGeometry(indexed).getStats().faceCount).toBe(2);
  });
});
