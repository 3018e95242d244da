import { type Matrix4, Vector3 } from "../../../core/math";
import type { PointLight } from "../../../scene/lights/pointLight";
import { RenderLight } from "./renderLight";

export class RenderSphereLight extends RenderLight<PointLight> {
  readonly position = new Vector3();
  radius = 0;

  protected place({ settings }: PointLight, matrix: Matrix4): void {
    this.position.setFromMatrixPosition(matrix);
    this.radius = settings.radius;
  }
}

export class RenderShadowsSphereLight extends RenderSphereLight {
  shadowNear = 0;
  shadowFar = 0;

  protected override place(light: PointLight, matrix: Matrix4): void {
    super.place(light, matrix);
    this.shadowNear = this.radius + 1;
    this.shadowFar = light.settings.maxDistance;
  }
}
