/*
 * Checks the cut at 500 characters, where an emoji of two code units may straddle the limit.
 */
import { expect, it } from "vitest";
import { shorten } from "./widgetTexts";

it("cuts no emoji in halves", () => {
  const text = `${"a".repeat(499)}😀`;
  expect([shorten(text), shorten(`b${text}`), shorten(`${text.slice(1)}!`)]).toEqual([
    `${"a".repeat(499)}…`,
    `b${"a".repeat(499)}…`,
    `${"a".repeat(498)}😀…`,
  ]);
});
