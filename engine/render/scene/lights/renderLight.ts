import { Matrix4, Vector3 } from "../../../core/math";
import type { Light } from "../../../scene/lights/light";
import { gammaToLinear } from "../../gl/uniformHelpers";

const matrix = new Matrix4();

/**
 * What the shading reads of a light. The render scene keeps these records and fills them anew for every frame, so
 * nothing here may allocate. The records of lights that cast a shadow hold what the shadow is drawn with too.
 */
export abstract class RenderLight<Source extends Light = Light> {
  /** An amount of light, not a display colour. */
  readonly color = new Vector3();
  dynamic = false;
  useAO = false;
  name = "";

  update(light: Source): void {
    const { settings } = light;
    const { x, y, z } = light.getColor(this.color);
    this.color.set(gammaToLinear(x), gammaToLinear(y), gammaToLinear(z)).multiplyScalar(light.getLuminance());
    this.dynamic = settings.dynamic;
    this.useAO = settings.useAO;
    this.name = light.name;
    this.place(light, light.getMatrix(matrix));
  }

  /** The matrix has no scale, and is only lent. */
  protected abstract place(light: Source, matrix: Matrix4): void;
}

/** The direction in which aimed lights shine. */
export function readDirection(matrix: Matrix4, target: Vector3): Vector3 {
  return target.setFromMatrixColumn(matrix, 2).negate();
}
