import { BOOL_OPS } from "../../../geometry/boolean/boolOps";

/** By the numbers that files store and the boolean module takes. */
const OPERATIONS: readonly BOOL_OPS[] = Object.values(BOOL_OPS);

export function getOperationNumber(operation: BOOL_OPS): number {
  return OPERATIONS.indexOf(operation);
}

/** Anything but the number of an operation is a union. */
export function getOperationFromNumber(number: unknown): BOOL_OPS {
  return OPERATIONS.find((_, i) => i === number) ?? BOOL_OPS.UNION;
}
