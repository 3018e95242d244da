import { SweepContext } from "poly2tri";
import { Box2, Vector2, type Vector2Like, Vector3, type Vector3Like, Vector4 } from "../core/math";
import { getPerpendicularUnitVector } from "../core/math/mathHelpers";
import { MersenneTwister } from "../core/math/mersenneTwister";
import { getTurn } from "./tools/predicates";

/** The corners of a triangle as indices into a polygon's corner list, in the polygon's own winding. */
export type IndexTriple = readonly [a: number, b: number, c: number];

const UP = new Vector3(0, 0, 1);

const NO_TRIANGLES: readonly IndexTriple[] = [];
const TRIANGLE: readonly IndexTriple[] = [[0, 1, 2]];
const QUAD_CUT_FROM_0_TO_2: readonly IndexTriple[] = [
  [0, 1, 2],
  [0, 2, 3],
];
const QUAD_CUT_FROM_1_TO_3: readonly IndexTriple[] = [
  [0, 1, 3],
  [1, 2, 3],
];

const MAX_TRIES = 10;
/** Polygons that can't be triangulated take the longest, and a file may hold nothing else. */
const MAX_FAILED_CORNERS = 200_000;
/**
 * How far each further try may move a corner, so that repeated points and touching sides come apart. In an outline
 * smaller than 1, it is this share of the outline's size.
 */
const JITTER = 0.001;

/** Outlines are triangulated at one size, because the library treats very small areas as zero. */
const OUTLINE_SIZE = 1000;

/** Longer outlines are cut in two first, where that is easy: the library's time can grow with their square. */
const MAX_OUTLINE_LENGTH = 4000;
const MAX_TRIED_DIAGONALS = 30;
/** Outlines that are still longer have no sensible triangles. */
const MAX_SWEPT_LENGTH = 100_000;

const TANGENT_EPSILON = 1e-5;

// Scratch vectors: these functions run for every corner of a mesh.
const u = new Vector3();
const v = new Vector3();
const w = new Vector3();
const alongU = new Vector3();
const alongV = new Vector3();

/** The unit normal of a polygon, by Newell's method; the zero vector when it has no area. */
export function getNormal(points: readonly Vector3Like[], normal = new Vector3()): Vector3 {
  let x = 0;
  let y = 0;
  let z = 0;
  let a = points[points.length - 1];
  for (const b of points) {
    x += (a.y - b.y) * (a.z + b.z);
    y += (a.z - b.z) * (a.x + b.x);
    z += (a.x - b.x) * (a.y + b.y);
    a = b;
  }
  return normal.set(x, y, z).normalize();
}

/** The unit normal of a triangle, or +X when it has no area. */
export function getTriangleNormal(
  [a, b, c]: readonly [Vector3Like, Vector3Like, Vector3Like],
  result = new Vector3(),
): Vector3 {
  u.subVectors(b, a);
  v.subVectors(c, a);
  result.crossVectors(u, v).normalize();
  return result.length() === 0 ? result.set(1, 0, 0) : result;
}

/** The points' coordinates in the plane of a polygon; its corners run counter-clockwise there. */
export function getProjectionsAlongNormal(
  points: readonly Vector3Like[],
  normal: Vector3Like = getNormal(points),
  reference: Vector3Like = points[0],
): Vector2[] {
  const n = new Vector3().copy(normal).normalize();
  const up = Math.abs(n.dot(UP)) >= 0.999 ? getPerpendicularUnitVector(n) : UP;
  const xAxis = new Vector3().crossVectors(up, n).normalize();
  const yAxis = new Vector3().crossVectors(n, xAxis).normalize();
  return points.map((point) => {
    u.subVectors(point, reference);
    return new Vector2(u.dot(xAxis), u.dot(yAxis));
  });
}

/** The corners of all tries that have failed. */
export interface FailedTries {
  corners: number;
}

/**
 * Cuts a polygon into triangles; fewer than three corners give none. The polygons of a file share their failed tries:
 * after too many, the others are cut into fans.
 */
export function getTriangulatedIndices(
  points: readonly Vector3Like[],
  failedTries?: FailedTries,
): readonly IndexTriple[] {
  if (points.length < 3) return NO_TRIANGLES;
  if (points.length === 3) return TRIANGLE;
  if (points.length === 4) return getQuadTriangulation(points);
  return getPolygonTriangulation(points, failedTries);
}

function getQuadTriangulation([a, b, c, d]: readonly Vector3Like[]): readonly IndexTriple[] {
  const diagonal = u.subVectors(c, a);
  v.subVectors(b, a).cross(diagonal);
  w.subVectors(d, a).cross(diagonal);
  // With both other corners on one side of it, the diagonal runs outside the quad.
  return v.dot(w) > 0 ? QUAD_CUT_FROM_1_TO_3 : QUAD_CUT_FROM_0_TO_2;
}

function getPolygonTriangulation(
  points: readonly Vector3Like[],
  failed: FailedTries = { corners: 0 },
): readonly IndexTriple[] {
  const outline = getProjectionsAlongNormal(points);
  const jitter = createJitter(outline);
  for (let k = 0; k < MAX_TRIES && failed.corners < MAX_FAILED_CORNERS; k++) {
    const triangles = triangulateOutline(
      outline.map(({ x, y }) => new Vector2(x + jitter(k), y + jitter(k))),
    );
    if (triangles !== null) return triangles;
    failed.corners += points.length;
  }
  console.error(`Triangulation was not able to finish with ${MAX_TRIES} tries`);
  return points.slice(2).map((_, i) => [0, i + 1, i + 2]);
}

/** Returns a function that gives the next random shift for a coordinate, by the number of the try. */
export function createJitter(outline: readonly Vector2[]): (attempt: number) => number {
  const { x: width, y: height } = getSize(outline);
  const range = JITTER * Math.min(1, Math.max(width, height));
  const random = new MersenneTwister(0);
  return (attempt) => attempt * (random.random() * range - range / 2);
}

function getSize(outline: readonly Vector2[]): Vector2 {
  return new Box2().setFromPoints([...outline]).getSize(new Vector2());
}

/** A corner of an outline in its plane, with its index in the polygon's corner list. */
interface OutlineCorner extends Vector2Like {
  readonly index: number;
}

/**
 * The constrained Delaunay triangulation of an outline, or null when its loops cross or touch. The triangles run
 * counter-clockwise; the corners of the holes are counted after those of the outline.
 */
export function triangulateOutline(
  outline: readonly Vector2[],
  holes: readonly (readonly Vector2[])[] = [],
): IndexTriple[] | null {
  const { x: width, y: height } = getSize(outline);
  const scale = OUTLINE_SIZE / Math.max(width, height);
  let index = 0;
  const [corners, ...holeCorners] = [outline, ...holes].map((loop) =>
    loop.map(({ x, y }) => ({ x: x * scale, y: y * scale, index: index++ })),
  );
  return triangulateCorners(corners, holeCorners);
}

function triangulateCorners(
  corners: readonly OutlineCorner[],
  holes: OutlineCorner[][] = [],
): IndexTriple[] | null {
  const diagonal = holes.length === 0 && corners.length > MAX_OUTLINE_LENGTH ? findDiagonal(corners) : null;
  if (diagonal) {
    const [start, end] = diagonal;
    const between = triangulateCorners(corners.slice(start, end + 1));
    const around = between && triangulateCorners([...corners.slice(end), ...corners.slice(0, start + 1)]);
    return around && between.concat(around);
  }
  if (corners.length > MAX_SWEPT_LENGTH) return null;
  try {
    // Copies, because the library adds properties to the points.
    const contour = corners.map((corner) => ({ ...corner }));
    const triangles = new SweepContext(contour).addHoles(holes).triangulate().getTriangles();
    if (triangles.length !== holes.reduce((count, hole) => count + hole.length + 2, corners.length - 2))
      return null;
    return triangles.map((triangle) => {
      const [a, b, c] = triangle.getPoints() as unknown as OutlineCorner[];
      return [a.index, b.index, c.index];
    });
  } catch {
    return null;
  }
}

/** Two corners about half an outline apart with nothing but its inside between them, if one of some pairs is such. */
function findDiagonal(corners: readonly OutlineCorner[]): [start: number, end: number] | null {
  const half = corners.length >> 1;
  for (let i = 0; i < MAX_TRIED_DIAGONALS; i++) {
    // From the tips of a serrated outline hardly anything can be seen; both ends have to be in notches.
    const start = Math.floor(((half - 1) * i) / MAX_TRIED_DIAGONALS) + (i & 1);
    const end = start + half - ((i >> 1) & 1);
    if (isDiagonal(corners, start, end)) return [start, end];
  }
  return null;
}

function isDiagonal(corners: readonly OutlineCorner[], start: number, end: number): boolean {
  const [a, b] = [corners[start], corners[end]];
  const [x, y] = [(a.x + b.x) / 2, (a.y + b.y) / 2];
  let isMiddleInside = false;
  let c = corners[corners.length - 1];
  for (const d of corners) {
    if (c.y > y !== d.y > y && x < c.x + ((y - c.y) / (d.y - c.y)) * (d.x - c.x))
      isMiddleInside = !isMiddleInside;
    const isAtEnd = c === a || c === b || d === a || d === b;
    if (!isAtEnd && getTurn(a, b, c) * getTurn(a, b, d) <= 0 && getTurn(c, d, a) * getTurn(c, d, b) <= 0) {
      return false;
    }
    c = d;
  }
  return isMiddleInside;
}

/**
 * The tangent at the first corner of a triangle: the direction in which u grows, perpendicular to the normal, with the
 * handedness of the UVs in w.
 */
export function getTangentAtTriangleVertex(
  p1: Vector3Like,
  p2: Vector3Like,
  p3: Vector3Like,
  normal: Vector3,
  uv1: Vector2Like,
  uv2: Vector2Like,
  uv3: Vector2Like,
  result = new Vector4(),
): Vector4 {
  u.subVectors(p2, p1);
  v.subVectors(p3, p1);
  // Pairs would be allocated for every corner of a mesh.
  const s1 = uv2.x - uv1.x;
  const t1 = uv2.y - uv1.y;
  const s2 = uv3.x - uv1.x;
  const t2 = uv3.y - uv1.y;
  const determinant = s1 * t2 - s2 * t1;
  const scale = determinant >= TANGENT_EPSILON ? 1 / determinant : 1;
  alongU.copy(u).multiplyScalar(t2).addScaledVector(v, -t1).multiplyScalar(scale);
  alongV.copy(v).multiplyScalar(s1).addScaledVector(u, -s2).multiplyScalar(scale);
  if (Math.abs(determinant) < TANGENT_EPSILON && alongU.length() < TANGENT_EPSILON) {
    // Both sums shrink with the triangle and with its UVs. Only v that is the same everywhere says nothing about u.
    const size = Math.max(u.length(), v.length()) * Math.max(Math.hypot(s1, t1), Math.hypot(s2, t2));
    if (alongU.length() < TANGENT_EPSILON * size) {
      alongU.copy(alongV);
      alongV.set(0, 0, 0);
    }
  }
  alongU.addScaledVector(normal, -normal.dot(alongU)).normalize();
  if (alongU.length() < TANGENT_EPSILON) alongU.copy(getPerpendicularUnitVector(normal));
  const handedness = w.crossVectors(normal, alongU).dot(alongV) < 0 ? -1 : 1;
  return result.set(alongU.x, alongU.y, alongU.z, handedness);
}
