/*
 * Checks the plain records made from errors, other objects and primitives; toMatchObject leaves
 * further fields, such as the stack, unchecked.
 */
import { expect, it } from "vitest";
import { normalizeError } from "./normalizeError";

/**
 * JSON.stringify throws on an object that contains itself, so this one ends up as String(error).
 */
const cycle: Record<string, unknown> = {};
cycle.self = cycle;

it.each([
  [Object.assign(new TypeError("no"), { code: "E1" }), { name: "TypeError", message: "no", code: "E1" }],
  [{ status: 404, retry: undefined }, { status: 404 }],
  [cycle, { value: "[object Object]" }],
  ["text", { value: "text" }],
  [undefined, { value: "undefined" }],
])("normalizes %o", (error, record) => {
  expect(normalizeError(error)).toMatchObject(record);
});

it("keeps only codes that are strings", () => {
  expect(normalizeError(Object.assign(new Error("no"), { code: 5 }))).not.toHaveProperty("code");
});
