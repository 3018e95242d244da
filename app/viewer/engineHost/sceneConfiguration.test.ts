/*
 * Tests the cleaning of a configuration for another engine, and the parsing and emptiness check of
 * stored text.
 */
import { expect, it } from "vitest";
import {
  isEmptySceneConfiguration,
  parseSceneConfiguration,
  sanitizeSceneConfiguration,
} from "./sceneConfiguration";

it("keeps names and drops instance ids, sounds and the camera", () => {
  const configuration = {
    projectStates: [{ object: "Seat", object_instanceId: "1", material: { name: "Wool", instanceId: "2" } }],
    variables: [{ name: "activeCamera", instanceId: "3" }],
    playingSounds: ["4"],
    pausedSounds: [],
    activeCamera: "5",
  };
  // Compared at the end to show that cleaning leaves its input unchanged.
  const before = structuredClone(configuration);
  expect(sanitizeSceneConfiguration(configuration)).toEqual({
    projectStates: [{ object: "Seat", material: { name: "Wool" } }],
    variables: [{ name: "activeCamera" }],
  });
  expect(configuration).toEqual(before);
});

// Text that is no configuration parses to undefined, which the `&&` below passes on, so undefined
// is told apart from false.
it.each([
  ['{"projectStates":[]}', true],
  ['{"projectStates":[],"disabledInteractions":[]}', false],
  ['{"projectStates":{}}', undefined],
  ["{", undefined],
])("finds %s to be empty: %s", (text, isEmpty) => {
  const configuration = parseSceneConfiguration(text);
  expect(configuration && isEmptySceneConfiguration(configuration)).toBe(isEmpty);
});
