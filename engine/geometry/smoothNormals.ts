import { Vector3 } from "../core/math";
import { toRad } from "../core/mathHelpers";
import type { QeltBufferGeometry } from "./bufferGeometry";
import { groupByIndex, toDenseIndices } from "./cornerIndices";

/** Areas and squared lengths up to this count as none. */
const EPSILON = 1e-12;

const NO_POLYGON = 0xffffffff;

const normal = new Vector3();
const summand = new Vector3();

/**
 * Each corner gets the mean normal, weighted by area, of its own polygon and those around its vertex whose normals
 * differ from it by less than the threshold.
 */
export function computeSmoothNormals(geometry: QeltBufferGeometry, thresholdDegrees: number): void {
  const { vertexIndices } = geometry;
  if (!vertexIndices?.length) return;
  const minDot = Math.cos(toRad(thresholdDegrees));
  // Normals that all lie within half the threshold of one direction lie within the threshold of each other. The
  // margin is for rounding; vertices that fall into it are smoothed corner by corner.
  const minDotToMean = Math.sqrt((1 + minDot) / 2) + 1e-9;
  const vertices = toDenseIndices(vertexIndices);
  const { offsets, items: corners } = groupByIndex(vertices);
  const polygons = new PolygonsAtCorners(geometry, corners);
  const normals = new Float32Array(geometry.vertices.length);

  for (let vertex = 0; vertex < vertices.count; vertex++) {
    const start = offsets[vertex];
    const end = offsets[vertex + 1];
    if (polygons.averageAll(start, end) && polygons.areNearAverage(start, end, minDotToMean)) {
      const { x, y, z } = normal;
      for (let place = start; place < end; place++) {
        const i = 3 * corners[place];
        normals[i] = x;
        normals[i + 1] = y;
        normals[i + 2] = z;
      }
    } else {
      for (let place = start; place < end; place++) {
        polygons.averageNear(place, start, end, minDot);
        normal.toArray(normals, 3 * corners[place]);
      }
    }
  }
  geometry.normals = normals;
  geometry.markTransformed();
}

/**
 * The polygons of a mesh, numbered by their first triangle, as they lie at a list of corners. A vertex is a range
 * of places in that list. Averages are left in `normal`.
 */
class PolygonsAtCorners {
  /** Unit normal x, y, z and weight of every polygon. */
  private readonly planes: Float64Array;
  /** The polygon at each place. */
  private readonly polygons: Uint32Array;
  /** The last sum in which each polygon was met; it counts once in a sum. */
  private readonly lastSum: Uint32Array;
  private sumCount = 0;

  constructor({ vertices, triangulations }: QeltBufferGeometry, corners: Uint32Array) {
    this.planes = getTrianglePlanes(vertices);
    const polygonOfTriangle = joinPolygons(this.planes, triangulations ?? []);
    this.polygons = new Uint32Array(corners.length);
    for (let place = 0; place < corners.length; place++) {
      this.polygons[place] = polygonOfTriangle[Math.floor(corners[place] / 3)];
    }
    this.lastSum = new Uint32Array(polygonOfTriangle.length);
  }

  /** False when the normals cancel each other. */
  averageAll(start: number, end: number): boolean {
    this.add(start, end, 0, 0, 0, -1);
    if (normal.lengthSq() <= EPSILON) return false;
    normal.normalize();
    return true;
  }

  areNearAverage(start: number, end: number, minDot: number): boolean {
    const { planes, polygons } = this;
    const { x, y, z } = normal;
    for (let place = start; place < end; place++) {
      const i = 4 * polygons[place];
      if (!(x * planes[i] + y * planes[i + 1] + z * planes[i + 2] > minDot)) return false;
    }
    return true;
  }

  /** Averages the polygon at a place and those near it; when none is, as with a threshold of 0, it stands alone. */
  averageNear(place: number, start: number, end: number, minDot: number): void {
    const { planes } = this;
    const i = 4 * this.polygons[place];
    this.add(start, end, planes[i], planes[i + 1], planes[i + 2], minDot);
    if (normal.lengthSq() > EPSILON) normal.normalize();
    else normal.fromArray(planes, i);
  }

  /** Adds up the normals whose dot product with a direction is above a limit. */
  private add(start: number, end: number, nx: number, ny: number, nz: number, minDot: number): void {
    const { planes, polygons, lastSum } = this;
    const sum = ++this.sumCount;
    let x = 0;
    let y = 0;
    let z = 0;
    for (let place = start; place < end; place++) {
      const polygon = polygons[place];
      if (lastSum[polygon] === sum) continue;
      lastSum[polygon] = sum;
      const i = 4 * polygon;
      if (!(nx * planes[i] + ny * planes[i + 1] + nz * planes[i + 2] > minDot)) continue;
      const weight = planes[i + 3];
      x += planes[i] * weight;
      y += planes[i + 1] * weight;
      z += planes[i + 2] * weight;
    }
    normal.set(x, y, z);
  }
}

/** Unit normal x, y, z and area of every triangle. Plain numbers, since vector objects take twice the time here. */
function getTrianglePlanes(vertices: Float32Array): Float64Array {
  const planes = new Float64Array((4 * vertices.length) / 9);
  for (let i = 0, plane = 0; i < vertices.length; i += 9, plane += 4) {
    const ux = vertices[i + 3] - vertices[i];
    const uy = vertices[i + 4] - vertices[i + 1];
    const uz = vertices[i + 5] - vertices[i + 2];
    const vx = vertices[i + 6] - vertices[i];
    const vy = vertices[i + 7] - vertices[i + 1];
    const vz = vertices[i + 8] - vertices[i + 2];
    const x = uy * vz - uz * vy;
    const y = uz * vx - ux * vz;
    const z = ux * vy - uy * vx;
    const length = Math.sqrt(x * x + y * y + z * z);
    const area = length / 2;
    planes[plane] = area > EPSILON ? x / length : 1;
    planes[plane + 1] = area > EPSILON ? y / length : 0;
    planes[plane + 2] = area > EPSILON ? z / length : 0;
    planes[plane + 3] = area;
  }
  return planes;
}

/** Turns the planes of triangles into those of polygons and answers the polygon of every triangle. */
function joinPolygons(planes: Float64Array, groups: readonly (readonly number[])[]): Uint32Array {
  const triangleCount = planes.length / 4;
  const polygons = new Uint32Array(triangleCount).fill(NO_POLYGON);
  for (const group of groups) {
    const triangles = group.filter((triangle) => polygons[triangle] === NO_POLYGON);
    for (const triangle of triangles) polygons[triangle] = triangles[0];
    if (triangles.length > 1) joinPlanes(planes, triangles);
  }
  for (let triangle = 0; triangle < triangleCount; triangle++) {
    if (polygons[triangle] === NO_POLYGON) polygons[triangle] = triangle;
    if (planes[4 * triangle + 3] <= EPSILON) planes[4 * triangle + 3] = 1;
  }
  return polygons;
}

/** Gives the first of a polygon's triangles the plane of the polygon. */
function joinPlanes(planes: Float64Array, triangles: readonly number[]): void {
  let area = 0;
  normal.set(0, 0, 0);
  for (const triangle of triangles) {
    const i = 4 * triangle;
    normal.addScaledVector(summand.fromArray(planes, i), planes[i + 3]);
    area += planes[i + 3];
  }
  const first = 4 * triangles[0];
  if (normal.lengthSq() > EPSILON) normal.normalize().toArray(planes, first);
  planes[first + 3] = area;
}
