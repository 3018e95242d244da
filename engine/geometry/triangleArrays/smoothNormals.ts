import { Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { MAX_COMPARED_NORMALS, NormalTree } from "../normalTree";
import type { QeltBufferGeometry } from "./bufferGeometry";
import { gatherElements } from "./cornerArrays";
import { type DenseIndices, groupByIndex, toDenseIndices } from "./cornerIndices";

/**
 * Areas and squared lengths up to this count as none. Those of triangles and polygons that are smaller than 1 are judged
 * by their size, so that a fine mesh in metres is as smooth as in millimetres.
 */
const EPSILON = 1e-12;

/** Polygons are numbered from 1, so that new arrays need no filling. */
const NO_POLYGON = 0;

const normal = new Vector3();
const direction = new Vector3();
const origin = new Vector3();
const side = new Vector3();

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
  const polygons = new Polygons(geometry, vertices);
  // Touching fresh memory would take longer than all the arithmetic.
  const size = geometry.vertices.length;
  const normals = geometry.normals?.length === size ? geometry.normals : new Float32Array(size);
  const creases = writeMeanNormals(polygons, vertexIndices.length, minDotToMean, normals);
  if (creases) writeCreaseNormals(polygons, creases, minDot, normals);
  geometry.normals = normals;
  geometry.markTransformed();
}

/** Gives all corners the mean normal of their vertex. Returns flags for the vertices where that is wrong, if any. */
function writeMeanNormals(
  { polygons, planes, sums, vertices }: Polygons,
  cornerCount: number,
  minDot: number,
  normals: Float32Array,
): Uint8Array | null {
  for (let i = 0; i < sums.length; i += 4) {
    const squaredLength = sums[i] * sums[i] + sums[i + 1] * sums[i + 1] + sums[i + 2] * sums[i + 2];
    const scale = squaredLength > 0 ? 1 / Math.sqrt(squaredLength) : Number.NaN; // near no polygon
    sums[i] *= scale;
    sums[i + 1] *= scale;
    sums[i + 2] *= scale;
  }
  const { indices } = vertices;
  const creases = new Uint8Array(vertices.count);
  for (let triangle = 0, corner = 0; corner < cornerCount; triangle++) {
    const plane = 4 * polygons[triangle];
    const nx = planes[plane];
    const ny = planes[plane + 1];
    const nz = planes[plane + 2];
    for (const end = corner + 3; corner < end; corner++) {
      const vertex = indices[corner];
      const x = sums[4 * vertex];
      const y = sums[4 * vertex + 1];
      const z = sums[4 * vertex + 2];
      normals[3 * corner] = x;
      normals[3 * corner + 1] = y;
      normals[3 * corner + 2] = z;
      if (!(x * nx + y * ny + z * nz > minDot)) creases[vertex] = 1;
    }
  }
  return creases.includes(1) ? creases : null;
}

/** Smooths the flagged vertices corner by corner. */
function writeCreaseNormals(all: Polygons, creases: Uint8Array, minDot: number, normals: Float32Array): void {
  const { offsets, items: corners } = groupByIndex(all.vertices);
  const polygons = new PolygonsAtCorners(all, corners);
  for (let vertex = 0; vertex < creases.length; vertex++) {
    if (creases[vertex] === 0) continue;
    const start = offsets[vertex];
    const end = offsets[vertex + 1];
    const tree = end - start > MAX_COMPARED_NORMALS ? polygons.createTree(start, end) : null;
    for (let place = start, lastPolygon = NO_POLYGON; place < end; place++) {
      const polygon = polygons.getPolygon(place);
      if (polygon !== lastPolygon) polygons.averageNear(polygon, start, end, minDot, tree);
      lastPolygon = polygon;
      normal.toArray(normals, 3 * corners[place]);
    }
  }
}

/**
 * The polygons of a mesh at a list of corners that is grouped by vertex. Averages are
 * left in `normal`.
 */
class PolygonsAtCorners {
  /** The polygon of every triangle. */
  private readonly polygons: Uint32Array;
  /** Unit normal x, y, z and weight of every polygon. */
  private readonly planes: Float64Array;
  /** The last sum in which each polygon was met; it counts once in a sum. */
  private readonly lastSum: Uint32Array;
  private sumCount = 0;

  constructor(
    { polygons, planes }: Polygons,
    private readonly corners: Uint32Array,
  ) {
    this.polygons = polygons;
    this.planes = planes;
    this.lastSum = new Uint32Array(planes.length / 4);
  }

  getPolygon(place: number): number {
    return this.polygons[(this.corners[place] / 3) | 0];
  }

  /** Averages a polygon and those near it; when none is, as with a threshold of 0, it stands alone. */
  averageNear(polygon: number, start: number, end: number, minDot: number, tree: NormalTree | null): void {
    const { planes } = this;
    const i = 4 * polygon;
    if (tree) tree.addNear(direction.fromArray(planes, i), minDot, normal.set(0, 0, 0));
    else this.add(start, end, planes[i], planes[i + 1], planes[i + 2], minDot);
    if (normal.lengthSq() > EPSILON * Math.min(1, planes[i + 3] ** 2)) normal.normalize();
    else normal.fromArray(planes, i);
  }

  /** The normal tree of the polygons in a range of corners, for a vertex that has very many. */
  createTree(start: number, end: number): NormalTree {
    const polygons = new Set<number>();
    for (let place = start; place < end; place++) polygons.add(this.getPolygon(place));
    return new NormalTree(gatherElements(this.planes, [...polygons], 4, new Float64Array(4 * polygons.size)));
  }

  /** Adds up the normals whose dot product with a direction is above a limit. */
  private add(start: number, end: number, nx: number, ny: number, nz: number, minDot: number): void {
    const { planes, polygons, corners, lastSum } = this;
    const sum = ++this.sumCount;
    let x = 0;
    let y = 0;
    let z = 0;
    for (let place = start; place < end; place++) {
      const polygon = polygons[(corners[place] / 3) | 0];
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

/** The planes of a mesh's polygons and their sums at its vertices, computed in one pass over the triangles. */
class Polygons {
  /** The polygon of every triangle: its first group, or one of its own when it is in none. */
  readonly polygons: Uint32Array;
  /** Unit normal x, y, z and weight, which is the area, of every polygon. */
  readonly planes: Float64Array;
  /** For every vertex, x, y and z of the weighted sum of its polygons' normals, and the last polygon added. */
  readonly sums: Float64Array;
  private readonly positions: Float32Array;
  private count = 0;

  constructor(
    geometry: QeltBufferGeometry,
    readonly vertices: DenseIndices,
  ) {
    this.positions = geometry.vertices;
    const triangleCount = geometry.getFacesLength();
    this.polygons = new Uint32Array(triangleCount);
    this.planes = new Float64Array(4 * (triangleCount + 1));
    this.sums = new Float64Array(4 * vertices.count);
    const groups = geometry.triangulations ?? [];
    for (let i = 0; i < groups.length; i++) this.add(groups[i]);
    const single = [0];
    for (let triangle = 0; triangle < triangleCount; triangle++) {
      if (this.polygons[triangle] !== NO_POLYGON) continue;
      single[0] = triangle;
      this.add(single);
    }
  }

  /** Uses plain numbers, since vector objects take twice the time. */
  private add(triangles: readonly number[]): void {
    const { positions, polygons, planes, sums } = this;
    const polygon = this.count + 1;
    let first = -1;
    let x = 0;
    let y = 0;
    let z = 0;
    let weight = 0;
    for (let k = 0; k < triangles.length; k++) {
      const triangle = triangles[k];
      if (polygons[triangle] !== NO_POLYGON) continue; // in an earlier group, or not in the mesh
      polygons[triangle] = polygon;
      if (first < 0) first = triangle;
      const i = 9 * triangle;
      const ux = positions[i + 3] - positions[i];
      const uy = positions[i + 4] - positions[i + 1];
      const uz = positions[i + 5] - positions[i + 2];
      const vx = positions[i + 6] - positions[i];
      const vy = positions[i + 7] - positions[i + 1];
      const vz = positions[i + 8] - positions[i + 2];
      const ax = (uy * vz - uz * vy) / 2;
      const ay = (uz * vx - ux * vz) / 2;
      const az = (ux * vy - uy * vx) / 2;
      x += ax;
      y += ay;
      z += az;
      weight += Math.sqrt(ax * ax + ay * ay + az * az);
    }
    if (first < 0) return;
    this.count = polygon;

    const squaredLength = x * x + y * y + z * z;
    if (squaredLength > EPSILON * Math.min(1, weight * weight)) {
      const scale = 1 / Math.sqrt(squaredLength);
      x *= scale;
      y *= scale;
      z *= scale;
    } else {
      setToTriangleNormal(positions, 9 * first);
      ({ x, y, z } = normal);
    }
    if (weight <= EPSILON) {
      const square = readSides(positions, 9 * first);
      if (weight <= EPSILON * square) weight = square;
    }
    planes[4 * polygon] = x;
    planes[4 * polygon + 1] = y;
    planes[4 * polygon + 2] = z;
    planes[4 * polygon + 3] = weight;

    const { indices } = this.vertices;
    for (let k = 0; k < triangles.length; k++) {
      const triangle = triangles[k];
      if (polygons[triangle] !== polygon) continue;
      for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
        const sum = 4 * indices[corner];
        if (sums[sum + 3] === polygon) continue;
        sums[sum] += x * weight;
        sums[sum + 1] += y * weight;
        sums[sum + 2] += z * weight;
        sums[sum + 3] = polygon;
      }
    }
  }
}

function setToTriangleNormal(vertices: Float32Array, i: number): void {
  const square = readSides(vertices, i);
  normal.cross(side);
  if (normal.length() / 2 > EPSILON * square) normal.normalize();
  else normal.set(1, 0, 0);
}

/** Leaves the sides at a triangle's first corner in `normal` and `side`. Returns the product of their lengths, at most 1. */
function readSides(vertices: Float32Array, i: number): number {
  origin.fromArray(vertices, i);
  normal.fromArray(vertices, i + 3).sub(origin);
  side.fromArray(vertices, i + 6).sub(origin);
  return Math.min(1, normal.length() * side.length());
}
