/*
 * Ties the type of an input element to the type of value that its field holds, converts values
 * accordingly and creates the matching element.
 */
import { createElement } from "../../framework/markup";

export type ValueType = "number" | "string" | "boolean";

const VALUE_TYPES: ReadonlyMap<string, ValueType> = new Map([
  ["checkbox", "boolean"],
  ["number", "number"],
  ["range", "number"],
  ["text", "string"],
  ["textarea", "string"],
]);

/**
 * An unlisted type such as "password" gives undefined, and convertToType then returns the value
 * unchanged.
 */
export function getTypeByInputType(inputType: string): ValueType | undefined {
  return VALUE_TYPES.get(inputType);
}

/** What isn't a number becomes 0, and only "true" becomes true. */
export function convertToType(value: unknown, type: ValueType | undefined): unknown {
  if (type === undefined || typeof value === type) return value;
  // Leading digits count, so "12px" gives 12; an empty text gives NaN and therefore 0.
  if (type === "number") return Number.parseFloat(String(value)) || 0;
  return type === "string" ? String(value) : value === "true";
}

export function createInputElement(inputType: string): HTMLInputElement | HTMLTextAreaElement {
  return inputType === "textarea"
    ? createElement("textarea")
    : Object.assign(createElement("input"), { type: inputType });
}
