/*
 * Checks the canvas's width, or its height for a BREAKPOINT_HEIGHT condition, against the size the
 * condition gives, through a table that holds one comparison per operator.
 */
import type { InteractionCondition } from "../model/interactionCondition";
import type { ConditionOperator } from "../model/interactionTypes";

const COMPARISONS: Readonly<Record<ConditionOperator, (canvas: number, size: number) => boolean>> = {
  LESS_THAN_OR_EQUAL: (canvas, size) => canvas <= size,
  LESS_THAN: (canvas, size) => canvas < size,
  GREATER_THAN_OR_EQUAL: (canvas, size) => canvas >= size,
  GREATER_THAN: (canvas, size) => canvas > size,
  EQUAL: (canvas, size) => canvas === size,
  NOT_EQUAL: (canvas, size) => canvas !== size,
};

/** Tests a breakpoint condition against the size of the canvas in CSS pixels. */
export function meetsBreakpoint(
  condition: InteractionCondition,
  { width, height }: { readonly width: number; readonly height: number },
): boolean {
  const { operator, size } = condition.additionalData;
  // An operator outside the table, even an inherited name such as toString, yields no comparison,
  // and the condition then fails, as it does without a size.
  const compare = operator && Object.hasOwn(COMPARISONS, operator) ? COMPARISONS[operator] : undefined;
  return (
    size !== undefined && Boolean(compare?.(condition.type === "BREAKPOINT_HEIGHT" ? height : width, size))
  );
}
