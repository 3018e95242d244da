import { Matrix4, Vector3 } from "../../../core/math";
import type { DirectionalLight } from "../../../scene/lights/directionalLight";
import { RenderLight, readDirection } from "./renderLight";

export class RenderDirectionalLight extends RenderLight<DirectionalLight> {
  readonly direction = new Vector3();
  /** From the middle to the edge of the source, in radians. */
  angle = 0;

  protected place(light: DirectionalLight, matrix: Matrix4): void {
    readDirection(matrix, this.direction);
    this.angle = light.getAngle();
  }
}

export class RenderShadowsDirectionalLight extends RenderDirectionalLight {
  /** Its columns are the light's right, up and forward directions. */
  readonly sourceShadowViewProjMatrix = new Matrix4();
  /** The renderer fits the shadow to the view of each frame. */
  readonly finalShadowViewProjMatrix = new Matrix4();
  /** The depth of that volume. */
  shadowDistance = 0;

  protected override place(light: DirectionalLight, matrix: Matrix4): void {
    super.place(light, matrix);
    const { x, y, z } = this.direction;
    const { elements } = this.sourceShadowViewProjMatrix.copy(matrix).setPosition(0, 0, 0);
    elements[8] = x;
    elements[9] = y;
    elements[10] = z;
  }
}
