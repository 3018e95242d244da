import { type Matrix4, Quaternion, Vector3 } from "../core/math";

const UNIT_SCALE: Readonly<Vector3> = new Vector3(1, 1, 1);
const position = new Vector3();
const rotation = new Quaternion();
const scale = new Vector3();

/** Reduces a matrix to translation and rotation. Cameras and lights keep their size in parents of any scale. */
export function removeScale(matrix: Matrix4): Matrix4 {
  matrix.decompose(position, rotation, scale);
  return matrix.compose(position, rotation, UNIT_SCALE);
}
