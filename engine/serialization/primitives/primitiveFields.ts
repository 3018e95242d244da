import { Vector3, type Vector3Like } from "../../core/math";
import type { TypedExpression } from "../../expressions/typedExpression";
import { converted, type Field, orElse, plain, storedField } from "../records/fieldTable";

/** The input of an expression. Older nodes have a number there. */
export function input<Target>(key: string, get: (target: Target) => TypedExpression<number>): Field<Target> {
  return storedField<Target, string | number>(
    key,
    (target) => get(target).input,
    (stored, target) => {
      get(target).input = String(stored);
    },
  );
}

/** A parameter that may be a formula. */
export function formula<Name extends string>(name: Name, key: string = name) {
  return input<Record<`${Name}Expression`, TypedExpression<number>>>(
    key,
    (settings) => settings[`${name}Expression`],
  );
}

export function vector<Name extends string>(name: Name, key: string = name) {
  return converted(
    name,
    ({ x, y, z }: Vector3) => ({ x, y, z }),
    (stored: Vector3Like) => new Vector3().copy(stored),
    key,
  );
}

/** A number for which a stored 0 means 1. */
export function nonZero<Name extends string>(name: Name) {
  return converted(
    name,
    (value: number) => value,
    (stored: number) => stored || 1,
  );
}

/** Nodes from before there was roundness have sharp edges. */
export const ROUNDNESS_ENABLED = orElse(plain("roundnessEnabled"), false);

export const ROUNDNESS_FIELDS = [
  formula("roundnessRadius"),
  plain("roundnessRadiusSegments"),
  ROUNDNESS_ENABLED,
] as const;
