import type { QuaternionLike, Vector3Like } from ".";
import { Euler, Matrix3, Matrix4, Quaternion, Vector3 } from ".";
import { equalsFloat } from "./scalars";

const TURN = 2 * Math.PI;

// Units

export function toRad(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

export function toDeg(radians: number): number {
  return (radians * 180) / Math.PI;
}

export function inchToMm(inches: number): number {
  return inches * 25.4;
}

// Comparison

export function equalsFloatVec3(a: Vector3Like, b: Vector3Like, epsilon = 1e-5): boolean {
  return equalsFloat(a.x, b.x, epsilon) && equalsFloat(a.y, b.y, epsilon) && equalsFloat(a.z, b.z, epsilon);
}

/** Compares the components, so a quaternion differs from its negation, although both are one rotation. */
export function equalsFloatQuaternion(a: QuaternionLike, b: QuaternionLike, epsilon = 1e-5): boolean {
  return equalsFloatVec3(a, b, epsilon) && equalsFloat(a.w, b.w, epsilon);
}

export function matricesEqual(a: Matrix3 | Matrix4, b: Matrix3 | Matrix4, tolerance = 1e-6): boolean {
  const other = b.elements;
  return a.elements.every((element, i) => equalsFloat(element, other[i], tolerance));
}

/** As `matricesEqual`, with the tolerance of the other float comparisons. */
export function equalsFloatMatrix(a: Matrix4, b: Matrix4, tolerance = 1e-5): boolean {
  return matricesEqual(a, b, tolerance);
}

const IDENTITY = new Matrix4();

export function isIdentity(matrix: Matrix4, threshold = 1e-6): boolean {
  return matricesEqual(matrix, IDENTITY, threshold);
}

// Matrices

/** The rotation and scale part of a transform. */
export function getSubMatrix3(matrix: Matrix4): Matrix3 {
  return new Matrix3().setFromMatrix4(matrix);
}

export interface TRSDecomposition {
  /** Whether the three parts make up the matrix again; shear and projection are lost. */
  success: boolean;
  pos: Vector3;
  rot: Quaternion;
  scale: Vector3;
}

export function getTRSDecomposition(matrix: Matrix4): TRSDecomposition {
  const pos = new Vector3();
  const rot = new Quaternion();
  const scale = new Vector3();
  matrix.decompose(pos, rot, scale);
  return { success: matricesEqual(new Matrix4().compose(pos, rot, scale), matrix), pos, rot, scale };
}

/** Makes a scale that can be inverted, in place. */
export function avoidZeroScale(scale: Vector3, insteadOfZero = 0.01): Vector3 {
  const avoidZero = (component: number) => (component === 0 ? insteadOfZero : component);
  return scale.set(avoidZero(scale.x), avoidZero(scale.y), avoidZero(scale.z));
}

/** Adds the second matrix to the first. */
export function addMatrices<T extends Matrix3 | Matrix4>(a: T, b: T): T {
  for (let i = 0; i < a.elements.length; i++) a.elements[i] += b.elements[i];
  return a;
}

export function createZeroMatrix(): Matrix4 {
  return new Matrix4().multiplyScalar(0);
}

// Directions and rotations

/** The azimuth and elevation, in radians, of a unit direction; z points up. */
export function getSphericalAngles(direction: Vector3): [azimuth: number, elevation: number] {
  const horizontal = new Vector3(direction.x, direction.y, 0);
  if (horizontal.length() < 1e-4) horizontal.set(1, 0, 0);
  else horizontal.normalize();
  const azimuth = clampedAcos(horizontal.x);
  const elevation = clampedAcos(horizontal.dot(direction));
  return [horizontal.y < 0 ? -azimuth : azimuth, direction.z < 0 ? -elevation : elevation];
}

function clampedAcos(cosine: number): number {
  return Math.acos(Math.min(Math.max(cosine, -1), 1));
}

export function getPerpendicularUnitVector(v: Vector3): Vector3 {
  const [x, y, z] = [Math.abs(v.x), Math.abs(v.y), Math.abs(v.z)];
  const axis = new Vector3();
  if (x < y && x < z) axis.x = 1;
  else if (y < z) axis.y = 1;
  else axis.z = 1;
  return axis.cross(v).normalize();
}

/** The rotation that turns the x axis into a direction and keeps the z axis on the side of `up`. */
export function getLookQuaternion(direction: Vector3, up: Vector3): Quaternion {
  const front = direction.clone().normalize();
  const above = up.clone().normalize();
  const side = Math.abs(front.dot(above)) >= 0.999 ? getPerpendicularUnitVector(front) : above;
  side.cross(front).normalize();
  const top = front.clone().cross(side).normalize();
  return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(front, side, top));
}

/** The rotation that turns direction `b` into direction `a`. */
export function getRotationBetweenDirections(a: Vector3, b: Vector3): Quaternion {
  return new Quaternion().setFromUnitVectors(b.clone().normalize(), a.clone().normalize());
}

/** The rotation that, after `a`, gives `b`. */
export function getQuaternionDifference(a: Quaternion, b: Quaternion): Quaternion {
  return b.clone().multiply(a.clone().conjugate());
}

/** The angle from `a` to `b`, both of unit length, as seen with `axis` pointing at the viewer. */
export function getOrientedAngle(a: Vector3, b: Vector3, axis: Vector3): number {
  const angle = clampedAcos(a.dot(b));
  return axis.dot(a.clone().cross(b)) < 0 ? -angle : angle;
}

// Continuous angles, which don't wrap after a full turn

/** An angle within half a turn of 0. An odd number of half turns gives the end opposite to its sign. */
export function wrapAngle(angle: number): number {
  return angle > 0 ? ((angle + Math.PI) % TURN) - Math.PI : ((angle - Math.PI) % TURN) + Math.PI;
}

/** Adds full turns to the angle until it is nearest to the reference. */
export function unwrapAngleNear(angle: number, reference: number): number {
  let turns = Math.floor((reference + Math.PI) / TURN);
  const difference = angle - wrapAngle(reference);
  if (difference > 1.5 * Math.PI) turns--;
  else if (difference < -1.5 * Math.PI) turns++;
  return angle + TURN * turns;
}

/** The Euler angles of a rotation that lie nearest to those the object had before, so that none of them jumps. */
export function quaternionToContinuousEuler(quaternion: Quaternion, reference: Euler): Euler {
  const euler = new Euler().setFromQuaternion(quaternion);
  const { x, y, z } = euler;
  // Half a turn about z, the conversion may return the other triple that describes the same rotation.
  const difference = z - wrapAngle(reference.z);
  const isNear = (angle: number) => Math.abs(difference - angle) <= 100 * Number.EPSILON;
  if (isNear(-Math.PI)) euler.set(x + Math.PI, Math.PI - y, z + Math.PI);
  else if (isNear(Math.PI)) euler.set(x - Math.PI, Math.PI - y, z - Math.PI);
  return euler.set(
    unwrapAngleNear(euler.x, reference.x),
    unwrapAngleNear(wrapAngle(euler.y), reference.y),
    unwrapAngleNear(euler.z, reference.z),
  );
}
