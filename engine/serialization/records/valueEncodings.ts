/*
 * Turns math values, rotation types and expressions into arrays and strings that fit in JSON, and
 * back. Components are stored by position, so a writer and its reader must agree on the order.
 * Since the readers return their target, a caller can pass a new vector and use the result in one
 * expression. Expressions have two stored forms, which are told apart by the type of the stored
 * value.
 */
import type { Matrix4, Quaternion, Vector2, Vector3 } from "../../core/math";
import type { ExpressionVector } from "../../expressions/expressionVector";
import type { TypedExpression } from "../../expressions/typedExpression";
import { RotationType } from "../../scene/plugin/pluginTransform";

// The stored forms of values that many kinds of nodes hold. Readers fill what they are given, and return it.

export type StoredVector2 = [x: number, y: number];
export type StoredVector3 = [x: number, y: number, z: number];
export type StoredQuaternion = [x: number, y: number, z: number, w: number];
/** Inputs; older nodes have numbers instead, which are the held values. */
export type StoredExpressions = readonly (string | number)[];

export function serializeVector2({ x, y }: Readonly<Vector2>): StoredVector2 {
  return [x, y];
}

export function deserializeVector2(vector: Vector2, stored: readonly number[]): Vector2 {
  return vector.set(stored[0], stored[1]);
}

export function serializeVector3({ x, y, z }: Readonly<Vector3>): StoredVector3 {
  return [x, y, z];
}

/**
 * Needs three numbers: the entries are passed on by position, without a check of the length.
 */
export function deserializeVector3(vector: Vector3, stored: readonly number[]): Vector3 {
  return vector.set(stored[0], stored[1], stored[2]);
}

export function serializeQuaternion({ x, y, z, w }: Readonly<Quaternion>): StoredQuaternion {
  return [x, y, z, w];
}

export function deserializeQuaternion(quaternion: Quaternion, stored: readonly number[]): Quaternion {
  return quaternion.set(stored[0], stored[1], stored[2], stored[3]);
}

/** 16 numbers, column after column. */
export function serializeMatrix4({ elements }: Readonly<Matrix4>): number[] {
  // Copies the elements, so later changes of the matrix don't reach the record.
  return [...elements];
}

export function deserializeMatrix4(matrix: Matrix4, stored: readonly number[]): Matrix4 {
  return matrix.fromArray(stored);
}

/**
 * A rotation type without an entry here fails to compile in the type below.
 */
const ROTATION_TYPES = { [RotationType.QUATERNION]: "quaternion", [RotationType.EULER]: "euler" } as const;
export type StoredRotationType = (typeof ROTATION_TYPES)[RotationType];

export function serializeRotationType(type: RotationType): StoredRotationType {
  return ROTATION_TYPES[type];
}

/**
 * Searches the table backwards. An unknown string gives undefined, so the caller has to choose the
 * fallback.
 */
export function deserializeRotationType(stored: string): RotationType | undefined {
  return Object.values(RotationType).find((type) => ROTATION_TYPES[type] === stored);
}

/** A string is the input; the number of an older node is the held value. */
export function deserializeExpression(expression: TypedExpression<number>, stored: string | number): void {
  if (typeof stored === "number") expression.cachedValue = stored;
  else expression.input = stored;
}

export function serializeExpressionVector(vector: ExpressionVector): string[] {
  return vector.containers.map(({ input }) => input);
}

export function deserializeExpressionVector<Vector extends ExpressionVector>(
  vector: Vector,
  stored: StoredExpressions,
): Vector {
  // One string is enough to make the whole array inputs: [1, "2"] isn't cached.
  if (isNumbers(stored)) return vector.cacheArray(stored);
  // Runs over the components of the vector, so surplus stored entries are ignored.
  vector.containers.forEach((component, i) => {
    component.input = stored[i];
  });
  return vector;
}

/**
 * An empty array passes as well, since `every` holds when there is nothing to test.
 */
export function isNumbers(stored: StoredExpressions): stored is readonly number[] {
  return stored.every((component) => typeof component === "number");
}
