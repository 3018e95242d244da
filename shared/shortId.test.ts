/*
 * Checks that ids survive base 62 and back, at the edges of 128 bits and with leading zeros.
 */
import { expect, it } from "vitest";
import { shortIdToUuid, uuidToShortId } from "./shortId";

// The second UUID starts with zeros, so it takes 21 digits, and padding to 22 must not change it.
it.each([
  ["ffffffff-ffff-ffff-ffff-ffffffffffff", "7n42DGM5Tflk9n8mt7Fhc7"],
  ["00ffb1c2-0a7b-4b1e-9d0f-2b6f3c1d5e77", "1sqravdjpHcbUDj1z23CZ"],
])("writes %s as %s in links, and reads it back", (id, shortId) => {
  expect(uuidToShortId(id)).toBe(shortId);
  expect(shortIdToUuid(shortId)).toBe(id);
  expect(shortIdToUuid(shortId.padStart(22, "0"))).toBe(id);
});

it("rejects invalid short ids and invalid UUIDs", () => {
  // The fourth is the largest UUID plus one, so `value >> 128n` gives 1; the longest fails the
  // pattern before the digit loop.
  const invalid = ["", "chair", "red-shoes-for-children", "7n42DGM5Tflk9n8mt7Fhc8", "z".repeat(300_000)];
  expect(invalid.map(shortIdToUuid)).toEqual(Array(5).fill(null));
  expect(() => uuidToShortId("not an id")).toThrow();
});
