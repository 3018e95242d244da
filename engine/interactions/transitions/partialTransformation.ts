import { Matrix4, Quaternion, Vector3 } from "../../core/math";

/** A complete pose, with switches for the parts that are written to an object. */
export class PartialTransformation {
  constructor(
    readonly applyPosition = true,
    readonly applyRotation = true,
    readonly applyScale = true,
    readonly position = new Vector3(),
    readonly rotation = new Quaternion(),
    readonly scale = new Vector3(1, 1, 1),
  ) {}

  /** A pose with the same switches. It keeps the given objects. */
  with(position?: Vector3, rotation?: Quaternion, scale?: Vector3): PartialTransformation {
    return new PartialTransformation(
      this.applyPosition,
      this.applyRotation,
      this.applyScale,
      position,
      rotation,
      scale,
    );
  }

  fromMatrix(matrix: Matrix4): this {
    matrix.decompose(this.position, this.rotation, this.scale);
    return this;
  }

  toMatrix(): Matrix4 {
    return new Matrix4().compose(this.position, this.rotation, this.scale);
  }
}
