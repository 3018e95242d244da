/*
 * Pins down that a search ignores case, outer spaces and how an accent is encoded, but not the
 * accent itself: "cafe" doesn't find "Café".
 */
import { expect, it } from "vitest";
import { matchesProjectSearch } from "./projectSearch";
import type { ProjectListItem } from "./queries";

it.each([
  ["Kettle", "ketTLE ", true],
  ["Cafe\u0301 table", "café", true],
  ["Café table", "cafe\u0301", true],
  ["İstanbul", "istanbul", true],
  ["İstanbul", "İST", true],
  ["Café table", "cafe", false],
])("for the project %s, the search for %s finds it: %s", (name, query, isFound) => {
  expect(matchesProjectSearch({ name } as ProjectListItem, query)).toBe(isFound);
});
