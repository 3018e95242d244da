/*
 * Checks how version 4 ids are made, how they convert to the 22-character form and back, and how
 * they are recognized in text. Random ids are tested by shape and distinctness, the fallback
 * generator by fixed bytes.
 */
import { expect, it, vi } from "vitest";
import {
  getRandomFromMathRandom,
  getUuidV4String,
  isValidUuid4,
  uuidBase62ToUuid,
  uuidToUuidBase62,
} from "./uuid";

it("makes distinct version 4 ids", () => {
  // Where the secure generator exists, its pool serves 256 ids, so 1000 ids also cross several
  // refills.
  const ids = new Set(Array.from({ length: 1000 }, getUuidV4String));
  expect(ids.size).toBe(1000);
  for (const id of ids)
    expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
});

it("falls back to the general-purpose generator, four little-endian words", () => {
  // Dividing by a power of two is exact, so each word is 0x01020304 again, and its lowest byte, 4,
  // comes first.
  const random = vi.spyOn(Math, "random").mockReturnValue(0x01020304 / 2 ** 32);
  expect([...getRandomFromMathRandom().subarray(0, 5)]).toEqual([4, 3, 2, 1, 4]);
  random.mockRestore();
});

it.each([
  ["00000000-0000-0000-0000-000000000000", "0".repeat(22)],
  ["ffffffff-ffff-ffff-ffff-ffffffffffff", "7n42DGM5Tflk9n8mt7Fhc7"],
  ["123e4567-e89b-42d3-a456-426614174000", "0YQJpYwUy3rd7jMxOt7hQG"],
])("writes %s as %s and back", (uuid, base62) => {
  expect(uuidToUuidBase62(uuid)).toBe(base62);
  expect(uuidBase62ToUuid(base62)).toBe(uuid);
});

it.each(["z".repeat(22), "chair", "0".repeat(23), `-${"0".repeat(21)}`])("refuses %s", (text) => {
  expect(() => uuidBase62ToUuid(text)).toThrow("Invalid base 62 Uuid");
});

it("finds an id in either case and inside a name", () => {
  // Only the first "-4" is replaced below, which is the version digit; the last group keeps its 4.
  const id = "123E4567-E89B-42D3-A456-426614174000";
  expect([id, `Chair ${id.toLowerCase()} copy`, id.replace("-4", "-5")].map(isValidUuid4)).toEqual([
    true,
    true,
    false,
  ]);
});
