import type { ExpressionEntity } from "./expressionEntity";

/** A range of array indices, both ends included. */
export class Range {
  constructor(
    readonly begin: number,
    readonly end: number,
  ) {}

  toString(): string {
    return `${this.begin}:${this.end}`;
  }
}

/**
 * What an expression can evaluate to; a colour is an array of three numbers from 0 to 1. Values are coerced with
 * `Boolean`, `String` and `Number`.
 */
export type ExpressionValue =
  number | string | boolean | readonly ExpressionValue[] | ExpressionEntity | Range | null | undefined;

export function isList(value: ExpressionValue): value is readonly ExpressionValue[] {
  return Array.isArray(value);
}

/** The string form of a value inside a longer string, where a missing value has to be visible. */
export function toText(value: ExpressionValue): string {
  return String(value ?? "#Invalid");
}

/** In characters. Formulas that double one another's strings or lists would fill the memory within 40 steps. */
const MAX_VALUE_SIZE = 2 ** 24;
/** How many characters an element of a list counts as. */
const ELEMENT_SIZE = 16;

export function isOversized(value: ExpressionValue): boolean {
  return subtractSize(value, MAX_VALUE_SIZE) < 0;
}

/** Stops as soon as the budget is negative: lists that share their elements are far larger than their memory. */
function subtractSize(value: ExpressionValue, budget: number): number {
  if (typeof value === "string") return budget - value.length;
  if (!isList(value)) return budget;
  for (let i = 0; i < value.length && budget >= 0; i++)
    budget = subtractSize(value[i], budget - ELEMENT_SIZE);
  return budget;
}
