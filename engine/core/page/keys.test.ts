/*
 * Checks that a non-empty `key` wins over the code, keeping the typed case, and that the code
 * decides only when `key` is empty.
 */
import { expect, it } from "vitest";
import { getKeyFromKeyboardEvent } from "./keys";

it.each([
  ["Esc", 27, "Escape"],
  ["Up", 38, "ArrowUp"],
  ["A", 65, "A"],
  ["", 65, "a"],
  ["", 32, " "],
  ["", 105, "9"],
  ["", 110, ","],
  ["", 123, "f12"],
  ["", 224, "Meta"],
  ["", 57392, "Control"],
  ["", 0, "\\"],
  ["", 250, null],
])("names the key '%s' with the code %i", (key, keyCode, name) => {
  expect(getKeyFromKeyboardEvent({ key, keyCode })).toBe(name);
});
