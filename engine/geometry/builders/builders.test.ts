/*
 * Checks the shape builders by measuring what they return, with no stored meshes to compare with.
 * `shape` wraps each builder with defaults for a small shape, so a case names only the options it
 * changes. One table counts triangles, vertices and open edges and compares normals with windings;
 * another compares volumes with formulas. The rest pins the order of corners, the UVs and the
 * handling of odd parameters, and ends with the builders of polygon meshes.
 */
import { describe, expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../conversions";
import { UV_TYPE } from "../geometry";
import {
  countOpenEdges,
  getBounds,
  getTriangles,
  getVolume,
  isFinitePerCorner,
  rounded,
} from "../testing/measures";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { createBackdropPlanes, createTetrahedron } from "./backdrop";
import { createBox } from "./box";
import { createCone } from "./cone";
import { createCylinder, createTube } from "./cylinder";
import { createCircle, createPlane } from "./plane";
import { createPolyhedron } from "./polyhedron";
import { limitSegments, MAX_TRIANGLES } from "./shapeParameters";
import { createCapsule, createSphere, createTorus } from "./sphere";
import {
  createStructuredBox,
  createStructuredCone,
  createStructuredCylinder,
  createStructuredTorus,
} from "./structuredPrimitives";

const { PI } = Math;
const round = (roundness: number, roundnessSegments: number) => ({ roundness, roundnessSegments });

// Every builder with parameters for a small sharp shape, of which a case replaces some.
const shape = <Options>(create: (options: Options) => QeltBufferGeometry, defaults: NoInfer<Options>) =>
  Object.assign((options: Partial<Options> = {}) => create({ ...defaults, createUVs: true, ...options }), {
    defaults,
  });
const SHARP = round(0, 0);
const box = shape(createBox, {
  width: 100,
  height: 100,
  depth: 100,
  widthSegments: 1,
  heightSegments: 1,
  depthSegments: 1,
  ...SHARP,
});
const plane = shape(createPlane, { width: 100, depth: 100, widthSegments: 1, depthSegments: 1, ...SHARP });
const circle = shape(createCircle, { radius: 50, radiusSegments: 10, capSegments: 3 });
const sphere = shape(createSphere, { radius: 50, widthSegments: 3, heightSegments: 2 });
const capsule = shape(createCapsule, {
  radius: 25,
  height: 100,
  heightSegments: 1,
  capSegments: 4,
  radiusSegments: 16,
});
/**
 * An arc of 0 gives the whole ring, which has no open edge. An arc of 1.5 leaves two open ends of
 * 10 edges each, the 20 in the table below.
 */
const torus = shape(createTorus, {
  ringRadius: 50,
  tubeRadius: 20,
  tubeSegments: 10,
  ringSegments: 40,
  arc: 0,
});
const polyhedron = shape(createPolyhedron, { radius: 50, detail: 0 });
const COLUMN = { height: 100, radiusSegments: 8, heightSegments: 1, ...SHARP };
const cone = shape(createCone, { ...COLUMN, radiusBottom: 50, closeEnds: true });
const cylinder = shape(createCylinder, {
  ...COLUMN,
  radiusTop: 50,
  radiusBottom: 50,
  capSegments: 1,
  closeEnds: true,
});
const tube = shape(createTube, { ...COLUMN, innerRadius: 25, outerRadius: 50, sideSegments: 1 });
const backdrop = shape(createBackdropPlanes, {
  width: 2000,
  length: 3000,
  height: 1000,
  offset: 400,
  angle: (2 * PI) / 3,
  segments: 5,
});

/**
 * The wrappers ask for UVs by default, so they are missing only where a case turns them off.
 */
const getUvs = (geometry: QeltBufferGeometry) => geometry.uvs.get(UV_TYPE.TEXCOORD0)!;
const getUvIds = (geometry: QeltBufferGeometry) => geometry.uvIndices.get(UV_TYPE.TEXCOORD0)!;

// The counts check one another. A closed shape without a hole has half as many vertices as
// triangles, plus 2: 972 / 2 + 2 = 488 for the rounded box. With a hole through it the 2 falls
// away, as in the torus with 800 and 400. The sharp box shows that a roundness without segments
// rounds nothing.
it.each<[string, QeltBufferGeometry, triangles: number, vertices: number, openEdges: number]>([
  ["sharp box", box({ roundness: 10 }), 12, 8, 0],
  ["rounded box", box(round(4, 4)), 972, 488, 0],
  ["box without flat parts", box(round(50, 3)), 432, 218, 0],
  ["thin box", box({ height: 60, depth: 10, widthSegments: 3, ...round(20, 2) }), 332, 168, 0],
  ["rounded plane", plane(round(4, 8)), 1666, 868, 68],
  ["plane that is a disc", plane(round(50, 2)), 96, 57, 16],
  ["plane with round ends", plane({ depth: 60, ...round(30, 2) }), 112, 66, 18],
  ["disc", circle(), 50, 31, 10],
  ["least sphere", sphere(), 6, 5, 0],
  ["capsule", capsule(), 256, 130, 0],
  ["capsule with one ring per cap", capsule({ capSegments: 1, heightSegments: 3 }), 128, 66, 0],
  ["capsule that is a sphere", capsule({ height: 50 }), 224, 114, 0],
  ["torus", torus(), 800, 400, 0],
  ["arc", torus({ arc: 1.5 }), 800, 410, 20],
  ["polyhedron", polyhedron({ detail: 3 }), 1280, 642, 0],
  ["cone", cone(), 16, 10, 0],
  ["open cone", cone({ closeEnds: false }), 8, 9, 8],
  ["rounded cone", cone({ radiusSegments: 64, ...round(4, 4) }), 1664, 834, 0],
  ["roundest cone", cone({ heightSegments: 3, ...round(1000, 3) }), 128, 66, 0],
  ["cylinder", cylinder(), 32, 18, 0],
  ["rounded cylinder", cylinder({ radiusSegments: 64, ...round(4, 4) }), 2304, 1154, 0],
  ["open cylinder", cylinder({ heightSegments: 2, closeEnds: false, ...round(4, 2) }), 96, 56, 16],
  ["roundest cylinder", cylinder(round(50, 2)), 112, 58, 0],
  [
    "tube",
    tube({ innerRadius: 50, outerRadius: 25, heightSegments: 2, sideSegments: 2, ...round(4, 2) }),
    384,
    192,
    0,
  ],
  ["roundest tube", tube(round(99, 2)), 288, 144, 0],
  ["backdrop", backdrop(), 14, 16, 16],
  ["backdrop with a fold", backdrop({ offset: 0 }), 4, 6, 6],
])("%s: joins its triangles, and its normals agree with them", (_, geometry, ...counts) => {
  expect([geometry.getFacesLength(), new Set(geometry.vertexIndices).size, countOpenEdges(geometry)]).toEqual(
    counts,
  );
  // Joined together, the polygons must list each triangle once and in order.
  expect(geometry.getFullTriangulations().flat()).toEqual(getTriangles(geometry).map((_, i) => i));
  // Normals are stored per corner, nine numbers to a triangle. Each of the three is compared with
  // the normal that the winding gives.
  const facing = getTriangles(geometry).flatMap(([a, b, c], triangle) => {
    const normal = b.sub(a).cross(c.sub(a)).normalize();
    return [0, 3, 6].map((i) => new Vector3().fromArray(geometry.normals!, 9 * triangle + i).dot(normal));
  });
  // On coarse round shapes a smooth normal leans away from its flat triangle, here by up to about
  // 66 degrees. A negative value would mean that a normal or a winding is reversed.
  expect(Math.min(...facing)).toBeGreaterThan(0.4);
  expect(Math.max(...facing)).toBeLessThan(1.00001);
});

const FINE = { radiusSegments: 128 };
const BALL = (4 / 3) * PI * 50 ** 3;
/** What rounding by 10 takes off an edge that runs around the axis, whose middle lies 2.234 inside the corner. */
const ring = (radius: number) => 100 * (1 - PI / 4) * 2 * PI * radius;

// The rounded box adds up as a core of 80 ** 3, six slabs 10 thick, twelve quarter cylinders that
// make three whole ones, and eight corners that make one ball. The roundest cone is the largest
// ball that fits inside: 50 * 100 / (50 + the slant of 111.803) = 30.9017.
it.each<[string, () => QeltBufferGeometry, volume: number]>([
  ["box", () => box(round(10, 12)), 80 ** 3 + 6 * 80 * 80 * 10 + 3 * 80 * PI * 100 + (4 / 3) * PI * 1000],
  ["sphere", () => sphere({ widthSegments: 128, heightSegments: 64 }), BALL],
  ["polyhedron", () => polyhedron({ detail: 5 }), BALL],
  ["capsule", () => capsule({ ...FINE, radius: 50, height: 200, capSegments: 32 }), BALL + PI * 2500 * 100],
  ["torus", () => torus({ tubeSegments: 128, ringSegments: 128 }), 2 * PI * PI * 50 * 400],
  ["cone", () => cone(FINE), (PI * 2500 * 100) / 3],
  ["roundest cone", () => cone({ ...FINE, ...round(99, 32) }), (4 / 3) * PI * 30.901699 ** 3],
  ["frustum", () => cylinder({ ...FINE, radiusTop: 20 }), (PI * 100 * (2500 + 1000 + 400)) / 3],
  ["cylinder", () => cylinder({ ...FINE, ...round(10, 8) }), PI * 2500 * 100 - 2 * ring(47.766)],
  ["tube", () => tube({ ...FINE, ...round(10, 8) }), PI * 1875 * 100 - 2 * ring(47.766) - 2 * ring(27.234)],
])("%s has the volume of its formula", (_, create, volume) => {
  // Flat facets cut a little off a curved surface, hence 0.999 rather than 1. A precision of 2.5
  // allows a difference of 10 ** -2.5 / 2, about 0.0016, either way.
  expect(getVolume(create()) / volume).toBeCloseTo(0.999, 2.5);
});

describe("the order of corners, which stored data refers to", () => {
  const ids = (values: Uint32Array | null, from: number, to?: number) => values!.subarray(from, to).join(" ");

  // `from` counts corners, three to a triangle. A side of the box has six, so 18 is where its
  // fourth side begins, +y. UV ids keep the points of the sides apart, while vertex ids join them:
  // UV points 3 and 4 are both vertex 1.
  it.each<[string, QeltBufferGeometry, from: number, vertexIds: string, uvIds: string]>([
    ["box", box(), 0, "0 1 2 0 3 1 1 4 5 1 3 4", "0 3 2 0 1 3 4 7 6 4 5 7"],
    ["box, +y before +x", box(), 18, "2 5 7 2 1 5 0 7 6 0 2 7", "16 19 18 16 17 19 12 15 14 12 13 15"],
    ["plane", plane({ depthSegments: 2 }), 0, "0 1 2 0 2 3 4 5 1 4 1 0", "0 1 2 0 2 3 4 5 1 4 1 0"],
    ["disc", circle(), 0, "0 1 4 1 2 5 1 5 4", "0 1 4 1 2 5 1 5 4"],
    ["sphere", sphere(), 6, "0 2 3 2 1 4", "2 7 6 4 5 8"],
    ["torus", torus(), 0, "0 1 2 0 2 3", "0 1 42 0 42 41"],
    ["cone", cone(), 21, "0 8 1 9 2 1", "0 8 1 9 10 11"],
    ["cylinder", cylinder(), 42, "14 0 3 14 3 15 16 1 0", "14 16 17 14 17 15 18 19 20"],
    ["tube", tube(), 0, "0 1 2 0 2 3 4 5 6 4 7 5", "0 1 2 0 2 3 4 5 6 4 7 5"],
    ["backdrop", backdrop(), 0, "0 3 1 0 2 3", "0 3 1 0 2 3"],
  ])("%s", (_, geometry, from, vertexIds, uvIds) => {
    // A row covers as many corners as it lists ids.
    const to = from + vertexIds.split(" ").length;
    expect([ids(geometry.vertexIndices, from, to), ids(getUvIds(geometry), from, to)]).toEqual([
      vertexIds,
      uvIds,
    ]);
  });

  it("gives a rounded box quads that convert to a closed polygon mesh", () => {
    // A roundness of half the size leaves no flat parts, so the box becomes a ball of radius 50.
    // Each of its six sides is a grid of 6 by 6 quads, 216 in all, and each quad is two of the 432
    // triangles.
    const mesh = bufferGeometryToStructured(box(round(50, 3)));
    expect(mesh.getStats()).toEqual({ vertexCount: 218, edgeCount: 432, faceCount: 216 });
    expect(new Set(rounded(Array.from(mesh.verticesSet, (vertex) => vertex.length())))).toEqual(
      new Set([50]),
    );
  });

  it("builds the pyramid and the single polygon of a disc", () => {
    // Six triangles but five polygons, because the first two together form the square base.
    const pyramid = createTetrahedron();
    expect([ids(pyramid.vertexIndices, 0), pyramid.triangulations!.length]).toEqual([
      "0 1 2 0 2 3 2 3 4 3 0 4 0 1 4 1 2 4",
      5,
    ]);
    const disc = circle({ singlePolygon: true, createUVs: false });
    expect([disc.triangulations!.length, disc.hasUVs(), plane({ createUVs: false }).hasUVs()]).toEqual([
      1,
      false,
      false,
    ]);
  });
});

describe("UVs", () => {
  // Rounding comes before the set, so that values which differ only by floating-point error count
  // as one.
  const distinct = (values: Iterable<number>) => [...new Set(rounded(values, 4))].sort((a, b) => a - b);
  const along = (axis: number, geometry: QeltBufferGeometry) =>
    getUvs(geometry).filter((_, i) => i % 2 === axis);
  // UVs are stored per corner, so `from` counts corners. The distance is measured from the middle
  // of the texture, where the centre of a cap lies.
  const getRadii = (geometry: QeltBufferGeometry, from = 0) =>
    along(0, geometry)
      .map((u, i) => Math.hypot(u - 0.5, getUvs(geometry)[2 * i + 1] - 0.5))
      .subarray(from);

  // Half the arc of a rounded edge counts to the side and half to the cap. For a radius of 10 that
  // is 7.854, so the cylinder's side has its first inner row at 7.854 / (80 + 2 * 7.854) = 0.0821.
  // Its caps start at corner 144, after 8 segments of 3 quads with 6 corners each.
  it.each<[string, Iterable<number>, number[]]>([
    ["box", along(0, box(round(10, 2))), [0, 0.05, 0.1, 0.9, 0.95, 1]],
    [
      "band of a plane",
      along(1, plane({ width: 200, ...round(50, 2) })).subarray(0, 24),
      [0.5, 0.615, 0.75, 0.885, 1],
    ],
    ["poles of a sphere", along(0, sphere()), [0, 0.1667, 0.3333, 0.5, 0.6667, 0.8333, 1]],
    ["capsule", along(1, capsule({ capSegments: 2 })), [0, 0.125, 0.25, 0.75, 0.875, 1]],
    ["side of a cylinder", along(1, cylinder({ closeEnds: false, ...round(10, 1) })), [0, 0.0821, 0.9179, 1]],
    [
      "caps of a cylinder",
      getRadii(cylinder({ capSegments: 2, ...round(10, 1) }), 144),
      [0, 0.209, 0.4179, 0.5],
    ],
    ["ends of a tube", getRadii(tube({ sideSegments: 2 })).subarray(0, 192), [0.25, 0.375, 0.5]],
    ["side of a cone", getRadii(cone({ closeEnds: false, ...round(10, 1) })), [0, 0.0571, 0.4475, 0.5]],
    ["backdrop", along(1, backdrop({ offset: 0 })), [0, 0.6667, 1]],
  ])("%s", (_, values, expected) => {
    expect(distinct(values)).toEqual(expected);
  });

  it("keeps the triangles of a polyhedron on one side of the seam", () => {
    // A triangle across the seam goes on beyond 1 instead of jumping back to 0, which is why u
    // reaches 1.25.
    expect([new Set(getUvIds(polyhedron())).size, Math.max(...along(0, polyhedron()))]).toEqual([16, 1.25]);
    const us = along(0, polyhedron({ detail: 2 }));
    // `i - (i % 3)` is the first corner of the same triangle. A triangle torn apart by the seam
    // would have corners almost 1 apart.
    expect(us.every((u, i) => Math.abs(u - us[i - (i % 3)]) < 0.3)).toBe(true);
  });
});

describe("parameters out of range", () => {
  const shapes = { box, plane, circle, sphere, capsule, torus, polyhedron, cone, cylinder, tube, backdrop };

  it.each(Object.entries(shapes))("%s has finite corners and converts to polygons", (_, create) => {
    // Goes by the defaults given to `shape`, so an option that is not listed there is not tried.
    for (const key of Object.keys(create.defaults)) {
      // Counts are spared the huge values here; the test of the segment limit covers those. For
      // sizes, 1e300 is finite but its square overflows to infinity, so a builder can't use it as
      // it is.
      const isCount = /segments|detail/i.test(key);
      for (const value of [
        0,
        1,
        -3,
        2.5,
        Number.NaN,
        null,
        ...(isCount ? [] : [1e300, Number.POSITIVE_INFINITY]),
      ]) {
        for (const roundness of [SHARP, round(4, 2)]) {
          // The key comes last, so that it also replaces the roundness when that is the option
          // under test.
          const geometry = create({ ...roundness, [key]: value } as object);
          expect(isFinitePerCorner(geometry), `${key} ${value}`).toBe(true);
          expect(geometry.triangulations?.flat().length ?? geometry.getFacesLength()).toBe(
            geometry.getFacesLength(),
          );
          // Needs no expectation: an exception in the conversion would fail the test.
          if (value === 1) bufferGeometryToStructured(geometry);
        }
      }
    }
  });

  it("takes sizes without their signs, and leaves a sphere of too few segments empty", () => {
    expect(getVolume(box({ width: -10 }))).toBeCloseTo(1e5);
    // A depth of 0 becomes 0.01, so the plane keeps an area and its normals stay defined.
    expect(getBounds(plane({ width: -5, depth: 0 }))).toEqual([-2.5, -0.005, 0, 2.5, 0.005, 0]);
    expect([sphere({ widthSegments: 2 }).isEmpty(), sphere({ heightSegments: 1 }).isEmpty()]).toEqual([
      true,
      true,
    ]);
  });

  it("lowers absurd segment counts, the largest first", () => {
    // The product falls from 2 ** 39 to 2 ** 21, while the small count of 8 stays as it was.
    expect(limitSegments([2 ** 21, 8, 2 ** 15], (a, b, c) => a * b * c)).toEqual([512, 8, 512]);
    const huge = cylinder({
      radiusSegments: 1e99,
      heightSegments: Number.POSITIVE_INFINITY,
      createUVs: false,
    });
    expect(huge.getFacesLength()).toBeLessThanOrEqual(MAX_TRIANGLES);
  });
});

const COARSE = { height: 2, radiusSegments: 4, heightSegments: 2, closeEnds: true, createUVs: true };

// The volumes are those of the coarse solids, not of the round ones. Four segments at radius 3
// make a square of area 18, so the cylinder of height 2 holds 36 and the cone a third of that, 12.
it.each([
  [
    "box",
    createStructuredBox({ width: 1, height: 2, depth: 3, widthSegments: 2, createUVs: true }),
    12,
    10,
    6,
  ],
  ["cone", createStructuredCone({ ...COARSE, radiusBottom: 3 }), 10, 12, 12],
  [
    "cylinder",
    createStructuredCylinder({ ...COARSE, radiusTop: 3, radiusBottom: 3, capSegments: 3 }),
    30,
    32,
    36,
  ],
  [
    "torus",
    createStructuredTorus({
      ringRadius: 3,
      tubeRadius: 1,
      tubeSegments: 4,
      ringSegments: 4,
      createUVs: true,
    }),
    16,
    16,
    24,
  ],
])("builds a %s as a closed polygon mesh with UVs", (_, mesh, vertexCount, faceCount, volume) => {
  expect(mesh.getStats()).toMatchObject({ vertexCount, faceCount });
  // UVs form a mesh of their own, which must have a face for each face of the shape.
  expect(mesh.getTextureGeometry(UV_TYPE.TEXCOORD0)!.facesSet.size).toBe(faceCount);
  const triangles = structuredGeometryToBuffer(mesh);
  expect([countOpenEdges(triangles), ...rounded([getVolume(triangles)])]).toEqual([0, volume]);
});
