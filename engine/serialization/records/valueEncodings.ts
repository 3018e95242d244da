import type { Quaternion, Vector3 } from "../../core/math";
import type { ExpressionVector } from "../../expressions/expressionVector";
import { RotationType } from "../../scene/plugin/pluginTransform";

// The stored forms of values that many kinds of nodes hold. Readers fill what they are given, and answer it.

export type StoredVector3 = [x: number, y: number, z: number];
export type StoredQuaternion = [x: number, y: number, z: number, w: number];
/** Inputs; older nodes have numbers instead, which are the held values. */
export type StoredExpressions = readonly (string | number)[];

export function serializeVector3({ x, y, z }: Readonly<Vector3>): StoredVector3 {
  return [x, y, z];
}

export function deserializeVector3(vector: Vector3, stored: readonly number[]): Vector3 {
  return vector.set(stored[0], stored[1], stored[2]);
}

export function serializeQuaternion({ x, y, z, w }: Readonly<Quaternion>): StoredQuaternion {
  return [x, y, z, w];
}

export function deserializeQuaternion(quaternion: Quaternion, stored: readonly number[]): Quaternion {
  return quaternion.set(stored[0], stored[1], stored[2], stored[3]);
}

const ROTATION_TYPES = { [RotationType.QUATERNION]: "quaternion", [RotationType.EULER]: "euler" } as const;
export type StoredRotationType = (typeof ROTATION_TYPES)[RotationType];

export function serializeRotationType(type: RotationType): StoredRotationType {
  return ROTATION_TYPES[type];
}

export function deserializeRotationType(stored: string): RotationType | undefined {
  return Object.values(RotationType).find((type) => ROTATION_TYPES[type] === stored);
}

export function serializeExpressionVector(vector: ExpressionVector): string[] {
  return vector.containers.map(({ input }) => input);
}

export function deserializeExpressionVector<Vector extends ExpressionVector>(
  vector: Vector,
  stored: StoredExpressions,
): Vector {
  if (isNumbers(stored)) return vector.cacheArray(stored);
  vector.containers.forEach((component, i) => {
    component.input = stored[i];
  });
  return vector;
}

export function isNumbers(stored: StoredExpressions): stored is readonly number[] {
  return stored.every((component) => typeof component === "number");
}
