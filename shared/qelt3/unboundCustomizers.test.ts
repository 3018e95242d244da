/*
 * Checks which archives count as lacking a customizer's variable, how node ids are read from entry
 * paths, and how damaged archives are refused. `zip` builds small archives in memory, which the
 * real reader then opens, so these tests cover the zip format as well as the rules. The last test
 * needs no archive: it compares a set of ids with a project.
 */
import { strToU8, zipSync } from "fflate";
import { expect, it } from "vitest";
import {
  archiveMissingSnapshotCustomizers,
  nodeIdFromArchivePath,
  qelt3ArchiveHasUnboundVariableCustomizers,
  qelt3ArchiveNodeIds,
  snapshotCustomizerNodeIds,
} from "./unboundCustomizers";

/**
 * Level 0 stores the contents and 6 deflates them, which take different paths in `readZipEntry`.
 * fflate attaches the comment to each listed entry, so the reader must skip it to find the next
 * one.
 */
const zip = (files: Record<string, unknown>, level: 0 | 6 = 6): Uint8Array =>
  zipSync(
    Object.fromEntries(Object.entries(files).map(([name, node]) => [name, strToU8(JSON.stringify(node))])),
    { level, comment: "made for a test" },
  );

/**
 * Index 1 refers to "v" and 0 to "x". `more` is merged shallowly: a `data` in it replaces the
 * slider's type and settings together.
 */
const slider = (variableIdx: number, more = {}) => ({
  data: { type: "SLIDER", settings: { variableIdx } },
  referenceDependencies: ["x", "v"],
  ...more,
});

it.each([
  ["a slider whose variable is there", slider(1), false],
  ["a slider whose variable is not", slider(0), true],
  ["a slider past the end of its references", slider(2), true],
  ["a slider without a variable", slider(-1), false],
  [
    "a misspelt input field",
    slider(0, { type: "INPUT_FILED", data: {}, settings: { variableIdx: 0 } }),
    true,
  ],
  [
    "any element with a variable",
    slider(0, { category: "user_interface", data: { settings: { variableIdx: 0 } } }),
    true,
  ],
  ["a colour input alone", slider(0, { data: { settings: { inputType: "color", variableIdx: 0 } } }), false],
  ["no record", "text", false],
])("finds %s unbound: %s", async (_, node, unbound) => {
  for (const level of [0, 6] as const) {
    // "x" exists only as a binary and in a subfolder, neither of which is a node entry, so a
    // reference to it stays unbound.
    const archive = zip({ "nodes/v.json": {}, "binaries/x": {}, "nodes/sub/x": {}, "nodes/n": node }, level);
    expect(await qelt3ArchiveHasUnboundVariableCustomizers(archive)).toBe(unbound);
  }
});

it("recognizes node entries by their path", async () => {
  const paths = ["nodes/a.JSON", "nodes\\b", "nodes/c/d", "nodes/", "binaries/e", "x/nodes/f"];
  expect(paths.map(nodeIdFromArchivePath)).toEqual(["a", "b", null, null, null, null]);
  expect(await qelt3ArchiveNodeIds(zip({ "nodes/": {}, "nodes/ä": {}, "binaries/x": {} }))).toEqual(
    new Set(["ä"]),
  );
});

// The first three lengths are below the 22 bytes of an end record. At 60 and 200 the cut falls
// inside the entry, whose text alone takes 420 bytes because level 0 doesn't shrink it, so no end
// record is found.
it.each([0, 10, 21, 60, 200])("refuses an archive cut to %i bytes", async (length) => {
  const archive = zip({ "nodes/n": { text: "long enough to be cut".repeat(20) } }, 0).subarray(0, length);
  await expect(qelt3ArchiveNodeIds(archive)).rejects.toThrow("The project archive is damaged");
});

it("compares an archive with the project's current customizers", () => {
  const project = {
    id: "P",
    nodes: [
      { id: "v1", category: "variable" },
      { id: "v2", type: "variable" },
      { id: "s", data: { type: "COLOR_PANEL" } },
      { id: "c", settings: { inputType: "color" } },
      { id: "u", category: "user_interface", settings: { variableIdx: 0 } },
      { id: "u", category: "user_interface", settings: { variableIdx: 0 } },
      { id: "plain", category: "user_interface" },
      { category: "variable" },
    ],
  };
  // In the order of the nodes, with "u" once despite its two copies. "plain" has no variable, and
  // the last node has no id.
  const needed = ["v1", "v2", "s", "c", "u"];
  expect(snapshotCustomizerNodeIds(project)).toEqual(needed);
  expect(archiveMissingSnapshotCustomizers(new Set(needed), project)).toBe(false);
  expect(archiveMissingSnapshotCustomizers(new Set(needed.slice(1)), project)).toBe(true);
});
