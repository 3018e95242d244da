/*
 * Writes one record with the property encoders and checks that the importer's reader returns the
 * same values.
 */
import { expect, test } from "vitest";
import { FbxBinaryReader } from "../../import/fbx/fbxBinaryReader";
import { createFbxFile, createNode, FbxPropertyEncoder } from "./fbxBinaryNode";

test("short integers and every kind of array read back as they were written", async () => {
  const { Y, c, d, f, i, l } = FbxPropertyEncoder;
  const file = createFbxFile([
    createNode("All", [Y(-2), c([true, false]), d([0.1]), f([0.5]), i([-3]), l([2 ** 40])]),
  ]);
  const [{ values }] = new FbxBinaryReader(new Uint8Array(await file.arrayBuffer())).read();
  // Booleans come back as the bytes 1 and 0. The value 2 ** 40 needs more than 32 bits, so it
  // proves the 64-bit path.
  expect(values.map((value) => (typeof value === "object" ? [...value] : value))).toEqual([
    -2,
    [1, 0],
    [0.1],
    [0.5],
    [-3],
    [2 ** 40],
  ]);
});
