/*
 * Builds a sphere-like solid by splitting the triangles of an icosahedron and pushing each new
 * point out to the unit sphere. Points are shared while splitting, and the corner numbers that
 * remain become the vertex indices. Positions and normals are then written out once per corner.
 * UVs come last, computed from those positions, triangle by triangle, because poles and the seam
 * can only be settled by looking at a whole triangle.
 */
import { Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { numberUvPairs } from "./meshDraft";
import { MAX_TRIANGLES, type ShapeOptions, toCount, toSize } from "./shapeParameters";

const PHI = (1 + Math.sqrt(5)) / 2;

// biome-ignore format: one row per golden rectangle
const ICOSAHEDRON_POINTS = [
  [-1, PHI, 0], [1, PHI, 0], [-1, -PHI, 0], [1, -PHI, 0],
  [0, -1, PHI], [0, 1, PHI], [0, -1, -PHI], [0, 1, -PHI],
  [PHI, 0, -1], [PHI, 0, 1], [-PHI, 0, -1], [-PHI, 0, 1],
];

// biome-ignore format: five triangles per row
const ICOSAHEDRON_CORNERS = [
  0, 11, 5,  0, 5, 1,  0, 1, 7,  0, 7, 10,  0, 10, 11,
  1, 5, 9,  5, 11, 4,  11, 10, 2,  10, 7, 6,  7, 1, 8,
  3, 9, 4,  3, 4, 2,  3, 2, 6,  3, 6, 8,  3, 8, 9,
  4, 9, 5,  2, 4, 11,  6, 2, 10,  8, 6, 7,  9, 8, 1,
];

/**
 * Each level makes four times as many triangles. Of the limit of 2^21, 8 levels use 20 * 4^8 =
 * 1310720, and a ninth would go past it.
 */
const MAX_DETAIL = Math.floor(Math.log2(MAX_TRIANGLES / 20) / 2);

export interface PolyhedronOptions extends ShapeOptions {
  readonly radius: number;
  /** How often every triangle is split into four. */
  readonly detail: number;
}

/** A subdivided icosahedron around the origin. Every triangle is a polygon of its own. */
export function createPolyhedron(options: PolyhedronOptions): QeltBufferGeometry {
  const radius = toSize(options.radius);
  // The map makes a new array, so the points that splitting appends never reach the constant.
  const points = ICOSAHEDRON_POINTS.map((point) => new Vector3().fromArray(point).normalize());
  let corners: Uint32Array = Uint32Array.from(ICOSAHEDRON_CORNERS);
  for (let level = Math.min(toCount(options.detail, 0), MAX_DETAIL); level > 0; level--) {
    corners = splitTriangles(points, corners);
  }

  const geometry = new QeltBufferGeometry();
  geometry.vertexIndices = corners;
  geometry.vertices = new Float32Array(3 * corners.length);
  geometry.normals = new Float32Array(3 * corners.length);
  const position = new Vector3();
  for (let corner = 0; corner < corners.length; corner++) {
    // The unit point is the normal, so it has to be stored before the same scratch vector is
    // scaled. Normals therefore keep their length even when the radius is 0.
    position.copy(points[corners[corner]]).toArray(geometry.normals, 3 * corner);
    position.multiplyScalar(radius).toArray(geometry.vertices, 3 * corner);
  }
  if (options.createUVs) {
    const uvs = getSphericalUvs(geometry.vertices);
    geometry.uvs.set(UV_TYPE.TEXCOORD0, uvs);
    geometry.uvIndices.set(UV_TYPE.TEXCOORD0, numberUvPairs(uvs));
  }
  return geometry;
}

/** Appends the middles of all edges to the points, and returns the corners of four times as many triangles. */
function splitTriangles(points: Vector3[], corners: Uint32Array): Uint32Array {
  // Taken before any middle is added. All corners of this pass are below it, which makes the keys
  // of their edges unique.
  const pointCount = points.length;
  const middles = new Map<number, number>();
  const getMiddle = (a: number, b: number) => {
    // Smaller number first, so both triangles at an edge find the same middle. With 12 points, the
    // edge 5 to 11 has the key 5 * 12 + 11 = 71 from either side.
    const key = Math.min(a, b) * pointCount + Math.max(a, b);
    const middle = middles.get(key) ?? points.push(points[a].clone().add(points[b]).normalize()) - 1;
    middles.set(key, middle);
    return middle;
  };
  const result = new Uint32Array(4 * corners.length);
  for (let i = 0; i < corners.length; i += 3) {
    const [a, b, c] = [corners[i], corners[i + 1], corners[i + 2]];
    const [ab, bc, ca] = [getMiddle(a, b), getMiddle(b, c), getMiddle(c, a)];
    // Three triangles at the corners and one in the middle, all wound like the one they replace.
    result.set([a, ab, ca, b, bc, ab, c, ca, bc, ab, bc, ca], 4 * i);
  }
  return result;
}

/**
 * A share of the full turn from 0 up to 1. Negative angles are moved up: -90 degrees gives 0.75.
 */
const getLongitude = (x: number, y: number) =>
  ((Math.atan2(y, x) + 2 * Math.PI) % (2 * Math.PI)) / (2 * Math.PI);

function getSphericalUvs(vertices: Float32Array): Float32Array {
  const uvs = new Float32Array((2 * vertices.length) / 3);
  for (let i = 0, first = 0; i < vertices.length; i += 9, first += 6) {
    for (let from = i, to = first; from < i + 9; from += 3, to += 2) {
      const [x, y, z] = [vertices[from], vertices[from + 1], vertices[from + 2]];
      uvs[to + 1] = Math.atan2(z, Math.sqrt(x * x + y * y)) / Math.PI + 0.5;
      const isPole = uvs[to + 1] === 0 || uvs[to + 1] === 1; // has no longitude, so it takes that of its triangle
      uvs[to] = isPole
        ? getLongitude(
            vertices[i] + vertices[i + 3] + vertices[i + 6],
            vertices[i + 1] + vertices[i + 4] + vertices[i + 7],
          )
        : getLongitude(x, y);
    }
    const [a, b, c] = [uvs[first], uvs[first + 2], uvs[first + 4]];
    // A corner on the seam has longitude 0, which is wrong for a triangle that reaches it from the
    // far side. Longitudes 0, 0.9 and 0.95 become 1, 0.9 and 0.95, so the texture doesn't run
    // backwards across it.
    const endsAtSeam = Math.min(a, b, c) === 0 && Math.max(a, b, c) > 0.6;
    for (let to = first; endsAtSeam && to < first + 6; to += 2) if (uvs[to] < 0.4) uvs[to]++;
  }
  return uvs;
}
