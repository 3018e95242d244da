import { Matrix4, Quaternion, Vector3 } from "../core/math";
import { getPerpendicularUnitVector } from "../core/math/mathHelpers";

export interface Transform {
  readonly position: Vector3;
  readonly orientation: Quaternion;
  readonly scale: Vector3;
}

/**
 * Splits a matrix into its parts; a mirror shows as a negative x scale. Unlike `Matrix4.decompose`, which reports a scale
 * of 1 for a singular matrix, it keeps a scale of 0.
 */
export function decomposeTransform(matrix: Matrix4): Transform {
  const axes = [0, 1, 2].map((column) => new Vector3().setFromMatrixColumn(matrix, column));
  const lengths = axes.map((axis) => axis.length());
  if (matrix.determinant() < 0) lengths[0] *= -1;
  axes.forEach((axis, i) => {
    if (lengths[i] !== 0) axis.divideScalar(lengths[i]);
  });
  completeAxes(axes);
  return {
    position: new Vector3().setFromMatrixPosition(matrix),
    orientation: new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(axes[0], axes[1], axes[2])),
    scale: new Vector3().fromArray(lengths),
  };
}

/** Replaces the zero axes by unit axes that make the frame right-handed, and as near to the identity as they can be. */
function completeAxes(axes: readonly Vector3[]): void {
  axes.forEach((axis, i) => {
    if (axis.lengthSq() > 0) return;
    const [next, last] = [axes[(i + 1) % 3], axes[(i + 2) % 3]];
    if (axis.crossVectors(next, last).lengthSq() === 0) {
      const known = next.lengthSq() > 0 ? next : last;
      axis.setComponent(i, 1).addScaledVector(known, -known.getComponent(i));
      if (axis.lengthSq() < 1e-12) axis.copy(getPerpendicularUnitVector(known));
    }
    axis.normalize();
  });
}
