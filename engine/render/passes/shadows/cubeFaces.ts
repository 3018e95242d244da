import { Matrix4, Vector2, type Vector3 } from "../../../core/math";

/** A light that casts its shadows in all directions. */
export interface CubeCaster {
  readonly position: Vector3;
  readonly shadowNear: number;
  readonly shadowFar: number;
}

/** The rows of the views along +X, -X, +Y, -Y, +Z and -Z. The `shadowsCubeUv` chunk has the same faces. */
const FACE_VIEWS = [
  [0, -1, 0, 0, 0, 1, -1, 0, 0],
  [0, 1, 0, 0, 0, 1, 1, 0, 0],
  [1, 0, 0, 0, 0, 1, 0, -1, 0],
  [-1, 0, 0, 0, 0, 1, 0, 1, 0],
  [-1, 0, 0, 0, 1, 0, 0, 0, -1],
  [1, 0, 0, 0, 1, 0, 0, 0, 1],
].map(([a, b, c, d, e, f, g, h, i]) => new Matrix4(a, b, c, 0, d, e, f, 0, g, h, i, 0, 0, 0, 0, 1));

export const CUBE_FACE_COUNT = FACE_VIEWS.length;

const factors = new Vector2();
const translation = new Matrix4();

/** The two depth entries of a perspective projection. Valid until the next call. */
export function calcProjFactors(near: number, far: number): Vector2 {
  return factors.set(-(far + near) / (far - near), (-2 * far * near) / (far - near));
}

export function cubeViewProjMatrix(face: number, light: CubeCaster, target: Matrix4): Matrix4 {
  const { position, shadowNear: near, shadowFar: far } = light;
  target.makePerspective(-near, near, near, -near, near, far).multiply(FACE_VIEWS[face]);
  return target.multiply(translation.makeTranslation(-position.x, -position.y, -position.z));
}
