/*
 * These tests pin the link format: a UUID is written as a number in base 62, and a parsed link is
 * sorted into a project, a page of the app itself or anything external.
 */
import { expect, it } from "vitest";
import { parseOrbidenProjectLink, shortIdToUuid, uuidToShortId } from "./projectLinks";

const zero = "00000000-0000-0000-0000-000000000000";
const largest = "ffffffff-ffff-ffff-ffff-ffffffffffff";
const uuid = "0b1c2d3e-4f50-4617-8293-a4b5c6d7e8f9";

it.each([
  [zero, "0"],
  ["00000000-0000-0000-0000-00000000003e", "10"],
  [largest, "7n42DGM5Tflk9n8mt7Fhc7"],
])("writes %s as %s in links, and reads it back", (id, shortId) => {
  // Hexadecimal 3e is 62, so its short id is "10": one times 62 plus zero. Leading zeros are
  // dropped in writing but accepted in reading, up to 22 digits.
  expect(uuidToShortId(id)).toBe(shortId);
  expect(shortIdToUuid(shortId)).toBe(id);
  expect(shortIdToUuid(shortId.padStart(22, "0"))).toBe(id);
});

it("takes nothing else for a short id, and no other text for an id", () => {
  // The fourth text is one more than the largest UUID, so it has a valid length but overflows 128
  // bits.
  expect(["", "a-b", "é", "7n42DGM5Tflk9n8mt7Fhc8", "z".repeat(23)].map(shortIdToUuid)).toEqual(
    Array(5).fill(null),
  );
  expect(() => uuidToShortId("not an id")).toThrow();
});

const project = { kind: "project", shortId: uuidToShortId(uuid), uuid };
it.each([
  [`https://app.orbiden.example/p/${project.shortId}/download?x=1`, project],
  [`https://orbiden.example/p/${project.shortId}`, project],
  [`https://WWW.Orbiden.example/view?model=${uuid.toUpperCase()}`, project],
  ["https://app.orbiden.example/p/zzzzzzzzzzzzzzzzzzzzzzz", { kind: "project", uuid: null }],
  ["https://www.orbiden.example/view?model=chair", { kind: "external" }],
  [`https://notorbiden.example/p/${project.shortId}`, { kind: "external" }],
  ["http://localhost:4000/#/downloads", { kind: "self" }],
  ["chair", { kind: "external" }],
])("follows the link %s", (link, target) => {
  expect(parseOrbidenProjectLink(link, "http://localhost:4000")).toMatchObject(target);
});

it("knows no page of its own in an app loaded from files", () => {
  // The origin of a file URL also reads "null", so comparing origins alone would give "self" here.
  expect(parseOrbidenProjectLink("file:///index.html", "null")).toEqual({ kind: "external" });
});
