import { Euler, Quaternion, type Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";

/** Rx * Ry * Rz of the angles, each times the factor. */
export function getRotationFromDegrees({ x, y, z }: Vector3, factor = 1): Quaternion {
  return new Quaternion().setFromEuler(new Euler(toRad(x) * factor, toRad(y) * factor, toRad(z) * factor));
}
