import { Vector2, Vector3 } from "../../core/math";

/**
 * The u and v of a point in the space of a projection, whose axis is z. A whole turn around the axis is 1 in u,
 * counted from 0 up when it is absolute and otherwise half a turn to either side.
 */
export type GetUVCoords = (
  point: Vector3,
  absoluteLatitude: boolean,
  halfHeight: number,
  result?: Vector2,
) => Vector2;

export const FULL_TURN = 2 * Math.PI;

const flattened = new Vector3();

/** On the axis itself, a quarter turn. */
function getAzimuth(point: Vector3, isAbsolute: boolean): number {
  flattened.set(point.x, point.y, 0).normalize();
  const azimuth = Math.acos(Math.min(Math.max(flattened.x, -1), 1));
  if (flattened.y >= 0) return azimuth;
  return isAbsolute ? FULL_TURN - azimuth : -azimuth;
}

/** v grows with the latitude, from one pole to the other. */
export const getSphereCoords: GetUVCoords = (
  point,
  absoluteLatitude,
  _halfHeight,
  result = new Vector2(),
) => {
  const u = getAzimuth(point, absoluteLatitude) / FULL_TURN;
  const latitude = flattened.angleTo(point);
  return result.set(u, ((point.z < 0 ? -latitude : latitude) + Math.PI / 2) / Math.PI);
};

/** v grows with the height, from 0 at the lower end to 1 at the upper. */
export const getCylinderCoords: GetUVCoords = (point, absoluteLatitude, halfHeight, result = new Vector2()) =>
  result.set(getAzimuth(point, absoluteLatitude) / FULL_TURN, (point.z / halfHeight) * 0.5 + 0.5);
