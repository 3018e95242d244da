import { Euler, type EulerOrder, Vector3, type Vector3Like } from "../../core/math";
import { toDeg, toRad } from "../../core/math/mathHelpers";

/** Euler angles in degrees. */
export interface RotationJson extends Vector3Like {
  readonly order?: EulerOrder;
}

export const toPoint = ({ x, y, z }: Vector3Like): Vector3Like => ({ x, y, z });
export const toVector = (point: Vector3Like): Vector3 => new Vector3().copy(point);

export function toRotationJson({ x, y, z, order }: Euler): Required<RotationJson> {
  return { x: toDeg(x), y: toDeg(y), z: toDeg(z), order };
}

/** Objects keep their angles in the order XYZ, so those of another order are converted. */
export function toEuler({ x, y, z, order }: RotationJson): Euler {
  const euler = new Euler(toRad(x), toRad(y), toRad(z), order ?? "XYZ");
  return euler.order === "XYZ" ? euler : euler.reorder("XYZ");
}

/** Like `Object.assign`, without the values that are null or undefined. */
export function assignGiven<Target extends object>(
  target: Target,
  values: { readonly [Key in keyof NoInfer<Target>]?: Target[Key] | null },
): void {
  for (const [key, value] of Object.entries(values)) {
    if (value !== undefined && value !== null) Reflect.set(target, key, value);
  }
}
