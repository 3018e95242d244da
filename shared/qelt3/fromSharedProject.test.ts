/*
 * Pins down how text becomes a shared project, what its archive entries contain, and when a
 * request for project data carries cookies. The tests call the real functions on small literal
 * values, without network access. `payload` is the base of both the parsing cases and `entriesOf`,
 * which turns a list of nodes into parsed entries with the project's own entry first. The two
 * cookie tables differ in whether a binary's id is passed along with the URL.
 */
import { expect, it, vi } from "vitest";
import {
  archiveFetchCredentials,
  listSharedProjectArchiveEntries,
  parseSharedProjectPayload,
} from "./fromSharedProject";

const payload = { id: "P1", nodes: [] };

// A null or array `scene` passes because `typeof` calls both "object". Wrappers are tried in turn,
// so the useless `data: "x"` doesn't hide `sharedProject`, but a second level of wrapping is not
// opened. The URL is quoted by `JSON.stringify`, so it is parsed as JSON and refused for being a
// string.
it.each([
  [payload, true],
  [{ ...payload, scene: null }, true],
  [{ ...payload, scene: [] }, true],
  [{ ...payload, scene: "x" }, false],
  [{ ...payload, id: 1 }, false],
  [{ id: "P1" }, false],
  [{ data: payload }, true],
  [{ data: "x", sharedProject: payload }, true],
  [{ payload }, true],
  [{ data: { payload } }, false],
  [[payload], false],
  ["https://www.orbiden.example/", false],
  [null, false],
])("recognizes %j as a shared project: %s", (value, accepted) => {
  expect(parseSharedProjectPayload(` ${JSON.stringify(value)}\n`)).toEqual(
    accepted ? payloadOf(value) : null,
  );
});

/**
 * The expected result for an accepted value: itself if it has `nodes`, otherwise the `payload`
 * that it wraps. Refused values must not get here, since `in` throws on null and on strings.
 */
function payloadOf(value: unknown): unknown {
  const record = value as Record<string, unknown>;
  return "nodes" in record ? record : payload;
}

/**
 * `nodes` is spread last and so wins over `more`. Parsing the contents back drops the fields that
 * were undefined.
 */
function entriesOf(nodes: unknown[], more = {}) {
  const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries({ ...payload, ...more, nodes });
  return { entries: nodeFiles.map(({ contents }) => JSON.parse(contents)), binaryUrls: [...binaryUrls] };
}

it("fetches each binary once, from the first URL found, and never a bare id", () => {
  const nodes = [
    { id: "a", binaries: ["https://cdn.example/b/one?sig=1", "", 7, "bare"], data: { binaryUrls: ["bare"] } },
    {
      id: "b",
      binaries: "none",
      data: { binaryUrls: ["https://other.example/one", "http://cdn.example/two"] },
    },
    { name: "without an id", binaries: ["https://cdn.example/three"] },
    null,
  ];
  const { entries, binaryUrls } = entriesOf(nodes);
  // The first row is the project's, which lists the ids that have a URL; hence "bare" is missing
  // there but present for node "a". The nodes without an id yield no row, and "three" is not
  // collected.
  expect(entries.map((entry) => entry.binaryDependencies)).toEqual([
    ["one", "two"],
    ["one", "bare"],
    ["one", "two"],
  ]);
  expect(binaryUrls).toEqual([
    ["one", "https://cdn.example/b/one?sig=1"],
    ["two", "http://cdn.example/two"],
  ]);
});

it.each([
  ["its own list", { nodeDependencies: ["a"], data: { nodeDependencies: ["b"] } }, ["a"]],
  ["its data when its own names nothing", { nodeDependencies: [], data: { nodeDependencies: ["b"] } }, ["b"]],
  ["no text as an empty place", { nodeDependencies: ["a", null, 3, "b"] }, ["a", "", "", "b"]],
  ["nothing", { nodeDependencies: "a" }, []],
])("reads a node's dependencies from %s", (_, node, ids) => {
  const [, entry] = entriesOf([{ id: "n", ...node }]).entries;
  // The chosen list is written twice, at the top and inside `data`, where it replaces the node's
  // own. Null and 3 become empty strings, so "b" stays at index 3.
  expect([entry.nodeDependencies, entry.data.nodeDependencies]).toEqual([ids, ids]);
});

it("turns a lightmap off only when its image was never baked", () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const material = (id: string, imageDependencyIdx: number) => ({
    id,
    category: "material",
    nodeDependencies: [null, "baked", "empty"],
    data: { pbrMaterial: { lightmapEnabled: true, lightmapTextureConfig: { imageDependencyIdx } } },
  });
  // They follow the materials in the project, yet are found: the map of nodes is complete before
  // the first one is serialized.
  const textures = [
    { id: "baked", binaries: ["x"] },
    { id: "empty", binaries: [""] },
  ];
  const { entries } = entriesOf([material("a", 1), material("b", 2), material("c", -1), ...textures]);
  // Index 0 is the project, 1 to 3 are the materials. Index 1 leads to "baked", which has a
  // binary; 2 leads to "empty", whose only binary is an empty string; -1 points at no image.
  const lightmaps = entries.slice(1, 4).map((entry) => entry.data.pbrMaterial.lightmapEnabled);
  expect(lightmaps).toEqual([true, false, false]);
  expect(warn.mock.calls).toEqual(
    Array(2).fill(["[download:qelt3] dropping lightmap without baked texture data"]),
  );
  warn.mockRestore();
});

// Without a binary id, only host and path decide. `URL` resolves `..` but leaves `%2f` encoded, so
// the encoded logout paths depend on `isSessionPath` to recognize them.
it.each([
  ["https://public.orbiden.example/p/abc", "omit"],
  ["https://public.staging.orbiden.example/x", "omit"],
  ["https://www.orbiden.example/p/abc/download", "include"],
  ["https://orbiden.example/api/qelt-resources/v1/sharedProject/1?x=1", "include"],
  ["https://content.staging.orbiden.example/anything", "include"],
  ["https://www.orbiden.example/api/auth/logout?/download", "omit"],
  ["https://www.orbiden.example/p/../api/auth/logout", "omit"],
  ["https://www.orbiden.example/p/%2e%2e%2fapi/auth/logout", "omit"],
  ["https://www.orbiden.example/p/..%2Fapi/auth/logout", "omit"],
  ["https://notorbiden.example/p/abc", "omit"],
  ["https://www.orbiden.example.evil.example/p/abc", "omit"],
  ["nonsense", "omit"],
])("decides on the cookies for %s: %s", (url, credentials) => {
  expect(archiveFetchCredentials(url)).toBe(credentials);
});

const hash = "a9993e364706816aba3e25717850c26c9cd0d89d";
// The id must be 40 lower-case hex digits and the last segment of the parsed path. A query or
// fragment doesn't count, and `x/..\` plus the hash and `/.` resolves to a path ending in a slash.
// In `%2f` and `;` the character before the hash is not a slash. A matching hash still gets no
// cookies on a public host, a foreign one or a session path.
it.each([
  [`https://www.orbiden.example/api/qelt-repo/v2/binary/ada/${hash}`, hash, "include"],
  [`https://content.orbiden.example/a9/99/3e/${hash}?sig=1#x`, hash, "include"],
  [`https://public.orbiden.example/${hash}`, hash, "omit"],
  [`https://storage.example/${hash}`, hash, "omit"],
  [`https://www.orbiden.example/api/auth/${hash}`, hash, "omit"],
  ["https://www.orbiden.example/dashboard/", hash, "omit"],
  [`https://www.orbiden.example/dashboard/?/${hash}`, hash, "omit"],
  [`https://www.orbiden.example/dashboard/#/${hash}`, hash, "omit"],
  [`https://www.orbiden.example/dashboard/${hash}/`, hash, "omit"],
  [`https://www.orbiden.example/dashboard/x/..\\${hash}/.`, hash, "omit"],
  [`https://www.orbiden.example/dashboard/%2f${hash}`, hash, "omit"],
  [`https://www.orbiden.example/dashboard/;${hash}`, hash, "omit"],
  [`https://www.orbiden.example/${hash}`, hash.replace("a", "b"), "omit"],
  ["https://www.orbiden.example/dashboard", "dashboard", "omit"],
  [`https://www.orbiden.example/${hash.toUpperCase()}`, hash.toUpperCase(), "omit"],
])("decides on the cookies for %s as the binary %s: %s", (url, id, credentials) => {
  expect(archiveFetchCredentials(url, id)).toBe(credentials);
});
