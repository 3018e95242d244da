import type { ExpressionEntity } from "./expressionEntity";

/** A range of list indices, both ends included. */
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
 * What an expression can evaluate to; a colour is a list of three numbers from 0 to 1. Truth, text form and number
 * of a value are what `Boolean`, `String` and `Number` make of it.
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
