import { Matrix4, Quaternion, Vector3 } from "../core/math";

const UNIT_SCALE: Readonly<Vector3> = new Vector3(1, 1, 1);
const position = new Vector3();
const rotation = new Quaternion();
const scale = new Vector3();

/** Reduces a matrix to translation and rotation. Cameras and lights keep their size in parents of any scale. */
export function removeScale(matrix: Matrix4): Matrix4 {
  matrix.decompose(position, rotation, scale);
  return matrix.compose(position, rotation, UNIT_SCALE);
}

/** The rotation of a light that a matrix places. Skewed parents leave no other part of it exact than where it points. */
export function getLightRotation(matrix: Matrix4): Quaternion {
  const [x, y, z] = [new Vector3(), new Vector3(), new Vector3()];
  matrix.extractBasis(x, y, z);
  x.crossVectors(y, z.normalize()).normalize();
  return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(x, y.crossVectors(z, x), z));
}
