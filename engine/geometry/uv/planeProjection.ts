import { Vector3, type Vector3Like } from "../../core/math";

/** Sets x and y to the u and v of a point. */
export type ProjectToPlane = (point: Vector3Like, uv: { x: number; y: number }) => void;

const offset = new Vector3();

/** Projects along a plane on which one texture is as wide as `left`, as high as `up` and centred on the origin. */
export function createPlaneProjection(origin: Vector3Like, left: Vector3, up: Vector3): ProjectToPlane {
  const leftSquared = left.lengthSq();
  const upSquared = up.lengthSq();
  return (point, uv) => {
    offset.subVectors(point, origin);
    uv.x = offset.dot(left) / leftSquared + 0.5;
    uv.y = offset.dot(up) / upSquared + 0.5;
  };
}
