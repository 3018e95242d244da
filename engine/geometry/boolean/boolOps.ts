/** The boolean operations, in the order of their stored numbers. */
export const BOOL_OPS = {
  UNION: "UNION",
  INTERSECTION: "INTERSECTION",
  A_MINUS_B: "A_MINUS_B",
  B_MINUS_A: "B_MINUS_A",
} as const;
export type BOOL_OPS = (typeof BOOL_OPS)[keyof typeof BOOL_OPS];
