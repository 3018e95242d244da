/** The boolean operations, where A is the result so far and B the operand. */
export const BOOL_OPS = {
  UNION: "UNION",
  INTERSECTION: "INTERSECTION",
  A_MINUS_B: "A_MINUS_B",
  B_MINUS_A: "B_MINUS_A",
} as const;
export type BOOL_OPS = (typeof BOOL_OPS)[keyof typeof BOOL_OPS];

/** By the numbers that files store and the boolean module takes. */
const OPERATIONS: readonly BOOL_OPS[] = Object.values(BOOL_OPS);

export function getOperationNumber(operation: BOOL_OPS): number {
  return OPERATIONS.indexOf(operation);
}

/** Anything but the number of an operation is a union. */
export function getOperationFromNumber(number: unknown): BOOL_OPS {
  return OPERATIONS.find((_, i) => i === number) ?? BOOL_OPS.UNION;
}
