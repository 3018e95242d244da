import { Quaternion, Vector3 } from "../../core/math";
import type { Selectable } from "../../scene/handles/selectable";
import { SimpleDeformAxis, SimpleDeformLimits } from "./simpleDeformEnums";

/** The coordinates that a deformation is written in, placed in the deformer's space. It runs along their z axis. */
export interface DeformFrame {
  readonly origin: Vector3;
  readonly orientation: Quaternion;
  /** The size of the cage along the frame's axes. */
  readonly dims: Vector3;
}

const BOX_TOLERANCE = 0.0001;
/** Of 32-bit positions, relative to the size of the cage that fits them. */
const ROUNDING_ERROR = 1e-7;

/** How far outside the cage a point still counts as inside. */
export function getBoxTolerance({ x, y, z }: Vector3): number {
  const size = Math.max(x, y, z);
  return Math.max(BOX_TOLERANCE * Math.min(1, size), ROUNDING_ERROR * size);
}

const [X, Y] = [new Vector3(1, 0, 0), new Vector3(0, 1, 0)];

/** The rotation that turns +z onto each axis. Unknown axes count as "z". */
const TURNS = new Map<SimpleDeformAxis, readonly [about: Vector3, angle: number]>([
  [SimpleDeformAxis.x, [Y, Math.PI / 2]],
  [SimpleDeformAxis.nx, [Y, -Math.PI / 2]],
  [SimpleDeformAxis.y, [X, -Math.PI / 2]],
  [SimpleDeformAxis.ny, [X, Math.PI / 2]],
  [SimpleDeformAxis.nz, [X, -Math.PI]],
]);

export function axisToOrientation(axis: SimpleDeformAxis): Quaternion {
  const turn = TURNS.get(axis);
  return turn ? new Quaternion().setFromAxisAngle(...turn) : new Quaternion();
}

/** The extents of a box whose signed size is turned by the orientation. */
export function getTurnedDims(size: Vector3, orientation: Quaternion): Vector3 {
  const { x, y, z } = size.clone().applyQuaternion(orientation);
  return new Vector3(Math.abs(x), Math.abs(y), Math.abs(z));
}

/** The frame at the centre of the cage. */
export function getCenterFrame(cage: Selectable, axis: SimpleDeformAxis): DeformFrame {
  const turn = axisToOrientation(axis);
  return {
    origin: cage.getPosition(),
    orientation: cage.getQuaternion().multiply(turn),
    dims: getTurnedDims(cage.getScale(), turn),
  };
}

/**
 * The frame on the face through which the axis enters the cage. The way there is turned by the inverse orientation, which
 * finds that face only while the cage isn't rotated. Stored scenes were shaped with it.
 */
export function getStartFaceFrame(cage: Selectable, axis: SimpleDeformAxis): DeformFrame {
  const frame = getCenterFrame(cage, axis);
  const isAlongZ = axis === SimpleDeformAxis.nz || !TURNS.has(axis);
  const toFace = new Vector3(0, 0, (isAlongZ ? -0.5 : 0.5) * frame.dims.z);
  frame.origin.add(toFace.applyQuaternion(frame.orientation.clone().conjugate()));
  return frame;
}

/** For a point in a frame on the start face. */
export function isInsideHelperBox({ x, y, z }: Vector3, dims: Vector3): boolean {
  const tolerance = getBoxTolerance(dims);
  return (
    Math.abs(x) <= dims.x / 2 + tolerance &&
    Math.abs(y) <= dims.y / 2 + tolerance &&
    z >= -tolerance &&
    z <= dims.z + tolerance
  );
}

/**
 * The height above the start face whose deformation a point takes: its own, that of the far face for points beyond a
 * limited cage, or 0, where nothing is deformed, for points out of reach.
 */
export function getDeformedHeight(point: Vector3, dims: Vector3, limits: SimpleDeformLimits): number {
  if (limits === SimpleDeformLimits.unlimited) return point.z;
  if (limits === SimpleDeformLimits.limited) return Math.max(0, Math.min(dims.z, point.z));
  return limits === SimpleDeformLimits.withinBox && isInsideHelperBox(point, dims) ? point.z : 0;
}

/** Falls from 1 at the start face to 0 at the far one: straight without curvature, else in an S or, without fillet, a parabola. */
export function getProfile(t: number, curvature: number, fillet: boolean): number {
  const sCurve = t <= 0.5 ? 1 - 2 * t * t : 2 * t * t - 4 * t + 2;
  return (1 - curvature) * (1 - t) + curvature * (fillet ? sCurve : 1 - t * t);
}
