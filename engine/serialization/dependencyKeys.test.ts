/*
 * Checks that indices in a node still point at the same dependencies after one is removed, and
 * that no index key is left out of this. The table test removes an entry from one of three lists
 * and compares the whole node, so a change to an unrelated index fails too. The last test reads
 * the source files themselves and compares the keys found there with `DEPENDENCY_KEYS`.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import {
  collectDependencyIds,
  DEPENDENCY_KEYS,
  type DependencyList,
  removeDependencies,
} from "./dependencyKeys";

/**
 * A function, so that each call gives new arrays: `removeDependencies` changes the node it is
 * given.
 */
const lists = () => ({
  nodeDependencies: ["n0", "n1", "n2", "n3"],
  referenceDependencies: ["r0", "r1", "r2", "r3"],
  binaryDependencies: ["b0", "b1", "b2", "b3"],
});

// Each row has a title, the list that loses its entry 1, the fields before, and the top-level
// fields that change. An index above 1 goes down by one, so `materialIdx` 3 becomes 2. An index of
// 1 disappears from a list of children, but becomes -1 where positions must stay paired. Boolean
// operators are matched by position: [0, 2, 3] loses its second entry and the values stay.
it.each<[string, DependencyList, object, object]>([
  [
    "children and materials",
    "nodeDependencies",
    { childrenDependencyIndices: [0, 1], primitives: [{ materialIdx: 3, materialListIndices: [1, 2, 3] }] },
    { childrenDependencyIndices: [0], primitives: [{ materialIdx: 2, materialListIndices: [1, 2] }] },
  ],
  [
    "the operations of a boolean's children",
    "nodeDependencies",
    { settings: { booleanOperators: [0, 2, 3] } },
    { settings: { booleanOperators: [0, 3] } },
  ],
  [
    "nothing that points elsewhere",
    "nodeDependencies",
    {
      uiChildrenDependencyIndices: [0, 1],
      settings: { variableIdx: 1, objectListParentIdx: 2, imageDependencyIdx: 2 },
    },
    {},
  ],
  [
    "swatches, which stay paired",
    "referenceDependencies",
    { settings: { sourceIndex: 0, textureRefIndecies: [1, 2, 3] } },
    { settings: { sourceIndex: 0, textureRefIndecies: [-1, 1, 2] } },
  ],
  [
    "joints and unwrapped UVs, but no other index",
    "referenceDependencies",
    {
      unwrappedUV0Data: { uvs: [{ index: 2, uvs: [2] }] },
      settings: { skinJoints: [{ joint: 3 }], button: [{ index: 2 }] },
    },
    {
      unwrappedUV0Data: { uvs: [{ index: 1, uvs: [2] }] },
      settings: { skinJoints: [{ joint: 2 }], button: [{ index: 2 }] },
    },
  ],
  [
    "the HDR file of an environment, but not its image node",
    "binaryDependencies",
    { version: 3, hdrZipDependencyIdx: 1, background: { image: { imageDependencyIdx: 1 } } },
    { hdrZipDependencyIdx: -1 },
  ],
  [
    "the own image of an old environment",
    "binaryDependencies",
    { version: 2, imageDependencyIdx: 2 },
    { imageDependencyIdx: 1 },
  ],
  [
    "old texture slots only",
    "binaryDependencies",
    { pbrMaterial: { a: { version: 1, imageDependencyIdx: 3 }, b: { imageDependencyIdx: 3 } } },
    { pbrMaterial: { a: { version: 1, imageDependencyIdx: 2 }, b: { imageDependencyIdx: 3 } } },
  ],
  [
    "no blocks of an animation",
    "binaryDependencies",
    { objectChannels: [{ channels: [{ binaryDependencyIdx: 2 }] }] },
    {},
  ],
  ["no index that points at nothing", "nodeDependencies", { mainCameraIdx: -1, attachedCameraIdx: 4 }, {}],
])("renumbers %s", (_, list, before, changes) => {
  // Cloned because the row's own object is needed unchanged for the expected value below.
  const node = { ...lists(), ...structuredClone(before) };
  removeDependencies(node, list, [1]);
  // Later spreads win, and a changed field replaces the earlier one as a whole. A row must
  // therefore repeat the unchanged parts of `settings` in its last column.
  expect(node).toEqual({ ...lists(), [list]: lists()[list].toSpliced(1, 1), ...before, ...changes });
});

it("finds what a node uses as materials and as textures", () => {
  const node = {
    ...lists(),
    settings: {
      materialIdx: 1,
      materialListIndices: [2, -1, 9],
      imageDependencyIdx: 0,
      slots: [{ imageDependencyIdx: 3 }],
    },
  };
  // The indices -1 and 9 point at nothing in a list of four and are left out.
  expect(collectDependencyIds(node, "material")).toEqual(["n1", "n2"]);
  // The index 0 that stands directly in the settings gives no texture, while the one inside a slot
  // gives "n3".
  expect(collectDependencyIds(node, "texture")).toEqual(["n3"]);
});

it("knows every index key that a serializer stores", () => {
  const folder = import.meta.dirname;
  // Collects words ending in Idx that are followed by a colon, a question mark and colon, or a
  // double quote, in this folder and those below it. Test files are excluded.
  const keys = readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((file) => /(?<!\.test)\.ts$/.test(file))
    .flatMap((file) => readFileSync(join(folder, file), "utf8").match(/\b\w+Idx(?=\??:|")/g) ?? []);
  // Makes sure that the search finds something, as an empty result would let the next check pass.
  expect(keys).toContain("materialIdx");
  expect(keys.filter((key) => !DEPENDENCY_KEYS.some((row) => row.key === key))).toEqual([]);
});
