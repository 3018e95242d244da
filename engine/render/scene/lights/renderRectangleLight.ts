import { type Matrix4, Vector3 } from "../../../core/math";
import type { RectangleLight } from "../../../scene/lights/rectangleLight";
import { RenderLight, readDirection } from "./renderLight";

export class RenderRectangleLight extends RenderLight<RectangleLight> {
  readonly position = new Vector3();
  /** From the middle to the edges. */
  readonly halfWidth = new Vector3();
  readonly halfHeight = new Vector3();

  protected place({ settings }: RectangleLight, matrix: Matrix4): void {
    const { x: width, y: height } = settings.sizeExpression;
    this.position.setFromMatrixPosition(matrix);
    this.halfWidth.setFromMatrixColumn(matrix, 0).multiplyScalar(width.value / 2);
    this.halfHeight.setFromMatrixColumn(matrix, 1).multiplyScalar(height.value / 2);
  }
}

export class RenderShadowsRectangleLight extends RenderRectangleLight {
  readonly direction = new Vector3();
  readonly shadowNear = 10;
  shadowFar = 0;

  protected override place(light: RectangleLight, matrix: Matrix4): void {
    super.place(light, matrix);
    readDirection(matrix, this.direction);
    this.shadowFar = light.settings.maxDistance;
  }
}
