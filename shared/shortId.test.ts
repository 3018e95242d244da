import { expect, it } from "vitest";
import { shortIdToUuid, uuidToShortId } from "./shortId";

const zero = "00000000-0000-0000-0000-000000000000";
const largest = "ffffffff-ffff-ffff-ffff-ffffffffffff";

it.each([
  [zero, "0"],
  ["00000000-0000-0000-0000-00000000003e", "10"],
  [largest, "7n42DGM5Tflk9n8mt7Fhc7"],
])("writes %s as %s in links, and reads it back", (id, shortId) => {
  expect(uuidToShortId(id)).toBe(shortId);
  expect(shortIdToUuid(shortId)).toBe(id);
  expect(shortIdToUuid(shortId.padStart(22, "0"))).toBe(id);
});

it("rejects invalid short ids and invalid UUIDs", () => {
  expect(["", "a-b", "é", "7n42DGM5Tflk9n8mt7Fhc8", "z".repeat(300_000)].map(shortIdToUuid)).toEqual(
    Array(5).fill(null),
  );
  expect(() => uuidToShortId("not an id")).toThrow();
});
