import { Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { MAX_COMPARED_NORMALS, NormalTree } from "../normalTree";
import type { QeltBufferGeometry } from "./bufferGeometry";
import { gatherElements } from "./cornerArrays";
import { groupByIndex, toDenseIndices } from "./cornerIndices";

/** Areas and squared lengths up to this count as none. */
const EPSILON = 1e-12;

const NO_POLYGON = 0xffffffff;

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
      const tree = end - start > MAX_COMPARED_NORMALS ? polygons.createTree(start, end) : null;
      for (let place = start, lastPolygon = NO_POLYGON; place < end; place++) {
        const polygon = polygons.getPolygon(place);
        if (polygon !== lastPolygon) polygons.averageNear(polygon, start, end, minDot, tree);
        lastPolygon = polygon;
        normal.toArray(normals, 3 * corners[place]);
      }
    }
  }
  geometry.normals = normals;
  geometry.markTransformed();
}

/**
 * The polygons of a mesh as they lie at a list of corners, in which those of one vertex stand together. Averages are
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
    geometry: QeltBufferGeometry,
    private readonly corners: Uint32Array,
  ) {
    const numbers = numberPolygons(geometry);
    this.polygons = numbers.polygons;
    this.planes = getPlanes(geometry.vertices, numbers);
    this.lastSum = new Uint32Array(numbers.firstTriangles.length);
  }

  /** False when the normals cancel each other. */
  averageAll(start: number, end: number): boolean {
    this.add(start, end, 0, 0, 0, -1);
    if (normal.lengthSq() <= EPSILON) return false;
    normal.normalize();
    return true;
  }

  areNearAverage(start: number, end: number, minDot: number): boolean {
    const { planes, polygons, corners } = this;
    const { x, y, z } = normal;
    for (let place = start; place < end; place++) {
      const i = 4 * polygons[(corners[place] / 3) | 0];
      if (!(x * planes[i] + y * planes[i + 1] + z * planes[i + 2] > minDot)) return false;
    }
    return true;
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
    if (normal.lengthSq() > EPSILON) normal.normalize();
    else normal.fromArray(planes, i);
  }

  /** The normals of the polygons from one place to another, for a vertex that has very many. */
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

interface PolygonNumbers {
  /** The polygon of every triangle: the place of its group or, for triangles in none, a number after those. */
  readonly polygons: Uint32Array;
  /** The first triangle of every polygon. */
  readonly firstTriangles: Uint32Array;
}

function numberPolygons({ vertices, triangulations }: QeltBufferGeometry): PolygonNumbers {
  const triangleCount = vertices.length / 9;
  const groups = triangulations ?? [];
  const polygons = new Uint32Array(triangleCount).fill(NO_POLYGON);
  const firstTriangles = new Uint32Array(groups.length + triangleCount);
  groups.forEach((group, polygon) => {
    for (let i = group.length - 1; i >= 0; i--) {
      const triangle = group[i];
      if (polygons[triangle] !== NO_POLYGON) continue; // in an earlier group, or not in the mesh
      polygons[triangle] = polygon;
      firstTriangles[polygon] = triangle;
    }
  });
  let count = groups.length;
  for (let triangle = 0; triangle < triangleCount; triangle++) {
    if (polygons[triangle] !== NO_POLYGON) continue;
    firstTriangles[count] = triangle;
    polygons[triangle] = count++;
  }
  return { polygons, firstTriangles: firstTriangles.subarray(0, count) };
}

/** Unit normal x, y, z and weight, which is the area, of every polygon. */
function getPlanes(vertices: Float32Array, { polygons, firstTriangles }: PolygonNumbers): Float64Array {
  const planes = new Float64Array(4 * firstTriangles.length);
  // Plain numbers here, since vector objects take twice the time.
  for (let triangle = 0, i = 0; i < vertices.length; triangle++, i += 9) {
    const ux = vertices[i + 3] - vertices[i];
    const uy = vertices[i + 4] - vertices[i + 1];
    const uz = vertices[i + 5] - vertices[i + 2];
    const vx = vertices[i + 6] - vertices[i];
    const vy = vertices[i + 7] - vertices[i + 1];
    const vz = vertices[i + 8] - vertices[i + 2];
    const x = (uy * vz - uz * vy) / 2;
    const y = (uz * vx - ux * vz) / 2;
    const z = (ux * vy - uy * vx) / 2;
    const plane = 4 * polygons[triangle];
    planes[plane] += x;
    planes[plane + 1] += y;
    planes[plane + 2] += z;
    planes[plane + 3] += Math.sqrt(x * x + y * y + z * z);
  }
  for (let polygon = 0; polygon < firstTriangles.length; polygon++) {
    const plane = 4 * polygon;
    const squaredLength = planes[plane] ** 2 + planes[plane + 1] ** 2 + planes[plane + 2] ** 2;
    if (squaredLength > EPSILON) {
      const scale = 1 / Math.sqrt(squaredLength);
      for (let i = plane; i < plane + 3; i++) planes[i] *= scale;
    } else {
      setToTriangleNormal(vertices, 9 * firstTriangles[polygon]);
      normal.toArray(planes, plane);
    }
    if (planes[plane + 3] <= EPSILON) planes[plane + 3] = 1;
  }
  return planes;
}

function setToTriangleNormal(vertices: Float32Array, i: number): void {
  origin.fromArray(vertices, i);
  normal.fromArray(vertices, i + 3).sub(origin);
  normal.cross(side.fromArray(vertices, i + 6).sub(origin));
  if (normal.length() / 2 > EPSILON) normal.normalize();
  else normal.set(1, 0, 0);
}
