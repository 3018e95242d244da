import type { Matrix4, Vector4 } from "../../core/math";
import type { UVMapping } from "../../geometry/geometry";
import type { Uniform } from "./uniform";

const IDENTITY_MAPPING: UVMapping = { repeatX: 1, repeatY: 1, offsetX: 0, offsetY: 0, rotation: 0 };

/** Sets the two rows that take (u, v, 1) to a texture coordinate. The mapping turns about the corner (0, 1). */
export function setUvTransformUniform(r0: Uniform, r1: Uniform, mapping: UVMapping): void {
  setCombinedUvTransformUniform(r0, r1, mapping, IDENTITY_MAPPING);
}

/** The same for a slot's mapping together with the global mapping of its material. */
export function setCombinedUvTransformUniform(r0: Uniform, r1: Uniform, slot: UVMapping, global: UVMapping) {
  if (!r0.active && !r1.active) return;
  const rotation = slot.rotation + global.rotation;
  const cos = Math.cos(rotation);
  const sin = Math.sin(rotation);
  const repeatX = slot.repeatX * global.repeatX;
  const repeatY = slot.repeatY * global.repeatY;
  r0.set(cos * repeatX, -sin * repeatX, sin * repeatX + slot.offsetX + global.offsetX);
  r1.set(sin * repeatY, cos * repeatY, 1 - cos * repeatY - slot.offsetY - global.offsetY);
}

const packedPlanes: number[] = [];

/** Four numbers for each plane, valid until the next call. */
export function packClippingPlanes(planes: readonly { readonly plane: Vector4 }[]): readonly number[] {
  packedPlanes.length = 4 * planes.length;
  for (let i = 0; i < planes.length; i++) planes[i].plane.toArray(packedPlanes, 4 * i);
  return packedPlanes;
}

/** Of a perspective projection. */
export function getProjectionNear({ elements }: Readonly<Matrix4>): number {
  return -elements[14] / (1 - elements[10]);
}

export function getProjectionFar({ elements }: Readonly<Matrix4>): number {
  return elements[14] / (elements[10] + 1);
}

export function isOrthographic({ elements }: Readonly<Matrix4>): boolean {
  return elements[15] !== 0;
}

/** From a component of a display colour to an amount of light. */
export function gammaToLinear(value: number): number {
  return value ** 2.2;
}
