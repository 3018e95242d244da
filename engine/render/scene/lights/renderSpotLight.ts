import { Matrix4, Vector3 } from "../../../core/math";
import { toRad } from "../../../core/math/mathHelpers";
import type { SpotLight } from "../../../scene/lights/spotLight";
import { RenderLight, readDirection } from "./renderLight";

/** The light always fades over some width. */
const MIN_FADE = 0.0001;

export class RenderSpotLight extends RenderLight<SpotLight> {
  readonly position = new Vector3();
  readonly direction = new Vector3();
  /** The cosines of the angles at which the light ends and begins to fade. */
  outerCos = 0;
  innerCos = 0;
  radius = 0;

  protected place({ settings }: SpotLight, matrix: Matrix4): void {
    this.position.setFromMatrixPosition(matrix);
    readDirection(matrix, this.direction);
    this.outerCos = Math.cos(toRad(settings.coneWidthDegreesOuter));
    this.innerCos = Math.max(Math.cos(toRad(settings.coneWidthDegreesInner)), this.outerCos + MIN_FADE);
    this.radius = settings.radius;
  }
}

export class RenderShadowsSpotLight extends RenderSpotLight {
  readonly shadowProjMatrix = new Matrix4();
  readonly shadowViewProjMatrix = new Matrix4();

  protected override place(light: SpotLight, matrix: Matrix4): void {
    super.place(light, matrix);
    const { coneWidthDegreesOuter, maxDistance } = light.settings;
    const near = this.radius + 2;
    const size = near * Math.tan(toRad(coneWidthDegreesOuter));
    this.shadowProjMatrix.makePerspective(-size, size, size, -size, near, maxDistance);
    this.shadowViewProjMatrix.copy(matrix).invert().premultiply(this.shadowProjMatrix);
  }
}
