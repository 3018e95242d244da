import { Matrix4, Plane, Vector3 } from "../../../core/math";
import { createPlane } from "../../../geometry/builders/plane";
import type { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { Selectable } from "../../../scene/handles/selectable";

export type SymmetryAxis = "x" | "y" | "z";

/** The side of the square that shows the plane. */
export const PLANE_SIZE = 400;

/** The handle of a mirror plane, whose normal is one of its axes. Its scale has no effect. */
export class SelectableHelperPlaneBasic extends Selectable {
  static readonly segments = 2;

  readonly edgesColor = new Vector3(0, 0, 0);
  private ownGeometry: QeltBufferGeometry | null = null;

  /** A square in the XY plane. */
  getGeometry(): QeltBufferGeometry {
    const { segments } = SelectableHelperPlaneBasic;
    this.ownGeometry ??= createPlane({
      width: PLANE_SIZE,
      depth: PLANE_SIZE,
      widthSegments: segments,
      depthSegments: segments,
    });
    return this.ownGeometry;
  }

  createMirrorPlane(axis: SymmetryAxis): Plane {
    const normal = new Vector3();
    normal[axis] = 1;
    return new Plane().setFromNormalAndCoplanarPoint(
      normal.applyQuaternion(this.orientation).normalize(),
      this.position,
    );
  }

  /** Another name of `createMirrorPlane`. */
  createTHREEPlane(axis: SymmetryAxis): Plane {
    return this.createMirrorPlane(axis);
  }

  getReflectionMatrix(axis: SymmetryAxis): Matrix4 {
    const { normal, constant } = this.createMirrorPlane(axis);
    const plane = [...normal, constant];
    const matrix = new Matrix4();
    for (let row = 0; row < 3; row++) {
      for (let column = 0; column < 4; column++)
        matrix.elements[4 * column + row] -= 2 * plane[row] * plane[column];
    }
    return matrix;
  }
}
