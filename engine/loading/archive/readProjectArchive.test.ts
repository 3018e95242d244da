/*
 * Follows projects through an archive: packing, reading back, importing under new ids, two older
 * layouts and the limit on parsed values. The archives are real ZIP data built in memory, by the
 * packer or by the zip helper, so unpacking, hashing and id processing run together.
 */
import { strToU8, unzipSync, zipSync } from "fflate";
import { afterEach, expect, it, vi } from "vitest";
import { NamedBlob } from "../../core/files/files";
import { LoadType } from "./archiveLayout";
import { packProjectArchive } from "./packProjectArchive";
import { UUIDProcessing } from "./processProjectUUIDs";
import { readProjectArchive } from "./readProjectArchive";
import type { RepoNode } from "./repoNode";

/**
 * The SHA-1 of the text "abc". An ordinary binary with this text must come back under this name,
 * whatever the archive called it.
 */
const ABC = "a9993e364706816aba3e25717850c26c9cd0d89d";

const node = (id: string, category: string, fields = {}) =>
  ({
    id,
    category,
    name: id,
    data: {},
    nodeDependencies: [],
    binaryDependencies: [],
    ...fields,
  }) as unknown as RepoNode;

/**
 * Strings are stored as they are and other values as JSON, so a test can also put in text that
 * isn't JSON.
 */
function zip(entries: Record<string, string | object>): Uint8Array<ArrayBuffer> {
  const files = Object.entries(entries).map(([name, value]) => [
    name,
    strToU8(typeof value === "string" ? value : JSON.stringify(value)),
  ]);
  return zipSync(Object.fromEntries(files)) as Uint8Array<ArrayBuffer>;
}

afterEach(() => vi.restoreAllMocks());

it("packs each binary once, then the nodes, and reads them back", async () => {
  const binaries = [ABC, ABC, "shared/p/f"].map((name) => new NamedBlob(new Blob(["abc"]), name));
  const nodes = [
    node("m", "model", { binaryDependencies: [ABC] }),
    node("p", "project", { nodeDependencies: ["m"] }),
  ];
  const names = async (archive: Blob) => Object.keys(unzipSync(new Uint8Array(await archive.arrayBuffer())));
  const archive = await packProjectArchive({ binaries, nodes });
  expect(await names(archive)).toEqual([`binaries/${ABC}`, "nodes/m", "nodes/p"]);
  expect(await names(await packProjectArchive({ binaries, nodes }, true))).toContain("shared/p/f");
  expect(await readProjectArchive(archive, UUIDProcessing.NONE)).toMatchObject({
    rootNodes: ["p"],
    originalRootId: "p",
    nodes: [
      { id: "m", type: "model", data: { binaryDependencies: [ABC], referenceDependencies: [] } },
      { id: "p" },
    ],
  });
});

it("imports under new ids, keeping indices, shared settings and the names of shared binaries", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const data = { settings: { settingsId: "s" }, instanceId: "stored" };
  const archive = zip({
    "nodes/": "",
    "__MACOSX/nodes/x": "not JSON",
    "nodes/orphan": node("orphan", "variable", { keywords: ["a", null, ""], qeltVersion: "" }),
    "nodes/a": node("a", "model", { data, binaryDependencies: ["old name", "shared:p:f"] }),
    "nodes/b": node("b", "model", {
      data,
      nodeDependencies: ["gone", "a"],
      referenceDependencies: ["gone", "a"],
    }),
    "nodes/p": node("p", "project", { nodeDependencies: ["b"] }),
    "binaries/old name": "abc",
    "shared/p/f": "hdr",
  });
  const graph = await readProjectArchive(archive, UUIDProcessing.RECREATE_IMPORT);
  // The nodes keep the order of their entries, but the roots don't: the project moves ahead of
  // "orphan", which was stored first.
  const [orphan, a, b, project] = graph.nodes;
  expect(graph).toMatchObject({
    rootNodes: [project.id, orphan.id],
    originalRootId: "p",
    phantomIds: ["gone"],
  });
  expect(graph.nodes.map(({ forkedFromId }) => forkedFromId)).toEqual(["orphan", "a", "b", "p"]);
  // No node has the id "gone", so an empty string holds its place and "a" stays at index 1. Both
  // nodes had the settings id "s" and must share the new one too.
  expect(b.data).toMatchObject({
    nodeDependencies: ["", a.id],
    referenceDependencies: ["", a.id],
    settings: a.data.settings,
  });
  expect(a.data.settings).not.toEqual(data.settings);
  // An import renews only the instance id inside the data; the one beside it stays as stored.
  expect([a.instanceId, a.data.instanceId === "stored"]).toEqual(["stored", false]);
  expect(a.data.binaryDependencies).toEqual([ABC, "shared:p:f"]);
  expect(graph.binaries?.map(({ name }) => name)).toEqual([ABC, "shared:p:f"]);
  expect([orphan.keywords, "qeltVersion" in orphan]).toEqual([["a"], false]);
  // One warning for each of the two lists that name "gone", though phantomIds holds it once.
  expect(warn).toHaveBeenCalledTimes(2);
});

it.each([
  [
    LoadType.LEGACY_LOCAL_2,
    "nodes/m.qelt2.json",
    { category: "material", credits: '[{"timestamp":"t"}]' },
    [{ timestamp: "t" }],
  ],
  [LoadType.LEGACY_LOCAL_1, "nodes/m.material", {}, []],
])("reads the older local layout %i", async (loadType, name, metadata, credits) => {
  const stored = {
    name: "Oak",
    instanceId: "i",
    nodeDependencies: ["t"],
    __metadata__: { tags: ["wood"], ...metadata },
  };
  // Both layouts take the id from the entry name: "nodes/m.qelt2.json" and "nodes/m.material" give
  // "m". The type comes from the metadata in the first and from the ending in the second.
  const { nodes } = await readProjectArchive(zip({ [name]: stored }), UUIDProcessing.NONE, loadType);
  expect(nodes).toMatchObject([
    { id: "m", type: "material", name: "Oak", instanceId: "i", keywords: ["wood"], credits },
  ]);
  expect(nodes[0].data).toEqual({
    name: "Oak",
    instanceId: "i",
    nodeDependencies: ["t"],
    binaryDependencies: [],
    referenceDependencies: [],
  });
});

it("refuses a small archive of more values than the page can parse in time", async () => {
  const archive = zip({ "nodes/a": `[${"[],".repeat(6_000_000)}0]` });
  // The text has 18,000,003 characters but repeats itself, so it packs this small; the archive's
  // size alone can't show how much there is to parse.
  expect(archive.length).toBeLessThan(40_000);
  await expect(readProjectArchive(archive, UUIDProcessing.NONE)).rejects.toThrow(
    "The project has more than 30,000,000 values",
  );
});
