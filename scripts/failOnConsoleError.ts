import { afterEach, beforeEach, expect } from "vitest";

/**
 * Makes a test fail when the code under test writes an error to the console.
 * A test that expects one replaces `console.error` by its own spy.
 */
const unexpected: unknown[][] = [];
const original = console.error;

beforeEach(() => {
  unexpected.length = 0;
  console.error = (...args: unknown[]) => {
    unexpected.push(args);
    original(...args);
  };
});

afterEach(() => {
  console.error = original;
  expect(unexpected, "errors written to the console").toEqual([]);
});
