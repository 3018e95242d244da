/*
 * Checks the UVs that the spherical, cylindrical, planar and box projections write for each
 * triangle corner, and the UV indices that go with them. Expected values are worked out by hand
 * for small shapes, with attention to poles, the seam and polygons without area. The last test
 * compares a projection at the origin with the same one moved, turned and scaled together with its
 * geometry.
 */
import { describe, expect, it } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { makeCube, makeGeometry, makeSquare } from "../testing/testGeometries";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { boxProject, cylindricalProject, planarProject, sphericalProject } from "./bufferProjections";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;
const ORIGIN = new Vector3();
const UPRIGHT = new Quaternion();
const UNIT = new Vector3(1, 1, 1);

type Triple = [number, number, number];

/** The UV pairs of all corners, rounded. */
const uvsOf = (geometry: QeltBufferGeometry, type: UV_TYPE = TEXCOORD0) => {
  // Rounding hides the error of 32-bit floats, and adding 0 turns -0 into 0 for toEqual.
  const uvs = Array.from(geometry.uvs.get(type)!, (value) => Math.round(value * 1e4) / 1e4 + 0);
  return Array.from({ length: uvs.length / 2 }, (_, i) => [uvs[2 * i], uvs[2 * i + 1]]);
};

describe("from an axis", () => {
  const onSeam = (u: number, z: number): Triple => [Math.cos(u * 2 * Math.PI), Math.sin(u * 2 * Math.PI), z];

  // A pole corner gets u = 0.5 and doesn't place the polygon, so in the first case the second
  // corner does. In the second case the polygon starts at u = 0.75, and its last corner follows to
  // 1 instead of wrapping to 0. The centre is no pole, because the comparison there is 0 < 0.
  it.each<[string, Triple[], sphere: number[][], cylinder: number[][]]>([
    [
      "a corner at the upper pole",
      [
        [0, 0, 0.5],
        [1, 0, 0],
        [0, 1, 0],
      ],
      [
        [0.5, 1],
        [0, 0.5],
        [0.25, 0.5],
      ],
      [
        [0.5, 1],
        [0, 0.5],
        [0.25, 0.5],
      ],
    ],
    [
      "a corner at the lower pole, after the first",
      [
        [0, -1, 0],
        [4e-6, 0, -0.5],
        [1e-3, 0, 0.5],
      ],
      [
        [0.75, 0.5],
        [0.5, 0],
        [1, 0.9994],
      ],
      [
        [0.75, 0.5],
        [0.5, 0],
        [1, 1],
      ],
    ],
    [
      "a corner at the centre",
      [
        [0, 0, 0],
        [0, 1, 0.25],
        [0, 1, -1],
      ],
      [
        [0.25, 1],
        [0.25, 0.578],
        [0.25, 0.25],
      ],
      [
        [0.25, 0.5],
        [0.25, 0.75],
        [0.25, -0.5],
      ],
    ],
  ])("places %s", (_name, points, sphere, cylinder) => {
    const geometry = makeGeometry(points, [0, 1, 2]);
    sphericalProject(geometry, ORIGIN, UPRIGHT, UNIT, TEXCOORD0);
    expect(uvsOf(geometry)).toEqual(sphere);
    // This writes over the spherical UVs in the same array.
    cylindricalProject(geometry, ORIGIN, UPRIGHT, UNIT, TEXCOORD0);
    expect(uvsOf(geometry)).toEqual(cylinder);
  });

  it("keeps a polygon whole across the seam", () => {
    const points = [onSeam(0.98, 0), onSeam(0.02, 0), onSeam(0.02, 0.5), onSeam(0.98, 0.5)];
    // The last argument joins triangles 0 and 1 into one polygon; without it each triangle is
    // placed by its own first corner.
    const quad = makeGeometry(points, [0, 1, 2, 2, 3, 0], [[0, 1]]);
    const triangles = makeGeometry(points, [0, 1, 2, 2, 3, 0]);
    for (const geometry of [quad, triangles]) {
      cylindricalProject(geometry, ORIGIN, UPRIGHT, UNIT, TEXCOORD0);
    }
    const first = [
      [0.98, 0.5],
      [1.02, 0.5],
      [1.02, 1],
    ];
    expect(uvsOf(quad)).toEqual([...first, [1.02, 1], [0.98, 1], [0.98, 0.5]]);
    // The second triangle starts at u = 0.02, so its other corners follow down to -0.02. The
    // shared corners now have different UVs in the two triangles and need UV vertices of their
    // own.
    expect(uvsOf(triangles)).toEqual([...first, [0.02, 1], [-0.02, 1], [-0.02, 0.5]]);
    expect([...quad.uvIndices.get(TEXCOORD0)!]).toEqual([0, 1, 2, 2, 3, 0]);
    expect([...triangles.uvIndices.get(TEXCOORD0)!]).toEqual([0, 1, 2, 3, 4, 5]);
  });
});

it("lays one texture over the plane's rectangle, into the asked set", () => {
  const geometry = makeSquare();
  planarProject(geometry, new Vector3(1, 1, 7), new Vector3(4, 0, 0), new Vector3(0, 2, 0), TEXCOORD1);
  // The texture is 4 wide and 2 high around (1, 1), so the point (0, 0) gets u = -1 / 4 + 0.5 =
  // 0.25 and v = -1 / 2 + 0.5 = 0.
  const [a, b, c, d] = [
    [0.25, 0],
    [0.5, 0],
    [0.5, 0.5],
    [0.25, 0.5],
  ];
  expect(uvsOf(geometry, TEXCOORD1)).toEqual([a, b, c, a, c, d]);
  expect(geometry.uvIndices.get(TEXCOORD1)).toEqual(geometry.vertexIndices);
  // The indices have to be a copy, or a later change to one array would alter the other.
  expect(geometry.uvIndices.get(TEXCOORD1)).not.toBe(geometry.vertexIndices);
  expect(geometry.hasUVs(TEXCOORD0)).toBe(false);
});

it("fills a texture on every side of a box and numbers the UV vertices side by side", () => {
  const geometry = makeCube();
  geometry.applyMatrix(new Matrix4().makeScale(2, 4, 6));
  // The negative width must not mirror the UVs: the box takes the absolute values of its scale.
  boxProject(geometry, ORIGIN, UPRIGHT, new Vector3(-2, 4, 6), TEXCOORD0);
  const uvs = uvsOf(geometry);
  const ids = geometry.uvIndices.get(TEXCOORD0)!;
  // The cube's sides are -z, +z, -y, +y, -x and +x, the box's +x, +y, +z, -x, -y and -z.
  [5, 2, 4, 1, 3, 0].forEach((side, i) => {
    const corners = [0, 1, 2, 3, 4, 5].map((corner) => 6 * i + corner);
    expect(new Set(corners.map((corner) => uvs[corner].join()))).toEqual(
      new Set(["0,0", "1,0", "0,1", "1,1"]),
    );
    // Numbers follow the order of the box's sides, not that of the triangles. With four UV
    // vertices to a side, those of side 5 start at 20 although its triangles come first.
    expect(corners.map((corner) => ids[corner] - 4 * side)).toEqual([0, 1, 2, 0, 2, 3]);
  });
  // Corner 6, the first of the +z side, starts at float 18. Its u is 2 / 4 + 0.5 = 1 and its v is
  // -1 / 2 + 0.5 = 0.
  const top = [...geometry.vertices.subarray(18, 21)];
  expect([top, uvs[6]]).toEqual([
    [-1, -2, 3],
    [1, 0], // u grows along -y and v along +x
  ]);
});

it("projects a polygon without direction from the first side", () => {
  // Corners on one line give a triangle normal of +X, which is exactly the first side's. There u
  // follows y and v follows z, each shifted by 0.5.
  const flat = makeGeometry(
    [
      [0, 0, 0],
      [0, 0.5, 0],
      [0, 1, 0],
    ],
    [0, 1, 2],
  );
  boxProject(flat, ORIGIN, UPRIGHT, UNIT, TEXCOORD0);
  expect(uvsOf(flat)).toEqual([
    [0.5, 0.5],
    [1, 0.5],
    [1.5, 0.5],
  ]);
});

it.each(Object.entries({ boxProject, sphericalProject, cylindricalProject }))(
  "%s moves with the projection",
  (_name, project) => {
    const center = new Vector3(3, -2, 1);
    const orientation = new Quaternion(1, 2, 3, 4).normalize();
    const scale = new Vector3(2, 3, 0.5);
    const expected = makeCube(0.2);
    const geometry = expected.clone();
    // Without vertex indices the projections must leave no UV indices either, as checked at the
    // end.
    geometry.vertexIndices = null;
    project(expected, ORIGIN, UPRIGHT, UNIT, TEXCOORD0);
    // The matrix scales, turns and then moves the cube; the projection undoes these steps in
    // reverse, so both cubes get the same UVs.
    geometry.applyMatrix(new Matrix4().compose(center, orientation, scale));
    project(geometry, center, orientation, scale, TEXCOORD0);
    expect(uvsOf(geometry)).toEqual(uvsOf(expected));
    expect(geometry.uvIndices.has(TEXCOORD0)).toBe(false);
  },
);
