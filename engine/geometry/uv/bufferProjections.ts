import { Quaternion, Vector2, Vector3, type Vector3Like } from "../../core/math";
import type { UV_TYPE } from "../geometry";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { toDenseIndices } from "../triangleArrays/cornerIndices";
import { getTriangleNormal } from "../triangulation";
import { findBoxSide, getBoxSides } from "./boxSides";
import { FULL_TURN, getCylinderCoords, getSphereCoords } from "./curvilinearCoords";
import { createPlaneProjection, type ProjectToPlane } from "./planeProjection";

// These projections write the UVs of every corner in place. The caller marks the change.

/** Like `GetUVCoords`, for points in units of the projection's scale. Every call returns the same vector. */
export type GetScaledUVCoords = (point: Vector3, absoluteLatitude: boolean) => Vector2;

const AXIS = new Vector3(0, 0, 1);
/** Corners this near to the axis, as seen from the centre, are at a pole. */
const POLE_TANGENT_SQUARED = Math.tan(1e-5) ** 2;

const point = new Vector3();
const uv = new Vector2();
const corners = [new Vector3(), new Vector3(), new Vector3()] as const;
const triangleNormal = new Vector3();
const polygonNormal = new Vector3();

export function getSphereCoordsClosure(): GetScaledUVCoords {
  const result = new Vector2();
  return (point, absoluteLatitude) => getSphereCoords(point, absoluteLatitude, 0.5, result);
}

export function getCylinderCoordsClosure(): GetScaledUVCoords {
  const result = new Vector2();
  return (point, absoluteLatitude) => getCylinderCoords(point, absoluteLatitude, 0.5, result);
}

/**
 * Projects from an axis outward. The first corner of a polygon places it, and the others follow within half a turn,
 * so that a polygon across the seam stays whole.
 */
export function curvilinearProject(
  geometry: QeltBufferGeometry,
  center: Vector3Like,
  orientation: Quaternion,
  scale: Vector3,
  getCoords: GetScaledUVCoords,
  uvType: UV_TYPE,
): void {
  const { vertices } = geometry;
  const uvs = getWritableUvs(geometry, uvType);
  const toProjection = orientation.clone().conjugate();
  const inverseScale = new Vector3(1, 1, 1).divide(scale);
  const turnBack = new Quaternion();
  for (const triangles of geometry.getFullTriangulations()) {
    let turn: number | null = null; // of the polygon's first corner, in u
    for (const triangle of triangles) {
      for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
        point.fromArray(vertices, 3 * corner).sub(center);
        point.applyQuaternion(toProjection).multiply(inverseScale);
        if (isAtPole(point)) {
          uv.set(0.5, point.z > 0 ? 1 : 0);
        } else if (turn === null) {
          uv.copy(getCoords(point, true));
          turn = uv.x;
          turnBack.setFromAxisAngle(AXIS, -turn * FULL_TURN);
        } else {
          uv.copy(getCoords(point.applyQuaternion(turnBack), false));
          uv.x += turn;
        }
        uv.toArray(uvs, 2 * corner);
      }
    }
  }
  setUvIndices(geometry, uvType, geometry.hasVertexIndices() ? geometry.getIndicesFromNgons() : null);
}

function isAtPole({ x, y, z }: Vector3): boolean {
  return x * x + y * y < z * z * POLE_TANGENT_SQUARED;
}

export function sphericalProject(
  geometry: QeltBufferGeometry,
  center: Vector3Like,
  orientation: Quaternion,
  scale: Vector3,
  uvType: UV_TYPE,
): void {
  curvilinearProject(geometry, center, orientation, scale, getSphereCoordsClosure(), uvType);
}

export function cylindricalProject(
  geometry: QeltBufferGeometry,
  center: Vector3Like,
  orientation: Quaternion,
  scale: Vector3,
  uvType: UV_TYPE,
): void {
  curvilinearProject(geometry, center, orientation, scale, getCylinderCoordsClosure(), uvType);
}

/** Projects along a plane on which one texture is as wide as `left`, as high as `up` and centred on the origin. */
export function planarProject(
  geometry: QeltBufferGeometry,
  origin: Vector3Like,
  left: Vector3,
  up: Vector3,
  uvType: UV_TYPE,
): void {
  const { vertices, vertexIndices } = geometry;
  const uvs = getWritableUvs(geometry, uvType);
  const project = createPlaneProjection(origin, left, up);
  for (let triangle = 0; triangle < geometry.getFacesLength(); triangle++) {
    projectTriangle(vertices, triangle, project, uvs);
  }
  setUvIndices(geometry, uvType, geometry.hasVertexIndices() ? vertexIndices!.slice() : null);
}

/** Projects every polygon from the side of a box that it faces most. Polygons of one side share UV vertices. */
export function boxProject(
  geometry: QeltBufferGeometry,
  origin: Vector3Like,
  orientation: Quaternion,
  scale: Vector3,
  uvType: UV_TYPE,
): void {
  const { vertices } = geometry;
  const uvs = getWritableUvs(geometry, uvType);
  const sides = getBoxSides(orientation, scale);
  const projections = sides.map(({ left, up }) => createPlaneProjection(origin, left, up));
  const trianglesOfSides: number[][] = sides.map(() => []);
  for (const triangles of geometry.getFullTriangulations()) {
    const side = findBoxSide(sides, getPolygonNormal(vertices, triangles));
    for (const triangle of triangles) {
      projectTriangle(vertices, triangle, projections[side], uvs);
      trianglesOfSides[side].push(triangle);
    }
  }
  setUvIndices(geometry, uvType, getIndicesFromSides(geometry, trianglesOfSides));
}

function projectTriangle(
  vertices: Float32Array,
  triangle: number,
  project: ProjectToPlane,
  uvs: Float32Array,
): void {
  for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
    project(point.fromArray(vertices, 3 * corner), uv);
    uv.toArray(uvs, 2 * corner);
  }
}

/** The mean direction of a polygon's triangles, whatever their sizes. */
function getPolygonNormal(vertices: Float32Array, triangles: readonly number[]): Vector3 {
  polygonNormal.set(0, 0, 0);
  for (const triangle of triangles) {
    for (let i = 0; i < 3; i++) corners[i].fromArray(vertices, 9 * triangle + 3 * i);
    polygonNormal.add(getTriangleNormal(corners, triangleNormal));
  }
  return polygonNormal.normalize();
}

/** Numbers the vertices of each side on their own, after those of the sides before. */
function getIndicesFromSides(
  geometry: QeltBufferGeometry,
  trianglesOfSides: readonly (readonly number[])[],
): Uint32Array | null {
  if (!geometry.hasVertexIndices()) return null;
  const { indices, count } = toDenseIndices(geometry.vertexIndices!);
  const result = new Uint32Array(indices.length);
  const numbers = new Int32Array(count).fill(-1);
  let nextNumber = 0;
  for (const triangles of trianglesOfSides) {
    const firstNumber = nextNumber;
    for (const triangle of triangles) {
      for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
        const vertex = indices[corner];
        if (numbers[vertex] < firstNumber) numbers[vertex] = nextNumber++;
        result[corner] = numbers[vertex];
      }
    }
  }
  return result;
}

/** The array of a UV set, made when there is none. */
function getWritableUvs(geometry: QeltBufferGeometry, uvType: UV_TYPE): Float32Array {
  if (!geometry.hasUVs(uvType)) geometry.uvs.set(uvType, new Float32Array(2 * geometry.getVerticesLength()));
  return geometry.uvs.get(uvType)!;
}

function setUvIndices(geometry: QeltBufferGeometry, uvType: UV_TYPE, indices: Uint32Array | null): void {
  if (indices) geometry.uvIndices.set(uvType, indices);
  else geometry.uvIndices.delete(uvType);
}
