import { type Quaternion, Vector2, Vector3, type Vector3Like } from "../../core/math";
import { equalsFloat } from "../../core/valueHelpers";
import type { Face } from "../face";
import { UV_TYPE } from "../geometry";
import type { StructuredGeometry } from "../structuredGeometry";
import { Vertex } from "../vertex";

/**
 * The u and v of a point in the space of a projection, whose axis is z. A whole turn around the axis is 1 in u,
 * counted from 0 up when it is absolute and otherwise half a turn to either side.
 */
export type GetUVCoords = (point: Vector3, absoluteLatitude: boolean, halfHeight: number) => Vector2;

const FULL_TURN = 2 * Math.PI;
const AXIS = new Vector3(0, 0, 1);

const flattened = new Vector3();

function getAzimuth(point: Vector3, isAbsolute: boolean): number {
  flattened.set(point.x, point.y, 0).normalize();
  const azimuth = Math.acos(Math.min(Math.max(flattened.x, -1), 1));
  if (flattened.y >= 0) return azimuth;
  return isAbsolute ? FULL_TURN - azimuth : -azimuth;
}

/** v grows with the latitude, from one pole to the other. */
export const getSphereCoords: GetUVCoords = (point, absoluteLatitude) => {
  const u = getAzimuth(point, absoluteLatitude) / FULL_TURN;
  const latitude = flattened.angleTo(point);
  return new Vector2(u, ((point.z < 0 ? -latitude : latitude) + Math.PI / 2) / Math.PI);
};

/** v grows with the height, from 0 at the lower end to 1 at the upper. */
export const getCylinderCoords: GetUVCoords = (point, absoluteLatitude, halfHeight) =>
  new Vector2(getAzimuth(point, absoluteLatitude) / FULL_TURN, (point.z / halfHeight) * 0.5 + 0.5);

/**
 * Gives faces UVs in the first set, which has to exist. The first corner of a face places it, and the others follow
 * within half a turn, so that a face across the seam stays whole. Corners at one vertex share a UV vertex when their
 * UVs agree.
 */
export function curvilinearProjectStructured(
  geometry: StructuredGeometry,
  faces: Iterable<Face>,
  center: Vector3Like,
  orientation: Quaternion,
  getCoords: GetUVCoords,
  cylinderHalfHeight = 1,
): void {
  const textureGeometry = geometry.getTextureGeometry(UV_TYPE.TEXCOORD0)!; // the caller adds it
  const toProjection = orientation.clone().conjugate();
  const uvVertices = new Map<Vertex, Vertex>();
  const point = new Vector3();
  for (const face of faces) {
    let turn: number | null = null;
    const corners = face.vertices.map((vertex) => {
      point.subVectors(vertex, center).applyQuaternion(toProjection);
      if (turn !== null) point.applyAxisAngle(AXIS, -turn);
      const { x, y } = getCoords(point, turn === null, cylinderHalfHeight);
      const u = x + (turn ?? 0) / FULL_TURN;
      turn ??= x * FULL_TURN;
      const known = uvVertices.get(vertex);
      if (known && equalsFloat(known.x, u) && equalsFloat(known.y, y)) return known;
      const uvVertex = new Vertex(u, y);
      if (!known) uvVertices.set(vertex, uvVertex);
      return uvVertex;
    });
    const uvFace = textureGeometry.addFaceFromVertices(null, corners);
    geometry.associateFaces(null, face, uvFace, UV_TYPE.TEXCOORD0);
  }
}

export function sphericalProjectStructured(
  geometry: StructuredGeometry,
  faces: Iterable<Face>,
  center: Vector3Like,
  orientation: Quaternion,
): void {
  curvilinearProjectStructured(geometry, faces, center, orientation, getSphereCoords);
}

export function cylindricalProjectStructured(
  geometry: StructuredGeometry,
  faces: Iterable<Face>,
  center: Vector3Like,
  orientation: Quaternion,
  halfHeight: number,
): void {
  curvilinearProjectStructured(geometry, faces, center, orientation, getCylinderCoords, halfHeight);
}
